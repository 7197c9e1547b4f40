#include "core/crypto/well_engine.h"

#include <gtest/gtest.h>

namespace {

template <class Engine>
quint32 sum_of_5000_numbers(bool tempering)
{
    typename Engine::State state;
    for (quint32 index = 0; index < state.size(); ++index)
        state[index] = (index + 1) * 0x9E3779B9;
    Engine engine(state);
    engine.set_tempering(tempering);
    quint32 sum = 0;
    for (int count = 0; count < 5000; ++count)
        sum = sum * 31 + engine();
    return sum;
}

} // namespace

// The sums come from the generators of Apache Commons Math.
TEST(WellEngine, GivesThePublishedNumbers)
{
    EXPECT_EQ(sum_of_5000_numbers<TWELL512_Rng>(false), 0x09B1F424u);
    EXPECT_EQ(sum_of_5000_numbers<TWELL1024_Rng>(false), 0x818A1F47u);
    EXPECT_EQ(sum_of_5000_numbers<TWELL19337_Rng>(false), 0xD22856B6u);
    EXPECT_EQ(sum_of_5000_numbers<TWELL19337_Rng>(true), 0xBD9CD0B6u);
    EXPECT_EQ(sum_of_5000_numbers<TWELL44497_Rng>(false), 0xC1FFB67Cu);
    EXPECT_EQ(sum_of_5000_numbers<TWELL44497_Rng>(true), 0xB460927Cu);
}
