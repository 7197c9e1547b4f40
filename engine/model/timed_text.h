#pragma once

#include <QByteArray>

// A subtitle in TTML, which ffmpeg can't read, as SubRip: its words and their times. Empty where it can't be
// read to its end. What is no XML stays, as SAMI does.
QByteArray subrip_of_ttml(const QByteArray &text);
