/*
 * Checks the lists a row offers for format, subtitles and conversion, and which entry it shows as
 * chosen. Most tests build a page by hand from a few streams or subtitles, ask the choice
 * functions for their list, and compare values, texts and order in one go. No window is needed, as
 * the choices are plain data. The last test takes its lists from the settings instead of a page.
 */
#include "core/settings/fetchora_settings.h"
#include "gui/rows/choices.h"
#include "gui/rows/subtitle_picker.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// A stream without sound unless a sound codec is given; the word "none" is what says so. The bit
// rate is the same for all of these, so the tests order videos by size, frame rate and colours
// alone.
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

// The counterpart of video(): "none" as the video codec makes it sound only. The choices show the
// codec without what follows the dot, so "mp4a.40" is expected as "mp4a".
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

// Puts value and text into one string, such as "hd60+a: 1280x720 @60fps", so that a single
// ElementsAre checks both of them and the order too.
QStringList texts(const RowChoices &choices)
{
    QStringList texts;
    for (const RowChoice &choice : choices)
        texts += choice.value + ": "_L1 + choice.text;
    return texts;
}

// By default nothing has been chosen yet and the target keeps the video. With tgc_mp3 the same
// page gives a list of sounds.
RowChoices choices_of(const Tydl_meta_information &information, const QString &format = {},
                      etarget_container target = tgc_remux)
{
    return format_choices(information, format, target);
}

// What the row shows as chosen.
QString shown(const Tydl_meta_information &information, const QString &format, etarget_container target)
{
    // The list depends on the chosen format as well: an entry that was left out as a duplicate is
    // in it when it is the chosen one. So both calls must get the same format and target, or the
    // index would belong to another list.
    const RowChoices choices = choices_of(information, format, target);
    return texts(choices).value(chosen_format(choices, information, format, target));
}

TEST(FormatChoices, TheBestVideoComesFirst)
{
    // The order given here is not the one expected. "twin" and "fhd" have equal size and frame
    // rate, so one entry stands for both, and it is the later one. At 1280x720, 60 fps goes before
    // 30.
    const auto information =
        page({audio(u"a"_s, 128, 44100), video(u"hd30"_s, 1280, 720, 30), video(u"twin"_s, 1920, 1080, 30),
              video(u"hd60"_s, 1280, 720, 60), video(u"fhd"_s, 1920, 1080, 30)});
    EXPECT_THAT(texts(choices_of(information)),
                ElementsAre(u"fhd+a: 1920x1080 @30fps"_s, u"hd60+a: 1280x720 @60fps"_s,
                            u"hd30+a: 1280x720 @30fps"_s));
    EXPECT_EQ(shown(information, u"hd60+a"_s, tgc_remux), u"hd60+a: 1280x720 @60fps"_s);
    // "twin+a" is missing from the list above, yet whoever chose it must see it as chosen and not
    // its double.
    EXPECT_EQ(shown(information, u"twin+a"_s, tgc_remux), u"twin+a: 1920x1080 @30fps"_s);
    // For a sound target the pair "hd60+a" comes down to its sound part, "a".
    EXPECT_EQ(shown(information, u"hd60+a"_s, tgc_mp3), u"a: mp4a 128 kbps"_s);
}

TEST(FormatChoices, ColoursAreToldAndFormatsWithoutASizeHaveTheirName)
{
    // Has the size and frame rate of "sdr" below, but another dynamic range. That is enough for
    // two entries, with the HDR one first.
    Tydl_stream_spec hdr = video(u"hdr"_s, 1280, 720, 25, u"mp4a"_s);
    hdr.dynamic_range = u"HDR10"_s;
    Tydl_stream_spec named = video(u"low"_s, 0, 0, 0, u"mp4a"_s);
    named.format_note = u"Mobile"_s;
    Tydl_stream_spec numbered = video(u"0"_s, 0, 0, 0, u"mp4a"_s);
    // 3 << 20 is 3145728 bytes, which the text gives as "3.0 Mb". "source", which has neither note
    // nor file size, shows its id instead.
    numbered.filesize_approx = 3 << 20;
    EXPECT_THAT(texts(choices_of(page({numbered, named, video(u"source"_s, 0, 0, 0, u"mp4a"_s),
                                       video(u"sd"_s, 0, 480, 0, u"mp4a"_s), hdr,
                                       video(u"sdr"_s, 1280, 720, 25, u"mp4a"_s)}))),
                ElementsAre(u"hdr: 1280x720 @25fps HDR10"_s, u"sdr: 1280x720 @25fps"_s, u"sd: 480p"_s,
                            u"source: source"_s, u"low: Mobile"_s, u"0: 3.0 Mb"_s));
}

TEST(FormatChoices, EachLanguageCanBeChosen)
{
    // The audio description is put first on purpose: the plain English sound must still lead the
    // list. A frame rate of 0 leaves the "@" part out of the text.
    const auto information = page({audio(u"qad"_s, 128, 44100, u"qad"_s), audio(u"en"_s, 128, 44100, u"en"_s),
                                   video(u"v"_s, 640, 360, 0)});
    EXPECT_THAT(texts(choices_of(information)),
                ElementsAre(u"v+en: 640x360 · English"_s, u"v+qad: 640x360 · audio description"_s));
    EXPECT_EQ(shown(information, u"v+qad"_s, tgc_remux), u"v+qad: 640x360 · audio description"_s);
    EXPECT_THAT(texts(choices_of(information, {}, tgc_mp3)),
                ElementsAre(u"en: mp4a 128 kbps · English"_s, u"qad: mp4a 128 kbps · audio description"_s));
}

