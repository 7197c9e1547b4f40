/*
 * Checks what hosts other than that of the page get to know: headers, the referer, a client
 * certificate, and whether links into a home network are followed at all. In each test the film,
 * or something that belongs to it, lies on another server than the page or the list naming it. The
 * servers note who asked for what, and after the download the test compares these notes, also
 * making sure that the other hosts were asked where they should be.
 */
#include "core/files/file_content.h"
#include "tests/end_to_end/engine/site_test.h"

#include <QNetworkProxy>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>
#include <QSslSocket>

// A page names addresses of hosts that its secrets are not for.

namespace {

class Strangers : public SiteTest {
protected:
    // Port and path stay those of the second server; only the host name is exchanged.
    QString elsewhere(const QString &file) const
    {
        QUrl url = stranger.url(u'/' + file);
        url.setHost(u"localhost"_s); // for cookies another port would not be another host
        return url.toString();
    }

    // Gives the names of the secret headers that the request has: four for a request that carries
    // them all, an empty list for one that gives nothing away. The names are in lower case, as the
    // server's record of a request has them.
    static QByteArrayList secrets_of(const HttpRequest &request)
    {
        QByteArrayList names{"authorization", "cookie", "x-auth-token", "x-own"};
        names.removeIf([&](const QByteArray &name) { return !request.headers.contains(name); });
        return names;
    }

