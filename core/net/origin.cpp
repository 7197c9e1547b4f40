#include "core/net/origin.h"

#include <QRegularExpression>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

const auto safe_scheme = u"https"_s;

int usual_port(const QString &scheme)
{
    return scheme == safe_scheme ? 443 : 80;
}

} // namespace

bool Origin::is_safe() const
{
    return scheme == safe_scheme;
}

bool Origin::has_usual_port() const
{
    return port == usual_port(scheme);
}

QString Origin::address() const
{
    const QString server = scheme + "://"_L1 + host;
    return has_usual_port() ? server : server + u':' + QString::number(port);
}

std::optional<Origin> origin_of(const QString &address)
{
    static const QRegularExpression clear(
        uR"(\A(https?)://([\w.-]+|\[[\da-f:.]+\])(?::(\d{0,5}))?(?:[/?#]\P{Cc}*)?\z)"_s,
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    const QRegularExpressionMatch match = clear.match(address);
    const QString named = match.captured(2);
    const QString host =
        named.startsWith(u'[') ? named.toLower() : QString::fromLatin1(QUrl::toAce(named)).toLower();
    if (host.isEmpty())
        return std::nullopt;
    const QString scheme = match.captured(1).toLower();
    const QString port = match.captured(3);
    return Origin{scheme, host, port.isEmpty() ? usual_port(scheme) : port.toInt()};
}

std::optional<Origin> origin_of(const QUrl &address)
{
    return origin_of(address.toString(QUrl::FullyEncoded | QUrl::RemoveUserInfo));
}

bool is_same_server(const std::optional<Origin> &asked, const std::optional<Origin> &known)
{
    if (!asked || !known || asked->host != known->host)
        return false;
    return asked == known || (asked->is_safe() && asked->has_usual_port() && known->has_usual_port());
}

QString without_page(QString headers)
{
    static const QRegularExpression page(uR"(^(Referer:\s*\w+://)(?:[^/?#\r\n]*@)?([^/?#\r\n]+/?)[^\r\n]*)"_s,
                                         QRegularExpression::CaseInsensitiveOption |
                                             QRegularExpression::MultilineOption);
    return headers.replace(page, u"\\1\\2"_s);
}
