/*
 * Stores each translation as a pair of JSON files, one with its meta data and one with its texts,
 * and also lists such pairs and converts ini files into them. Loading passes both objects to
 * load_meta_and_data(), which builds the translation; saving writes the texts first.
 * scan_local_folder() completes meta files as it lists them, so that a later listing needn't open
 * the texts. A JSON file that can't be read is logged and gives nothing, or is left out of the
 * list.
 */
#include "core/localisation/translation_files.h"

#include "core/files/file_content.h"
#include "core/locale/locale_item.h"
#include "core/localisation/flag_dictionary.h"
#include "core/localisation/legacy_ini.h"
#include "core/log/log.h"
#include "core/text/ascii_json.h"
#include "core/time/day_number.h"

#include <QDir>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 size_limit = 32 << 20;
constexpr auto meta_ending = "_meta.json"_L1;
constexpr auto data_ending = "_data.json"_L1;

// The other file of a pair.
QString with_ending(const QString &path, QLatin1StringView ending)
{
    // Cuts by the length of the new ending, which works because both endings have 10 characters.
    return path.chopped(ending.size()) + ending;
}

bool write_json_file(const QString &path, const QJsonObject &json)
{
    if (TFile::WriteBytes(path, ascii_json(json)))
        return true;
    translation_log().AddLog(LK_ERROR, u"Unable to write \"%s\": %s"_s, path, qt_error_string(errno));
    return false;
}

bool make_folder(const QString &folder)
{
    if (QDir().mkpath(folder))
        return true;
    translation_log().AddLog(LK_ERROR, u"Unable to touch directory \"%s\""_s, folder);
    return false;
}

// A translator's own work lacks the mark that we write, and must not be lost to a download.
bool keep_hand_written(const QString &data_path)
{
    // True means that the path may be written: nothing is there, the file bears our mark, or its
    // content now stands in a .bak beside it. A file that can't be read is left alone, and the
    // save fails.
    if (!QFile::exists(data_path))
        return true;
    const std::optional<QByteArray> present = TFile::ReadBytes(data_path, size_limit);
    if (present && (present->contains("\"zem_type\"") || TFile::WriteBytes(data_path + ".bak"_L1, *present)))
        return true;
    translation_log().AddLog(LK_ERROR, u"\"%s\" is not replaced, as no copy of it can be kept"_s, data_path);
    return false;
}

// Adds what listing needs, so that the data file hasn't to be read for it again.
QJsonObject completed(QJsonObject json, const TranslatedSoftware &software, const QString &meta_path,
                      const QString &flag_cache)
{
    // The locale has to be known here, as it is used without a test; scan_local_folder() checks it
    // before.
    const TranslationMeta meta = TranslationMeta::load_json(json);
    if (meta.flag_svg.isEmpty())
        if (const auto svg = cached_flag(flag_cache, meta.locale->lang_flag_id()))
            json[u"flag_svg"] = *svg;
    // Stored at once, because writing the meta file changes the time that serves here when there
    // is no revision.
    if (!meta.date.isValid())
        json[u"date"] = to_day_number(meta.revision > 0 ? QDateTime::fromSecsSinceEpoch(meta.revision)
                                                        : QFileInfo(meta_path).lastModified());
    const QString data_path = with_ending(meta_path, data_ending);
    // Data newer than its meta file was changed since, so the stored counts may be stale. A
    // missing count reads as 0 and is filled too.
    const bool is_changed = QFileInfo(data_path).lastModified() > QFileInfo(meta_path).lastModified();
    if (is_changed || json.value(u"or_count").toInt() == 0)
        json[u"or_count"] = software.originals->original_count();
    if (is_changed || json.value(u"tx_count").toInt() == 0) {
        TTranslation translation(software);
        translation.load_items(read_json_file(data_path).value_or(QJsonObject()));
        json[u"tx_count"] = translation.stats().available_count;
    }
    return json;
}

} // namespace

std::optional<QJsonObject> read_json_file(const QString &path)
{
    QFile file(path); // which reads resources too
    if (!file.open(QIODevice::ReadOnly)) {
        translation_log().AddLog(LK_ERROR, u"Unable to read \"%s\": %s"_s, path, file.errorString());
        return {};
    }
    QJsonParseError error;
    // Beyond 32 MiB the rest isn't read, and an object that is cut off there fails to parse.
    const QJsonDocument document = QJsonDocument::fromJson(file.read(qMin(file.size(), size_limit)), &error);
    if (document.isObject())
        return document.object();
    translation_log().AddLog(LK_ERROR, u"file \"%s\" is not json formatted (at byte %d)"_s, path,
                             error.offset);
    return {};
}

std::optional<TTranslation> load_meta_and_data(const TranslatedSoftware &software, const QJsonObject &meta,
                                               const QJsonObject &data)
{
    TTranslation translation(software, TranslationMeta::load_json(meta));
    if (!translation.meta.locale) {
        translation_log().AddLog(LK_ERROR, u"locale \"%s\" not found"_s, meta[u"locale"].toString());
        return {};
    }
    // The data file has the last word on the channel; without "chan" that of the meta data stays.
    translation.meta.channel = data[u"chan"].toString(translation.meta.channel);
    // If load_items() accepts the meta object, which may hold texts itself, those of the data
    // object aren't loaded.
    if (translation.load_items(meta) || translation.load_items(data))
        return translation;
    translation_log().AddLog(LK_ERROR, u"The translation into %s holds no text of ours"_s,
                             translation.meta.locale->language_code());
    return {};
}

