/*
 * Lets the server refuse, fall silent, hang up or never end, and checks which reason the item
 * gives, how often it asked, and that it recovers. An answer in server.special replaces that of
 * its path, and server.requests, which already holds the request being answered, is what the tests
 * count and branch on. After the trouble is removed, reset_error_state(true) alone sets a failed
 * item going again.
 */
#include "tests/end_to_end/engine/engine_test.h"

using namespace Qt::StringLiterals;

namespace {

struct Failure {
    QByteArray path;
    MediaServer::Answer answer;
    eydl_download_stop_reason reason;
    int asked; // how often the page was asked for, with the retries that make sense
};

// The length of zero tells the client that the answer is complete; without it, it would wait for
// the connection to close.
MediaServer::Answer status(const QByteArray &line)
{
    return [line](const HttpRequest &) { return http_answer(line, "Content-Length: 0\r\n", {}); };
}

TEST_F(EngineTest, EveryFailureOfAPageHasItsReason)
{
    // Both send nothing; the flag decides whether the connection is closed, so silence ends only
    // by a timeout of the reader.
    const auto silence = [](const HttpRequest &) { return HttpAnswer{{}, false}; };
    const auto hang_up = [](const HttpRequest &) { return HttpAnswer{{}, true}; };
    // A clear no, such as 404 or 403, is final after one request, while a server error or a broken
    // connection gets one retry, which makes two.
    const Failure failures[] = {
        {"/404", status("404 Not Found"), ydsr_removed_content, 1},
        {"/403", status("403 Forbidden"), ydsr_auth_error, 1},
        {"/500", status("500 Internal Server Error"), ydsr_server_error, 2},
        {"/silence", silence, ydsr_net_error, 2},
        {"/hang_up", hang_up, ydsr_net_error, 2},
    };
    repo.surroundings().info_queue.set_running_max(0);
    QList<Tvideo_downloader *> items;
    for (const Failure &failure : failures) {
        server.special[failure.path] = failure.answer;
        items += &add(QString::fromLatin1(failure.path.mid(1)));
        items.last()->start_get_infos();
    }
    Tvideo_downloader &nobody = *repo.create_downloader({.url = u"http://127.0.0.1:1/clip.mp4"_s}).item;
    nobody.start_get_infos();
    // Its addresses are always stale, as all seem to be where the clock is wrong.
    const QByteArray stale_clip = "/clip.mp4?expire=1000000000";
    server.special["/stale"] = [&](const HttpRequest &) {
        return http_ok("<title>Stale</title><video src='" + stale_clip + "'></video>");
    };
    server.special[stale_clip] = status("403 Forbidden");
    Tvideo_downloader &stale = add(u"stale"_s);
    stale.set_autostart(true);

    for (std::size_t index = 0; index < std::size(failures); ++index) {
        SCOPED_TRACE(failures[index].path.toStdString());
        ASSERT_TRUE(reaches(*items[index], yst_info_failed));
        EXPECT_EQ(items[index]->download_stop_reason(), failures[index].reason)
            << items[index]->error().toStdString();
        EXPECT_EQ(std::ranges::count(server.requests, failures[index].path, &HttpRequest::path),
                  failures[index].asked);
    }
    ASSERT_TRUE(reaches(nobody, yst_info_failed));
    EXPECT_EQ(nobody.download_stop_reason(), ydsr_net_error);
    // The page keeps giving the same refused address, so reading it again must stop at some point.
    // The exact count below changes with the number of such rounds.
    ASSERT_TRUE(reaches(stale, yst_download_failed));
    // Each look at the page also asks whether its medium has an end.
    EXPECT_EQ(std::ranges::count(server.requests, stale_clip, &HttpRequest::path), 10);

    server.special[stale_clip] = server.file_at("/clip.mp4");
    EXPECT_TRUE(stale.reset_error_state(true));
    EXPECT_TRUE(reaches(stale, yst_done));
}

TEST_F(EngineTest, ASiteThatAllowsOneConnectionIsNotPressed)
{
    bool is_in_use = false;
    const auto serve_film = [&](const HttpRequest &request) {
        // The method and headers are passed on, so range requests work, while the query of the
        // second address is dropped to find the file.
        HttpAnswer whole = server.file({request.method, "/clip.mp4", request.headers});
        if (!is_in_use)
            return whole;
        // Half of what the headers promise, on a connection left open, keeps the first download
        // busy until the test lets go.
        whole.bytes.truncate(whole.bytes.size() / 2);
        return HttpAnswer{whole.bytes, false};
    };
    server.special["/clip.mp4"] = serve_film;
    server.special["/clip.mp4?2"] = [&](const HttpRequest &request) {
        return is_in_use ? refusal("503 Service Unavailable") : serve_film(request);
    };
    repo.surroundings().download_queue.set_running_max(2);
    Tvideo_downloader &first = add(u"clip.mp4"_s);
    Tvideo_downloader &second = add(u"clip.mp4?2"_s);
    for (Tvideo_downloader *item : {&first, &second})
        item->start_get_infos();
    ASSERT_TRUE(reaches(first, yst_info_avail) && reaches(second, yst_info_avail));

    is_in_use = true;
    server.requests.clear();
    const auto refused = [&] {
        return std::ranges::count(server.requests, "/clip.mp4?2", &HttpRequest::path);
    };
    first.set_autostart(true);
    // The first has to hold the connection before the second begins, or the second would not be
    // refused.
    ASSERT_TRUE(eventually([&] { return !server.requests.isEmpty(); }));
    second.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return refused() > 1; })) << "the first refusal might have passed";
    // For ten seconds the second must neither ask a third time nor come to rest: it waits for the
    // first.
    EXPECT_FALSE(
        wait_for([&] { return refused() > 2 || in_stable_state(second.state()); }, std::chrono::seconds(10)));

    is_in_use = false;
    for (QTcpSocket *connection : server.findChildren<QTcpSocket *>())
        connection->abort();
    EXPECT_TRUE(reaches(first, yst_done));
    EXPECT_TRUE(reaches(second, yst_done));
    EXPECT_TRUE(content(second.final_path()) == content(media() + "/clip.mp4"_L1));
}

