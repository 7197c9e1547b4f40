#include "core/settings/settings_file.h"

#include "core/text/ascii_json.h"

#include <QDateTime>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

constexpr QLatin1StringView header_key("zem_settings");
constexpr int revision = 1;

} // namespace

QByteArray settings_to_file(QJsonObject settings)
{
    settings[header_key] =
        QJsonObject{{u"timestamp"_s, QDateTime::currentSecsSinceEpoch()}, {u"revision"_s, revision}};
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
