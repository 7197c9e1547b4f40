/*
 * Measures the project's log, beside spdlog where that is available, and the cost of events that
 * add nothing. Both logs are wrapped in classes with the same constructor, write() and close(), so
 * one template can drive either from several threads. It takes two times: until the threads have
 * handed over their events, and until the log is closed and all stands in the file.
 */
#include "core/log/log.h"

#include "core/log/text_log_file.h"

#include <QTemporaryDir>

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <optional>
#include <thread>

#ifdef HAVE_SPDLOG
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/spdlog.h>
#endif

using namespace Qt::StringLiterals;

namespace {

// Must be divisible by each thread count, as the threads share it by whole numbers: 8 threads
// write 10,000 events each. A remainder would not be written, yet be counted as processed.
constexpr int event_count = 80'000;

// Freed memory stays with the program, else the page faults of each run would hide everything else.
const int keep_memory = ::mallopt(M_TRIM_THRESHOLD, 1 << 30) + ::mallopt(M_TOP_PAD, 64 << 20);

class OurLog {
public:
    explicit OurLog(const QString &name) : file_(std::in_place, log_.log_group(), name) {}
    void write(int thread, int event) const
    {
        log_.AddLog(LK_INFO, u"thread %d: fragment %d of 10000 is done"_s, thread, event);
    }
    void close() { file_.reset(); }

private:
    // Declared before the file, which is built from its group and so must also be destroyed before
    // it.
    const ObjectLog log_{std::make_shared<TLogGroup>(u"root"_s)};
    std::optional<TextLogFile> file_;
};

#ifdef HAVE_SPDLOG
class SpdLog {
public:
    // The sink is the kind with a lock, as several threads write to it at once. Only the logger
    // keeps it, so close() releases the sink and its file with the logger.
    explicit SpdLog(const QString &name)
        : log_(std::in_place, "", std::make_shared<spdlog::sinks::basic_file_sink_mt>(name.toStdString()))
    {
    }
    void write(int thread, int event)
    {
        log_->info("thread {}: fragment {} of 10000 is done", thread, event);
    }
    void close() { log_.reset(); }

private:
    std::optional<spdlog::logger> log_;
};
#endif

// Threads log at once. The time is theirs; "in_file" is when the last event stands in the file.
template <class Log>
void log_from_threads(benchmark::State &state)
{
    const int thread_count = int(state.range(0));
    using Clock = std::chrono::steady_clock;
    using Seconds = std::chrono::duration<double>;
    Seconds until_in_file{};
    for (auto _ : state) {
        const QTemporaryDir folder(u"/var/tmp/fetchora-XXXXXX"_s);
        Log log(folder.filePath(u"text.log"_s));
        const auto start = Clock::now();
        {
            // A jthread joins when it is destroyed, so the end of this block waits for all threads
            // before the clock is read. The log outlives them.
            std::vector<std::jthread> threads;
            for (int thread = 0; thread < thread_count; ++thread)
                threads.emplace_back([&, thread] {
                    for (int event = 0; event < event_count / thread_count; ++event)
                        log.write(thread, event);
                });
        }
        state.SetIterationTime(Seconds(Clock::now() - start).count());
        // Closing comes after the iteration time is set, so it counts only for "in_file".
        log.close();
        until_in_file += Clock::now() - start;
    }
    state.SetItemsProcessed(state.iterations() * event_count);
    state.counters["in_file"] = benchmark::Counter(until_in_file.count(), benchmark::Counter::kAvgIterations);
}
BENCHMARK(log_from_threads<OurLog>)
    ->Arg(1)
    ->Arg(8)
    ->Iterations(50)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
#ifdef HAVE_SPDLOG
BENCHMARK(log_from_threads<SpdLog>)
    ->Arg(1)
    ->Arg(8)
    ->Iterations(50)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
#endif

// A million events of a kind that the log leaves out, or that say the same as the last one.
void events_not_kept(benchmark::State &state, Tlog_kind kind)
{
    const ObjectLog log(u"not kept"_s);
    // Logged once before the measurement, so that in the repeated case even the first timed event
    // equals the last one, and first-time allocations are not counted.
    log.AddLog(kind, u"%d of %s"_s, 5, u"fragments"_s);
    const auto before = ::mallinfo2().uordblks;
    for (auto _ : state)
        log.AddLog(kind, u"%d of %s"_s, 5, u"fragments"_s);
    // The heap bytes in use now, less those before the loop. Both are made double first, because
    // the unsigned difference would wrap round if the use had fallen.
    state.counters["bytes_more"] = double(::mallinfo2().uordblks) - double(before);
}
BENCHMARK_CAPTURE(events_not_kept, left_out, LK_DEBUG)->Iterations(1'000'000);
BENCHMARK_CAPTURE(events_not_kept, repeated, LK_INFO)->Iterations(1'000'000);

} // namespace
