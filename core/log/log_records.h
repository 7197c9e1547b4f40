#pragma once

#include "core/log/log_group.h"
#include "core/log/log_search.h"

#include <QHash>
#include <QSet>

// Deeper than any log of ours. A file could bring so many groups that walking them exhausts the stack.
inline constexpr int deepest_group = 500;

// What binary and JSON logs hold after their first group, in this order.
struct LogContent {
    explicit LogContent(const TLogGroup &group);

    QList<LogEventPtr> events;
    QList<LogContextPtr> contexts;
    TLogCategoryDictionary categories;
};

// The 24 bytes that stand for it there.
QByteArray chrono_to_bytes(const THRChrono &chrono);
std::optional<THRChrono> chrono_from_bytes(const QByteArray &bytes);

// An event as it is read from there: what it belongs to is known by uid.
struct LogRecord {
    struct Group {
        QString id;
        Tlog_kinds discard;
        TLogGroup::Frame frame;
    };

    TLogEvent event;
    quint32 group_uid = 0;
    quint32 context_uid = 0;
    QString context_name; // where it names one in place of a uid
    std::optional<Group> group;
    std::vector<LogRecord> children; // those that are stored inside it
};

// Gathers what a file holds and makes a log of it.
class LogRecords {
public:
    bool has_root() const { return root_.has_value(); }
    void set_root(const LogRecord &root) { root_ = root; }
    void add_context(const TLogContext &context);
    void add(const LogRecord &record); // where a file holds an event twice, the later one counts

    // Nothing without a root, whose text is the name. An event whose group is missing stays out, and no two
    // have the same uid.
    std::shared_ptr<TLogGroup> build(const QString &name);

private:
    TLogEvent event_of(const LogRecord &record);
    void put(const LogRecord &record, TLogGroup &parent);
    void fill(const std::shared_ptr<TLogGroup> &group, const LogRecord &record);

    std::optional<LogRecord> root_;
    QList<LogRecord> records_;
    QHash<quint32, qsizetype> places_;
    QHash<quint32, LogContextPtr> contexts_;

    QHash<quint32, std::shared_ptr<TLogGroup>> groups_; // built so far, by their stored uids
    TLogContextDictionary *dictionary_ = nullptr;       // of the log that is built
    QSet<quint32> given_uids_;
    quint32 spare_uid_ = 0;
};