    // Has the same files as the site, so a film can be completed from either.
    HttpServer stranger{[this](const HttpRequest &request) { return server.file(request); }};
};

TEST_F(Strangers, GetNoSecretOfARequest)
{
    const QByteArray list = content(media() + "/clip.m3u8"_L1).replace("clip", elsewhere(u"clip"_s).toUtf8());
    server.special["/apart.m3u8"] = [&](const HttpRequest &) { return http_ok(list); };
    // Here the site's own address leads away by a redirect, so the headers have to be dropped in
    // the middle of a request that began at the right host.
    server.special["/moved.mp4"] = [this](const HttpRequest &) {
        return http_answer(
            "302 Found", "Location: " + elsewhere(u"clip.mp4"_s).toUtf8() + "\r\nContent-Length: 0\r\n", {});
    };
    // The ways a film can lie elsewhere: its pieces, the target of a redirect, the file itself or
    // the whole list. Both HLS protocols occur, since yt-dlp reads "m3u8_native" itself and can
    // leave "m3u8" to ffmpeg, which has to be given headers in its own way.
    const struct {
        QString name;
        QString file;
        QString protocol;
        QString address;
    } cases[] = {
        {u"pieces"_s, u"apart.m3u8"_s, u"m3u8_native"_s, address(u"apart.m3u8"_s)},
        {u"handed_over"_s, u"apart.m3u8"_s, u"m3u8"_s, address(u"apart.m3u8"_s)},
        {u"moved"_s, u"moved.mp4"_s, u"http"_s, address(u"moved.mp4"_s)},
        {u"foreign"_s, u"clip.mp4"_s, u"http"_s, elsewhere(u"clip.mp4"_s)},
        {u"foreign_pieces"_s, u"clip.m3u8"_s, u"m3u8"_s, elsewhere(u"clip.m3u8"_s)},
    };
    for (const auto &[name, file, protocol, address_of_film] : cases) {
        SCOPED_TRACE(name.toStdString());
        // formats() derives extension and codecs from the file name; address and protocol are then
        // replaced by those of the case.
        QJsonObject format = formats({file}).first().toObject();
        format["url"_L1] = address_of_film;
        format["protocol"_L1] = protocol;
        // Subtitles and cover are on the stranger in each case, whatever the film does.
        const QJsonArray texts{QJsonObject{{u"url"_s, elsewhere(u"en.vtt"_s)}, {u"ext"_s, u"vtt"_s}}};
        serve(name, {{u"formats"_s, QJsonArray{format}},
                     {u"thumbnail"_s, elsewhere(u"cover.jpg"_s)},
                     {u"subtitles"_s, QJsonObject{{u"en"_s, texts}}}});
        // Both servers live through all cases, and the loops below go over everything that they
        // have noted.
        server.requests.clear();
        stranger.requests.clear();

        Tvideo_downloader &item =
            *repo.create_downloader({.url = address(u"pages/"_s + name),
                                     .headers = u"Authorization:Bearer 1\r\nX-Auth-Token:2\r\nX-Own:3\r\n"
                                                "Cookie:id=4\r\nAccept-Language:de\r\n"_s})
                 .item;
        item.set_subtitle_languages(u"en"_s);
        item.set_autostart(true);
        EXPECT_TRUE(reaches(item, yst_done));
        // The film must be whole even though its host got none of the secrets.
        EXPECT_EQ(count_frames(item.final_path()), clip_frames);
        for (const HttpRequest &request : server.requests) {
            EXPECT_EQ(secrets_of(request).size(), 4) << request.path.data();
            if (request.path.startsWith("/pages/")) {
                // The plug-in sends the names of the cookies that yt-dlp holds for the page:
                // "Cookie:id=4" arrives as "id".
                EXPECT_EQ(request.headers.value("x-cookies"), "id") << "its extractor wants to know them too";
            }
        }
        QSet<QByteArray> paths;
        for (const HttpRequest &request : stranger.requests) {
            EXPECT_EQ(secrets_of(request), QByteArrayList()) << request.path.data();
            paths += request.path;
        }
        // A set counts repeated requests once. More than two paths means that something of the
        // film was fetched here besides subtitles and cover; otherwise the loop above might have
        // had nothing to check.
        EXPECT_TRUE(paths.contains("/en.vtt") && paths.contains("/cover.jpg") && paths.size() > 2);
    }
}

TEST_F(Strangers, LearnOfAPageThatRadarHasSeenOnlyItsHost)
{
    server.special["/apart.m3u8"] = [this](const HttpRequest &) {
        return http_ok(content(media() + "/clip.m3u8"_L1).replace("clip", elsewhere(u"clip"_s).toUtf8()));
    };
    // The path is the part that must not get out: the site's own server sees the full address as
    // referer, the stranger just the root of the site.
    const QString page = address(u"watch/5f1c"_s);
    Tvideo_downloader &item = *repo.create_downloader({.url = address(u"apart.m3u8"_s),
                                                       .headers = "Referer:"_L1 + page + "\r\n"_L1,
                                                       .origin = request_origin_radar})
                                   .item;
    item.set_autostart(true);
    EXPECT_TRUE(reaches(item, yst_done));
    for (const HttpRequest &request : server.requests)
        EXPECT_EQ(request.headers.value("referer"), page.toUtf8()) << request.path.data();
    // An empty record would let the loop below pass without a single comparison.
    EXPECT_FALSE(stranger.requests.isEmpty());
    for (const HttpRequest &request : stranger.requests)
        EXPECT_EQ(request.headers.value("referer"), address({}).toUtf8()) << request.path.data();
}

TEST_F(Strangers, OfTheInternetLeadIntoTheHomeNetworkOnlyWhereTheUserWantsIt)
{
    const QMap<QByteArray, QByteArray> texts{
        {"/page", "<title>Film</title><video src='/clip.mp4' poster='http://10.1/cover.jpg'>"
                  "<track kind='subtitles' srclang='en' src='http://10.2/en.vtt'></video>"},
        {"/film.m3u8", "#EXTM3U\n#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID=\"s\",NAME=\"en\",LANGUAGE=\"en\","
                       "URI=\"http://10.3/en.m3u8\"\n"
                       "#EXT-X-STREAM-INF:BANDWIDTH=9000,SUBTITLES=\"s\"\nhttp://nas.lan/clip.m3u8\n"},
        {"/feed", "<rss version='2.0'><channel><title>Feed</title><item><title>Film</title>"
                  "<link>http://10.5/clip.mp4</link></item></channel></rss>"},
        {"/en.m3u8", "#EXTM3U\n#EXT-X-TARGETDURATION:3\n#EXTINF:3,\nhttp://10.4/en.vtt\n#EXT-X-ENDLIST\n"}};
    QSet<QString> asked;
    HttpServer proxy([&](HttpRequest request) { // the user's, through which all servers are reached
        const QUrl url = QUrl::fromEncoded(request.path);
        asked += url.host();
        request.path = url.path().toUtf8();
        return texts.contains(request.path) ? http_ok(texts[request.path]) : server.file(request);
    });
    qputenv("http_proxy", proxy.url().toEncoded());
    // The variable is for the programs that are started, this setting for Qt's own requests in
    // this process.
    QNetworkProxy::setApplicationProxy({QNetworkProxy::HttpProxy, u"127.0.0.1"_s, proxy.serverPort()});
    const QSet<QString> site{u"film.example"_s};
    const QSet<QString> at_home{u"nas.lan"_s,  u"10.0.0.1"_s, u"10.0.0.2"_s,
                                u"10.0.0.3"_s, u"10.0.0.4"_s, u"10.0.0.5"_s};
    for (const erequest_origin origin : {request_origin_radar, request_origin_user}) {
        const bool is_users = origin == request_origin_user;
        // Emptied for each origin, not for each page: the hosts of the three pages are compared
        // together.
        asked.clear();
        // The state is where an item from the radar ends. The film of "page" is on the site and
        // only its extras lead home, so it fails late; the stream of "film.m3u8" is itself at
        // home, so the download fails; the feed's title is never fetched.
        for (const auto &[name, failure] : {std::pair(u"page"_s, yst_postprocess_failed),
                                            {u"film.m3u8"_s, yst_download_failed},
                                            {u"feed"_s, yst_download_stopped}}) {
            SCOPED_TRACE((request_origin_text(origin) + name).toStdString());
            TFullRequest request{.url = "http://film.example/"_L1 + name, .origin = origin};
            request.is_from_home = request.leads_home =
                name == u"film.m3u8"_s; // but only the proxy knows where it is now
            Tvideo_downloader &item = *repo.create_downloader(request).item;
            item.set_subtitle_languages(u"en"_s);
            item.start_get_infos();
            EXPECT_TRUE(reaches(item, yst_info_avail));
            // The titles of a feed exist only after the analysis, so they are chosen between that
            // and the start. An item without children skips this.
            for (Tvideo_downloader *title : item.list_children())
                title->set_user_wanted(true);
            item.set_autostart(true);
            EXPECT_TRUE(reaches(item, is_users ? yst_done : failure));
            item.delete_item(true, true);
        }
        // Equality works both ways: nothing at home is asked for the radar, and for the user no
        // link is left out.
        EXPECT_EQ(asked, is_users ? site + at_home : site);
    }
    // Both settings hold for the whole process and would send later tests through a proxy that is
    // gone.
    QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);
    qunsetenv("http_proxy");
}

