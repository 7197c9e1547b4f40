#include "engine/programs/private_request.h"

#include "core/files/file_content.h"
#include "core/files/replacement.h"
#include "core/locale/international.h"
#include "core/log/log.h"
#include "core/net/origin.h"
#include "core/net/site.h"
#include "core/os/ipc/runtime_path.h"
#include "engine/cookies/browsers.h"
#include "engine/cookies/netscape_cookies.h"
#include "engine/cookies/request_cookies.h"
#include "engine/model/credential.h"
#include "engine/model/site_names.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalServer>
#include <QLocalSocket>
#include <QTemporaryDir>

#include <sys/mman.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

// The path of the new file, or an empty text.
QString add_file(PrivateFiles &files, const QByteArray &content)
{
    const std::shared_ptr<PrivateFile> file = PrivateFile::make(content);
    if (!file)
        return {};
    files += file;
    return file->path();
}

// What may go to an address, for the plugin, which quotes it, and then where its name has led.
QByteArray answer(const SiteSecrets &secrets, const QByteArray &question)
{
    const QJsonDocument asked = QJsonDocument::fromJson(question);
    const QString address = asked[0].toString();
    QList<QHostAddress> servers;
    for (const QJsonValue &server : asked[1].toArray())
        servers += QHostAddress(server.toString());
    QJsonObject headers;
    for (const QString &line : secrets.headers_for(address))
        headers[line.section(u':', 0, 0)] = line.section(u':', 1).trimmed();
    const bool is_server = QUrl(address).path().isEmpty(); // as TLS asks, else it is a page
    const QJsonObject login = login_parameters(secrets.deciphered_credential_for(address, is_server));
    const QJsonObject told{{u"is_guarded"_s, bool(secrets.may_ask)},
                           {u"may_ask"_s, !secrets.may_ask || secrets.may_ask(QUrl(address), servers)},
                           {u"site"_s, real_name(site_of(QUrl(address)))},
                           {u"headers"_s, headers},
                           {u"login"_s, login}};
    return QJsonDocument(told).toJson(QJsonDocument::Compact);
}

// Of the user's own file, which may have those of all sites. Other lines stay as they are, for yt-dlp to
// read.
QByteArray cookies_in(const QString &file, const CookieRule &rule)
{
    QByteArrayList lines = TFile::ReadRawByteStringFile(file).value_or(QByteArray()).split('\n');
    lines.removeIf([&](const QByteArray &line) {
        const std::optional<TcookieRec> cookie = decode_netscape_line(QString::fromUtf8(line));
        return cookie && !rule(cookie->domain, {});
    });
    return lines.join('\n');
}

// Of all that a browser has, each as its domain and whether it is strict.
QByteArray choose_cookies(const CookieRule &rule, const QByteArray &question)
{
    QJsonArray chosen;
    for (const QJsonValue cookie : QJsonDocument::fromJson(question).array())
        if (rule(cookie[0].toString(), cookie[1].toInt() != 0))
            chosen += cookie;
    return QJsonDocument(chosen).toJson(QJsonDocument::Compact);
}

} // namespace

