#include "core/net/sent_cookies.h"

#include <QRegularExpression>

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

QString path_of_one(const QUrl &address, bool is_with_query)
{
    static const QRegularExpression whole_site(uR"(/(index\.\w+)?$)"_s);
    QString path = address.path(QUrl::FullyEncoded);
    if (path.isEmpty())
        path = u"/"_s;
    if (is_with_query || path.contains(whole_site))
        path += u'?' + address.query(QUrl::FullyEncoded);
    return path.replace(u';', "%3B"_L1); // which would end it in a header
}
