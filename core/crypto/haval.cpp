/*
 * Computes HAVAL with 3 to 5 passes and digests of 128 to 256 bits, on a state of eight words. For
 * each block, compress runs 32 steps per pass on a copy of the state and adds the result back. The
 * tables choose, by pass and step, the message word, the constant and the order of the inputs. For
 * digests below 256 bits, tailor folds the surplus words into those that stay. Both methods take
 * their parameters from the description, whose Tag must be 3, 4 or 5.
 */
#include "core/crypto/block_hash.h"

#include <bit>

namespace {

// The order in which each pass takes the words of a block, and what it adds to them: pi, after the digits
// that the state starts with.
constexpr quint8 word_order[5][32] = {
    {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 12, 13, 14, 15,
     16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28, 29, 30, 31},
    {5,  14, 26, 18, 11, 28, 7,  16, 0,  23, 20, 22, 1, 10, 4,  8,
     30, 3,  21, 9,  17, 24, 29, 6,  19, 12, 15, 13, 2, 25, 31, 27},
    {19, 9,  4, 20, 28, 17, 8,  22, 29, 14, 25, 12, 24, 30, 16, 26,
     31, 15, 7, 3,  1,  0,  18, 27, 13, 6,  21, 10, 23, 11, 5,  2},
    {24, 4,  0,  14, 2, 7,  28, 23, 26, 6,  30, 20, 18, 25, 19, 3,
     22, 11, 31, 21, 8, 27, 12, 9,  1,  29, 5,  15, 17, 10, 16, 13},
    {27, 3, 21, 26, 17, 11, 20, 29, 19, 0,  12, 7,  13, 8, 31, 10,
     5,  9, 14, 30, 18, 6,  28, 24, 2,  23, 16, 22, 4,  1, 25, 15},
};

// The empty first row is all zeros: the first pass adds no constant.
constexpr quint32 constants[5][32] = {
    {},
    {0x452821E6, 0x38D01377, 0xBE5466CF, 0x34E90C6C, 0xC0AC29B7, 0xC97C50DD, 0x3F84D5B5, 0xB5470917,
     0x9216D5D9, 0x8979FB1B, 0xD1310BA6, 0x98DFB5AC, 0x2FFD72DB, 0xD01ADFB7, 0xB8E1AFED, 0x6A267E96,
     0xBA7C9045, 0xF12C7F99, 0x24A19947, 0xB3916CF7, 0x0801F2E2, 0x858EFC16, 0x636920D8, 0x71574E69,
     0xA458FEA3, 0xF4933D7E, 0x0D95748F, 0x728EB658, 0x718BCD58, 0x82154AEE, 0x7B54A41D, 0xC25A59B5},
    {0x9C30D539, 0x2AF26013, 0xC5D1B023, 0x286085F0, 0xCA417918, 0xB8DB38EF, 0x8E79DCB0, 0x603A180E,
     0x6C9E0E8B, 0xB01E8A3E, 0xD71577C1, 0xBD314B27, 0x78AF2FDA, 0x55605C60, 0xE65525F3, 0xAA55AB94,
     0x57489862, 0x63E81440, 0x55CA396A, 0x2AAB10B6, 0xB4CC5C34, 0x1141E8CE, 0xA15486AF, 0x7C72E993,
     0xB3EE1411, 0x636FBC2A, 0x2BA9C55D, 0x741831F6, 0xCE5C3E16, 0x9B87931E, 0xAFD6BA33, 0x6C24CF5C},
    {0x7A325381, 0x28958677, 0x3B8F4898, 0x6B4BB9AF, 0xC4BFE81B, 0x66282193, 0x61D809CC, 0xFB21A991,
     0x487CAC60, 0x5DEC8032, 0xEF845D5D, 0xE98575B1, 0xDC262302, 0xEB651B88, 0x23893E81, 0xD396ACC5,
     0x0F6D6FF3, 0x83F44239, 0x2E0B4482, 0xA4842004, 0x69C8F04A, 0x9E1F9B5E, 0x21C66842, 0xF6E96C9A,
     0x670C9C61, 0xABD388F0, 0x6A51A0D2, 0xD8542F68, 0x960FA728, 0xAB5133A3, 0x6EEF0B6C, 0x137A3BE4},
    {0xBA3BF050, 0x7EFB2A98, 0xA1F1651D, 0x39AF0176, 0x66CA593E, 0x82430E88, 0x8CEE8619, 0x456F9FB4,
     0x7D84A5C3, 0x3B8B5EBE, 0xE06F75D8, 0x85C12073, 0x401A449F, 0x56C16AA6, 0x4ED3AA62, 0x363F7706,
     0x1BFEDF72, 0x429B023D, 0x37D0D724, 0xD00A1248, 0xDB0FEAD3, 0x49F1C09B, 0x075372C9, 0x80991B7B,
     0x25D479D8, 0xF6E8DEF7, 0xE3FE501A, 0xB6794C3B, 0x976CE0BD, 0x04C006BA, 0xC1A94FB6, 0x409F60C4},
};

// Which words of the state a pass hands to its function, from x0 to x6; for 3, 4 and 5 passes.
constexpr quint8 inputs[3][5][7] = {
    {{4, 2, 6, 5, 3, 0, 1}, {6, 3, 5, 0, 1, 2, 4}, {0, 5, 4, 3, 2, 1, 6}},
    {{0, 3, 5, 4, 1, 6, 2}, {4, 6, 1, 0, 2, 5, 3}, {5, 2, 0, 6, 3, 4, 1}, {3, 1, 2, 5, 0, 4, 6}},
    {{6, 2, 5, 0, 1, 4, 3},
     {5, 4, 3, 0, 1, 2, 6},
     {5, 1, 3, 4, 0, 6, 2},
     {6, 4, 0, 2, 3, 5, 1},
     {1, 3, 4, 6, 0, 5, 2}},
};

// The Boolean function of each pass, applied to all 32 bit positions at once. The caller has
// already reordered the inputs, so x0 to x6 are not the state words of those numbers.
quint32 mix(int pass, quint32 x0, quint32 x1, quint32 x2, quint32 x3, quint32 x4, quint32 x5, quint32 x6)
{
    switch (pass) {
    case 0:
        return (x1 & (x0 ^ x4)) ^ (x2 & x5) ^ (x3 & x6) ^ x0;
    case 1:
        return (x2 & ((x1 & ~x3) ^ (x4 & x5) ^ x6 ^ x0)) ^ (x4 & (x1 ^ x5)) ^ (x3 & x5) ^ x0;
    case 2:
        return (x3 & ((x1 & x2) ^ x6 ^ x0)) ^ (x1 & x4) ^ (x2 & x5) ^ x0;
    case 3:
        return (x4 & ((x5 & ~x2) ^ (x3 & ~x6) ^ x1 ^ x6 ^ x0)) ^ (x3 & ((x1 & x2) ^ x5 ^ x6)) ^ (x2 & x6) ^
               x0;
    default:
        return (x0 & ((x1 & x2 & x3) ^ ~x5)) ^ (x1 & x4) ^ (x2 & x5) ^ (x3 & x6);
    }
}

} // namespace

