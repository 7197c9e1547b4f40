#pragma once

#include "engine/item/item_context.h"

// Whether what has come is the whole download: only here is that decided. `start` is that of the file, and
// there is no reading of one that is no media.
StepResult judge_media(const std::optional<MediaReading> &reading, const QByteArray &start,
                       const TProgressBloc &progress);

// Whether what a conversion has made can be played: ffmpeg claims success over nothing, too.
StepResult judge_conversion(const std::optional<MediaReading> &made, const MediaReading &source,
                            bool is_music);

// Whether it has less than it says. Without its end an MP4 mostly can't be read at all.
bool breaks_off(const std::optional<MediaReading> &reading, const QByteArray &start,
                const TProgressBloc &progress);

// The seconds that a whole download lacks at its end, by its own head, where neither site nor page has told
// how long it is.
double missing_end(const MediaReading &reading, const QByteArray &start, const ItemRecord &record);

StepResult web_page_failure();
StepResult no_media_failure();

// What a download lacks though it is complete.
enum class MediaFault : quint8 {
    none,
    broke_off,      // its live stream went away without an end
    shortened,      // it has gaps, or ends long before what the page has told
    silent,         // radar may find the picture of a film alone
    omits_subtitles // that were chosen: they are empty, or its file can't hold them
};
// The gravest, as the user is told only one.
MediaFault gravest_fault(const ItemRecord &record);
