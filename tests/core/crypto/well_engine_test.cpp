/*
 * Runs random number generators against fixed checksums and against a second engine in the same
 * state. The first test folds the output of each generator into one number, while the others draw
 * from two equal engines in different ways and compare the results. Each draw advances the state,
 * so both engines of a pair must consume equally many numbers.
 */
#include "core/crypto/well_engine.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

// State words are successive multiples of the constant, wrapping at 32 bits. Multiplying by 31
// before each addition makes the sum depend on the order of the outputs.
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

TEST(WellEngine, BuffersAndWideNumbersTakeTheNumbersInTheirOrder)
{
    TWELL512_Rng engine(TWELL512_Rng::State{});
    engine.seed("seed");
    TWELL512_Rng twin = engine;

    char bytes[6];
    engine.get_buffer(bytes, true);
    twin.eat(1);
    const quint64 expected = twin.get_uint64();
    twin.eat(1);
    EXPECT_NE(expected, 0u);
    EXPECT_EQ(std::memcmp(bytes, &expected, sizeof bytes), 0);
    EXPECT_EQ(engine.get_range(0u), 0u); // which draws nothing
    EXPECT_EQ(engine(), twin());

    // Evenly spread bytes would include about 5000 / 256, or 20, zeros, so finding none shows that
    // false keeps them out.
    QByteArray many(5000, 0);
    engine.get_buffer({many.data(), 5000}, false);
    EXPECT_FALSE(many.contains('\0'));
}

TEST(WellEngine, ATextSeedsInCodePage1252AndABurntEngineStartsAgain)
{
    TWELL512_Rng engine(TWELL512_Rng::State{});
    TWELL512_Rng twin = engine;
    // Code page 1252 has the euro sign at 80 and é at E9 in hex.
    engine.seed(u"\u20ac\u00e9");
    twin.seed("\x80\xE9");
    EXPECT_EQ(engine.get_uint64(), twin.get_uint64());

    engine.burn();
    EXPECT_EQ(engine.get_uint64(), 0u);
    engine.init();
    EXPECT_NE(engine.get_uint64(), 0u);
}

TEST(RandomText, StaysInItsRange)
{
    EXPECT_EQ(random_text(100, u'a', u'b').remove(u'a').remove(u'b'), QString());
    for (const char16_t high : {u'a', u'b'})
        EXPECT_THROW(random_text(1, u'c', high), std::invalid_argument);
}
