/*
 * Records live streams from a local server that fails in chosen ways, and checks how many frames
 * survive and which fault or stop reason is reported. The fixture's playlist grows as its pieces
 * are asked for, and its answers pass through disturb, which a test can set to replace them at a
 * chosen moment. Frames are compared with those of the same pieces joined directly. The last two
 * tests talk to the relay itself over plain sockets, without ffmpeg.
 */
#include "core/files/file_content.h"
#include "engine/streams/stream_relay.h"
#include "tests/end_to_end/engine/site_test.h"

#include <QSslConfiguration>
#include <QUuid>

#include <unistd.h>

// Live streams whose servers fail, and the relay that stands between them and ffmpeg.

namespace {

// As many air files have to be among the media, and the playlist gets its end mark when all of
// them are listed.
constexpr int all_pieces = 12;

// Port 0 lets the system choose a free port, which is printed as the first line. Without the flush
// that line would stay in Python's buffer, as its output is a pipe. The arguments are the
// certificate and then the key, in the order that load_cert_chain takes them.
constexpr auto tls_server = R"(import http.server as web, ssl, sys
server = web.ThreadingHTTPServer(("127.0.0.1", 0), web.SimpleHTTPRequestHandler)
tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
tls.load_cert_chain(*sys.argv[1:])
server.socket = tls.wrap_socket(server.socket, server_side=True)
print(server.server_port, flush=True)
server.serve_forever()
)";

class Broadcast : public SiteTest {
protected:
    Broadcast()
    {
        serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, formats({u"air.m3u8"_s})}});
        // disturb is looked up at each request and not here, so a test may set it after the
        // fixture is built. A test that puts its own answer at one of these paths goes round it.
        server.special["/air.m3u8"] = unless_disturbed([this](const HttpRequest &) { return next_list(); });
        for (int piece = 0; piece < all_pieces; ++piece)
            server.special["/air" + QByteArray::number(piece) + ".ts"] =
                unless_disturbed([this](const HttpRequest &request) { return server.file(request); });
    }

    // Three pieces more each time that all are fetched, up to its end.
    HttpAnswer next_list()
    {
        // The list grows from 0 to 3 at the first request, to 6 once /air2.ts was asked for, then
        // to 9 and 12. If most_on_air is 6 it stays at 6 and gets no end mark, so a client keeps
        // asking for it. Clearing server.requests would hold the growth up.
        if (on_air == 0 || was_asked_for("/air" + QByteArray::number(on_air - 1) + ".ts"))
            on_air = qMin(on_air + 3, most_on_air);
        QByteArray list = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXT-X-MEDIA-SEQUENCE:0\n";
        for (int piece = 0; piece < on_air; ++piece)
            list += "#EXTINF:1,\n" + place_of_pieces + "air" + QByteArray::number(piece) + ".ts\n";
        return http_ok(on_air < all_pieces ? list : list + "#EXT-X-ENDLIST\n");
    }

    MediaServer::Answer unless_disturbed(const MediaServer::Answer &answer)
    {
        return [this, answer](const HttpRequest &request) {
            const std::optional<HttpAnswer> instead = disturb(request);
            return instead ? *instead : answer(request);
        };
    }

    // At each list: whether six pieces were read. ffmpeg asks for one early, and then perhaps for the list
    // before it reads it.
    bool has_read_six()
    {
        // This has side effects and belongs into the answer to a list, once per request. The first
        // call stops the growth at six pieces. After /air5.ts was asked for, the next call still
        // returns false and sets has_wanted_more, and the one after it returns true.
        most_on_air = 6;
        return was_asked_for("/air5.ts") && std::exchange(has_wanted_more, true);
    }

    void go_away(const HttpAnswer &answer)
    {
        disturb = [this, answer](const HttpRequest &request) {
            // The path is compared first, so requests for pieces do not count as lists in
            // has_read_six. Once set, has_gone stays set, and the pieces are refused as well as
            // the list.
            has_gone |= request.path == "/air.m3u8" && has_read_six();
            return has_gone ? std::optional(answer) : std::nullopt;
        };
    }

    Tvideo_downloader &record(const QString &headers = {})
    {
        Tvideo_downloader &item =
            *repo.create_downloader({.url = address(u"pages/live"_s), .headers = headers}).item;
        // This switch starts the recording, and tests that turn it off again end it in order.
        item.set_autostart(true);
        return item;
    }

    bool was_asked_for(const QByteArray &path) const
    {
        // Requests that were refused or left without an answer count too.
        return std::ranges::count(server.requests, path, &HttpRequest::path) > 0;
    }

    int frames_of(int pieces) const
    {
        QByteArray joined;
        // Transport streams can be joined byte by byte. Counting the result with count_frames, as
        // is done for the recording, makes the two numbers comparable.
        for (int piece = 0; piece < pieces; ++piece)
            joined += content(media() + u"/air%1.ts"_s.arg(piece));
        EXPECT_TRUE(TFile::WriteBytes(folder.filePath(u"joined.ts"_s), joined));
        return count_frames(folder.filePath(u"joined.ts"_s));
    }

    std::function<std::optional<HttpAnswer>(const HttpRequest &)> disturb = [](const HttpRequest &) {
        return std::nullopt;
    };
    // Stands before the name of each piece in the list. Empty, it leaves the pieces on the host of
    // the list, and a test can move them to another one.
    QByteArray place_of_pieces;
    int on_air = 0;
    int most_on_air = all_pieces;
    bool has_wanted_more = false;
    bool has_gone = false;
};

