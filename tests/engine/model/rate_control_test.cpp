#include "core/types/plain_json.h"
#include "engine/model/encoder_output.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(RateControl, LimitsSuitTheCodec)
{
    const TFFconv_limits avc = TFFconv_limits::preset_video_limits(evideo_codec::avc, 1920, 1080);
    EXPECT_EQ(avc.sane_bitrate, 3930);
    EXPECT_EQ(avc.sane_min_bitrate, 982);
    EXPECT_EQ(avc.sane_max_bitrate, 15720);
    EXPECT_DOUBLE_EQ(avc.sane_quality, 56);
    EXPECT_DOUBLE_EQ(avc.sane_max_quality, 68);
    EXPECT_DOUBLE_EQ(avc.sane_min_quality, 46);
    EXPECT_EQ(TFFconv_limits::preset_video_limits(evideo_codec::avc, 0, 1080).sane_bitrate, 0);
    EXPECT_FALSE(TFFconv_limits::preset_video_limits(evideo_codec::copy, 1920, 1080).have_b_mode);

    const TFFconv_limits aac = TFFconv_limits::preset_audio_limits(eaudio_codec::aac, 6);
    EXPECT_EQ(aac.sane_min_bitrate, 200);
    EXPECT_EQ(aac.sane_max_bitrate, 392);
    EXPECT_EQ(aac.sane_bitrate, 296);
}

TEST(RateControl, TheModelFollowsSizeAndQuality)
{
    EXPECT_NEAR(h264_bitrate_estimate(1920, 1080, 23), 3930, 0.5);
    EXPECT_GT(hevc_bitrate_estimate(1920, 1080, 22), hevc_bitrate_estimate(1920, 1080, 28));
    for (const auto estimate : {h264_bitrate_estimate, hevc_bitrate_estimate})
        EXPECT_EQ(estimate(1280, 720, -1), resolution_bitrate(1280, 720)) << "the encoder's own choice";
}

TEST(RateControl, KeepsToWhatTheEncoderTakes)
{
    TFFconv_ratecontrol ac3{TFFconv_limits::preset_audio_limits(eaudio_codec::ac3, 2)};
    EXPECT_EQ(ac3.getcurrent_bitrate(), 160);
    ac3.setcurrent_bitrate(300);
    EXPECT_EQ(ac3.getcurrent_bitrate(), 256);
    ac3.setcurrent_bitrate(20);
    EXPECT_EQ(ac3.getcurrent_bitrate(), 32);

    const TFFconv_ratecontrol avc{TFFconv_limits::preset_video_limits(evideo_codec::avc, 1920, 1080)};
    EXPECT_EQ(avc.adjust_bitrate(1000000), 150000);
    EXPECT_EQ(avc.bitrate_trackbar(true).max, 15720);
    EXPECT_EQ(avc.q_trackbar(false).step, 2);
}

TEST(RateControl, EstimatesFromTheChosenQuality)
{
    const auto estimate = [](const TFFconv_limits &limits, double quality) {
        TFFconv_ratecontrol chosen{limits, eratecontrol_preset::quality};
        chosen.setcurrent_quality(quality);
        return chosen.estimate_current_bitrate();
    };
    const TFFconv_limits avc = TFFconv_limits::preset_video_limits(evideo_codec::avc, 1920, 1080);
    EXPECT_GT(estimate(avc, 70), avc.sane_bitrate);
    EXPECT_LT(estimate(avc, 40), avc.sane_bitrate);
    const TFFconv_limits aac = TFFconv_limits::preset_audio_limits(eaudio_codec::aac, 2);
    EXPECT_EQ(estimate(aac, 0), 52);
    EXPECT_EQ(estimate(aac, 20.5), 72);
    EXPECT_EQ(estimate(aac, 100), 208);
    EXPECT_EQ(estimate(TFFconv_limits::preset_audio_limits(eaudio_codec::mp3, 2), 100), 245);
}

TEST(EncoderOutput, IsEstimatedAndStored)
{
    TFFconv_audio_output audio{.source_duration = 300, .rate_control = {}};
    audio.rate_control.sane_bitrate = 128;
    EXPECT_EQ(audio.estimate_raw_datasize(600), 4'800'000);

    TFFconv_video_output video{.enabled = true, .video_codec = evideo_codec::av1, .video_width = 640};
    video.rate_control.preset = eratecontrol_preset::quality;
    video.rate_control.setcurrent_quality(70);
    const QJsonObject json = video.SaveToJson();
    EXPECT_EQ(json["video_codec"_L1], u"av1"_s);
    TFFconv_video_output read;
    read.LoadFromJson(json);
    EXPECT_EQ(read.SaveToJson(), json);
    EXPECT_EQ(read.rate_control.getcurrent_quality(), 70);
}

TEST(CodecTest, TellsWhatIsTested)
{
    const TFFmpegCodecTestItem test{.format_name = u"HEVC"_s,
                                    .codec_name = u"libx265"_s,
                                    .codec_type = ecodec_type::video,
                                    .hw_flavor = ehw_flavor::hybrid,
                                    .video_resolution = u"640x360"_s,
                                    .video_framerate = u"25"_s};
    EXPECT_EQ(test.description(), u"Testing Video HEVC 640x360, 25 fps (libx265 hybrid), please wait..."_s);
    QJsonObject json;
    write_fields(json, test);
    TFFmpegCodecTestItem read;
    read_fields(json, read);
    EXPECT_EQ(read.description(), test.description());
}

} // namespace
