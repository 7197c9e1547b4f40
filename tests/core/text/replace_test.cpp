/*
 * Checks several ways to replace many patterns in one text, which differ in what a later pattern
 * gets to see. str_replace_multi scans the original text once, while str_replace_in_turn runs each
 * pattern over the result of the one before. Both ask a callback that fills in match.replacement.
 * str_replace_keys prefers the longest key and asks by index, and TKvDictionnary asks just for
 * keys stored without a value.
 */
#include "core/text/key_dictionary.h"
#include "core/text/replace.h"
#include "tests/print.h"

#include <gtest/gtest.h>

#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

// "[0]" for the pattern listed first, "[1]" for the next.
void by_index(TStrReplaceRecW &match)
{
    match.replacement = u"[%1]"_s.arg(match.index);
}

} // namespace

TEST(ReplaceMulti, TheFirstMatchWinsAndThenThePatternListedFirst)
{
    // The earliest start wins, then the order of the list, not the length. In "abcd" the pattern
    // "ab" starts at 0 and beats "bcd", which leaves "cd" for the third. An empty pattern matches
    // nothing.
    const struct {
        QString text;
        QStringList patterns;
        QString result;
    } cases[] = {
        {u"{a}{b}x{a}"_s, {u"{a}"_s, u"{b}"_s}, u"[0][1]x[0]"_s},
        {u"x{ab}"_s, {u"{ab}"_s, u"{a"_s}, u"x[0]"_s},
        {u"x{ab}"_s, {u"{a"_s, u"{ab}"_s}, u"x[0]b}"_s},
        {u"abcd"_s, {u"bcd"_s, u"ab"_s, u"cd"_s}, u"[1][2]"_s},
        {u"aaa"_s, {u"aa"_s, QString()}, u"[0]a"_s},
        {u"{A}"_s, {u"{a}"_s}, u"{A}"_s},
        {u"x"_s, {}, u"x"_s},
    };
    for (const auto &c : cases)
        EXPECT_EQ(str_replace_multi(c.text, c.patterns, by_index), c.result);
    EXPECT_EQ(str_replace_multi(u"{A}"_s, {u"{a}"_s}, by_index, Qt::CaseInsensitive), u"[0]"_s);
}

TEST(ReplaceMulti, AsksOncePerPatternUnlessToldOtherwise)
{
    QList<qsizetype> asked;
    const auto count = [&](TStrReplaceRecW &match) {
        asked += match.nb_found;
        match.replacement = QString::number(match.position);
        // With forall set, the first answer serves all places of that pattern: both "a" become 0.
        // "b" is asked three times and gives 4, 6 and 8.
        match.forall = match.index == 0;
    };
    EXPECT_EQ(str_replace_multi(u"a a b b b"_s, {u"a"_s, u"b"_s}, count), u"0 0 4 6 8"_s);
    EXPECT_EQ(asked, QList<qsizetype>({1, 1, 2, 3}));
}

TEST(ReplaceMulti, AFailingCallbackLosesNoText)
{
    const auto fail_at_b = [](TStrReplaceRecW &match) {
        if (match.searched == u"b")
            throw std::runtime_error("b");
        by_index(match);
    };
    // The exception does not reach the caller. In the single scan, patterns not yet asked stay as
    // text, but "a" keeps the answer it already gave. In turn, just "b" is lost and "c" is still
    // replaced.
    EXPECT_EQ(str_replace_multi(u"a b c a"_s, {u"a"_s, u"b"_s, u"c"_s}, fail_at_b), u"[0] b c [0]"_s);
    EXPECT_EQ(str_replace_in_turn(u"a b c"_s, {u"a"_s, u"b"_s, u"c"_s}, fail_at_b), u"[0] b [2]"_s);
}

TEST(ReplaceInTurn, LaterPatternsSeeEarlierReplacements)
{
    const auto next = [](TStrReplaceRecW &match) { match.replacement = match.index == 0 ? u"b"_s : u"c"_s; };
    // In turn "ab" becomes "bb" and then "cc"; the single scan does not look at the "b" it has
    // just written.
    EXPECT_EQ(str_replace_in_turn(u"ab"_s, {u"a"_s, u"b"_s}, next), u"cc"_s);
    EXPECT_EQ(str_replace_multi(u"ab"_s, {u"a"_s, u"b"_s}, next), u"bc"_s);
}

TEST(ReplaceKeys, AsksAtEveryOccurrence)
{
    int calls = 0;
    const auto value = [&](qsizetype index) { return u"%1/%2"_s.arg(index).arg(++calls); };
    // Of two equal keys the first index is used. The result reads 0/1, 0/2 and 2/3, one call for
    // each place.
    EXPECT_EQ(str_replace_keys(u"{x}{x}, {y}"_s, {u"{x}"_s, u"{x}"_s, u"{y}"_s}, value), u"0/10/2, 2/3"_s);
    // Unlike in str_replace_multi, an exception from the callback passes through to the caller.
    EXPECT_THROW(
        str_replace_keys(u"{x}"_s, {u"{x}"_s}, [](qsizetype) -> QString { throw std::runtime_error("x"); }),
        std::runtime_error);
}

TEST(ReplaceKeys, TakesTheLongestKeyAtEachPlace)
{
    // In the first case "%xy" gives 1, then "%x" gives 0 and "z%" is left. U+0161 ends in the byte
    // of "a" and must not match it.
    const std::tuple<QString, QStringList, QString> cases[] = {
        {u"%xy%xz%"_s, {u"%x"_s, u"%xy"_s, u"%xa"_s}, u"10z%"_s},
        {u"%xy%x"_s, {u"%xy"_s, u"%x"_s}, u"01"_s},
        {u"abbb"_s, {u"ab"_s, u"bb"_s}, u"01"_s}, // the second "bb" overlaps one that lost
        {u"aA\u0161"_s, {QString(), u"a"_s}, u"1A\u0161"_s},
        {u"x"_s, {}, u"x"_s},
    };
    for (const auto &[text, keys, result] : cases)
        EXPECT_EQ(str_replace_keys(text, keys, [](qsizetype index) { return QString::number(index); }),
                  result);
}

TEST(KeyDictionary, KeepsTheFirstOfEqualKeysAndAsksOnlyForMissingValues)
{
    TKvDictionnary keys(Qt::CaseInsensitive);
    EXPECT_EQ(keys.add_keyval(u"title"_s, u"all"_s), 0);
    EXPECT_EQ(keys.add_key(u"all"_s), 1);
    // An equal key returns the existing index, and its first value "all" stays.
    EXPECT_EQ(keys.add_keyval(u"TITLE"_s, u"other"_s), 0);
    EXPECT_EQ(keys.find_key(u"ALL")->index, 1);
    EXPECT_EQ(keys.find_key(u"al"), nullptr);

    const auto value = [](qsizetype index, const QString &key) { return u"<%1 %2>"_s.arg(index).arg(key); };
    // The inserted "all" is not replaced again although it is a key itself. The callback gets the
    // key as it was stored, not as the text spells it.
    EXPECT_EQ(keys.replace_in(u"Title, All", value), u"all, <1 all>"_s);
    keys.clear();
    EXPECT_EQ(keys.find_repl(u"all"), nullptr);
}
