/*
 * Saves whole logs, loads them again and lists the files that events name. A file is judged by its
 * first bytes, not by its name: LoadFromFile() reads a short start, turns away foreign and
 * oversized files, and only then reads the rest. LoadFromData() makes the same tests on the
 * content and picks the loader.
 */
#include "core/log/log_file.h"

#include "core/files/file_content.h"
#include "core/log/binary_log.h"
#include "core/log/json_log.h"
#include "core/log/log_search.h"
#include "core/log/text_log_reader.h"
#include "core/paths/file_information.h"
#include "core/text/ascii_json.h"
#include "core/time/day_number.h"

#include <QFileInfo>
#include <QJsonArray>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

// The owner may read and write; group and others may do nothing.
constexpr mode_t only_for_user = 0600;
// Some hundred thousand events. In memory they take several times as much.
constexpr qint64 largest_log = 64 << 20;
// 16384 bytes, the limit in both load functions, so that they judge by the same start.
constexpr qint64 telling_start = 16 << 10;

QJsonObject file_to_json(const TLogEvent &event)
{
    const TPathInformation file = TPath::GetInfos(event.file_uri, infos_of_status);
    QJsonObject json{
        {"entry_uid"_L1, qint64(event.uid)},
        {"uri"_L1, event.file_uri},
        {"available"_L1, file.error_code == 0},
    };
    // The file may be gone by now. Then the entry has just its uid, its URI and "available":
    // false.
    if (file.error_code == 0) {
        json["size"_L1] = qint64(file.Size);
        json["path"_L1] = file.Path;
        json["attr"_L1] = TFileAttributeHelper::as_string(file.Attributes);
        json["creation_time"_L1] = to_day_number(file.CreationTime);
        json["last_write_time"_L1] = to_day_number(file.LastWriteTime);
        json["last_change_time"_L1] = to_day_number(file.LastChangeTime);
    }
    return json;
}

// In UTF-8, or in UTF-16 as the proxy writes it.
bool ends_with_line_end(QByteArrayView text)
{
    // A line feed in little-endian UTF-16 is the bytes 0A 00. The length is given because the zero
    // byte belongs to the pattern.
    return text.endsWith('\n') || text.endsWith(QByteArrayView("\n\0", 2));
}

} // namespace

bool SaveToFile(const TLogGroup &log, const QString &target_path, LogFormat format)
{
    return TFile::WriteBytes(
        target_path, format == LogFormat::binary ? save_binary_log(log) : save_json_log(log), only_for_user);
}

LoadedLog LoadFromFile(const QString &filename)
{
    if (!QFileInfo(filename).isFile()) // a pipe would keep us waiting
        return {};
    const QByteArray start = TFile::ReadRawByteStringFile(filename, telling_start).value_or(QByteArray());
    if (!begins_as_binary_log(start) && !begins_as_json_log(start) && !begins_as_text_log(start))
        return {};
    // Asked after the tests of the start, so is_too_large is set only for a file that begins as a
    // log.
    if (QFileInfo(filename).size() > largest_log)
        return {.is_too_large = true};
    // The limit is given again, since a log still being written can grow after its size was asked.
    const std::optional<QByteArray> content = TFile::ReadBytes(filename, largest_log);
    return content ? LoadFromData(*content, filename) : LoadedLog();
}

LoadedLog LoadFromData(QByteArrayView content, const QString &name)
{
    // first() must not be asked for more bytes than there are.
    const QByteArrayView start = content.first(qMin(content.size(), telling_start));
    LoadedLog log;
    // The first match wins. The binary and JSON loaders report damage through is_whole; a text log
    // counts as whole if it ends with a line end, as a cut one mostly stops within a line.
    if (begins_as_binary_log(start))
        log.root = load_binary_log(content, name, log.is_whole);
    else if (begins_as_json_log(start))
        log.root = load_json_log(content, name, log.is_whole);
    else if (begins_as_text_log(start))
        log = {load_text_log(content, name), ends_with_line_end(content)};
    return log;
}

int write_external_filelist(const TLogGroup &log, const QString &target_path, Tlog_kind kind)
{
    const QList<LogEventPtr> events = select_all(log, {.with_file_uri = true});
    // Counted before the filter by kind: of three events with a file, one of them above `kind`,
    // two are listed, while "fileset_size" and the result are 3.
    const int count = int(events.size());
    QJsonArray files;
    for (const LogEventPtr &event : events) {
        if (event->kind <= kind)
            files += file_to_json(*event);
    }
    // Only a log without any such event writes no file. If all are above `kind`, an empty list is
    // written.
    if (count == 0)
        return 0;
    const QJsonObject list{{"fileset_size"_L1, double(count)}, {"fileset"_L1, files}};
    return TFile::WriteBytes(target_path, ascii_json(list), only_for_user) ? count : -1;
}
