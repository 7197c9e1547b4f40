#include "core/os/ipc/shared_memory.h"
#include "core/settings/fetchora_settings.h"
#include "engine/repository/download_repo.h"
#include "radar/client/proxy_commands.h"
#include "radar/client/radar_media_client.h"
#include "radar/finds/radar_finds.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"
#include "tests/radar/desktop/scratch_desktop.h"

#include <QNetworkProxy>
#include <QNetworkReply>

#include <csignal>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum ERadarModeState;

namespace {

HttpAnswer answer_with(const std::pair<QByteArray, QByteArray> &type_and_body)
{
    const auto &[type, body] = type_and_body;
    return http_answer(
        "200 OK", "Content-Type: " + type + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n",
        body);
}

// With the real tarnel.
class RadarClient : public ScratchDesktop {
protected:
    RadarClient() { write(".Fetchora6/proxy/tarnel.conf", R"({"listen_port": 0})"); }
    ~RadarClient() override
    {
        radar_.reset();
        EXPECT_TRUE(wait_for([] { return !read_published_record(); }));
    }

    bool reaches(ERadarModeState state) const
    {
        return wait_for([&] { return radar_->radar_state() == state; });
    }

    void launch(const QString &program = proxy_binary_path())
    {
        radar_.emplace(settings_, repo_, program);
        QObject::connect(&*radar_, &TRadarMediaClient::DoNewItemToParse,
                         [this](const TDownloaditemToParse &item) {
                             if (first_.url.isEmpty())
                                 first_ = item;
                             last_ = item;
                             finds_.take(item);
                         });
        radar_->proxy_start_install();
        ASSERT_TRUE(reaches(radar_ready));
        radar_->launch_proxy();
    }

    // As a browser does.
    const QNetworkReply *ask(const QUrl &url, const QByteArray &method = "GET",
                             const QMap<QByteArray, QByteArray> &headers = {})
    {
        network_.setProxy(
            {QNetworkProxy::HttpProxy, radar_->proxy_address().addr, quint16(radar_->proxy_address().port)});
        QNetworkRequest request(url);
        for (const auto &[name, value] : headers.asKeyValueRange())
            request.setRawHeader(name, value);
        const QNetworkReply *reply = network_.sendCustomRequest(request, method);
        EXPECT_TRUE(wait_for([&] { return reply->isFinished(); }));
        return reply;
    }

