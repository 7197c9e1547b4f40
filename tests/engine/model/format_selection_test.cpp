/*
 * Checks which streams of a page are chosen for a text, a preset, a target container or an earlier
 * choice, and which combinations are offered to the user. Most tests build small pages from
 * video() and audio() and compare the format ids of the result, joined with a plus sign. A page
 * can carry yt-dlp's own choice in preset_format_id, which steers several results. The LargeSite
 * fixture then runs the same functions against a page with many codecs and languages.
 */
#include "engine/model/format_selection.h"
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum eTargetResolution;

namespace {

// Gives the ids in the order of the list, so a test also sees whether the video precedes the
// sound. An empty string means that nothing was chosen.
QString ids(const QList<Tydl_stream_spec> &streams)
{
    QStringList all;
    for (const Tydl_stream_spec &stream : streams)
        all += stream.format_id;
    return all.join(u'+');
}

// The codec "none" states that there is no sound, which differs from an empty one, where the page
// doesn't tell. Codec and frame rate are the same for all, so size, bit rate and container make
// the difference.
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

// Leaves preset_format_id empty, so no choice of yt-dlp influences the result unless a test sets
// one.
Tydl_meta_information page(const QList<Tydl_stream_spec> &streams)
{
    Tydl_meta_information information;
    information.streams = streams;
    return information;
}

TEST(SelectedStreams, AreThoseThatTheTextNames)
{
    const Tydl_meta_information dash = recorded_information("dash.json"); // sounds 2 and 3, videos 1 and 0
    const auto selected = [&](const QString &text) { return ids(GetSelectedStreams(dash, text, tgc_remux)); };
    // Ids that the page doesn't have are skipped, so "2+999" still gives 2. Only when none is
    // found does the last stream step in. Whatever order the text has, the video is put first.
    EXPECT_EQ(selected(u"1+2"_s), u"1+2"_s);
    EXPECT_EQ(selected(u" 2 + 1 "_s), u"1+2"_s) << "the video comes first";
    EXPECT_EQ(selected(u"2+999"_s), u"2"_s);
    EXPECT_EQ(selected(u"999"_s), u"0"_s) << "the last one";
    EXPECT_EQ(selected({}), u"0+3"_s) << "yt-dlp's choice";
    EXPECT_EQ(selected(u"video_best"_s), u"0+3"_s);
    EXPECT_EQ(selected(u"video_sd"_s), u"0+3"_s) << "in the same language";

    EXPECT_EQ(ids(GetSelectedStreams(recorded_information("plain.json"), u"999"_s, tgc_remux)), u"mp4"_s);
    // A page without streams gives an empty list, even though the last stream is the usual way
    // out.
    EXPECT_EQ(ids(GetSelectedStreams({}, u"1"_s, tgc_remux)), QString());
}

TEST(SelectedStreams, APresetWordIsNoChoiceOfYtDlp)
{
    Tydl_meta_information information = page({video(u"1"_s, 640, 360, 500), video(u"2"_s, 1920, 1080, 4000)});
    // "video_best" is no format id. Taken as one it would match no stream, so it has to be
    // resolved as a preset, which finds the larger video.
    information.preset_format_id = u"video_best"_s;
    EXPECT_EQ(ids(GetSelectedStreams(information, {}, tgc_remux)), u"2"_s);
}

// Streams chosen earlier have to be found on a page that was loaded again, where ids may have
// changed or moved to other streams. Size, bit rate and language help to recognise them.
TEST(SelectedStreams, AreFoundAgainOnANewPage)
{
    const QList<Tydl_stream_spec> chosen{video(u"hls-1400"_s, 640, 360, 1400),
                                         audio(u"a-en"_s, 0, {}, u"en"_s)};
    const auto nearest = [&](const QList<Tydl_stream_spec> &streams) {
        return ids(nearest_streams(page(streams), chosen));
    };
    const Tydl_stream_spec english = audio(u"a-en"_s, 0, {}, u"en"_s);
    const Tydl_stream_spec french = audio(u"a-fr"_s, 0, {}, u"fr"_s);
    const Tydl_stream_spec low = video(u"hls-400"_s, 320, 180, 400);
    const Tydl_stream_spec high = video(u"hls-4000"_s, 1920, 1080, 4000);
    EXPECT_EQ(nearest({english, french, low, chosen.first(), high}), u"hls-1400+a-en"_s);
    // The id is gone, but 640x360 at 1390 is the closest to the former 1400. English is kept
    // although French is listed first.
    EXPECT_EQ(nearest({french, english, low, video(u"hls-1390"_s, 640, 360, 1390), high}),
              u"hls-1390+a-en"_s);
    // The old id now belongs to a 1920x1080 stream, so the id alone isn't enough and the nearer
    // 320x180 is taken. Without English sound, French has to do.
    EXPECT_EQ(nearest({video(u"hls-1400"_s, 1920, 1080, 1400), low, french}), u"hls-400+a-fr"_s)
        << "numbered anew";
    EXPECT_EQ(nearest({english}), QString()) << "never the sound alone";
}

// The streams come in mixed order, so the choice must rest on size and not on position. The flag
// fits turns false if even the smallest video exceeds the preset, as with 1920x1080 for video_hd,
// and also if there is no video at all.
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
        {{video(u"low"_s, 0, 0, 0), video(u"high"_s, 0, 0, 0)},
         video_hd,
         u"high",
         true}, // the better is last
        {{audio(u"a"_s, 128), audio(u"b"_s, 64)}, video_hd, u"", false},
        {{}, video_best, u"", false},
    };
    for (const auto &[streams, preset, chosen, fits] : cases) {
        const StreamPreset result = GetStreamPreset(page(streams), preset, tgc_remux);
        EXPECT_EQ(ids(result.streams), chosen.toString());
        // A single video counts as fitting whatever its size, and so do videos that don't tell
        // theirs.
        EXPECT_EQ(result.fits, fits) << ids(streams).toStdString();
    }
}

