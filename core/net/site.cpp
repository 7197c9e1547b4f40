#include "core/net/site.h"

#include <QHostAddress>
#include <QNetworkCookie>
#include <QNetworkCookieJar>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

struct CookieRules : QNetworkCookieJar {
    using QNetworkCookieJar::validateCookie; // it knows the domains under which anybody gets a name
};

} // namespace

QString site_of(const QUrl &url)
{
    const QString host = url.host();
    if (!QHostAddress(host).isNull())
        return host;
    const CookieRules rules;
    QUrl below = url; // since each host may have cookies of its own
    below.setHost(u"x."_s + host);
    QNetworkCookie cookie("name");
    QString site = host;
    for (qsizetype count = host.count(u'.') + 1; count > 1; --count) {
        const QString domain = host.section(u'.', -count);
        cookie.setDomain(u'.' + domain);
        if (!rules.validateCookie(cookie, below))
            break;
        site = domain;
    }
    return site;
}
