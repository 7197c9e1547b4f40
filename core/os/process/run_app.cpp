#include "core/os/process/run_app.h"

#include "core/os/process/command_line.h"
#include "core/os/process/process_table.h"

#include <QEventLoop>
#include <QFileInfo>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <string_view>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum ERunAppState;
using enum ERunAppTerminationReason;

namespace {

constexpr qsizetype longest_record = 64 << 20;
constexpr auto pause_between_looks = 500ms; // in which a program can take some hundred megabytes

// Signals by which programs are asked to end. Any other is a crash.
bool is_request(int signal)
{
    return signal == SIGINT || signal == SIGQUIT || signal == SIGTERM || signal == SIGHUP;
}

void add_to_record(QByteArray &record, const QByteArray &piece)
{
    if (record.size() + piece.size() > longest_record)
        record.remove(0, record.size() / 2);
    record.append(piece);
}

// The number before the first "%": "42.5%", "42,5 %".
std::optional<double> percentage_in(const QByteArray &piece)
{
    qsizetype end = piece.indexOf('%');
    while (end > 0 && (piece[end - 1] == ' ' || piece[end - 1] == '\t'))
        --end;
    qsizetype begin = end;
    while (begin > 0 && std::string_view("0123456789.,").find(piece[begin - 1]) != std::string_view::npos)
        --begin;
    QByteArray number = piece.mid(begin, end - begin).replace(',', '.');
    while (number.count('.') > 1)
        number.remove(number.indexOf('.'), 1);
    bool is_number = false;
    const double percent = number.toDouble(&is_number);
    return is_number ? std::optional(percent) : std::nullopt;
}

} // namespace

std::shared_ptr<TRunApp> new_runapp_from_args(const QStringList &args, const QString &default_dir)
{
    std::shared_ptr<TRunApp> run(new TRunApp(args));
    run->set_default_dir(default_dir);
    return run;
}

TRunApp::TRunApp(const QStringList &args) : program_{args}
{
    silence_.setSingleShot(true);
    connect(&silence_, &QTimer::timeout, this, [this] {
        process_.read_all(); // it may be us who were away
        QMetaObject::invokeMethod(this, &TRunApp::end_silence, Qt::QueuedConnection);
    });

    memory_watch_.callOnTimeout(this, [this] {
        if (memory_of_family(process_id_) > memory_limit_)
            stop(termreason_oversized, 128 + SIGKILL);
    });

    // Queued: a receiver may drop the last owner, and process_ must not be at work then.
    connect(
        &process_, &ProcessGroup::output, this, [this](const QByteArray &piece) { take_output(out_, piece); },
        Qt::QueuedConnection);
    connect(
        &process_, &ProcessGroup::error_output, this,
        [this](const QByteArray &piece) { take_output(err_, piece); }, Qt::QueuedConnection);
    connect(&process_, &ProcessGroup::ended, this, &TRunApp::take_end, Qt::QueuedConnection);
}

QString TRunApp::command_line() const
{
    return join_command_line(args());
}

bool TRunApp::merge_arg(const QString &argument)
{
    if (argument.isEmpty() || args().contains(argument))
        return false;
    program_.args.append(argument);
    return true;
}

int TRunApp::merge_args(const QStringList &arguments)
{
    return int(std::ranges::count_if(arguments, [this](const QString &one) { return merge_arg(one); }));
}

void TRunApp::add_environment(const QString &key, const QString &value)
{
    if (const QString name = key.trimmed(); !name.isEmpty())
        program_.variables.insert(name, value);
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
    // Receivers hear later how it went, so that a failure comes as any end does.
    const QString failure = start_process();
    const auto tell = [this, failure] { failure.isEmpty() ? take_start() : take_failure(failure); };
    QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
    begin(process_id_);
    return true;
}

bool TRunApp::WaitFor(QDeadlineTimer deadline)
{
    if (is_finished())
        return true;
    const auto self = shared_from_this();
    QEventLoop loop;
    connect(this, &TRunApp::on_job_stopped, &loop, &QEventLoop::quit);
    if (!deadline.isForever())
        QTimer::singleShot(std::chrono::milliseconds(deadline.remainingTime()), &loop,
                           [&loop] { loop.exit(1); });
    return loop.exec() == 0 && is_finished();
}

