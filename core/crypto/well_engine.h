/*
 * Turns a state of 32-bit words into pseudo-random numbers, and these into ranges, characters,
 * buffers and texts. WellEngine keeps the state as a ring and steps through it, while a Steps type
 * supplies the ring's size, the offsets of the words to read and the shifts that mix them. Each
 * draw goes through operator() and changes the state, so the number and order of calls decide what
 * comes next.
 */
#pragma once

#include <QRandomGenerator>
#include <QString>
#include <QStringEncoder>

#include <algorithm>
#include <array>
#include <bit>
#include <functional>
#include <span>
#include <stdexcept>

// The WELL generators of Panneton, L'Ecuyer and Matsumoto, as engines for <random>. Who sees their numbers
// can foretell the next ones: secrets take QRandomGenerator::system().
template <class Steps>
class WellEngine {
public:
    using result_type = quint32;
    using State = std::array<quint32, Steps::size>;
    static constexpr result_type min() { return 0; }
    static constexpr result_type max() { return ~result_type(0); }

    // The state starts as zeros, from which only zeros would follow, so it needs init() at once.
    WellEngine() { init(); }
    explicit WellEngine(const State &state) : state_(state) {}

    // The large generators only: tempered numbers are spread more evenly.
    void set_tempering(bool on) { tempering_ = on; }

    result_type operator()()
    {
        // With low_bits 0x7FFFFFFF, this joins the top bit of one word to the lower 31 bits of the
        // next one back. With low_bits 0 it is simply word(-1).
        const quint32 z0 = (word(-1) & ~Steps::low_bits) | (word(-2) & Steps::low_bits);
        const quint32 z1 = Steps::z1(word(0), word(Steps::m1));
        const quint32 z2 = Steps::z2(word(Steps::m2), word(Steps::m3));
        word(0) = z1 ^ z2;
        word(-1) = Steps::next(z0, z1, z2);
        // Adding size - 1 goes back by one without falling below 0: in a ring of 16, index 0
        // becomes 15. What was just written to word(-1) is now word(0), the number to return.
        index_ = (index_ + Steps::size - 1) % Steps::size;

        quint32 number = word(0);
        // Alters only the number handed out, never the state. The small generators have masks of
        // 0, so it does nothing there.
        if (tempering_) {
            number ^= number << 7 & Steps::tempering[0];
            number ^= number << 15 & Steps::tempering[1];
        }
        return number;
    }

    // Mixes the system's randomness into the state.
    void init()
    {
        State fresh;
        QRandomGenerator::system()->generate(fresh.begin(), fresh.end());
        std::ranges::transform(state_, fresh, state_.begin(), std::bit_xor());
    }
    // Mixes bytes into the state, repeating the shorter of the two.
    void seed(QByteArrayView data)
    {
        // XOR adds to what is there, so the same seed twice in a row cancels itself. A repeatable
        // sequence must start from the constructor that takes a State, as the default one has
        // already mixed in random words.
        auto *bytes = reinterpret_cast<char *>(state_.data());
        for (qsizetype at = 0; !data.isEmpty() && at < qMax(Steps::size, data.size()); ++at)
            bytes[at % Steps::size] ^= data[at % data.size()];
    }
    void seed(QStringView text) { seed(QByteArray(QStringEncoder("windows-1252")(text))); }
    void burn() { state_ = {}; } // only zeros follow
    void eat(int count)
    {
        for (; count > 0; --count)
            (*this)();
    }

    bool get_bool() { return (*this)() & 0x80; }
    // The largest number, 2^32 - 1, gives 1 - 2^-32, which a double holds exactly.
    double get_double() { return (*this)() * 0x1p-32; } // below 1
    quint64 get_uint64()
    {
        // Drawn in a statement of its own, because C++ doesn't fix which operand of | is evaluated
        // first.
        const quint64 low = (*this)();
        return quint64((*this)()) << 32 | low;
    }
    // Below `maxval`, and drawn in its width.
    template <std::unsigned_integral Number>
    Number get_range(Number maxval)
    {
        // Narrow types keep the low bits: for a quint8 limit of 10, the number 0x1234 becomes 0x34
        // = 52, and 52 % 10 = 2. The test for 0 prevents a division by zero.
        return maxval == 0 ? 0 : Number(sizeof(Number) == 8 ? get_uint64() : (*this)()) % maxval;
    }

    // Characters that Unicode has, but not 0.
    char get_ansichar() { return char(get_character(0x7F)); }
    // Surrogates have a category of their own, so half of a pair can come out alone.
    char16_t get_widechar() { return char16_t(get_character(0xFFFF)); }
    // The mask reaches beyond 0x10FFFF, the last code point. What lies above counts as not
    // assigned and is drawn again.
    char32_t get_ucs4char() { return get_character(0x1FFFFF); }

    // Both pass over one number before and one after.
    void xor_buffer(std::span<char> buffer)
    {
        // XOR undoes itself, so an engine in the same state turns the result back. Six bytes use
        // up four numbers: one before, two for the bytes and one after.
        eat(1);
        mix_into(buffer);
        eat(1);
    }
    void get_buffer(std::span<char> buffer, bool allow_zero)
    {
        // mix_into() only XORs, so it needs zeros beneath it to leave plain random bytes.
        std::ranges::fill(buffer, 0);
        eat(1);
        mix_into(buffer);
        // Each zero costs at least one more number, so without `allow_zero` the distance the
        // engine moves depends on what it draws.
        for (char &byte : buffer)
            while (byte == 0 && !allow_zero)
                byte = char((*this)());
        eat(1);
    }

private:
    char32_t get_character(quint32 mask)
    {
        // Unfit numbers are dropped, so the count of draws varies. The state mustn't be all zeros
        // here, or the loop would never end.
        for (;;)
            if (const char32_t code = (*this)() & mask;
                code != 0 && QChar::category(code) != QChar::Other_NotAssigned)
                return code;
    }

