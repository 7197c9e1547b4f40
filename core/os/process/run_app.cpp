#include "core/os/process/run_app.h"

#include "core/os/process/process_table.h"

#include <sys/mman.h>

#include <algorithm>
#include <csignal>

using namespace Qt::StringLiterals;
using enum ERunAppState;
using enum ERunAppTerminationReason;

namespace {

constexpr qsizetype longest_record = 64 << 20;

// Signals by which programs are asked to end. Any other is a crash.
bool is_request(int signal)
{
    return signal == SIGINT || signal == SIGQUIT || signal == SIGTERM || signal == SIGHUP;
}

// Fresh memory taken page by page costs more than all the rest of recording. So a long record gets all the
// room it may need at once, in large pages; what it doesn't fill costs nothing.
void add_to_record(QByteArray &record, const QByteArray &piece)
{
    if (record.size() + piece.size() > longest_record)
        record.remove(0, record.size() / 2);
    if (record.size() > longest_record / 64 && record.capacity() < longest_record) {
        record.reserve(longest_record);
        char *const page = record.data() - quintptr(record.data()) % 4096;
        ::madvise(page, longest_record, MADV_HUGEPAGE);
    }
    record.append(piece);
}

} // namespace

std::shared_ptr<TRunApp> new_runapp_from_args(const QStringList &args, const QString &default_dir)
{
    std::shared_ptr<TRunApp> run(new TRunApp(args));
    run->set_default_dir(default_dir);
    return run;
}

TRunApp::TRunApp(const QStringList &args) : args_(args)
{
    silence_.setSingleShot(true);
    connect(&silence_, &QTimer::timeout, this, [this] { stop(termreason_timedout, 128 + SIGKILL); });

    // Queued: a receiver may drop the last owner, and process_ must not be at work then.
    connect(&process_, &QProcess::started, this, &TRunApp::take_start, Qt::QueuedConnection);
    connect(&process_, &QProcess::readyReadStandardOutput, this, &TRunApp::take_output, Qt::QueuedConnection);
    connect(&process_, &QProcess::readyReadStandardError, this, &TRunApp::take_output, Qt::QueuedConnection);
    connect(&process_, &QProcess::errorOccurred, this, &TRunApp::take_failure, Qt::QueuedConnection);
    connect(&process_, &QProcess::finished, this, &TRunApp::take_end, Qt::QueuedConnection);
}

bool TRunApp::merge_arg(const QString &argument)
{
    if (argument.isEmpty() || args_.contains(argument))
        return false;
    args_.append(argument);
    return true;
}

bool TRunApp::is_active() const
{
    return state_ == runapp_initrun || state_ == runapp_running;
}

void TRunApp::set_state(ERunAppState state)
{
    state_ = state;
    emit state_changed(state);
}

bool TRunApp::run()
{
    if (is_active())
        return true;
    if (state_ != runapp_ready)
        return false;

    emit about_to_run();
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(environment_);
    process_.setProcessEnvironment(environment);
    process_.setProcessChannelMode(stderr_to_stdout_ ? QProcess::MergedChannels : QProcess::SeparateChannels);
    process_.start_group(args_.value(0), args_.mid(1));
    begin(int(process_.processId()));
    return true;
}

void TRunApp::begin(int process_id)
{
    process_id_ = process_id;
    if (silence_.interval() > 0)
        silence_.start();
    set_state(runapp_initrun);
    emit on_job_started(this);
}

bool TRunApp::reset(bool reset_environment)
{
    if (state_ != runapp_terminated)
        return false;
    ++run_count_;
    process_id_ = 0;
    term_reason_ = termreason_none;
    exit_code_ = 0;
    out_.record.clear();
    err_.record.clear();
    if (reset_environment)
        environment_.clear();
    set_state(runapp_ready);
    return true;
}

EAppGlueResult TRunApp::glue(int process_id)
{
    if (state_ != runapp_ready)
        return EAppGlueResult::glueresult_busy;
    glued_ = wait_for_process(process_id);
    if (!glued_)
        return EAppGlueResult::glueresult_appnotfound;
    connect(glued_, &TRunWait::on_process_ended, this, [this] {
        const auto self = shared_from_this();
        end(term_reason_ == termreason_none ? termreason_exited : term_reason_, exit_code_);
    });
    begin(process_id);
    take_start();
    return EAppGlueResult::glueresult_glued;
}

