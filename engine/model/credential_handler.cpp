#include "engine/model/credential_handler.h"

#include "core/net/origin.h"
#include "engine/model/credential.h"

#include <QUrl>

using namespace Qt::StringLiterals;

TCredentialHandler::TCredentialHandler(const TCredential &from) : credential(from)
{
    update_regex(credential.match_string);
}

bool TCredentialHandler::update_regex(const QString &pattern)
{
    // Only where it is repeated does a dot stand for any sign: "www.site.com" is not for www-site.com.
    static const QRegularExpression plain_dot(uR"((?<!\\)\.(?![*+?{]))"_s);
    // "*.site.com", as one writes it for a site with all its hosts.
    static const QRegularExpression any_host(uR"(^([\w+.-]+://)?\*\.)"_s);
    const QString wanted =
        pattern.trimmed().replace(any_host, uR"(\1(?:[\w-]+\.)*)"_s).replace(plain_dot, uR"(\.)"_s);
    // An empty match is none, and no pattern may keep the program busy. None begins within a name, as that of
    // "site.com" in notsite.com would, or ends within a port.
    regex = QRegularExpression(uR"((*NOTEMPTY)(*LIMIT_MATCH=1000000)(?!(?<=[^./])\w)(?:)"_s + wanted +
                                   uR"()(?!(?<=:\d|:\d{2}|:\d{3}|:\d{4})\d))"_s,
                               QRegularExpression::DotMatchesEverythingOption |
                                   QRegularExpression::CaseInsensitiveOption); // as hosts are compared
    error_text = regex.isValid() ? QString() : regex.errorString();
    return regex.isValid();
}

bool TCredentialHandler::matches(const QString &address) const
{
    // Scheme, host, port and the rest, without a login.
    static const QRegularExpression parts(
        uR"(^([\w+.-]+://)?(?:[^/?#]*@)?(\[[^\]/?#]*\]|[^/?#:]*)(:\d*)?(.*))"_s,
        QRegularExpression::DotMatchesEverythingOption);
    if (!regex_is_valid())
        return false;
    const QRegularExpressionMatch found = parts.match(address);
    const QString host = found.captured(2);
    const QString path = found.captured(4).isEmpty() ? u"/"_s : found.captured(4);
    const auto fits = [&](const QString &name, const QString &rest) {
        return regex.match(found.captured(1) + name + rest).hasMatch();
    };
    // "site.com" is found in "site.com.evil.example" and "evil.example/site.com" too, but even without the
    // last letter of the host.
    const auto needs_host = [&](const QString &rest) {
        return fits(host, rest) && !fits(host.left(host.size() - 1), rest);
    };
    // "site" is for site.com and site.org, and ".*" for all. No domain ends in "zzz".
    const bool is_for_any_end = fits(host, u"/"_s) && fits(host.section(u'.', -2, -2), u".zzz/"_s);
    return is_for_any_end || needs_host(u"/"_s) || needs_host(path) || needs_host(found.captured(3) + path);
}

bool TCredentialHandler::may_follow(const QString &address) const
{
    if (!matches(address) || !is_for_any_host(credential))
        return matches(address);
    const std::optional<Origin> server = origin_of(address);
    if (!server)
        return false;
    const QUrl url(address + (QUrl(address).path().isEmpty() ? "/"_L1 : ""_L1));
    const auto fits = [&](const QString &scheme, int port) {
        QUrl other = url;
        other.setScheme(scheme);
        other.setPort(port);
        return regex.match(other.toString()).hasMatch();
    };
    // It names what it doesn't fit without.
    const int port = server->has_usual_port() ? -1 : server->port;
    const bool is_usual = server->is_safe() && server->has_usual_port();
    return is_usual || (fits(server->scheme, port) && (server->is_safe() || !fits(u"zzz"_s, port)) &&
                        (server->has_usual_port() || !fits(server->scheme, 0)));
}
