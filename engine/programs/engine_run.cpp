/*
 * Runs one program through the queue and boils its life down to the signals started, reported and
 * ended. The command is fetched from the job only when the turn comes; from then on each batch of
 * lines goes through the job's own reader, and what that gives back ends up in the raw log. When
 * the program stops, take_end() works out a single result from the termination reason, the exit
 * code and the flags set on the way.
 */
#include "engine/programs/engine_run.h"

#include "core/log/log.h"
#include "core/time/time_stamp.h"

#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_raw_log = 20'000;
constexpr qsizetype longest_message = 16'000; // a report tells the path of a file
const auto certificates = u"/etc/ssl/certs/ca-certificates.crt"_s;

std::shared_ptr<TRunApp> make_run(const EngineRun::Job &job)
{
    // Without arguments as yet: the about_to_run handler fills them in.
    const auto run = new_runapp_from_args({}, job.folder);
    if (QFileInfo(certificates).isReadable())
        run->add_environment(u"SSL_CERT_FILE"_s, certificates);
    else
        log_event(LK_ERROR, u"SSL CA file \"%s\" not found or readable."_s, certificates);
    run->set_stderr_to_stdout(false);
    run->set_record_stdout(false);
    run->set_record_stderr(false);
    run->set_line_split(true);
    run->set_run_timeout(job.silence);
    run->set_memory_limit(job.memory);
    return run;
}

} // namespace

EngineRun::EngineRun(TRunQueue &queue, const Job &job) : job_(job)
{
    const auto run = make_run(job);
    // The program is captured by reference, as a shared pointer held by its own connection would
    // keep it alive for good. The private files go into a member so that they outlast this
    // handler.
    connect(run.get(), &TRunApp::about_to_run, this, [this, &program = *run] {
        const Launch launch = job_.launch();
        private_files_ = launch.private_files;
        program.set_args(launch.command);
        for (const auto &[name, value] : launch.environment.asKeyValueRange())
            program.add_environment(name, value);
    });
    connect(run.get(), &TRunApp::on_job_state, this, [this] {
        has_begun_ = true;
        raw_log_ = job_.earlier_log;
        emit started();
    });
    connect(run.get(), &TRunApp::on_stdout_lines, this,
            [this](TRunApp *, const QByteArrayList &lines) { take_lines(lines, false); });
    connect(run.get(), &TRunApp::on_stderr_lines, this,
            [this](TRunApp *, const QByteArrayList &lines) { take_lines(lines, true); });
    connect(run.get(), &TRunApp::on_job_stopped, this, &EngineRun::take_end);
    // Queued only after the signals are connected, so none can be missed.
    queued_ = queue.queue_job(run, job.tag, job.delay);
    if (job.goes_first)
        queued_->go_first();
    if (job.keeps_turn)
        queued_->keep_turn();
}

EngineRun::~EngineRun()
{
    // Disconnected first, so that the kill can't call back into an object that is half destroyed.
    queued_->runapp()->disconnect(this);
    queued_->cancel(true);
}

void EngineRun::stop(std::chrono::milliseconds patience, const std::function<void(eydl_stop_result)> &done)
{
    // Set before anything is cancelled, since take_end() reads it.
    is_stopping_ = true;
    if (queued_->cancel(false))
        return done(ysr_stop_cooperative);
    const auto run = queued_->runapp();
    run->GenerateCtrlC();
    // The shorter time wins: a patience of 10 s with a longest stop of 2 s kills after 2 s.
    run->schedule_kill(
        std::min(patience, job_.longest_stop),
        [done](bool killed) { done(killed ? ysr_stop_killed : ysr_stop_cooperative); }, 1);
}

void EngineRun::take_lines(const QByteArrayList &lines, bool from_stderr)
{
    QStringList others;
    for (const QByteArray &line : lines) // a site decides how long a message is
        others += job_.take_line(from_stderr ? line.left(longest_message) : line);
    for (QString &message : others) {
        message.truncate(longest_message);
        if (job_.without_secrets)
            message = job_.without_secrets(message);
    }
    // What gets here has been shortened and rid of its secrets, as raw_log() hands it out
    // unchanged.
    raw_log_ +=
        classify_output_lines(others, job_.source, from_stderr, job_.phase, THRTimeStamp::Now().Ticks);
    // Half goes at once, so the list isn't shifted for each new line: 20,001 entries become
    // 10,001, and the oldest are lost.
    if (raw_log_.size() > longest_raw_log)
        raw_log_.remove(0, longest_raw_log / 2);
    emit reported();
}

void EngineRun::take_end()
{
    const TRunApp &run = *queued_->runapp();
    const bool has_exited = run.term_reason() == ERunAppTerminationReason::termreason_exited;
    EngineRunEnd end = EngineRunEnd::failed;
    // The order matters. A job that never began has no exit to judge. A stop that needed force
    // counts as killed, and a program that exits with 0 after being asked to stop counts as
    // stopped, not as succeeded.
    if (!has_begun_ && queued_->canceled())
        end = EngineRunEnd::left_queue;
    else if (run.term_reason() == ERunAppTerminationReason::termreason_killed)
        end = EngineRunEnd::killed;
    else if (run.term_reason() == ERunAppTerminationReason::termreason_timedout)
        end = EngineRunEnd::fell_silent;
    else if (run.term_reason() == ERunAppTerminationReason::termreason_oversized)
        end = EngineRunEnd::took_too_much;
    else if (is_stopping_)
        end = EngineRunEnd::stopped;
    else if (has_exited && run.exit_code() == 0)
        end = EngineRunEnd::succeeded;
    emit ended(end);
}
