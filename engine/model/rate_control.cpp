/*
 * Works out which bit rates and qualities a codec can take, which of them are sensible, and what
 * bit rate a choice will lead to. Outside, quality is a number from 0 to 100;
 * quality_to_scale_value and scale_value_to_quality translate it to and from the codec's own
 * scale. The presets supply defaults, and a value of the user takes their place once its flag,
 * have_user_bitrate or have_user_quality, is set. The estimates weigh these by the preset.
 */
#include "engine/model/rate_control.h"

#include "core/types/plain_json.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

// An exponential of a cubic in the logarithm of the number of pixels: 1920 x 1080 gives about
// 3950. A side below 1 gives 0, as it has no logarithm to work with.
double resolution_bitrate(int width, int height)
{
    if (width < 1 || height < 1)
        return 0;
    const double x = std::log(double(width) * height);
    return std::exp(3.09515654458664 * x + 0.00406740694893 * x * x * x - 0.16827630827902 * x * x -
                    13.65362958749756);
}

// Falls as CRF grows and is about 1 at 23, so it turns a bit rate meant for 23 into that for
// another CRF: 28 gives about 0.55. A negative CRF leaves the rate as it is.
double h264_quality_factor(double crf)
{
    if (crf < 0)
        return 1;
    return std::exp(-3.208989201e-5 * crf * crf * crf + 0.00390583650949 * crf * crf -
                    0.25434945048887 * crf + 4.16952853295584);
}

// Falls in the same way, also from about 1 at 23; 28 gives about 0.53.
double hevc_quality_factor(double crf)
{
    if (crf < 0)
        return 1;
    return std::exp(-1.20556947024e-5 * crf * crf * crf + 0.0015749019566482 * crf * crf -
                    0.184175898858399 * crf + 3.5504280711582794);
}

double h264_bitrate_estimate(int width, int height, double crf)
{
    return resolution_bitrate(width, height) * h264_quality_factor(crf);
}

double hevc_bitrate_estimate(int width, int height, double crf)
{
    return resolution_bitrate(width, height) * hevc_quality_factor(crf);
}

namespace {

struct VideoCodec {
    double (*quality_factor)(double crf);
    double share; // of the bit rate that the factor gives
    TFFmpegCodecQRange scale;
    // The sensible range goes from the default rate divided by sane_divisor to that rate times
    // sane_factor: for hevc from a half to three times.
    int sane_divisor;
    int sane_factor;
    int min_bitrate;
    int max_bitrate;
    int quality_steps;
};
constexpr VideoCodec avc{h264_quality_factor, 1, h264_scale, 4, 4, 5, 150000, 50};
constexpr VideoCodec hevc{hevc_quality_factor, 1, hevc_scale, 2, 3, 5, 150000, 50};
constexpr VideoCodec av1{hevc_quality_factor, 0.8, hevc_scale, 4, 4, 5, 150000, 50};
constexpr VideoCodec vp9{hevc_quality_factor, 0.8, vp9_scale, 4, 4, 2, 100000, 63};

// Null for none and copy, which have no rate to work out; callers have to test for it.
const VideoCodec *find_video_codec(evideo_codec codec)
{
    switch (codec) {
    case evideo_codec::avc:
        return &avc;
    case evideo_codec::hevc:
        return &hevc;
    case evideo_codec::av1:
        return &av1;
    case evideo_codec::vp9:
        return &vp9;
    case evideo_codec::none:
    case evideo_codec::copy:
        break;
    }
    return nullptr;
}

// The table has to be ascending and not empty. With that of ac3, 200 gives 192, while 20, below
// the first entry, gives 32.
int largest_up_to(const QList<int> &table, int value)
{
    const auto above = std::ranges::upper_bound(table, value);
    return above == table.begin() ? table.first() : *(above - 1);
}

int aac_bitrate(double quality, int channels)
{
    constexpr struct {
        int each_channel;
        int more;
    } fifths[] = {{20, 12}, {32, 8}, {48, 8}, {64, 8}, {96, 16}};
    // Each fifth of the quality has an entry: 50 gives ceil(2.5) - 1 = 2, so 48 * 2 + 8 = 104 for
    // two channels. The max catches quality 0; one above 100 would reach past the end, so the
    // caller checks it first.
    const auto &fifth = fifths[std::max(0, int(std::ceil(quality / 20)) - 1)];
    return fifth.each_channel * channels + fifth.more;
}

int mp3_bitrate(double quality)
{
    // The scale value is the index, so mp3_scale has to stay within 0 to 9.
    constexpr int steps[] = {245, 225, 190, 175, 165, 130, 115, 100, 85, 65};
    return steps[quality_to_scale_value(mp3_scale, quality)];
}

} // namespace

