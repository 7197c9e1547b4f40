/*
 * Takes addresses through the whole engine, from analysis to the finished file, against the server
 * of the fixture. A test adds an item, sets its options, starts it and waits for a state, then
 * looks at the file with ffprobe or byte by byte. The requests that the server has noted show what
 * was asked for and, just as important, what was not. Where a plain file will not do, a handler in
 * server.special answers for a path, and it has to be there before the item starts.
 */
#include "core/files/file_content.h"
#include "tests/end_to_end/engine/engine_test.h"

#include <QJsonArray>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

// "video:h264 audio:aac subtitle:mov_text:eng"
QString streams(const QString &path)
{
    QStringList list;
    for (const QJsonValue &stream : probe(path)["streams"_L1].toArray()) {
        const QString language = stream["tags"_L1]["language"_L1].toString();
        const QString kind = stream["codec_type"_L1].toString();
        // Only subtitles show their language, so that the expected text does not depend on what
        // tags picture and sound carry.
        list += kind + u':' + stream["codec_name"_L1].toString() +
                (kind == "subtitle"_L1 ? u':' + language : QString());
    }
    return list.join(u' ');
}

double duration(const QString &path)
{
    // ffprobe gives the duration as text; if it is missing, the result is 0 and the comparison
    // fails.
    return probe(path)["format"_L1]["duration"_L1].toString().toDouble();
}

TEST_F(EngineTest, AnAddressBecomesAFile)
{
    Tvideo_downloader &item = add(u"clip.mp4"_s);
    // Both setters have to accept their value, and both come before the start so that the requests
    // can carry them.
    EXPECT_TRUE(item.set_referer(u"http://before.example/"_s) && item.set_user_agent(u"Tester"_s));
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(server.requests.first().headers.value("referer"), "http://before.example/");
    EXPECT_EQ(server.requests.last().headers.value("user-agent"), "Tester");
    EXPECT_EQ(item.final_path(), folder.filePath(u"target/clip.mp4"_s));
    // Equal bytes show that nothing was converted. Comparing inside EXPECT_TRUE keeps a failure
    // from printing both files.
    EXPECT_TRUE(content(item.final_path()) == content(media() + "/clip.mp4"_L1));
}

TEST_F(EngineTest, AYtDlpThatIsSpoiltWhileADownloadWaitsGivesWayToTheNext)
{
    const QString engine = folder.filePath(u"yt-dlp"_s);
    const QByteArray installed = engines().download_engine().fq_path().toUtf8();
    // A wrapper that passes everything on to the installed yt-dlp, so it works until the test
    // overwrites it.
    ASSERT_TRUE(TFile::WriteBytes(engine, "#!/bin/sh\nexec " + installed + " \"$@\"\n", 0700));
    // Puts PATH back even when an ASSERT leaves early. Declared before its_engines and its_repo,
    // it runs after both are gone.
    const auto restore = qScopeGuard([path = qgetenv("PATH")] { qputenv("PATH", path); });
    qputenv("PATH", folder.path().toUtf8() + ':' + qgetenv("PATH"));
    // Engines of its own, since the shared ones serve the other tests too and must not learn of
    // the wrapper.
    Engines its_engines;
    its_engines.find_engines(false);
    ASSERT_TRUE(eventually([&] { return !its_engines.is_searching(); }));
    ASSERT_EQ(its_engines.download_engine().fq_path(), engine);

    const TextCipher plain = [](const QString &text) { return text; };
    TDownloadRepo its_repo(its_engines, plain, plain);
    its_repo.surroundings().storage = repo.surroundings().storage;
    // Holds the item in the queue, which gives a sure moment to spoil the engine after it was
    // found and before the item gets its turn.
    its_repo.surroundings().info_queue.set_blocked(true);
    Tvideo_downloader &item = *its_repo.create_downloader({.url = address(u"clip.mp4"_s)}).item;
    item.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return item.state() == yst_info_queue; }));
    // From here on each call of the wrapper fails at once, so only a change to the next yt-dlp on
    // the PATH can finish the download.
    ASSERT_TRUE(TFile::WriteBytes(engine, "#!/bin/sh\nexit 1\n", 0700));
    its_repo.surroundings().info_queue.set_blocked(false);
    EXPECT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(its_engines.download_engine().fq_path().toUtf8(), installed);
}