// One authority signs the visitor "jo" and the site, whose certificate is valid for both names of
// this machine. $new stays unquoted so that the shell splits it into options. "rehash" makes the
// hashed names by which OpenSSL searches a directory, and the small certifi.py points to the
// authority in place of the real module.
constexpr char make_certificates[] = R"(
new="-x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2"
openssl req $new -subj /CN=authority -keyout authority.key -out authority.pem
openssl req $new -CA authority.pem -CAkey authority.key -subj /CN=jo -keyout jo.key -out jo.pem
openssl req $new -CA authority.pem -CAkey authority.key -subj /CN=site -addext basicConstraints=CA:FALSE \
    -addext subjectAltName=IP:127.0.0.1,DNS:localhost -keyout site.key -out site.pem
openssl rehash .
echo "def where(): return '$PWD/authority.pem'" >certifi.py
)";

// It would like to know who asks, and answers anybody.
class CuriousServer : public QSslServer {
public:
    explicit CuriousServer(const QString &folder)
    {
        QSslConfiguration tls = QSslConfiguration::defaultConfiguration();
        tls.setCaCertificates(QSslCertificate::fromPath(folder + "/authority.pem"_L1));
        tls.setLocalCertificateChain(QSslCertificate::fromPath(folder + "/site.pem"_L1));
        tls.setPrivateKey(QSslKey(content(folder + "/site.key"_L1), QSsl::Ec));
        // QueryPeer asks for a certificate but also accepts a visitor without one; the test needs
        // that visitor to be served and noted.
        tls.setPeerVerifyMode(QSslSocket::QueryPeer);
        setSslConfiguration(tls);
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::pendingConnectionAvailable, this, [this] {
            // QSslServer hands out a connection after its handshake, so the certificate is known
            // by now. Without one the list of names is empty and value(0) adds an empty string.
            while (auto *client = static_cast<QSslSocket *>(nextPendingConnection())) {
                visitors += client->peerCertificate().subjectInfo(QSslCertificate::CommonName).value(0);
                // Replies as soon as data arrives, whatever was asked. `answer` is read at that
                // moment, so it may be set after the server has begun to listen.
                connect(client, &QSslSocket::readyRead, client, [this, client] {
                    client->write(http_ok(answer).bytes);
                    client->disconnectFromHost();
                });
            }
        });
    }

    QByteArray answer;
    QSet<QString> visitors;
};

TEST_F(Strangers, SeeNoCertificate)
{
    QProcess shell;
    shell.setWorkingDirectory(folder.path());
    // "-e" ends the script at the first command that fails, and the exit code shows it.
    shell.start(u"sh"_s, {u"-ec"_s, QLatin1StringView(make_certificates)});
    ASSERT_TRUE(shell.waitForFinished() && shell.exitCode() == 0) << shell.readAllStandardError().data();
    // yt-dlp takes its authorities from the one, Python by itself from the other.
    const QByteArray modules = qgetenv("PYTHONPATH");
    // The folder comes first so that its certifi.py is found before the installed one; the rest is
    // kept for the plug-ins.
    qputenv("PYTHONPATH", folder.path().toUtf8() + ':' + modules);
    qputenv("SSL_CERT_DIR", folder.path().toUtf8());

    CuriousServer site(folder.path());
    CuriousServer other(folder.path());
    other.answer = content(media() + "/clip0.ts"_L1);
    site.answer = "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nhttps://localhost:" +
                  QByteArray::number(other.serverPort()) + "/clip0.ts\n#EXT-X-ENDLIST\n";
    TFullRequest request{.url = u"https://127.0.0.1:%1/clip.m3u8"_s.arg(site.serverPort())};
    request.credential.credential_type = ECredentialType::ct_client_certificate;
    request.credential.client_cert_pem = folder.filePath(u"jo.pem"_s);
    request.credential.client_cert_pk = folder.filePath(u"jo.key"_s);
    Tvideo_downloader &item = *repo.create_downloader(request).item;
    item.set_autostart(true);
    EXPECT_TRUE(reaches(item, yst_done));
    EXPECT_TRUE(site.visitors.contains(u"jo"_s));
    // Exactly the empty name: the other server was visited, and never with a certificate.
    EXPECT_EQ(other.visitors, QSet<QString>{QString()});
    qputenv("PYTHONPATH", modules);
    qunsetenv("SSL_CERT_DIR");
}

} // namespace