struct Outage {
    // Becomes part of the test's name, so GoogleTest wants it unique and made of letters, digits
    // and underscores.
    const char *name;
    QByteArray begins_at;
    HttpAnswer answer;
    QString headers = {}; // with a cookie, yt-dlp is asked first
};

class ShortOutage : public Broadcast, public testing::WithParamInterface<Outage> {};

TEST_P(ShortOutage, CostsNoFrame)
{
    QElapsedTimer outage;
    disturb = [&](const HttpRequest &request) -> std::optional<HttpAnswer> {
        // The outage begins with the first request for this path while six pieces are on air. For
        // three seconds it then hits the list and all the pieces, whichever of them began it.
        if (!outage.isValid() && on_air == 6 && request.path == GetParam().begins_at)
            outage.start();
        return outage.isValid() && !outage.hasExpired(3000) ? std::optional(GetParam().answer) : std::nullopt;
    };
    Tvideo_downloader &item = record(GetParam().headers);
    ASSERT_TRUE(reaches(item, yst_done));
    // Without this check the test would also pass if the outage had never begun.
    EXPECT_TRUE(outage.isValid());
    EXPECT_EQ(count_frames(item.final_path()), frames_of(all_pieces));
    EXPECT_EQ(item.fault(), MediaFault::none);
}

// Some of these failures come with status 200, so the status alone does not show them: the empty
// list, the page in its place, and the piece that promises 9000 bytes and sends 4000.
INSTANTIATE_TEST_SUITE_P(
    Of, ShortOutage,
    testing::Values(Outage{"the_list", "/air.m3u8", refusal("503 Service Unavailable")},
                    Outage{"the_network_with_a_cookie", "/air.m3u8", {}, u"Cookie: id=1\r\n"_s},
                    Outage{"a_silent_server", "/air.m3u8", {.bytes = {}, .close = false}},
                    Outage{"an_empty_list", "/air.m3u8", http_ok({})},
                    Outage{"a_page_for_the_list", "/air.m3u8", http_ok("<p>Sorry" + QByteArray(2000, '!'))},
                    Outage{"half_a_piece", "/air4.ts",
                           http_answer("200 OK", "Content-Length: 9000\r\n", QByteArray(4000, 'G'))}),
    [](const auto &tested) { return tested.param.name; });

TEST_F(Broadcast, OneThatStaysAwayIsSavedAndSaysSo)
{
    go_away(refusal("404 Not Found"));
    Tvideo_downloader &item = record();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(item.fault(), MediaFault::broke_off);
    EXPECT_NEAR(count_frames(item.final_path()), frames_of(6), 5); // ffmpeg holds some when it is told to end
}

