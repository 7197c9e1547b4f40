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
// one, the group's own line is written again first. An event that changes is written over its old lines.
class TextLogFile final : private LogObserver {
public:
    TextLogFile(LogGroupPtr log, const QString &file_name,
                QStringConverter::Encoding encoding = QStringConverter::Utf8,
                const QString &header_format = text_log_style.header.toString());
    ~TextLogFile() override { shutdown(true); }
    Q_DISABLE_COPY_MOVE(TextLogFile)

    void set_ignored_kinds(Tlog_kinds kinds); // are not written
    // With any, events wait for the first one of such a kind. If none comes there is no file.
    void set_trigger_kinds(Tlog_kinds kinds);
    quint32 dispatched_count() const { return dispatched_count_; }
    // Takes no more events, and returns once those that wait are written, or dropped.
    void shutdown(bool flush);

private:
    void added(const LogEventPtr &event) override;
    void changed(const LogEventPtr &event) override { added(event); }
    void removed(const LogEventPtr &) override {}

    // Where an event stands among all the bytes that were made for the file.
    struct TLogEventFilePosition {
        qint64 start_pos;
        qint64 end_pos;
        size_t hash; // of those bytes
    };

    void run();
    void write(const LogEventPtr &event);
    void rewrite(TLogEventFilePosition &position, const QByteArray &block);
    void open();
    void flush();

    const LogGroupPtr log_;
    const QString header_format_;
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
    const QByteArray header_;
    QByteArray text_;        // not yet in the file
    qint64 text_start_ = 0;  // the position of that
    qint64 file_offset_ = 0; // from a position to its place in a file that others have written too
    QHash<quint32, TLogEventFilePosition> positions_; // by uid
    QList<LogGroupPtr> open_groups_;                  // the last ones written, each in the one before it
    bool failed_ = false;

    std::thread thread_;
};
