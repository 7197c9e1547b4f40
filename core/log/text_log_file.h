#pragma once

#include "core/log/log_group.h"
#include "core/log/log_printer.h"

#include <QFile>
#include <QStringEncoder>

#include <condition_variable>
#include <thread>

// Writes what a log gets from now on to a text file that only the user may read, on a thread of its own:
// nobody who logs waits for the disk. A line takes a fraction of a second to get there, and a crash loses no
// more than that.
//
// A line belongs to the last group above it that stands one step to its left. Where that would be another
// one, the group's own line is written again first.
class TextLogFile final : private LogObserver {
public:
    TextLogFile(LogGroupPtr log, const QString &file_name,
                QStringConverter::Encoding encoding = QStringConverter::Utf8);
    ~TextLogFile() override; // once everything is written
    Q_DISABLE_COPY_MOVE(TextLogFile)

    void set_ignored_kinds(Tlog_kinds kinds); // are not written
    // With any, events wait for the first one of such a kind. If none comes there is no file.
    void set_trigger_kinds(Tlog_kinds kinds);
    quint32 dispatched_count() const { return dispatched_count_; }

private:
    void added(const LogEventPtr &event) override;
    void changed(const LogEventPtr &) override {}
    void removed(const LogEventPtr &) override {}

    void run();
    void write(const LogEventPtr &event);
    void flush();

    const LogGroupPtr log_;
    const LogStyle style_;
    std::atomic<quint32> dispatched_count_ = 0;

    std::mutex mutex_;
    std::condition_variable wake_;
    std::vector<LogEventPtr> queue_;
    Tlog_kinds ignored_kinds_;
    Tlog_kinds trigger_kinds_;
    bool triggered_ = false;
    bool stopped_ = false;

    // The thread's own.
    QFile file_;
    QStringEncoder encode_;
    QByteArray text_;                // not yet in the file
    QList<LogGroupPtr> open_groups_; // the last ones written, each in the one before it
    bool failed_ = false;

    std::thread thread_;
};
