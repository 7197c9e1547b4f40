#pragma once

#include "core/settings/stored_types.h"
#include "engine/model/media_information.h"

// Which of a page's formats to download. A format text names them: "137+140", or a resolution like
// "video_hd".

// Storyboards are pictures; a stream that is unknown altogether is in none of these.
struct StreamCounts {
    int audio_only = 0;
    int video_only = 0;
    int audio_video = 0;
    int storyboards = 0;

    int count_available_audio(bool with_combined) const
    {
        return audio_only + (with_combined ? audio_video : 0);
    }
    int count_available_video(bool with_combined) const
    {
        return video_only + (with_combined ? audio_video : 0);
    }
};
StreamCounts count_streams(const Tydl_meta_information &information);

const Tydl_stream_spec *stream_spec(const Tydl_meta_information &information, QStringView format_id);

// One stream, or a video and its sound. An empty text stands for yt-dlp's choice, and an unknown one for the
// last format, so only a page without formats gives nothing.
QList<Tydl_stream_spec> GetSelectedStreams(const Tydl_meta_information &information, QStringView format_text);

struct StreamPreset {
    QList<Tydl_stream_spec> streams = {};
    bool fits = false; // else it is the nearest that there is
};
StreamPreset GetStreamPreset(const Tydl_meta_information &information, eTargetResolution preset);

// For a download that is to end as sound alone. An empty record where no format is known to have any.
Tydl_stream_spec GetBestAudioStream(const Tydl_meta_information &information);

struct Tydl_localized_streams {
    QString locale_id; // may be empty
    QList<Tydl_stream_spec> streams;
};
// The sounds that can be merged with a video, by language; if `sort`, the highest bit rate comes first.
QList<Tydl_localized_streams> list_compatible_audios(const Tydl_meta_information &information,
                                                     const Tydl_stream_spec &video, bool sort);
