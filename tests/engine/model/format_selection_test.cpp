#include "engine/model/format_selection.h"
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum eTargetResolution;

namespace {

QString ids(const QList<Tydl_stream_spec> &streams)
{
    QStringList all;
    for (const Tydl_stream_spec &stream : streams)
        all += stream.format_id;
    return all.join(u'+');
}

Tydl_stream_spec video(const QString &id, int width, int height, float tbr, const QString &container = {})
{
    return {.format_id = id,
            .acodec = u"none"_s,
            .vcodec = u"avc1"_s,
            .width = width,
            .height = height,
            .tbr = tbr,
            .fps = 25,
            .container = container};
}

Tydl_stream_spec audio(const QString &id, float tbr, const QString &container = {},
                       const QString &language = {})
{
    return {.format_id = id,
            .acodec = u"mp4a"_s,
            .vcodec = u"none"_s,
            .tbr = tbr,
            .container = container,
            .language = language};
}

Tydl_meta_information page(const QList<Tydl_stream_spec> &streams)
{
    Tydl_meta_information information;
    information.streams = streams;
    return information;
}

TEST(SelectedStreams, AreThoseThatTheTextNames)
{
    const Tydl_meta_information dash = recorded_information("dash.json"); // sounds 2 and 3, videos 1 and 0
    const auto selected = [&](const QString &text) { return ids(GetSelectedStreams(dash, text)); };
    EXPECT_EQ(selected(u"1+2"_s), u"1+2"_s);
    EXPECT_EQ(selected(u" 2 + 1 "_s), u"1+2"_s) << "the video comes first";
    EXPECT_EQ(selected(u"2+999"_s), u"2"_s);
    EXPECT_EQ(selected(u"999"_s), u"0"_s) << "the last one";
    EXPECT_EQ(selected({}), u"0+3"_s) << "yt-dlp's choice";
    EXPECT_EQ(selected(u"video_best"_s), u"0+3"_s);
    EXPECT_EQ(selected(u"video_sd"_s), u"0+2"_s);

    EXPECT_EQ(ids(GetSelectedStreams(recorded_information("plain.json"), u"999"_s)), u"mp4"_s);
    EXPECT_EQ(ids(GetSelectedStreams({}, u"1"_s)), QString());
}

TEST(SelectedStreams, APresetWordIsNoChoiceOfYtDlp)
{
    Tydl_meta_information information = page({video(u"1"_s, 640, 360, 500), video(u"2"_s, 1920, 1080, 4000)});
    information.preset_format_id = u"video_best"_s;
    EXPECT_EQ(ids(GetSelectedStreams(information, {})), u"2"_s);
}

TEST(StreamPreset, TakesTheLargestThatFitsElseTheSmallest)
{
    const Tydl_stream_spec sd = video(u"sd"_s, 640, 360, 500);
    const Tydl_stream_spec hd = video(u"hd"_s, 1280, 720, 2000);
    const Tydl_stream_spec fhd = video(u"fhd"_s, 1920, 1080, 4000);
    const Tydl_stream_spec uhd = video(u"uhd"_s, 3840, 2160, 16000);
    const struct {
        QList<Tydl_stream_spec> streams;
        eTargetResolution preset;
        QStringView chosen;
        bool fits;
    } cases[] = {
        {{uhd, sd, fhd, hd}, video_fhd, u"fhd", true},
        {{uhd, sd, fhd, hd}, video_hd, u"hd", true},
        {{uhd, sd, fhd, hd}, video_sd, u"sd", true},
        {{uhd, fhd}, video_hd, u"fhd", false},
        {{uhd}, video_fhd, u"uhd", true}, // there is no choice
        {{audio(u"a"_s, 128), audio(u"b"_s, 64)}, video_hd, u"", false},
        {{}, video_best, u"", false},
    };
    for (const auto &[streams, preset, chosen, fits] : cases) {
        const StreamPreset result = GetStreamPreset(page(streams), preset);
        EXPECT_EQ(ids(result.streams), chosen.toString());
        EXPECT_EQ(result.fits, fits) << ids(streams).toStdString();
    }
}

TEST(StreamPreset, TheSoundIsInProportionToTheVideo)
{
    const QList<Tydl_stream_spec> sounds{audio(u"128"_s, 128), audio(u"256"_s, 256), audio(u"160"_s, 160)};
    const auto sound_for = [&](float video_rate) {
        return ids(
            GetStreamPreset(page(sounds + QList{video(u"v"_s, 1280, 720, video_rate)}), video_hd).streams);
    };
    EXPECT_EQ(sound_for(2000), u"v+160"_s);
    EXPECT_EQ(sound_for(4000), u"v+256"_s);
    EXPECT_EQ(sound_for(0), u"v+256"_s);
}

TEST(CompatibleAudios, FitTheContainerAndComeByLanguage)
{
    const Tydl_meta_information information =
        page({audio(u"m4a"_s, 64, u"m4a_dash"_s, u"en"_s), audio(u"webm"_s, 128, u"webm_dash"_s, u"fr"_s),
              audio(u"best"_s, 256, u"m4a_dash"_s, u" en "_s), audio(u"mp4"_s, 128, u"mp4"_s)});
    const auto sounds = [&](const QString &container) {
        QStringList groups;
        for (const auto &[language, streams] :
             list_compatible_audios(information, video({}, 1, 1, 1, container), true))
            groups += language + u':' + ids(streams);
        return groups.join(u' ');
    };
    EXPECT_EQ(sounds(u"mp4_dash"_s), u"en:best+m4a fr:webm"_s);
    EXPECT_EQ(sounds(u"mp4"_s), u":mp4"_s);
    EXPECT_EQ(sounds({}), u"en:best+m4a fr:webm"_s);
    EXPECT_EQ(sounds(u"flv"_s), QString());
}

TEST(BestAudio, IsTheFinestSoundThatStandsAlone)
{
    const auto with_rate = [](Tydl_stream_spec stream, int asr) {
        stream.asr = asr;
        return stream;
    };
    const Tydl_stream_spec both{
        .format_id = u"both"_s, .acodec = u"aac"_s, .vcodec = u"avc1"_s, .asr = 96000};
    const Tydl_stream_spec silent = video(u"v"_s, 640, 360, 500);
    const Tydl_stream_spec fine = with_rate(audio(u"fine"_s, 128), 48000);
    EXPECT_EQ(GetBestAudioStream(page({both, fine, with_rate(audio(u"low"_s, 64), 44100), silent})).format_id,
              u"fine"_s);
    EXPECT_EQ(GetBestAudioStream(page({fine, with_rate(audio(u"rich"_s, 256), 44100)})).format_id, u"rich"_s);
    EXPECT_EQ(GetBestAudioStream(page({silent, both})).format_id, u"both"_s);
    EXPECT_EQ(GetBestAudioStream(page({silent, silent})).format_id, QString());
}

TEST(StreamCounts, TellTheKindsApart)
{
    const Tydl_stream_spec storyboard{.format_id = u"sb0"_s, .acodec = u"none"_s, .vcodec = u"none"_s};
    const Tydl_stream_spec unknown{.format_id = u"0"_s};
    const Tydl_stream_spec both{.format_id = u"18"_s, .acodec = u"aac"_s, .vcodec = u"avc1"_s};
    const StreamCounts counts = count_streams(
        page({storyboard, unknown, both, audio(u"1"_s, 1), audio(u"2"_s, 1), video(u"3"_s, 1, 1, 1)}));
    EXPECT_EQ(counts.audio_only, 2);
    EXPECT_EQ(counts.video_only, 1);
    EXPECT_EQ(counts.audio_video, 1);
    EXPECT_EQ(counts.storyboards, 1);
}

} // namespace

TEST(StreamSpec, IsWrittenAsYtDlpTellsIt)
{
    const QJsonObject told{{"format_id"_L1, "137"_L1},
                           {"format"_L1, "137 - 1920x1080"_L1},
                           {"height"_L1, 1080},
                           {"http_headers"_L1, QJsonObject{{"Accept"_L1, "*/*"_L1}}}};
    Tydl_stream_spec stream;
    ASSERT_TRUE(stream.json_read(told));
    const QJsonObject written = stream.json_write();
    for (const QString &name : told.keys())
        EXPECT_EQ(written[name], told[name]) << name.toStdString();
    EXPECT_FALSE(written.contains("downloader_options"_L1));
}
