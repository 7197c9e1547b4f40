#include "engine/model/subtitles.h"
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

TEST(Subtitle, IsMeantByItsLanguage)
{
    const struct {
        bool is_automatic;
        QStringView lang_code;
        QStringView id;
        bool strictly;
        bool loosely;
    } cases[] = {
        {false, u"en", u"EN", true, true},       {false, u"en", u" en ", true, true},
        {false, u"fr", u"french", false, true},  {false, u"fr", u"fra", false, true},
        {false, u"fr", u"German", false, false}, {false, u"qsm", u"Deaf", false, true},
        {false, u"xx-odd", u"fr", false, false}, {false, u"en", u" ", false, false},
        {true, u"en", u"auto-EN", true, true},   {true, u"en", u"en", false, false},
        {true, u"fr", u"auto-", false, false},   {true, u"fr", u"auto-french", false, true},
    };
    for (const auto &[is_automatic, lang_code, id, strictly, loosely] : cases) {
        const TSubtitleFile subtitle{.is_automatic = is_automatic, .lang_code = lang_code.toString()};
        EXPECT_EQ(subtitle.match_id(id, false), strictly) << id.toString().toStdString();
        EXPECT_EQ(subtitle.match_id(id, true), loosely) << id.toString().toStdString();
    }
}

TEST(WantedSubtitles, ComeFromThePageInTheLanguagesOfAText)
{
    Tydl_meta_information page = recorded_information("hls.json"); // English, as a playlist
    page.subtitles += {
        {u"fr"_s, {{u"ttml"_s, {}, u"http://a/1"_s}, {u"SRT"_s, {}, u"http://a/2?expire=1800000000"_s}}},
        {u"de"_s, {{u"json3"_s, {}, u"http://a/4"_s}}},
    };
    page.automatic_captions = {{u"fr"_s, {{u"vtt"_s, {}, u"http://a/5"_s}}}};
    const auto files = [&](QStringView languages) {
        QStringList names;
        for (const TSubtitleFile &file : wanted_subtitles(page, languages, u"/temp"_s, u"1f"_s))
            names += file.fq_path;
        return names;
    };
    EXPECT_THAT(files(u"en fr"), ElementsAre(u"/temp/1f.en.m3u8"_s, u"/temp/1f.fr.srt"_s));
    EXPECT_EQ(files(u"all").size(), 3);
    EXPECT_THAT(files(u"French, auto-fr"), ElementsAre(u"/temp/1f.fr.srt"_s, u"/temp/1f.auto.fr.vtt"_s));
    EXPECT_FALSE(wanted_subtitles(page, u"de", u"/temp"_s, u"1f"_s).first().is_readable()); // and missed

    const TSubtitleFile french = wanted_subtitles(page, u"fr", u"/temp"_s, u"1f"_s).first();
    EXPECT_EQ(french.sub_url, u"http://a/2?expire=1800000000"_s);
    EXPECT_EQ(french.expiration_ts, 1'800'000'000);
    EXPECT_TRUE(french.is_selected);
}

TEST(WantedSubtitles, AreReadInManyKinds)
{
    const std::pair<QStringList, QString> cases[] = {
        {{u"json3"_s, u"ttml"_s, u"vtt"_s}, u"vtt"_s},
        {{u"json3"_s, u"DFXP"_s}, u"dfxp"_s},
        {{u"xml"_s, u"ass"_s}, u"ass"_s},
        {{u"json3"_s, u"scc"_s, u"smi"_s}, u"smi"_s},
        {{u"unknown_video"_s}, u"vtt"_s}, // whose address tells no kind
    };
    for (const auto &[offered, taken] : cases) {
        Tydl_subtitle subtitle{.lang = u"fr"_s};
        for (const QString &ext : offered)
            subtitle.urls += {ext, {}, u"http://a/"_s + ext};
        const std::optional<TSubtitleFile> file = subtitle_file(subtitle, false, u"/temp"_s, u"1f"_s);
        ASSERT_TRUE(file && file->is_readable());
        EXPECT_EQ(file->fq_path, u"/temp/1f.fr."_s + taken);
    }
}

TEST(WantedSubtitles, AreMadeOfTheSpeechWherePeopleHaveMadeNone)
{
    const struct {
        QStringList by_people;
        QStringList automatic;
        QString wanted;
        QString included;
    } cases[] = {
        {{u"en"_s}, {u"en"_s, u"fr"_s}, u"en fr de"_s, u"en fr de auto-fr"_s},
        {{u"fr-CA"_s}, {u"fr"_s}, u"fr"_s, u"fr"_s},
        {{}, {u"fr-FR"_s}, u"fr"_s, u"fr auto-fr-FR"_s},
        {{}, {u"de"_s, u"fr"_s, u"fr-orig"_s}, u"fr"_s, u"fr auto-fr-orig"_s},
        {{}, {u"de"_s, u"fr"_s}, u"all"_s, u"all auto-de auto-fr"_s},
        {{},
         {u"de"_s, u"fr"_s, u"fr-orig"_s},
         u"all"_s,
         u"all auto-fr-orig"_s}, // the others are translations
        {{u"en"_s}, {u"fr"_s}, u"all"_s, u"all"_s},
        {{}, {u"fr"_s}, u"auto-fr"_s, u"auto-fr"_s},
        {{}, {u"fr"_s}, {}, {}},
    };
    for (const auto &[by_people, automatic, wanted, included] : cases) {
        Tydl_meta_information page;
        for (const QString &language : by_people)
            page.subtitles += {language};
        for (const QString &language : automatic)
            page.automatic_captions += {language};
        EXPECT_EQ(with_automatic_captions(page, wanted), included);
        EXPECT_EQ(with_automatic_captions(page, included), included);
    }
}

TEST(WantedSubtitles, StayInTheWorkingFolder)
{
    Tydl_meta_information page;
    page.subtitles = {{u"../../x/é"_s, {{u"vtt"_s, {}, u"http://a/b/c.m3u8/../../d"_s}}}};
    const TSubtitleFile file = wanted_subtitles(page, u"all", u"/temp"_s, u"1f"_s).first();
    EXPECT_EQ(file.fq_path, u"/temp/1f.______x__.vtt"_s);
    EXPECT_EQ(file.lang_code, u"../../x/é"_s);
}

TEST(Subtitle, IsStoredWhole)
{
    const TSubtitleFile subtitle{.is_automatic = true,
                                 .is_selected = true,
                                 .expiration_ts = 1'800'000'000,
                                 .sub_url = u"http://a/b"_s,
                                 .fq_path = u"/temp/1f.fr.vtt"_s,
                                 .bare_name = u"1f.fr"_s,
                                 .lang_code = u"fr"_s,
                                 .extension = u"vtt"_s,
                                 .extra_info = u"more"_s,
                                 .download_res = 404};
    QJsonObject json;
    subtitle.json_write(json);
    EXPECT_THAT(json.keys(), ElementsAre(u"automatic"_s, u"bare_name"_s, u"download_res"_s, u"expiration"_s,
                                         u"extension"_s, u"extra_info"_s, u"fq_path"_s, u"lang_code"_s,
                                         u"selected"_s, u"url"_s));
    TSubtitleFile read;
    read.json_read(json);
    QJsonObject again;
    read.json_write(again);
    EXPECT_EQ(again, json);
}

} // namespace
