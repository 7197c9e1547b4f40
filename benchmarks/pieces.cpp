// A stream of many pieces from a server that takes its time, as far servers do.

#include "engine/repository/download_repo.h"
#include "tests/core/wait_for.h"

#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Port 0 lets the system choose a free port, which is printed as the first line and flushed at
// once, because output to a pipe would otherwise stay in a buffer. Each GET waits 0.1 seconds in a
// thread of its own, so the delays of parallel requests overlap.
const auto slow_server = uR"(
import http.server, time
class Slow(http.server.SimpleHTTPRequestHandler):
    def do_GET(self):
        time.sleep(0.1)
        super().do_GET()
server = http.server.ThreadingHTTPServer(('127.0.0.1', 0), Slow)
print(server.server_port, flush=True)
server.serve_forever()
)"_s;

// Made at the first use, since Qt wants an application before anything else.
struct Site {
    int argument_count = 0;
    QCoreApplication application{argument_count, nullptr};
    QTemporaryDir media;
    QProcess server;
    QString address;
    Engines engines;

    Site()
    {
        // At the source's 25 frames a second, `-g 25` sets a key frame each second, where a piece
        // can be cut. The 200 seconds thus become about 200 pieces, whose delays alone add up to
        // 20 seconds if they are fetched one by one.
        QProcess::execute(u"ffmpeg"_s,
                          u"-v error -f lavfi -i testsrc2=s=160x120:d=200 -preset ultrafast -g 25 "
                          "-hls_time 1 -hls_playlist_type vod"_s.split(u' ')
                              << media.filePath(u"clip.m3u8"_s));
        // The Python handler serves its current folder, so this must be set before the start.
        server.setWorkingDirectory(media.path());
        server.start(u"python3"_s, {u"-c"_s, slow_server});
        // The port is known only once the server has printed its line.
        server.waitForReadyRead();
        address = u"http://127.0.0.1:%1/clip.m3u8"_s.arg(server.readLine().trimmed().toInt());
        bool is_ready = false;
        engines.find_engines(false, [&](bool) { is_ready = true; });
        wait_for([&] { return is_ready; });
    }
    ~Site()
    {
        // The server runs for ever, so it is killed, and waited for before its QProcess and the
        // media folder are destroyed.
        server.kill();
        server.waitForFinished();
    }
};

Site &site()
{
    static Site site;
    return site;
}

void pieces_by_hand(benchmark::State &state)
{
    const QString address = site().address;
    for (auto _ : state) {
        const QTemporaryDir folder;
        if (QProcess::execute(u"yt-dlp"_s,
                              {u"--ignore-config"_s, u"-q"_s, u"-P"_s, folder.path(), address}) != 0)
            state.SkipWithError("yt-dlp failed");
    }
}

// From the address to the finished file, all waits included.
void pieces_by_engine(benchmark::State &state)
{
    const auto as_it_is = [](const QString &text) { return text; };
    // One repository serves all iterations, so its folders are set anew before each download is
    // created.
    TDownloadRepo repo(site().engines, as_it_is, as_it_is);
    for (auto _ : state) {
        const QTemporaryDir folder;
        repo.surroundings().storage.working_folder = folder.filePath(u"work"_s);
        repo.surroundings().storage.target_folder = folder.filePath(u"target"_s);
        Tvideo_downloader &item = *repo.create_downloader({.url = site().address}).item;
        item.set_autostart(true);
        // The wait has a limit of 120 seconds, after which the run is reported as not done.
        if (!wait_for([&] { return item.state() == yst_done; }, 120s))
            state.SkipWithError("not done");
    }
}

BENCHMARK(pieces_by_hand)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(pieces_by_engine)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
