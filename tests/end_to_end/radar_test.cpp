/*
 * Runs the real program with its proxy and a headless browser in a scratch desktop session, and
 * checks which files, log lines, requests and proxy settings come of it. The fixture creates the
 * media, certificates and configuration in a home of its own; a test may replace page.html, stores
 * its settings, starts Fetchora and lets the browser visit the local site. Settings and pages have
 * to be written before the process that reads them starts. Evidence comes from the site's output,
 * which is read piece by piece, from the log, which keeps growing, and from the download
 * directory.
 */
#include "core/os/process/process_table.h"
#include "core/settings/app_settings.h"
#include "core/settings/fetchora_settings.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"
#include "tests/radar/desktop/scratch_desktop.h"

#include <QTcpServer>

#include <csignal>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Twenty frames as a stream in pieces, and two certificates for the site: one that is trusted, one that
// isn't.
constexpr char make_site[] = R"(
ffmpeg -nostdin -v error -f lavfi -i testsrc=d=2:s=160x120:r=10 -c:v libx264 -b:v 99k -profile:v baseline \
    -pix_fmt yuv420p -g 10 -hls_time 1 -hls_playlist_type vod -hls_segment_type fmp4 -master_pl_name clip.m3u8 \
    variant.m3u8
new="-x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2"
host="-subj /CN=site -addext basicConstraints=CA:FALSE -addext subjectAltName=IP:127.0.0.1,DNS:localhost"
openssl req $new -subj /CN=authority -keyout authority.key -out authority.pem
openssl req $new $host -CA authority.pem -CAkey authority.key -keyout trusted.key -out trusted.pem
openssl req $new $host -keyout stranger.key -out stranger.pem
)";

// Only a script knows the stream, so yt-dlp finds nothing on the page.
constexpr char player_page[] = R"(<video muted></video><script>
const video = document.querySelector('video'), source = new MediaSource;
const named_in = async list => (await (await fetch(list)).text()).match(/\w+\.(m3u8|mp4|m4s)/g);
video.src = URL.createObjectURL(source);
video.onended = () => fetch('played');
source.onsourceopen = async () => {
  const buffer = source.addSourceBuffer('video/mp4; codecs="avc1.42c00a"');
  for (const piece of await named_in((await named_in('clip.m3u8?x=sesame'))[0])) {
    buffer.appendBuffer(await (await fetch(piece)).arrayBuffer());
    await new Promise(done => buffer.onupdateend = done);
  }
  source.endOfStream();
  video.play();
};
</script>)";

// A player that asks for everything again and again, each time with another query, and one film more.
constexpr char restless_page[] = R"(<script>(async () => {
  for (const count of [1, 2, 3, 4]) {
    const list = await (await fetch('clip.m3u8?_=' + count)).text();
    await fetch(list.match(/\w+\.m3u8/)[0] + '?_=' + count);
    await fetch('one/film.mp4?sig=' + count);
    await fetch('two/film.mp4?sig=' + count);
    await new Promise(done => setTimeout(done, 700));
  }
  fetch('played');
})();</script>)";

// It changes its address without loading a page, and its playlists can be had once.
constexpr char application_page[] = R"(<title>Kino</title><script>(async () => {
  const get = async place => (await fetch(place)).text();
  for (const film of [1, 2, 3, 4]) {
    if (film == 4)
      await get('/film-4.html');
    history.pushState(null, '', `/film-${film}.html`);
    const about = JSON.parse(await get(`/film-${film}.json`));
    await get(`/${film}/` + (await get(about.stream)).match(/\w+\.m3u8/)[0]);
    await new Promise(done => setTimeout(done, 1000));
  }
  await get('/5/' + (await get('/5/master.m3u8?once')).match(/\w+\.m3u8/)[0]);
  history.pushState(null, '', '/film-5.html'); // after its film has begun
  await get('/film-3.json');
  fetch('played');
})();</script>)";

