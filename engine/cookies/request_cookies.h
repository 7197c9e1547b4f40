#pragma once

#include "engine/cookies/cookie.h"
#include "engine/model/request.h"

// The cookies among a request's headers. Those of a "Cookie" line are for the request's own host, unless a
// "Set-Cookie" line tells for which hosts and paths its site has set one.
QList<TcookieRec> cookies_of_headers(const TFullRequest &request);

// Radar asks as the browser asked. The headers are those of a request of the browser's, with the "Set-Cookie"
// lines of its answer. These give way to the ones for a download, out of all that the browser has for the
// site:
// - Where the browser has asked go the same cookies as before. It may have held others back, since it was
//   another site that wanted the request, and a request can act. Those that have come up on a page since go
//   there, too.
// - Elsewhere on the site goes what belongs there, if the site's own `page` has asked, but no strict ones if
//   another site has opened that. Where it is empty, it is only what the browser gives to other sites' pages.
void take_cookies_along(QList<std::pair<QString, QString>> &headers, const QUrl &url,
                        const QByteArray &cookies_of_site, const QUrl &page);

// The same for a page that another site may have opened. The headers are those of a request of its own, which
// lacks what the browser holds back where another site has framed the page. Nobody's link gets strict ones.
void take_link_cookies_along(QList<std::pair<QString, QString>> &headers, const QUrl &url,
                             const QByteArray &cookies_of_site, bool is_framed);
