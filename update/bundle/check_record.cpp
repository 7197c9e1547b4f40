/*
 * Keeps a record of the last answered check for updates in an INI file, and tells from such a
 * record whether a check is due and whether an answer is older than the last one accepted. The
 * record also holds what was installed at the time, so that a change of program or engine can be
 * noticed. The deciding functions get the record and the present time from their caller and touch
 * neither file nor clock.
 */
#include "update/bundle/check_record.h"

#include "update/online/answer_cache.h"

#include <QSettings>

using namespace Qt::StringLiterals;
using enum TAutoUpdateRules;

namespace {

// A time in the future is that of a clock that was wrong, and tells nothing.
bool is_older(const QDateTime &time, int days, const QDateTime &now)
{
    // The limit itself is not older: for one day, 86400 seconds are still recent and 86401 are
    // not. A missing or unreadable time counts as older, so a check is due.
    return !time.isValid() || time > now || time.secsTo(now) > days * 86'400;
}

QString flavor_words(EUpdateFlavors flavors)
{
    QStringList words;
    if (flavors.contains(EUpdateFlavor::update_langpack))
        words += u"lang"_s;
    if (flavors.contains(EUpdateFlavor::update_enginepack))
        words += u"engine"_s;
    if (flavors.contains(EUpdateFlavor::update_new_version))
        words += u"version"_s;
    return words.join(u' ');
}

} // namespace

QString state_file_path()
{
    return online_path(QString::asprintf("oupdate_%02X", fetchora_product_id));
}

CheckRecord read_check_record()
{
    const QSettings file(state_file_path(), QSettings::IniFormat);
    // A missing key gives an empty text and from it an invalid time, which the interval rules take
    // as due.
    return {.timestamp = QDateTime::fromString(file.value("update/timestamp"_L1).toString(), Qt::ISODate),
            .signed_at = QDateTime::fromString(file.value("update/signed"_L1).toString(), Qt::ISODate),
            .status = EOnlineBundleStatus(file.value("update/status"_L1).toInt()),
            .exe_hash = file.value("update/exe_h"_L1).toString(),
            .download_engine = file.value("Engine/ydlp_v"_L1).toString(),
            .conversion_engine = file.value("Engine/ffm6_v"_L1).toString()};
}

bool store_check_response(EOnlineBundleStatus status, EUpdateFlavors flavors, const Installed &installed,
                          const QDateTime &signed_at)
{
    const QDateTime now = QDateTime::currentDateTime();
    QSettings file(state_file_path(), QSettings::IniFormat);
    // The offset goes into the text, as in 12:00:00+02:00; without it the time would be read
    // differently after a change of time zone.
    file.setValue("update/timestamp"_L1, now.toOffsetFromUtc(now.offsetFromUtc()).toString(Qt::ISODate));
    file.setValue("update/signed"_L1, signed_at.toUTC().toString(Qt::ISODate));
    file.setValue("update/status"_L1, int(status));
    file.setValue("update/flavors"_L1, flavor_words(flavors));
    file.setValue("update/exe_v"_L1, installed.program.version);
    file.setValue("update/exe_h"_L1, QString::fromLatin1(installed.program.hash_bytes.toHex()));
    file.setValue("Engine/ydlp_v"_L1, installed.download_engine.version);
    file.setValue("Engine/ffm6_v"_L1, installed.conversion_engine.version);
    // Writes the file now, so that status() can tell of a failed write.
    file.sync();
    return file.status() != QSettings::AccessError;
}

// An answer with the same time as the last one passes, so the same answer can be taken twice.
bool is_out_of_date(const QDateTime &signed_at, const CheckRecord &last, const QDateTime &now)
{
    // One from the future is that of a clock that was wrong, and would refuse all others.
    return last.signed_at.isValid() && last.signed_at <= now && signed_at < last.signed_at;
}

bool must_check_update(TAutoUpdateRules rule, const CheckRecord &last, const QDateTime &now,
                       const Installed *installed)
{
    // A check that failed on the network is repeated at the next start, without waiting for the
    // interval.
    if (rule != UpdateRule_Never && last.status == EOnlineBundleStatus::obs_net_error)
        return true;
    switch (rule) {
    case UpdateRule_EachStart:
    case UpdateRule_FullAuto:
        return true;
    case UpdateRule_Daily:
        return is_older(last.timestamp, 1, now);
    case UpdateRule_Weekly:
        return is_older(last.timestamp, 7, now);
    case UpdateRule_Monthly:
        return is_older(last.timestamp, 30, now);
    case UpdateRule_OnceAVersion:
        // With no record the stored hash is empty and differs from that of the program, so a check
        // is due.
        return !installed || last.exe_hash.toLatin1() != installed->program.hash_bytes.toHex() ||
               last.download_engine != installed->download_engine.version ||
               last.conversion_engine != installed->conversion_engine.version;
    case UpdateRule_Never:
        break;
    }
    return false;
}
