/*
 * Measures how fast the output of a child process is taken in, with five million lines from `seq`.
 * The base is a shell pipe into `cat`; the project's runner then takes the same output either as
 * one record or as batches of lines.
 */
#include "core/os/process/run_app.h"

#include <QCoreApplication>

#include <benchmark/benchmark.h>

#include <cstdlib>

using namespace Qt::StringLiterals;

namespace {

void discard_with_cat(benchmark::State &state)
{
    for (auto _ : state)
        if (std::system("seq 5000000 | cat > /dev/null") != 0)
            state.SkipWithError("cat failed");
}

// Runs `seq` to its end; with `lines` its output goes to a receiver line by line, else it is recorded.
void run_seq(benchmark::State &state, bool lines)
{
    int count = 0;
    QCoreApplication application(count, nullptr);
    for (auto _ : state) {
        const auto run = new_runapp_from_args({u"seq"_s, u"5000000"_s});
        qsizetype received = 0;
        run->set_line_split(lines);
        run->set_record_stdout(!lines);
        QObject::connect(run.get(), &TRunApp::on_stdout_lines,
                         [&](TRunApp *, const QByteArrayList &batch) { received += batch.size(); });
        // Connected before run(), so that the end of the job can't be missed; without it exec()
        // would not return.
        QObject::connect(run.get(), &TRunApp::on_job_stopped, &application, &QCoreApplication::quit);
        run->run();
        application.exec();
        // The size counts digits and line breaks: 9 numbers of 2 bytes, 90 of 3 and so on up to
        // 4,000,001 of 8 bytes make 38,888,896.
        if (lines ? received != 5000000 : run->stdout_rec().size() != 38888896)
            state.SkipWithError("output is missing");
    }
}

BENCHMARK(discard_with_cat)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run_seq, record, false)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(run_seq, lines, true)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