// After a visit to the site, another one has the browser ask there for things that it has no business with.
// Without being told to, the browser sends no cookies along.
constexpr char hostile_page[] = R"(<script>
const site = 'https://127.0.0.1:' + location.port;
if (location.hostname == 'localhost') {
  for (const name of ['variant.m3u8?do=delete', 'none.m3u8?do=delete'])
    new Image().src = site + '/act.php/' + name;
  setTimeout(() => fetch('played'), 1000);
} else {
  location = site.replace('127.0.0.1', 'localhost') + '/page.html';
}
</script>)";

// Fetchora, tarnel and Chromium in a GNOME session of their own, whose user has a company's proxy.
class RadarTest : public ScratchDesktop {
protected:
    RadarTest()
    {
        // The environment is set before any process starts, since children inherit it. It makes
        // the test's own authority count for Fetchora and tarnel, while the browser isn't told of
        // it.
        qputenv("XDG_RUNTIME_DIR", path(".").toUtf8());
        qputenv("SSL_CERT_FILE", path("authority.pem").toUtf8());
        shell(make_site);
        write("page.html", player_page);
        // The port is chosen here so that the desktop's setting can later be recognised by its
        // number.
        write(".Fetchora6/proxy/tarnel.conf", "{\"listen_port\": " + port_ + '}');
        // Only loopback goes through the proxy, which is the reverse of the usual; so nothing leaves the
        // machine.
        shell("gsettings set org.gnome.system.proxy ignore-hosts \"['*', '<-loopback>']\"");
        set_company_proxy();
        // Read after the company's proxy has been set, because this is the state that has to come
        // back in the end.
        users_setting_ = gnome_setting();
        fetchora_.setProcessChannelMode(QProcess::ForwardedChannels);
    }

    ~RadarTest() override
    {
        // The browser is started through setsid and so leads a process group; the negative number
        // reaches its helper processes too. Without the check for a running browser, the number
        // would be 0 and the signal would hit the test's own group.
        if (browser_.processId() > 0)
            ::kill(-pid_t(browser_.processId()), SIGKILL);
        for (QProcess *process : {&browser_, &site_, &fetchora_}) {
            process->kill();
            process->waitForFinished();
        }
        // Comes after the end of Fetchora, which would start a killed tarnel again.
        kill_tarnel();
        if (HasFailure())
            std::puts(log().toUtf8().constData());
    }

    // The system picks the port. The server closes at the return, so another process can listen
    // there.
    static QByteArray free_port()
    {
        QTcpServer server;
        server.listen(QHostAddress::LocalHost);
        return QByteArray::number(server.serverPort());
    }

    // There is no window manager that would give a window the focus.
    void press(const QByteArray &window, const QByteArray &keys) const
    {
        // The window name is a pattern tied to the start of the title, so "Fetchora 6$" fits that
        // title alone. The search waits until such a window is visible, which lets a test press
        // keys right after the start.
        shell("xdotool search --sync --onlyvisible --name '^" + window +
              "' windowfocus --sync; xdotool key --delay 50 " + keys);
    }

    template <class T>
    static void store(SettingKey<T> key, const T &value)
    {
        // Writes with the program's own settings class, so the format is the one it reads. Loading
        // first keeps values that earlier calls have stored. Tests call it before the program
        // starts.
        TAppSettings settings(fetchora_settings(), settings_path(), [](int) {});
        settings.load();
        settings.commit_value(key, value);
        settings.save();
    }

    // It has to know the site's authority too. What the list of processes shows of it is written down.
    void bring_yt_dlp() const
    {
        // Stands in for the downloaded engine and passes everything on to the installed yt-dlp.
        // The option makes it use the system's certificates, and thereby SSL_CERT_FILE, instead of
        // a bundle of its own. The arguments are noted below the home, where a search for secrets
        // finds them too.
        write(".Fetchora6/engine/yt-dlp", "#!/bin/sh\necho \"$@\" >>$HOME/.Fetchora6/arguments\n"
                                          "SSL_CERT_FILE=$HOME/authority.pem exec /usr/bin/yt-dlp "
                                          "--compat-options no-certifi \"$@\"\n");
        shell("chmod +x .Fetchora6/engine/yt-dlp");
    }

    void start() { fetchora_.start(QStringLiteral(PROGRAM_DIR "/fetchora"), QStringList()); }

