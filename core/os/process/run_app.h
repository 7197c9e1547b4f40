#pragma once

#include "core/os/process/line_splitter.h"
#include "core/os/process/process_group.h"
#include "core/os/process/sudo.h"

#include <QDeadlineTimer>
#include <QPointer>
#include <QTimer>

#include <chrono>
#include <functional>
#include <memory>

enum class ERunAppState {
    runapp_ready,
    runapp_initrun, // started, but it may yet turn out that it can't run
    runapp_running,
    runapp_terminated,
};

enum class ERunAppTerminationReason {
    termreason_none,
    termreason_exited, // by itself or when asked to; the exit code tells how it went
    termreason_killed,
    termreason_timedout,  // silent for too long
    termreason_oversized, // it took too much memory
    termreason_crashed,
    termreason_not_started,
};

enum class EAppGlueResult { glueresult_busy, glueresult_appnotfound, glueresult_glued };

// One outside program: what to run, its run, and what it writes. Signals tell what happens.
//
// A program ends with its last owner and with us, however we end, and takes along all that it started.
class TRunApp : public QObject, public std::enable_shared_from_this<TRunApp> {
    Q_OBJECT

public:
    // The program, then its arguments.
    const QStringList &args() const { return program_.args; }
    void set_args(const QStringList &args) { program_.args = args; }
    QString command_line() const;
    bool merge_arg(const QString &argument);      // unless it is there already
    int merge_args(const QStringList &arguments); // how many were new
    const Spawn &program() const { return program_; }
    void set_default_dir(const QString &folder) { program_.folder = folder; }
    void add_environment(const QString &key, const QString &value);
    void set_merge_env(bool merge) { program_.merge_env = merge; } // by default it inherits our variables too
    void set_sudo(const std::optional<SudoLogin> &login) { sudo_login_ = login; }

    // By default the program finds nothing to read.
    void set_reads_stdin(bool reads) { reads_stdin_ = reads; }
    bool write_stdin(QByteArrayView data); // false unless it runs and there is room for all of it

    // By default error output joins the standard output, in the order written, and all of it is recorded.
    void set_stderr_to_stdout(bool join) { errors_ = join ? ErrorOutput::Joined : ErrorOutput::Apart; }
    void set_stderr_is_stdout() { errors_ = ErrorOutput::Alone; }
    void set_record_stdout(bool record) { out_.recorded = record; }
    void set_record_stderr(bool record) { err_.recorded = record; }
    void set_line_split(bool split) { line_split_ = split; }

    // The program is killed after a silence of this length; 0 is no limit. Counts from the next run on.
    void set_run_timeout(std::chrono::milliseconds timeout) { run_timeout_ = timeout; }
    // The same when it and what it started hold more memory than that, in bytes.
    void set_memory_limit(quint64 limit) { memory_limit_ = limit; }

    // The owner's mark.
    qint64 tag() const { return tag_; }
    void set_tag(qint64 tag) { tag_ = tag; }

    // False after a run, until reset().
    bool run();
    bool reset(bool reset_environment = false);
    // Whether the run ends in that time. This one waits, so it is not for a thread that has windows.
    bool WaitFor(QDeadlineTimer deadline = QDeadlineTimer::Forever);
    // Ends a run that will not start; its receivers hear of it as of any end.
    bool cancel();

    // Follows a process that runs already, instead of a start. Nothing is read from it, its exit code stays
    // 0, and it outlives us unless kill() ends it.
    EAppGlueResult glue(int process_id);
    // The same with the first process of the program in args(), and takes over its arguments, unless they
    // have to match. Of processes that the program started from itself it is the topmost.
    EAppGlueResult try_glue(bool match_args = false);

    // Asks the program to end, as a terminal does.
    bool GenerateCtrlC();
    bool GenerateCtrlBreak();
    bool suspend_process();
    bool resume_process();
    bool kill(int exit_code);
    // Kills the program unless it ends within the delay; `completion` hears which of the two it was.
    bool schedule_kill(std::chrono::milliseconds delay, const std::function<void(bool killed)> &completion,
                       int exit_code);

    ERunAppState state() const { return state_; }
    bool is_running() const { return state_ == ERunAppState::runapp_running; }
    bool is_finished() const { return state_ == ERunAppState::runapp_terminated; }
    int run_count() const { return run_count_; }   // how often reset() made it ready again
    int process_id() const { return process_id_; } // also after the end

    // How the last run ended. The exit code is 0 only for a program that ended well, or was killed with that
    // code; 127 is one that could not start, 128 and more the number of the signal that ended it.
    ERunAppTerminationReason term_reason() const { return term_reason_; }
    int exit_code() const { return exit_code_; }

    // The last percentage that it wrote.
    std::optional<double> progress() const { return progress_; }

    // What the last run wrote; of more than 64 MiB only the end.
    const QByteArray &stdout_rec() const { return out_.record; }
    const QByteArray &stderr_rec() const { return err_.record; }
    void clear_stdout_rec() { out_.record.clear(); }
    void clear_stderr_rec() { err_.record.clear(); }

signals:
    void about_to_run();                    // arguments and environment can still be set
    void state_changed(ERunAppState state); // comes before the three below
    void on_job_started(TRunApp *run);
    void on_job_state(TRunApp *run);   // the program runs
    void on_job_stopped(TRunApp *run); // once for each run, however it ended

    void on_progress(double percent);

    // Whole lines with their ends, or pieces as they come without line_split.
    void on_stdout_lines(TRunApp *run, const QByteArrayList &lines);
    void on_stderr_lines(TRunApp *run, const QByteArrayList &lines);

private:
    struct Stream {
        void (TRunApp::*signal)(TRunApp *, const QByteArrayList &);
        bool recorded = true;
        QByteArray record = {};
        LineSplitter splitter = {};
    };

    explicit TRunApp(const QStringList &args);
    friend std::shared_ptr<TRunApp> new_runapp_from_args(const QStringList &args, const QString &default_dir);

    bool is_active() const;
    void set_state(ERunAppState state);
    QString start_process();
    void begin(int process_id);
    void take_start();
    void take_output(Stream &stream, QByteArray piece);
    void take_failure(const QString &reason);
    void take_end(int exit_code, bool by_signal);
    bool send_signal(int signal);
    void end_silence();
    void stop(ERunAppTerminationReason reason, int exit_code);
    void hand_on(Stream &stream, const QByteArray &piece);
    void end(ERunAppTerminationReason reason, int exit_code);

    Spawn program_;
    ErrorOutput errors_ = ErrorOutput::Joined;
    std::optional<SudoLogin> sudo_login_;
    bool reads_stdin_ = false;
    bool line_split_ = false;
    std::chrono::milliseconds run_timeout_ = {};
    quint64 memory_limit_ = 0;
    qint64 tag_ = 0;

    ERunAppState state_ = ERunAppState::runapp_ready;
    ERunAppTerminationReason term_reason_ = ERunAppTerminationReason::termreason_none;
    int exit_code_ = 0;
    int run_count_ = 0;
    int process_id_ = 0;
    std::optional<double> progress_;
    std::optional<SudoDialogue> sudo_;
    Stream out_{&TRunApp::on_stdout_lines};
    Stream err_{&TRunApp::on_stderr_lines};
    QTimer silence_;
    QTimer memory_watch_;
    ProcessGroup process_;
    QPointer<TRunWait> glued_;
};

std::shared_ptr<TRunApp> new_runapp_from_args(const QStringList &args, const QString &default_dir = {});