// A request may act, count or run out.
TEST_F(EngineTest, WhatABrowserHasJustReceivedIsAskedForOnlyByWhoeverWantsNews)
{
    Tvideo_downloader &item = add(u"film?buy=1&in=K\u00F6ln"_s);
    // Each entry is an address, a content type and the bytes. The playlist is there as well,
    // because the page leads to it and the analysis must not ask for either.
    item.set_received(
        {{item.url(), u"text/html; charset=utf-8"_s, "<title>Tide</title><video src=clip.m3u8></video>"},
         {address(u"clip.m3u8"_s), u"application/vnd.apple.mpegurl"_s, content(media() + "/clip.m3u8"_L1)}});
    item.start_get_infos();
    ASSERT_TRUE(reaches(item, yst_info_avail));
    EXPECT_EQ(item.title(), u"Tide"_s);
    EXPECT_EQ(server.requests.size(), 0);

    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    // The server sees the address percent-encoded, with the ö as the UTF-8 bytes C3 B6, so the
    // comparison uses that form.
    const auto has_asked = [&] {
        return std::ranges::count(server.requests, "/film?buy=1&in=K%C3%B6ln", &HttpRequest::path) > 0;
    };
    EXPECT_FALSE(has_asked());

    // With true the analysis asks the server again, although the received page is still there.
    item.start_get_infos(true);
    EXPECT_TRUE(eventually(has_asked));
}

TEST_F(EngineTest, AFileThatRadarHasFoundNeedsItsPageNoMore)
{
    Tvideo_downloader &item =
        *repo.create_downloader({.url = address(u"film?"_s), .origin = request_origin_radar}).item;
    item.set_received(
        {{item.url(), u"text/html; charset=utf-8"_s, "<title>Tide</title><video src=clip.mp4></video>"}});
    item.start_get_infos();
    ASSERT_TRUE(reaches(item, yst_info_avail));
    item.set_received({}); // as after the next start
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(content(item.final_path()) == content(media() + "/clip.mp4"_L1));
    // The item's own address is the only one here that begins with /film, so this proves that the
    // page was never fetched, neither for the analysis nor for the download.
    EXPECT_TRUE(std::ranges::none_of(
        server.requests, [](const HttpRequest &request) { return request.path.startsWith("/film"); }));
}

TEST_F(EngineTest, APlaylistWithoutAnAddressComesFromItsRecord)
{
    // A master playlist with a single variant, whose full address leads to the clip on the server.
    const QString playlist =
        u"#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1000,RESOLUTION=320x240\n"_s + address(u"clip.m3u8"_s);
    // The query marks the item's own address: the variant is the same clip.m3u8 without it, so the
    // requests can be told apart below.
    Tvideo_downloader &item = *repo.create_downloader({.url = address(u"clip.m3u8?film"_s),
                                                       .origin = request_origin_radar,
                                                       .title = u"Tide"_s,
                                                       .playlist = playlist})
                                   .item;
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(item.final_path(), folder.filePath(u"target/Tide.mp4"_s));
    EXPECT_EQ(streams(item.final_path()), u"video:h264 audio:aac"_s);
    EXPECT_TRUE(std::ranges::none_of(
        server.requests, [](const HttpRequest &request) { return request.path.endsWith("?film"); }));
}

