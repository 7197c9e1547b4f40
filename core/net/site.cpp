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
    QNetworkCookie cookie("name");
    for (qsizetype count = 2; count <= host.count(u'.'); ++count) {
        const QString domain = host.section(u'.', -count);
        cookie.setDomain(u'.' + domain);
        if (rules.validateCookie(cookie, url))
            return domain;
    }
    return host;
}