// Many sites tell neither codec nor size, at least of some formats.
TEST(StreamPreset, TakesTheFilmWhateverThePageTellsOfIt)
{
    // An empty codec means that the page doesn't tell, "none" that there is no such track. A
    // format with both empty may therefore be the whole film and mustn't be passed over.
    const auto format = [](const QString &id, const QString &picture, const QString &sound, int height = 0,
                           const QString &preference = {}) {
        return Tydl_stream_spec{
            .format_id = id, .acodec = sound, .vcodec = picture, .height = height, .preference = preference};
    };
    const Tydl_stream_spec sound = format(u"sound"_s, u"none"_s, u"mp3"_s);
    const Tydl_stream_spec silent = format(u"silent"_s, {}, u"none"_s);
    const Tydl_stream_spec low = format(u"low"_s, {}, {});
    const Tydl_stream_spec high = format(u"high"_s, {}, {});
    const Tydl_stream_spec camera = format(u"camera"_s, u"avc1"_s, u"mp4a"_s, 720, u"-10"_s);
    const Tydl_stream_spec hd = format(u"hd"_s, u"avc1"_s, u"mp4a"_s, 720);
    const Tydl_stream_spec full_hd = format(u"full hd"_s, u"avc1"_s, u"mp4a"_s, 1080);
    // With a video target, yt-dlp's choice wins for the best quality. For HD, a format of known
    // fitting height goes first, but not the camera with its preference of -10. For MP3, a sound
    // alone is preferred, then a format known to have sound, and only then one that doesn't tell.
    const struct {
        QList<Tydl_stream_spec> formats; // the last is what yt-dlp would take
        QStringView best, in_hd, as_mp3;
    } cases[] = {
        {{sound, silent}, u"silent+sound", u"silent+sound", u"sound"},
        {{low, high}, u"high", u"high", u"high"},
        {{sound, low, high}, u"high", u"high", u"sound"},
        {{camera, high}, u"high", u"high", u"camera"}, // the site means that one
        {{hd, full_hd, high}, u"high", u"hd", u"full hd"},
    };
    for (const auto &[formats, best, in_hd, as_mp3] : cases) {
        Tydl_meta_information film = page(formats);
        film.preset_format_id = formats.last().format_id;
        // A silent film needs its sound named too, so the choice becomes "silent+sound", in the
        // form that yt-dlp uses.
        if (formats.last().acodec == "none"_L1)
            film.preset_format_id += u"+sound"_s;
        EXPECT_EQ(chosen_offer(film, u"video_best"_s, tgc_remux).ids(), best.toString());
        EXPECT_EQ(chosen_offer(film, u"video_hd"_s, tgc_remux).ids(), in_hd.toString());
        EXPECT_EQ(chosen_offer(film, u"video_best"_s, tgc_mp3).ids(), as_mp3.toString());
    }
}

