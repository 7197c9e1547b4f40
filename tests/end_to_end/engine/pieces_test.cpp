#include "core/files/file_content.h"
#include "tests/end_to_end/engine/engine_test.h"

#include <QElapsedTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr int frames_of_clip = 75;

int frames(const QString &path)
{
    const QJsonObject facts = probe(path);
    return facts["streams"_L1][0]["nb_frames"_L1].toString().toInt();
}

HttpAnswer unavailable()
{
    return http_answer("503 Service Unavailable", "Content-Length: 0\r\n", {});
}

using Pieces = EngineTest;

TEST_F(Pieces, AShortOutageLosesNone)
{
    QElapsedTimer outage;
    server.special["/clip1.ts"] = [&](const HttpRequest &request) {
        if (!outage.isValid())
            outage.start();
        return outage.hasExpired(3000) ? server.file(request) : unavailable();
    };
    Tvideo_downloader &item = add(u"clip.m3u8"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(frames(item.final_path()), frames_of_clip);
    EXPECT_EQ(QDir(folder.filePath(u"work"_s)).entryList({u"*Frag*"_s}), QStringList());
}

TEST_F(Pieces, WhatACutRunJoinedIsNotTrusted)
{
    int first_piece_requests = 0;
    server.special["/clip0.ts"] = [&](const HttpRequest &request) {
        ++first_piece_requests;
        return server.file(request);
    };
    server.special["/clip1.ts"] = [](const HttpRequest &) { return unavailable(); };
    Tvideo_downloader &item = add(u"clip.m3u8"_s);
    item.set_autostart(true);
    const QDir work(folder.filePath(u"work"_s));
    const auto joined = [&] { return QDir(work.path()).entryInfoList({u"*.mp4.part"_s}).value(0); };
    ASSERT_TRUE(wait_for([&] { return joined().size() > 0; }, std::chrono::seconds(60)));
    const QString path = joined().filePath();
    const QString note_path = path.chopped(4) + "ytdl"_L1;
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));

    // As a kill leaves it between joining the next piece and noting that.
    ASSERT_TRUE(
        TFile::WriteBytes(path, content(media() + "/clip0.ts"_L1) + content(media() + "/clip1.ts"_L1)));
    ASSERT_TRUE(TFile::WriteBytes(note_path, R"({"downloader": {"current_fragment": {"index": 1}}})"));

    server.special.remove("/clip1.ts");
    ASSERT_TRUE(item.start_download());
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(frames(item.final_path()), frames_of_clip);
    EXPECT_EQ(first_piece_requests, 1);
}

} // namespace
