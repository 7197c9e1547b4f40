#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QStringView>

#include <optional>
#include <span>

// Base64 is written by QByteArray::toBase64. Reading takes the standard and the URL-safe alphabet, blanks and
// line breaks anywhere, and a text without its padding.

// Nothing when something else follows the last group; `so_far` receives the bytes in either case.
std::optional<QByteArray> base64_decode(QByteArrayView text, QByteArray *so_far = nullptr);
std::optional<QByteArray> base64_decode(QStringView text, QByteArray *so_far = nullptr);

// Exactly `length` bytes, whose text begins at `offset` and ends at a blank, a "-" or the end of the text.
std::optional<QByteArray> base64_decode_at(QStringView text, qsizetype offset, qsizetype length);
// Into room for a known number of bytes; false where the text has fewer. What follows them isn't read.
bool base64_decode_into(QStringView text, std::span<char> bytes);
