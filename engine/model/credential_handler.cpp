#include "engine/model/credential_handler.h"

#include "core/net/origin.h"
#include "engine/model/credential.h"

using namespace Qt::StringLiterals;

namespace {

// What a pattern says of the host and its port: "^https?://.*site.com(:81)?/films/.*$" becomes
// "\.site\.com(:81)?". Whatever fits a dot is one here, so ".*" stands for whole names.
QString server_pattern(QString pattern)
{
    // ".", "\.", ".*", "\S+", "[^/]*"
    static const QRegularExpression dots(uR"((?:(?:\\?\.|\\S|\[[^]]*[./^][^]]*\])[*+?]*)+)"_s);
    // "^", "https?", "://"
    static const QRegularExpression scheme(uR"(\^|\bhttps?\b\??|(?:\\\.)?\\?:?\\?/\\?/)"_s);
    // "/films/(a|b).*", "$", up to the end of an alternative
    static const QRegularExpression path(uR"(\\?[/$](?:\\.|[^|()]|(\((?:[^()]|(?1))*\)))*)"_s);
    static const QRegularExpression letter(u"\\w"_s);
    pattern.replace(dots, uR"(\.)"_s).remove(scheme);
    const QString any_host = uR"([^:]*|\.\[.*)"_s;
    return pattern.contains(letter) ? pattern.remove(path) : any_host;
}

// No pattern may keep the program busy, and an empty match is none. Hosts are compared without case.
QRegularExpression compiled(const QString &pattern)
{
    return QRegularExpression(u"(*NOTEMPTY)(*LIMIT_MATCH=1000000)(?si)^"_s + pattern);
}

} // namespace

TCredentialHandler::TCredentialHandler(const TCredential &from) : credential(from)
{
    static const QRegularExpression any_host(uR"((^|/)\*\.)"_s); // "*.site.com", as one writes it
    const QString pattern = credential.match_string.trimmed().replace(any_host, uR"(\1(?:.*\.)?)"_s);
    // What it fits begins before the path.
    address_ = compiled(uR"([^/]*(?://[^/]*)?\K(?:%1))"_s.arg(pattern));
    // "site.com" is for www.site.com, too, but nothing is for all that ends in ".com".
    server_ = compiled(uR"((?!\.\.)(?:.+(?=\.[^.]+\.[^.]))?\.?(?:%1)\.?$)"_s.arg(server_pattern(pattern)));
    for (const QRegularExpression &regex : {address_, server_})
        if (!regex.isValid())
            error_text = regex.errorString();
}

bool TCredentialHandler::names(const QString &host, const QString &port) const
{
    const auto fits = [&](const QString &name) {
        return server_.match(u'.' + name + port + u'.').hasMatch();
    };
    return fits(host) || fits(host.section(u'.', -2, -2)); // "site" is for site.com and site.org
}

bool TCredentialHandler::matches(const QString &address) const
{
    static const QRegularExpression parts(uR"((?s)^(\w+://)?(?:[^/?#]*@)?([^/?#]*?)(:\d*)?([/?#].*)?$)"_s);
    const QRegularExpressionMatch part = parts.match(address);
    const QString path = part.captured(4).isEmpty() ? u"/"_s : part.captured(4);
    const auto fits = [&](const QString &host, const QString &port) {
        return names(host, port) && address_.match(part.captured(1) + host + port + path).hasMatch();
    };
    return regex_is_valid() && (fits(part.captured(2), {}) || fits(part.captured(2), part.captured(3)));
}

bool TCredentialHandler::may_follow(const QString &address) const
{
    static const QRegularExpression http(uR"(^[^/]*\bhttp(?=s\?|\W))"_s);
    const std::optional<Origin> server = origin_of(address);
    return matches(address) &&
           (!is_for_any_host(credential) ||
            (server && (server->is_safe() || credential.match_string.contains(http)) &&
             (server->has_usual_port() || names(server->host, u":%1"_s.arg(server->port)))));
}
