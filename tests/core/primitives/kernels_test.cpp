/*
 * Checks vectorized text kernels against their plain reference on pseudo-random texts. The suite
 * is instantiated once per set of processor features, and SetUp skips a set that the machine
 * lacks. Each test builds texts, places one at the end of a readable page and hands the same
 * arguments to the chosen body and to the reference, whose results must agree. The last test looks
 * at the choice of a body alone and runs none.
 */
#include "core/text/primitives/dispatch.h"
#include "core/text/primitives/kernels.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <random>
#include <vector>

namespace {

// Letters, what differs from them in the case bit alone, and units that end like a letter.
constexpr char16_t alphabet[] = {u'A', u'z', u'Z', u'@', u'`',   u'[',  u'{',
                                 0,    u' ', 0xC1, 0xE1, 0x4161, 0xFF21};

// Runs every body that this processor allows on random texts of every length, beside the reference.
class Body : public testing::TestWithParam<quint64> {
protected:
    void SetUp() override
    {
        // All bits of the parameter must be present: with AVX512BW but no BMI2, the AVX512 set is
        // skipped.
        if ((cpu_features() & GetParam()) != GetParam())
            GTEST_SKIP() << "this processor lacks it";
    }

    // The limit must not be zero, since it is a divisor.
    size_t below(size_t limit) { return random_() % limit; }

    template <class Check>
    void for_texts(Check check)
    {
        // Lengths up to 150 pass through every remainder that a loop over 16, 32 or 64 bytes can
        // leave. After a failure the rounds stop, so one broken body doesn't flood the log.
        for (size_t size = 0; size <= 150; ++size)
            for (int round = 0; round < 30 && !HasFailure(); ++round) {
                check(text<char>(size));
                check(text<char16_t>(size));
            }
    }

    template <class Kernel, class... Arguments>
    void expect_reference(const Arguments &...arguments)
    {
        // The body is chosen by the parameter, not by what the processor offers, so the SSE2 body
        // is tested on newer machines too.
        EXPECT_EQ(Primitive<Kernel>::best(GetParam())(arguments...), Kernel::reference(arguments...))
            << testing::PrintToString(std::tuple(arguments...));
    }

