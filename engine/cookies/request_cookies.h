#pragma once

#include "engine/cookies/cookie.h"
#include "engine/model/request.h"

// The cookies among a request's headers. Those of a "Cookie" line are for the request's own host, unless a
// "Set-Cookie" line tells for which hosts and paths its site has set one.
QList<TcookieRec> cookies_of_headers(const TFullRequest &request);

// Those that a server gets only with what the page asks for, each as "name=value". A browser holds them back
// where another site's link leads, and where that redirects.
QStringList cookies_held_back(const TFullRequest &request, const QUrl &server);

// Radar asks as the browser asked. The headers are those of a request of the browser's, with the "Set-Cookie"
// lines of its answer. These give way to the ones for a download, out of all that the browser has for the
// site:
// - Where the browser has asked go the same cookies as before. It may have held others back, since it was
//   another site that wanted the request, and a request can act.
// - Elsewhere on the site goes what belongs there, if the site's own `page` has asked, but no strict ones if
//   another site has opened that. Where it is empty, it is only what the browser gives to other sites' pages.
void take_cookies_along(QList<std::pair<QString, QString>> &headers, const QUrl &url,
                        const QByteArray &cookies_of_site, const QUrl &page);

// The same for a page to which another site may have led. The headers are those that the browser sent for it,
// or where it didn't ask, those of a request of the page's own. That lacks what the browser holds back where
// another site has framed the page.
void take_link_cookies_along(QList<std::pair<QString, QString>> &headers, const QUrl &url,
                             const QByteArray &cookies_of_site, bool is_framed);