    void start_and_agree()
    {
        // With the mode stored beforehand, the program asks for consent as soon as it starts, and
        // Return agrees. An assertion that fails in here leaves only this method, not the test
        // that called it.
        store(setting::download_mode, EDownloadMode::Radar);
        start();
        press("Radar mode activation", "Return");
        ASSERT_TRUE(is_enabled(1));
    }

    QString log() const
    {
        // Before the first start there is no log; the command then succeeds with empty text.
        return QString::fromUtf8(shell("cat .local/state/ZEM/Fetchora6*.log 2>/dev/null || true"));
    }

    // For the nth time in this home.
    bool is_enabled(int times) const
    {
        // Log lines of earlier runs stay, so the count must match exactly: after the second
        // activation it is 2. The desktop's setting is read once after that, so it has to be in
        // place by the time the line is written.
        return wait_for([&] { return log().count("radar mode enabled"_L1) == times; }) &&
               gnome_setting().contains("https port " + port_);
    }

    bool setting_comes_back() const
    {
        // Both must hold at the same moment: the setting is the user's again and no tarnel of this
        // home is left to serve it.
        return wait_for([&] { return gnome_setting() == users_setting_ && tarnel() == 0; });
    }

    // The one of this home; others may run on the machine. After a crash one more may run for a moment, only
    // to restore the desktop's setting.
    pid_t tarnel() const
    {
        for (const RunningProcess &process : find_processes(QStringLiteral(PROGRAM_DIR "/tarnel"))) {
            // A process that only restores the setting doesn't count as the proxy.
            if (process.args.contains("-restore"_L1))
                continue;
            // The home's path in the environment tells this test's process from one that belongs
            // to another session on the machine.
            if (content(u"/proc/%1/environ"_s.arg(process.pid)).contains(path(".").toUtf8()))
                return process.pid;
        }
        return 0;
    }

    void kill_tarnel() const
    {
        // The check matters, because a signal to process 0 would go to the test's own group.
        if (const pid_t process = tarnel())
            ::kill(process, SIGKILL);
    }

    void browse(const QString &certificate, const QStringList &options = {})
    {
        site_.setWorkingDirectory(path("."));
        site_.start(u"python3"_s,
                    {QStringLiteral(SITE_SCRIPT), certificate, QString::fromLatin1(site_port_)});
        // The browser may start only once the site has written its first line; earlier it could
        // find nobody listening. That line is then taken away, so what is read later comes from
        // the visit.
        ASSERT_TRUE(wait_for([&] { return site_.canReadLine(); }));
        site_.readLine();
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(u"TMPDIR"_s, path(".")); // a killed browser leaves files there
        browser_.setProcessEnvironment(environment);
        // The program setsid replaces itself with the browser, so the process number kept here is
        // also that of the group. The resolver rule lets no name but the site's address be found,
        // which keeps the browser's own requests from going out.
        browser_.start(
            u"setsid"_s,
            u"chromium --headless --no-sandbox --disable-gpu --no-first-run --password-store=basic"_s.split(
                u' ')
                << u"--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1"_s
                << "--user-data-dir="_L1 + path("profile") << options
                << QString::fromLatin1("https://127.0.0.1:" + site_port_ + "/page.html"));
    }

    // Initialised before the constructor's body, which writes the number into tarnel's
    // configuration.
    const QByteArray port_ = free_port();
    const QByteArray site_port_ = free_port();
    // The proxy setting as it was before Fetchora touched it.
    QByteArray users_setting_;
    QProcess fetchora_;
    QProcess site_;
    QProcess browser_;
};