// The two bytes appended record the variant: the size modulo 4, the passes and a fixed 1 in the
// first, and a quarter of the size in the second. For haval256.5 they are 0x29 and 0x40, for
// haval128.3 0x19 and 0x20. The description is copied to the base and not moved, because the later
// arguments still read it.
THaval::THaval(THashDescription description, bool is_chained)
    : BlockHash(
          description, 128,
          {0x243F6A88, 0x85A308D3, 0x13198A2E, 0x03707344, 0xA4093822, 0x299F31D0, 0x082EFA98, 0xEC4E6C89},
          {is_chained ? '\x80' : '\x01',
           QByteArray(1, char(description.BitLength % 4 << 6 | description.Tag << 3 | 1)) +
               char(description.BitLength / 4),
           is_chained})
{
}

void THaval::compress(State &state, const quint32 *words) const
{
    const int passes = description().Tag;
    State work = state;
    for (int pass = 0; pass < passes; ++pass) {
        // The choice of inputs depends on the total number of passes too, so the first pass of
        // haval256.3 differs from that of haval256.5.
        const quint8(&input)[7] = inputs[passes - 3][pass];
        for (int step = 0; step < 32; ++step) {
            // Renumbers the words instead of moving all eight after each step. word(7) is work[7]
            // at step 0, work[6] at step 1 and work[7] again at step 8. The mask also wraps
            // negative differences, and as 32 is a multiple of 8, each pass begins with the
            // numbering it started from.
            const auto word = [&](int index) -> quint32 & { return work[(index - step) & 7]; };
            const auto x = [&](int index) { return word(input[index]); };
            // Replaces one word per step. The tables list only 0 to 6, so the function never sees
            // the word that is being replaced.
            word(7) = std::rotr(mix(pass, x(0), x(1), x(2), x(3), x(4), x(5), x(6)), 7) +
                      std::rotr(word(7), 11) + words[word_order[pass][step]] + constants[pass][step];
        }
    }
    // Adding the old state keeps the steps from simply being run backwards.
    for (int index = 0; index < 8; ++index)
        state[index] += work[index];
}

// Each word left out is cut into as many fields as there are words that stay, and each of those gets one.
void THaval::tailor(State &state) const
{
    // The bit positions where fields begin and end, in rows for 4, 5, 6 and 7 words kept. Each row
    // ends its fields at 32; the zeros after that are filler.
    static constexpr quint8 cuts[4][8] = {{0, 8, 16, 24, 32},
                                          {0, 6, 12, 19, 25, 32},
                                          {0, 5, 10, 16, 21, 26, 32},
                                          {0, 4, 9, 13, 18, 22, 27, 32}};
    const int kept = description().BitLength / 32;
    // With 256 bits nothing is left out, and there is no row for it.
    if (kept == 8)
        return;
    const quint8(&cut)[8] = cuts[kept - 4];
    for (int word = 0; word < kept; ++word) {
        quint32 sum = 0;
        int at = 0;
        for (int left_out = kept; left_out < 8; ++left_out) {
            // For 128 bits, word 0 takes field 1 of state[4], 2 of state[5], 3 of state[6] and 0
            // of state[7]. Adding kept avoids a negative remainder: 0 + 4 - 7 alone would be -3.
            // With seven words kept, the single surplus word is dealt out from its top field down.
            const int field = kept == 7 ? 6 - word : (word + left_out - 7 + kept) % kept;
            const int width = cut[field + 1] - cut[field];
            // Fields are packed from the lowest bit up. Only words that stay are changed, so the
            // surplus ones can be read again for each of them.
            sum |= (state[left_out] >> cut[field] & ((1u << width) - 1)) << at;
            at += width;
        }
        state[word] += sum;
    }
}
