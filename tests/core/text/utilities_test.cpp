/*
 * Checks a set of small text helpers that do not depend on each other, so each test can be read
 * and changed alone. Most run a table of inputs and expected results through one function. The
 * tables lean towards ties, empty input and malformed text, because that is where a change to a
 * helper is most likely to show.
 */
#include "core/text/align.h"
#include "core/text/argument.h"
#include "core/text/dictionary_dump.h"
#include "core/text/line_ending.h"
#include "core/text/rect_text.h"
#include "core/text/split.h"
#include "core/text/string_array.h"
#include "core/text/text_encoding.h"
#include "core/text/versions.h"
#include "tests/print.h"

#include <QDateTime>
#include <QRect>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(Versions, AreInOrder)
{
    // Parts are compared as numbers, so 10 comes after 9, and words without regard to case. Alpha,
    // beta and rc come before the plain version, in that order, while "p1" and "release" come
    // after it. In the last pair "0x10" ranks above 9, as hexadecimal 16 does.
    const struct {
        QStringView older;
        QStringView newer;
    } pairs[] = {
        {u"1.9", u"1.10"},
        {u"1.2-beta", u"1.2"},
        {u"2.0_alpha", u"2.0-beta"},
        {u"1.0", u"1.0 release"},
        {u"abc", u"ABD"},
        {u"", u"1.2"},
        {u"1.2-rc1", u"1.2"},
        {u"1.2-rc1", u"1.2-rc2"},
        {u"1.2-rc.1", u"1.2"},
        {u"1.2-beta9", u"1.2-rc1"},
        {u"1.2beta1", u"1.2"},
        {u"1.2-beta1", u"1.2-beta2"},
        {u"2023.03.04", u"2023.10.07"},
        {u"1.2-b", u"1.2"},
        {u"9.2", u"9.2p1"},
        {u"1.9", u"1.0x10"},
    };
    for (const auto &pair : pairs) {
        EXPECT_LT(compare_versions(pair.older, pair.newer), 0) << pair.older.toString().toStdString();
        // Asking the other way round shows that the sign turns with the order of the arguments.
        EXPECT_GT(compare_versions(pair.newer, pair.older), 0) << pair.older.toString().toStdString();
    }
    // A missing part counts as zero. Leading zeros do not matter, and a dash separates numbers as
    // a dot does.
    EXPECT_EQ(compare_versions(u"1.2", u"1.2.0"), 0);
    EXPECT_EQ(compare_versions(u"1.08", u"01-8"), 0);
    // A bare "rc" after a blank changes nothing, whereas "1.2-rc1" above is older than "1.2".
    EXPECT_EQ(compare_versions(u"1.2 rc", u"1.2"), 0);
}

TEST(StringArray, FindsTheFirstEqualItem)
{
    const QStringList list = {QString(), u"B"_s, u"b"_s, u"É"_s};
    EXPECT_EQ(string_index_in_array(u"b", list), 2);
    EXPECT_EQ(string_index_in_array(u"b", list, Qt::CaseInsensitive), 1);
    // Ignoring case does not reach beyond the plain letters here: "é" does not find "É".
    EXPECT_FALSE(string_in_array(u"é", list, Qt::CaseInsensitive));
    // An empty text is not found even though the list starts with an empty item.
    EXPECT_FALSE(string_in_array(u"", list));
}

TEST(SplitAtChar, TakesOffQuotesWhenAsked)
{
    const auto parts = [](const SplitText &split) { return QStringList{split.left, split.right}; };
    const QString text = u" key = \"x \"\"=\"\" y\" "_s;
    // The split is at the first "=", at index 5, not at the one inside the quotes. Both sides lose
    // their outer blanks, the right side also its outer quotes, and doubled quotes become single
    // ones.
    EXPECT_EQ(parts(split_at_char(text, u'=', true)), QStringList({u"key"_s, u"x \"=\" y"_s}));
    // Without the flag the right side is kept exactly, with its blanks and quotes.
    EXPECT_EQ(parts(split_at_char(text, u'=')), QStringList({u"key"_s, text.mid(6)}));
    // One quote alone is no pair and stays.
    EXPECT_EQ(parts(split_at_char(u"=\"", u'=', true)), QStringList({QString(), u"\""_s}));
    // Control characters are trimmed from the name like blanks.
    EXPECT_EQ(split_at_char(u"\x01key\x1F=x", u'=').left, u"key"_s);
    EXPECT_TRUE(split_at_char(u"=x", u'=').found);
    EXPECT_FALSE(split_at_char(text, u';').found);
    // When the separator is missing, the whole text is on the right and the left is empty, so
    // callers need the found flag to tell this from "=x".
    EXPECT_EQ(parts(split_at_char(text, u';')), QStringList({QString(), text}));
}