TEST_F(EngineTest, EveryKindOfPageEndsAsItShould)
{
    // One page with its settings, followed by the file name and the streams that have to come out.
    // The streams are written as streams() gives them.
    struct Kind {
        QString file;
        etarget_container container;
        QString subtitles;
        QString name;
        QString streams;
    };
    // The subtitles are asked for as "fr en" but expected as eng, fra; the mjpeg stream is the
    // cover of the page. In the hostile title the percent sign and the tilde become their
    // full-width forms, and the colon is dropped.
    const Kind kinds[] = {
        {u"clip.mpd"_s, tgc_remux, {}, u"clip.mp4"_s, u"video:h264 audio:aac"_s},
        {u"clip.m3u8"_s, tgc_mkv, {}, u"clip.mkv"_s, u"video:h264 audio:aac"_s},
        {u"clip.mp4"_s, tgc_mp3, {}, u"clip.mp3"_s, u"audio:mp3"_s},
        {u"subtitles.html"_s, tgc_mp4, u"fr en"_s, u"Two languages.mp4"_s,
         u"video:h264 audio:aac subtitle:mov_text:eng subtitle:mov_text:fra video:mjpeg"_s},
        {u"hostile.html"_s,
         tgc_mov,
         {},
         u"Trial and Error 50\uFF05 b\uFF1Eoff\uFF1C\uFF0Fb \uFF5Eroot.mov"_s,
         u"video:h264 audio:aac"_s},
    };
    // A maximum of 0 does not bring the queues to a halt: the items below still have to reach
    // yst_done.
    repo.surroundings().download_queue.set_running_max(0);
    repo.surroundings().convert_queue.set_running_max(0);
    QList<Tvideo_downloader *> items;
    // All items are started before the first wait, so they run side by side in one repository.
    for (const Kind &kind : kinds) {
        items += &add(kind.file);
        items.last()->set_target_container(kind.container);
        items.last()->set_subtitle_languages(kind.subtitles);
        items.last()->set_audio_normalize(kind.container == tgc_mp3);
        items.last()->set_autostart(true);
    }
    // Waiting in the order of the table is enough, as an item that finished earlier simply passes
    // at once.
    for (std::size_t index = 0; index < std::size(kinds); ++index) {
        SCOPED_TRACE(kinds[index].file.toStdString());
        ASSERT_TRUE(reaches(*items[index], yst_done));
        const QString path = items[index]->final_path();
        EXPECT_EQ(path, folder.filePath(u"target/"_s + kinds[index].name));
        EXPECT_EQ(streams(path), kinds[index].streams);
        // The clip lasts 3 seconds; the margin leaves room for what encoders and containers add or
        // round.
        EXPECT_NEAR(duration(path), 3, 0.2);
    }
}

TEST_F(EngineTest, APageNamesItsEncodingWithOrWithoutQuotes)
{
    // The same é in two encodings: C3 A9 in UTF-8 and E9 in ISO 8859-1. Reading either with the
    // wrong one would spoil the title.
    const std::pair<QByteArray, QByteArray> pages[] = {
        {"<meta charset=utf-8>", "Caf\xC3\xA9"},
        {"<meta charset=iso-8859-1 />", "Caf\xE9"},
        {"<meta http-equiv=Content-Type content='text/html; charset=iso-8859-1'>", "Caf\xE9"},
    };
    int count = 0;
    for (const auto &[encoding, title] : pages) {
        SCOPED_TRACE(encoding.toStdString());
        // Each page gets a path of its own, page1 to page3, so that no item is taken for an
        // earlier one.
        const QString name = u"page%1"_s.arg(++count);
        const QByteArray text = encoding + "<title>" + title + "</title><video src='clip.mp4'></video>";
        server.special['/' + name.toUtf8()] = [text](const HttpRequest &) { return http_ok(text); };
        Tvideo_downloader &item = add(name);
        item.start_get_infos();
        EXPECT_TRUE(reaches(item, yst_info_avail));
        EXPECT_EQ(item.metainfo().title, u"Café"_s);
    }
}

TEST_F(EngineTest, WhatTheFileIsDecidesHowItIsConverted)
{
    // The picture has odd sides, 65 by 63, is VP8 and has no sound; each of these matters to a
    // conversion.
    const QString film =
        u"-nostdin -v error -f lavfi -i testsrc2=size=65x63 -t 1 -c:v libvpx -pix_fmt yuv420p"_s;
    // The path is added after the split, so a space in it could not break it into two arguments.
    ASSERT_EQ(QProcess::execute(u"ffmpeg"_s, film.split(u' ') << u"-y"_s << media() + "/odd.webm"_L1), 0);
    server.special["/film.mp4"] = [](const HttpRequest &) { // a page claims much
        return http_ok(content(media() + "/odd.webm"_L1));
    };
    // The E9 bytes are not valid UTF-8, so the subtitle has to be recoded before it can go into
    // the film.
    server.special["/old.vtt"] = [](const HttpRequest &) {
        return http_ok("WEBVTT\n\n00:00.000 --> 00:00.900\nL'\xE9t\xE9\n");
    };
    server.special["/film.html"] = [](const HttpRequest &) {
        return http_ok("<title>Odd</title><video src='film.mp4'><track kind='subtitles' srclang='fr' "
                       "src='old.vtt'></video>");
    };
    Tvideo_downloader &item = add(u"film.html"_s);
    item.set_target_container(tgc_mp4);
    item.set_subtitle_languages(u"fr"_s);
    item.set_autostart(true);
    ASSERT_TRUE(reaches(item, yst_done));
    // The address says mp4, but the bytes are WebM with VP8. The hevc stream shows that the
    // picture was encoded anew.
    EXPECT_EQ(streams(item.final_path()), u"video:hevc subtitle:mov_text:fra"_s);
    // The literal is UTF-8, so finding it proves that each E9 has become C3 A9.
    EXPECT_TRUE(content(item.final_path()).contains("L'été"));

    Tvideo_downloader &silent = add(u"film.mp4"_s);
    silent.set_target_container(tgc_mp3);
    silent.set_autostart(true);
    // Waits for an error state rather than with reaches(), which needs one state named in advance.
    ASSERT_TRUE(eventually([&] { return in_error_state(silent.state()); }));
    EXPECT_EQ(silent.error(), u"This video has no sound."_s);
    EXPECT_EQ(silent.download_stop_reason(), ydsr_no_av_content);
    silent.set_target_container(tgc_mkv);
    silent.set_autostart(true);
    EXPECT_TRUE(reaches(silent, yst_done)) << "what has come is enough for another format";
}

