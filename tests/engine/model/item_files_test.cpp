/*
 * Checks how the files of one download are looked up: whether the delivered and the working file
 * count, which file holds a stream, which files belong to a working name, and what state a
 * subtitle is in. The tests put real files into the fixture's directory, describe them in a record
 * and ask about both together. An answer depends on disk and record alike, so the order of put,
 * remove and changes to the record matters.
 */
#include "engine/model/item_files.h"
#include "tests/core/files/fixture.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::UnorderedElementsAre;

namespace {

class ItemFiles : public Files {};

TEST_F(ItemFiles, AFileThatIsMerelyThereCountsForNothing)
{
    TProgressBloc progress{.final_fqpath = path(u"clip.mp4"_s), .workfile_path = path(u"1f.mp4"_s)};
    progress.streams += TStreamState(path(u"1f"_s), {.format_id = u"18"_s});
    put(progress.final_fqpath, QByteArray(500, 'x'));
    put(progress.workfile_path, "x");
    EXPECT_FALSE(have_final_file(progress));
    EXPECT_EQ(obtain_temp(progress), QString());

    // The working file counts once its run for format 18 has begun and finished; after begin alone
    // the answer is still empty.
    progress.work_files.begin(u"18"_s, false);
    EXPECT_EQ(obtain_temp(progress), QString());
    progress.work_files.finish(u"mp4"_s, {});
    progress.deliveries.add({.path = progress.final_fqpath, .streams = u"18"_s});
    EXPECT_TRUE(have_final_file(progress));
    EXPECT_EQ(obtain_temp(progress), progress.workfile_path);

    // The copied record still speaks of format 18, while its stream is now 22, so neither file
    // answers for it.
    TProgressBloc other = progress;
    other.streams.first().stream_id = u"22"_s;
    EXPECT_FALSE(have_final_file(other));
    EXPECT_EQ(obtain_temp(other), QString());

    progress.deliveries.miss(progress.final_fqpath); // gone, as the disk has said
    QFile::remove(progress.workfile_path);
    EXPECT_FALSE(have_final_file(progress));
    EXPECT_EQ(obtain_temp(progress), QString());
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
    // No file carries f18 in its name, so the plain 1f.mkv is taken.
    EXPECT_EQ(download_file(stream(u"18"_s, u"mkv"_s)), path(u"1f.mkv"_s));

    // Both 1f.f140.m4a and its .part exist, and the unfinished one wins.
    EXPECT_EQ(download_file(stream(u"140"_s, u"m4a"_s)), path(u"1f.f140.m4a.part"_s));

    for (const auto &other :
         {u"1f.info"_s, u"1f.progress"_s, u"1f.fr.vtt"_s, u"1f_thumbnail.png"_s, u"1f0.mkv"_s})
        put(path(other), "x");
    put(path(u"1f_postprocess.mp3"_s), "x");
    EXPECT_THAT(list_temp_file({.workfile_path = path(u"1f.mkv"_s)}),
                UnorderedElementsAre(path(u"1f.f137.mp4"_s), path(u"1f.f140.m4a"_s),
                                     path(u"1f.f140.m4a.part"_s), path(u"1f.mkv"_s),
                                     path(u"1f_postprocess.mp3"_s)));
    EXPECT_EQ(list_temp_file({.workfile_path = path(u"1f.mkv"_s)}, false).size(), 4);
}

TEST_F(ItemFiles, AStreamHasNoFileElsewhere)
{
    // This directory makes 1f.f/../mine.txt a path that can be resolved to mine.txt; without it
    // the id could fail to match merely because the path leads nowhere.
    QDir(path()).mkdir(u"1f.f"_s);
    put(path(u"mine.txt"_s), "x");
    const TStreamState by_id(path(u"1f"_s), {.format_id = u"/../mine"_s, .ext = u"txt"_s});
    const TStreamState by_extension(path(u"1f"_s), {.format_id = {}, .ext = u"/../mine.txt"_s});
    EXPECT_EQ(download_file(by_id), QString());
    EXPECT_EQ(download_file(by_extension), QString());
}

TEST_F(ItemFiles, ASubtitleIsThereWhenItsFileIsOne)
{
    const struct {
        const char *content; // of the local file
        int download_res;
        eydl_subtitle_state state;
    } cases[] = {
        {nullptr, 0, ysubs_online},         {nullptr, 404, ysubs_unavailable},
        {"<html>", 404, ysubs_unavailable}, {"{\"error\": 1}", 1, ysubs_downloading},
        {"WEB", 404, ysubs_unavailable},    {"WEBVTT\n", 0, ysubs_available},
    };
    for (const auto &[content, download_res, state] : cases) {
        // The rows share one path, so a row without content must not find the file of the row
        // before.
        QFile::remove(path(u"1f.vtt"_s));
        if (content)
            put(path(u"1f.vtt"_s), content);
        const TSubtitleFile subtitle{.fq_path = path(u"1f.vtt"_s), .download_res = download_res};
        EXPECT_EQ(subtitle_state(subtitle), state) << (content ? content : "no file");
    }

    // Relies on the WEBVTT file that the last row left behind. Only the first of the three records
    // is both selected and has its file, hence 1.
    TProgressBloc progress;
    progress.subtitles = {{.is_selected = true, .fq_path = path(u"1f.vtt"_s)},
                          {.is_selected = true, .fq_path = path(u"missing.vtt"_s)},
                          {.fq_path = path(u"1f.vtt"_s)}};
    EXPECT_EQ(subtitle_list_available(progress, false).size(), 1);
    EXPECT_EQ(subtitle_list_available(progress, true).size(), 2);
}

} // namespace
