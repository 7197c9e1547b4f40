#pragma once

#include "engine/model/codec_records.h"

#include <QList>

// What an encoder can do for a stream. Bit rates are in kbit/s, qualities in percent.
struct TFFconv_limits {
    evideo_codec video_codec = evideo_codec::none; // one of them is set
    eaudio_codec audio_codec = eaudio_codec::none;
    int min_bitrate = 0;
    int max_bitrate = 0;
    int sane_min_bitrate = 0;
    int sane_max_bitrate = 0;
    int sane_bitrate = 0;
    QList<int> bitrate_table = {}; // ascending, for an encoder that takes no others
    double sane_min_quality = 0;
    double sane_max_quality = 0;
    double sane_quality = 0;
    int quality_steps = 0;
    bool have_q_mode = false;
    bool have_b_mode = false;
    int v_width = 0; // what they are for
    int v_height = 0;
    int a_channels = 0;
    int a_samplerate = 0;

    static TFFconv_limits preset_video_limits(evideo_codec codec, int width, int height);
    static TFFconv_limits preset_audio_limits(eaudio_codec codec, int channels, int sample_rate = 0);
};

enum class eratecontrol_preset : quint8 { automatic, bitrate, quality, both };

// The limits, and what the user chose within them.
struct TFFconv_ratecontrol : TFFconv_limits {
    eratecontrol_preset preset = eratecontrol_preset::automatic;
    double user_quality = 0;
    int user_bitrate = 0;
    bool have_user_bitrate = false;
    bool have_user_quality = false;

    int getcurrent_bitrate() const;
    void setcurrent_bitrate(int value);
    double getcurrent_quality() const;
    void setcurrent_quality(double value);
    int adjust_bitrate(int value) const; // the nearest that the encoder takes

    struct Trackbar {
        double position = 0;
        double min = 0;
        double max = 0;
        double step = 0;
    };
    // All zero where the encoder has no such control. A sane one keeps to the sensible range.
    Trackbar q_trackbar(bool sane) const;
    Trackbar bitrate_trackbar(bool sane) const;

    int estimate_current_bitrate() const;
    // The quality on an encoder's own scale, from `low` to `high`.
    double estimate_current_quality(bool sane, double low, double high) const;

    // The choice alone.
    void LoadFromJson(const QJsonObject &json);
    QJsonObject SaveToJson() const;
};
BOOST_DESCRIBE_STRUCT(TFFconv_ratecontrol, (),
                      (user_quality, user_bitrate, have_user_bitrate, have_user_quality))

// The bit rate that a picture of this size needs, and how many times that an encoder needs at a CRF. One
// below 0 is the encoder's own choice.
double resolution_bitrate(int width, int height);
double h264_quality_factor(double crf);
double hevc_quality_factor(double crf);
double h264_bitrate_estimate(int width, int height, double crf);
double hevc_bitrate_estimate(int width, int height, double crf);

// Between a quality in percent and a value of an encoder's scale.
int quality_to_scale_value(const TFFmpegCodecQRange &scale, double quality);
double scale_value_to_quality(double value, const TFFmpegCodecQRange &scale);
