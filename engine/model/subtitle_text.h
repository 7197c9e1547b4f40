#pragma once

#include <QByteArray>
#include <QString>

// A subtitle's file in UTF-8, which is all that ffmpeg and WebVTT know. One without a byte order mark that is
// no UTF-8 is taken for what its language was mostly written in before.
QByteArray subtitle_in_utf8(const QByteArray &file, const QString &lang_code);

// A WebVTT without its styles, regions and notes: ffmpeg takes the first of them for the end. Others stay.
QByteArray cues_alone(const QByteArray &text);
bool has_line(const QByteArray &text); // to show
