#include "core/settings/fetchora_settings.h"
#include "gui/rows/choices.h"
#include "gui/rows/subtitle_picker.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

Tydl_stream_spec video(const QString &id, int width, int height, float fps, const QString &sound = u"none"_s)
{
    return {.format_id = id,
            .acodec = sound,
            .vcodec = u"avc1"_s,
            .width = width,
            .height = height,
            .tbr = 4000,
            .fps = fps};
}

Tydl_stream_spec audio(const QString &id, int rate, int samples, const QString &language = {})
{
    return {.format_id = id,
            .acodec = u"mp4a.40"_s,
            .vcodec = u"none"_s,
            .abr = rate,
            .asr = samples,
            .container = u"m4a_dash"_s,
            .language = language};
}

Tydl_meta_information page(const QList<Tydl_stream_spec> &streams)
{
    Tydl_meta_information information;
    information.streams = streams;
    return information;
}

QStringList texts(const RowChoices &choices)
{
    QStringList texts;
    for (const RowChoice &choice : choices)
        texts += choice.value + ": "_L1 + choice.text;
    return texts;
}

TEST(FormatChoices, TheBestVideoComesFirst)
{
    const auto information =
        page({audio(u"a"_s, 128, 44100), video(u"hd30"_s, 1280, 720, 30), video(u"worse"_s, 1920, 1080, 30),
              video(u"hd60"_s, 1280, 720, 60), video(u"fhd"_s, 1920, 1080, 30)});
    const RowChoices choices = format_choices(information, false);
    EXPECT_THAT(texts(choices), ElementsAre(u"fhd+a: 1920x1080 @30fps"_s, u"hd60+a: 1280x720 @60fps"_s,
                                            u"hd30+a: 1280x720 @30fps"_s));
    EXPECT_EQ(chosen_format(choices, information, u"hd60+a"_s), 1);
    EXPECT_EQ(chosen_format(choices, information, u"hd30"_s), 2) << "whatever its sound";
    EXPECT_EQ(chosen_format(choices, information, u"worse"_s), -1);
    EXPECT_EQ(chosen_format(format_choices(information, true), information, u"hd60+a"_s), 0) << "as an MP3";
}

TEST(FormatChoices, AVideoComesInEveryLanguageThatItHasSoundIn)
{
    const auto information = page({audio(u"en"_s, 128, 44100, u"en"_s), audio(u"qad"_s, 64, 44100, u"qad"_s),
                                   video(u"v"_s, 640, 360, 0)});
    const RowChoices choices = format_choices(information, false);
    ASSERT_EQ(choices.size(), 2);
    EXPECT_EQ(choices[0].value, "v+en"_L1);
    EXPECT_EQ(texts(choices)[1], u"v+qad: 640x360 · audio description"_s);
    EXPECT_EQ(chosen_format(choices, information, u"v+qad"_s), 1);
}

TEST(FormatChoices, AVideoWithItsOwnSoundNeedsNoOther)
{
    EXPECT_THAT(
        texts(format_choices(
            page({video(u"18"_s, 640, 360, 25, u"mp4a"_s), video(u"silent"_s, 320, 180, 25)}), false)),
        ElementsAre(u"18: 640x360 @25fps"_s, u"silent: 320x180 @25fps"_s));
    EXPECT_TRUE(format_choices(page({}), false).isEmpty());
    // More than 32 bits.
    EXPECT_EQ(
        format_choices(page({video(u"8k"_s, 7680, 4320, 120), video(u"small"_s, 64, 64, 1)}), false)[0].value,
        "8k"_L1);
}

TEST(FormatChoices, WhereSoundIsWantedTheBestSoundComesFirst)
{
    EXPECT_THAT(texts(format_choices(page({audio(u"fast"_s, 160, 48000), audio(u"rich"_s, 192, 44100),
                                           video(u"mute"_s, 640, 360, 25)}),
                                     true)),
                ElementsAre(u"rich: mp4a 192 kbps"_s, u"fast: mp4a 160 kbps"_s));
}

TEST(SubtitleChoices, AreSortedAndAutomaticOnesComeOnlyWhenWanted)
{
    Tydl_meta_information information;
    information.subtitles = {{.lang = u"live_chat"_s}, {.lang = u"fr"_s}, {.lang = u"en"_s}};
    information.automatic_captions = {{.lang = u"de"_s}};
    TProgressBloc progress;
    const auto values = [&](bool with_automatic) {
        QStringList ids;
        for (const RowChoice &choice : subtitle_choices(information, progress, with_automatic))
            ids += choice.value;
        return ids;
    };
    EXPECT_THAT(values(false), ElementsAre(u"en"_s, u"fr"_s));
    EXPECT_THAT(values(true), ElementsAre(u"en"_s, u"fr"_s, u"auto-de"_s));
    progress.subtitles_wanted = u"auto-de"_s;
    EXPECT_EQ(values(false).size(), 3) << "one was chosen before";

    const RowChoices choices = subtitle_choices(information, progress, true);
    EXPECT_TRUE(subtitle_item(choices[0]).match(u"English"_s));
    EXPECT_TRUE(subtitle_item(choices[1]).match(u"all"_s));
    EXPECT_FALSE(subtitle_item(choices[2]).match(u"all"_s) || subtitle_item(choices[2]).match(u"de"_s));
    EXPECT_TRUE(subtitle_item(choices[2]).match(u"auto-de"_s));
    EXPECT_EQ(subtitle_picker_hint(choices),
              u"Select the subtitle(s) to include (3 available(s) - 2 normal, 1 automatic)"_s);
}

TEST(SubtitleChoices, TellHowFarTheirFileIs)
{
    Tydl_meta_information information;
    information.subtitles = {{.lang = u"xx"_s}};
    TProgressBloc progress;
    progress.subtitles = {{.is_selected = true, .expiration_ts = 1, .lang_code = u"xx"_s}};
    EXPECT_EQ(subtitle_choices(information, progress, false, true)[0].hint,
              u"xx subtitle (downloading ...)"_s);
    progress.subtitles[0].download_res = 404;
    EXPECT_FALSE(subtitle_choices(information, progress, false, true)[0].is_offered());
}

TEST(Choices, OfAPlaylistComeFromTheSettings)
{
    const TAppSettings settings(fetchora_settings(), {}, [](int) {});
    EXPECT_EQ(resolution_choices(settings)[1].value, "video_fhd"_L1);
    EXPECT_EQ(container_choices(settings)[4].text, "mp3"_L1);
    RowChoices subtitles = subtitle_choices_of_playlists();
    subtitles.removeIf([](const RowChoice &choice) { return !subtitle_item(choice).match(u"all"_s); });
    EXPECT_THAT(texts(subtitles), ElementsAre(u"all: all - all subs"_s));
}

} // namespace
