/*
 * Keeps the contexts that tie events together, and finds them by uid, name, object address or
 * content. The dictionary holds them in a map ordered by uid, under one mutex that its public
 * methods take before they touch the map. Contexts are handed out as shared pointers to const, so
 * one that was found stays valid after remove() or clear().
 */
#include "core/log/log_context.h"

#include "core/log/fnv_hash.h"

#include <unistd.h>

#include <atomic>

namespace {

template <class Value>
bool add_once(QList<Value> &list, Value value)
{
    if (list.contains(value))
        return false;
    list += value;
    return true;
}

} // namespace

quint64 current_thread_id()
{
    // Asks the system once for each thread and keeps the answer.
    static thread_local const auto id = quint64(::gettid());
    return id;
}

quint32 TLogContext::next_uid()
{
    static constinit std::atomic<quint32> last = 0;
    // The first uid is 1, and threads that ask at the same time get different ones.
    return ++last;
}

bool TLogContext::add_opaque(const void *opaque)
{
    return add_once(opaques, quintptr(opaque));
}

bool TLogContext::add_thread(quint32 thread_id)
{
    return add_once(thread_ids, thread_id);
}

bool TLogContext::allowed_thread() const
{
    // The id is narrowed to the 32 bits in which thread_ids holds it.
    return thread_ids.isEmpty() || thread_ids.contains(quint32(current_thread_id()));
}

quint32 TLogContext::state_hash() const
{
    // Each hash is the seed of the next: category, name, prefix, then the addresses and threads in
    // the order they were added.
    quint32 hash = fnv1a(prefix, fnv1a(name, fnv1a(category)));
    for (quint64 opaque : opaques)
        hash = fnv1a_number(opaque, hash);
    for (quint32 id : thread_ids)
        hash = fnv1a_number(id, hash);
    return hash;
}

QList<LogContextPtr> TLogContextDictionary::contexts() const
{
    const std::lock_guard lock(mutex_);
    QList<LogContextPtr> all;
    for (const auto &[uid, context] : contexts_)
        all += context;
    return all;
}

bool TLogContextDictionary::add(const LogContextPtr &context)
{
    const std::lock_guard lock(mutex_);
    // A taken uid keeps its old context. Null is sorted out before its uid would be read.
    return context && contexts_.try_emplace(context->uid, context).second;
}

bool TLogContextDictionary::remove(quint32 uid)
{
    const std::lock_guard lock(mutex_);
    return contexts_.erase(uid) > 0;
}

void TLogContextDictionary::clear()
{
    const std::lock_guard lock(mutex_);
    contexts_.clear();
}

LogContextPtr TLogContextDictionary::find(quint32 uid) const
{
    const std::lock_guard lock(mutex_);
    const auto found = contexts_.find(uid);
    return found != contexts_.end() ? found->second : nullptr;
}

LogContextPtr TLogContextDictionary::find_opaque(const void *opaque) const
{
    const std::lock_guard lock(mutex_);
    // A null address matches nothing. Of several contexts with the address, the one with the
    // lowest uid is given.
    return first_that(
        [&](const TLogContext &context) { return opaque && context.opaques.contains(quintptr(opaque)); });
}

LogContextPtr TLogContextDictionary::find(const QString &name, bool or_add)
{
    if (name.isEmpty())
        return {};
    const std::lock_guard lock(mutex_);
    LogContextPtr found = first_that([&](const TLogContext &context) { return context.name == name; });
    // Each pass makes a context with a fresh uid. If the last uid given was 4 and loaded contexts
    // hold 5 and 6, two passes fail and the third enters the new one as 7.
    while (!found && or_add) { // a context from a file may have the next uid
        const auto made = std::make_shared<const TLogContext>(TLogContext{.name = name});
        if (contexts_.try_emplace(made->uid, made).second)
            found = made;
    }
    return found;
}

LogContextPtr TLogContextDictionary::find(const LogContextPtr &alike, bool or_add)
{
    if (!alike)
        return {};
    // The uid is not part of the hash, so what is found may have another uid than `alike`; callers
    // should go on with the returned one.
    const quint32 hash = alike->state_hash();
    const std::lock_guard lock(mutex_);
    if (auto found = first_that([&](const TLogContext &context) { return context.state_hash() == hash; }))
        return found;
    // Stores `alike` itself, not a copy. If its uid belongs to a context with other content, the
    // result is null.
    return or_add && contexts_.try_emplace(alike->uid, alike).second ? alike : nullptr;
}

// The caller must hold mutex_, which can't be locked twice by one thread.
LogContextPtr TLogContextDictionary::first_that(const std::function<bool(const TLogContext &)> &fits) const
{
    for (const auto &[uid, context] : contexts_) {
        if (fits(*context))
            return context;
    }
    return {};
}
