#include "engine/cookies/cookie_extractor.h"
#include "tests/core/files/fixture.h"
#include "tests/core/net/http_server.h"
#include "tests/core/process/fixture.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum ECookieFetchState;

namespace {

const QString chromium = u"/usr/lib/chromium/chromium"_s;

// How Debian's Chromium runs here: unseen, and without a word to the network.
QByteArray launcher()
{
    QByteArray options = " --headless --disable-gpu --no-first-run --disable-background-networking"
                         " --disable-component-update --disable-sync";
    if (::geteuid() == 0)
        options += " --no-sandbox"; // it refuses to run as root else
    return "#!/bin/sh\nexec " + chromium.toUtf8() + options + " \"$@\"\n";
}

// Below those that outgoing connections get, and apart from those of other test programs.
int free_port()
{
    static int port = 10'000 + int(::getpid()) % 1'000 * 20;
    QTcpServer server;
    while (!server.listen(QHostAddress::LocalHost, quint16(++port)))
        ;
    return port;
}

class CookieFetch : public Files, public IcookiesExtractorClient {
protected:
    CookieFetch()
    {
        put(launcher_, launcher());
        QFile::setPermissions(launcher_, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        qputenv("TMPDIR", QFile::encodeName(path())); // a killed browser leaves files there
    }
    void SetUp() override { ASSERT_TRUE(QFile::exists(chromium)) << "Debian's package chromium is missing"; }
    ~CookieFetch() override
    {
        if (const auto left = running()) { // as a user's browser outlives us
            const auto browser = new_runapp_from_args(left->args);
            browser->glue(left->pid);
            browser->GenerateCtrlC();
            browser->schedule_kill(20s, {}, 0);
            EXPECT_TRUE(wait_for([&] { return browser->is_finished(); }, limit_));
        }
        qunsetenv("TMPDIR");
    }

    Tydl_browser_item browser(const QStringList &programs) const
    {
        return {.browser_name = u"chromium"_s,
                .remote_debug_port = port_,
                .user_data_dir = profile_,
                .browser_path_list = programs};
    }
    std::optional<RunningProcess> running() const { return running_browser(browser({chromium})); }

    // The page logs everybody in, and hears of it.
    HttpAnswer answer(const HttpRequest &request)
    {
        if (request.path != "/")
            return http_ok({});
        const QByteArray page = "<img src='/logged_in'>";
        return http_answer("200 OK",
                           "Content-Type: text/html\r\nSet-Cookie: login=secret; HttpOnly; Max-Age=9999\r\n"
                           "Set-Cookie: theme=dark\r\nCache-Control: no-store\r\nContent-Length: " +
                               QByteArray::number(page.size()) + "\r\n",
                           page);
    }
    bool wait_for_login()
    {
        return wait_for(
            [this] {
                return std::ranges::any_of(server_.requests, [](const HttpRequest &request) {
                    return request.path == "/logged_in" && request.headers.value("cookie").contains("login");
                });
            },
            limit_);
    }

    ECookieFetchState fetch(TCookieExtractor &extractor)
    {
        int calls = 0;
        extractor.start_fetch([&](TCookieExtractor &) { ++calls; });
        extractor.start_fetch([&](TCookieExtractor &) { ++calls; });
        EXPECT_TRUE(wait_for([&] { return calls > 0; }, limit_));
        EXPECT_EQ(calls, 2);
        return extractor.fetch_state();
    }

    void close(TRunApp &browser)
    {
        browser.GenerateCtrlC();
        EXPECT_TRUE(wait_for([&] { return browser.is_finished(); }, limit_));
    }
    void OnBrowserStartRequest(TCookieExtractor &extractor, const std::shared_ptr<TRunApp> &browser_to_kill,
                               const std::shared_ptr<TRunApp> &browser_to_start) override
    {
        if (browser_to_kill) {
            questions_.append(u"close"_s);
            close(*browser_to_kill);
            if (closes_by_hand_) {
                extractor.start_fetch();
                browser_to_start->cancel(); // its end is not that of the one that is asked now
                return;
            }
            EXPECT_TRUE(browser_to_start->run());
        }
        questions_.append(u"start"_s);
        extractor.start_fetch([this](TCookieExtractor &) { questions_.append(u"waited"_s); });
        EXPECT_EQ(extractor.fetch_state(), cookiefetch_idle) << "nobody takes the window from the user";
        EXPECT_TRUE(wait_for_login());
        extractor.start_fetch();
    }
    void OnBrowserShutdownRequest(TCookieExtractor &extractor,
                                  const std::shared_ptr<TRunApp> &browser) override
    {
        questions_.append(u"shutdown"_s);
        close(*browser);
        extractor.start_fetch();
    }

    static constexpr auto limit_ = 120s;
    const int port_ = free_port();
    const QString launcher_ = path(u"launcher"_s);
    const QString profile_ = path(u"new/profile"_s);
    HttpServer server_{[this](const HttpRequest &request) { return answer(request); }};
    QStringList questions_;
    bool closes_by_hand_ = false;
    TCookiesDict dict_;
};

} // namespace

TEST_F(CookieFetch, TheUserLogsInOnce)
{
    TCookieExtractor extractor(dict_, browser({launcher_, chromium}));
    extractor.init(server_.url(), this);
    EXPECT_EQ(fetch(extractor), cookiefetch_success);
    EXPECT_EQ(questions_, (QStringList{u"start"_s, u"waited"_s}));
    const QByteArray cookies = dict_.build_netscape_cookies(server_.url()).value_or("");
    EXPECT_TRUE(cookies.contains("#HttpOnly_127.0.0.1\tFALSE\t/\tFALSE\t")) << cookies.toStdString();
    EXPECT_TRUE(cookies.contains("\tlogin\tsecret\n"));
    EXPECT_TRUE(cookies.contains("\ttheme\tdark\n"));
    EXPECT_FALSE(running());

    EXPECT_EQ(fetch(extractor), cookiefetch_success);
    EXPECT_EQ(questions_.size(), 2);
    EXPECT_TRUE(extractor.stats().browser_started);
    EXPECT_EQ(extractor.stats().nb_ignored, 1) << "the login; the theme went with its session";
}

TEST_F(CookieFetch, AnOpenBrowserIsAskedAndLeftAlone)
{
    const int port = free_port();
    const auto open = new_runapp_from_args({launcher_, u"--remote-debugging-port=%1"_s.arg(port),
                                            u"--user-data-dir="_s + profile_, server_.url().toString()});
    ASSERT_TRUE(open->run());
    ASSERT_TRUE(wait_for_login());
    TCookieExtractor extractor(dict_, browser({launcher_, chromium}));
    extractor.init(server_.url(), nullptr);
    EXPECT_EQ(fetch(extractor), cookiefetch_success);
    EXPECT_TRUE(extractor.stats().browser_running);
    EXPECT_TRUE(open->is_running());
}

TEST_F(CookieFetch, ABrowserInOurProfileGivesWayToOneThatCanBeAsked)
{
    for (const bool by_hand : {false, true}) {
        closes_by_hand_ = by_hand;
        questions_.clear();
        ASSERT_TRUE(run_args_detached({launcher_, u"--user-data-dir="_s + profile_, u"about:blank"_s}));
        ASSERT_TRUE(wait_for([&] { return running(); }, limit_));
        TCookiesDict dict;
        TCookieExtractor extractor(dict, browser({launcher_, chromium}));
        extractor.init(server_.url(), this);
        EXPECT_EQ(fetch(extractor), cookiefetch_success);
        EXPECT_EQ(questions_.join(u' '), by_hand ? "close"_L1 : "close start waited"_L1);
        EXPECT_FALSE(running());
    }
}

TEST_F(CookieFetch, TheUsersClosedBrowserComesBackWithItsTabsAndLogins)
{
    TRunWait *users =
        run_args_detached({launcher_, u"--user-data-dir="_s + profile_, server_.url().toString()});
    ASSERT_TRUE(users);
    ASSERT_TRUE(wait_for_login());
    Tydl_browser_item row = browser({launcher_, chromium});
    row.default_data_dir = std::exchange(row.user_data_dir, {});
    TCookieExtractor extractor(dict_, row);
    extractor.init(server_.url(), nullptr);
    EXPECT_EQ(fetch(extractor), cookiefetch_failed) << "nobody may close it";
    EXPECT_TRUE(running());

    extractor.init(server_.url(), this);
    extractor.set_keep_remote_mode(true);
    EXPECT_EQ(fetch(extractor), cookiefetch_success);
    EXPECT_EQ(questions_, QStringList{u"shutdown"_s});
    server_.requests.clear();
    ASSERT_TRUE(wait_for([&] { return !server_.requests.isEmpty(); }, limit_)) << "its tab is lost";
    EXPECT_TRUE(server_.requests.first().headers.value("cookie").contains("theme=dark"));

    EXPECT_EQ(fetch(extractor), cookiefetch_success);
    EXPECT_TRUE(extractor.stats().browser_running) << "now it can be asked as it is";
}

TEST_F(CookieFetch, FailuresEndIt)
{
    for (const QStringList &programs : {QStringList(), {path(u"missing"_s)}, {u"/bin/false"_s}}) {
        TCookieExtractor extractor(dict_, browser(programs));
        extractor.init(server_.url(), this);
        EXPECT_EQ(fetch(extractor), cookiefetch_failed);
    }
    EXPECT_EQ(questions_, QStringList());
}

TEST_F(CookieFetch, CancellingLetsTheBrowserEndInOrder)
{
    put(launcher_, "#!/bin/sh\ntrap 'sleep 0.2; rm \"$0.open\"' INT\n: > \"$0.open\"\n"
                   "while [ -e \"$0.open\" ]; do sleep 0.1; done\n");
    const auto is_open = [this] { return QFile::exists(launcher_ + ".open"_L1); };
    TCookieExtractor extractor(dict_, browser({launcher_}));
    int calls = 0;
    std::vector<ECookieFetchState> previous;
    QObject::connect(&extractor, &TCookieExtractor::OnFetchStateChanged,
                     [&](ECookieFetchState state) { previous.push_back(state); });
    extractor.start_fetch([&](TCookieExtractor &) { ++calls; });
    ASSERT_TRUE(wait_for(is_open, limit_));
    extractor.cancel_fetch();
    EXPECT_FALSE(is_open());
    EXPECT_EQ(previous, (std::vector{cookiefetch_idle, cookiefetch_working}));
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(extractor.fetch_state(), cookiefetch_canceled);
    EXPECT_EQ(processes_with(QFile::encodeName(profile_)), 0);
}

TEST_F(CookieFetch, OnlyThisMachineIsAsked)
{
    put(launcher_, "#!/bin/sh\nexec sleep 1\n");
    HttpServer elsewhere([](const HttpRequest &) { return http_ok({}); });
    Tydl_browser_item row = browser({launcher_});
    HttpServer stranger([&](const HttpRequest &) {
        return http_ok(R"({"webSocketDebuggerUrl": "ws://127.0.0.1:%1/"})"_ba.replace(
            "%1", QByteArray::number(elsewhere.serverPort())));
    });
    row.remote_debug_port = stranger.serverPort();
    TCookieExtractor extractor(dict_, row);
    EXPECT_EQ(fetch(extractor), cookiefetch_failed);
    EXPECT_GT(stranger.requests.size(), 0);
    EXPECT_EQ(elsewhere.requests.size(), 0);
}