EAppGlueResult TRunApp::try_glue()
{
    if (is_active())
        return EAppGlueResult::glueresult_busy;
    const QList<RunningProcess> processes = find_processes(args_.value(0));
    if (processes.isEmpty())
        return EAppGlueResult::glueresult_appnotfound;
    const auto by_id = [&processes](int id) {
        return std::ranges::find(processes, id, &RunningProcess::pid);
    };
    auto process = processes.begin();
    for (auto parent = process; parent != processes.end(); parent = by_id(parent->parent))
        process = parent;
    reset();
    set_args(process->args);
    return glue(process->pid);
}

bool TRunApp::cancel()
{
    if (state_ != runapp_ready)
        return false;
    end(termreason_killed, 1);
    return true;
}

void TRunApp::take_start()
{
    const auto self = shared_from_this();
    set_state(runapp_running);
    emit on_job_state(this);
}

void TRunApp::take_output()
{
    const auto self = shared_from_this();
    hand_on(out_, process_.readAllStandardOutput());
    if (process_.processChannelMode() == QProcess::SeparateChannels)
        hand_on(err_, process_.readAllStandardError());
}

void TRunApp::hand_on(Stream &stream, const QByteArray &piece)
{
    if (piece.isEmpty())
        return;
    if (silence_.isActive())
        silence_.start();
    if (stream.recorded)
        add_to_record(stream.record, piece);
    const QByteArrayList lines = line_split_ ? stream.splitter.add(piece) : QByteArrayList{piece};
    if (!lines.isEmpty())
        emit(this->*stream.signal)(this, lines);
}

void TRunApp::take_failure(QProcess::ProcessError error)
{
    if (error != QProcess::FailedToStart)
        return; // a crash comes as an end as well
    const auto self = shared_from_this();
    const QString message = u"Exec error: %1: %2\n"_s.arg(args_.value(0), process_.errorString());
    hand_on(stderr_to_stdout_ ? out_ : err_, message.toUtf8());
    end(termreason_not_started, 127);
}

void TRunApp::take_end()
{
    const auto self = shared_from_this();
    take_output();
    for (Stream *stream : {&out_, &err_}) {
        if (const QByteArray rest = stream->splitter.take_rest(); !rest.isEmpty())
            emit(this->*stream->signal)(this, {rest});
    }

    const int status = process_.exitCode();
    if (term_reason_ != termreason_none)
        end(term_reason_, exit_code_);
    else if (process_.exitStatus() == QProcess::NormalExit)
        end(termreason_exited, status);
    else
        end(is_request(status) ? termreason_exited : termreason_crashed, 128 + status);
}

void TRunApp::end(ERunAppTerminationReason reason, int exit_code)
{
    silence_.stop();
    process_.end_group();
    glued_.clear();
    term_reason_ = reason;
    exit_code_ = exit_code;
    set_state(runapp_terminated);
    emit on_job_stopped(this);
}

bool TRunApp::send_signal(int signal)
{
    return glued_ ? glued_->send_signal(signal) : process_.send_signal(signal);
}

bool TRunApp::GenerateCtrlC()
{
    return is_active() && send_signal(SIGINT);
}

bool TRunApp::GenerateCtrlBreak()
{
    return is_active() && send_signal(SIGQUIT);
}

bool TRunApp::kill(int exit_code)
{
    if (!is_active())
        return false;
    stop(termreason_killed, exit_code);
    return true;
}

// The first reason to stop is the one that counts.
void TRunApp::stop(ERunAppTerminationReason reason, int exit_code)
{
    if (term_reason_ == termreason_none) {
        term_reason_ = reason;
        exit_code_ = exit_code;
    }
    send_signal(SIGKILL);
}

bool TRunApp::schedule_kill(std::chrono::milliseconds delay,
                            const std::function<void(bool killed)> &completion, int exit_code)
{
    if (!is_active()) {
        if (completion)
            completion(false);
        return false;
    }
    auto *timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [this, exit_code] { kill(exit_code); });
    connect(this, &TRunApp::on_job_stopped, timer, [this, timer, completion] {
        timer->stop();
        timer->deleteLater();
        if (completion)
            completion(term_reason_ == termreason_killed);
    });
    timer->start(delay);
    return true;
}