    Engines engines_;
    TDownloadRepo repo_{engines_, {}, {}};
    TAppSettings settings_{fetchora_settings(), path("settings.json"), [](int) {}};
    std::optional<TRadarMediaClient> radar_;
    QStringList found_;
    TDownloaditemToParse first_;
    TDownloaditemToParse last_;
    RadarFinds finds_{repo_, [this](const TFullRequest &request) {
                          found_ += QUrl(request.url).path();
                          return nullptr;
                      }};
    QNetworkAccessManager network_;
};

TEST_F(RadarClient, AStreamIsFoundOnceAndNoneOfItsParts)
{
    const HttpServer site([](const HttpRequest &request) {
        const QMap<QByteArray, std::pair<QByteArray, QByteArray>> files{
            {"/master.m3u8", {"text/plain", "#EXTM3U\n/low.m3u8\n"}},
            {"/low.m3u8", {"text/plain", "#EXTM3U\na.bin\n"}},
            {"/a.bin", {"video/mp4", "piece"}}};
        const auto [type, body] = files[request.path];
        return http_answer("200 OK",
                           "Set-Cookie: a=b\r\nContent-Type: " + type +
                               "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n",
                           body);
    });
    settings_.commit_value(setting::radar_minimum_size_mb, 0);
    launch();
    ASSERT_TRUE(reaches(radar_active));
    for (int round = 0; round < 2; ++round) {
        for (const QString &name : {u"/master.m3u8"_s, u"/low.m3u8"_s, u"/a.bin"_s})
            ask(site.url(name));
        ASSERT_TRUE(wait_for([&] { return !found_.isEmpty(); }));
        EXPECT_EQ(find_header(last_.headers, u"Set-Cookie"), u"a=b; domain=127.0.0.1; path=/"_s);
    }
    EXPECT_EQ(first_.context.texts.value(0).text, "#EXTM3U\n/low.m3u8\n");
    EXPECT_EQ(found_, QStringList{u"/master.m3u8"_s});
    EXPECT_EQ(site.requests.size(), 6);
}

TEST_F(RadarClient, APageWithAFilmIsFoundWithItsTextAndAskedForByNobodyElse)
{
    const HttpServer site([](const HttpRequest &request) {
        const QByteArray body = request.path == "/film" ? "<audio src=a.mp3>" : "<p>Nothing";
        return http_answer("200 OK",
                           "Content-Type: text/html; charset=utf-8\r\nContent-Length: " +
                               QByteArray::number(body.size()) + "\r\n",
                           request.method == "HEAD" ? QByteArray() : body);
    });
    launch();
    ASSERT_TRUE(reaches(radar_active));
    ask(site.url(u"/text"_s));
    ask(site.url(u"/film"_s), "HEAD");
    ask(site.url(u"/film"_s));
    ASSERT_TRUE(wait_for([&] { return !found_.isEmpty(); }));
    EXPECT_EQ(found_, QStringList{u"/film"_s});
    ASSERT_EQ(last_.context.texts.size(), 1);
    EXPECT_EQ(last_.context.texts[0].address, last_.url);
    EXPECT_EQ(last_.context.texts[0].content_type, u"text/html; charset=utf-8"_s);
    EXPECT_EQ(last_.context.texts[0].text, "<audio src=a.mp3>");
    EXPECT_EQ(last_.context.visit.document, site.url(u"/film"_s));
    EXPECT_EQ(site.requests.size(), 3);
}

TEST_F(RadarClient, AFilmInAFrameIsCalledAfterThePageAround)
{
    const HttpServer site([](const HttpRequest &request) {
        return answer_with({"text/html", request.path == "/page" ? "<title>Waves</title>"
                                                                 : "<title>Player</title><audio src=a.mp3>"});
    });
    launch();
    ASSERT_TRUE(reaches(radar_active));
    ask(site.url(u"/page"_s), "GET", {{"Upgrade-Insecure-Requests", "1"}});
    ask(site.url(u"/frame"_s), "GET",
        {{"Upgrade-Insecure-Requests", "1"},
         {"Sec-Fetch-Dest", "iframe"},
         {"Referer", site.url(u"/page"_s).toEncoded()}});
    ASSERT_TRUE(wait_for([&] { return !found_.isEmpty(); }));
    EXPECT_EQ(found_, QStringList{u"/frame"_s});
    EXPECT_EQ(last_.context.title, u"Waves"_s);
}

// Else its picture and its sound would be two films.
TEST_F(RadarClient, AFilmWhosePlaylistComesWithinAnAnswerIsWhole)
{
    const HttpServer site([](const HttpRequest &request) {
        const QByteArray host = "http://" + request.headers["host"];
        const QMap<QByteArray, std::pair<QByteArray, QByteArray>> files{
            {"/api",
             {"application/json",
              R"({"list": "#EXTM3U\n#EXT-X-STREAM-INF:\n)" + host + "/v?a\\n" + host + R"(/s"})"}},
            {"/v?a", {"application/x-mpegurl", "#EXTM3U\nv.ts\n"}},
            {"/s", {"application/x-mpegurl", "#EXTM3U\ns.ts\n"}}};
        return answer_with(files[request.path]);
    });
    launch();
    ASSERT_TRUE(reaches(radar_active));
    for (const QString &name : {u"/api"_s, u"/v?a"_s, u"/s"_s})
        ask(site.url(name));
    ASSERT_TRUE(wait_for([&] { return found_.size() == 1; }));
    wait_for([] { return false; }, 2s);
    EXPECT_EQ(found_, QStringList{u"/v"_s});
    EXPECT_EQ(first_.playlist.count(u'\n'), 3);
    EXPECT_EQ(first_.url, site.url(u"/v?a&film"_s).toString());
}

// It would have the film hidden, or radar ask for anything with the viewer's cookies.
TEST_F(RadarClient, NoOtherSiteTellsWhatAFilmIsMadeOf)
{
    const HttpServer site([](const HttpRequest &request) {
        const QByteArray host = "http://" + request.headers["host"].replace("localhost", "127.0.0.1");
        const QMap<QByteArray, std::pair<QByteArray, QByteArray>> files{
            {"/list",
             {"application/json",
              R"({"list": "#EXTM3U\n#EXT-X-STREAM-INF:\n)" + host + "/v\\n" + host + R"(/act"})"}},
            {"/all", {"application/x-mpegurl", "#EXTM3U\n" + host + "/v\n"}},
            {"/v", {"application/x-mpegurl", "#EXTM3U\nv.ts\n"}}};
        return answer_with(files[request.path]);
    });
    QUrl elsewhere = site.url(u"/list"_s);
    elsewhere.setHost(u"localhost"_s);
    launch();
    ASSERT_TRUE(reaches(radar_active));
    ask(elsewhere, "GET", {{"Origin", "http://localhost"}});
    ask(elsewhere, "GET", {{"Referer", site.url(u"/forum"_s).toEncoded()}, {"Sec-Fetch-Dest", "image"}});
    elsewhere.setPath(u"/all"_s);
    ask(elsewhere, "GET", {{"Referer", "http://localhost/"}});
    ask(site.url(u"/v"_s));
    EXPECT_TRUE(wait_for([&] { return found_.contains(u"/v"_s); }));
    EXPECT_EQ(last_.url, site.url(u"/v"_s).toString());
    EXPECT_EQ(last_.playlist, QString());
}

TEST_F(RadarClient, ADownloadMayShowItsTokenToWhoeverGotThatFromTheBrowser)
{
    const HttpServer pieces([](const HttpRequest &) { return answer_with({"text/plain", "piece"}); });
    const HttpServer site([&](const HttpRequest &) {
        return answer_with({"text/plain", "#EXTM3U\n" + pieces.url(u"/a.bin"_s).toEncoded() + '\n'});
    });
    repo_.surroundings().storage.working_folder = path("work");
    Tvideo_downloader *item = nullptr;
    RadarFinds finds(
        repo_, [&](const TFullRequest &request) { return item = repo_.create_downloader(request).item; });
    launch();
    QObject::connect(&*radar_, &TRadarMediaClient::DoNewItemToParse, &finds, &RadarFinds::take);
    ASSERT_TRUE(reaches(radar_active));
    ask(site.url(u"/master.m3u8"_s), "GET", {{"Authorization", "Bearer 1"}});
    ask(pieces.url(u"/a.bin"_s), "GET", {{"Authorization", "Bearer 1"}});
    EXPECT_TRUE(wait_for([&] {
        return item &&
               item->request().headers_for(pieces.url(u"/b.bin"_s).toString()).contains("Bearer 1"_L1);
    }));
}

// Else a row that was removed would come back when the viewer jumps ahead.
TEST_F(RadarClient, APageIsStillKnownAfterRadarWasOff)
{
    const HttpServer site([](const HttpRequest &request) {
        return request.path == "/page" ? answer_with({"text/html", "<title>Waves</title>"})
                                       : answer_with({"video/mp4", "film"});
    });
    const auto play = [&] {
        last_ = {};
        ask(site.url(u"/get"_s), "GET", {{"Referer", site.url(u"/page"_s).toEncoded()}});
        EXPECT_TRUE(wait_for([&] { return !last_.url.isEmpty(); }));
        return last_.context;
    };
    settings_.commit_value(setting::radar_minimum_size_mb, 0);
    launch();
    ASSERT_TRUE(reaches(radar_active));
    ask(site.url(u"/page"_s), "GET", {{"Upgrade-Insecure-Requests", "1"}});
    const FindContext before = play();
    EXPECT_EQ(before.title, u"Waves"_s);

    radar_->shutdown_proxy();
    ASSERT_TRUE(reaches(radar_ready));
    radar_->launch_proxy();
    ASSERT_TRUE(reaches(radar_active));
    const FindContext after = play();
    EXPECT_EQ(after.title, before.title);
    EXPECT_EQ(after.visit, before.visit);
}

// Else the parts of one that the browser has kept would each pass for a film.
TEST_F(RadarClient, APlaylistThatTheBrowserHasKeptIsFoundBeforeItsParts)
{
    const HttpServer site([](const HttpRequest &request) {
        if (request.headers.contains("if-none-match"))
            return http_answer("304 Not Modified", "ETag: \"1\"\r\n", {});
        return answer_with(
            {"text/plain", request.path == "/master.m3u8" ? "#EXTM3U\n/low.m3u8\n" : "#EXTM3U\na.bin\n"});
    });
    launch();
    ASSERT_TRUE(reaches(radar_active));
    ask(site.url(u"/master.m3u8"_s), "GET", {{"If-None-Match", "\"1\""}});
    ask(site.url(u"/low.m3u8"_s));
    ASSERT_TRUE(wait_for([&] { return !found_.isEmpty(); }));
    wait_for([] { return false; }, 2s);
    EXPECT_EQ(found_, QStringList{u"/master.m3u8"_s});
}

// It asks for the pieces alone. So it does once a film plays whose page and playlist it has fetched ahead.
TEST_F(RadarClient, AFilmWhosePlaylistTheBrowserHasKeptIsFoundByItsPieces)
{
    const HttpServer site([](const HttpRequest &request) {
        const QMap<QByteArray, std::pair<QByteArray, QByteArray>> files{
            {"/kept", {"text/html", "<title>Waves</title><a data-hls='/waves/master.m3u8'>"}},
            {"/ahead", {"text/html", "<title>Roads</title><video src=/roads/master.m3u8>"}},
            {"/waves/master.m3u8", {"application/x-mpegurl", "#EXTM3U\n#EXT-X-STREAM-INF:A=1\n720.m3u8\n"}},
            {"/roads/master.m3u8", {"application/x-mpegurl", "#EXTM3U\n#EXT-X-STREAM-INF:A=1\n720.m3u8\n"}}};
        return answer_with(files.value(request.path, {"video/mp2t", "piece"}));
    });
    const auto ask_on = [&](const QString &page, const QString &place, const QByteArray &purpose = "play") {
        ask(site.url(place), "GET", {{"Referer", site.url(page).toEncoded()}, {"Sec-Purpose", purpose}});
    };
    launch();
    ASSERT_TRUE(reaches(radar_active));
    ask(site.url(u"/kept"_s), "GET", {{"Upgrade-Insecure-Requests", "1"}});
    ask_on(u"/kept"_s, u"/ahead"_s, "prefetch;prerender");
    ask_on(u"/ahead"_s, u"/roads/master.m3u8"_s, "prefetch;prerender");
    EXPECT_FALSE(wait_for([&] { return !found_.isEmpty(); }, 5s)) << "nobody plays anything";

    ask_on(u"/kept"_s, u"/waves/720p/1.ts"_s);
    ASSERT_TRUE(wait_for([&] { return found_.size() == 1; }));
    EXPECT_EQ(last_.url, site.url(u"/waves/master.m3u8"_s).toString());
    EXPECT_EQ(last_.context.title, u"Waves"_s);
    ask_on(u"/ahead"_s, u"/roads/720p/1.ts"_s);
    ASSERT_TRUE(wait_for([&] { return found_.contains(u"/roads/master.m3u8"_s); }));
    EXPECT_EQ(site.requests.size(), 6) << "only what was kept is asked for once more";
}

TEST(KnownSites, AreThoseOfTheInstalledYtDlp)
{
    Engines engines;
    std::optional<KnownSites> sites;
    engines.find_engines(false, [&](bool) { sites.emplace(engines.known_sites()); });
    ASSERT_TRUE(wait_for([&] { return sites.has_value(); }));
    for (const char *known :
         {"https://vimeo.com/123456", "https://youtu.be/abcdefghijk",
          "https://www.youtube.com/watch?v=abcdefghijk", "https://WWW.DailyMotion.com/video/x5kesuj",
          "https://vk.com/video-1_2", "https://a.org/Mediasite/Play/0123456789abcdef0123456789abcdef"})
        EXPECT_TRUE(sites->probeUrlForExtractor(QLatin1StringView(known))) << known;
    for (const char *other : {"https://example.com/clip.mp4", "https://example.com/vimeo.com/123456"})
        EXPECT_FALSE(sites->probeUrlForExtractor(QLatin1StringView(other))) << other;
}

TEST_F(RadarClient, ItCanBeSwitchedOffWhileItStarts)
{
    const QByteArray before = gnome_setting();
    launch();
    for (const auto delay : {0ms, 10ms, 100ms, 300ms}) {
        wait_for([] { return false; }, delay);
        radar_->shutdown_proxy();
        ASSERT_TRUE(reaches(radar_ready));
        EXPECT_EQ(gnome_setting(), before);
        radar_->launch_proxy();
    }
    EXPECT_TRUE(reaches(radar_active));
}

TEST_F(RadarClient, AFirstUseIsNoDamageButAMissingFileIs)
{
    const auto logged_by_check = [&] {
        const qsizetype before = ObjectLog(u"Radar Logs"_s).log_generate_report(false).size();
        radar_.emplace(settings_, repo_);
        radar_->proxy_check();
        EXPECT_TRUE(reaches(radar_unavailable));
        return ObjectLog(u"Radar Logs"_s).log_generate_report(false).mid(before);
    };
    const QString first = logged_by_check();
    EXPECT_FALSE(first.contains("damaged"_L1) || first.contains("reinstall"_L1)) << first.toStdString();

    write(".Fetchora6/proxy/CA/Fetchora_Proxy.crt", {});
    const QString later = logged_by_check();
    EXPECT_TRUE(later.contains("damaged"_L1) && later.contains("reinstall"_L1)) << later.toStdString();
}

TEST_F(RadarClient, WithoutTheProgramItIsUnavailable)
{
    launch(path("tarnel"));
    EXPECT_TRUE(reaches(radar_unavailable));
}

TEST_F(RadarClient, WithoutAFreePortItIsAnErrorAndChangesNothing)
{
    QTcpServer other;
    other.listen(QHostAddress::LocalHost, 65535); // after which there is none
    write(".Fetchora6/proxy/tarnel.conf", R"({"listen_port": 65535})");
    launch();
    EXPECT_TRUE(reaches(radar_runtime_error));
    EXPECT_EQ(gnome_mode(), "'none'");
}

TEST_F(RadarClient, ItRunsWhereTheDesktopsSettingCannotBeChanged)
{
    qputenv("GSETTINGS_BACKEND", "memory");
    launch();
    ASSERT_TRUE(reaches(radar_active));
    EXPECT_FALSE(radar_->is_system_proxy());
    EXPECT_GT(radar_->proxy_address().port, 0);
}

TEST_F(RadarClient, ARunningTarnelIsAdoptedAndAnswersEveryCommand)
{
    const QPointer<TRunWait> running = run_args_detached({proxy_binary_path()});
    ASSERT_TRUE(wait_for([] { return read_published_record().has_value(); }));
    Tproxy_api_client client({}, path("tarnel")); // it could start none
    client.start_autoconnect();
    ASSERT_TRUE(wait_for([&] { return client.commands().is_open(); }));

    using namespace proxy_command;
    const QList<ProxyMessage> commands{get_proxy_settings(),
                                       set_proxy_settings(configured_proxy()),
                                       start_proxy(esystem_proxy_state::system_proxy_unchanged),
                                       get_clients_list(true),
                                       find_client_info({u"a.*"_s}, true, true, 1),
                                       purge_oldest_clients(1),
                                       purge_client_list({1, 2}),
                                       stop_proxy(false)};
    QList<eproxy_api_result> results;
    for (const ProxyMessage &command : commands)
        client.commands().async_command(
            command, &client, [&](const ProxyMessage &answer) { results += answer.header.op_result; });
    ASSERT_TRUE(wait_for([&] { return results.size() == commands.size(); }));
    EXPECT_EQ(results, QList<eproxy_api_result>(commands.size(), eproxy_api_result::success));

    running->send_signal(SIGSTOP); // it can't end by itself now
    client.schedule_shutdown(100ms);
    EXPECT_TRUE(wait_for([&] { return !running || running->exit_code() == 128 + SIGKILL; }));
}

TEST_F(RadarClient, ATarnelAtAGivenAddressHasToldItsStateOnceItIsConnected)
{
    const int pid = run_args_detached({proxy_binary_path()})->handle();
    ASSERT_TRUE(wait_for([] { return read_published_record().has_value(); }));
    const InstanceRecord published = *read_published_record();

    Tproxy_api_client client({});
    std::optional<qint64> told;
    QObject::connect(&client, &Tproxy_api_client::OnProxyApiConnected,
                     [&] { told = client.instance().binary_pid; });
    client.start_connect(u"localhost"_s, published.api_port.toUShort(), published.api_key);
    EXPECT_TRUE(wait_for([&] { return told.has_value(); }));
    EXPECT_EQ(told, pid);
    EXPECT_EQ(client.instance().api_ip, u"localhost"_s);
    EXPECT_EQ(client.status(), eproxy_api_status::pastatus_connected);
    EXPECT_FALSE(client.commands().busy());
    ::kill(pid, SIGTERM);
}

TEST_F(RadarClient, AnAdoptedProcessThatRefusesIsKilledOnlyIfItIsATarnel)
{
    for (const bool is_tarnel : {false, true}) {
        shell("cp /bin/sleep tarnel");
        QProcess process;
        process.start(is_tarnel ? path("tarnel") : u"sleep"_s, {u"100"_s});
        ASSERT_TRUE(process.waitForStarted());
        InstanceRecord record;
        record.binary_path = path("tarnel");
        record.binary_pid = process.processId();
        record.api_ip = u"127.0.0.1"_s;
        record.api_port = u"1"_s;
        record.api_state = eproxy_command_api_state::api_listening;
        TSharedMemory block(instance_block_name, 9999);
        block.open();
        block.write_data(record.to_block());

        Tproxy_api_client client({});
        bool has_failed = false;
        QObject::connect(&client, &Tproxy_api_client::OnProxyApiConnectFailed, [&] { has_failed = true; });
        client.start_autoconnect();
        ASSERT_TRUE(wait_for([&] { return has_failed; }));
        EXPECT_EQ(process.waitForFinished(200) || process.state() == QProcess::NotRunning, is_tarnel);
        process.kill();
        process.waitForFinished();
    }
}

} // namespace
