#pragma once

#include "radar/analysis/traffic_analysis.h"

// A request of radar's has no more power than the browser's own request for that page had.
//
// So what the browser has sent for the find goes along again. Another cookie of its site does if every page
// gets it that may have asked: one in a tab of its own that no other site has opened gets all, any other only
// what was sent for it. Where no such page is known, none does. The page's site may be another one, and have
// the key of a stream: what the page's script sends there goes along, too. The find gets them as "Set-Cookie"
// headers.
void take_cookies_along(TDownloaditemToParse &found, const QByteArray &cookies_of_sites);

// The page that plays the find, by the same rule, for when that has a new address.
TDownloaditemToParse page_of(const TDownloaditemToParse &found, const QByteArray &cookies_of_sites);
