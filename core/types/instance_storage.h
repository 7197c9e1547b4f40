#pragma once

#include <functional>
#include <mutex>
#include <typeindex>
#include <vector>

enum class EStorageOperation { op_add, op_replace, op_remove };

// Lets others hang one object of each class on its owner, who need not know these classes. The objects are
// not owned. It serves every thread, and an event may call back into it.
class TGPStorage {
public:
    using TInstanceStorageEvent = std::function<void(EStorageOperation, void *old_value, void *new_value)>;

    ~TGPStorage() { clear(); }

    // `event` hears of this change before it is made, and of clear().
    template <class T>
    void add_instance(T *instance, const TInstanceStorageEvent &event = {})
    {
        add({typeid(T), instance, event});
    }
    template <class T>
    T *find_instance() const // null where there is none
    {
        return static_cast<T *>(find(typeid(T)));
    }
    template <class T>
    bool remove_instance() // without an event
    {
        return remove(typeid(T));
    }
    void clear(); // the newest first

    // For the objects that have no event of their own.
    void set_storage_event(const TInstanceStorageEvent &event);
    TInstanceStorageEvent storage_event() const;

private:
    struct Entry {
        std::type_index type;
        void *object;
        TInstanceStorageEvent event;
    };

    void add(const Entry &entry);
    void *find(std::type_index type) const;
    bool remove(std::type_index type);
    void notify(const Entry &entry, EStorageOperation operation, void *old_value, void *new_value) const;

    mutable std::mutex mutex_;
    std::vector<Entry> entries_;
    TInstanceStorageEvent storage_event_;
};
