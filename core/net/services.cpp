#include "core/net/services.h"

#include "core/log/log.h"
#include "core/os/machine/program_path.h"

#include <QFile>
#include <QHostAddress>
#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

QUrl read_address(const QJsonObject &object, QLatin1StringView name)
{
    if (!object.contains(name))
        return {};
    const QUrl address(object[name].toString(), QUrl::StrictMode);
    if (is_safe_address(address))
        return address;
    log_event(LK_ERROR, u"services.json: \"%s\" is no https address, so it is off."_s, QString(name));
    return {};
}

} // namespace

QString services_path()
{
    return QFileInfo(program_path()).path() + "/services.json"_L1;
}

Services read_services(const QString &path)
{
    QFile file(path);
    if (!file.exists())
        return {};
    const QJsonDocument document = QJsonDocument::fromJson(file.open(QFile::ReadOnly) ? file.readAll() : "");
    if (!document.isObject()) {
        log_event(LK_ERROR, u"\"%s\" can't be read, so all services are off."_s, path);
        return {};
    }
    const QJsonObject all = document.object();
    const QJsonObject pages = all["pages"_L1].toObject();
    return {.update = read_address(all, "update"_L1),
            .report = read_address(all, "report"_L1),
            .translations = read_address(all, "translations"_L1),
            .flags = read_address(all, "flags"_L1),
            .answer_key = all["answer_key"_L1].toString().toLatin1(),
            .translation_key = all["translation_key"_L1].toString(),
            .support_page = read_address(pages, "support"_L1),
            .forum_page = read_address(pages, "forum"_L1),
            .tutorials_page = read_address(pages, "tutorials"_L1),
            .guide_page = read_address(pages, "guide"_L1),
            .history_page = read_address(pages, "history"_L1),
            .facebook_page = read_address(pages, "facebook"_L1),
            .youtube_page = read_address(pages, "youtube"_L1),
            .twitter_page = read_address(pages, "twitter"_L1),
            .reddit_page = read_address(pages, "reddit"_L1),
            .discord_page = read_address(pages, "discord"_L1),
            .translator_page = read_address(pages, "translator"_L1)};
}

bool is_safe_address(const QUrl &address)
{
    const QString host = address.host();
    if (!address.isValid() || host.isEmpty())
        return false;
    const bool is_loopback = host == "localhost"_L1 || QHostAddress(host).isLoopback();
    return address.scheme() == "https"_L1 || (address.scheme() == "http"_L1 && is_loopback);
}

QUrl service_url(const QUrl &service, const QString &path)
{
    if (service.isEmpty())
        return {};
    QUrl url = service.adjusted(QUrl::StripTrailingSlash);
    const QString base = url.path() == "/"_L1 ? QString() : url.path();
    url.setPath(base + (path.startsWith(u'/') ? path : u'/' + path));
    return url;
}
