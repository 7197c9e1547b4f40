#include "engine/model/request.h"

#include "core/crypto/sha1.h"
#include "core/log/secrets.h"
#include "core/net/site.h"
#include "core/types/enum_set.h"
#include "engine/model/credential.h"
#include "engine/model/credential_handler.h"

#include <QRegularExpression>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int plain_port = 80;
constexpr int safe_port = 443;

int port_of(const QUrl &url)
{
    return url.port(url.scheme() == "https"_L1 ? safe_port : plain_port);
}

} // namespace

QString request_origin_text(erequest_origin origin)
{
    switch (origin) {
    case request_origin_user:
        return u"user"_s;
    case request_origin_radar:
        return u"radar"_s;
    case request_origin_clipboard:
        return u"clipboard"_s;
    }
    return {};
}

QString TFullRequest::build_url_hash() const
{
    if (url.isEmpty())
        return {};
    const QString entry = playlist_index > 0 ? u"_pli%1"_s.arg(playlist_index) : QString();
    return sha1_text_hex(QString(url + headers + entry + build_auth_hash(credential)));
}

void TFullRequest::move_to(const QString &address)
{
    headers = headers_for(address);
    if (has_own_credential() && login_url.isEmpty())
        login_url = url;
    url = address;
}

bool TFullRequest::has_own_credential() const
{
    return is_anonymous || have_auth(credential);
}

bool TFullRequest::has_login() const
{
    return !QUrl(url).userInfo().isEmpty();
}

bool TFullRequest::is_own_site(const QString &address) const
{
    const QUrl own(login_url.isEmpty() ? url : login_url);
    QUrl other(address);
    if (credential.credential_type == ECredentialType::ct_client_certificate) // TLS asks by the host alone
        other.setPort(own.port());
    // One of the settings says itself for what it is.
    const bool is_typed_here = credential.match_string.isEmpty();
    return (is_typed_here ? is_same_site(other, own) : is_same_server(other, own)) ||
           TCredentialHandler(credential).matches(address);
}

QString TFullRequest::headers_for(const QString &address) const
{
    const QUrl server(address);
    if (is_same_server(server, QUrl(url)))
        return headers;
    QString lines = headers_for_others(headers, *this);
    for (const QString &line : secret_headers(headers)) {
        const QString name = line.section(u':', 0, 0) + u' ';
        if (std::ranges::any_of(sent_elsewhere, [&](const QString &sent) {
                return sent.startsWith(name) && is_same_server(server, QUrl(sent.sliced(name.size())));
            }))
            lines += line + "\r\n"_L1;
    }
    return lines;
}

TCredential TFullRequest::credential_for(const QString &address) const
{
    using enum ECredentialType;
    // The others name their hosts themselves, or are for the medium, wherever it is.
    constexpr EnumSet logins{ct_username_password, ct_twofactor, ct_client_certificate};
    const bool is_meant = !logins.contains(credential.credential_type) || is_own_site(address);
    return is_meant ? credential : TCredential();
}

bool has_secret_address(const TFullRequest &request)
{
    return request.has_login() || request.origin == request_origin_radar;
}

QString headers_for_others(const QString &headers, const TFullRequest &request)
{
    static const QRegularExpression page(uR"(^(Referer:\s*\w+://[^/?#\r\n]+/?)[^\r\n]*)"_s,
                                         QRegularExpression::CaseInsensitiveOption |
                                             QRegularExpression::MultilineOption);
    const QString harmless = harmless_headers(headers);
    return has_secret_address(request) ? QString(harmless).replace(page, u"\\1"_s) : harmless;
}

bool is_same_site(const QUrl &address, const QUrl &known)
{
    const auto own_port = [](const QUrl &url) {
        const int port = port_of(url);
        return port == plain_port ? safe_port : port;
    };
    return !address.host().isEmpty() && site_of(address) == site_of(known) &&
           own_port(address) == own_port(known);
}

bool is_same_server(const QUrl &address, const QUrl &known)
{
    if (address.host() != known.host())
        return false;
    if (address.scheme() == known.scheme())
        return port_of(address) == port_of(known);
    return known.scheme() == "http"_L1 && port_of(known) == plain_port && port_of(address) == safe_port;
}

QString header_text(const QList<std::pair<QString, QString>> &headers)
{
    QString text;
    for (const auto &[name, value] : headers)
        text += name + u':' + value + "\r\n"_L1;
    return text;
}

QStringList header_lines(const QString &headers)
{
    static const QRegularExpression line_end(u"[\r\n]"_s);
    return headers.split(line_end, Qt::SkipEmptyParts);
}

QString harmless_headers(const QString &headers)
{
    QString harmless;
    for (const QString &line : header_lines(headers))
        if (is_harmless_header(line))
            harmless += line + "\r\n"_L1;
    return harmless;
}

QStringList secret_headers(const QString &headers)
{
    static const QRegularExpression header(u"^(?!(?:Set-)?Cookie:)[\\w-]+:"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    QStringList lines = header_lines(headers).filter(header);
    lines.removeIf(is_harmless_header);
    return lines;
}

bool have_cookie_in_headers(const QString &headers)
{
    return std::ranges::any_of(header_lines(headers),
                               [](const QString &line) { return line.startsWith("Cookie:"_L1); });
}
