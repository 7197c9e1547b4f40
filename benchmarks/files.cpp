/*
 * Compares the project's file copy with `cp`, and its directory listing with `find`. The copies
 * share one source file of 1 GB, the listings one tree of 100,000 empty files; each is built at
 * the first use and removed when the program ends. Every benchmark passes a callable to a template
 * that checks the outcome, so a copy of the wrong size or a short list is reported as an error
 * instead of a fast time.
 */
#include "core/files/directory.h"
#include "core/files/file_operations.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

// TMPDIR chooses the disk.

namespace {

struct LargeFile {
    QTemporaryDir folder;
    // The paths are built from `folder`, so they must stay declared after it.
    QString source = folder.filePath(u"source"_s);
    QString target = folder.filePath(u"target"_s);

    LargeFile()
    {
        QFile file(source);
        file.open(QIODevice::WriteOnly);
        // Each megabyte is filled with one value, which repeats after 256 of them, so that most of
        // the file is not zeros.
        for (int megabyte = 0; megabyte < 1024; ++megabyte)
            file.write(QByteArray(1024 * 1024, char(megabyte)));
    }
};

template <class Copy>
void copy_one_gigabyte(benchmark::State &state, const Copy &copy)
{
    static const LargeFile file;
    for (auto _ : state) {
        copy(file.source, file.target);
        state.PauseTiming();
        // The copy is removed outside the timed part, so that each iteration writes a new file. A
        // failed removal counts as an error too, since the next copy would meet an old target.
        if (QFile(file.target).size() != 1024 * 1024 * 1024 || !QFile::remove(file.target))
            state.SkipWithError("there is no copy");
        state.ResumeTiming();
    }
}

void copy_with_cp(benchmark::State &state)
{
    copy_one_gigabyte(state, [](const QString &source, const QString &target) {
        QProcess::execute(u"cp"_s, {source, target});
    });
}

void copy_with_ours(benchmark::State &state)
{
    copy_one_gigabyte(state,
                      [](const QString &source, const QString &target) { TFile::Copy(source, target); });
}

constexpr int file_count = 100'000;

struct Tree {
    QTemporaryDir folder;

    Tree()
    {
        for (int i = 0; i < file_count; ++i) {
            // File 12,345 goes to folder 1/23: 12,345 / 10,000 is 1, and 123 % 100 is 23. That
            // makes 10 outer folders with 100 inner ones, each with 100 files; the inner folder is
            // made at its first file.
            const QString parent = folder.filePath(u"%1/%2"_s.arg(i / 10'000).arg(i / 100 % 100));
            if (i % 100 == 0)
                QDir().mkpath(parent);
            QFile(parent + u"/video %1.mp4"_s.arg(i)).open(QIODevice::WriteOnly);
        }
    }
};

template <class List>
void list_files(benchmark::State &state, const List &list)
{
    static const Tree tree;
    for (auto _ : state)
        if (list(tree.folder.path()) != file_count)
            state.SkipWithError("files are missing");
}

// Its list goes nowhere.
void list_with_find(benchmark::State &state)
{
    list_files(state, [](const QString &folder) {
        QProcess find;
        find.setStandardOutputFile(QProcess::nullDevice());
        find.start(u"find"_s, {folder, u"-type"_s, u"f"_s});
        // Nothing is counted here: success stands for the full number, so only the walk by `find`
        // is timed.
        return find.waitForFinished() && find.exitCode() == 0 ? file_count : 0;
    });
}

void list_with_find_and_read_it(benchmark::State &state)
{
    list_files(state, [](const QString &folder) {
        QProcess find;
        find.start(u"find"_s, {folder, u"-type"_s, u"f"_s});
        find.waitForFinished();
        // The output ends with a line break, which would give one empty part too many if empty
        // parts were kept.
        return QString::fromUtf8(find.readAll()).split(u'\n', Qt::SkipEmptyParts).size();
    });
}

void list_with_ours(benchmark::State &state)
{
    list_files(state, [](const QString &folder) { return TDirectory::GetFiles(folder, u"*", true).size(); });
}

BENCHMARK(copy_with_cp)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(copy_with_ours)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(list_with_find)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(list_with_find_and_read_it)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(list_with_ours)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
