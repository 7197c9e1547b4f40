#include "engine/model/credential_handler.h"

#include "core/net/origin.h"
#include "core/net/site.h"
#include "engine/model/credential.h"

#include <QRegularExpression>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// "https://", "www.", "site.com", ":8443" and "/films/1", without a login.
struct Parts {
    QString scheme, hosts, site, port, path;
};

Parts parts_of(const QString &address)
{
    constexpr qsizetype longest_path = 2000; // a page decides how long it is
    static const QRegularExpression parts(uR"((?s)^(\w+://)?(?:[^/?#]*@)?([^/?#]*?)(:\d*)?([/?#].*)?$)"_s);
    const QRegularExpressionMatch part = parts.match(address);
    const QString host = part.captured(2);
    const QString site = host.section(u'.', -1 - site_of(QUrl("http://"_L1 + host)).count(u'.'));
    const QString path = part.captured(4).left(longest_path);
    return {part.captured(1), host.chopped(site.size()), site, part.captured(3),
            path.isEmpty() ? u"/"_s : path};
}

} // namespace

TCredentialHandler::TCredentialHandler(const TCredential &from) : credential(from)
{
    static const QRegularExpression any_host(uR"((^|/)\*\.)"_s); // "*.site.com", as one writes it
    // Only where it is repeated does a dot stand for any sign: "www.site.com" is not for www-site.com.
    static const QRegularExpression plain_dot(uR"((?<!\\)\.(?![*+?{]))"_s);
    pattern_ = credential.match_string.trimmed();
    pattern_.replace(any_host, uR"(\1(?:.*\.)?)"_s).replace(plain_dot, uR"(\.)"_s);
    if (const QRegularExpression regex(pattern_); !regex.isValid())
        error_text = regex.errorString();
}

bool TCredentialHandler::spells(const QString &name, const QString &before, const QString &behind) const
{
    // ".", "[^/]", "\S"
    static const QRegularExpression any_sign(uR"(((?<!\\)(?:\.|\[[^]]*[\w^][^]]*\])|\\[DSWw]))"_s);
    // Where a sign stands shows by how many there are from it to the end.
    const QString outside_name =
        u"(?:(?!.{%1})|(?=.{%2}))"_s.arg(behind.size() + 1).arg((name + behind).size() + 1);
    const QString others = "(?:"_L1 + outside_name + ".)*"_L1;
    const QString pattern = QString(pattern_).replace(any_sign, "(?:"_L1 + outside_name + "\\1)"_L1);
    // No pattern may keep the program busy, and an empty match is none. Hosts are compared without case.
    const QRegularExpression regex("(*NOTEMPTY)(*LIMIT_MATCH=1000000)(?si)^"_L1 + others + "\\K(?:"_L1 +
                                   pattern + ")(?="_L1 + others + "$)"_L1);
    return regex.match(before + name + behind).hasMatch();
}

bool TCredentialHandler::is_for_any_site() const
{
    return regex_is_valid() && spells({}, u"https://"_s, {});
}

bool TCredentialHandler::matches(const QString &address) const
{
    const auto [scheme, hosts, site, port, path] = parts_of(address);
    return regex_is_valid() &&
           (spells(site, scheme + hosts, path) || spells(site + port, scheme + hosts, path) ||
            spells(site.section(u'.', 0, 0), scheme, u'.' + path) || // "site" is for site.com and site.org
            spells({}, scheme, {}));                                 // ".*" is for all
}

bool TCredentialHandler::may_follow(const QString &address) const
{
    if (!is_for_any_host(credential) || !matches(address))
        return matches(address);
    const std::optional<Origin> server = origin_of(address);
    const auto [scheme, hosts, site, port, path] = parts_of(address);
    const bool is_usual = server && server->has_usual_port();
    const QString behind = "://"_L1 + hosts + site + (is_usual ? QString() : port) + path;
    return server && (is_usual || spells(site + port, scheme + hosts, path)) &&
           (server->is_safe() || spells(u"http"_s, {}, behind));
}
