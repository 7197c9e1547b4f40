/*
 * Builds a site whose pages are JSON documents that a yt-dlp plug-in returns as its result, so a
 * test decides which formats and lists yt-dlp sees. The suite's set-up makes the media files and
 * plug-ins; serve() then puts up a page, usually with what formats() or live_formats() say about
 * those files, and open() or analysed() makes an item of it. start_driver() runs the same kind of
 * download in a process of its own. The free functions call ffmpeg and ffprobe to make media and
 * to examine results.
 */
#include "tests/end_to_end/engine/site_test.h"

#include "core/files/file_content.h"

namespace {

// A player may be named by its id alone, also on pages that another extractor reads.
constexpr auto plugin = R"(from yt_dlp.extractor.common import InfoExtractor
class TestSiteIE(InfoExtractor):
    _NETRC_MACHINE = 'test_site'
    _VALID_URL = r'(?:test_site:|http://(?:127\.0\.0\.1|localhost):)(?P<port>[^/]+)/pages/(?P<id>\w+)'
    def _real_extract(self, url):
        if url.startswith('test_site:'):
            url = url.replace('test_site:', 'http://127.0.0.1:')
        user, password = self._get_login_info()
        headers = {'X-Login': f'{user}:{password}'} if user else {}
        headers['X-Cookies'] = ' '.join(self._get_cookies(url))
        page = self._download_json(url, self._match_id(url), headers=headers)
        is_list = self._yes_playlist(page.get('list_id'), page.get('film_id'))
        return page if is_list else page['entries'][0]
)";
constexpr auto other_plugin = R"(from yt_dlp.extractor.common import InfoExtractor
class TestOtherIE(InfoExtractor):
    _VALID_URL = r'http://localhost:(?P<id>\d+)/other'
    def _real_extract(self, url):
        return self.url_result(f'test_site:{self._match_id(url)}/pages/player')
)";

void add_media(const QString &folder)
{
    // ffmpeg applies options to the output that follows them, so one run makes four files: a
    // smaller clip, a WebM, the picture alone and the sound alone.
    run_ffmpeg(folder,
               u"-i clip.mp4 -s 160x120 -preset ultrafast small.mp4 "
               "-c:v libvpx -deadline realtime clip.webm -an -c copy video.mp4 -vn -c copy sound.m4a"_s);
    // Loops 99 times after the first pass, so 100 in all. The list size of 0 keeps every piece in
    // the list, where ffmpeg would otherwise drop the older ones; live_formats() needs them from
    // the start.
    run_ffmpeg(folder, u"-stream_loop 99 -i clip.mp4 -c copy -hls_time 1 -hls_list_size 0 air.m3u8"_s);
    ASSERT_TRUE(TFile::WriteBytes(folder + "/yt_dlp_plugins/extractor/test_site.py"_L1, plugin));
    ASSERT_TRUE(TFile::WriteBytes(folder + "/yt_dlp_plugins/extractor/test_other.py"_L1, other_plugin));
    // yt-dlp finds plug-ins as the package yt_dlp_plugins on Python's path, and programs started
    // from here inherit the variable.
    qputenv("PYTHONPATH", folder.toLocal8Bit());
}

} // namespace

void SiteTest::SetUpTestSuite()
{
    EngineTest::SetUpTestSuite();
    // small.mp4 is the sign that add_media() has run. Each suite derived from SiteTest comes
    // through here.
    if (!QFile::exists(media() + "/small.mp4"_L1))
        add_media(media());
}

void SiteTest::serve(const QString &name, QJsonObject page)
{
    for (const auto &member : {"id"_L1, "title"_L1})
        if (!page.contains(member))
            page[member] = name;
    // The handler keeps its own copy of the page; to change what is served, call serve() again.
    server.special["/pages/" + name.toUtf8()] = [page](const HttpRequest &) {
        return http_ok(QJsonDocument(page).toJson());
    };
}

// Gets the information without asking for the download. Whether the state was reached is left to
// the caller to check.
Tvideo_downloader &SiteTest::analysed(const QString &name)
{
    Tvideo_downloader &item = open(name);
    item.start_get_infos();
    reaches(item, yst_info_avail);
    return item;
}

