/*
 * Keeps one entry per class in a list guarded by a mutex, and reports changes through events.
 * Events run with the mutex released, because it is not recursive and an event may itself add,
 * find or clear.
 */
#include "core/types/instance_storage.h"

#include <algorithm>
#include <utility>

using enum EStorageOperation;

void TGPStorage::add(const Entry &entry)
{
    if (void *const old = find(entry.type); old != entry.object)
        notify(entry, old ? op_replace : op_add, old, entry.object);

    // The list is searched afresh, since the event or another thread may have changed it
    // meanwhile. The entry is overwritten even when the object is the same, which brings in its
    // new event.
    const std::scoped_lock lock(mutex_);
    if (const auto known = std::ranges::find(entries_, entry.type, &Entry::type); known != entries_.end())
        *known = entry;
    else
        entries_.push_back(entry);
}

void *TGPStorage::find(std::type_index type) const
{
    const std::scoped_lock lock(mutex_);
    const auto known = std::ranges::find(entries_, type, &Entry::type);
    return known != entries_.end() ? known->object : nullptr;
}

bool TGPStorage::remove(std::type_index type)
{
    const std::scoped_lock lock(mutex_);
    return std::erase_if(entries_, [&](const Entry &entry) { return entry.type == type; }) > 0;
}

void TGPStorage::clear()
{
    std::unique_lock lock(mutex_);
    // The list is emptied before the events run, so they no longer find these objects, and
    // whatever they add goes into the new list.
    const std::vector<Entry> entries = std::exchange(entries_, {});
    lock.unlock();
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry)
        notify(*entry, op_remove, entry->object, nullptr);
}

void TGPStorage::set_storage_event(const TInstanceStorageEvent &event)
{
    const std::scoped_lock lock(mutex_);
    storage_event_ = event;
}

TGPStorage::TInstanceStorageEvent TGPStorage::storage_event() const
{
    const std::scoped_lock lock(mutex_);
    return storage_event_;
}

void TGPStorage::notify(const Entry &entry, EStorageOperation operation, void *old_value,
                        void *new_value) const
{
    if (const TInstanceStorageEvent event = entry.event ? entry.event : storage_event())
        event(operation, old_value, new_value);
}