TEST_F(EngineTest, TitlesOfAPlaylistAreChosenSingly)
{
    Tvideo_downloader &playlist = add(u"playlist.html"_s);
    playlist.set_prefer_playlist(true);
    playlist.set_autostart(true);
    // Despite the autostart the list stops here, with its two titles known and none of them
    // loaded.
    ASSERT_TRUE(reaches(playlist, yst_info_avail));
    ASSERT_EQ(playlist.list_children().size(), 2);
    Tvideo_downloader &first = *playlist.list_children().first();
    Tvideo_downloader &second = *playlist.list_children().last();

    EXPECT_FALSE(playlist.autostart()) << "the user chooses first";
    // Only now does autostart have something to do; the first title stays unwanted and must keep
    // its state.
    second.set_user_wanted(true);
    playlist.set_autostart(true);
    // Checked without waiting: the list is downloading as soon as set_autostart() returns.
    EXPECT_EQ(playlist.state(), yst_downloading);
    ASSERT_TRUE(reaches(playlist, yst_done));
    EXPECT_EQ(first.state(), yst_info_avail);
    EXPECT_EQ(second.state(), yst_done);
    // The title of the list names the folder, and the place of the clip in the list gives the (2).
    EXPECT_EQ(second.final_path(), folder.filePath(u"target/Two clips/Two clips (2).mp4"_s));
    EXPECT_TRUE(content(second.final_path()) == content(media() + "/other.mp4"_L1));
    // Loading a title must not fetch the page of the list a second time.
    EXPECT_EQ(std::ranges::count(server.requests, "/playlist.html", &HttpRequest::path), 1);

    // A list that is done can be started again once another of its titles is wanted.
    first.set_user_wanted(true);
    EXPECT_TRUE(playlist.start_download());
    EXPECT_TRUE(reaches(playlist, yst_done));
    EXPECT_EQ(first.state(), yst_done);
}

// Each address was only another way to the same page.
TEST_F(EngineTest, TheSameMediumIsFoundOut)
{
    // The short address leads to clip.mp4, which the first item already holds, so the two turn out
    // to be the same only after the redirect.
    server.special["/short"] = [this](const HttpRequest &) {
        return http_answer("302 Found",
                           "Content-Length: 0\r\nLocation: " + address(u"clip.mp4"_s).toUtf8() + "\r\n", {});
    };
    Tvideo_downloader &item = add(u"clip.mp4"_s);
    item.start_get_infos();
    ASSERT_TRUE(reaches(item, yst_info_avail));
    Tvideo_downloader *known = nullptr;
    QObject::connect(&repo, &TDownloadRepo::duplicate_found, [&](Tvideo_downloader *same) { known = same; });
    add(u"short"_s).set_autostart(true);
    ASSERT_TRUE(eventually([&] { return known; }));
    EXPECT_EQ(known, &item);
    // The newcomer has left the list, which is why the reference returned by add() is not kept
    // above.
    EXPECT_EQ(repo.getlist(), QList{&item});
}

