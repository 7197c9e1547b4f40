/*
 * Checks what plan() makes of a page's streams, a wanted name and a place on the disk. A table of
 * container pairs fixes the ending that the working file and the final file share, and a second
 * test feeds in names that climb out of their folder. Both use one constant place, so whole paths
 * can be compared.
 */
#include "engine/item/download_plan.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const ItemPlace place{.working_folder = u"/temp"_s, .item_id = u"0f"_s, .target_folder = u"/videos"_s};

Tydl_stream_spec stream(const QString &id, const QString &ext, const QString &vcodec, const QString &acodec)
{
    Tydl_stream_spec stream;
    stream.format_id = id;
    stream.ext = ext;
    stream.vcodec = vcodec;
    stream.acodec = acodec;
    return stream;
}

TEST(DownloadPlan, TheWorkingFileSuitsItsStreams)
{
    // The last row has an ending that is itself a path; it must come out as a fixed word, or it
    // would lead the file elsewhere.
    const struct {
        QString video;
        QString audio; // empty for one stream that has both
        QString extension;
    } cases[] = {{u"mp4"_s, u"m4a"_s, u"mp4"_s},
                 {u"mp4"_s, u"webm"_s, u"mkv"_s},
                 {u"webm"_s, u"webm"_s, u"webm"_s},
                 {u"mov"_s, {}, u"mov"_s},
                 {u"../sh"_s, {}, u"unknown_video"_s}};
    for (const auto &c : cases) {
        Tydl_meta_information page;
        page.streams += stream(u"1"_s, c.video, u"avc1"_s, c.audio.isEmpty() ? u"aac"_s : u"none"_s);
        if (!c.audio.isEmpty())
            page.streams += stream(u"2"_s, c.audio, u"none"_s, u"opus"_s);
        page.preset_format_id = u"1+2"_s;
        const TProgressBloc progress = plan(page, {.final_name = u"Clip"_s}, place);
        EXPECT_EQ(progress.workfile_path, u"/temp/0f."_s + c.extension);
        EXPECT_EQ(progress.final_fqpath, u"/videos/Clip."_s + c.extension);
        EXPECT_EQ(progress.streams.size(), page.streams.size());
    }
}

TEST(DownloadPlan, TheFinalFileStaysInTheTargetFolder)
{
    TProgressBloc progress;
    progress.conversion.set_target(tgc_mp4);
    progress.final_name = u"../../etc/passwd"_s;
    ItemPlace title = place;
    title.playlist_title = u"../.."_s;
    const QString path = plan({}, progress, title).final_fqpath;
    EXPECT_TRUE(path.startsWith(u"/videos/"_s)) << path.toStdString();
    EXPECT_FALSE(path.contains(u"/../"_s)) << path.toStdString();
    // One slash before the target folder, one after it and one between the playlist's folder and
    // the file: no slash of either name is left.
    EXPECT_EQ(path.count(u'/'), 3);
}

} // namespace
