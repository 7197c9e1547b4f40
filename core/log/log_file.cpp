#include "core/log/log_file.h"

#include "core/files/file_content.h"
#include "core/log/binary_log.h"
#include "core/log/json_log.h"
#include "core/log/log_search.h"
#include "core/log/text_log_reader.h"
#include "core/paths/file_information.h"
#include "core/time/day_number.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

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
    return TFile::WriteBytes(target_path,
                             format == LogFormat::binary ? save_binary_log(log) : save_json_log(log));
}

LogGroupPtr LoadFromFile(const QString &filename)
{
    const std::optional<QByteArray> content = TFile::ReadRawByteStringFile(filename);
    if (!content)
        return {};
    if (auto log = load_binary_log(*content))
        return log;
    if (auto log = load_json_log(*content))
        return log;
    return load_text_log(*content, filename);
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
    return TFile::WriteBytes(target_path, QJsonDocument(list).toJson(QJsonDocument::Compact)) ? count : -1;
}