// Says what went wrong, and with what.
QString TRunApp::start_process()
{
    Spawn program = program_;
    sudo_.reset();
    if (sudo_login_) {
        const std::optional<QStringList> command = sudo_.emplace(*sudo_login_).command(args());
        if (!command)
            return args().value(0) + ": sudo not available"_L1;
        program.args = *command;
    }
    process_.set_patience(std::chrono::seconds(sudo_ ? 2 : 0));
    process_id_ = process_.start(program, errors_, reads_stdin_ || sudo_);
    if (process_id_ != 0)
        return {};
    const QString reason = qt_error_string(errno);
    const QFileInfo folder(program.folder);
    const bool has_folder = program.folder.isEmpty() || (folder.isDir() && folder.isExecutable());
    return (has_folder ? args().value(0) : program.folder) + ": "_L1 + reason;
}

bool TRunApp::write_stdin(QByteArrayView data)
{
    return process_.write(data);
}

void TRunApp::begin(int process_id)
{
    process_id_ = process_id;
    if (run_timeout_.count() > 0)
        silence_.start(run_timeout_);
    if (memory_limit_ > 0)
        memory_watch_.start(pause_between_looks);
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
    progress_.reset();
    out_.record.clear();
    err_.record.clear();
    if (reset_environment)
        program_.variables.clear();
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

EAppGlueResult TRunApp::try_glue(bool match_args)
{
    if (is_active())
        return EAppGlueResult::glueresult_busy;
    QList<RunningProcess> processes = find_processes(args().value(0));
    if (match_args)
        processes.removeIf([this](const RunningProcess &one) { return one.args.mid(1) != args().mid(1); });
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

void TRunApp::take_output(Stream &stream, QByteArray piece)
{
    const auto self = shared_from_this();
    if (sudo_ && sudo_->take_prompt(piece)) {
        const std::optional<QByteArray> answer = sudo_->next_answer();
        if (!answer || !write_stdin(*answer))
            process_.close_input(); // sudo may sleep through a signal, but not through this
    }
    if (const std::optional<double> percent = percentage_in(piece)) {
        progress_ = percent;
        emit on_progress(*percent);
    }
    hand_on(stream, piece);
}

void TRunApp::hand_on(Stream &stream, const QByteArray &piece)
{
    if (piece.isEmpty())
        return;
    if (run_timeout_.count() > 0)
        silence_.start(run_timeout_);
    if (stream.recorded)
        add_to_record(stream.record, piece);
    const QByteArrayList lines = line_split_ ? stream.splitter.add(piece) : QByteArrayList{piece};
    if (!lines.isEmpty())
        emit(this->*stream.signal)(this, lines);
}

void TRunApp::take_failure(const QString &reason)
{
    const auto self = shared_from_this();
    const QString message = u"Exec error: %1\n"_s.arg(reason);
    hand_on(errors_ == ErrorOutput::Apart ? err_ : out_, message.toUtf8());
    end(termreason_not_started, 127);
}

void TRunApp::take_end(int exit_code, bool by_signal)
{
    const auto self = shared_from_this();
    for (Stream *stream : {&out_, &err_}) {
        if (const QByteArray rest = stream->splitter.take_rest(); !rest.isEmpty())
            emit(this->*stream->signal)(this, {rest});
    }

    if (term_reason_ != termreason_none)
        end(term_reason_, exit_code_);
    else
        end(by_signal && !is_request(exit_code - 128) ? termreason_crashed : termreason_exited, exit_code);
}

void TRunApp::end(ERunAppTerminationReason reason, int exit_code)
{
    silence_.stop();
    memory_watch_.stop();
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

// A group without a terminal takes no SIGTSTP.
bool TRunApp::suspend_process()
{
    return is_active() && send_signal(SIGSTOP);
}

bool TRunApp::resume_process()
{
    return is_active() && send_signal(SIGCONT);
}

bool TRunApp::kill(int exit_code)
{
    if (!is_active())
        return false;
    stop(termreason_killed, exit_code);
    return true;
}

// Output that was waiting has begun another time of silence.
void TRunApp::end_silence()
{
    if (is_active() && !silence_.isActive())
        stop(termreason_timedout, 128 + SIGKILL);
}

// The first reason to stop is the one that counts.
void TRunApp::stop(ERunAppTerminationReason reason, int exit_code)
{
    if (term_reason_ == termreason_none) {
        term_reason_ = reason;
        exit_code_ = exit_code;
    }
    if (glued_)
        glued_->send_signal(SIGKILL);
    else
        process_.kill();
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
