/*
 * Computes RIPEMD-128 on a state of four words. For each block of 16 words, two lines of 64 steps
 * start from the same state and run independently, each with its own tables; their results are
 * then added crosswise into the state.
 */
#include "core/crypto/block_hash.h"

#include <bit>

namespace {

// A step adds a word and a constant, and turns the sum. Two lines of steps run over the same block.
struct Line {
    // Each row holds every number from 0 to 15 once, so a round uses each word of the block
    // exactly once.
    quint8 words[4][16];
    quint8 turns[4][16];
    quint32 constants[4];
    int functions[4];
};

constexpr Line lines[] = {
    {{{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15},
      {7, 4, 13, 1, 10, 6, 15, 3, 12, 0, 9, 5, 2, 14, 11, 8},
      {3, 10, 14, 4, 9, 15, 8, 1, 2, 7, 0, 6, 13, 11, 5, 12},
      {1, 9, 11, 10, 0, 8, 12, 4, 13, 3, 7, 15, 14, 5, 6, 2}},
     {{11, 14, 15, 12, 5, 8, 7, 9, 11, 13, 14, 15, 6, 7, 9, 8},
      {7, 6, 8, 13, 11, 9, 7, 15, 7, 12, 15, 9, 11, 7, 13, 12},
      {11, 13, 6, 7, 14, 9, 13, 15, 14, 8, 13, 6, 5, 12, 7, 5},
      {11, 12, 14, 15, 14, 15, 9, 8, 9, 14, 5, 6, 8, 6, 5, 12}},
     {0, 0x5A827999, 0x6ED9EBA1, 0x8F1BBCDC},
     {0, 1, 2, 3}},
    {{{5, 14, 7, 0, 9, 2, 11, 4, 13, 6, 15, 8, 1, 10, 3, 12},
      {6, 11, 3, 7, 0, 13, 5, 10, 14, 15, 8, 12, 4, 9, 1, 2},
      {15, 5, 1, 3, 7, 14, 6, 9, 11, 8, 12, 2, 10, 0, 4, 13},
      {8, 6, 4, 1, 3, 11, 15, 0, 5, 12, 2, 13, 9, 7, 10, 14}},
     {{8, 9, 9, 11, 13, 15, 15, 5, 7, 7, 8, 11, 14, 14, 12, 6},
      {9, 13, 15, 7, 12, 8, 9, 11, 7, 7, 12, 7, 6, 15, 13, 11},
      {9, 7, 15, 11, 8, 6, 6, 14, 12, 13, 5, 14, 13, 13, 7, 5},
      {15, 5, 8, 11, 14, 14, 6, 14, 6, 9, 12, 9, 12, 5, 15, 8}},
     {0x50A28BE6, 0x5C4DD124, 0x6D703EF3, 0},
     {3, 2, 1, 0}},
};

// The line tables choose the function by number: the first line goes from 0 up to 3, the second
// from 3 down to 0.
quint32 mix(int function, quint32 x, quint32 y, quint32 z)
{
    switch (function) {
    case 0:
        return x ^ y ^ z;
    case 1:
        return (x & y) | (~x & z);
    case 2:
        return (x | ~y) ^ z;
    default:
        return (x & z) | (y & ~z);
    }
}

} // namespace

TRipeMD128::TRipeMD128(THashDescription description)
    : BlockHash(std::move(description), 64, {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476}, {'\x80', {}})
{
}

void TRipeMD128::compress(State &state, const quint32 *words) const
{
    std::array<quint32, 4> results[2];
    for (int line = 0; line < 2; ++line) {
        const Line &steps = lines[line];
        quint32 a = state[0], b = state[1], c = state[2], d = state[3];
        for (int round = 0; round < 4; ++round) {
            for (int step = 0; step < 16; ++step) {
                const quint32 sum = a + mix(steps.functions[round], b, c, d) +
                                    words[steps.words[round][step]] + steps.constants[round];
                // The four words move along by one, and the turned sum becomes the new b. The sum
                // had to be taken first, as it needs the old a.
                a = d;
                d = c;
                c = b;
                b = std::rotl(sum, steps.turns[round][step]);
            }
        }
        results[line] = {a, b, c, d};
    }
    // The loop overwrites words that are still needed: state[3] is made from the old state[0].
    const State before = state;
    // Each new word joins three different positions: state[0] is the old state[1] plus c of the
    // first line plus d of the second.
    for (int word = 0; word < 4; ++word)
        state[word] = before[(word + 1) % 4] + results[0][(word + 2) % 4] + results[1][(word + 3) % 4];
}
