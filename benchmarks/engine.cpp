/*
 * Measures the download engine as a whole: a single download beside the `yt-dlp` command, the
 * opening of a long playlist, and the loading of many stored items. One shared workshop holds the
 * application, a local HTTP server and the engines, and each benchmark makes its repositories from
 * it on temporary folders. Besides the total time, the playlist and loading cases report the
 * longest stretch that the event loop worked without returning, which is how long a user interface
 * would stand still.
 */
#include "engine/repository/download_repo.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <ctime>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

// A playlist of 5,000 addresses.
QByteArray feed()
{
    QByteArray titles;
    for (int index = 0; index < 5000; ++index) {
        const QByteArray number = QByteArray::number(index);
        titles +=
            "<item><title>Clip " + number + "</title><link>http://127.0.0.1/" + number + "</link></item>";
    }
    return "<?xml version='1.0'?><rss version='2.0'><channel><title>Clips</title>" + titles +
           "</channel></rss>";
}

// 4 MB of sound.
QByteArray song()
{
    // The sine source gives 44,100 mono samples a second, two bytes each in a WAV file, so 47
    // seconds make 47 * 44,100 * 2 = 4,145,400 bytes.
    QProcess ffmpeg;
    ffmpeg.start(u"ffmpeg"_s, u"-v error -f lavfi -i sine -t 47 -f wav -"_s.split(u' '));
    ffmpeg.waitForFinished();
    return ffmpeg.readAllStandardOutput();
}

// What all runs share. It is made at the first use, since Qt wants an application before anything else.
struct Workshop {
    // QCoreApplication keeps a reference to this count, so it must be declared before the
    // application and outlive it.
    int argument_count = 0;
    QCoreApplication application{argument_count, nullptr};
    HttpServer server{[](const HttpRequest &request) {
        if (request.path == "/feed.xml")
            return http_ok(feed());
        // Made at the first request for anything but the feed. That request waits for ffmpeg, and
        // later ones get the same bytes.
        static const QByteArray media = song();
        return http_answer(
            "200 OK",
            "Content-Type: audio/wav\r\nContent-Length: " + QByteArray::number(media.size()) + "\r\n", media);
    }};
    Engines engines;

    Workshop()
    {
        bool is_ready = false;
        // The result comes through a callback, so the constructor waits for it. Repositories made
        // from this workshop then start with a search that has already reported back.
        engines.find_engines(false, [&](bool) { is_ready = true; });
        wait_for([&] { return is_ready; });
    }
};

Workshop &workshop()
{
    static Workshop workshop;
    return workshop;
}

std::unique_ptr<TDownloadRepo> make_repo(const QTemporaryDir &folder)
{
    // Both ciphers of the repository return their text unchanged, so no encryption is part of what
    // is measured.
    const TextCipher plain = [](const QString &text) { return text; };
    auto repo = std::make_unique<TDownloadRepo>(workshop().engines, plain, plain);
    repo->surroundings().storage.working_folder = folder.path();
    repo->surroundings().storage.target_folder = folder.filePath(u"target"_s);
    return repo;
}

