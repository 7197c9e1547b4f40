/*
 * Follows the events of a storage that holds one pointer for each class. The storage reports
 * changes through a general callback or through one given with the object, and its destruction
 * reports what is left.
 */
#include "core/types/instance_storage.h"

#include <gtest/gtest.h>

using enum EStorageOperation;

namespace {

using Events = std::vector<std::tuple<EStorageOperation, void *, void *>>;

TEST(InstanceStorage, KeepsOneObjectOfEachClassAndTellsOfChanges)
{
    int first = 1, second = 2;
    double other = 3;
    // Must outlive the storage, whose destructor still appends the two removals.
    Events events;
    {
        TGPStorage storage;
        storage.set_storage_event([&](EStorageOperation operation, void *old_value, void *new_value) {
            events.emplace_back(operation, old_value, new_value);
            EXPECT_EQ(storage.find_instance<char>(), nullptr); // it may call back
        });
        storage.add_instance(&first);
        // Adding the same pointer again causes no event, whereas another int replaces the first in
        // a single op_replace.
        storage.add_instance(&first);
        storage.add_instance(&other);
        storage.add_instance(&second);
        EXPECT_EQ(storage.find_instance<int>(), &second);
        EXPECT_FALSE(storage.remove_instance<char>());
    }
    EXPECT_EQ(events, (Events{{op_add, nullptr, &first},
                              {op_add, nullptr, &other},
                              {op_replace, &first, &second},
                              {op_remove, &other, nullptr},
                              {op_remove, &second, nullptr}}));
}

TEST(InstanceStorage, AnObjectsOwnEventComesInPlaceOfTheGeneralOne)
{
    int object = 0, own = 0, general = 0;
    TGPStorage storage;
    storage.set_storage_event([&](auto...) { ++general; });
    storage.add_instance(&object, [&](auto...) { ++own; });
    EXPECT_TRUE(storage.remove_instance<int>());
    EXPECT_EQ(storage.find_instance<int>(), nullptr);
    // Nothing is left to report here, so own stays at one call for the whole life of the object.
    storage.clear();
    EXPECT_EQ(own, 1);
    EXPECT_EQ(general, 0);
}

} // namespace
