#include "core/locale/iso639_dictionary.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(LanguageTable, IsComplete)
{
    const QList<tiso639_codes> &table = iso639_conversion_table();
    ASSERT_EQ(table.size(), 130);
    EXPECT_EQ(table[21],
              (tiso639_codes{u"eng"_s, u"en"_s, u"English"_s, 0x409, 850, 1252, 10000, 372900, 1080000}));
    EXPECT_EQ(table[72].eng_name, u"Norwegian Bokmål"_s);
    EXPECT_EQ(table[126], (tiso639_codes{u"hmn"_s, QString(), u"Hmong"_s, 0x96, 850, 1252, 10000, 0, 0}));
}

TEST(Iso639Dictionary, FindsByCodeOrEnglishName)
{
    const TIso639Dictionary languages;
    const std::pair<QStringView, QStringView> cases[] = {
        {u"FR ", u"fra"}, {u"fra", u"fra"}, {u"french", u"fra"}, {u"pt", u"bra"}, {u"zho", u"zho"},
    };
    for (const auto &[text, iso639_2] : cases) {
        ASSERT_TRUE(languages.lang_code(text)) << text.toUtf8().data();
        EXPECT_EQ(languages.lang_code(text)->iso639_2, iso639_2);
    }
    for (QStringView text : {u"f", u"", u"xx", u"fre", u"fr_FR"})
        EXPECT_FALSE(languages.lang_code(text)) << text.toUtf8().data();
}

TEST(Iso639Dictionary, TakesInOtherLanguages)
{
    TIso639Dictionary languages;
    EXPECT_FALSE(languages.add_code({}));
    EXPECT_TRUE(languages.add_code({{}, {}, u"Klingon"_s}));
    EXPECT_EQ(languages.lang_code(u"KLINGON")->oem_cp, 1);

    EXPECT_FALSE(languages.update_code({u"tlh"_s, {}, {}}));
    EXPECT_TRUE(languages.update_code({u"tlh"_s, {}, u"Klingon"_s, 7}));
    EXPECT_EQ(languages.lang_code(u"tlh")->win_id, 7);

    tiso639_codes french = *languages.lang_code(u"fr");
    EXPECT_TRUE(languages.update_code(french));
    french.L2 = 5;
    EXPECT_TRUE(languages.update_code(french));
    EXPECT_EQ(languages.lang_code(u"French")->L2, 5);

    EXPECT_EQ(languages.gen_static_table(false),
              u"{u\"tlh\"_s, u\"\"_s, u\"Klingon\"_s, 0x007, 1, 0, 2, 0, 0},\n"
              u"{u\"fra\"_s, u\"fr\"_s, u\"French\"_s, 0x40c, 850, 1252, 10000, 79900, 5},\n"_s);
    EXPECT_EQ(languages.gen_static_table(true).count(u'\n'), 1);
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
    EXPECT_EQ(name(u"936 ( Chinese (GBK) )"_s), u"Chinese (GBK)"_s);
    EXPECT_EQ(name(u"(none) "_s), u"(none)"_s);
}

} // namespace