TEST_F(EngineTest, PagesWhoseAddressesEndAlikeShowFilmsOfTheirOwn)
{
    QStringList pages{u"film.php?v=1"_s, u"film.php?v=2"_s, u"alpha/index.html"_s, u"beta/index.html"_s};
    // The first show is the last page again, so the same address stands once by itself and once as
    // a title of the feed.
    const QStringList shows{pages.last(), u"show/1/play"_s, u"show/2/play"_s};
    for (const QString &page : pages + shows)
        server.special['/' + page.toUtf8()] = [](const HttpRequest &) {
            // All pages show the same clip, yet a shared medium alone must not make them
            // duplicates.
            return http_ok("<video src='/clip.mp4'></video>");
        };
    server.special["/feed.xml"] = [&](const HttpRequest &) {
        QString items;
        for (const QString &show : shows)
            items += u"<item><title>Show</title><link>%1</link></item>"_s.arg(address(show));
        return http_ok("<rss version='2.0'><channel><title>Shows</title>" + items.toUtf8() +
                       "</channel></rss>");
    };
    // None is waited for, so the analyses of the four pages may still run when the feed is added.
    for (const QString &page : pages)
        add(page).start_get_infos();
    Tvideo_downloader &feed = add(u"feed.xml"_s);
    feed.start_get_infos();
    ASSERT_TRUE(reaches(feed, yst_info_avail)) << story(feed);
    for (Tvideo_downloader *title : feed.list_children())
        title->start_get_infos();
    ASSERT_TRUE(eventually([&] { return !repo.busy(); }));
    // Four pages, the feed and its three titles make 8; a page wrongly taken for another would
    // lower the count.
    EXPECT_EQ(repo.list_with_states({yst_info_avail}).size(), pages.size() + 1 + shows.size());
}

TEST_F(EngineTest, ARecordingEndsWhenItIsStopped)
{
    // The playlist of a stream that goes on has no end, and one more piece each time.
    server.special["/clip.m3u8"] = [this](const HttpRequest &request) {
        // The list grows with the number of times it was asked for. Without an end tag a player
        // keeps asking for more.
        const qsizetype pieces = std::ranges::count(server.requests, request.path, &HttpRequest::path);
        QByteArray list = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXT-X-MEDIA-SEQUENCE:0\n";
        // The clip has three pieces, clip0.ts to clip2.ts, so the remainder starts over with the
        // first after the third.
        for (qsizetype piece = 0; piece < pieces; ++piece)
            list += "#EXTINF:1,\nclip" + QByteArray::number(piece % 3) + ".ts\n";
        return http_ok(list);
    };
    // This first item serves only to have the engine write its document, which is then changed on
    // disk.
    ASSERT_TRUE(add(u"clip.m3u8"_s).start_get_infos());
    ASSERT_TRUE(reaches(*repo.getlist().first(), yst_info_avail));
    // Only some of yt-dlp's extractors tell that a page is live.
    QFile document(folder.filePath(u"work/%1.info"_s.arg(repo.getlist().first()->download_id())));
    ASSERT_TRUE(document.open(QIODevice::ReadWrite));
    QJsonObject page = QJsonDocument::fromJson(document.readAll()).object();
    page["is_live"_L1] = true;
    // Emptied before writing, as the remains of a longer old text would make the JSON unreadable.
    document.resize(0);
    document.write(QJsonDocument(page).toJson());
    document.close();
    // The item goes but its document stays: the next item for this address is live at once,
    // without an analysis.
    repo.getlist().first()->delete_item(false, false);

    Tvideo_downloader &item = add(u"clip.m3u8"_s);
    ASSERT_TRUE(item.is_live());
    EXPECT_TRUE(item.start_download());
    // Gives the recording more than a second, so that there is something to keep when it is
    // stopped.
    ASSERT_TRUE(eventually([&] { return item.progress().ydl_progress.elapsed > 1; }))
        << int(item.state()) << story(item);
    EXPECT_TRUE(item.stop_async());
    // For a live item a stop is a proper end: it finishes its file and counts as done.
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(streams(item.final_path()), u"video:h264 audio:aac"_s);
}

TEST_F(EngineTest, APageHasAPicture)
{
    Tvideo_downloader &item = add(u"subtitles.html"_s);
    item.start_get_infos();
    ASSERT_TRUE(reaches(item, yst_info_avail));
    EXPECT_TRUE(item.start_get_thumbnail(-1));
    // Fetching a picture is awaited through busy(), since no state is named for it here.
    ASSERT_TRUE(eventually([&] { return !item.busy(); }));
    // FF D8 are the bytes with which a JPEG begins.
    EXPECT_TRUE(content(item.thumbnail_path()).startsWith("\xFF\xD8"));
}

TEST_F(EngineTest, APageWithoutMediaSaysSo)
{
    Tvideo_downloader &item = add(u"text.html"_s);
    item.start_get_infos();
    // Although this is a failure, reaches() can wait for it, as it compares with the wanted state
    // whatever that is.
    ASSERT_TRUE(reaches(item, yst_info_failed));
    EXPECT_EQ(item.download_stop_reason(), ydsr_unsupported);
}

} // namespace
