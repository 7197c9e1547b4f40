#pragma once

#include "engine/item/item_context.h"

// Whether what has come is the whole download: only here is that decided. `start` is that of the file, and
// there is no reading of one that is no media.
StepResult judge_media(const std::optional<MediaReading> &reading, const QByteArray &start,
                       const TProgressBloc &progress);

// Whether what a conversion has made can be played: ffmpeg claims success over nothing, too.
StepResult judge_conversion(const std::optional<MediaReading> &made, const TProgressBloc &progress);

// The length of what has come, if it ends long before what the page has told; else 0. A site may give no more
// than a preview, and of DASH yt-dlp fetches only one period.
double shortened_length(double length, double told);

// Whether it has less than it says. Without its end an MP4 mostly can't be read at all.
bool breaks_off(const std::optional<MediaReading> &reading, const QByteArray &start);

StepResult web_page_failure();
StepResult no_media_failure();