TEST_F(Broadcast, AListThatIsReachedThroughARedirectIsMissedToo)
{
    serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, formats({u"master.m3u8"_s})}});
    server.special["/master.m3u8"] = [](const HttpRequest &) {
        return http_ok("#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1000\nmoved.m3u8\n");
    };
    server.special["/moved.m3u8"] = [this](const HttpRequest &) {
        // Only the redirecting address fails, while /air.m3u8 would go on answering. The end is
        // noticed only if each new list is asked for at /moved.m3u8 again and not at the address
        // it led to.
        return has_read_six() ? refusal("404 Not Found")
                              : http_answer("302 Found", "Location: /air.m3u8\r\nContent-Length: 0\r\n", {});
    };
    Tvideo_downloader &item = record();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(item.fault(), MediaFault::broke_off);
    EXPECT_NEAR(count_frames(item.final_path()), frames_of(6), 5);
}

TEST_F(Broadcast, OneWithoutAnEndFlowsThroughEvenFromABareHost)
{
    QByteArray stream;
    for (int piece = 0; piece < all_pieces; ++piece)
        stream += content(media() + u"/air%1.ts"_s.arg(piece));
    server.special["/"] = [&](const HttpRequest &) {
        // There is neither a length nor a close, so the client cannot tell that the stream is
        // over, and the recording has to be ended by the switch.
        return HttpAnswer{.bytes = "HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n" + stream, .close = false};
    };
    QJsonObject format = formats({u"clip.mp4"_s}).first().toObject();
    // Takes the closing slash away, so that the address ends with the port. The request still has
    // to arrive as one for "/".
    format["url"_L1] = address({}).chopped(1);
    serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, QJsonArray{format}}});
    Tvideo_downloader &item = record();
    const auto recorded = [&] { return QFileInfo(item.progress().workfile_path).size(); };
    ASSERT_TRUE(eventually([&] { return recorded() > stream.size() / 2; })) << story(item);
    item.set_autostart(false);
    ASSERT_TRUE(reaches(item, yst_done));
    // Half of the bytes were in the work file before the switch. Asking for four pieces of twelve
    // leaves room for what was not yet written.
    EXPECT_GE(count_frames(item.final_path()), frames_of(all_pieces / 3));
}

TEST_F(Broadcast, TheSwitchEndsItInOrderDuringAnOutage)
{
    go_away({.bytes = {}, .close = false});
    Tvideo_downloader &item = record();
    ASSERT_TRUE(eventually([&] { return has_gone; })) << story(item);
    item.set_autostart(false);
    ASSERT_TRUE(reaches(item, yst_done));
    // The same outage gives broke_off when the stream ends by itself. Here the switch ended it,
    // and that is no fault.
    EXPECT_EQ(item.fault(), MediaFault::none);
    EXPECT_NEAR(count_frames(item.final_path()), frames_of(6), 5);
    EXPECT_EQ(story(item).find("cut off"), std::string::npos) << "it had to be killed";
}

TEST_F(Broadcast, AServerThatIsNotThereIsANetworkError)
{
    disturb = [](const HttpRequest &) { return HttpAnswer(); };
    Tvideo_downloader &item = record();
    ASSERT_TRUE(reaches(item, yst_download_failed));
    EXPECT_EQ(item.download_stop_reason(), ydsr_net_error);
    EXPECT_EQ(server.requests.last().path, "/air.m3u8");
}

