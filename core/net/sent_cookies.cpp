#include "core/net/sent_cookies.h"

using namespace Qt::StringLiterals;

QList<QNetworkCookie> sent_cookies(const QByteArray &value, const QUrl &url)
{
    QList<QNetworkCookie> cookies;
    for (const QByteArray &pair : value.split(';')) {
        const qsizetype equals = pair.indexOf('=');
        if (equals < 1)
            continue;
        QNetworkCookie cookie(pair.first(equals).trimmed(), pair.sliced(equals + 1).trimmed());
        cookie.setDomain(url.host());
        cookie.setPath(u"/"_s);
        cookie.setSecure(url.scheme() == "https"_L1);
        cookies += cookie;
    }
    return cookies;
}
