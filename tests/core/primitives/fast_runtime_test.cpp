/*
 * Checks the text primitives for lengths, comparison, prefixes, searching, character sets and
 * letter case. Names ending in _a work on bytes and those in _w on UTF-16, while mixed forms take
 * one of each. The tables hold bytes that are widened through Latin-1, which keeps each value, so
 * both widths must give the same results. Variants that ignore case fold only the letters A to Z.
 */
#include "core/text/primitives/fast_runtime.h"

#include <gtest/gtest.h>

#include <limits>

using namespace Qt::StringLiterals;

namespace {

TEST(Length, NullIsEmptyAndContinuationBytesAreNoCharacters)
{
    EXPECT_EQ(str_len_a(nullptr), 0);
    EXPECT_EQ(str_len_a("abc"), 3);
    EXPECT_EQ(str_len_w(nullptr), 0);
    EXPECT_EQ(str_len_w(u"12345678"), 8);
    EXPECT_EQ(raw_utf8_len({}), 0);
    // The zero counts as a character, and so do the sequences of two, three and four bytes, each
    // once.
    EXPECT_EQ(raw_utf8_len("a\0é€😀"_ba), 5);
    // Only the "A" and the lead byte \xC0 count, although nothing follows the latter.
    EXPECT_EQ(raw_utf8_len("A\x80\x80\x80\xC0"), 2);
}

TEST(Compare, GivesTheDifferenceOfTheFirstUnitsThatDiffer)
{
    // A missing unit counts as zero, so abc against ab gives 'c'. Folding goes to upper case,
    // which matters for "_": it sorts before 'a' (95 - 97) but after 'A' (95 - 65). Bytes are
    // unsigned, so \xE9 is above 'z'. Where a zero meets the end of the other text, the longer
    // text is greater by 1.
    const struct {
        QByteArray a, b;
        int exact, folded;
    } cases[] = {
        {"abc", "abd", -1, -1},
        {"abc", "ab", 'c', 'C'},
        {"", "a", -'a', -'A'},
        {{}, "", 0, 0},
        {"HELLO", "hello", 'H' - 'h', 0},
        {"a", "B", 'a' - 'B', -1},
        {"_", "a", '_' - 'a', '_' - 'A'},
        {"abc", "ABCD", 'a' - 'A', -'D'},
        {"\xE9", "\xC9", 32, 32},
        {"\xE9", "z", 0xE9 - 'z', 0xE9 - 'Z'},
        {"good\0evil"_ba, "good", 1, 1},
        {"a long text that is equal until its very last letter",
         "a long text that is equal until its very last letteR", 'r' - 'R', 0},
    };
    for (const auto &[a, b, exact, folded] : cases) {
        SCOPED_TRACE(a.toStdString() + " and " + b.toStdString());
        const QString wide_a = QString::fromLatin1(a), wide_b = QString::fromLatin1(b);
        EXPECT_EQ(str_comp_a(a, b), exact);
        EXPECT_EQ(str_comp_w(wide_a, wide_b), exact);
        EXPECT_EQ(str_comp_aw(a, wide_b), exact);
        // Swapping the texts must only turn the sign.
        EXPECT_EQ(str_comp_a(b, a), -exact);
        EXPECT_EQ(str_icomp_a(a, b), folded);
        EXPECT_EQ(str_icomp_w(wide_a, wide_b), folded);
        EXPECT_EQ(str_icomp_aw(a, wide_b), folded);
    }
    // Units are unsigned as well; as a signed number 0xD800 would be negative.
    EXPECT_GT(str_comp_w(u"\xD800", u"A"), 0);
    // The low byte of š (U+0161) is 0x61, the letter "a", so comparing low bytes would call the
    // two equal.
    EXPECT_LT(str_comp_aw("a", u"š"), 0);
}

TEST(Starts, AnEmptyPrefixStartsEveryText)
{
    // "{" and "[" differ by 0x20, just as a small and a capital letter do, but they are no letters
    // and must not match when case is ignored.
    const struct {
        QByteArray text, prefix;
        bool exact, folded;
    } cases[] = {
        {"hello", "he", true, true},   {"hello", "hello", true, true}, {"hello", "hello!", false, false},
        {"hello", "lo", false, false}, {"ABCdef", "abc", false, true}, {"{x", "[", false, false},
        {"hello", "", true, true},     {"", "", true, true},           {"", "a", false, false},
    };
    for (const auto &[text, prefix, exact, folded] : cases) {
        SCOPED_TRACE(text.toStdString() + " and " + prefix.toStdString());
        EXPECT_EQ(str_starts_a(text, prefix), exact);
        EXPECT_EQ(str_starts_w(QString::fromLatin1(text), QString::fromLatin1(prefix)), exact);
        EXPECT_EQ(str_istarts_a(text, prefix), folded);
        EXPECT_EQ(str_istarts_w(QString::fromLatin1(text), QString::fromLatin1(prefix)), folded);
    }
}

TEST(Find, CountsFromOneAndBeginsAtTheStart)
{
    // Both start and result count from one, and zero means not found. An empty pattern is not
    // found, though it counts as a prefix above. A start of zero or beyond the end finds nothing,
    // and the largest start must not overflow when a length is added to it. In the last case the
    // lone "r" at 2 is no match; "rc" begins at 17.
    const struct {
        QByteArray pattern, text;
        qsizetype start, exact, folded;
    } cases[] = {
        {"", "abc", 1, 0, 0},
        {"abc", "ab", 1, 0, 0},
        {"abc", "xabc", 1, 2, 2},
        {"ABC", "xabc", 1, 0, 2},
        {"ab", "aab", 1, 2, 2},
        {"aa", "aaa", 2, 2, 2},
        {"a", "abca", 2, 4, 4},
        {"a", "abca", 5, 0, 0},
        {"a", "abca", 0, 0, 0},
        {"abcde", "a", std::numeric_limits<qsizetype>::max(), 0, 0},
        {"a", "", 1, 0, 0},
        {"-x", "a-X", 1, 0, 2},
        {"[", "{", 1, 0, 0},
        {"@", "`", 1, 0, 0},
        {"\xC9", "\xE9", 1, 0, 0},
        {"\xE9", "i\xE9", 1, 2, 2},
        {"\0b"_ba, "a\0b"_ba, 1, 2, 2},
        {"RC", "privatealphabetarcrelease", 1, 0, 17},
    };
    for (const auto &[pattern, text, start, exact, folded] : cases) {
        SCOPED_TRACE(pattern.toStdString() + " in " + text.toStdString());
        const QString wide_pattern = QString::fromLatin1(pattern), wide_text = QString::fromLatin1(text);
        EXPECT_EQ(str_find_a(pattern, text, start), exact);
        EXPECT_EQ(str_find_w(wide_pattern, wide_text, start), exact);
        EXPECT_EQ(str_find_a_in_w(pattern, wide_text, start), exact);
        EXPECT_EQ(str_find_w_in_a(wide_pattern, text, start), exact);
        EXPECT_EQ(str_ifind_a(pattern, text, start), folded);
        EXPECT_EQ(str_ifind_w(wide_pattern, wide_text, start), folded);
    }
    // Narrowing š to its low byte would turn the pattern into "aa" and find it at 1.
    EXPECT_EQ(str_find_w_in_a(u"aš", "a\x61"), 0);
}

TEST(IndexOfChar, TheFirstCountsFromZeroAndTheLastFromOne)
{
    // Here -1 means not found, as position 0 is a valid answer. A start that is negative or beyond
    // the end finds nothing.
    EXPECT_EQ(str_index_of_char_a(':', "host:8080"), 4);
    EXPECT_EQ(str_index_of_char_a(':', "host:8080", 5), -1);
    EXPECT_EQ(str_index_of_char_a(':', "host:8080", 20), -1);
    EXPECT_EQ(str_index_of_char_a(':', "host:8080", -1), -1);
    EXPECT_EQ(str_index_of_char_w(u':', u"host:8080", -1), -1);
    // A zero byte is searched for like any other and doesn't end the text.
    EXPECT_EQ(str_index_of_char_a(0, "ab\0c"_ba, 1), 2);
    EXPECT_EQ(str_index_of_char_w(u':', u"host:8080"), 4);
    EXPECT_EQ(str_index_of_char_w(u':', u":host:8080", 1), 5);
    EXPECT_EQ(str_index_of_char_w(u':', u"host:8080", 20), -1);
    // U+0141 has the low byte 0x41, which is "A", so the whole unit must be compared.
    EXPECT_EQ(str_index_of_char_w(u'\u0141', u"ABC"), -1);
    // The last slash has index 3, which is 4 when counted from one; that leaves 0 for not found.
    EXPECT_EQ(str_last_index_of_char_a('/', "a/b/c"), 4);
    EXPECT_EQ(str_last_index_of_char_a('x', "a/b/c"), 0);
    EXPECT_EQ(str_last_index_of_char_a('x', {}), 0);
    EXPECT_EQ(str_last_index_of_char_w(u'/', u"a/b/c"), 4);
    EXPECT_EQ(str_last_index_of_char_w(u'/', {}), 0);
}

TEST(Sets, TheEarliestMemberCountsWhereverItStandsInTheSet)
{
    // The index is that of the first character in the set, or -1. The span counts leading
    // characters that are in the set, the cspan those that are not, up to the whole length if none
    // is: 9 for key=value. In "xab" the "a" is the 17th member of its set and must still win over
    // the "b" after it.
    const struct {
        QByteArray text, set;
        qsizetype index, span, cspan;
    } cases[] = {
        {"hello, world", ", ", 5, 0, 5}, {"xab", "bcdefghijklmnopqa", 1, 0, 1},
        {"   abc", " \t", 0, 3, 0},      {"key=value", "", -1, 0, 9},
        {"", "abc", -1, 0, 0},           {"aaa", "aaaa", 0, 3, 0},
    };
    for (const auto &[text, set, index, span, cspan] : cases) {
        SCOPED_TRACE(text.toStdString() + " and " + set.toStdString());
        const QString wide_text = QString::fromLatin1(text), wide_set = QString::fromLatin1(set);
        EXPECT_EQ(str_index_of_any_a(text, set), index);
        EXPECT_EQ(str_index_of_any_w(wide_text, wide_set), index);
        EXPECT_EQ(str_span_a(text, set), span);
        EXPECT_EQ(str_span_w(wide_text, wide_set), span);
        EXPECT_EQ(str_cspan_a(text, set), cspan);
        EXPECT_EQ(str_cspan_w(wide_text, wide_set), cspan);
    }
}

TEST(ChangeCase, ChangesLettersUpToTheFirstZeroAndNoOtherHolder)
{
    const QByteArray text = "Mixed Case 123 @`[{ \xE9";
    EXPECT_EQ(str_upper_a(text), "MIXED CASE 123 @`[{ \xE9");
    EXPECT_EQ(str_lower_a(text), "mixed case 123 @`[{ \xE9");
    // Copies of a QByteArray share one buffer until one is written to, so a change made in place
    // would show up here.
    EXPECT_EQ(text, "Mixed Case 123 @`[{ \xE9");
    // The conversion stops at the zero, but the bytes after it stay in the result.
    EXPECT_EQ(str_upper_a("a\0b"_ba), "A\0b"_ba);
    EXPECT_EQ(str_upper_a({}), QByteArray());
    // Letters outside ASCII stay as they are, even the wide form of "a".
    EXPECT_EQ(str_upper_w(u"aé\u0130ａ"_s), u"Aé\u0130ａ"_s);
    EXPECT_EQ(str_lower_w(u"AÉ\u0130Ａ"_s), u"aÉ\u0130Ａ"_s);
}

} // namespace