QJsonObject page_in(const QString &text)
{
    static const QRegularExpression web_page(
        uR"(^(?:[^/?#]*:)?(https?://(([^/?#]*?)(?::\d*)?))(?=[/?#]|$))"_s,
        QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch page = web_page.match(text);
    if (!page.hasMatch())
        return {};
    const std::optional<Origin> origin = origin_of(text.sliced(page.capturedStart(1)));
    const QString behind_server = text.sliced(page.capturedEnd(1));
    return {{u"address"_s, origin ? origin->address() + behind_server : QString()},
            {u"server"_s, page.captured(2)},
            {u"host"_s, page.captured(3)},
            {u"elsewhere"_s, text.first(page.capturedStart(2)) + "site.invalid"_L1 + behind_server}};
}

bool answer_plugin(PrivateRequest &request, const QString &name,
                   const std::function<QByteArray(const QByteArray &question)> &answer)
{
    const auto server = std::make_shared<QLocalServer>();
    const auto serve = [answer](QLocalSocket *plugin) {
        if (!plugin->canReadLine())
            return;
        plugin->write(answer(plugin->readLine().trimmed()));
        plugin->disconnectFromServer();
    };
    QObject::connect(server.get(), &QLocalServer::newConnection, [server = server.get(), serve] {
        while (QLocalSocket *plugin = server->nextPendingConnection()) {
            QObject::connect(plugin, &QLocalSocket::disconnected, plugin, &QObject::deleteLater);
            QObject::connect(plugin, &QLocalSocket::readyRead, plugin, [plugin, serve] { serve(plugin); });
        }
    });
    const QString path = request.plugins->filePath(name); // nobody else can enter that folder
    request.environment[name] = path;
    request.files += server;
    return server->listen(path);
}

std::shared_ptr<PrivateFile> PrivateFile::make(const QByteArray &content)
{
    const auto made = std::make_shared<PrivateFile>();
    made->file_ = Descriptor(::memfd_create("fetchora", MFD_CLOEXEC));
    const int file = made->file_.get();
    const bool is_written = made->file_ && ::fchmod(file, 0600) == 0 &&
                            ::write(file, content.data(), size_t(content.size())) == content.size();
    return is_written ? made : nullptr;
}

QString PrivateFile::path() const
{
    return u"%1/fd/%2"_s.arg(QFileInfo(u"/proc/self"_s).canonicalFilePath()).arg(file_.get());
}

QByteArray PrivateFile::content() const
{
    QFile file(path());
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

bool add_plugins(PrivateRequest &request, PluginWay way)
{
    request.plugins = std::make_shared<QTemporaryDir>(runtime_path(u"fetchora-XXXXXX"_s));
    request.files += request.plugins;
    const QString folder = request.plugins->filePath(u"fetchora"_s);
    for (const QString &name : QDir(u":/yt_dlp"_s).entryList()) {
        QFile plugin(":/yt_dlp/"_L1 + name);
        Replacement copy(folder + "/yt_dlp_plugins/extractor/fetchora/"_L1 + name);
        if (!plugin.open(QIODevice::ReadOnly))
            return false;
        copy.write(plugin.readAll());
        if (copy.commit(Replacement::Until::Renamed) != 0)
            return false;
    }
    request.environment[u"YTDLP_NO_PLUGINS"_s] = u""_s; // whatever the user has there for his own
    if (way == PluginWay::option) {
        request.ydl.extra_params << u"--plugin-dirs=default"_s
                                 << u"--plugin-dirs="_s + request.plugins->path();
    } else {
        const QString others = qEnvironmentVariable("PYTHONPATH");
        request.environment[u"PYTHONPATH"_s] = others.isEmpty() ? folder : folder + u':' + others;
    }
    return true;
}

bool add_received(PrivateRequest &request, const ReceivedTexts &received)
{
    if (received.isEmpty())
        return true;
    QJsonArray heads;
    QByteArray texts; // they may be long, so they follow as they are
    for (const auto &[address, content_type, text] : received) {
        heads += QJsonArray{address, content_type, text.size()};
        texts += text;
    }
    const auto file = PrivateFile::make(QJsonDocument(heads).toJson(QJsonDocument::Compact) + '\n' + texts);
    if (!file)
        return false;
    request.files += file;
    request.environment[u"FETCHORA_RECEIVED"_s] = file->path();
    return true;
}

std::optional<PrivateRequest> private_request(YdlRequest ydl, const QByteArray &cookies,
                                              const SiteSecrets &secrets, const EngineAbilities &abilities)
{
    PrivateRequest result{std::move(ydl)};
    TFullRequest &request = result.ydl.request;
    const auto answer_referer = [request](const QByteArray &question) {
        const QJsonDocument asked = QJsonDocument::fromJson(question);
        return shown_referer(asked[0].toString(), asked[1].toString(), request).toLatin1();
    };
    const CookieRule rule = secrets.cookie_rule();
    if (!add_plugins(result, abilities.plugin_way) ||
        !answer_plugin(result, u"FETCHORA_COOKIES"_s, std::bind_front(choose_cookies, rule)) ||
        !answer_plugin(result, u"FETCHORA_SECRETS"_s, std::bind_front(answer, secrets)) ||
        !answer_plugin(result, u"FETCHORA_REFERER"_s, answer_referer))
        return std::nullopt;
    result.ydl.extra_params += script_arguments(abilities);
    const TLocaleItem &user = get_international().user_default();
    result.environment[u"FETCHORA_LANGUAGE"_s] = user.iso639_1_lang_code() + u' ' + user.iso639_2_lang_code();

    TCredential &credential = request.credential;
    const QString users_own = uses_cookies(credential) ? credential.cookies_file : QString();
    QByteArray text = cookies.isEmpty() ? cookies_in(users_own, rule) : cookies;
    if (text.isEmpty() && !users_own.isEmpty())
        log_event(LK_WARNING, u"There are no cookies in \"%s\"."_s, users_own);
    for (const TcookieRec &cookie : cookies_of_headers(request))
        text += (text.isEmpty() ? "# Netscape HTTP Cookie File\n" : "\n") + netscape_line(cookie);
    credential.cookies_file = text.isEmpty() ? QString() : add_file(result.files, text);
    if (!text.isEmpty() && credential.cookies_file.isEmpty())
        return std::nullopt;
    // An old yt-dlp doesn't look everywhere, and any would end for want of the browser, even where no cookies
    // are needed.
    if (credential.browser_data_dir.isEmpty()) {
        if (const std::optional<Tydl_browser_item> browser = browser_find(credential.cookies_browser))
            credential.browser_data_dir = browser->default_data_dir;
        else
            credential.cookies_browser.clear();
    }

    if (const QByteArray config = private_config(result.ydl, abilities); !config.isEmpty()) {
        result.ydl.private_config = add_file(result.files, config);
        if (result.ydl.private_config.isEmpty())
            return std::nullopt;
    }
    return result;
}

std::shared_ptr<PrivateFile> add_cookie_jar(PrivateRequest &request)
{
    std::shared_ptr<PrivateFile> jar = PrivateFile::make();
    if (jar)
        request.environment[u"FETCHORA_COOKIE_JAR"_s] = jar->path();
    return jar;
}
