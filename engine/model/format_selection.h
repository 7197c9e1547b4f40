#pragma once

#include "core/settings/stored_types.h"
#include "engine/model/conversion.h"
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
// last format, so only a page without formats gives nothing. For an MP3 it is the sound alone.
QList<Tydl_stream_spec> GetSelectedStreams(const Tydl_meta_information &information, QStringView format_text,
                                           etarget_container target);

// One thing to choose: a video in a language, or a sound. The streams are the page's.
struct FormatOffer {
    const Tydl_stream_spec *video = nullptr; // null where only sound is wanted
    const Tydl_stream_spec *sound = nullptr; // null where the video has its own, or none
    QString language = {};                   // may be empty

    QString ids() const;  // "137+140"
    int standing() const; // less than that of others where it isn't the film itself, but another version
    // Whether a user can tell no difference before it is there.
    bool is_like(const FormatOffer &other) const;
};
// The best comes first, and of each quality the language that yt-dlp would choose. Of those that are alike,
// only one is left: the film itself, as the target holds it, since encoding takes hours; else what yt-dlp
// would choose.
QList<FormatOffer> format_offers(const Tydl_meta_information &information, etarget_container target);
// What a format text means.
FormatOffer chosen_offer(const Tydl_meta_information &information, QStringView format_text,
                         etarget_container target);

// What comes nearest to streams that were chosen of a page, now that it was read again: its formats may have
// other ids by then, or be gone. Nothing where it has none of the same kind.
QList<Tydl_stream_spec> nearest_streams(const Tydl_meta_information &information,
                                        const QList<Tydl_stream_spec> &chosen);

struct StreamPreset {
    QList<Tydl_stream_spec> streams = {};
    bool fits = false; // else it is the nearest that there is
};
StreamPreset GetStreamPreset(const Tydl_meta_information &information, eTargetResolution preset,
                             etarget_container target);

// What keeps quality and language of a choice in another container. A sound gets a video of the preset.
QString format_for_container(const Tydl_meta_information &information, const QString &format_text,
                             const QString &preset, etarget_container target);

// For a download that is to end as sound alone; in that language, if there is one. An empty record where no
// format is known to have any.
Tydl_stream_spec GetBestAudioStream(const Tydl_meta_information &information, const QString &language);

struct Tydl_localized_streams {
    QString locale_id; // may be empty
    QList<const Tydl_stream_spec *> streams;
};
// The sounds that can be merged with a video, by language; the highest bit rate comes first.
QList<Tydl_localized_streams> list_compatible_audios(const Tydl_meta_information &information,
                                                     const Tydl_stream_spec &video);
