#pragma once

#include <QString>

class QUrl;

// "kino.co.uk" for "www.kino.co.uk": the shortest domain for which a host may set a cookie.
QString site_of(const QUrl &url);