    // Copies the text to the end of a page before one that can't be read: the sanitizer sees no masked load.
    template <class Unit>
    auto at_the_edge(const std::vector<Unit> &text)
    {
        // Mapped once for each unit type and kept until the program ends. The next call overwrites
        // the same bytes, so a view from an earlier call must not be used after it.
        static char *const end = [] {
            const size_t page = size_t(sysconf(_SC_PAGESIZE));
            void *pages = mmap(nullptr, 2 * page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
            mprotect(static_cast<char *>(pages) + page, page, PROT_NONE);
            return static_cast<char *>(pages) + page;
        }();
        // The last unit touches the protected page, so reading one unit too many crashes. The text
        // must fit into one page; 150 units of two bytes take 300.
        auto *start = reinterpret_cast<Unit *>(end) - text.size();
        std::ranges::copy(text, start);
        return decltype(view(text))(start, qsizetype(text.size()));
    }

    static QByteArrayView view(const std::vector<char> &text) { return text; }
    static QStringView view(const std::vector<char16_t> &text) { return text; }

    template <class Unit>
    std::vector<Unit> flipped(std::vector<Unit> text)
    {
        // Letters change their case and other units stay, so the result equals the text when case
        // is ignored.
        for (Unit &unit : text)
            if (fold<true>(unit) >= 'A' && fold<true>(unit) <= 'Z')
                unit ^= 0x20;
        return text;
    }

    // Flips the case bit of one unit, whatever it is.
    template <class Unit>
    std::vector<Unit> altered(std::vector<Unit> text)
    {
        // An empty text has no unit to pick. Flipping the bit turns 'a' into 'A', which matches
        // without regard to case, but '@' into '`', which must not.
        if (!text.empty())
            text[below(text.size())] ^= 0x20;
        return text;
    }

private:
    template <class Unit>
    std::vector<Unit> text(size_t size)
    {
        std::vector<Unit> units(size, 'a');
        // About one unit in sixteen is replaced and the rest stay 'a', which gives long runs and
        // many near matches. As a char, 0x4161 is cut to 0x61, another 'a'.
        for (Unit &unit : units)
            if (below(16) == 0)
                unit = Unit(alphabet[below(std::size(alphabet))]);
        return units;
    }

    // Never seeded, so a test draws the same texts in each run and a failure can be repeated.
    std::mt19937 random_;
};

TEST_P(Body, ComparesTexts)
{
    for_texts([this]<class Unit>(std::vector<Unit> text) {
        // The last one has the other case throughout and one more flipped bit, so it may or may
        // not equal the text without regard to case.
        const auto other_case = flipped(text), other = altered(text), almost = altered(other_case);
        const auto edge = at_the_edge(text);
        using Text = decltype(view(text));
        expect_reference<Comparison<false, Text>>(edge, view(other));
        // Different lengths: of 9 units 6 remain. Below 3 units nothing is cut and both sides are
        // equal.
        expect_reference<Comparison<false, Text>>(edge, edge.chopped(edge.size() / 3));
        expect_reference<Comparison<true, Text>>(edge, view(other_case));
        expect_reference<Comparison<true, Text>>(edge, view(almost));
    });
}

TEST_P(Body, FindsTheFirstOccurrence)
{
    for_texts([this]<class Unit>(std::vector<Unit> text) {
        // The piece may be empty or the whole text: with start at the very end, the size is drawn
        // below 1 and is 0.
        const size_t start = below(text.size() + 1), size = below(text.size() - start + 1);
        const std::vector piece(text.begin() + qsizetype(start), text.begin() + qsizetype(start + size));
        const auto edge = at_the_edge(text);
        // Mostly 1; in about a quarter of the texts anything from 0 to two past the end.
        const qsizetype from = below(4) == 0 ? qsizetype(below(size_t(edge.size()) + 3)) : 1;
        using Text = decltype(view(text));
        expect_reference<FirstOccurrence<false, Text>>(view(piece), edge, from);
        expect_reference<FirstOccurrence<false, Text>>(view(altered(piece)), edge, from);
        expect_reference<FirstOccurrence<true, Text>>(view(flipped(piece)), edge, from);
        expect_reference<FirstOccurrence<true, Text>>(view(altered(piece)), edge, from);
    });
}

TEST_P(Body, FindsBytesInUtf16AndTheReverse)
{
    for_texts([this]<class Unit>(std::vector<Unit> text) {
        const auto edge = at_the_edge(text);
        // The needle has the other unit width than the text. 0xE1 is negative as a signed char, so
        // widening it with its sign would miss the match.
        const std::vector bytes{'a', '\xE1', 'a'};
        const std::vector wide{u'a', u'\xE1', u'a'};
        if constexpr (sizeof(Unit) == 1)
            expect_reference<FirstOccurrence<false, QByteArrayView, QStringView>>(view(wide), edge, 1);
        else
            expect_reference<FirstOccurrence<false, QStringView, QByteArrayView>>(view(bytes), edge, 1);
    });
}

TEST_P(Body, CountsCharacters)
{
    std::vector<char> text;
    // Grows by one byte of any value at a time, from empty to 299, so malformed UTF-8 is counted
    // too.
    for (; text.size() < 300; text.push_back(char(below(256))))
        expect_reference<CharacterCount>(at_the_edge(text));
}

TEST_P(Body, FindsTheFirstMemberOfASet)
{
    for_texts([this]<class Unit>(std::vector<Unit> text) {
        std::vector<Unit> set;
        // Up to 19 members, perhaps none, and repeated ones are allowed.
        for (size_t size = below(20); set.size() < size;)
            set.push_back(Unit(alphabet[below(std::size(alphabet))]));
        const auto edge = at_the_edge(text);
        using Text = decltype(view(text));
        expect_reference<FirstMember<true, Text>>(edge, view(set));
        // With 'a' in the set, the filler that makes up most of the text consists of members.
        set.push_back('a');
        expect_reference<FirstMember<false, Text>>(edge, view(set));
    });
}

constexpr quint64 avx512 = CpuFeature::AVX512BW | CpuFeature::BMI2;
INSTANTIATE_TEST_SUITE_P(Needs, Body, testing::Values(CpuFeature::SSE2, CpuFeature::AVX2, avx512),
                         [](const auto &needs) {
                             return needs.param == avx512             ? "AVX512"
                                    : needs.param == CpuFeature::AVX2 ? "AVX2"
                                                                      : "SSE2";
                         });

// Addresses are compared and nothing is executed, so this holds on any processor. AVX512BW without
// BMI2 falls back to AVX2, and no features at all give the reference.
TEST(Primitive, TakesTheBestBodyThatTheFeaturesAllow)
{
    using Kernel = FirstOccurrence<false, QByteArrayView>;
    using Find = Primitive<Kernel>;
    EXPECT_EQ(Find::best(0), &Kernel::reference);
    EXPECT_EQ(Find::best(CpuFeature::SSE2 | CpuFeature::SSE42), &Find::sse2);
    EXPECT_EQ(Find::best(CpuFeature::SSE2 | CpuFeature::AVX2 | CpuFeature::AVX512BW), &Find::avx2);
    EXPECT_EQ(Find::best(CpuFeature::AVX2 | avx512), &Find::avx512);
}

} // namespace