TEST(StreamPreset, TheLongerSideBelongsToTheLongerLimit)
{
    // Names each stream after its size, so that the result can be read straight from the id. The
    // bit rate is equal for all and can't decide.
    const auto with_sizes = [](const QList<std::pair<int, int>> &sizes) {
        QList<Tydl_stream_spec> streams;
        for (const auto &[width, height] : sizes)
            streams += video(u"%1x%2"_s.arg(width).arg(height), width, height, 1000);
        return page(streams);
    };
    // 720x1280 is HD just as 1280x720 is, because the longer side is held against 1280 whichever
    // way the picture stands.
    const Tydl_meta_information upright =
        with_sizes({{0, 0}, {360, 640}, {480, 854}, {720, 1280}, {1080, 1920}});
    // The shorter side has a limit as well: 1080x1080 stays below 1280 but exceeds 720, so it is
    // Full HD and not HD.
    const Tydl_meta_information square = with_sizes({{480, 480}, {720, 720}, {1080, 1080}, {1440, 1440}});
    const Tydl_meta_information wide = with_sizes({{854, 358}, {1280, 536}, {1920, 804}, {2560, 1072}});
    // Only the height is known here, and it is enough to choose by.
    const Tydl_meta_information labelled = with_sizes({{0, 480}, {0, 720}, {0, 1080}, {0, 1440}});
    const struct {
        Tydl_meta_information film;
        QStringView sd, hd, full_hd;
    } cases[] = {
        {upright, u"480x854", u"720x1280", u"1080x1920"},
        {square, u"480x480", u"720x720", u"1080x1080"},
        {wide, u"854x358", u"1280x536", u"1920x804"},
        {labelled, u"0x480", u"0x720", u"0x1080"},
        {with_sizes({{0, 0}, {1080, 1920}, {2160, 3840}}), u"1080x1920", u"1080x1920", u"1080x1920"},
    };
    // In the last case nothing fits SD or HD, so the smallest video of known size is taken. The
    // one without a size, though first in the list, is no candidate.
    for (const auto &[film, sd, hd, full_hd] : cases)
        for (const auto &[preset, chosen] : {std::pair{video_sd, sd}, {video_hd, hd}, {video_fhd, full_hd}})
            EXPECT_EQ(ids(GetStreamPreset(film, preset, tgc_remux).streams), chosen.toString());
}

// Where the site has the film in sign language, too, or with a description of the picture.
TEST(StreamPreset, NoOtherVersionTakesThePlaceOfTheFilm)
{
    // The two preferences are what sets the versions apart: the signed ones lack the preference of
    // 1 that the film has, and the described sound has a language preference of -10 instead of 10.
    const auto version = [](Tydl_stream_spec stream, const QString &preference, int language_preference) {
        stream.preference = preference;
        stream.language_preference = language_preference;
        return stream;
    };
    const Tydl_stream_spec signed_hd = version(video(u"signed"_s, 1280, 720, 9000), {}, 10);
    Tydl_stream_spec signed_fast = version(video(u"fast"_s, 1280, 720, 9000), {}, 10);
    // At 50 frames a second this is a quality of its own, so it can't be dismissed as a double of
    // the film.
    signed_fast.fps = 50;
    const Tydl_stream_spec low = version(video(u"low"_s, 640, 360, 1000), u"1"_s, 10);
    const Tydl_stream_spec film = version(video(u"film"_s, 1280, 720, 4000), u"1"_s, 10);
    const Tydl_stream_spec heard = version(audio(u"heard"_s, 500), u"1"_s, 10);
    const Tydl_stream_spec described = version(audio(u"described"_s, 128), u"1"_s, -10);
    const QList<Tydl_stream_spec> all{described, heard, signed_hd, signed_fast, low, film};
    // The signed streams have more than twice the bit rate and one has more frames, yet the film
    // wins because preference comes before both.
    EXPECT_EQ(ids(GetStreamPreset(page(all), video_hd, tgc_remux).streams), u"film+heard"_s);
    EXPECT_EQ(ids(GetStreamPreset(page(all), video_hd, tgc_mp4).streams), u"film+heard"_s);
    EXPECT_EQ(GetBestAudioStream(page(all), {}).format_id, u"heard"_s);

    QStringList offered;
    for (const FormatOffer &offer : format_offers(page(all), tgc_remux))
        offered += offer.ids();
    // The signed version at 25 frames has the same size and codec as the film and gives way to it.
    // The fast one remains on offer, as no other has its frame rate.
    EXPECT_EQ(offered.join(u' '), u"fast+heard film+heard low+heard"_s);

    Tydl_stream_spec renamed = film;
    renamed.format_id = u"new"_s;
    // The new id is unknown, but size, rate and preference are those of the film that was chosen,
    // so the signed version isn't taken for it.
    EXPECT_EQ(ids(nearest_streams(page({signed_hd, renamed}), {film})), u"new"_s);
}

