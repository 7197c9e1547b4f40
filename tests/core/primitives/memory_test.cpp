/*
 * Checks moving, filling and comparing of raw memory, with overlapping ranges and with null
 * pointers of size zero.
 */
#include "core/text/primitives/memory.h"

#include <gtest/gtest.h>

#include <string>

TEST(Memory, MovesFillsAndComparesWhateverOverlaps)
{
    // In the first case a plain forward copy by bytes would read what it has just written and give
    // "abababa".
    const struct {
        std::size_t target;
        std::size_t source;
        std::size_t size;
        std::string result;
    } moves[] = {
        {2, 0, 5, "ababcde"}, {0, 2, 5, "cdefgfg"}, {3, 3, 4, "abcdefg"},
        {0, 6, 1, "gbcdefg"}, {6, 0, 0, "abcdefg"},
    };
    for (const auto &move : moves) {
        std::string text = "abcdefg";
        mem_move(&text[move.target], &text[move.source], move.size);
        EXPECT_EQ(text, move.result);
    }

    std::string text = "abcdefg";
    EXPECT_EQ(mem_fill(&text[1], 'x', 3), &text[1]);
    EXPECT_EQ(text, "axxxefg");
    // Bytes count as unsigned and the result is their difference: 0xFF - 0x01 = 0xFE.
    EXPECT_EQ(mem_compare("ab\xFF", "ab\x01", 3), 0xFE);
    EXPECT_EQ(mem_compare("ab\xFF", "ab\x01", 2), 0);

    mem_move(nullptr, nullptr, 0);
    mem_fill(nullptr, 0, 0);
    EXPECT_EQ(mem_compare(nullptr, nullptr, 0), 0);
}
