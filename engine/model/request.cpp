#include "engine/model/request.h"

#include "core/crypto/sha1.h"
#include "core/log/secrets.h"
#include "core/net/origin.h"
#include "engine/model/credential.h"

#include <QRegularExpression>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;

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
    const QString time = programme > 0 ? u"_at%1"_s.arg(programme) : QString();
    return sha1_text_hex(QString(url + headers + entry + time + build_auth_hash(credential)));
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
    std::optional<Origin> own = origin_of(login_url.isEmpty() ? url : login_url);
    std::optional<Origin> asking = origin_of(address);
    for (std::optional<Origin> *server : {&own, &asking})
        if (*server && (*server)->host.startsWith("www."_L1))
            (*server)->host.remove(0, 4);
    return is_same_server(asking, own);
}

QString TFullRequest::headers_for(const QString &address) const
{
    const std::optional<Origin> server = origin_of(address);
    if (is_same_server(server, origin_of(url)))
        return headers;
    QString lines = headers_for_others(headers, *this);
    for (const QString &line : secret_headers(headers)) {
        const QString name = line.section(u':', 0, 0) + u' ';
        if (std::ranges::any_of(sent_elsewhere, [&](const QString &sent) {
                return sent.startsWith(name) && is_same_server(server, origin_of(sent.sliced(name.size())));
            }))
            lines += line + "\r\n"_L1;
    }
    return lines;
}

bool has_secret_address(const TFullRequest &request)
{
    return request.has_login() || request.origin == request_origin_radar;
}

bool hides_page(const TFullRequest &request)
{
    return has_secret_address(request) || !request.headers.contains("Referer:"_L1, Qt::CaseInsensitive);
}

QString shown_referer(const QString &line, const QString &address, const TFullRequest &request)
{
    const std::optional<Origin> page = origin_of(line.section(u':', 1).trimmed());
    return hides_page(request) && !is_same_server(origin_of(address), page) ? without_page(line) : line;
}

QString headers_for_others(const QString &headers, const TFullRequest &request)
{
    const QString harmless = harmless_headers(headers);
    return hides_page(request) ? without_page(harmless) : harmless;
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
