#include "core/text/primitives/dispatch.h"
#include "core/text/primitives/kernels.h"

#include <gtest/gtest.h>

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
        if ((cpu_features() & GetParam()) != GetParam())
            GTEST_SKIP() << "this processor lacks it";
    }

    size_t below(size_t limit) { return random_() % limit; }

    template <class Check>
    void for_texts(Check check)
    {
        for (size_t size = 0; size <= 100; ++size)
            for (int round = 0; round < 30 && !HasFailure(); ++round) {
                check(text<quint8>(size));
                check(text<char16_t>(size));
            }
    }

    template <class Kernel, class Unit>
    void expect_reference(const std::vector<Unit> &a, const std::vector<Unit> &b)
    {
        // At any alignment, and up to the end of its memory, where the sanitizer sees a step too far.
        std::vector<Unit> memory(below(32));
        const size_t offset = memory.size();
        memory.insert(memory.end(), a.begin(), a.end());
        memory.shrink_to_fit();
        const auto moved = std::span<const Unit>(memory).subspan(offset);
        EXPECT_EQ(Primitive<Kernel>::best(GetParam())(moved, b), Kernel::reference(a, b))
            << testing::PrintToString(a) << testing::PrintToString(b);
    }

    template <class Unit>
    std::vector<Unit> flipped(std::vector<Unit> text)
    {
        for (Unit &unit : text)
            if (fold<true>(unit) >= 'A' && fold<true>(unit) <= 'Z')
                unit ^= 0x20;
        return text;
    }

    // Flips the case bit of one unit, whatever it is.
    template <class Unit>
    std::vector<Unit> altered(std::vector<Unit> text)
    {
        if (!text.empty())
            text[below(text.size())] ^= 0x20;
        return text;
    }

private:
    template <class Unit>
    std::vector<Unit> text(size_t size)
    {
        std::vector<Unit> units(size, 'a');
        for (Unit &unit : units)
            if (below(16) == 0)
                unit = Unit(alphabet[below(std::size(alphabet))]);
        return units;
    }

    std::mt19937 random_;
};

TEST_P(Body, ComparesTexts)
{
    for_texts([this]<class Unit>(const std::vector<Unit> &text) {
        expect_reference<Comparison<false, Unit>>(text, altered(text));
        expect_reference<Comparison<true, Unit>>(text, altered(flipped(text)));
        expect_reference<Comparison<true, Unit>>(text, flipped(text));
        expect_reference<Comparison<false, Unit>>(text,
                                                  {text.begin(), text.end() - qsizetype(text.size() / 3)});
    });
}

TEST_P(Body, FindsTheFirstOccurrence)
{
    for_texts([this]<class Unit>(const std::vector<Unit> &text) {
        if (text.empty())
            return;
        const auto start = text.begin() + qsizetype(below(text.size()));
        const std::vector<Unit> piece(start, start + qsizetype(below(size_t(text.end() - start))) + 1);
        expect_reference<FirstOccurrence<false, Unit>>(text, piece);
        expect_reference<FirstOccurrence<false, Unit>>(text, altered(piece));
        expect_reference<FirstOccurrence<true, Unit>>(text, flipped(piece));
        expect_reference<FirstOccurrence<true, Unit>>(text, altered(piece));
    });
}

TEST_P(Body, FindsTheFirstMemberOfASet)
{
    for_texts([this]<class Unit>(const std::vector<Unit> &text) {
        std::vector<Unit> set;
        for (size_t size = below(20); set.size() < size;)
            set.push_back(Unit(alphabet[below(std::size(alphabet))]));
        expect_reference<FirstMember<true, Unit>>(text, set);
        set.push_back('a');
        expect_reference<FirstMember<false, Unit>>(text, set);
    });
}

INSTANTIATE_TEST_SUITE_P(Needs, Body, testing::Values(CpuFeature::SSE2, CpuFeature::SSE2 | CpuFeature::AVX2),
                         [](const auto &needs) { return needs.param & CpuFeature::AVX2 ? "AVX2" : "SSE2"; });

TEST(Primitive, TakesTheBestBodyThatTheFeaturesAllow)
{
    using Kernel = FirstOccurrence<false, quint8>;
    using Find = Primitive<Kernel>;
    EXPECT_EQ(Find::best(0), &Kernel::reference);
    EXPECT_EQ(Find::best(CpuFeature::SSE2 | CpuFeature::SSE42), &Find::sse2);
    EXPECT_EQ(Find::best(CpuFeature::SSE2 | CpuFeature::AVX2), &Find::avx2);
}

} // namespace