TFFconv_limits TFFconv_limits::preset_video_limits(evideo_codec codec, int width, int height)
{
    const VideoCodec *known = find_video_codec(codec);
    if (!known)
        return {.video_codec = codec, .v_width = width, .v_height = height};
    // The default is the rate at CRF 23. For avc at 1920 x 1080 it is about 3930, so the sensible
    // range goes from about 980 to 15,700; an unknown size makes all three 0.
    const int sane = qRound(resolution_bitrate(width, height) * known->quality_factor(23) * known->share);
    return {.video_codec = codec,
            .min_bitrate = known->min_bitrate,
            .max_bitrate = known->max_bitrate,
            .sane_min_bitrate = sane / known->sane_divisor,
            .sane_max_bitrate = sane * known->sane_factor,
            .sane_bitrate = sane,
            .sane_min_quality = scale_value_to_quality(known->scale.reasonable_worst, known->scale),
            .sane_max_quality = scale_value_to_quality(known->scale.reasonable_best, known->scale),
            .sane_quality = scale_value_to_quality(known->scale.reasonable_default, known->scale),
            .quality_steps = known->quality_steps,
            .have_q_mode = true,
            .have_b_mode = true,
            .v_width = width,
            .v_height = height};
}

TFFconv_limits TFFconv_limits::preset_audio_limits(eaudio_codec codec, int channels, int sample_rate)
{
    TFFconv_limits limits{.audio_codec = codec, .a_channels = channels, .a_samplerate = sample_rate};
    const auto set_bitrates = [&](int min, int max, int sane_min, int sane_max, int sane) {
        limits.have_b_mode = true;
        limits.min_bitrate = min;
        limits.max_bitrate = max;
        limits.sane_min_bitrate = sane_min;
        limits.sane_max_bitrate = sane_max;
        limits.sane_bitrate = sane;
    };
    const auto set_qualities = [&](double min, double max, double sane) {
        limits.have_q_mode = true;
        limits.quality_steps = 10;
        limits.sane_min_quality = min;
        limits.sane_max_quality = max;
        limits.sane_quality = sane;
    };

    switch (codec) {
    case eaudio_codec::aac:
        // Beyond two channels the rates grow with their number: six give 200 to 392, with 296 as
        // the default.
        if (channels < 2)
            set_bitrates(20, 800, 48, 112, 96);
        else if (channels == 2)
            set_bitrates(20, 800, 72, 192, 128);
        else
            set_bitrates(20, 800, 32 * channels + 8, 64 * channels + 8, 48 * channels + 8);
        set_qualities(25, 75, 50);
        break;
    case eaudio_codec::ac3:
        if (channels <= 2)
            set_bitrates(32, 640, 96, 256, 160);
        else
            set_bitrates(32, 640, 256, 512, 448);
        // Ascending, as largest_up_to needs it. In adjust_bitrate a table takes the place of the
        // bounds.
        limits.bitrate_table = {32,  40,  48,  56,  64,  80,  96,  112, 128, 160,
                                192, 224, 256, 320, 384, 448, 512, 576, 640};
        break;
    case eaudio_codec::opus:
        if (channels == 1)
            set_bitrates(6, 510, 24, 64, 48);
        else if (channels == 2)
            set_bitrates(6, 510, 64, 128, 96);
        else if (channels >= 3 && channels <= 6)
            set_bitrates(6, 510, 128, 256, 192);
        else
            set_bitrates(6, 510, 256, 450, 320);
        set_qualities(20, 100, 100);
        break;
    case eaudio_codec::mp3:
        set_bitrates(8, 320, 64, 224, 160);
        set_qualities(scale_value_to_quality(mp3_scale.reasonable_worst, mp3_scale),
                      scale_value_to_quality(mp3_scale.reasonable_best, mp3_scale),
                      scale_value_to_quality(mp3_scale.reasonable_default, mp3_scale));
        limits.bitrate_table = {8, 16, 24, 32, 40, 48, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};
        break;
    case eaudio_codec::none:
    case eaudio_codec::copy:
        break;
    }
    return limits;
}

int TFFconv_ratecontrol::getcurrent_bitrate() const
{
    if (!have_user_bitrate)
        return sane_bitrate;
    // The user's number stays stored as it is; only the result is rounded down: with the table of
    // mp3, 200 gives 192.
    return bitrate_table.isEmpty() ? user_bitrate : largest_up_to(bitrate_table, user_bitrate);
}

void TFFconv_ratecontrol::setcurrent_bitrate(int value)
{
    // Compared with the value in force, so a control that writes back what it has read turns no
    // default into a choice of the user, nor a stored 200 into 192.
    if (value == getcurrent_bitrate())
        return;
    user_bitrate = value;
    have_user_bitrate = true;
}

