#pragma once

#include <QStringList>

class QUrl;

bool is_web_address(const QString &url); // http or https
bool is_web_address(const QUrl &url);

// The web addresses in a text, in their order, without what a sentence, a chat or markup puts around them.
QStringList extract_urls(const QString &text);
QString extract_first_url(const QString &text); // empty where there is none

// The same, but one that has a line to itself keeps its end, as that of "https://x.com/Yahoo!" may be real.
// If the site has no such page, extract_first_url() tells what else may be meant.
QStringList written_urls(const QString &text);

// What somebody typed as addresses: several are apart by blanks or lines, and none needs its "https://". Of a
// sentence only the addresses count, unless it is one for yt-dlp, as "ytsearch:cats and dogs".
QStringList typed_urls(const QString &text);

// A server that only its own network knows by that name: "nas", "nas.local".
bool is_home_name(const QString &host);

QStringList extract_emails(const QString &text);

// A text in which no address has a "name:password@" any more.
QString without_login(QString text);

// An address up to its "?".
QString strip_url_query(const QString &url);

// Without what a site makes anew for each visitor. Signatures, tokens and times are long, while a film may
// have a number.
QString without_signature(const QString &url);

// The same text for all ways to write one address.
QString address_key(const QString &url);

// Tells addresses apart without keeping them, as they may hold a token. 0 without one.
quint64 address_mark(const QString &url);
// Whether two marked addresses differ at most in what a site makes anew for each visitor.
bool differ_in_signature(quint64 one_mark, quint64 other_mark);
