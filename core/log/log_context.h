#pragma once

#include <QList>
#include <QString>

#include <functional>
#include <map>
#include <memory>
#include <mutex>

quint64 current_thread_id(); // the system's

// Marks events that belong to one piece of work, whichever objects and threads they come from. Like an event,
// it is written in full and then shared.
struct TLogContext {
    static quint32 next_uid();

    quint32 uid = next_uid();
    QString category = {};
    QString name = {};
    QString prefix = {};            // stands in front of the events' texts
    QList<quintptr> opaques = {};   // the addresses of the objects that belong to it
    QList<quint32> thread_ids = {}; // the threads that may log into it; all, while none is named

    // False for what it has already.
    bool add_opaque(const void *opaque);
    bool add_thread(quint32 thread_id);

    bool allowed_thread() const; // the calling one
    quint32 state_hash() const;  // of all but the uid
};
using LogContextPtr = std::shared_ptr<const TLogContext>;

// The contexts of one log, for any thread.
class TLogContextDictionary {
public:
    QList<LogContextPtr> contexts() const;
    bool add(const LogContextPtr &context); // false where its uid is taken
    bool remove(quint32 uid);
    void clear();

    // Null where there is none, and none is to be added.
    LogContextPtr find(quint32 uid) const;
    LogContextPtr find_opaque(const void *opaque) const;
    LogContextPtr find(const QString &name, bool or_add);
    LogContextPtr find(const LogContextPtr &alike, bool or_add); // one with the same content

private:
    LogContextPtr first_that(const std::function<bool(const TLogContext &)> &fits) const;

    mutable std::mutex mutex_;
    std::map<quint32, LogContextPtr> contexts_;
};
