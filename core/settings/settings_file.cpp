#include "core/settings/settings_file.h"

#include "core/os/machine/exe_version.h"
#include "core/text/ascii_json.h"

#include <QDateTime>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

constexpr QLatin1StringView header_key("zem_settings");

} // namespace

QByteArray settings_to_file(QJsonObject settings, int revision, const TExeVersion *program)
{
    QJsonObject header{{u"timestamp"_s, QDateTime::currentSecsSinceEpoch()}, {u"revision"_s, revision}};
    if (program) {
        header["exe"_L1] = program->path;
        header["exe_version"_L1] = program->version;
        header["exe_hash"_L1] = QString::fromLatin1(program->hash_bytes.toHex());
        header["zem_pid"_L1] = program->product_id;
    }
    settings[header_key] = header;
    return ascii_json(settings);
}

std::optional<QJsonObject> settings_from_file(const QByteArray &text)
{
    QJsonParseError error;
    QJsonDocument document = QJsonDocument::fromJson(text, &error);
    if (error.error == QJsonParseError::GarbageAtEnd)
        document = QJsonDocument::fromJson(text.first(error.offset));
    if (!document[header_key].isObject())
        return std::nullopt;
    return document.object();
}

SettingsHeader settings_header(const QJsonObject &file)
{
    return {file[header_key]["revision"_L1].toInt(), file[header_key]["timestamp"_L1].toInteger()};
}
