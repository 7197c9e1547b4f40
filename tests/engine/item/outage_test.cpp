/*
 * Checks that downloads waiting for the end of an outage are tried one by one, in the order they
 * came.
 */
#include "engine/item/outage.h"
#include "tests/core/wait_for.h"

#include <gtest/gtest.h>

namespace {

TEST(Outage, OneAtATimeTriesUntilThereIsAnAnswer)
{
    Outage outage;
    QList<int> tries;
    Outage::Trial under_way;
    for (int download = 0; download < 4; ++download)
        outage.await_end([&, download](const Outage::Trial &trial) {
            if (download == 0) // it was stopped
                return false;
            tries += download;
            under_way = trial;
            return true;
        });
    ASSERT_TRUE(wait_for([&] { return !tries.isEmpty(); }));
    EXPECT_FALSE(wait_for([&] { return tries.size() > 1; }, std::chrono::seconds(3)));
    // Dropping the trial is what lets the next one in.
    under_way.reset();
    ASSERT_TRUE(wait_for([&] { return tries.size() > 1; }));
    EXPECT_EQ(tries, (QList{1, 2}));

    // Download 2 still holds its trial, and yet the last one is called at once.
    outage.end();
    EXPECT_EQ(tries, (QList{1, 2, 3}));
}

} // namespace
