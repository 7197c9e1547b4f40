/*
 * Holds what an encoding job has set for each video, audio and subtitle stream, and estimates the
 * bytes that come of it. The lists given to Boost.Describe decide which members the generic JSON
 * functions see, so a new member is not stored until it is named there. Video adds its rate
 * control to the JSON by hand. Estimates for video and audio come from bitrate and duration, those
 * for subtitles from the size of the source.
 */
#pragma once

#include "engine/model/rate_control.h"

#include <memory>

// The name is enough here, as a shared_ptr can hold a type that is still incomplete.
struct Tydl_stream_spec;

// What an encoding job makes of one stream of its source.

struct TFFconv_video_output {
    bool enabled = false;
    int source_input = 0; // file and stream
    int source_stream = 0;
    // Copies of this struct share the one description and can't change it through this pointer.
    std::shared_ptr<const Tydl_stream_spec> source_infos = {}; // not stored
    // At 0 or below it doesn't limit the estimate.
    double source_duration = 0;                                // seconds
    // This is the whole estimate when video_codec is copy, so it has to be filled in for that.
    qint64 source_datasize = 0;                                // bytes
    evideo_codec video_codec = evideo_codec::none;
    QString video_lang = {};
    int video_width = 0;
    int video_height = 0;
    bool video_scaling = false;
    bool video_framerate = false;
    eencoding_speed encoding_speed = eencoding_speed::normal;
    TFFconv_ratecontrol rate_control = {};
    QString video_fps = {};
    QString video_aspect_ratio = {};

    void LoadFromJson(const QJsonObject &json);
    QJsonObject SaveToJson() const;
    qint64 estimate_raw_datasize(double duration) const; // bytes
};
// rate_control is absent because SaveToJson() and LoadFromJson() handle it as an object of its
// own.
BOOST_DESCRIBE_STRUCT(TFFconv_video_output, (),
                      (enabled, source_input, source_stream, source_duration, source_datasize, video_codec,
                       video_lang, video_width, video_height, video_scaling, video_framerate, encoding_speed,
                       video_fps, video_aspect_ratio))

struct TFFconv_audio_output {
    bool enabled = false;
    int source_input = 0;
    int source_stream = 0;
    std::shared_ptr<const Tydl_stream_spec> source_infos = {}; // not stored
    double source_duration = 0;
    qint64 source_datasize = 0;
    eaudio_codec audio_codec = eaudio_codec::none;
    QString audio_lang = {};
    int audio_kbps = 0;
    int audio_samplerate = 0;
    int audio_channels = 0;
    bool force_samplerate = false;
    bool force_channels = false;
    QString audio_layout = {};
    bool force_layout = false;
    TFFconv_ratecontrol rate_control = {}; // not stored

    // Goes by rate_control, which is not stored: an object filled from its described fields alone
    // has the default one until somebody sets it.
    qint64 estimate_raw_datasize(double duration) const;
};
BOOST_DESCRIBE_STRUCT(TFFconv_audio_output, (),
                      (enabled, source_input, source_stream, source_duration, source_datasize, audio_codec,
                       audio_lang, audio_kbps, audio_samplerate, audio_channels, force_samplerate,
                       force_channels, audio_layout, force_layout))

struct TFFconv_subtitle_output {
    bool enabled = false;
    int source_input = 0;
    int source_stream = 0;
    std::shared_ptr<const Tydl_stream_spec> source_infos = {}; // not stored
    qint64 source_datasize = 0;
    esubtitle_codec subtitle_codec = esubtitle_codec::none;
    QString subtitle_lang = {};

    // Text has no bitrate to reckon with, so the duration plays no part.
    qint64 estimate_raw_datasize(double /*duration*/) const { return source_datasize; }
};
BOOST_DESCRIBE_STRUCT(TFFconv_subtitle_output, (),
                      (enabled, source_input, source_stream, source_datasize, subtitle_codec, subtitle_lang))
