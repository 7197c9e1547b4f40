#pragma once

#include "engine/cookies/cookie.h"
#include "engine/model/request.h"

// The cookies among a request's headers. Those of a "Cookie" line are for the request's own host, unless a
// "Set-Cookie" line tells for which hosts and paths its site has set one, and what it is by now.
QList<TcookieRec> cookies_of_headers(const TFullRequest &request);

// The request's headers without the cookies of that site.
QString headers_without_cookies_of(const QString &site, const TFullRequest &request);