TEST_F(Broadcast, SecretsReachItsOwnHostAloneAndNoCommandLine)
{
    // A random value of plain hex digits fits into an address and a header unchanged, and it
    // cannot be in a command line by chance.
    const QByteArray secret = QUuid::createUuid().toByteArray(QUuid::Id128);
    QJsonObject format = formats({u"air.m3u8"_s}).first().toObject();
    format["url"_L1] = address(u"moved?x="_s + QLatin1StringView(secret));
    serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, QJsonArray{format}}});
    server.special["/moved?x=" + secret] = [](const HttpRequest &) {
        return http_answer("302 Found", "Location: /air.m3u8\r\nContent-Length: 0\r\n", {});
    };
    // The same server under another host name. The pieces count as foreign, so they may get the
    // referer but neither the cookie nor the authorization.
    place_of_pieces = "//localhost:" + QByteArray::number(server.serverPort()) + '/';
    QByteArray command_lines;
    disturb = [&](const HttpRequest &request) {
        command_lines += all_command_lines();
        const bool is_own_host = request.path == "/air.m3u8";
        EXPECT_EQ(request.headers.value("cookie"), is_own_host ? "id=" + secret : QByteArray());
        EXPECT_EQ(request.headers.value("authorization"), is_own_host ? "Bearer " + secret : QByteArray());
        EXPECT_EQ(request.headers.value("referer"), "http://site/");
        return std::nullopt;
    };
    Tvideo_downloader &item =
        record(u"Cookie: id=%1\r\nAuthorization: Bearer %1\r\nReferer: http://site/\r\n"_s.arg(
            QLatin1StringView(secret)));
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), frames_of(all_pieces));
    // Proves that the command line writing the recording was among those collected. Without it the
    // next check could pass on an empty list.
    EXPECT_TRUE(command_lines.contains(item.download_id().toLatin1() + ".mkv"));
    EXPECT_FALSE(command_lines.contains(secret));
}

TEST_F(Broadcast, PiecesComeOverTlsFromAServerThatIsTrusted)
{
    const QString key = folder.filePath(u"key.pem"_s), certificate = folder.filePath(u"certificate.pem"_s);
    // The subject has to be the host name used in place_of_pieces, or the certificate would not
    // fit the server even when it is trusted.
    ASSERT_EQ(
        QProcess::execute(u"openssl"_s, u"req -x509 -newkey ed25519 -noenc -subj /CN=localhost"_s.split(u' ')
                                            << u"-keyout"_s << key << u"-out"_s << certificate),
        0);
    QProcess secure;
    secure.setWorkingDirectory(media());
    secure.start(u"python3"_s, {u"-c"_s, QString::fromLatin1(tls_server), certificate, key});
    ASSERT_TRUE(eventually([&] { return secure.canReadLine(); }));
    place_of_pieces = "https://localhost:" + secure.readLine().trimmed() + '/';
    on_air = all_pieces; // no list could tell what that server was asked for

    Tvideo_downloader &item = record();
    // The failure comes first on purpose: it shows that the certificate is checked, and that the
    // later success is due to the added trust.
    ASSERT_TRUE(reaches(item, yst_download_failed));
    EXPECT_EQ(item.download_stop_reason(), ydsr_net_error);

    QSslConfiguration trusting = QSslConfiguration::defaultConfiguration();
    trusting.addCaCertificates(certificate);
    // The default holds for the whole process and for connections configured after this point, so
    // it has to be set before the retry.
    QSslConfiguration::setDefaultConfiguration(trusting);
    item.reset_error_state(true);
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), frames_of(all_pieces));
    secure.kill();
    secure.waitForFinished();
}

TEST_F(Broadcast, GetsTheCookiesThatItsPageSetsAndRenews)
{
    const auto with_cookie = [](HttpAnswer answer, int number) {
        // The header goes right after the status line, which ends at the first line break.
        answer.bytes.insert(answer.bytes.indexOf('\n') + 1,
                            "Set-Cookie: pass=" + QByteArray::number(number) + "; Path=/\r\n");
        return answer;
    };
    // The present answer is copied into the lambda before the lambda takes its place, as it would
    // otherwise call itself.
    server.special["/pages/live"] = [&, page = server.special["/pages/live"]](const HttpRequest &request) {
        return with_cookie(page(request), on_air);
    };
    disturb = [&](const HttpRequest &request) -> std::optional<HttpAnswer> {
        if (request.path != "/air.m3u8")
            return std::nullopt;
        // The page gives pass=0. The first list demands 0, grows to three pieces and gives pass=3,
        // which the next one demands, and so on. A client that keeps an old cookie gets 403.
        if (request.headers.value("cookie") != "pass=" + QByteArray::number(on_air))
            return refusal("403 Forbidden");
        // Kept apart from the return because next_list changes on_air, and the order in which
        // arguments of one call are evaluated is not fixed.
        const HttpAnswer list = next_list();
        return with_cookie(list, on_air);
    };
    Tvideo_downloader &item = record();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), frames_of(all_pieces));
}