TEST(FormatChoices, WhatNobodyCanTellApartIsOneEntry)
{
    // "simple" and "de" would both read "German", so the list has just "v+de" for the two.
    // "described" has a text of its own and stays.
    const auto information = page({audio(u"simple"_s, 128, 44100, u"deu-easy-speech"_s),
                                   audio(u"described"_s, 128, 44100, u"deu-audio-description"_s),
                                   audio(u"de"_s, 128, 44100, u"deu"_s), video(u"v"_s, 640, 360, 0)});
    EXPECT_THAT(texts(choices_of(information)),
                ElementsAre(u"v+de: 640x360 · German"_s, u"v+described: 640x360 · audio description"_s));
    // As with "twin" above, the entry that was dropped comes back when it is the chosen one.
    EXPECT_EQ(shown(information, u"v+simple"_s, tgc_remux), u"v+simple: 640x360 · German"_s);
}

TEST(FormatChoices, AVideoWithItsOwnSoundNeedsNoOther)
{
    // Format "18" has sound, so its value is the bare id, while "silent" is joined with "a" to
    // "silent+a".
    const auto information = page({audio(u"a"_s, 128, 44100), video(u"18"_s, 640, 360, 25, u"mp4a"_s),
                                   video(u"silent"_s, 320, 180, 25)});
    EXPECT_THAT(texts(choices_of(information)),
                ElementsAre(u"18: 640x360 @25fps"_s, u"silent+a: 320x180 @25fps"_s));
    EXPECT_TRUE(choices_of(page({})).isEmpty());
    // More than 32 bits.
    EXPECT_EQ(choices_of(page({video(u"8k"_s, 7680, 4320, 120), video(u"small"_s, 64, 64, 1)}))[0].value,
              "8k"_L1);
}

TEST(FormatChoices, WhereSoundIsWantedTheBestSoundComesFirst)
{
    // The bit rate counts for more than the sample rate: 192 kbps at 44100 goes before 160 kbps at
    // 48000. The silent video has nothing to give to an mp3 and is left out.
    EXPECT_THAT(texts(choices_of(page({audio(u"fast"_s, 160, 48000), audio(u"rich"_s, 192, 44100),
                                       video(u"mute"_s, 640, 360, 25)}),
                                 {}, tgc_mp3)),
                ElementsAre(u"rich: mp4a 192 kbps"_s, u"fast: mp4a 160 kbps"_s));
}

TEST(SubtitleChoices, AreSortedAndAutomaticOnesComeOnlyWhenWanted)
{
    Tydl_meta_information information;
    information.subtitles = {{.lang = u"fr"_s}, {.lang = u"en"_s}};
    information.automatic_captions = {{.lang = u"de"_s}};
    TProgressBloc progress;
    // Takes progress by reference, so a change made to it between two calls counts in the next
    // one.
    const auto values = [&](bool with_automatic) {
        QStringList ids;
        for (const RowChoice &choice : subtitle_choices(information, progress, with_automatic))
            ids += choice.value;
        return ids;
    };
    EXPECT_THAT(values(false), ElementsAre(u"en"_s, u"fr"_s));
    EXPECT_THAT(values(true), ElementsAre(u"en"_s, u"fr"_s, u"auto-de"_s));
    progress.subtitles_wanted = u"auto-de"_s;
    // A chosen automatic subtitle stays in the list although automatic ones are not asked for.
    // Otherwise the row couldn't show what was chosen: "en", "fr" and "auto-de" make 3.
    EXPECT_EQ(values(false).size(), 3) << "one was chosen before";

    // The entries are now en, fr and auto-de, in this order; the indexes below rely on it.
    const RowChoices choices = subtitle_choices(information, progress, true);
    EXPECT_TRUE(subtitle_item(choices[0]).match(u"English"_s));
    EXPECT_TRUE(subtitle_item(choices[1]).match(u"all"_s));
    // A search for "all" or plain "de" must not pick up an automatic subtitle. It takes the full
    // "auto-de" to match one.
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
    // The same subtitle with a failed result: the entry stays in the list, where [0] still finds
    // it, but is no longer offered.
    progress.subtitles[0].download_res = 404;
    EXPECT_FALSE(subtitle_choices(information, progress, false, true)[0].is_offered());
}

TEST(Choices, OfAPlaylistComeFromTheSettings)
{
    const TAppSettings settings(fetchora_settings(), {}, [](int) {});
    // The indexes are part of what is tested: an entry put before "video_best" or "mp3" shifts
    // them and fails here.
    EXPECT_EQ(resolution_choices(settings)[0].value, "video_best"_L1);
    EXPECT_EQ(container_choices(settings)[4].text, "mp3"_L1);
    RowChoices subtitles = subtitle_choices_of_playlists();
    // Drops what doesn't match "all". For a single video the entry for "fr" matches that word too;
    // here the entry for all subtitles must be the one left.
    subtitles.removeIf([](const RowChoice &choice) { return !subtitle_item(choice).match(u"all"_s); });
    EXPECT_THAT(texts(subtitles), ElementsAre(u"all: all - all subs"_s));
}

} // namespace