    void mix_into(std::span<char> buffer)
    {
        quint32 number = 0;
        // One number serves four bytes, the lowest first: 0x44332211 is used as 0x11, 0x22, 0x33,
        // 0x44. What is left of the last number is lost.
        for (std::size_t at = 0; at < buffer.size(); ++at, number >>= 8) {
            if (at % 4 == 0)
                number = (*this)();
            buffer[at] ^= char(number);
        }
    }

    // The added size keeps the sum from being negative for the offsets -1 and -2, where % would
    // give a negative index.
    quint32 &word(int offset) { return state_[(index_ + Steps::size + offset) % Steps::size]; }

    State state_ = {};
    int index_ = 0;
    bool tempering_ = false;
};

namespace well {

// Shifts to the right, or to the left by a negative count.
constexpr quint32 shift(int count, quint32 word)
{
    // C++ doesn't define shifts by a negative count, hence the two cases: shift(-2, 1) is 4 and
    // shift(2, 4) is 1.
    return count < 0 ? word << -count : word >> count;
}

constexpr quint32 mix(int count, quint32 word)
{
    return word ^ shift(count, word);
}

// Sixteen words make 512 bits. The offsets, shifts and masks of a Steps type belong together;
// changing one gives another generator, whose period and quality are unknown.
struct Steps512 {
    static constexpr int size = 16, m1 = 13, m2 = 9, m3 = 5;
    static constexpr quint32 low_bits = 0, tempering[] = {0, 0};
    static quint32 z1(quint32 v0, quint32 v1) { return mix(-16, v0) ^ mix(-15, v1); }
    static quint32 z2(quint32 v2, quint32) { return mix(11, v2); }
    static quint32 next(quint32 z0, quint32 z1, quint32 z2)
    {
        const quint32 z3 = z1 ^ z2;
        return mix(-2, z0) ^ mix(-18, z1) ^ shift(-28, z2) ^ z3 ^ (shift(-5, z3) & 0xDA442D24);
    }
};

struct Steps1024 {
    static constexpr int size = 32, m1 = 3, m2 = 24, m3 = 10;
    static constexpr quint32 low_bits = 0, tempering[] = {0, 0};
    static quint32 z1(quint32 v0, quint32 v1) { return v0 ^ mix(8, v1); }
    static quint32 z2(quint32 v2, quint32 v3) { return mix(-19, v2) ^ mix(-14, v3); }
    static quint32 next(quint32 z0, quint32 z1, quint32 z2)
    {
        return mix(-11, z0) ^ mix(-7, z1) ^ mix(-13, z2);
    }
};

// 624 words have 19968 bits, and the 31 in low_bits don't count, which leaves 19937.
struct Steps19937 {
    static constexpr int size = 624, m1 = 70, m2 = 179, m3 = 449;
    static constexpr quint32 low_bits = 0x7FFFFFFF, tempering[] = {0xE46E1700, 0x9B868000};
    static quint32 z1(quint32 v0, quint32 v1) { return mix(-25, v0) ^ mix(27, v1); }
    static quint32 z2(quint32 v2, quint32 v3) { return shift(9, v2) ^ mix(1, v3); }
    static quint32 next(quint32 z0, quint32 z1, quint32 z2)
    {
        return z0 ^ mix(-9, z1) ^ mix(-21, z2) ^ mix(21, z1 ^ z2);
    }
};

// 1391 words have 44512 bits, less the 15 in low_bits: 44497.
struct Steps44497 {
    static constexpr int size = 1391, m1 = 23, m2 = 481, m3 = 229;
    static constexpr quint32 low_bits = 0x7FFF, tempering[] = {0x93DD1400, 0xFA118000};
    static quint32 z1(quint32 v0, quint32 v1) { return mix(-24, v0) ^ mix(30, v1); }
    static quint32 z2(quint32 v2, quint32 v3) { return mix(-10, v2) ^ shift(-26, v3); }
    static quint32 next(quint32 z0, quint32 z1, quint32 z2)
    {
        const quint32 turned = std::rotl(z2, 9) & 0xFBFFFFFF;
        return z0 ^ mix(20, z1) ^ turned ^ (z2 & 0x20000 ? 0xB729FCEC : 0) ^ z1 ^ z2;
    }
};

} // namespace well

using TWELL512_Rng = WellEngine<well::Steps512>;
using TWELL1024_Rng = WellEngine<well::Steps1024>;
using TWELL19337_Rng = WellEngine<well::Steps19937>; // WELL19937
using TWELL44497_Rng = WellEngine<well::Steps44497>;

// Code units from `low` to `high`. Unless that is all there are, only the first 256 of them occur.
inline QString random_text(int count, char16_t low, char16_t high)
{
    if (high < low)
        throw std::invalid_argument("There is no character to draw.");
    TWELL512_Rng engine;
    // The full range has a width of 0x10000, which no longer fits into a char16_t.
    const quint32 width = high - low + 1;
    QString text(count, Qt::Uninitialized);
    // From 'a' to 'z' the width is 26, so a byte of 200 gives 200 % 26 = 18 and with it an 's'.
    for (QChar &character : text)
        character = QChar(char16_t(width == 0x10000 ? engine() : low + quint8(engine()) % width));
    return text;
}
