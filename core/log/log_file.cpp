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

constexpr mode_t only_for_user = 0600;
// Some hundred thousand events. In memory they take several times as much.
constexpr qint64 largest_log = 64 << 20;
constexpr qint64 telling_start = 16 << 10;

QJsonObject file_to_json(const TLogEvent &event)
{
    const TPathInformation file = TPath::GetInfos(event.file_uri, infos_of_status);
    QJsonObject json{
        {"entry_uid"_L1, qint64(event.uid)},
        {"uri"_L1, event.file_uri},
        {"available"_L1, file.error_code == 0},
    };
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
    const bool is_binary = begins_as_binary_log(start);
    const bool is_json = begins_as_json_log(start);
    if (!is_binary && !is_json && !begins_as_text_log(start))
        return {};
    const std::optional<QByteArray> content = TFile::ReadBytes(filename, largest_log);
    if (!content)
        return {};

    LoadedLog log;
    if (is_binary)
        log.root = load_binary_log(*content, filename, log.is_whole);
    else if (is_json)
        log.root = load_json_log(*content, filename);
    else
        log = {load_text_log(*content, filename), content->endsWith('\n')};
    return log;
}

int write_external_filelist(const TLogGroup &log, const QString &target_path, Tlog_kind kind)
{
    int count = 0;
    QJsonArray files;
    for (const LogEventPtr &event : select_all(log)) {
        if (event->file_uri.isEmpty())
            continue;
        ++count;
        if (event->kind <= kind)
            files += file_to_json(*event);
    }
    if (count == 0)
        return 0;
    const QJsonObject list{{"fileset_size"_L1, double(count)}, {"fileset"_L1, files}};
    return TFile::WriteBytes(target_path, ascii_json(list), only_for_user) ? count : -1;
}
