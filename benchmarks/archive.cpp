/*
 * Times how long the system's `tar` and the project's own readers take to unpack the same .tar.xz.
 * Each benchmark hands a callable to one template, which makes the target folder, times the
 * callable, then checks and clears the result with the clock stopped. The archive is built at the
 * first use and shared by both, before either timed loop begins.
 */
#include "core/archive/tar_reader.h"
#include "core/archive/xz_reader.h"

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>
#include <sys/resource.h>

using namespace Qt::StringLiterals;

// TMPDIR chooses the disk.

namespace {

// 200 MB of real programs, like an engine's update: one large file and two thousand small ones.
struct Archive {
    QTemporaryDir folder;
    QString path = folder.filePath(u"archive.tar.xz"_s);

    Archive()
    {
        // With `sh -c` the folder arrives as $0. The last 60,000,000 bytes are split into files of
        // 30,000 bytes, which makes 2,000; three-letter suffixes are needed, since two letters
        // give only 676 names.
        const QString script = uR"(cd "$0"; mkdir tree; cd tree
            cat /usr/lib/*/*.so.* /usr/bin/* 2>/dev/null | head -c 200000000 >large
            tail -c 60000000 large | split -a 3 -b 30000; truncate -s 140000000 large
            tar -c . | xz -1 -T0 >../archive.tar.xz; rm ./*)"_s;
        QProcess::execute(u"sh"_s, {u"-ec"_s, script, folder.path()});
    }
};

template <class Unpack>
void unpack_200_megabytes(benchmark::State &state, const Unpack &unpack, const Archive &archive)
{
    const QString target = archive.folder.filePath(u"target"_s);
    for (auto _ : state) {
        QDir().mkdir(target);
        const bool succeeded = unpack(archive.path, target);
        state.PauseTiming();
        if (!succeeded || QFile(target + "/large"_L1).size() != 140'000'000)
            state.SkipWithError("it is not unpacked");
        QDir(target).removeRecursively();
        state.ResumeTiming();
    }
}

const Archive &the_archive()
{
    static const Archive archive;
    return archive;
}

void unpack_with_tar(benchmark::State &state)
{
    const auto unpack = [](const QString &archive, const QString &target) {
        return QProcess::execute(u"tar"_s, {u"-xJf"_s, archive, u"-C"_s, target}) == 0;
    };
    unpack_200_megabytes(state, unpack, the_archive());
}

void unpack_with_ours(benchmark::State &state)
{
    const auto unpack = [](const QString &archive, const QString &target) {
        TXZFileReaderStream stream(archive);
        return TTarBallReader(stream).extract(target).complete();
    };
    unpack_200_megabytes(state, unpack, the_archive());
    rusage usage;
    ::getrusage(RUSAGE_SELF, &usage);
    // Linux gives ru_maxrss in kilobytes. It is the peak of the whole process so far, so an
    // earlier benchmark in the same run can raise it.
    state.counters["peak_MB"] = usage.ru_maxrss / 1024.;
}

BENCHMARK(unpack_with_tar)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(unpack_with_ours)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