TEST(AlignText, PadsWithAPattern)
{
    using enum TTextAlign;
    EXPECT_EQ(align_text(u"ab"_s, 5, TaRight), u"   ab"_s);
    // Three blanks are split into one on the left and two on the right; the odd one goes right.
    EXPECT_EQ(align_text(u"ab"_s, 5, TaCenter), u" ab  "_s);
    EXPECT_EQ(align_text(u"abcde"_s, 5, TaCenter), u"abcde"_s);
    // The last character of the pattern fills the remaining room: five places after the text give
    // 12333. In front of the text the pattern is turned round, giving 32111, and with two places
    // it is cut to 32.
    EXPECT_EQ(align_text(u"ab"_s, 7, TaLeft, u"123"_s), u"ab12333"_s);
    EXPECT_EQ(align_text(u"ab"_s, 7, TaRight, u"123"_s), u"32111ab"_s);
    EXPECT_EQ(align_text(u"ab"_s, 9, TaCenter, u"123"_s), u"122ab3211"_s);
    EXPECT_EQ(align_text(u"ab"_s, 4, TaRight, u"123"_s), u"32ab"_s);
    // With an empty pattern there is nothing to pad with, so the text stays shorter than asked.
    EXPECT_EQ(align_text(u"ab"_s, 5, TaLeft, QString()), u"ab"_s);
}

TEST(TextEncoding, IsDetected)
{
    using enum TTextEncoding;
    // The _ba literals keep zero bytes, which these cases rely on. A zero or 0x7F makes the bytes
    // binary, unless a byte order mark has already settled the encoding. UTF-8 has to be strict:
    // the overlong E0 80 80, the surrogate ED A0 80 and a sequence cut off at the end all count as
    // ANSI.
    const struct {
        QByteArray bytes;
        TTextEncoding encoding;
        int bom_length;
    } cases[] = {
        {""_ba, tf_ansi_nointl, 0},           {"a\tb\r\n"_ba, tf_ansi_nointl, 0},
        {"\xC3\xA9"_ba, tf_utf8, 0},          {"\xE9"_ba, tf_ansi_intl, 0},
        {"\xE0\x80\x80"_ba, tf_ansi_intl, 0}, {"ab\0"_ba, tf_binary, 0},
        {"\xE9\x7F"_ba, tf_binary, 0},        {"\xEF\xBB\xBF"_ba, tf_utf8, 3},
        {"\xFE\xFF\0a"_ba, tf_utf16be, 2},    {"\xFF\xFE\x61\0"_ba, tf_utf16le, 2},
        {"\xED\xA0\x80"_ba, tf_ansi_intl, 0}, {"a\xC3"_ba, tf_ansi_intl, 0},
    };
    for (const auto &c : cases) {
        const DetectedEncoding detected = detect_text_encoding(c.bytes);
        EXPECT_EQ(detected.encoding, c.encoding) << c.bytes.toHex().toStdString();
        EXPECT_EQ(detected.bom_length, c.bom_length) << c.bytes.toHex().toStdString();
    }
}

TEST(LineEnding, IsFoundAndConverted)
{
    using enum TLineEnding;
    // The second argument limits how many endings are counted, and the most frequent one wins:
    // here one CRLF against two LF.
    EXPECT_EQ(find_ending("x\r\ny\nz\n", 3), Unix_lf);
    // One of each is a tie, which goes to CRLF.
    EXPECT_EQ(find_ending("x\r\ny\n", 3), Windows_crlf);
    // With a limit of 1 the first ending decides, although CRLF is more frequent in the rest.
    EXPECT_EQ(find_ending("x\n\r\n\r\n", 1), Unix_lf);
    EXPECT_EQ(find_ending("x\r", 3), Mac_cr);
    EXPECT_EQ(find_ending("x", 3), Unknown_ending);

    const QByteArray mixed = "a\r\nb\nc\rd\r\n"_ba;
    EXPECT_EQ(convert_line_ending(mixed, Unix_lf), "a\nb\nc\nd\n"_ba);
    EXPECT_EQ(convert_line_ending(mixed, Mac_cr), "a\rb\rc\rd\r"_ba);
    EXPECT_EQ(convert_line_ending(mixed, Windows_crlf), "a\r\nb\r\nc\r\nd\r\n"_ba);
    // For this text the unknown ending gives the same result as Windows_crlf.
    EXPECT_EQ(convert_line_ending(mixed, Unknown_ending), "a\r\nb\r\nc\r\nd\r\n"_ba);
    LineEndingCounts counts;
    convert_line_ending("a\r\nb\rc\nd\n"_ba, Unix_lf, &counts);
    // The counts describe the input. Two are changed, the CRLF and the CR, since both LF are
    // already right.
    EXPECT_EQ(counts, (LineEndingCounts{.nb_crlf = 1, .nb_cr = 1, .nb_lf = 2, .nb_changed = 2}));
    // Text with a control character is refused as a whole, and a byte order mark in front does not
    // alter that. The UTF-8 mark itself is kept, and UTF-16 is refused.
    EXPECT_EQ(convert_line_ending("a\x01\n"_ba, Unix_lf), std::nullopt);
    EXPECT_EQ(convert_line_ending("\xEF\xBB\xBF\x01\r"_ba, Unix_lf), std::nullopt);
    EXPECT_EQ(convert_line_ending("\xEF\xBB\xBF\r"_ba, Unix_lf), "\xEF\xBB\xBF\n"_ba);
    EXPECT_EQ(convert_line_ending("\xFF\xFE\n\0"_ba, Unix_lf), std::nullopt);
}

