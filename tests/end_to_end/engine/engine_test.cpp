/*
 * Provides what the engine tests share: generated media, one search for the engines, and a
 * repository that works in the folders of the fixture. Engines and media are made once per process
 * because they are slow to get, while the repository belongs to the single test. Helpers add an
 * item by its address, wait for a state and read results back with ffprobe. When a wait fails, the
 * item's error and log are printed with it.
 */
#include "tests/end_to_end/engine/engine_test.h"

using namespace Qt::StringLiterals;

namespace {

QByteArray run(const QString &program, const QString &arguments, const QString &folder = {})
{
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.setWorkingDirectory(folder);
    // Arguments are split at each space, so no single value may contain one.
    process.start(program, arguments.split(u' '));
    EXPECT_TRUE(process.waitForFinished(-1) && process.exitCode() == 0) << arguments.toStdString();
    return process.readAllStandardOutput();
}

void make_media(const QString &folder)
{
    const auto ffmpeg = [&](const QString &arguments) {
        run(u"ffmpeg"_s, u"-nostdin -v error "_s + arguments, folder);
    };
    // A key frame every 25 pictures is one a second, which lets the copies below be cut into
    // pieces of 1 second without encoding. This clip comes first, as the other media are made from
    // it.
    ffmpeg(u"-f lavfi -i testsrc2=size=320x240:rate=25 -f lavfi -i sine=frequency=440 -t 3 -c:v libx264 "
           "-preset ultrafast -b:v 3M -pix_fmt yuv420p -g 25 -c:a aac clip.mp4"_s);
    ffmpeg(u"-i clip.mp4 -c copy -f dash -seg_duration 1 clip.mpd"_s);
    ffmpeg(u"-i clip.mp4 -c copy -f hls -hls_time 1 -hls_playlist_type vod clip.m3u8"_s);
    ffmpeg(u"-i clip.mp4 -frames:v 1 cover.jpg"_s);
    QFile::copy(folder + "/clip.mp4"_L1, folder + "/other.mp4"_L1);

    put(folder + "/en.vtt"_L1, "WEBVTT\n\n00:00.000 --> 00:02.000\nHello\n");
    put(folder + "/fr.vtt"_L1, "WEBVTT\n\n00:00.000 --> 00:02.000\nBonjour\n");
    put(folder + "/subtitles.html"_L1, "<title>Two languages</title><video src='clip.mp4' poster='cover.jpg'>"
                                       "<track kind='subtitles' srclang='en' src='en.vtt'>"
                                       "<track kind='subtitles' srclang='fr' src='fr.vtt'></video>");
    put(folder + "/playlist.html"_L1,
        "<title>Two clips</title><video src='clip.mp4'></video><video src='other.mp4'></video>");
    // The title holds characters that are awkward in file names: a colon, a percent sign, tags, a
    // slash and a tilde.
    put(folder + "/hostile.html"_L1, "<title>Trial and Error: 50% &lt;b&gt;off&lt;/b&gt; / ~root</title>"
                                     "<video src='clip.mp4'></video>");
    put(folder + "/text.html"_L1, "<title>Text</title><p>Nothing to see here.</p>");
}

} // namespace

void EngineTest::SetUpTestSuite()
{
    media();
    bool is_over = false;
    engines().find_engines(true, [&](bool found) {
        EXPECT_TRUE(found);
        is_over = true;
    });
    // The callback writes to a local variable, so the search has to be over before this function
    // returns.
    ASSERT_TRUE(eventually([&] { return is_over; }));
}

Engines &EngineTest::engines()
{
    static Engines engines;
    return engines;
}

QString EngineTest::media()
{
    static const QTemporaryDir folder;
    // A static is initialised once, so the media are made at the first call only; the comma turns
    // the void call into a value.
    static const bool is_made = (make_media(folder.path()), true);
    return is_made ? folder.path() : QString();
}

EngineTest::EngineTest()
    : repo(
          engines(), [](const QString &text) { return text; }, [](const QString &text) { return text; })
{
    use_folder(folder.path());
    // The question is only noted for the test to look at; nothing is answered here.
    repo.surroundings().ask_target = [this](Tvideo_downloader &, const TargetProblem &asked) {
        problem = asked;
    };
}

void EngineTest::use_folder(const QString &path)
{
    repo.surroundings().storage.working_folder = path + "/work"_L1;
    repo.surroundings().storage.target_folder = path + "/target"_L1;
}

Tvideo_downloader &EngineTest::add(const QString &file)
{
    return *repo.create_downloader({.url = address(file)}).item;
}

bool EngineTest::reaches(const Tvideo_downloader &item, eydl_state state)
{
    // An error state ends the wait early, so a failed download need not run into the time limit.
    const bool reached = eventually([&] { return item.state() == state || in_error_state(item.state()); });
    // Reports a wrong state together with the log, so callers need not explain a failure
    // themselves.
    EXPECT_EQ(item.state(), state) << story(item);
    return reached && item.state() == state;
}

std::string story(const Tvideo_downloader &item)
{
    QStringList lines{item.error()};
    for (const TrawLogEntry &entry : item.raw_log())
        lines += rawlog_entry_text(entry);
    return lines.join(u'\n').toStdString();
}

QJsonObject probe(const QString &path)
{
    QProcess ffprobe;
    ffprobe.start(u"ffprobe"_s,
                  {u"-v"_s, u"error"_s, u"-of"_s, u"json"_s, u"-show_format"_s, u"-show_streams"_s, path});
    EXPECT_TRUE(ffprobe.waitForFinished(-1));
    // Output that is not JSON gives an empty object, so lookups in it yield empty values.
    return QJsonDocument::fromJson(ffprobe.readAllStandardOutput()).object();
}

QByteArray all_command_lines()
{
    QByteArray all;
    // In /proc the folders whose names begin with a digit are those of the processes.
    for (const QString &process : QDir(u"/proc"_s).entryList({u"[0-9]*"_s}, QDir::Dirs))
        all += content(u"/proc/%1/cmdline"_s.arg(process));
    return all;
}