TEST_F(Broadcast, OneThatLosesTheHeadOfItsPiecesHasBrokenOff)
{
    int later_lists = 0; // than the second piece, which needs time to come
    server.special["/air.m3u8"] = [&](const HttpRequest &) {
        // Adds 1 for each list that comes after the second piece was asked for. The first such
        // list still has two pieces, the second names a third, and from then on the head is
        // refused.
        later_lists += was_asked_for("/chunk-stream0-00002.m4s");
        on_air = later_lists > 1 ? 3 : 2;
        QByteArray list = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXT-X-MAP:URI=\"init-stream0.m4s\"\n";
        for (int piece = 1; piece <= on_air; ++piece)
            list += "#EXTINF:1,\nchunk-stream0-0000" + QByteArray::number(piece) + ".m4s\n";
        return http_ok(list);
    };
    server.special["/init-stream0.m4s"] = [this](const HttpRequest &request) {
        return on_air < 3 ? server.file(request) : refusal("404 Not Found");
    };
    Tvideo_downloader &item = record();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(item.fault(), MediaFault::broke_off);
    // Two of the three pieces were fetched while their head was still there.
    EXPECT_NEAR(count_frames(item.final_path()), clip_frames * 2 / 3, 5);
}

TEST_F(Broadcast, PiecesMayBeRangesOfOneFileOfAnyName)
{
    run_ffmpeg(
        media(),
        u"-i clip.mp4 -c copy -hls_time 1 -hls_flags single_file -hls_segment_filename ranges ranges.m3u8"_s);
    serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, formats({u"ranges.m3u8"_s})}});
    Tvideo_downloader &item = record();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
}

TEST_F(Broadcast, SoundThatBeginsWithALaterPieceStaysInStep)
{
    // The sound list keeps its last two pieces only, so the sound starts later than the picture.
    run_ffmpeg(media(), u"-i clip.mp4 -an -c copy -hls_time 1 video.m3u8 -vn -c copy -hls_time 1 "
                        "-hls_list_size 2 sound.m3u8"_s);
    QJsonArray two;
    for (const QJsonValue format : formats({u"sound.m3u8"_s, u"video.m3u8"_s})) {
        QJsonObject of_master = format.toObject();
        of_master["manifest_url"_L1] = address(u"master.m3u8"_s);
        two += of_master;
    }
    serve(u"live"_s, {{u"is_live"_s, true}, {u"formats"_s, two}});
    const auto start = [](const QString &file, int stream) {
        return probe(file).value("streams"_L1)[stream]["start_time"_L1].toString().toDouble();
    };
    const double later = start(media() + "/sound.m3u8"_L1, 0) - start(media() + "/video.m3u8"_L1, 0);
    // Makes sure that the two lists really start apart. With a difference near 0 the check at the
    // end would prove nothing.
    ASSERT_GT(later, 0.5);
    Tvideo_downloader &item = record();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_NEAR(start(item.final_path(), 1) - start(item.final_path(), 0), later, 0.05);
}

TEST_F(Broadcast, OfDashHasOnlyTheChosenTracksAndWaitsForAPieceThatIsStillBeingMade)
{
    server.special["/chunk-stream0-00002.m4s"] = [this, tries = 0](const HttpRequest &request) mutable {
        // The first three requests get 404 and the fourth gets the piece.
        return ++tries < 4 ? refusal("404 Not Found") : server.file(request);
    };
    server.special["/clip.mpd"] = [](const HttpRequest &) {
        return http_ok(content(media() + "/clip.mpd"_L1)
                           .replace("<Period", "<UTCTiming schemeIdUri='urn:mpeg:dash:utc:http-head:2014' "
                                               "value='now'/><Period"));
    };
    const auto track = [&](const QString &file, int number) {
        QJsonObject format = formats({file}).first().toObject();
        format["url"_L1] = address(u"clip.mpd"_s);
        format["protocol"_L1] = u"http_dash_segments"_s;
        // Both formats have the address of the same manifest, so this number alone says which
        // track is meant.
        format["manifest_stream_number"_L1] = number;
        return format;
    };
    serve(u"live"_s, {{u"is_live"_s, true},
                      {u"formats"_s, QJsonArray{track(u"sound.m4a"_s, 1), track(u"video.mp4"_s, 0)}}});
    Tvideo_downloader &item = record();
    ASSERT_TRUE(reaches(item, yst_done));
    EXPECT_EQ(count_frames(item.final_path()), clip_frames);
    EXPECT_EQ(probe(item.final_path()).value("streams"_L1).toArray().size(), 2);
    EXPECT_EQ(std::ranges::count(server.requests, "/now", &HttpRequest::path), 2) << "once for each track";
}

