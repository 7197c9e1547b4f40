/*
 * Checks the built-in language table and the dictionary over it: lookups by code or English name,
 * additions and updates, and the export of added languages as Pascal source. Tests that change a
 * dictionary create their own. A last test takes the short name out of a code page's full name.
 */
#include "core/locale/iso639_dictionary.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(LanguageTable, IsComplete)
{
    const QList<tiso639_codes> &table = iso639_conversion_table();
    // The entries checked below are addressed by index, so the order of the table matters as well
    // as its size.
    ASSERT_EQ(table.size(), 130);
    EXPECT_EQ(table[21],
              (tiso639_codes{u"eng"_s, u"en"_s, u"English"_s, 0x409, 850, 1252, 10000, 372900, 1080000}));
    EXPECT_EQ(table[72].eng_name, u"Norwegian Bokmål"_s);
    EXPECT_EQ(table[126], (tiso639_codes{u"hmn"_s, QString(), u"Hmong"_s, 0x96, 850, 1252, 10000, 0, 0}));
}

TEST(Iso639Dictionary, FindsByCodeOrEnglishName)
{
    const TIso639Dictionary languages;
    // Case and outer spaces do not count. "pt" leads to the entry whose three-letter code is
    // "bra".
    const std::pair<QStringView, QStringView> cases[] = {
        {u"FR ", u"fra"}, {u"fra", u"fra"}, {u"french", u"fra"}, {u"pt", u"bra"}, {u"zho", u"zho"},
    };
    for (const auto &[text, iso639_2] : cases) {
        ASSERT_TRUE(languages.lang_code(text)) << text.toUtf8().data();
        EXPECT_EQ(languages.lang_code(text)->iso639_2, iso639_2);
    }
    // A lookup needs a whole code or name: a first letter, the other French code "fre" and a code
    // with a country all miss.
    for (QStringView text : {u"f", u"", u"xx", u"fre", u"fr_FR"})
        EXPECT_FALSE(languages.lang_code(text)) << text.toUtf8().data();

    EXPECT_EQ(languages.lang_iso(u"zho", false), u"zh"_s);
    EXPECT_EQ(languages.mac_codepage(u"ja"), 10001);
    // An unknown language gives -1, which keeps it apart from a real entry without a code page,
    // whose value is 1 (see below).
    EXPECT_EQ(languages.win_codepage(u"xx"), -1);
}

TEST(Iso639Dictionary, TakesInOtherLanguages)
{
    TIso639Dictionary languages;
    EXPECT_FALSE(languages.add_code({}));
    // A name alone is enough for an entry; one without any content is refused.
    EXPECT_TRUE(languages.add_code({{}, {}, u"Klingon"_s}));
    EXPECT_EQ(languages.lang_code(u"KLINGON")->oem_cp, 1);

    // Nothing is known under this code yet, and without a name there is nothing to find the entry
    // by.
    EXPECT_FALSE(languages.update_code({u"tlh"_s, {}, {}}));
    EXPECT_TRUE(languages.update_code({u"tlh"_s, {}, u"Klingon"_s, 7}));
    EXPECT_EQ(languages.lang_code(u"tlh")->win_id, 7);

    tiso639_codes french = *languages.lang_code(u"fr");
    // An update that changes nothing still counts as a success.
    EXPECT_TRUE(languages.update_code(french));
    french.L2 = 5;
    EXPECT_TRUE(languages.update_code(french));
    EXPECT_EQ(languages.lang_code(u"French")->L2, 5);

    EXPECT_EQ(languages.lang_code(u"1036"), nullptr);
    // With neither code nor name, the entry can be found by its number as text. 1036 above is no
    // such key, because French has codes and a name.
    EXPECT_TRUE(languages.add_code({{}, {}, {}, 155}));
    EXPECT_EQ(languages.oem_codepage(u"155"), 1);
}

TEST(Iso639Dictionary, ExportsWhatWasAdded)
{
    TIso639Dictionary languages;
    const QString head = u"const\r\n  iso639_conversion_table: array[0..%1] of tiso639_codes = (\r\n"_s;
    // Built-in languages are not exported, so a new dictionary gives an empty array with the
    // bounds 0 to -1.
    EXPECT_EQ(languages.gen_static_table(false), head.arg(-1));

    languages.add_code({u"quc"_s, {}, u"K'iche'"_s, 0x486, 850, 1252, 10000});
    languages.add_code({u"epo"_s, u"eo"_s, u"Esperanto"_s, 0x1F});
    // Pascal doubles a quote inside a string, so K'iche' becomes 'K''iche'''. The spaces keep the
    // columns aligned.
    const QString kiche = u"    (iso639_2: 'quc'; iso639_1: ''   ; eng_name: 'K''iche'''             ; "
                          u"win_id: $0486; oem_cp:   850; win_cp:  1252; mac_cp: 10000;),\r\n"_s;
    const QString esperanto = u"    (iso639_2: 'epo'; iso639_1: 'eo' ; eng_name: 'Esperanto'             ; "
                              u"win_id: $001F; oem_cp:     1; win_cp:     0; mac_cp:     2;));\r\n"_s;
    EXPECT_EQ(languages.gen_static_table(false), head.arg(1) + kiche + esperanto);
    // True leaves out languages without a two-letter code, which drops the first entry and lowers
    // the upper bound to 0.
    EXPECT_EQ(languages.gen_static_table(true), head.arg(0) + esperanto);
}

TEST(Iso639Dictionary, KnowsTheLanguageOfEveryLocale)
{
    EXPECT_EQ(get_iso639_dictionary().lang_code(u"haw")->eng_name, u"Hawaiian"_s);
}

TEST(CodePageInfo, HasItsNameInBrackets)
{
    const auto name = [](const QString &full) {
        return TCodePageInfo{.CodePageFullName = full}.CodePageNameOnly();
    };
    // The outer brackets count, so the inner pair stays. Text that begins with a bracket is kept
    // whole and just trimmed, as the next case shows.
    EXPECT_EQ(name(u"936 ( Chinese (GBK) )"_s), u"Chinese (GBK)"_s);
    EXPECT_EQ(name(u"(none) "_s), u"(none)"_s);
}

} // namespace
