#pragma once

#include <QNetworkCookie>
#include <QUrl>

// What the value of a "Cookie" header holds, as cookies of the host that it is sent to: it tells neither for
// which other hosts nor for which paths they were set.
QList<QNetworkCookie> sent_cookies(const QByteArray &value, const QUrl &url);