TEST_F(EngineTest, AnEndlessPageTakesNoMoreMemoryThanItMay)
{
    server.special["/endless"] = [this](const HttpRequest &) {
        auto *socket = server.findChildren<QTcpSocket *>().last();
        auto *timer = new QTimer(socket);
        timer->callOnTimeout([socket] { // the reader never waits for more
            // Writing 4 MiB only into an empty buffer keeps the server itself small; some fifty
            // such blocks reach the limit of 200 MiB set below.
            if (socket->bytesToWrite() == 0)
                socket->write(QByteArray(4 << 20, ' '));
        });
        timer->start(10);
        return HttpAnswer{"HTTP/1.1 200 OK\r\nContent-Type: text/html\r\n\r\n<html>", false};
    };
    repo.surroundings().analysis_memory = 200 << 20;
    Tvideo_downloader &item = add(u"endless"_s);
    item.start_get_infos();
    ASSERT_TRUE(reaches(item, yst_info_failed));
    EXPECT_EQ(item.download_stop_reason(), ydsr_too_large) << story(item);
    EXPECT_EQ(server.requests.size(), 1);
}

TEST_F(EngineTest, ADownloadThatIsCutOffKeepsWhatItHas)
{
    server.special["/clip.mp4"] = [this](const HttpRequest &request) {
        HttpAnswer whole = server.file(request);
        // The first request gets the whole file, later ones half of it, and each attempt to go on
        // from there gets nothing.
        if (request.headers.contains("range"))
            whole.bytes.clear();
        else if (server.requests.size() > 1)
            whole.bytes.truncate(whole.bytes.size() / 2);
        return whole;
    };
    Tvideo_downloader &item = add(u"clip.mp4"_s);
    item.set_autostart(true);
    // An outage is waited out for some minutes.
    ASSERT_TRUE(wait_for([&] { return item.state() == yst_download_failed; }, std::chrono::minutes(5)))
        << story(item);
    EXPECT_EQ(item.download_stop_reason(), ydsr_net_error) << item.error().toStdString();
    const QString part = folder.filePath(u"work/"_s + item.download_id() + ".mp4.part"_L1);
    EXPECT_TRUE(content(media() + "/clip.mp4"_L1).startsWith(content(part)));
    // An empty file would pass the check before, so there has to be something in it.
    EXPECT_GT(QFileInfo(part).size(), 0);

    server.special.clear();
    EXPECT_TRUE(item.reset_error_state(true));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(content(item.final_path()) == content(media() + "/clip.mp4"_L1));
}

} // namespace