double seconds_since(std::chrono::steady_clock::time_point start)
{
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// How long this thread has worked, whatever else the machine does.
double thread_seconds()
{
    timespec time = {};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// Runs the event loop, and tells how long it ever worked without a pause.
template <class Condition>
double longest_stretch(Condition is_over)
{
    double longest = 0;
    while (!is_over()) {
        // One call of processEvents() counts as one stretch. Processor time of this thread is
        // used, so a moment when the system runs something else does not look like a pause; time
        // spent blocked is not counted either. The loop has no time limit and ends only when the
        // condition holds.
        const double start = thread_seconds();
        QCoreApplication::processEvents();
        longest = std::max(longest, thread_seconds() - start);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return longest;
}

// The two commands that a person would type.
void download_by_hand(benchmark::State &state)
{
    const QString address = workshop().server.url(u"/clip.wav"_s).toString();
    for (auto _ : state) {
        const QTemporaryDir folder;
        // The first command only prints the information as JSON, the second downloads. Both work
        // in the temporary folder, so their files vanish with it after each iteration.
        for (const QStringList &arguments : {QStringList{u"-J"_s, address}, QStringList{address}}) {
            QProcess command;
            command.setWorkingDirectory(folder.path());
            command.start(u"yt-dlp"_s, QStringList{u"--ignore-config"_s} + arguments);
            if (!wait_for([&] { return command.state() == QProcess::NotRunning; }) || command.exitCode() != 0)
                state.SkipWithError("yt-dlp failed");
        }
    }
}

// From the address to the finished file, without the second that each of the two jobs waits.
void download_by_engine(benchmark::State &state)
{
    // Taken off each measured time: a download that ends after 2.6 seconds is reported as 0.6. It
    // must be changed together with the waits of the jobs, or the result is shifted.
    constexpr double waits = 2;
    const QString address = workshop().server.url(u"/clip.wav"_s).toString();
    for (auto _ : state) {
        const QTemporaryDir folder;
        // Declared after the folder, so it is destroyed first, while its files still exist.
        const auto repo = make_repo(folder);
        const auto start = std::chrono::steady_clock::now();
        Tvideo_downloader &item = *repo->create_downloader({.url = address}).item;
        item.set_autostart(true);
        if (!wait_for([&] { return item.state() == yst_done; }))
            state.SkipWithError("not done");
        state.SetIterationTime(seconds_since(start) - waits);
    }
}

// As large sites have them: with 40 formats and 150 languages it takes 420 KB.
QJsonObject page_with(int format_count, int caption_count)
{
    QJsonArray formats;
    for (int index = 0; index < format_count; ++index)
        formats += QJsonObject{{u"format_id"_s, QString::number(index)},
                               {u"ext"_s, u"mp4"_s},
                               {u"vcodec"_s, u"avc1.640028"_s},
                               {u"acodec"_s, u"none"_s},
                               {u"width"_s, 1920},
                               {u"height"_s, 1080},
                               {u"url"_s, u"https://media.example.com/"_s + QString(700, u'x')}};
    QJsonArray files;
    // Each language gets these seven files, so 150 languages hold 1,050 addresses of over 300
    // characters. They make up most of the page; the 40 formats add only some 34 KB.
    for (const QString &extension : u"json3 srv1 srv2 srv3 ttml srt vtt"_s.split(u' '))
        files += QJsonObject{{u"ext"_s, extension},
                             {u"name"_s, u"A language"_s},
                             {u"url"_s, u"https://text.example.com/"_s + QString(300, u'x')}};
    QJsonObject captions;
    for (int index = 0; index < caption_count; ++index)
        captions[u"l%1"_s.arg(index)] = files;
    return {{u"_type"_s, u"video"_s},
            {u"formats"_s, formats},
            {u"automatic_captions"_s, captions},
            {u"creation_timestamp"_s, QDateTime::currentSecsSinceEpoch()}};
}

// Leaves one .info file for each item in the folder, named by the hash of its address, so that a
// later repository can load them as its cache. The page is taken by value, because id, title and
// address are changed for each item.
void store_items(const QTemporaryDir &folder, int count, QJsonObject page, bool was_started)
{
    const auto repo = make_repo(folder);
    for (int index = 0; index < count; ++index) {
        page[u"id"_s] = page[u"title"_s] = u"clip %1"_s.arg(index);
        const TFullRequest request{.url = u"https://example.com/%1"_s.arg(index)};
        page[u"webpage_url"_s] = request.url;
        QFile file(folder.filePath(request.build_url_hash() + ".info"_L1));
        if (file.open(QIODevice::WriteOnly))
            file.write(QJsonDocument(page).toJson(QJsonDocument::Compact));
        // Closed before the repository is asked about this address, so that the whole page is in
        // the file by then.
        file.close();
        repo->create_downloader(request).item->delete_item(false, false);
        if (was_started)
            repo->surroundings().storage.load(request.build_url_hash());
        // No event loop runs in here, so objects given to deleteLater() would pile up over as many
        // as 10,000 rounds. This deletes them after each item.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

// Of the whole program.
double resident_megabytes()
{
    QFile sizes(u"/proc/self/statm"_s);
    // The second field of statm is the number of resident pages. With pages of 4,096 bytes, 50,000
    // of them give 204.8 MB. If the file can't be opened or the field is missing, the result is 0.
    const double pages = sizes.open(QIODevice::ReadOnly) ? sizes.readAll().split(' ').value(1).toDouble() : 0;
    return pages * double(::sysconf(_SC_PAGESIZE)) / 1e6;
}

// So many items, formats and caption languages, and whether an earlier start has seen them. For the memory,
// run one case alone.
void load_stored_items(benchmark::State &state)
{
    // Makes the application before the folder and the stored items, not somewhere in the midst of
    // them.
    workshop();
    const int count = int(state.range(0));
    const QTemporaryDir folder;
    store_items(folder, count, page_with(int(state.range(1)), int(state.range(2))), state.range(3) != 0);

    double longest_pause = 0;
    for (auto _ : state) {
        const auto repo = make_repo(folder);
        // Minus one means that no answer has come. A reported 0 thus ends the wait too, and is
        // then counted as missing items.
        int loaded = -1;
        // Connected before the loading starts, so that the signal can't be missed however early it
        // comes.
        QObject::connect(repo.get(), &TDownloadRepo::OnCachedEnd, [&](int items) { loaded = items; });
        repo->load_cache();
        longest_pause = std::max(longest_pause, longest_stretch([&] { return loaded >= 0; }));
        if (loaded != count)
            state.SkipWithError("items are missing");
        // Read while the repository still holds its items. A later iteration overwrites the value.
        state.counters["resident_mb"] = resident_megabytes();
    }
    state.counters["longest_pause_ms"] = longest_pause * 1000;
}

void open_playlist(benchmark::State &state)
{
    const QString address = workshop().server.url(u"/feed.xml"_s).toString();
    double longest_pause = 0;
    for (auto _ : state) {
        const QTemporaryDir folder;
        const auto repo = make_repo(folder);
        Tvideo_downloader &item = *repo->create_downloader({.url = address}).item;
        // Only the information is fetched. The state yst_info_avail ends the wait, and the 5,000
        // titles of the feed must then be entries of this one item.
        item.start_get_infos();
        longest_pause =
            std::max(longest_pause, longest_stretch([&] { return item.state() == yst_info_avail; }));
        if (item.entry_count() != 5000)
            state.SkipWithError("titles are missing");
    }
    state.counters["longest_pause_ms"] = longest_pause * 1000;
}

BENCHMARK(download_by_hand)->UseRealTime()->Unit(benchmark::kMillisecond);
// Manual time is what makes the value from SetIterationTime() count; the making of the folder and
// the repository stays outside it.
BENCHMARK(download_by_engine)->UseManualTime()->Unit(benchmark::kMillisecond);
BENCHMARK(open_playlist)->UseRealTime()->Unit(benchmark::kMillisecond);
// The arguments are items, formats, languages and whether they were started before. At 420 KB a
// page, the first two cases read about 420 MB; the third has ten times the items, but small pages
// without captions. Each case runs once, as its preparation is long and a repeated load would blur
// the memory figure.
BENCHMARK(load_stored_items)
    ->Args({1000, 40, 150, true})
    ->Args({1000, 40, 150, false})
    ->Args({10'000, 20, 0, true})
    ->Iterations(1)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

} // namespace
