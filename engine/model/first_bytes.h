#pragma once

#include <QByteArray>

// What the first bytes of a file or of an answer tell, whatever its name and its server say.
inline constexpr qint64 telling_start = 1024; // enough for most of these

// What a site sends in place of media where it wants a login: HTML, or JSON for programs.
bool is_web_page(const QByteArray &start);

bool is_mp4(const QByteArray &start); // or one of its kin: MOV, M4A, 3GP

bool is_photo(const QByteArray &start); // a JPEG or WebP that is small because it isn't exact

// A film may come slowly and without a length, but only a whole file tells where its parts are.
bool is_of_whole_file(const QByteArray &start);

// The seconds that AVI, WAV and ASF have by their own head, which ffprobe ignores where less has come. 0 for
// others, and where it doesn't tell.
double told_length(const QByteArray &start);

// Whether a recording holds more than its head. That may be long, so it takes the first `longest_head` bytes.
bool holds_media(const QByteArray &start);
inline constexpr qint64 longest_head = 1 << 20;