TEST(Argument, IsDescribedInOneLine)
{
    // Builds the argument from its value first and then overrides the kind, which reaches kinds
    // that the constructor would not choose for that value.
    const auto of_kind = [](TVarRecKind kind, auto value) {
        TVarRec argument(value);
        argument.kind = kind;
        return argument;
    };
    // True is shown as -1. "a%1" must come through untouched although it looks like a place
    // marker. Character codes have two digits for AnsiChar and four for wide ones. A kind without
    // a name is reported by its number.
    const struct {
        TVarRec argument;
        QString text;
    } cases[] = {
        {-3, u"Integer = -3"_s},
        {qint64(7), u"Int64 = 7"_s},
        {true, u"Boolean = -1"_s},
        {u"a%1"_s, u"Widestring = \"a%1\""_s},
        {"a"_ba, u"Ansistring = \"a\""_s},
        {QChar(u'A'), u"Widechar = \"A\" (#$0041)"_s},
        {of_kind(TVarRecKind::AnsiChar, 'A'), u"Ansichar = \"A\" (#$41)"_s},
        {of_kind(TVarRecKind::Variant, u"a"_s), u"Variant = a"_s},
        {of_kind(TVarRecKind::Interface, 0xAB), u"Interface = $"_s + u"AB"_s.rightJustified(32, u'0')},
        {of_kind(TVarRecKind(18), 0), u"unknow type (18) data = $"_s + QString(32, u'0')},
    };
    for (const auto &c : cases)
        EXPECT_EQ(varrec_to_text(c.argument), c.text);
}

TEST(IndexOfName, TakesAPartUnlessExact)
{
    const QStringList names{u"ab"_s, u"b"_s};
    // Case is ignored both ways. Exact needs the whole name and finds index 1; otherwise the first
    // name containing the text wins, which is "ab".
    EXPECT_EQ(index_of_name(u"B", names, true), 1);
    EXPECT_EQ(index_of_name(u"B", names, false), 0);
    EXPECT_EQ(index_of_name(u"c", names, false), -1);
}

TEST(RectText, NamesTheFourEdges)
{
    // QRect takes position and size, while the text holds the edges: 1 + 2 = 3 and 2 + 2 = 4.
    // QRect::right() would give 2, so it cannot be used for this text.
    EXPECT_EQ(TRectHelper::ToString({1, 2, 2, 2}, u','), u"1,2,3,4"_s);
    EXPECT_EQ(TRectHelper::FromString(u"1, 2 ,3,4", u','), QRect(1, 2, 2, 2));
    // Exactly four numbers are needed; fewer, more or a word give nothing.
    for (const QStringView broken : {u"1,2,3", u"1,2,3,x", u"1,2,3,4,5"})
        EXPECT_FALSE(TRectHelper::FromString(broken, u','));
}

TEST(DictionaryDump, TellsTheKindOfEachValue)
{
    // QVariantMap sorts by key, which fixes the order of the lines below. Noon at an offset of
    // 7200 seconds is 10:00 in UTC. QRect has no form of its own in the dump, so its type number
    // and name are shown.
    const QVariantMap dictionary = {
        {u"a"_s, u"%1"_s},
        {u"b"_s, 7},
        {u"c"_s, true},
        {u"d"_s, "\x0A\xFF"_ba},
        {u"e"_s, QDateTime({2024, 5, 1}, {12, 0}, Qt::OffsetFromUTC, 7200)},
        {u"f"_s, QVariantList{1, 2}},
        {u"g"_s, QVariantMap{{u"x"_s, 1}}},
        {u"h"_s, QRect()},
    };
    EXPECT_EQ(nsdictionary_dump(dictionary),
              QStringList({u"NSDictionary (8 keys) to follow :"_s, u"a <string> = %1"_s,
                           u"b <number> = 7.00"_s, u"c <boolean> = -1"_s, u"d <data> = 0aff"_s,
                           u"e <date> = 2024-05-01 10:00:00 (UTC)"_s, u"f <array> of 2 int item(s)"_s,
                           u"g <dictionary> with 1 key(s)"_s, u"h<TypeID 19 - QRect>"_s}));
}
