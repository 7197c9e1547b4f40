#pragma once

#include "engine/cookies/cookie.h"

#include <optional>

// The file format in which yt-dlp and many others take cookies: one a line, in seven fields with tabs between
// them.

// With its line end; empty for a cookie that would break the file.
QByteArray netscape_line(const TcookieRec &cookie);

std::optional<TcookieRec> decode_netscape_line(QStringView line);

// Whether a text file holds at least one cookie.
bool is_netscape_cookies_file(const QString &path);
