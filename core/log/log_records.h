#pragma once

#include "core/log/log_group.h"

#include <QHash>

// Deeper than any log of ours. A file could bring so many groups that walking them exhausts the stack.
inline constexpr int deepest_group = 500;

// What binary and JSON logs hold after the root, in this order.
struct LogContent {
    explicit LogContent(const TLogGroup &root);

    QList<LogEventPtr> events;
    QList<std::shared_ptr<const TLogContext>> contexts;
    QStringList categories;
};

// The 24 bytes that stand for it there.
QByteArray chrono_to_bytes(const THRChrono &chrono);
std::optional<THRChrono> chrono_from_bytes(const QByteArray &bytes);

// An event as it is read from there: what it belongs to is known by uid.
struct LogRecord {
    TLogEvent event;
    quint32 group_uid = 0;
    quint32 context_uid = 0;
    std::optional<QString> group_id; // of a group
};

// Gathers what a file holds and makes a log of it.
class LogRecords {
public:
    void set_root(const LogRecord &root) { root_ = root; }
    void add_context(const TLogContext &context);
    void add(const LogRecord &record); // where a file holds an event twice, the later one counts

    // Nothing without a root. An event whose group is missing stays out.
    std::shared_ptr<TLogGroup> build() const;

private:
    std::optional<LogRecord> root_;
    QList<LogRecord> records_;
    QHash<quint32, qsizetype> places_;
    QHash<quint32, std::shared_ptr<const TLogContext>> contexts_;
};
