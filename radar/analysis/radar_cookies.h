#pragma once

#include "radar/analysis/traffic_analysis.h"

#include <QNetworkCookie>

// A request of radar's has no more power than the browser's own request had, and nobody can tell which page
// or frame has asked for something.
//
// So what the browser has sent for the find, and for what that consists of, goes along again, and nothing
// else. Only a page that was opened in a tab of its own, by no other site, gets all cookies that there are.
// The find has them as "Set-Cookie" headers.
void take_cookies_along(TDownloaditemToParse &found, const QByteArray &cookies_of_site,
                        const QList<QNetworkCookie> &sent_for_parts = {});

// The page that plays the find, by the same rule, for when that has a new address.
TDownloaditemToParse page_of(const TDownloaditemToParse &found, const QByteArray &cookies_of_site);
