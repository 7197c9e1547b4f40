#pragma once

#include <QNetworkCookie>
#include <QUrl>

// What the value of a "Cookie" header holds, as cookies of the host that it is sent to: it tells neither for
// which other hosts nor for which paths they were set.
QList<QNetworkCookie> sent_cookies(const QByteArray &value, const QUrl &url);

// Of a cookie for that file alone, whatever its query, which may sign it; or for that very address, which is
// a path with a question mark, as site_secrets.py reads it.
QString path_of_one(const QUrl &address, bool is_with_query);
