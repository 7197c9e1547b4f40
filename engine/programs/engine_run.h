#pragma once

#include "core/os/process/run_queue.h"
#include "engine/diagnosis/raw_log.h"
#include "engine/programs/private_request.h"

enum class EngineRunEnd : quint8 {
    succeeded,
    failed,
    broke_down, // before it could tell anything
    stopped,    // ended when it was asked to
    killed,
    fell_silent,
    took_too_much, // memory
    left_queue,    // stopped before it began
};

// A job of yt-dlp or ffmpeg for a download: it waits in a queue, is followed, and ends.
class EngineRun : public QObject {
    Q_OBJECT

public:
    struct Launch {
        QStringList command = {}; // the program, then its arguments; without one the run fails
        PrivateFiles private_files = {};
        QMap<QString, QString> environment = {};
    };
    struct Job {
        QString tag = {};
        std::function<Launch()> launch = {}; // when its turn has come, and for each run again
        QString folder = {};
        eydl_state phase = yst_ready; // as the raw log has it
        elog_source source = source_ydl;
        std::chrono::milliseconds delay = {};   // before it may begin
        bool goes_first = false;                // as it has had its turn
        bool keeps_turn = false;                // of the job that has just ended
        std::chrono::milliseconds silence = {}; // after which it counts as dead
        quint64 memory = 0;                     // that it may take, in bytes; 0 is any
        // For a program that has nothing to finish when it is stopped, but may linger.
        std::chrono::milliseconds longest_stop = std::chrono::milliseconds::max();
        // Gives back what belongs into the raw log.
        std::function<QStringList(const QByteArray &line)> take_line = {};
        std::function<QString(const QString &text)> without_secrets = {}; // beyond those of known names
        QList<TrawLogEntry> earlier_log = {};                             // that it continues
    };
    EngineRun(TRunQueue &queue, const Job &job);
    ~EngineRun() override; // kills what still runs

    // Asks the program to end, and kills it if it doesn't. `done` may be called at once.
    void stop(std::chrono::milliseconds patience, const std::function<void(eydl_stop_result)> &done);

    const QStringList &command() const { return queued_->runapp()->args(); }
    const QList<TrawLogEntry> &raw_log() const { return raw_log_; }

signals:
    void started();
    void reported(); // after some lines
    void ended(EngineRunEnd end);

private:
    void take_lines(const QByteArrayList &lines, bool from_stderr);
    void take_end();

    const Job job_;
    std::shared_ptr<TRunjob> queued_;
    PrivateFiles private_files_;
    bool has_begun_ = false;
    bool is_stopping_ = false;
    QList<TrawLogEntry> raw_log_;
};