// The finest sound isn't always taken: a video of 2000 gets 160, one of 4000 gets 256. If the rate
// of the video isn't known, the best sound is used.
TEST(StreamPreset, TheSoundIsInProportionToTheVideo)
{
    const QList<Tydl_stream_spec> sounds{audio(u"128"_s, 128), audio(u"256"_s, 256), audio(u"160"_s, 160)};
    const auto sound_for = [&](float video_rate) {
        return ids(
            GetStreamPreset(page(sounds + QList{video(u"v"_s, 1280, 720, video_rate)}), video_hd, tgc_remux)
                .streams);
    };
    EXPECT_EQ(sound_for(2000), u"v+160"_s);
    EXPECT_EQ(sound_for(4000), u"v+256"_s);
    EXPECT_EQ(sound_for(0), u"v+256"_s);
}

TEST(CompatibleAudios, FitTheContainerAndComeByLanguage)
{
    // One language is written as " en ", and must fall into the same group as "en". The last sound
    // has no language and gets a group with an empty name.
    const Tydl_meta_information information =
        page({audio(u"m4a"_s, 64, u"m4a_dash"_s, u"en"_s), audio(u"webm"_s, 128, u"webm_dash"_s, u"fr"_s),
              audio(u"best"_s, 256, u"m4a_dash"_s, u" en "_s), audio(u"mp4"_s, 128, u"mp4"_s)});
    const auto sounds = [&](const QString &container) {
        QStringList groups;
        for (const auto &[language, streams] :
             list_compatible_audios(information, video({}, 1, 1, 1, container))) {
            groups += language + u':';
            for (const Tydl_stream_spec *stream : streams)
                groups.last() += stream->format_id + u' ';
        }
        return groups.join(u' ');
    };
    // Within a language the higher bit rate comes first. DASH video goes with both DASH sounds,
    // plain mp4 only with plain mp4, and a video that names no container is treated like DASH. For
    // flv nothing fits and the list is empty.
    EXPECT_EQ(sounds(u"mp4_dash"_s), u"en:best m4a  fr:webm "_s);
    EXPECT_EQ(sounds(u"mp4"_s), u":mp4 "_s);
    EXPECT_EQ(sounds({}), u"en:best m4a  fr:webm "_s);
    EXPECT_EQ(sounds(u"flv"_s), QString());
}

