#pragma once

#include <QJsonObject>
#include <QString>

#include <boost/describe.hpp>

// What is known of ffmpeg's codecs and of tests of its encoders, as read_fields and write_fields store it.

BOOST_DEFINE_FIXED_ENUM_CLASS(ecodec_type, quint8, none, video, audio, subtitle, attachment)
BOOST_DEFINE_FIXED_ENUM_CLASS(evideo_codec, quint8, none, copy, avc, hevc, av1, vp9)
BOOST_DEFINE_FIXED_ENUM_CLASS(eaudio_codec, quint8, none, copy, aac, ac3, opus, mp3)
BOOST_DEFINE_FIXED_ENUM_CLASS(esubtitle_codec, quint8, none, copy, ass, srt, dvd, bd)
BOOST_DEFINE_FIXED_ENUM_CLASS(ehw_flavor, quint8, software, hardware, hybrid)
BOOST_DEFINE_FIXED_ENUM_CLASS(eencoding_speed, quint8, normal, streaming, slow, double_pass)
BOOST_DEFINE_FIXED_ENUM_CLASS(ecodec_test_state, quint8, unavailable, untested, testing, tested_broken,
                              tested_working)

// A line of ffmpeg's log.
struct Tffmpeg_log {
    QString codec_context = {};
    QString codec_address = {};
    QString severity = {};
    QString message = {};
    int level = 0;
    int category = 0;

    bool LoadFromJson(const QJsonObject &json); // false without a message
    QJsonObject SaveToJson() const;
};
BOOST_DESCRIBE_STRUCT(Tffmpeg_log, (), (severity, message, level, category))

// The quality scale of an encoder.
struct TFFmpegCodecQRange {
    int absolute_worst = 0;
    int reasonable_worst = 0;
    int reasonable_default = 0;
    int reasonable_best = 0;
    int absolute_best = 0;
    int automatic_default = 0;
};
inline constexpr TFFmpegCodecQRange h264_scale{51, 28, 23, 17, 1, -1};
inline constexpr TFFmpegCodecQRange hevc_scale{51, 34, 28, 22, 1, -1}; // AV1 too
inline constexpr TFFmpegCodecQRange vp9_scale{63, 35, 31, 15, 0, -1};
inline constexpr TFFmpegCodecQRange mp3_scale{9, 6, 4, 3, 0, -1};

struct TffmpegCodecDefinition {
    ecodec_type codec_type = ecodec_type::none;
    evideo_codec video_codec = evideo_codec::none;
    eaudio_codec audio_codec = eaudio_codec::none;
    esubtitle_codec subtt_codec = esubtitle_codec::none;
    QString format_name = {};
    QString codec_name = {};
    QString long_name = {};
    QString caption = {};
    QString in_formats = {};
    TFFmpegCodecQRange q_range = {}; // not stored
};
BOOST_DESCRIBE_STRUCT(TffmpegCodecDefinition, (),
                      (codec_type, video_codec, audio_codec, subtt_codec, format_name, codec_name, long_name,
                       caption, in_formats))

struct TFFmpegCodecTestItem {
    QString format_name = {};
    QString codec_name = {};
    ecodec_type codec_type = ecodec_type::none;
    eencoding_speed encoder_speed = eencoding_speed::normal;
    ehw_flavor hw_flavor = ehw_flavor::software;
    QString test_duration = {};
    QString video_resolution = {};
    QString video_framerate = {};
    QString audio_samplerate = {};
    QString audio_channels = {};
    QString cmdline = {};
    QString test_file = {};
    QString log_file = {};
    bool started = false;
    bool success = false;
    float speed = 0;
    qint64 test_timestamp = 0;

    // Only a test of its kind has the two fields about video, or those about audio.
    void LoadFromJson(const QJsonObject &json);
    QJsonObject SaveToJson() const;
    QString description() const; // for people, while the test runs
};
BOOST_DESCRIBE_STRUCT(TFFmpegCodecTestItem, (),
                      (format_name, codec_name, codec_type, encoder_speed, hw_flavor, test_duration,
                       video_resolution, video_framerate, audio_samplerate, audio_channels, cmdline,
                       test_file, log_file, started, success, speed, test_timestamp))
