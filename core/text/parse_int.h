#pragma once

#include "core/text/primitives/fast_runtime.h"

#include <optional>

// The number at the front of a text: blanks and signs in any order (each "-" turns the sign), then decimal
// digits, or hexadecimal ones behind "$" or "0x". `end` is the index behind the last digit: 0 when there is
// none, and when the number is too large, whose value is then the nearest one.
NumberAtFront<qint64> parse_int_ansi(QByteArrayView text);
NumberAtFront<qint64> parse_int_wide(QStringView text);

// A length as a peer states it: nothing but digits, and not too many. Whoever reads a message more freely
// than its sender meant it can be made to take a part of it for the next message.
std::optional<qint64> parse_length(QByteArrayView text, int base = 10);
