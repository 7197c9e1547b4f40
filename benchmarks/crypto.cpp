/*
 * Compares the project's checksums and hashes with the `openssl` command on a 256 MB file, and
 * with `memcpy` on buffers in memory. The file is made once and shared by all file benchmarks,
 * while each buffer benchmark fills its own bytes before the loop. All of them report bytes
 * processed, so results for different sizes can be compared as rates.
 */
#include "core/crypto/crc.h"
#include "core/crypto/fast_hash.h"
#include "core/crypto/hash.h"

#include <QProcess>
#include <QTemporaryFile>

#include <benchmark/benchmark.h>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype file_size = 256 << 20;

// A file in the page cache, so that the digest is what takes the time.
QTemporaryFile &large_file()
{
    static QTemporaryFile file;
    // The file stays open after the first call, so later calls skip the filling and return the
    // same file.
    if (!file.isOpen() && file.open()) {
        const QByteArray piece(1 << 20, 'x');
        while (file.size() < file_size)
            file.write(piece);
        // Readers open the file anew by its name, so bytes still in this object's buffer would be
        // missing for them.
        file.flush();
    }
    return file;
}

void hash_file(benchmark::State &state, QStringView algorithm)
{
    QFile file(large_file().fileName());
    for (auto _ : state) {
        // A finalized hash is not reused: each iteration looks up a new one, and that lookup is
        // part of the time.
        const std::unique_ptr<THash> hash = find_hash_by_name(algorithm);
        if (!file.open(QIODevice::ReadOnly) || !hash->Update(file))
            state.SkipWithError("the file can't be read");
        benchmark::DoNotOptimize(hash->finalize());
        file.close();
    }
    state.SetBytesProcessed(state.iterations() * file_size);
}

void openssl_dgst(benchmark::State &state, QStringView algorithm)
{
    const QString path = large_file().fileName();
    for (auto _ : state) {
        if (QProcess::execute(u"sh"_s, {u"-c"_s, u"openssl dgst -%1 %2 >/dev/null"_s.arg(algorithm, path)}) !=
            0)
            state.SkipWithError("openssl dgst fails");
    }
    state.SetBytesProcessed(state.iterations() * file_size);
}

// Buffers from the processor's cache and from memory, beside a copy by the C library.
template <class Operation>
void buffer(benchmark::State &state, Operation operation)
{
    const QByteArray bytes(state.range(0), 'x');
    for (auto _ : state)
        benchmark::DoNotOptimize(operation(bytes));
    state.SetBytesProcessed(state.iterations() * bytes.size());
}

void crc32c(benchmark::State &state)
{
    const TFastCrc crc = TFastCrc::Create(TCrcStyle::CRC32C, true);
    buffer(state, [&](const QByteArray &bytes) { return crc(bytes, 0); });
}

void crc32_table(benchmark::State &state)
{
    const TFastCrc crc = TFastCrc::Create(TCrcStyle::CRC32_IEEE, true);
    buffer(state, [&](const QByteArray &bytes) { return crc(bytes, 0); });
}

void seahash_buffer(benchmark::State &state)
{
    buffer(state, [](const QByteArray &bytes) { return seahash(bytes, 0); });
}

void memcpy_buffer(benchmark::State &state)
{
    // It has the same size as the buffer that the template makes from range(0), so the copy fits
    // exactly.
    QByteArray copy(state.range(0), 'y');
    buffer(state,
           [&](const QByteArray &bytes) { return std::memcpy(copy.data(), bytes.data(), bytes.size()); });
}

} // namespace

// Real time is needed for a fair pair: `openssl` works in a child process, whose processor time is
// not counted as this one's.
BENCHMARK_CAPTURE(hash_file, md5, u"md5")->UseRealTime();
BENCHMARK_CAPTURE(openssl_dgst, md5, u"md5")->UseRealTime();
BENCHMARK_CAPTURE(hash_file, sha1, u"sha1")->UseRealTime();
BENCHMARK_CAPTURE(openssl_dgst, sha1, u"sha1")->UseRealTime();
BENCHMARK_CAPTURE(hash_file, sha256, u"sha256")->UseRealTime();
BENCHMARK_CAPTURE(openssl_dgst, sha256, u"sha256")->UseRealTime();

BENCHMARK(crc32c)->Arg(1 << 20)->Arg(256 << 20);
BENCHMARK(crc32_table)->Arg(1 << 20);
BENCHMARK(seahash_buffer)->Arg(1 << 20)->Arg(256 << 20);
BENCHMARK(memcpy_buffer)->Arg(1 << 20)->Arg(256 << 20);