std::optional<TTranslation> load_available(const TranslatedSoftware &software,
                                           const TTranslationAvailable &entry)
{
    if (entry.path.endsWith(".ini"_L1, Qt::CaseInsensitive))
        return load_ini(software, entry.path);
    const bool is_resource = entry.source == ETranslationSource::txsrc_resource;
    // The path of a resource is the common stem, while that of a local file names its data file.
    const auto meta =
        read_json_file(is_resource ? entry.path + "_meta"_L1 : with_ending(entry.path, meta_ending));
    const auto data = read_json_file(is_resource ? entry.path + "_data"_L1 : entry.path);
    return meta && data ? load_meta_and_data(software, *meta, *data) : std::nullopt;
}

std::optional<TTranslation> LoadFromFile(const TTranslation &present, const QString &path,
                                         qint64 new_revision)
{
    // An older revision gives nothing, without a look at the file; an equal one is allowed.
    const auto json = new_revision >= present.meta.revision ? read_json_file(path) : std::nullopt;
    if (!json)
        return {};
    const TLocaleItem *locale = TranslationMeta::load_json(*json).locale;
    TTranslation translation = present;
    translation.meta.revision = new_revision;
    // Tried on a translation without texts, so that those already in use can't vouch for the file.
    // A file for which no locale is found may pass, one for another locale doesn't.
    TTranslation alone(present.software());
    if ((locale && locale != present.meta.locale) || !alone.load_items(*json)) {
        translation_log().AddLog(LK_ERROR, u"\"%s\" is no update of the translation in use"_s, path);
        return {};
    }
    translation.load_items(*json);
    return translation;
}

QString data_file_path(const TTranslation &translation, const QString &folder)
{
    const TLocaleItem *locale = translation.meta.locale;
    // All four go into one arg() call, so a "%2" in the folder name isn't taken for a place to
    // fill. The search pattern in scan_local_folder() has to fit this form.
    return u"%1/%2_%3%4"_s.arg(folder, translation.software().soft_name,
                               locale ? locale->language_code() : u"0000"_s, data_ending);
}

bool SaveToDirectory(const TTranslation &translation, const QString &folder)
{
    // The steps below stop at the first failure. Writing the meta file last also keeps it from
    // being older than its data, which completed() would take for a change.
    const QString path = data_file_path(translation, folder);
    QJsonObject meta = translation.build_meta();
    meta[u"dp"] = path;
    // The meta file comes last: it must not tell of a revision that isn't there.
    return make_folder(folder) && keep_hand_written(path) &&
           write_json_file(path, translation.build_data(false, false)) &&
           write_json_file(with_ending(path, meta_ending), meta);
}

bool CheckPublicTranslationPresenceInLocal(const TTranslation &translation, const QString &folder)
{
    const QString path = data_file_path(translation, folder);
    // Half a pair counts as absent, so convert_old_translation() writes it anew.
    return QFile::exists(path) && QFile::exists(with_ending(path, meta_ending));
}

std::optional<TranslationList::Entries> scan_local_folder(const TranslatedSoftware &software,
                                                          const QString &folder, const QString &flag_cache)
{
    if (!make_folder(folder))
        return {};
    TranslationList::Entries entries;
    for (const QFileInfo &file :
         QDir(folder).entryInfoList({software.soft_name + "_*"_L1 + meta_ending}, QDir::Files)) {
        const QString data_path = with_ending(file.filePath(), data_ending);
        const auto stored = read_json_file(file.filePath());
        if (!stored)
            continue;
        if (!TranslationMeta::load_json(*stored).locale || !QFile::exists(data_path)) {
            translation_log().AddLog(LK_WARNING, u"\"%s\" names no known locale, or lacks its data file"_s,
                                     file.filePath());
            continue;
        }
        const QJsonObject json = completed(*stored, software, file.filePath(), flag_cache);
        // Unchanged meta files aren't touched, so their time stays comparable with that of the
        // data. A failed write is only logged, and the entry is listed all the same.
        if (json != *stored)
            write_json_file(file.filePath(), json);

        const TranslationMeta meta = TranslationMeta::load_json(json);
        entries += {.source = ETranslationSource::txsrc_local_file,
                    .lang = meta.locale,
                    .path = data_path,
                    .channel = u"local"_s,
                    .flag_svg = meta.flag_svg,
                    .timestamp = meta.date,
                    .tx_count = json[u"tx_count"].toInt(),
                    .or_count = json[u"or_count"].toInt()};
    }
    return entries;
}

int convert_old_translation(const TranslatedSoftware &software, const QString &folder,
                            const QString &ini_prefix, const QString &ini_path, bool delete_ini)
{
    // An empty prefix would make the pattern "*.ini" and take in every ini file of the folder.
    if (ini_prefix.isEmpty())
        return 0;
    int count = 0;
    const QDir old_folder(ini_path.isEmpty() ? folder : ini_path);
    for (const QFileInfo &file : old_folder.entryInfoList({ini_prefix + "*.ini"_L1}, QDir::Files)) {
        const std::optional<TTranslation> translation = load_ini(software, file.filePath());
        // A pair that is already there isn't overwritten, so a second run leaves earlier results
        // alone. The ini file goes only after a save that succeeded.
        if (!translation || CheckPublicTranslationPresenceInLocal(*translation, folder) ||
            !SaveToDirectory(*translation, folder))
            continue;
        ++count;
        if (delete_ini)
            QFile::remove(file.filePath());
    }
    return count;
}
