/*
 * Checks what the analysis finds in recorded exchanges: media, pages, requests to repeat, tokens
 * and redirections. A first pass judges by the request and the headers; what only the body can
 * tell leaves it as a dig, which analyse_peeked_data() judges in a second pass. Findings of one
 * report are given to the next, so that an exchange counts once. Helpers such as
 * playlist_of_piece() and headers_for_named() are also tested directly.
 */
#include "core/text/addresses.h"
#include "radar/analysis/playlist.h"
#include "tests/radar/analysis/traffic.h"

#include <ctime>

namespace {

// The length is well above the minimum of 1000 in the usual settings, so size is no reason to
// refuse it.
const QByteArray big_video = "Content-Type: video/mp4|Content-Length: 5000";
// The type says nothing about the content, so a name or the use must decide.
const QByteArray any_file = "Content-Type: application/octet-stream|Content-Length: 5000";

TEST(TrafficAnalysis, TellsMediaFromTheRest)
{
    // Size is judged strictly: with a minimum of 1000, a length of 1000 is too small, and so is
    // one that is no number. A part counts by its total, so 4000-4999/5000 passes, but not a range
    // of two bytes, whatever its total, nor one whose total is "*".
    const struct {
        QByteArray line;
        QByteArray response;
        bool is_medium;
        // Only rows about failed requests set it. It comes last so that the others can leave it
        // out.
        QByteArray status = "200 OK";
    } cases[] = {
        {"GET https://a.org/v.mp4?x=1", big_video, true},
        {"GET https://a.org:8443/v.mp4", big_video, true},
        {"POST http://a.org/v.mp4", big_video, true},
        {"GET https://a.org/v.mp4", "Content-Type: video/mp4|Content-Length: 1000", false},
        {"GET https://a.org/v.mp4", "Content-Type: video/mp4|Content-Length: many", false},
        {"GET https://a.org/v.mp4", big_video + "|Content-Range: bytes 4000-4999/5000", true},
        {"GET https://a.org/v.mp4", big_video + "|Content-Range: bytes 0-1/5000000", false},
        {"GET https://a.org/v.mp4", big_video + "|Content-Range: bytes 0-4999/*", false},
        {"GET https://a.org/v.mp4", big_video, false, "404 Not Found"},
        {"GET https://a.org/v.mp4", big_video, false, "503 Busy"},
        {"GET https://a.org/v.mp4", "Content-Length: 5000", false},
        {"OPTIONS https://a.org/v.m3u8", "Content-Type: text/plain", false},
        {"HEAD https://a.org/live", "Content-Type: audio/mpeg", true, "404 Not Found"},
        {"HEAD https://a.org/ping", "Server: x", false},
        {"HEAD https://a.org/v.mp4", big_video, false},
        {"GET https://a.org/radio", "Content-Type: application/ogg|icy-name: x", true},
        {"GET https://a.org/radio", "Content-Type: Audio/MPEG", true},
        {"GET https://a.org/events", "Content-Type: text/event-stream", false},
        {"GET https://a.org/m", "Content-Type: application/xml", true},
        {"GET https://a.org/m", "Content-Type: text/xml", false},
        {"GET https://a.org/m.mpd?x", "Content-Type: text/plain", true},
        {"GET https://a.org/m", "Content-Type: application/vnd.apple.mpegURL", true},
        {"GET https://a.org/m.m3u8?x", "Content-Type: text/plain", true},
        {"GET https://known.org/v.png", "Content-Type: image/png", false},
        {"GET https://a.org/seg-12.mp4", big_video, false},
        {"GET https://a.org/get", "Content-Type: application/x-zip-compressed|Content-Length: 5000", false},
        {"GET https://a.org/get?7", any_file + "|Content-Disposition: attachment; filename=\"A b.ZIP\"",
         false},
        {"GET https://a.org/get.php", any_file + "|Content-Disposition: attachment; filename=v.mkv", true},
        {"GET https://a.org/debian.iso?x=.mp4", any_file, false},
        {"GET https://a.org/v.mp4", any_file, true},
        {"GET https://a.org/v.txt", big_video, true},
        {"GET https://s0.2mdn.net/v.mp4", big_video, false},
        {"GET http://s0.2mdn.net/v.mp4", big_video, false},
        {"GET https://www.google.com/pagead/v.mp4", big_video, false},
        {"GET https://a.org/v.mp4?from=2mdn.net", big_video, true},
    };
    for (const auto &[line, response, is_medium, status] : cases) {
        SCOPED_TRACE((line + ' ' + response + ' ' + status).constData());
        const auto found = analyse(recorded(line, response, {}, status)).candidates;
        // It has to stop here if nothing was found, as found[0] is read next.
        ASSERT_EQ(found.size(), is_medium ? 1 : 0);
        if (is_medium) {
            // The address was split between the CONNECT line and the request, and must come back
            // whole, with its query and a port such as 8443. Only one in the host or path counts
            // against it: "2mdn.net" in a query does no harm.
            EXPECT_EQ(found[0].url.toUtf8(), line.split(' ').last());
            EXPECT_EQ(found[0].kind, FindKind::medium);
        }
    }
}

TEST(TrafficAnalysis, TheDownloadGetsTheBrowsersHeadersButNotThoseOfItsConnection)
{
    // "Cookie" comes twice and "range" in small letters, as names of headers are compared without
    // regard to case.
    const auto found =
        analyse(recorded("POST http://a.org/v.mp4", big_video,
                         "Host: a.org|Cookie: old|range: bytes=5-|Accept-Encoding: br|"
                         "If-Range: x|Proxy-Connection: close|Referer:  http://a.org/p |Cookie: a=b"));
    // The later cookie replaces the earlier one but keeps its place in the list. Host, Range,
    // If-Range and Proxy-Connection are gone, and the accepted encodings are replaced by a fixed
    // pair, so the browser's "br" isn't passed on.
    EXPECT_EQ(found.candidates.value(0).headers, (HeaderList{{u"Cookie"_s, u"a=b"_s},
                                                             {u"Accept-Encoding"_s, u"gzip, deflate"_s},
                                                             {u"Referer"_s, u"http://a.org/p"_s}}));
}

TEST(TrafficAnalysis, ItIsNoticedWhoGetsATokenFromTheBrowser)
{
    // The answer is plain text and no medium; the token is noted all the same.
    const auto found = analyse(recorded("GET https://a.org:444/piece?x", "Content-Type: text/plain",
                                        "Host: a.org|Authorization: Bearer 1|Cookie: a=b|Range: bytes=5-"));
    // The header and its value are paired with the server they went to, including a port that
    // isn't the usual one. The cookie isn't listed.
    EXPECT_EQ(found.sent_secrets,
              (QList<std::pair<QString, QString>>{{u"Authorization:Bearer 1"_s, u"https://a.org:444"_s}}));
}

TEST(TrafficAnalysis, ARequestTellsWhoHasAskedAndForWhomTheAnswerSpeaks)
{
    const struct {
        const char *headers;
        const char *asking;
        // It differs from the asking site where the answer is a thing of its own, such as a frame
        // or an image. What a script fetches, with the destination "empty", speaks for the site of
        // the script.
        const char *speaking;
    } cases[] = {
        {"", "cdn.org", "cdn.org"},
        {"Referer: https://www.a.org/p", "a.org", "a.org"},
        {"Origin: https://a.org|Sec-Fetch-Dest: empty", "a.org", "a.org"},
        {"Sec-Fetch-Site: same-site|Sec-Fetch-Dest: video", "cdn.org", "cdn.org"},
        {"Sec-Fetch-Site: cross-site|Origin: null", "?cdn.org", "?cdn.org"},
        {"Referer: https://a.org/|Sec-Fetch-Dest: iframe|Upgrade-Insecure-Requests: 1", "a.org", "cdn.org"},
        {"Referer: https://a.org/|Sec-Fetch-Dest: image", "a.org", "cdn.org"},
        {"Referer: https://a.org/|Sec-Fetch-Dest: document", "cdn.org", "cdn.org"},
        {"Referer: http://a.org/|Upgrade-Insecure-Requests: 1", "cdn.org", "cdn.org"},
        {"Referer: https://a.org/|Sec-Fetch-Mode: navigate", "a.org", "cdn.org"},
    };
    for (const auto &[headers, asking, speaking] : cases) {
        // The answer plays no part here, so it is left empty; only the address and the request's
        // headers are looked at.
        const Exchange exchange = rebuild_exchange(recorded("GET https://www.cdn.org/get", {}, headers));
        EXPECT_EQ(asking_site(exchange.url, exchange.request_headers), QLatin1StringView(asking)) << headers;
        EXPECT_EQ(speaking_site(exchange.url, exchange.request_headers), QLatin1StringView(speaking))
            << headers;
    }
}

TEST(TrafficAnalysis, WhatTheBrowserSavesIsNoMediumUnlessItsTypeOrNameSaysSo)
{
    // It ends with "filename=", so that each row can add its name.
    const QByteArray saved = any_file + "|Content-Disposition: attachment; filename=";
    const struct {
        QByteArray response;
        // What the browser wanted it for, sent as Sec-Fetch-Dest. The same octet stream counts if
        // a script fetched it ("empty") and doesn't if it was opened as a document.
        QByteArray used_for;
        // A saved "model.dat" is refused for a script too, but "film.mkv" passes by its name, and
        // "1234" because a video element asked for it.
        qsizetype count;
    } cases[] = {
        {saved + "model.dat", "document", 0},
        {saved + "model.dat", "empty", 0},
        {saved + "film.mkv", "document", 1},
        {saved + "1234", "video", 1},
        {any_file, "empty", 1}, // a script may play it
        {any_file, "document", 0},
        {"Content-Type: text/csv|Content-Length: 5000", "document", 0},
        {big_video, "document", 1},
    };
    for (const auto &[response, used_for, count] : cases)
        EXPECT_EQ(analyse(recorded("GET https://a.org/get", response, "Sec-Fetch-Dest: " + used_for))
                      .candidates.size(),
                  count)
            << response.constData() << ' ' << used_for.constData();
}

TEST(TrafficAnalysis, OnlyItsBodyTellsWhatAnAnswerIs)
{
    const struct {
        QByteArray path;
        QByteArray type;
        // No body and an empty one are different: "" was read and holds no playlist, so the answer
        // is something else, while a missing body leaves x.m3u8 what its address says.
        std::optional<QByteArray> body; // none of a long one
        // Without a body the type still counts: text/html and an office document are refused,
        // application/dash+xml isn't.
        bool is_other;
    } cases[] = {
        {"m", "application/xml", "<?xml version='1.0'?><MPD>", false},
        {"m", "application/xml", "<rss>", true},
        {"m", "application/vnd.openxmlformats-officedocument.wordprocessingml.document", {}, true},
        {"m", "application/dash+xml", {}, false},
        {"act.php/x.mpd?do=delete", "text/plain", "Done.", true},
        {"act.php/x.m3u8?do=delete", "text/plain", "Done.", true},
        {"act.php/x.m3u8?do=delete", "text/plain", "", true},
        {"act.php/x.m3u8?do=delete", "text/html", {}, true},
        {"x.m3u8", "text/plain", "#EXTM3U", false},
        {"x.m3u8", "text/plain", {}, false},
    };
    for (const auto &[path, type, body, is_other] : cases) {
        const QList<TDigURLData> digs =
            analyse(recorded("GET https://a.org/" + path, "Content-Type: " + type)).digs;
        // Every row must yield a dig, even an office document, whose type merely contains "xml";
        // the first pass leaves the decision to the second.
        ASSERT_EQ(digs.size(), 1);
        EXPECT_EQ(analyse_peeked_data(digs[0], body).is_other, is_other) << (path + ' ' + type).constData();
    }
}

TEST(TrafficAnalysis, APageIsNoticedAtOnceAndItsTitleOnceItIsWhole)
{
    RecordedStream page = recorded("GET https://a.org/film", "Content-Type: text/html",
                                   "Upgrade-Insecure-Requests: 1|Referer: https://a.org/list");
    // Only the headers have come so far. The page is known from them, but there is no dig yet, as
    // its title may still be missing from the body.
    page.in_content = false;
    const ReportFindings begun = analyse(page);
    ASSERT_EQ(begun.pages.size(), 1);
    EXPECT_EQ(begun.pages[0].address, QUrl(u"https://a.org/film"_s));
    EXPECT_EQ(begun.pages[0].opened_from, QUrl(u"https://a.org/list"_s));
    EXPECT_EQ(begun.digs.size(), 0);
    page.in_content = true;
    const ReportFindings whole = analyse(page);
    ASSERT_EQ(whole.digs.size(), 1);
    EXPECT_EQ(analyse_peeked_data(whole.digs[0], "<title>Waves</title>").page.title, u"Waves"_s);

    // A script's call tells of the page it runs in. That is the Referer, not the address that was
    // called.
    const auto script = analyse(recorded("GET https://a.org/api", "Content-Type: application/json",
                                         "Sec-Fetch-Dest: empty|Sec-Fetch-Site: same-origin|"
                                         "Referer: https://a.org/next"));
    ASSERT_EQ(script.pages.size(), 1);
    EXPECT_EQ(script.pages[0].address, QUrl(u"https://a.org/next"_s));

    for (const char *status : {"403 Forbidden", "200 OK", "204 No Content"})
        for (const QByteArray type : {"", "Content-Type:", "Content-Type: */*"})
            EXPECT_EQ(
                analyse(recorded("GET https://a.org/film", type, "Upgrade-Insecure-Requests: 1", status))
                    .pages.size(),
                1)
                << status << ": or it would be asked for again, like one of a script";
}

TEST(TrafficAnalysis, ATunnelMayLeadToAnIPv6AddressAndSpeakPlainHttp)
{
    // Built by hand, as recorded() makes a tunnel only for https. The scheme must come out as http
    // in spite of the CONNECT line, with the brackets and the port kept.
    const RecordedStream stream{
        .request = "GET /v HTTP/1.1", .port = "81", .connect = "CONNECT [::1]:81 HTTP/1.1"};
    EXPECT_EQ(rebuild_exchange(stream).url, u"http://[::1]:81/v"_s);
}

// Nobody but the site can tell what is there.
TEST(TrafficAnalysis, ThePageBehindAScriptsCallIsAskedForOnlyWhereYtDlpKnowsTheSite)
{
    // The call itself is JSON and no medium, so an address found here can only be the Referer's.
    const auto page = [](const QByteArray &referer) {
        const auto call = recorded("GET https://known.org/api", "Content-Type: application/json",
                                   "Cookie: a=b|Referer: " + referer);
        return addresses(analyse(call).candidates);
    };
    EXPECT_EQ(page("https://known.org/clip"), u"https://known.org/clip"_s);
    EXPECT_EQ(page("https://known.org/?v=1"), u"https://known.org/?v=1"_s);
    // The site's front page counts only with a query, as in "/?v=1" above. Scripts, styles and
    // broken addresses are no pages. The last address contains "known.org" and so passes
    // has_extractor, but must still be refused for its host.
    for (const char *none :
         {"https://a.org/clip", "https://known.org/", "https://known.org/a.js", "https://known.org/a.css",
          "http://[", "", "https://ad.doubleclick.net/known.org"})
        EXPECT_EQ(page(none), QString()) << none;
}

TEST(TrafficAnalysis, APageIsOfferedIfSomethingSpeaksForAFilmThere)
{
    const QByteArray film = "<video src=a.mp4>";
    // Goes through both passes. The first may offer nothing, as only the body shows whether there
    // is a film; without a dig the result is an empty item, whose address is empty too.
    const auto offered = [](const RecordedStream &page, const QByteArray &body,
                            const RadarSettings &settings = usual_settings()) {
        const ReportFindings found = analyse(page, settings);
        EXPECT_TRUE(found.candidates.isEmpty() && found.to_fetch.isEmpty());
        if (found.digs.isEmpty())
            return TDownloaditemToParse();
        return analyse_peeked_data(found.digs.first(), body).candidates.value(0);
    };
    const auto page = [](const char *url, const QByteArray &headers = "Content-Length: 300") {
        return recorded("GET "_ba + url, "Content-Type: text/html|" + headers, "Cookie: a=b");
    };
    const TDownloaditemToParse found = offered(page("https://a.org/p"), film);
    EXPECT_EQ(found.url, u"https://a.org/p"_s);
    EXPECT_EQ(found.headers.size(), 1);
    // The number of the stream, 1 from recorded(), has to survive the way through the dig to the
    // candidate.
    EXPECT_EQ(found.streamid, 1);
    EXPECT_EQ(offered(page("https://a.org/p"), "<p>text").url, QString());
    // A site with an extractor needs no video element in its page, but it does need a body, as the
    // next line shows.
    EXPECT_EQ(offered(page("https://known.org/p"), "<p>text").url, u"https://known.org/p"_s);
    EXPECT_EQ(offered(page("https://known.org/p"), {}).url, QString()) << "it broke off";
    // An answer to HEAD has no body, so nothing can speak for a film there.
    EXPECT_EQ(
        offered(recorded("HEAD https://a.org/p", "Content-Type: text/html|Content-Length: 9"), film).url,
        QString());

    RadarSettings plain = usual_settings();
    // Without the heuristic a page must state more than 256 bytes: 257 passes and 256 doesn't. A
    // compressed one without a length passes too. In either case the body still has to show a
    // film.
    plain.heuristic = false;
    EXPECT_NE(offered(page("https://a.org/p", "Content-Length: 257"), film, plain).url, QString());
    EXPECT_EQ(offered(page("https://a.org/p", "Content-Length: 257"), "<p>text", plain).url, QString());
    EXPECT_EQ(offered(page("https://a.org/p", "Content-Length: 256"), film, plain).url, QString());
    EXPECT_NE(offered(page("https://a.org/p", "Content-Encoding: gzip"), film, plain).url, QString());
}

TEST(TrafficAnalysis, AnElementThatPlaysSomethingSmallSpeaksForItsPage)
{
    // Nine bytes are far below the minimum of 1000, so the file is listed apart, and only if an
    // element plays it. The same file fetched by a script isn't listed.
    const auto small = [](const QByteArray &used_for) {
        return addresses(
            analyse(recorded("GET https://a.org/v.mp4", "Content-Type: video/mp4|Content-Length: 9",
                             "Sec-Fetch-Dest: " + used_for))
                .small);
    };
    EXPECT_EQ(small("video"), u"https://a.org/v.mp4"_s);
    EXPECT_EQ(small("empty"), QString());
}

TEST(TrafficAnalysis, AnExchangeCountsOnceAndAPlaylistOnlyWhenItIsWhole)
{
    RecordedStream video = recorded("GET https://a.org/v.mp4", big_video);
    RecordedStream playlist = recorded("GET https://a.org/m.m3u8", "Content-Type: text/plain");
    // recorded() gives both the id 1, and the analysis must tell them apart within one client.
    playlist.id = 2;
    // Both are still under way. For the video the headers are enough, while the playlist has to
    // wait for its body.
    video.in_content = playlist.in_content = false;
    // Client 8 has no streams, so it can be purged at once. Client 7 must stay, as its streams
    // aren't finished.
    const ReportFindings first = analyse_clients_report({{7, {video, playlist}}, {8}}, usual_settings());
    EXPECT_EQ(addresses(first.candidates), u"https://a.org/v.mp4"_s);
    EXPECT_TRUE(first.digs.isEmpty());
    EXPECT_EQ(first.purges, QList<quint32>{8});

    video.in_content = playlist.in_content = true;
    const ClientsReport later{{7, {video, playlist}}};
    // What the first report has found is handed in, so the video isn't told again although it is
    // still in the report. Now that all is complete, client 7 may be purged.
    const ReportFindings second = analyse_clients_report(later, usual_settings(), first.analysed);
    EXPECT_EQ(addresses(second.candidates), u"https://a.org/m.m3u8"_s);
    EXPECT_EQ(second.digs.value(0).streamid, 2);
    EXPECT_EQ(second.purges, QList<quint32>{7});
    // A third look at the same report finds nothing new, provided that it gets the findings of the
    // second.
    EXPECT_TRUE(analyse_clients_report(later, usual_settings(), second.analysed).candidates.isEmpty());
}

TEST(TrafficAnalysis, WhatAPlaylistNamesIsBlacklisted)
{
    // The query contains a slash. Relative addresses must still start from /live/, not from what
    // precedes the last slash of the whole address.
    const TDigURLData dig{.url = u"https://a.org/live/index.m3u8?t=a/b"_s};
    // Each way to name a file occurs once: in a tag, relative, from the root, from the parent,
    // without a scheme and with the usual port, which is dropped. Blank lines and "\r" are
    // skipped, "%2F" stays encoded, and the last entry is the playlist itself, which must not be
    // listed.
    const QByteArray body = "#EXTM3U\r\n#EXT-X-MAP:URI=\"init.mp4\",X=\"y\"\r\n\r\none.ts?k=%2F\n/two.ts\n"
                            "../three.ts\n//b.org/four.ts\nhttps://c.org:443/five.ts\nindex.m3u8?t=a/b";
    EXPECT_EQ(analyse_peeked_data(dig, body).blacklist.join(u' '),
              u"https://a.org/live/init.mp4 https://a.org/live/one.ts?k=%2F https://a.org/two.ts "
              "https://a.org/three.ts https://b.org/four.ts https://c.org/five.ts"_s);

    // Each short line would become an address of some 60000 characters, and there are 2097152 of
    // them, so the list has to be cut off long before the end.
    const TDigURLData hostile{.url = u"https://a.org/"_s + QString(60000, u'x') + u"/m.m3u8"_s};
    EXPECT_LT(
        analyse_peeked_data(hostile, "#EXTM3U\n" + QByteArray("a\n").repeated(2 << 20)).blacklist.size(),
        1000);
}

TEST(TrafficAnalysis, APlayerMayGetItsPlaylistWithinAnAnswer)
{
    const QList<TDigURLData> digs =
        analyse(recorded("POST https://a.org/api", "Content-Type: application/json")).digs;
    ASSERT_EQ(digs.size(), 1);
    const auto playlists = [&](const QByteArray &json) {
        return analyse_peeked_data(digs[0], json).playlists;
    };
    const QList<NestedPlaylist> found = playlists(
        R"({"title": "#EXTM3U", "film": {"list": "#EXTM3U\n#EXT-X-MEDIA:URI=\"https:\/\/b.org\/s.m3u8\")"
        R"(\n#EXT-X-STREAM-INF:A=1\nhttps:\/\/b.org\/v.m3u8?a=1\u0026b"}})");
    ASSERT_EQ(found.size(), 1);
    // Both kinds of parts are told, those named in a tag and those on a line of their own, in the
    // order of the text.
    EXPECT_EQ(found[0].parts, (QStringList{u"https://b.org/s.m3u8"_s, u"https://b.org/v.m3u8?a=1&b"_s}));
    EXPECT_EQ(found[0].text.section(u'\n', 2, 2), u"#EXT-X-STREAM-INF:A=1"_s);
    EXPECT_EQ(playlists(R"({"title": "Waves"})").size(), 0);
    // A list of 101 entries isn't shortened but left out altogether.
    const QByteArray many = QByteArray(R"(v.m3u8\n)").repeated(101);
    EXPECT_EQ(playlists(R"({"list": "#EXTM3U\n#EXT-X-STREAM-INF:A=1\n)" + many + "\"}").size(), 0);
}

TEST(TrafficAnalysis, BadEntriesInTheSettingsSpoilNothing)
{
    RadarSettings settings = usual_settings();
    // An empty text is contained in every other, so such an entry would exclude everything if it
    // were looked for.
    settings.ads_blacklist = settings.mime_types_excluded = {QString()};
    // "(" is no valid expression, and both the empty one and "z*" match anywhere, as they match
    // nothing at all. They must be dropped without taking "PIECE" with them, which has to match
    // "piece" in small letters.
    settings.fragment_blacklist = fragment_patterns({u"("_s, {}, u"z*"_s, u"PIECE"_s});
    EXPECT_EQ(analyse(recorded("GET https://a.org/v.mp4", big_video), settings).candidates.size(), 1);
    EXPECT_EQ(analyse(recorded("GET https://a.org/piece.mp4", big_video), settings).candidates.size(), 0);
    // Hosts are compared without regard to case as well.
    settings.ads_blacklist = {u"A.Org"_s};
    EXPECT_EQ(analyse(recorded("GET https://a.org/v.mp4", big_video), settings).candidates.size(), 0);
}

TEST(TrafficAnalysis, ARedirectionOnlyLeadsToAPlaylist)
{
    const auto found = [](const QByteArray &line, const QByteArray &response,
                          const QByteArray &request = {}) {
        return analyse(recorded(line, response, request, "302 Found")).candidates;
    };
    // The type is that of the redirection's own text and says nothing about the target, so
    // text/html must not rule it out.
    const auto list =
        found("GET https://a.org/live.m3u8", "Location: /Edge/7.m3u8?T=X|Content-Type: text/html");
    ASSERT_EQ(list.size(), 1);
    EXPECT_EQ(list[0].kind, FindKind::redirection);
    // The mark is that of the target, made absolute against the address that was asked for, so
    // that the playlist can be recognised when it arrives.
    EXPECT_EQ(list[0].received, MediumMarks{address_mark(u"https://a.org/Edge/7.m3u8?T=X"_s)});
    // The file will be seen when the browser asks for the target, so the redirection is no
    // candidate, even with the headers of a video. It is still noted as a pair of addresses, as
    // the next check shows.
    EXPECT_TRUE(found("GET https://a.org/v.mp4", "Location: https://b.org/v.mp4|" + big_video).isEmpty());
    EXPECT_EQ(analyse(recorded("GET https://a.org/dl/20", "Location: /v.mp4", {}, "302 Found")).redirections,
              (QList{std::pair(u"https://a.org/dl/20"_s, u"https://a.org/v.mp4"_s)}));
    // The ending alone isn't enough: a document was opened, and the target is no playlist.
    EXPECT_TRUE(found("GET https://a.org/act.php/x.m3u8?do=delete", "Location: /", "Sec-Fetch-Dest: document")
                    .isEmpty());
}

TEST(TrafficAnalysis, WhatAServerAtHomeSendsIsFromThere)
{
    const auto is_from_home = [](const QByteArray &line, const QByteArray &response,
                                 const QByteArray &status) {
        RecordedStream stream = recorded(line, response, {}, status);
        // recorded() doesn't set this. The mark must reach the candidate by each of three ways: a
        // file, a page and a redirection.
        stream.is_at_home = true;
        const ReportFindings found = analyse(stream);
        const TDownloaditemToParse page =
            found.digs.isEmpty()
                ? TDownloaditemToParse()
                : analyse_peeked_data(found.digs[0], "<video src=a.mp4>").candidates.value(0);
        // A file or redirection is a candidate of the first pass. A page is one only after its
        // body was read, so it serves as the fallback.
        return found.candidates.value(0, page).is_from_home;
    };
    EXPECT_TRUE(is_from_home("GET https://a.com/v.mp4", big_video, "200 OK"));
    EXPECT_TRUE(is_from_home("GET https://a.com/p", "Content-Type: text/html|Content-Length: 300", "200 OK"));
    EXPECT_TRUE(is_from_home("GET https://a.com/x.m3u8", "Location: https://b.org/x.m3u8", "302 Found"));
}

TEST(TrafficAnalysis, WhatTheBrowserFetchesAheadIsToldAsThat)
{
    // It ends with the destination's name, so that each use can add the value.
    const QByteArray ahead = "Sec-Purpose: prefetch;prerender|Sec-Fetch-Site: none|Sec-Fetch-Dest: ";
    const auto page = [](const QByteArray &headers) {
        return analyse(
            recorded("GET https://a.org/p", "Content-Type: text/html|Content-Length: 300", headers));
    };
    // There are two headers for it, Sec-Purpose and Purpose, and either must be enough.
    for (const QByteArray &headers : {ahead + "document", "Purpose: prefetch|Sec-Fetch-Dest: empty"_ba}) {
        const ReportFindings found = page(headers);
        ASSERT_EQ(found.pages.size(), 1);
        EXPECT_TRUE(found.pages[0].is_ahead);
        const TDownloaditemToParse film =
            analyse_peeked_data(found.digs.value(0), "<video src=a.mp4>").candidates.value(0);
        EXPECT_TRUE(film.is_ahead);
        // A later request for the film is no fetch ahead, so it must not carry the headers that
        // say so.
        EXPECT_FALSE(find_header(film.headers, u"Sec-Purpose") || find_header(film.headers, u"Purpose"));
        EXPECT_NE(find_header(film.headers, u"Sec-Fetch-Dest"), u"document"_s)
            << "any site may have had it fetched, and the browser doesn't tell";
    }
    EXPECT_FALSE(page("Sec-Fetch-Dest: document").pages.value(0).is_ahead);
    // A file fetched ahead is still offered, with the mark, but it doesn't count as a piece of
    // something that plays.
    const ReportFindings file = analyse(recorded("GET https://a.org/v.mp4", big_video, ahead + "video"));
    EXPECT_TRUE(file.candidates.value(0).is_ahead);
    EXPECT_TRUE(file.pieces.isEmpty());
}

TEST(TrafficAnalysis, APieceTellsByItsAddressWhichPlaylistIsKept)
{
    // The names are close on purpose: "waves" is the start of "waves-2", and "7" occurs below as a
    // name, as a start and within "77".
    const QStringList playlists{u"https://cdn.org/waves/hls/master.m3u8"_s,
                                u"https://cdn.org/waves/dash.mpd"_s, u"https://cdn.org/waves-2/master.m3u8"_s,
                                u"https://cdn.org/v/7.m3u8"_s};
    // The film's part of the path decides, not the host: a piece on edge.org belongs to "waves".
    // "7-720p" continues the name "7" in the same folder, but a piece called "7.ts" in another
    // folder is only a number.
    const std::pair<const char *, QString> cases[] = {
        {"https://edge.org/waves/720p/3.ts", playlists[0]},
        {"https://cdn.org/waves-2/720p/3.ts", playlists[2]},
        {"https://cdn.org/v/7-720p.m3u8", playlists[3]},
        {"https://cdn.org/v/77/7.ts", {}},
        {"https://cdn.org/v/5/7.ts", {}},
        {"https://cdn.org/roads/720p/3.ts", {}},
    };
    for (const auto &[piece, playlist] : cases)
        EXPECT_EQ(playlist_of_piece(QString::fromLatin1(piece), playlists), playlist) << piece;
    // These differ only in the query, which a piece's address doesn't repeat. A single one is
    // taken; with both there is no telling.
    const QStringList scripts{u"https://cdn.org/hls/master.m3u8?film=1"_s,
                              u"https://cdn.org/hls/master.m3u8?film=2"_s};
    EXPECT_EQ(playlist_of_piece(u"https://cdn.org/hls/3.ts"_s, scripts.first(1)), scripts[0]);
    EXPECT_EQ(playlist_of_piece(u"https://cdn.org/hls/3.ts"_s, scripts), QString()) << "it may be of either";
}

// Nothing else is found while it is read.
TEST(TrafficAnalysis, AHostileTextCostsAboutAsMuchAsAnother)
{
    const auto cost = [](DigType type, const QByteArray &piece) {
        // Repeated up to about a megabyte whatever the length of the piece, so that the times can
        // be compared. The twelve characters of "<MediaFile>a" come 87381 times.
        const QByteArray text = piece.repeated((1 << 20) / piece.size());
        // This is processor time, so waiting for other programs doesn't count.
        const std::clock_t before = std::clock();
        analyse_peeked_data({.url = u"https://a.org/film"_s, .digtype = type}, text);
        return std::clock() - before;
    };
    const auto usual =
        cost(DigType::page, "<div class='line'>Some <a href='https://a.org/page'>text</a></div>\n");
    // Each piece begins something that never ends. A reader that looked for the end from every
    // beginning would go through the rest of the text each time, and its time would grow with the
    // square of the length. The factor 20 leaves room for ordinary differences.
    for (const auto &[type, piece] : {std::pair(DigType::XML, "<MediaFile>a"),
                                      {DigType::page, "<video "},
                                      {DigType::JSON, R"(\"#EXTM3U)"}})
        EXPECT_LT(cost(type, piece), 20 * usual) << piece;
}

// Whoever comments on a film may name a playlist that is called like it.
TEST(TrafficAnalysis, NoSecretGoesToAnotherServerThatAPageNames)
{
    const HeaderList headers{{u"Cookie"_s, u"a=b"_s},
                             {u"Authorization"_s, u"Bearer 1"_s},
                             {u"X-Session"_s, u"2"_s},
                             {u"Referer"_s, u"https://a.org/"_s}};
    // The headers were sent with this piece, so its host is the one that already knows the
    // secrets.
    const QString piece = u"https://cdn.org/waves/1.ts"_s;
    // Even a header that isn't known as a secret, X-Session, is held back; only the Referer goes
    // along.
    EXPECT_EQ(headers_for_named(u"https://evil.org/waves.m3u8"_s, headers, piece), headers.last(1));
    EXPECT_EQ(headers_for_named(u"https://cdn.org/waves.m3u8"_s, headers, piece), headers);
}

TEST(TrafficAnalysis, WhatTheBrowserHasKeptIsAskedForAgain)
{
    const auto to_fetch = [](const QByteArray &line, const QByteArray &request) {
        // An answer 304 has neither a body nor a type here, so the address and the destination
        // must tell whether it is worth asking again.
        const auto cached =
            recorded(line, "ETag: \"e\"", "Cookie: a=b|if-none-match: \"e\"|" + request, "304 Not Modified");
        const ReportFindings found = analyse(cached);
        EXPECT_TRUE(found.candidates.isEmpty());
        return found.to_fetch;
    };
    const auto list = to_fetch("GET https://a.org/m.m3u8", "Sec-Fetch-Dest: empty");
    EXPECT_EQ(addresses(list), u"https://a.org/m.m3u8"_s);
    EXPECT_EQ(find_header(list.value(0).headers, u"Cookie"), u"a=b"_s);
    // With this header the server would answer 304 again and send no body. The cookie has to stay,
    // or the answer might be another.
    EXPECT_FALSE(find_header(list.value(0).headers, u"If-None-Match"));
    // The address tells nothing, but a video element has asked for it.
    EXPECT_EQ(to_fetch("GET https://a.org/get?v=1", "Sec-Fetch-Dest: video").size(), 1);
    EXPECT_TRUE(to_fetch("GET https://a.org/logo.png", "Sec-Fetch-Dest: image").isEmpty());
    // It ends like a playlist, but it was opened as a page, and opening it again might do
    // something once more.
    EXPECT_TRUE(to_fetch("GET https://a.org/act/x.m3u8", "Upgrade-Insecure-Requests: 1").isEmpty());
}

// Else the frame's title would be that of the film within it.
TEST(TrafficAnalysis, AFilmIsCalledAfterAFetchedPageOnlyWhereAScriptHasFetchedIt)
{
    const auto title = [](const HeaderList &headers) {
        // The address and the body are the same for all three checks, so only the request's
        // headers can make the difference.
        const TDigURLData frame{.url = u"https://a.org/e/1"_s, .digtype = DigType::page, .headers = headers};
        return analyse_peeked_data(frame, "<title>Player</title><video src='/waves.mp4'>")
            .titles.title_of(QUrl(u"https://a.org/waves.mp4"_s), u"a.org"_s);
    };
    EXPECT_EQ(title({{u"Sec-Fetch-Mode"_s, u"cors"_s}}), u"Player"_s);
    EXPECT_EQ(title({{u"Sec-Fetch-Mode"_s, u"navigate"_s}}), QString())
        << "it was kept, and is asked for again";
    EXPECT_EQ(title({{u"Sec-Fetch-Dest"_s, u"iframe"_s}}), QString());
}

TEST(TrafficAnalysis, AMediumHasTheSameMarksHoweverItIsAskedFor)
{
    // Only the query varies, as a signature would, so equal marks can't come from comparing whole
    // addresses.
    const auto file = [](const QByteArray &query, const QByteArray &response) {
        return analyse(recorded("GET https://a.org/v.mp4?" + query, "Content-Type: video/mp4|" + response))
            .candidates.value(0)
            .received;
    };
    const MediumMarks film = file("sig=a", "ETag: \"1\"|Content-Length: 5000");
    EXPECT_EQ(film.size(), 1);
    // This is a part of 1000 bytes, but its total is 5000, as for the whole file. The total must
    // be used, or a part would pass for another medium.
    EXPECT_EQ(film, file("sig=b", "ETag: \"1\"|Content-Length: 1000|Content-Range: bytes 4000-4999/5000"));
    EXPECT_NE(film, file("sig=b", "ETag: \"2\"|Content-Length: 5000"));

    const auto list = [](const QString &url, DigType type, const QByteArray &body) {
        return analyse_peeked_data({.url = url, .digtype = type}, body).received;
    };
    // It ends after an #EXTINF, so that the segment can be added. The key's address starts at the
    // root and is thus the same for any folder.
    const QByteArray window =
        "#EXTM3U\n#EXT-X-KEY:METHOD=AES-128,URI=\"/key\"\n#EXTINF:2,\n7.ts\n#EXTINF:2,\n";
    const MediumMarks live = list(u"https://a.org/1/m.m3u8?_=1"_s, DigType::HLS, window + "8.ts\n");
    // A live playlist moves on: the first names 7 and 8, the later one 8 and 9. The common segment
    // 8 is enough to recognise it.
    EXPECT_TRUE(share_a_mark(live, list(u"https://a.org/1/m.m3u8?_=2"_s, DigType::HLS,
                                        "#EXTM3U\n#EXTINF:2,\n8.ts\n#EXTINF:2,\n9.ts\n")));
    // The segments have the same names but lie in another folder, so they are others. The shared
    // key must not count as a mark, or the two would be taken for one.
    EXPECT_FALSE(share_a_mark(live, list(u"https://a.org/2/m.m3u8?_=1"_s, DigType::HLS, window + "8.ts\n")));
    // Two fetches of a live manifest differ in publishTime, and here in the query too, so the
    // marks can't rest on the whole text or the whole address.
    const auto manifest = [](const QByteArray &segments) {
        return "<MPD type=\"dynamic\" publishTime=\"" + segments +
               "\"><BaseURL>v/</BaseURL><SegmentTemplate media=\"$Time$.m4s\"/>";
    };
    EXPECT_TRUE(share_a_mark(list(u"https://a.org/m.mpd?_=1"_s, DigType::DASH, manifest("1")),
                             list(u"https://a.org/m.mpd?_=2"_s, DigType::DASH, manifest("2"))));
}

} // namespace
