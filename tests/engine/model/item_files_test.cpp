#include "engine/model/item_files.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

class ItemFiles : public Files {};

TEST_F(ItemFiles, TheFinalFileMayHaveAnotherExtension)
{
    TProgressBloc progress;
    progress.final_fqpath = path(u"clip.mp4"_s);
    EXPECT_FALSE(have_final_file(progress));
    put(path(u"clip.mp4"_s), QByteArray(100, 'x'));
    EXPECT_FALSE(have_final_file(progress)) << "a failed run leaves small files";
    put(path(u"clip.mp4"_s), QByteArray(101, 'x'));
    EXPECT_TRUE(have_final_file(progress));
    EXPECT_EQ(final_file_size(progress), 101);

    progress.final_fqpath = path(u"other.mkv"_s);
    put(path(u"other.webm"_s), QByteArray(500, 'x'));
    progress.conversion.target_container = tgc_mp4;
    EXPECT_FALSE(have_final_file(progress));
    progress.conversion.target_container = tgc_mkv;
    EXPECT_TRUE(have_final_file(progress));
    EXPECT_EQ(progress.final_fqpath, path(u"other.webm"_s));

    progress.final_fqpath.clear();
    EXPECT_FALSE(have_final_file(progress));
}

TEST_F(ItemFiles, TheWorkingFileIsWhatYtDlpLeft)
{
    TProgressBloc progress;
    progress.workfile_path = path(u"1f.mp4"_s);
    EXPECT_EQ(obtain_temp(progress), QString());
    put(path(u"1f.mp4.part"_s), "x");
    EXPECT_EQ(obtain_temp(progress), path(u"1f.mp4.part"_s));
    EXPECT_EQ(progress.workfile_path, path(u"1f.mp4"_s));

    put(path(u"1f.mkv"_s), "x");
    put(path(u"1f.m4a"_s), "x");
    progress.conversion.target_container = tgc_mp3;
    EXPECT_EQ(obtain_temp(progress), path(u"1f.m4a"_s));
    progress.workfile_path = path(u"1f.mp4"_s);
    progress.conversion.target_container = tgc_mp4;
    EXPECT_EQ(obtain_temp(progress), path(u"1f.mkv"_s));
    EXPECT_EQ(progress.workfile_path, path(u"1f.mkv"_s));
}

TEST_F(ItemFiles, StreamsAreFoundAsYtDlpNamesThem)
{
    const auto stream = [&](const QString &id, const QString &ext) {
        return TStreamState(path(u"1f"_s), {.format_id = id, .ext = ext});
    };
    put(path(u"1f.f137.mp4"_s), "x");
    put(path(u"1f.f140.m4a"_s), "x");
    put(path(u"1f.f140.m4a.part"_s), "x");
    put(path(u"1f.mkv"_s), "x");
    EXPECT_EQ(download_file(stream(u"18"_s, u"mkv"_s)), path(u"1f.mkv"_s));

    TProgressBloc progress;
    progress.streams = {stream(u"137"_s, u"mp4"_s), stream(u"140"_s, u"m4a"_s), stream(u"9"_s, u"ogg"_s)};
    progress.workfile_path = path(u"1f.mkv"_s);
    EXPECT_THAT(list_temp_file(progress, false),
                ElementsAre(path(u"1f.f137.mp4"_s), path(u"1f.f140.m4a.part"_s)));
    EXPECT_EQ(list_temp_file(progress, true).last(), path(u"1f.mkv"_s));
}

TEST_F(ItemFiles, AStreamHasNoFileElsewhere)
{
    QDir(path()).mkdir(u"1f.f"_s);
    put(path(u"mine.txt"_s), "x");
    const TStreamState by_id(path(u"1f"_s), {.format_id = u"/../mine"_s, .ext = u"txt"_s});
    const TStreamState by_extension(path(u"1f"_s), {.format_id = {}, .ext = u"/../mine.txt"_s});
    EXPECT_EQ(download_file(by_id), QString());
    EXPECT_EQ(download_file(by_extension), QString());
}

TEST_F(ItemFiles, ASubtitleIsTakenFromItsAddressUntilThatExpires)
{
    constexpr qint64 now = 1'800'000'000;
    const struct {
        bool is_automatic;
        qint64 expiration;
        const char *content; // of the local file
        int download_res;
        bool is_online;
        eydl_subtitle_state state;
    } cases[] = {
        {false, 0, nullptr, 0, true, ysubs_online},
        {true, now + 1, nullptr, 404, true, ysubs_online},
        {true, now - 1, "WEBVTT\n", 0, false, ysubs_available},
        {false, now + 1, "WEBVTT\n", 0, false, ysubs_available},
        {false, now - 1, "<html>", 404, false, ysubs_unavailable},
        {false, now - 1, "{\"error\": 1}", 1, false, ysubs_downloading},
        {false, now - 1, "WEB", 404, false, ysubs_unavailable},
        {false, now - 1, nullptr, 0, false, ysubs_online},
    };
    for (const auto &[is_automatic, expiration, content, download_res, is_online, state] : cases) {
        QFile::remove(path(u"1f.vtt"_s));
        if (content)
            put(path(u"1f.vtt"_s), content);
        const TSubtitleFile subtitle{.is_automatic = is_automatic,
                                     .expiration_ts = expiration,
                                     .fq_path = path(u"1f.vtt"_s),
                                     .download_res = download_res};
        EXPECT_EQ(subtitle.is_online(now), is_online);
        EXPECT_EQ(subtitle_state(subtitle, now), state) << (content ? content : "no file");
    }

    TProgressBloc progress;
    progress.subtitles = {{.is_selected = true, .sub_url = u"a"_s},
                          {.is_selected = true, .expiration_ts = now - 1, .sub_url = u"b"_s},
                          {.sub_url = u"c"_s}};
    EXPECT_EQ(subtitle_list_available(progress, false, now).size(), 1);
    EXPECT_EQ(subtitle_list_available(progress, true, now).size(), 2);
}

} // namespace