TEST_F(Broadcast, TheRelayServesNobodyWithoutItsKeyAndSendsNoSecretInTheClear)
{
    QUrl source(address(u"air.m3u8"_s));
    // The server speaks plain http, but the secrets are registered for an https address. The
    // request below goes to the same host and port over http and must go out without them.
    source.setScheme(u"https"_s);
    StreamRelay relay(RelayedStream::Kind::live,
                      {{source.toString(), u"Cookie: id=1\r\nAuthorization: Bearer 2\r\n"_s}}, {}, {}, {});
    ASSERT_TRUE(relay.listen());
    const QUrl proxy(relay.environment()[u"http_proxy"_s]);
    const auto status_with = [&](const QString &login) {
        QTcpSocket client;
        client.connectToHost(QHostAddress::LocalHost, quint16(proxy.port()));
        client.write("GET " + address(u"air0.ts"_s).toLatin1() + " HTTP/1.1\r\nProxy-Authorization: Basic " +
                     login.toLatin1().toBase64() + "\r\n\r\n");
        EXPECT_TRUE(eventually([&] { return client.canReadLine(); }));
        return client.readLine().split(' ').value(1).toInt();
    };
    EXPECT_EQ(status_with(u"ffmpeg:guess"_s), 407);
    EXPECT_TRUE(server.requests.isEmpty());

    // An ASSERT, because last() below needs a request that has got through to the server.
    ASSERT_EQ(status_with(proxy.userInfo()), 200);
    EXPECT_FALSE(server.requests.last().headers.contains("cookie"));
    EXPECT_FALSE(server.requests.last().headers.contains("authorization"));

    // A client that connects and sends nothing has to be disconnected by the relay.
    QTcpSocket idle;
    idle.connectToHost(QHostAddress::LocalHost, quint16(proxy.port()));
    ASSERT_TRUE(eventually([&] { return idle.state() == QTcpSocket::ConnectedState; }));
    EXPECT_TRUE(eventually([&] { return idle.state() == QTcpSocket::UnconnectedState; }));
}

TEST_F(Broadcast, TheRelayTurnsOtherUsersAway)
{
    if (::geteuid() != 0)
        GTEST_SKIP() << "only root can become another user";
    StreamRelay relay(RelayedStream::Kind::live, {{address(u"air.m3u8"_s)}}, {}, {}, {});
    ASSERT_TRUE(relay.listen());
    const auto answer_for = [port = QUrl(relay.environment()[u"http_proxy"_s]).port()](const QString &user) {
        QProcess client;
        client.start(u"setpriv"_s,
                     {u"--reuid"_s, user, u"bash"_s, u"-c"_s,
                      u"exec 3<>/dev/tcp/127.0.0.1/%1; printf 'GET /\\r\\n\\r\\n' >&3; cat <&3"_s.arg(port)});
        EXPECT_TRUE(eventually([&] { return client.state() == QProcess::NotRunning; }));
        return client.readAllStandardOutput().left(12);
    };
    // The 12 characters are just the version and the status. Root runs the relay and is answered,
    // though refused for want of the key, while another user does not get a single byte.
    EXPECT_EQ(answer_for(u"root"_s), "HTTP/1.1 407");
    EXPECT_EQ(answer_for(u"nobody"_s), "");
}

} // namespace
