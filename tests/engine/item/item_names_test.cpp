#include "engine/item/item_names.h"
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

TEST(ReasonableName, KeepsTheWordsThatMakeAName)
{
    const auto name = [](const QString &title) { return suggest_reasonable_name(title, 30, false); };
    EXPECT_EQ(name(u"  A  short\ntitle "_s), u"A short title"_s);
    EXPECT_EQ(name(u"Episode 2: The [long] way"_s), u"Episode 2 The long way"_s);
    EXPECT_EQ(name(u"Lecture 3.1 | Waves?"_s), u"Lecture 3.1 Waves"_s);
    EXPECT_EQ(name(u"I spent $1,000,000."_s), u"I spent $1,000,000"_s);
    EXPECT_EQ(name(QString(40, u'x')), QString(30, u'x'));
    EXPECT_EQ(name(u" \t "_s), QString());
    EXPECT_EQ(suggest_reasonable_name(u"Holiday 2026 - all: the videos"_s, 30, true),
              u"Holiday 2026 - all"_s);
}

TEST(ReasonableName, IsFoundOnPagesWithoutATitle)
{
    Tydl_meta_information page;
    page.webpage_url = u"https://example.com/watch?v=abc&list="_s;
    EXPECT_EQ(name_from_page(page), u"abc"_s);
    page.webpage_url = u"https://example.com/"_s;
    EXPECT_EQ(name_from_page(page), u"Generic Playlist"_s);
}

TEST(PresetFormat, TheWorkingFileSuitsItsStreams)
{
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
        page.title = u"Clip"_s;
        page.streams += stream(u"1"_s, c.video, u"avc1"_s, c.audio.isEmpty() ? u"aac"_s : u"none"_s);
        if (!c.audio.isEmpty())
            page.streams += stream(u"2"_s, c.audio, u"none"_s, u"opus"_s);
        page.preset_format_id = u"1+2"_s;
        TProgressBloc progress;
        EXPECT_TRUE(preset_format(progress, page, place, QDateTime::currentDateTime()));
        EXPECT_EQ(progress.workfile_path, u"/temp/0f."_s + c.extension);
        EXPECT_EQ(progress.final_fqpath, u"/videos/Clip."_s + c.extension);
        EXPECT_EQ(progress.streams.size(), page.streams.size());
    }
}

TEST(FinalPath, StaysInTheTargetFolder)
{
    TProgressBloc progress;
    progress.conversion.set_target(tgc_mp4);
    progress.final_name = u"../../etc/passwd"_s;
    ItemPlace title = place;
    title.playlist_title = u"../.."_s;
    const QString path = compute_final_path(progress, title);
    EXPECT_TRUE(path.startsWith(u"/videos/"_s)) << path.toStdString();
    EXPECT_FALSE(path.contains(u"/../"_s)) << path.toStdString();
    EXPECT_EQ(path.count(u'/'), 3);
}

} // namespace
