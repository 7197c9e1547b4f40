#pragma once

#include <QString>

// A text from outside, made fit for a line of a window: breaks become blanks, and the signs that would turn
// the writing around are gone.
QString one_line(const QString &text);

// A text whose addresses tell an onlooker no login, token or signature.
QString discreet(const QString &text);