QJsonArray SiteTest::formats(const QStringList &files) const
{
    QJsonArray list;
    for (const QString &file : files) {
        const bool is_webm = file.endsWith(".webm"_L1);
        // small.mp4 is announced as 480 x 360 (120 * 4 by 120 * 3) and the other pictures as 960 x
        // 720.
        const int height = file == "small.mp4"_L1 ? 120 : 240;
        QJsonObject format{{u"format_id"_s, file},
                           {u"url"_s, address(file)},
                           {u"ext"_s, file.endsWith(".m3u8"_L1) ? u"mp4"_s : file.section(u'.', 1)},
                           {u"acodec"_s, is_webm ? u"opus"_s : u"mp4a.40.2"_s},
                           {u"vcodec"_s, is_webm ? u"vp8"_s : u"avc1.42c00d"_s}};
        if (file.endsWith(".m3u8"_L1))
            format["protocol"_L1] = u"m3u8_native"_s;
        if (file.startsWith("video."_L1))
            format["acodec"_L1] = u"none"_s;
        if (file.startsWith("sound."_L1)) {
            format["vcodec"_L1] = u"none"_s;
        } else {
            // The page calls the larger one HD, so that presets tell them apart.
            format["height"_L1] = height * 3;
            format["width"_L1] = height * 4;
        }
        list += format;
    }
    return list;
}

QJsonArray SiteTest::live_formats(const QStringList &lists)
{
    const auto so_far = [this](const HttpRequest &request) {
        // The clock starts with the first request, not when the test prepares the page, and all
        // lists share it, so they grow in step.
        if (!on_air_.isValid())
            on_air_.start();
        const QByteArray all = content(media() + QString::fromUtf8(request.path));
        qsizetype end = all.indexOf("#EXTINF");
        // `end` begins at the first piece and moves on by one for each that is on air. At 0 ms
        // that makes 3 steps, to the start of the fourth piece, so three are served; at 1000 ms it
        // is five. As the cut comes before a later piece, the closing mark of the list is left out
        // and the stream appears to go on.
        for (qint64 pieces = 3 + on_air_.elapsed() / 500; pieces > 0 && end >= 0; --pieces)
            end = all.indexOf("#EXTINF", end + 1);
        return http_ok(all.left(end));
    };
    for (const QString &list : lists)
        server.special['/' + list.toUtf8()] = so_far;
    return formats(lists);
}

QStringList SiteTest::all_in(const QString &folder)
{
    return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
}

bool SiteTest::is_same(const QString &path, const QString &served_file)
{
    return content(path) == content(media() + u'/' + served_file);
}

std::unique_ptr<QProcess> SiteTest::start_driver(const QString &name, const QStringList &options)
{
    const ItemStorage &storage = repo.surroundings().storage;
    auto driver = std::make_unique<QProcess>();
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // A runtime directory has to belong to the user alone, hence the permissions. It keeps the
    // driver apart from the session of whoever runs the tests.
    QDir().mkdir(runtime_folder(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    for (const QString &variable : {u"XDG_RUNTIME_DIR"_s, u"TMPDIR"_s})
        environment.insert(variable, runtime_folder());
    driver->setProcessEnvironment(environment);
    // Errors show up in the output of the test, while standard output stays readable through the
    // returned process. Destroying that object kills a driver that is still running.
    driver->setProcessChannelMode(QProcess::ForwardedErrorChannel);
    driver->start(QStringLiteral(DRIVER),
                  QStringList{storage.working_folder, storage.target_folder, address(u"pages/"_s + name)} +
                      options);
    EXPECT_TRUE(driver->waitForStarted());
    return driver;
}

bool SiteTest::ends(const QProcess &program)
{
    // waitForFinished() would block this thread without running its event loop.
    return eventually([&] { return program.state() == QProcess::NotRunning; });
}

// The arguments are split at each space, so none may contain one. Paths are relative to the
// folder. A failed ASSERT leaves only this function; the caller goes on.
void run_ffmpeg(const QString &folder, const QString &arguments)
{
    QProcess ffmpeg;
    ffmpeg.setWorkingDirectory(folder);
    ffmpeg.setProcessChannelMode(QProcess::ForwardedChannels);
    ffmpeg.start(u"ffmpeg"_s, (u"-nostdin -y -v error "_s + arguments).split(u' '));
    ASSERT_TRUE(ffmpeg.waitForFinished(-1) && ffmpeg.exitCode() == 0);
}

// Stream specifier "V" leaves out attached pictures such as covers. Without output the result is
// 0.
int count_frames(const QString &path)
{
    QProcess ffprobe;
    ffprobe.start(
        u"ffprobe"_s,
        u"-v error -count_frames -select_streams V -of csv=p=0 -show_entries stream=nb_read_frames"_s.split(
            u' ')
            << path);
    EXPECT_TRUE(ffprobe.waitForFinished(-1));
    return ffprobe.readLine().trimmed().split(',').first().toInt();
}

// ffprobe lists related names together, "mov,mp4,m4a,..." for an MP4 file, and the first is taken:
// "mov" for MP4, "matroska" for WebM.
QString container_of(const QString &path)
{
    const QJsonObject facts = probe(path);
    return facts["format"_L1]["format_name"_L1].toString().section(u',', 0, 0);
}
