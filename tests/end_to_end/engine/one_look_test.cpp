/*
 * Drives the downloader against a local server whose files differ from what the page announced or
 * from what came before, and checks what is kept, what is fetched again and which stop reason
 * results. A test publishes a page with serve, puts answers for single paths into server.special,
 * starts an item from analysed and waits with reaches or fails. Answers are exchanged between two
 * starts of one item, so the order of these steps matters. The recorded requests then tell a
 * continued download, which has a range header, from one that began anew.
 */
#include "core/files/file_content.h"
#include "engine/model/item_files.h"
#include "tests/end_to_end/engine/site_test.h"

#include <QStandardPaths>
#include <QtEndian>

namespace {

// What a site has may be another thing than its page says, or than it had before.
class OneLook : public SiteTest {
protected:
    OneLook() { serve(u"Clip"_s, {{u"formats"_s, formats({u"clip.mp4"_s})}}); }

    // Stopped half-way.
    Tvideo_downloader &half_of_clip()
    {
        // The connection stays open after the first half, so the download hangs and can be stopped
        // in the middle. This answer remains in place: a caller has to set another before it
        // starts the item again.
        server.special["/clip.mp4"] = [this](const HttpRequest &request) {
            const QByteArray whole = server.file(request).bytes;
            return HttpAnswer{whole.first(whole.size() / 2), false};
        };
        Tvideo_downloader &item = analysed(u"Clip"_s);
        item.start_download();
        // Half of the answer has to be larger than 100,000 bytes, or this wait cannot succeed.
        const auto size = [&] { return QFileInfo(item.progress().workfile_path + ".part"_L1).size(); };
        EXPECT_TRUE(eventually([&] { return size() > 100'000; })) << story(item);
        item.stop_async();
        reaches(item, yst_download_stopped);
        return item;
    }
    bool fails(const Tvideo_downloader &item) const
    {
        // A download that wrongly succeeds ends the wait too, so it is noticed without waiting any
        // longer. An earlier film has to be removed from the target folder first, because the
        // folder must be empty here.
        return eventually([&] { return in_error_state(item.state()) || item.state() == yst_done; }) &&
               item.state() != yst_done && all_in(target()).isEmpty();
    }

    // Of what is there already only a few bytes are asked for.
    qsizetype fetched_whole(const QByteArray &path) const
    {
        return std::ranges::count_if(server.requests, [&](const HttpRequest &request) {
            return request.path == path && !request.headers.contains("range");
        });
    }
};

HttpAnswer login_page(const HttpRequest &)
{
    // The status is 200, so only the content type and the body show that this is no film.
    return http_answer("200 OK", "Content-Type: text/html\r\n",
                       "<!DOCTYPE html><title>Log in</title><form>Who are you?</form>");
}

TEST_F(OneLook, AWebPageIsNoFilmAndLeavesWhatWasFetchedBefore)
{
    server.special["/clip.mp4"] = login_page;
    Tvideo_downloader &fresh = analysed(u"Clip"_s);
    fresh.start_download();
    ASSERT_TRUE(fails(fresh));
    EXPECT_EQ(fresh.download_stop_reason(), ydsr_auth_error);
    fresh.delete_item(true, false);
    // The same page is analysed again below, and what half_of_clip then leaves has to come from
    // the second item alone.
    ASSERT_TRUE(eventually([this] { return all_in(folder.filePath(u"work"_s)).isEmpty(); }));

    Tvideo_downloader &item = half_of_clip();
    server.special["/clip.mp4"] = login_page;
    item.start_download();
    ASSERT_TRUE(fails(item));
    EXPECT_EQ(item.download_stop_reason(), ydsr_auth_error);

    // Where the old address stays refused, the page has another for the new session.
    QJsonObject format = formats({u"clip.mp4"_s}).first().toObject();
    // /clip.mp4 still answers with the login page, so the item can become done only through the
    // new address on the page.
    format["url"_L1] = address(u"clip.mp4?session=2"_s);
    serve(u"Clip"_s, {{u"formats"_s, QJsonArray{format}}});
    server.special["/clip.mp4?session=2"] = server.file_at("/clip.mp4");
    server.requests.clear();
    item.reset_error_state(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_same(item.final_path(), u"clip.mp4"_s));
    EXPECT_TRUE(server.requests.last().headers.contains("range")) << "it went on";
}

TEST_F(OneLook, AFileStaysWhereNobodyCanLookIntoIt)
{
    const QTemporaryDir tools;
    // The ffprobe next to this link kills its own shell, so a look into the file ends without any
    // output, which says nothing about the film.
    QFile::link(QStandardPaths::findExecutable(u"ffmpeg"_s), tools.filePath(u"ffmpeg"_s));
    ASSERT_TRUE(TFile::WriteBytes(tools.filePath(u"ffprobe"_s), "#!/bin/sh\nkill -9 $$\n", 0700));
    const QByteArray path = qgetenv("PATH");
    // PATH has to change before start_driver and be restored before the second run. The checks in
    // between are EXPECT ones: a failing ASSERT would return and leave the broken ffprobe to later
    // tests.
    qputenv("PATH", tools.path().toLocal8Bit() + ':' + path);
    const auto first = start_driver(u"Clip"_s);
    EXPECT_TRUE(ends(*first));
    EXPECT_EQ(first->readLine().trimmed(), "ydsr_generic_error");
    qputenv("PATH", path);

    server.requests.clear();
    const auto second = start_driver(u"Clip"_s);
    EXPECT_TRUE(ends(*second));
    EXPECT_EQ(second->readLine().trimmed(), "done");
    // The second run ends with the film in place although nothing was fetched from its beginning,
    // so the first run must have kept the file.
    EXPECT_EQ(fetched_whole("/clip.mp4"), 0);
    EXPECT_TRUE(is_same(target(u"Clip.mp4"_s), u"clip.mp4"_s));
}

TEST_F(OneLook, APageThatShowsAnotherFilmSaysSoAndTakesItsName)
{
    const auto show = [this](const QString &title, const QString &file) {
        serve(u"latest"_s,
              {{u"title"_s, title}, {u"extractor_key"_s, u"Generic"_s}, {u"formats"_s, formats({file})}});
    };
    show(u"Ann"_s, u"clip.m3u8"_s);
    Tvideo_downloader &item = analysed(u"latest"_s);
    // The page changes between analysed and start_download, so the item still goes by Ann when the
    // download meets Bob.
    show(u"Bob"_s, u"air.m3u8"_s);
    item.start_download();
    ASSERT_TRUE(fails(item));
    EXPECT_EQ(item.download_stop_reason(), ydsr_other_film);
    EXPECT_EQ(item.title(), u"Bob"_s);
    EXPECT_EQ(std::ranges::count(server.requests, "/air0.ts", &HttpRequest::path), 0);
}

TEST_F(OneLook, AFileThatHasChangedIsFetchedFromItsBeginning)
{
    // Two more loops make it three times as long as the clip, and the picture is inverted. A file
    // joined from the old half and the new rest could not pass is_same.
    run_ffmpeg(media(), u"-stream_loop 2 -i clip.mp4 -vf negate -b:v 3M changed.mp4"_s);
    Tvideo_downloader &item = half_of_clip();
    server.special["/clip.mp4"] = server.file_at("/changed.mp4");
    item.start_download();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_same(item.final_path(), u"changed.mp4"_s));
}

TEST_F(OneLook, WhatTheSiteSendsAfterABrokenConnectionIsNotJoinedUnseen)
{
    // Another film, made as long as the clip with an empty box.
    QByteArray other = content(media() + "/small.mp4"_L1);
    // The difference in size must be at least eight bytes, the header of a box. For a difference
    // of 1000 the box begins with the length 00 00 03 E8 and the type free, which players skip.
    QByteArray box(content(media() + "/clip.mp4"_L1).size() - other.size(), 0);
    qToBigEndian(quint32(box.size()), box.data());
    other += box.replace(4, 4, "free");
    ASSERT_TRUE(TFile::WriteBytes(media() + "/other.mp4"_L1, other));

    const auto break_then = [this](const MediaServer::Answer &answer) {
        // The first request gets half of the clip's answer, later ones the given answer, since
        // std::exchange returns false once and then true. The flag lives in this lambda, so
        // another break needs a new call of break_then.
        return [this, answer, has_broken = false](const HttpRequest &request) mutable {
            if (std::exchange(has_broken, true))
                return answer(request);
            const QByteArray whole = server.file(request).bytes;
            return HttpAnswer{whole.first(whole.size() / 2)};
        };
    };
    Tvideo_downloader &item = analysed(u"Clip"_s);
    const auto starts = [&] { // once it has seen that the last file is gone
        item.start_download();
        // The item may still be yst_done from the round before, and reaches could take that for
        // the new result.
        return eventually([&] { return item.in_download_queue(); });
    };
    for (const QString &file : {u"clip.mp4"_s, u"other.mp4"_s}) {
        server.special["/clip.mp4"] = break_then(server.file_at('/' + file.toLatin1()));
        server.requests.clear();
        ASSERT_TRUE(starts());
        ASSERT_TRUE(reaches(item, yst_done)) << story(item);
        EXPECT_TRUE(is_same(item.final_path(), file));
        // The rest of the same clip may be fetched with a range, but the other film has to come
        // whole, although its length is equal.
        EXPECT_EQ(server.requests.last().headers.contains("range"), file == "clip.mp4"_L1);
        // Besides making the next start fetch again, this empties the target folder, which fails
        // demands further down.
        QFile::remove(item.final_path());
    }

    server.special["/clip.mp4"] = break_then(login_page);
    ASSERT_TRUE(starts());
    ASSERT_TRUE(fails(item));
    EXPECT_EQ(item.download_stop_reason(), ydsr_auth_error);
    server.special["/clip.mp4"] = server.file_at("/clip.mp4");
    item.reset_error_state(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_same(item.final_path(), u"clip.mp4"_s));
    EXPECT_TRUE(server.requests.last().headers.contains("range")) << "the part was kept";
}

TEST_F(OneLook, PiecesOfAVariantThatIsGoneJoinNoOther)
{
    run_ffmpeg(
        media(),
        u"-i small.mp4 -c copy -bsf:v h264_mp4toannexb -hls_time 1 -hls_playlist_type vod less.m3u8"_s);
    serve(u"Clip"_s, {{u"formats"_s, formats({u"clip.m3u8"_s})}});
    // The second piece gets no answer and its connection stays open, so the download hangs after
    // some pieces were kept and before it is complete.
    server.special["/clip2.ts"] = [](const HttpRequest &) { return HttpAnswer{{}, false}; };
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.start_download();
    ASSERT_TRUE(eventually([&] { return kept_size(item.progress().streams.first()) > 0; })) << story(item);
    item.stop_async();
    ASSERT_TRUE(reaches(item, yst_download_stopped));

    serve(u"Clip"_s, {{u"formats"_s, formats({u"less.m3u8"_s})}});
    item.start_download();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    // The pieces kept from clip.m3u8 are 240 lines high. All frames at a height of 120 mean that
    // the new variant was fetched completely and without them.
    EXPECT_EQ(probe(item.final_path())["streams"_L1][0]["height"_L1].toInt(), 120);
}

TEST_F(OneLook, AFormatThatThePageNamesInVainGivesWayToItsTwin)
{
    serve(u"Clip"_s, {{u"formats"_s, formats({u"small.mp4"_s, u"clip.m3u8"_s, u"gone.m3u8"_s})}});
    Tvideo_downloader &item = analysed(u"Clip"_s);
    // The height tells which format stepped in: clip.m3u8 has 240 lines and small.mp4 has 120.
    item.select_download_ids(u"gone.m3u8"_s, true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    EXPECT_EQ(probe(item.final_path())["streams"_L1][0]["height"_L1].toInt(), 240);

    serve(u"Other"_s, {{u"formats"_s, formats({u"small.mp4"_s, u"gone.m3u8"_s})}});
    Tvideo_downloader &other = analysed(u"Other"_s);
    // Here small.mp4 is the only other format, and it is not taken unasked. The item fails until
    // that format is chosen.
    other.select_download_ids(u"gone.m3u8"_s, true);
    ASSERT_TRUE(reaches(other, yst_download_failed));
    EXPECT_EQ(other.download_stop_reason(), ydsr_incomplete);
    other.select_download_ids(u"small.mp4"_s, true);
    ASSERT_TRUE(reaches(other, yst_done));
    EXPECT_TRUE(is_same(other.final_path(), u"small.mp4"_s));
}

TEST_F(OneLook, OnlyTheStreamThatIsMissingIsFetchedFromElsewhere)
{
    QJsonArray all = formats({u"sound.m4a"_s, u"sound.gone"_s, u"video.mp4"_s});
    for (const int sound : {0, 1}) {
        QJsonObject format = all[sound].toObject();
        format["ext"_L1] = u"m4a"_s;
        // sound.m4a gets 100 and sound.gone gets 101, so the two are close enough for one to
        // replace the other.
        format["abr"_L1] = format["tbr"_L1] = 100 + sound;
        all[sound] = format;
    }
    serve(u"Clip"_s, {{u"formats"_s, all}});
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.select_download_ids(u"video.mp4+sound.gone"_s, true);
    ASSERT_TRUE(reaches(item, yst_done)) << story(item);
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    EXPECT_TRUE(server.requests.last().path == "/sound.m4a");
    EXPECT_EQ(fetched_whole("/video.mp4"), 1);
}

TEST_F(OneLook, AFileWithoutALengthThatBreaksOffGoesOnFromThere)
{
    run_ffmpeg(media(), u"-stream_loop 4 -i clip.mp4 -c copy film.mp4 -c copy film.mkv"_s);
    bool has_ranges = true;
    const auto break_off = [&](const HttpRequest &request) {
        constexpr qsizetype most = 2'500'000;
        const QByteArray whole = content(media() + QString::fromUtf8(request.path));
        const QByteArray range = has_ranges ? request.headers.value("range") : QByteArray(); // "bytes=100-"
        // Of "bytes=100-" mid(6) leaves "100-", and the text before the dash gives 100. Without a
        // range toLongLong gives 0 and the whole file is meant. A start at the very end leaves
        // rest empty, which leads to the 416 below.
        const QByteArray rest = whole.sliced(range.mid(6).split('-').first().toLongLong());
        const QByteArray part = request.method == "HEAD" ? QByteArray() : rest.first(qMin(most, rest.size()));
        if (range.isEmpty())
            return http_answer("200 OK", "Content-Type: video/mp4\r\n", part);
        if (rest.isEmpty())
            return refusal("416 Range Not Satisfiable");
        // The header promises everything up to the last byte, though at most 2,500,000 bytes are
        // sent. Of 6,000,000 bytes asked for from 2,500,000 on, it says 2500000-5999999/6000000,
        // and the answer breaks off at 5,000,000. For film.mkv a star replaces the total.
        const QByteArray place = QByteArray::number(whole.size() - rest.size()) + '-' +
                                 QByteArray::number(whole.size() - 1) + '/' +
                                 (request.path == "/film.mkv" ? "*" : QByteArray::number(whole.size()));
        return http_answer("206 Partial Content", "Content-Range: bytes " + place + "\r\n", part);
    };
    for (const QString &file : {u"film.mp4"_s, u"film.mkv"_s}) {
        server.special['/' + file.toLatin1()] = break_off;
        serve(file, {{u"formats"_s, formats({file})}});
        // Without ranges each try ends after the first 2,500,000 bytes, so both films have to be
        // longer than that. break_off holds this variable by reference and follows the change
        // below.
        has_ranges = false;
        Tvideo_downloader &item = analysed(file);
        item.start_download();
        ASSERT_TRUE(fails(item)) << qPrintable(file);
        EXPECT_EQ(item.download_stop_reason(), ydsr_incomplete) << story(item);
        has_ranges = true;
        item.reset_error_state(true);
        ASSERT_TRUE(reaches(item, yst_done));
        EXPECT_TRUE(is_same(item.final_path(), file));
        QFile::remove(item.final_path());
    }
}

TEST_F(OneLook, TheFileIsNamedAfterItsContentAndOnlyThatNameIsAskedFor)
{
    server.special["/clip.mp4"] = server.file_at("/clip.webm");
    // The name from the page is taken already. The content leads to .mkv instead, so no problem
    // may be reported about this file.
    ASSERT_TRUE(TFile::WriteBytes(target(u"Clip.mp4"_s), QByteArray(5000, 'x')));
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.start_download();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_FALSE(problem.has_value());
    EXPECT_EQ(QFileInfo(item.final_path()).suffix(), u"mkv"_s);
    EXPECT_TRUE(is_same(item.final_path(), u"clip.webm"_s));
}

TEST_F(OneLook, AFileMayHaveTagsOfAnyLength)
{
    const QByteArray lyrics(100'000, 'x');
    const QByteArray title(2'000'000, 'x');
    // The tags go through a file because one argument of a Linux command cannot hold two million
    // characters.
    ASSERT_TRUE(TFile::WriteBytes(media() + "/tags.txt"_L1,
                                  ";FFMETADATA1\ndescription=" + lyrics + "\ntitle=" + title + '\n'));
    run_ffmpeg(media(), u"-i clip.mp4 -i tags.txt -map_metadata 1 -c copy tagged.mp4"_s);
    server.special["/clip.mp4"] = server.file_at("/tagged.mp4");
    Tvideo_downloader &item = analysed(u"Clip"_s);
    item.start_download();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(is_same(item.final_path(), u"tagged.mp4"_s));
    item.set_target_container(tgc_mp3);
    item.start_download(); // of the film that is there
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(container_of(item.final_path()), u"mp3"_s);
}

TEST_F(OneLook, LessThanWasChosenIsNotComplete)
{
    // With the index moved to the front, the first two thirds still open as a film that states its
    // full length. Otherwise the cut would remove the index and the file could not be read at all.
    run_ffmpeg(media(), u"-stream_loop 4 -i clip.mp4 -c copy -movflags +faststart long.mp4"_s);
    const auto cut = [](const HttpRequest &) {
        const QByteArray whole = content(media() + "/long.mp4"_L1);
        return http_ok(whole.first(whole.size() * 2 / 3));
    };
    const auto silent = server.file_at("/video.mp4");
    for (const MediaServer::Answer &answer : {MediaServer::Answer(cut), silent}) {
        server.special["/clip.mp4"] = answer;
        Tvideo_downloader &item = analysed(u"Clip"_s);
        item.start_download();
        ASSERT_TRUE(fails(item));
        EXPECT_EQ(item.download_stop_reason(), ydsr_incomplete) << story(item);
        // The next round analyses the same page and needs the remains of this item out of its way.
        item.delete_item(true, false);
        QCoreApplication::processEvents();
    }
}

} // namespace
