#pragma once

#include <QString>

enum class TTextAlign { TaLeft, TaCenter, TaRight };

// Pads a text to `width`. A fill of several units is a pattern that runs towards or away from the text, and
// its last unit is repeated.
QString align_text(const QString &text, qsizetype width, TTextAlign align, const QString &fill = QChar(u' '));