TEST_F(RadarTest, WhatTheBrowserPlaysArrivesAsAFile)
{
    bring_yt_dlp();
    store(setting::autostart_download, true);
    start();
    // Radar mode is switched on by keys in the window here, instead of being stored before the
    // start.
    press("Fetchora 6$", "shift+Tab space");
    press("Radar mode activation", "Return");
    ASSERT_TRUE(is_enabled(1));

    // The browser doesn't know the site's authority, so it plays only what tarnel signs.
    browse(u"trusted"_s);
    QByteArray requests;
    // Reading takes the output away, so it is collected. The page asks for "played" when the video
    // has ended, which proves that playing through the proxy works to the last piece.
    ASSERT_TRUE(wait_for([&] { return (requests += site_.readAll()).contains("/played"); }))
        << requests.data();
    ASSERT_TRUE(wait_for([&] { return QFile::exists(path("Documents/Fetchora/clip.mp4")); }));
    // Two seconds with 10 frames each. Fewer would mean that a piece is missing.
    EXPECT_EQ(shell("ffprobe -v error -count_frames -show_entries stream=nb_read_frames -of csv=p=0 "
                    "Documents/Fetchora/clip.mp4"),
              "20");
    EXPECT_EQ(log().count("Autodetected download"_L1), 1);
    EXPECT_EQ(shell("ls Documents/Fetchora"), "clip.mp4");
    // The word is in the query of the playlist's address, where sites put their secrets. Apart
    // from the page and the browser's profile, nothing in the home may contain it, neither the log
    // nor the noted arguments. As grep fails when it finds nothing, the command is made to
    // succeed.
    EXPECT_EQ(shell("grep -rl sesame . --exclude-dir=profile --exclude=page.html || true"), "");

    press("Fetchora 6$", "ctrl+q");
    EXPECT_TRUE(fetchora_.waitForFinished(60'000));
    EXPECT_EQ(fetchora_.exitCode(), 0);
    // Compared without waiting: a regular exit has to restore the setting before the process is
    // gone. The next line also waits for tarnel to end.
    EXPECT_EQ(gnome_setting(), users_setting_);
    EXPECT_TRUE(setting_comes_back());
}

TEST_F(RadarTest, WhatTheBrowserAsksForWithoutCookiesIsAskedForWithoutThem)
{
    bring_yt_dlp();
    write("page.html", hostile_page);
    store(setting::autostart_download, true);
    start_and_agree();
    browse(u"trusted"_s);
    QByteArray requests;
    // Counts the successful requests so far. Each call first adds what the site has written since
    // the last one.
    const auto times = [&](const QByteArray &name) {
        requests += site_.readAll();
        return requests.count("/act.php/" + name + " 200");
    };
    EXPECT_TRUE(wait_for([&] { return times("variant1.m4s") > 0; })) << requests.data();
    // The condition never holds, so this is a pause of three seconds in which an unwanted second
    // request would show up.
    wait_for([] { return false; }, 3s);
    // One request for each list is the browser's own. A second would repeat an address that
    // carries an action.
    for (const QByteArray &list : {"variant.m3u8?do=delete"_ba, "none.m3u8?do=delete"_ba})
        EXPECT_EQ(times(list), 1) << "the browser has shown what it is";
    for (const QByteArray &request : requests.split('\n'))
        EXPECT_FALSE(request.startsWith("/act.php/") && request.endsWith("member")) << request.data();
}

// The last two haven't played. What a visitor has written between the tags is for readers.
TEST_F(RadarTest, MembersFilmsComeAsTheirPageShowsThemAndNoCommentIsAskedFor)
{
    bring_yt_dlp();
    // One film under two names. The first has a resolution in its file name, which must not end up
    // in the name of the download.
    shell("ffmpeg -nostdin -v error -i clip.m3u8 -c copy 'Walk [1080p].mp4'; cp Walk* latest.mp4");
    // Looks like the configuration of a player but is ordinary text on every page. Asking for its
    // address would carry out an action in the visitor's name.
    const QByteArray comment =
        "<p>file: \"https://127.0.0.1:" + site_port_ + "/act.php/film.mp4?do=delete\"</p>";
    const struct {
        const char *name, *text, *next;
    } pages[] = {
        {"page.html", "<title>Walk</title><video autoplay muted src='Walk [1080p].mp4'></video>", "go"},
        {"go.html", "<title>Latest</title><video preload=none src=/go/latest.mp4></video>", "hls"},
        {"hls.html", "<title>Stream</title><video preload=none><source src=clip.m3u8></video>", "talk"},
        {"talk.html", "<title>Talk</title>", "played"}};
    // Every page leads to the next after two seconds: page, go, hls, talk and then played.html, a
    // request that marks the end of the tour.
    for (const auto &[name, text, next] : pages)
        write(name, text + comment + "<meta http-equiv=refresh content='2;" + next + ".html'>" +
                        QByteArray(300, ' '));
    store(setting::autostart_download, true);
    start_and_agree();
    browse(u"trusted"_s);
    const auto films = [this] { return shell("ls Documents/Fetchora 2>/dev/null || true"); };
    // Three names are separated by two line breaks, since the output comes without one at its end.
    EXPECT_TRUE(wait_for([&] { return films().count('\n') == 2; }));
    EXPECT_EQ(films(), "Latest.mp4\nStream.mp4\nWalk.mp4");
    QByteArray requests;
    EXPECT_TRUE(wait_for([&] { return (requests += site_.readAll()).contains("/played.html"); }));
    wait_for([] { return false; }, 3s);
    // Asked only after the tour and a pause, so that a late request is caught as well.
    EXPECT_FALSE((requests += site_.readAll()).contains("/act.php/")) << requests.data();
}

TEST_F(RadarTest, AMediumHasOneRowHoweverOftenItIsAskedFor)
{
    // The two files have the same name in different directories. They must count as two media,
    // while a changed query alone must not make a new one.
    shell("mkdir one two; cp clip.m3u8 one/film.mp4; cp variant.m3u8 two/film.mp4");
    write("page.html", restless_page);
    // The files are tiny and would fall below a minimum size.
    store(setting::radar_minimum_size_mb, qint64(0));
    start_and_agree();
    browse(u"trusted"_s);
    QByteArray requests;
    ASSERT_TRUE(wait_for([&] { return (requests += site_.readAll()).contains("/played"); }));
    // Four rounds ask for one stream and two files, so there must be three downloads, not twelve.
    EXPECT_TRUE(wait_for([&] { return log().contains("Autodetected download #3"_L1); }));
    wait_for([] { return false; }, 3s);
    // Has a meaning only after the pause, as the fourth round may still be under way when the
    // third download is logged.
    EXPECT_FALSE(log().contains("Autodetected download #4"_L1));
}

// The film lies behind a link that leads on, and the game's data may be one until they have come.
TEST_F(RadarTest, APageWithAFilmAndAGameLeavesOneRow)
{
    bring_yt_dlp();
    shell("ffmpeg -nostdin -v error -i clip.m3u8 -c copy film.mp4");
    // 20000 bytes that are no video, though only their content can tell.
    write("game.data", QByteArray("level").repeated(4000));
    write("page.html", "<title>Waves</title><video src='/go/film.mp4' autoplay muted></video>"
                       "<script>fetch('game.data')</script>" +
                           QByteArray(300, ' '));
    store(setting::radar_minimum_size_mb, qint64(0));
    store(setting::autostart_download, true);
    start_and_agree();
    browse(u"trusted"_s);
    // The row for the game's data has to be judged before rows are counted; otherwise a count of
    // one could be reached too early.
    ASSERT_TRUE(wait_for([&] { return log().contains("What the site has sent is no video"_L1); }));
    // A row keeps one progress file, so a single file means that the game's row is gone and the
    // film's is left.
    EXPECT_TRUE(
        wait_for([&] { return shell("find .local/share/ZEM -name '*.progress' | wc -l") == "1"; }, 1min));
    EXPECT_EQ(shell("ls Documents/Fetchora | wc -l"), "1");
}

TEST_F(RadarTest, TheFilmsOfAnApplicationAreCalledAsItCallsThem)
{
    bring_yt_dlp();
    // Every film gets a directory of its own, so the same piece names lead to five different
    // addresses.
    shell("for film in 1 2 3 4 5; do mkdir $film; cp *.m4s *.mp4 variant.m3u8 $film; cp clip.m3u8 "
          "$film/master.m3u8; done");
    // The title is found plainly in the first answer and nested in the second. The third and
    // fourth have none; for the fourth, the page film-4.html supplies it.
    write("film-1.json", R"({"title": "Two Roads", "stream": "/1/master.m3u8?once"})");
    write("film-2.json", R"({"film": {"title": {"rendered": "Waves"}}, "stream": "/2/master.m3u8?once"})");
    write("film-3.json", R"({"stream": "/3/master.m3u8?once"})");
    write("film-4.json", R"({"stream": "/4/master.m3u8?once"})");
    write("film-4.html", "<title>Rivers</title>" + QByteArray(300, ' '));
    write("page.html", application_page);
    store(setting::autostart_download, true);
    start_and_agree();
    browse(u"trusted"_s);
    const auto files = [&] { return shell("ls Documents/Fetchora 2>/dev/null || true"); };
    EXPECT_TRUE(wait_for([&] { return files().count('\n') == 4; }));
    // Films 3 and 5 have no title that belongs to them, so they are called by host and number. The
    // dots of the host are full-width characters in the file name. Film 5 must not take a name
    // from the data of film 3, which is asked for after it.
    EXPECT_EQ(files(), "127．0．0．1 - 3.mp4\n127．0．0．1 - 5.mp4\nRivers.mp4\nTwo Roads.mp4\nWaves.mp4");
    // A playlist can be had once, so a refusal would show that somebody asked for it again after
    // the browser.
    for (const QByteArray &request : site_.readAll().split('\n'))
        EXPECT_FALSE(request.contains("once 403")) << request.data();
}

TEST_F(RadarTest, ASiteThatNobodyTrustsDoesNotLoad)
{
    start_and_agree();
    // With this option the browser prints the page and ends by itself. The site has to be stopped
    // too, because the next call starts it anew on the same port with another certificate.
    const auto shown = [&](const QString &certificate) {
        browse(certificate, {u"--dump-dom"_s});
        browser_.waitForFinished(60'000);
        site_.kill();
        site_.waitForFinished();
        return browser_.readAllStandardOutput() + browser_.readAllStandardError();
    };
    // Comes first as the counterpart: if this page loads, a failure of the next can only be due to
    // its certificate.
    ASSERT_TRUE(shown(u"trusted"_s).contains("new MediaSource")) << "so the browser goes through tarnel";
    EXPECT_TRUE(shown(u"stranger"_s).contains("ERR_CERT_AUTHORITY_INVALID"));
    // Its first line was read by browse, so any further output would be a request that reached the
    // untrusted site.
    EXPECT_EQ(site_.readAll(), "");
}

TEST_F(RadarTest, TheDesktopsSettingComesBackAfterEveryEnd)
{
    start_and_agree();
    // Counts the activations over all runs, because the log isn't emptied in between. It ends at
    // 7: the first, four new starts and two restarts after a crash.
    int times = 1;
    const auto start_again = [&] {
        // The process object can start again only after the previous run has ended.
        fetchora_.waitForFinished(60'000);
        start();
        return is_enabled(++times);
    };

    // The window stays open here; leaving the mode is enough to bring the setting back.
    press("Fetchora 6$", "shift+Tab shift+Tab Left");
    ASSERT_TRUE(setting_comes_back()) << "another mode";

    fetchora_.terminate();
    // Starts again right after the end was asked for, without first checking the setting.
    ASSERT_TRUE(start_again());
    fetchora_.terminate();
    ASSERT_TRUE(setting_comes_back()) << "SIGTERM";

    ASSERT_TRUE(start_again());
    // Fetchora gets no chance to clean up, so the setting has to be restored from outside it.
    fetchora_.kill();
    ASSERT_TRUE(setting_comes_back()) << "the window is killed";

    ASSERT_TRUE(start_again());
    // Two crashes are each answered with a restart, and every one adds an activation to the log.
    for (int crash = 1; crash < 3; ++crash) {
        kill_tarnel();
        ASSERT_TRUE(is_enabled(++times)) << "it is started again, but not for ever";
    }
    // The third crash must not be followed by another start. The user gets the old setting back
    // instead of a proxy that nobody serves.
    kill_tarnel();
    ASSERT_TRUE(setting_comes_back()) << "tarnel dies";

    fetchora_.terminate();
    ASSERT_TRUE(start_again());
    ::kill(pid_t(fetchora_.processId()), SIGSTOP); // so that neither sees the other go
    // Fetchora is halted at this point and can't react to the end of tarnel. The kill that follows
    // works on a halted process too, so neither is left to restore the setting for the other.
    kill_tarnel();
    fetchora_.kill();
    ASSERT_TRUE(setting_comes_back()) << "both have crashed";
}

} // namespace