TEST(BestAudio, IsTheFinestSoundThatStandsAlone)
{
    const auto with_rate = [](Tydl_stream_spec stream, int asr) {
        stream.asr = asr;
        return stream;
    };
    // Has the highest sampling rate of all, but carries a picture, so it is taken only where no
    // sound stands alone.
    const Tydl_stream_spec both{
        .format_id = u"both"_s, .acodec = u"aac"_s, .vcodec = u"avc1"_s, .asr = 96000};
    const Tydl_stream_spec silent = video(u"v"_s, 640, 360, 500);
    const Tydl_stream_spec fine = with_rate(audio(u"fine"_s, 128), 48000);
    const auto best = [](const QList<Tydl_stream_spec> &streams) {
        return GetBestAudioStream(page(streams), {}).format_id;
    };
    EXPECT_EQ(best({both, fine, with_rate(audio(u"low"_s, 64), 44100), silent}), u"fine"_s);
    // The bit rate counts before the sampling rate: 256 at 44100 Hz beats 128 at 48000 Hz.
    EXPECT_EQ(best({fine, with_rate(audio(u"rich"_s, 256), 44100)}), u"rich"_s);
    EXPECT_EQ(best({with_rate(audio(u"rich"_s, 256), 48000), fine}), u"rich"_s);
    EXPECT_EQ(best({silent, both}), u"both"_s);
    // Without any sound the result is an empty stream, which is recognised by its empty id.
    EXPECT_EQ(best({silent, silent}), QString());
}

// As a large site has it: each size in three codecs, the sound in three languages, and two formats with both.
class LargeSite : public testing::Test {
protected:
    LargeSite()
    {
        // Opus gets 140 and the other codec 128, so opus wins wherever the container takes it. The
        // language preference is 10 for English and -1 for the others.
        const auto sound = [](const QString &id, const QString &codec, const QString &language,
                              int preference) {
            Tydl_stream_spec stream = audio(id, codec == "opus"_L1 ? 140 : 128, {}, language);
            stream.acodec = codec;
            stream.language_preference = preference;
            return stream;
        };
        const auto codec = [](Tydl_stream_spec stream, const QString &name, const QString &range = {}) {
            stream.vcodec = name;
            stream.dynamic_range = range;
            return stream;
        };
        // The one format with picture and sound together. It names no language, and at 700 it has
        // a slightly higher rate than the silent 134 of the same size.
        Tydl_stream_spec whole = video(u"18"_s, 640, 360, 700);
        whole.acodec = u"mp4a.40.2"_s;
        information = page(
            {sound(u"140-ar"_s, u"mp4a.40.2"_s, u"ar"_s, -1), sound(u"251-ar"_s, u"opus"_s, u"ar"_s, -1),
             sound(u"140-de"_s, u"mp4a.40.2"_s, u"de"_s, -1), sound(u"251-de"_s, u"opus"_s, u"de"_s, -1),
             sound(u"140-en"_s, u"mp4a.40.2"_s, u"en"_s, 10), sound(u"251-en"_s, u"opus"_s, u"en"_s, 10),
             video(u"134"_s, 640, 360, 600), whole, video(u"136"_s, 1280, 720, 2000),
             codec(video(u"398"_s, 1280, 720, 3000), u"av01.0.05M.08"_s), video(u"137"_s, 1920, 1080, 2500),
             codec(video(u"399"_s, 1920, 1080, 4000), u"av01.0.08M.08"_s),
             codec(video(u"699"_s, 1920, 1080, 5000), u"av01.0.08M.10"_s, u"HDR10"_s),
             codec(video(u"401"_s, 3840, 2160, 12000), u"av01.0.12M.08"_s)});
        // yt-dlp's choice is in English, which is where a preset gets its language from.
        information.preset_format_id = u"401+251-en"_s;
    }

    Tydl_meta_information information;
};

TEST_F(LargeSite, APresetTakesTheLanguageOfYtDlpAndWhatTheTargetHolds)
{
    // For mp4, the sound is 140 rather than opus, and 137 in avc1 beats the richer av01 formats of
    // its size. At 3840x2160 only av01 exists, so it is taken even there. For MP3 the picture is
    // dropped and the best sound of the chosen language remains, but a sound that was picked alone
    // stays.
    const struct {
        QStringView text;
        etarget_container target;
        QStringView chosen;
    } cases[] = {
        {u"video_best", tgc_remux, u"401+251-en"},
        {u"video_best", tgc_mp4, u"401+140-en"},
        {u"video_fhd", tgc_mkv, u"699+251-en"},
        {u"video_fhd", tgc_mp4, u"137+140-en"},
        {u"video_hd", tgc_remux, u"398+251-en"},
        {u"video_hd", tgc_mov, u"136+140-en"},
        {u"video_sd", tgc_mp4, u"18"},
        {u"video_hd", tgc_mp3, u"251-en"},
        {u"136+140-de", tgc_mp3, u"251-de"},
        {u"140-de", tgc_mp3, u"140-de"},
    };
    for (const auto &[text, target, chosen] : cases)
        EXPECT_EQ(ids(GetSelectedStreams(information, text, target)), chosen.toString())
            << text.toUtf8().data() << ' ' << int(target);
}

