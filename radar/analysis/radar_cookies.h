#pragma once

#include "radar/analysis/traffic_analysis.h"

// A request of radar's has no more power than the browser's own request for that page had.
//
// So what the browser has sent for the find and for its page goes along again. The other cookies that it has
// for the site go only where the site's own page has asked, and no other site has a hand in it: by a link, a
// frame, or a request of its own. The find gets them all as "Set-Cookie" headers.
void take_cookies_along(TDownloaditemToParse &found, const QByteArray &cookies_of_site);
