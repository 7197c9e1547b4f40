#pragma once

#include <QString>

class QUrl;

// "kino.co.uk" for "www.kino.co.uk": from the whole host on, the last domain before one like "co.uk", under
// which anybody gets a name, and which may have no cookies.
QString site_of(const QUrl &url);