TEST_F(LargeSite, AnotherContainerKeepsQualityAndLanguage)
{
    // A video picked for one container has to give way to one of the same size that suits the
    // other: 398 in av01 becomes 136, and the opus sound becomes 140, still in German.
    const auto in_mp4 = [&](const QString &format) {
        return format_for_container(information, format, u"video_hd"_s, tgc_mp4);
    };
    EXPECT_EQ(in_mp4(u"398+251-de"_s), u"136+140-de"_s);
    EXPECT_EQ(in_mp4(u"136+140-de"_s), u"136+140-de"_s);
    // A sound alone has no size to keep, so the preset supplies the picture: 136 for HD, 401 for
    // the best.
    EXPECT_EQ(in_mp4(u"251-de"_s), u"136+140-de"_s) << "chosen as an MP3";
    EXPECT_EQ(format_for_container(information, u"251-de"_s, u"video_best"_s, tgc_mp4), u"401+140-de"_s);
    // Going to MP3 leaves the format text as it is, picture included.
    EXPECT_EQ(format_for_container(information, u"398+251-de"_s, {}, tgc_mp3), u"398+251-de"_s);
}

TEST_F(LargeSite, OffersEachQualityOnceInEachLanguage)
{
    const auto offered = [&](etarget_container target) {
        QStringList all;
        for (const FormatOffer &offer : format_offers(information, target))
            all += offer.ids();
        return all.join(u' ');
    };
    // Formats that differ only in codec appear once, so 137 stands for 399 as well, while the HDR
    // one is a quality of its own. English comes first through its preference. Format 18 already
    // covers 640x360, so 134 is offered only with the other two languages.
    EXPECT_EQ(offered(tgc_mp4),
              u"401+140-en 401+140-ar 401+140-de 699+140-en 699+140-ar 699+140-de 137+140-en 137+140-ar "
              "137+140-de 136+140-en 136+140-ar 136+140-de 18 134+140-ar 134+140-de"_s);
    // For MP3 the richer opus sounds come first, and the format that also has a picture comes
    // last.
    EXPECT_EQ(offered(tgc_mp3), u"251-en 251-ar 251-de 140-en 140-ar 140-de 18"_s);
}

// GetStreamPreset finds nothing on a page without video, as the table further up shows.
// GetSelectedStreams must still give a result, and takes the best sound.
TEST(StreamPreset, APageWithSoundAloneGivesIt)
{
    const Tydl_meta_information podcast = page({audio(u"low"_s, 64), audio(u"high"_s, 128)});
    EXPECT_EQ(ids(GetSelectedStreams(podcast, u"video_hd"_s, tgc_remux)), u"high"_s);
}

TEST(StreamCounts, TellTheKindsApart)
{
    const Tydl_stream_spec storyboard{.format_id = u"sb0"_s, .acodec = u"none"_s, .vcodec = u"none"_s};
    const Tydl_stream_spec unknown{.format_id = u"0"_s};
    const Tydl_stream_spec both{.format_id = u"18"_s, .acodec = u"aac"_s, .vcodec = u"avc1"_s};
    // Six streams go in but only five are counted: the one that tells neither codec belongs to no
    // kind, while "none" for both marks a storyboard.
    const StreamCounts counts = count_streams(
        page({storyboard, unknown, both, audio(u"1"_s, 1), audio(u"2"_s, 1), video(u"3"_s, 1, 1, 1)}));
    EXPECT_EQ(counts.audio_only, 2);
    EXPECT_EQ(counts.video_only, 1);
    EXPECT_EQ(counts.audio_video, 1);
    EXPECT_EQ(counts.storyboards, 1);
}

} // namespace

// Values that yt-dlp told have to come back unchanged under the same keys, with the number still a
// number and the headers still an object. A key that wasn't told must not appear, not even empty.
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