double TFFconv_ratecontrol::getcurrent_quality() const
{
    return have_user_quality ? qBound(0.0, user_quality, 100.0) : sane_quality;
}

void TFFconv_ratecontrol::setcurrent_quality(double value)
{
    if (value == getcurrent_quality())
        return;
    user_quality = value;
    have_user_quality = true;
}

int TFFconv_ratecontrol::adjust_bitrate(int value) const
{
    return bitrate_table.isEmpty() ? qBound(min_bitrate, value, max_bitrate)
                                   : largest_up_to(bitrate_table, value);
}

TFFconv_ratecontrol::Trackbar TFFconv_ratecontrol::q_trackbar(bool sane) const
{
    if (!have_q_mode)
        return {};
    return {getcurrent_quality(), sane ? sane_min_quality : 0, sane ? sane_max_quality : 100,
            100.0 / quality_steps};
}

TFFconv_ratecontrol::Trackbar TFFconv_ratecontrol::bitrate_trackbar(bool sane) const
{
    if (!have_b_mode)
        return {};
    const int min = sane ? sane_min_bitrate : min_bitrate;
    const int max = sane ? sane_max_bitrate : max_bitrate;
    // The step is a hundredth of the range and may be a fraction: 1.6 for 64 to 224.
    return {double(getcurrent_bitrate()), double(min), double(max), (max - min) / 100.0};
}

int TFFconv_ratecontrol::estimate_current_bitrate() const
{
    if (preset == eratecontrol_preset::both)
        return user_bitrate;
    if (preset == eratecontrol_preset::bitrate && have_user_bitrate)
        return adjust_bitrate(user_bitrate);
    // Past this line the user has chosen a quality, so user_quality can be used. Copied video
    // isn't encoded, so quality has no effect on its rate.
    if (preset != eratecontrol_preset::quality || !have_user_quality || video_codec == evideo_codec::copy)
        return sane_bitrate;

    // For avc, sane_bitrate stands for CRF 23 and the factor moves it to the chosen one: 3930
    // becomes about 2170 at 28.
    if (const VideoCodec *video = find_video_codec(video_codec)) {
        const int crf = quality_to_scale_value(video->scale, user_quality);
        return qRound(sane_bitrate * video->quality_factor(crf) * video->share);
    }
    if (audio_codec == eaudio_codec::aac)
        return user_quality >= 0 && user_quality <= 100 ? aac_bitrate(user_quality, a_channels)
                                                        : user_bitrate;
    return audio_codec == eaudio_codec::mp3 ? mp3_bitrate(user_quality) : 0;
}

double TFFconv_ratecontrol::estimate_current_quality(bool sane, double low, double high) const
{
    const bool is_chosen =
        have_user_quality && (preset == eratecontrol_preset::quality || preset == eratecontrol_preset::both);
    const double quality = is_chosen ? user_quality : sane_quality;
    const double bounded =
        sane ? qBound(sane_min_quality, quality, sane_max_quality) : qBound(0.0, quality, 100.0);
    // Maps 0 to 100 onto low to high, which may also run downwards: 75 between 51 and 0 gives
    // 12.75.
    return low + (high - low) * bounded / 100;
}

void TFFconv_ratecontrol::LoadFromJson(const QJsonObject &json)
{
    read_fields(json, *this);
    // Bounded before the cast, so a number in the file can't make a preset beyond both; a missing
    // one gives 0.
    preset = eratecontrol_preset(qBound(0, json["preset"_L1].toInt(), int(eratecontrol_preset::both)));
}

QJsonObject TFFconv_ratecontrol::SaveToJson() const
{
    QJsonObject json = fields_as_json(*this);
    json["preset"_L1] = int(preset);
    return json;
}

// Quality 0 is absolute_worst and 100 is absolute_best, whichever number is larger. On a scale
// from 51 down to 0, quality 50 gives 25.5, rounded to 26. The bound keeps the result on the
// scale.
int quality_to_scale_value(const TFFmpegCodecQRange &scale, double quality)
{
    const double share = qBound(0.0, quality / 100, 1.0);
    return qRound(share * (scale.absolute_best - scale.absolute_worst) + scale.absolute_worst);
}

// The way back, without rounding: on a scale from 51 down to 0, 23 gives about 54.9. The two ends
// have to differ, as their distance is the divisor.
double scale_value_to_quality(double value, const TFFmpegCodecQRange &scale)
{
    const double share = (scale.absolute_worst - value) / (scale.absolute_worst - scale.absolute_best);
    return 100 * qBound(0.0, share, 1.0);
}
