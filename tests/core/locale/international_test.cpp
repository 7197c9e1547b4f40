/*
 * Checks the collection of locales: which one a user gets, how locales are found by identifier,
 * code or free text, how new ones are added, and in which order they are listed. Most tests share
 * one collection for a Belgian user who speaks French, so names in the user's language are French
 * and ties go to fr-BE. Tests that add locales or vary the user build their own.
 */
#include "core/locale/international.h"
#include "core/locale/language_table.h"

#include <QSet>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum EIntlSearchCriteria;

namespace {

// Built on first use and then shared. It is const, so no test can change what another one sees.
const TInternational &belgian()
{
    static const TInternational international(u"fr_BE"_s);
    return international;
}

// Turns a miss into "none", so that the tables can expect one without following a null pointer.
QString code(const TLocaleItem *locale)
{
    return locale ? locale->language_code() : u"none"_s;
}

TEST(International, FindsALocaleForEveryUser)
{
    // A user without a usable language gets en-US. Where the language has several scripts, the
    // country decides: HK leads to Hant and RS to Cyrl. An ending such as _EURO is dropped.
    const std::pair<QString, QString> cases[] = {
        {u"fr_BE"_s, u"fr-BE"_s},      {u"C"_s, u"en-US"_s},          {u"POSIX"_s, u"en-US"_s},
        {QString(), u"en-US"_s},       {u"xx_YY"_s, u"en-US"_s},      {u"zh_HK"_s, u"zh_Hant-HK"_s},
        {u"sr_RS"_s, u"sr_Cyrl-RS"_s}, {u"de_DE_EURO"_s, u"de-DE"_s},
    };
    for (const auto &[user, locale] : cases) {
        const TInternational international(user);
        EXPECT_EQ(international.user_default().language_code(), locale) << qPrintable(user);
        EXPECT_TRUE(international.user_default().user_default());
        // Compares addresses: the word "user" must lead to the very object in the collection, not
        // to an equal one.
        EXPECT_EQ(international.find(u"user"_s, {sc_lcid}), &international.user_default());
    }
}

TEST(International, GivesEachRegionAWindowsIdentifierOfItsOwn)
{
    QSet<int> lcids;
    for (const TLocaleItem *locale : belgian().locales()) {
        // Entries without a region are not part of this promise.
        if (locale->lang_only())
            continue;
        EXPECT_FALSE(lcids.contains(locale->windows_lcid())) << qPrintable(locale->language_code());
        lcids.insert(locale->windows_lcid());
    }
    // The low ten bits of an identifier name the language and the rest the region: 0x2C0A is
    // language 0x0A, Spanish, with region 11.
    for (const auto &[lcid, locale] : {std::pair(0x409, u"en-US"_s), std::pair(0x2C0A, u"es-AR"_s),
                                       std::pair(0x240C, u"fr-CD"_s), std::pair(0x804, u"zh_Hans-CN"_s)})
        EXPECT_EQ(code(belgian().find_lcid(lcid, true)), locale);
}

TEST(International, FindsByIdentifier)
{
    // Zero stands for the user's own locale.
    EXPECT_EQ(code(belgian().find_lcid(0, true)), u"fr-BE"_s);
    // The low ten bits are 0x0C, French, but region 62 is unknown. The strict search fails, and
    // the other falls back to the language.
    const int unknown_french = 0xF80C;
    EXPECT_EQ(belgian().find_lcid(unknown_french, true), nullptr);
    EXPECT_EQ(code(belgian().find_lcid(unknown_french, false)), u"fr"_s);
}

TEST(International, FindsByCode)
{
    // Hyphen and underscore are equal, a missing script is filled in, and old or three-letter
    // codes such as "iw" and "ger" are translated. An unknown region gives nothing here, not the
    // bare language.
    const std::pair<QString, QString> cases[] = {
        {u"fr_CA"_s, u"fr-CA"_s},
        {u"fr-CA"_s, u"fr-CA"_s},
        {u"fr"_s, u"fr"_s},
        {u"zh-CN"_s, u"zh_Hans-CN"_s},
        {u"zh_TW"_s, u"zh_Hant-TW"_s},
        {u"fr-XX"_s, u"none"_s},
        {u"iw"_s, u"he"_s},
        {u"iw-IL"_s, u"he-IL"_s},
        {u"rus"_s, u"ru"_s},
        {u"ger"_s, u"de"_s},
        {u"cze-CZ"_s, u"cs-CZ"_s},
        {u"por_BR"_s, u"pt-BR"_s},
        {u"../fr"_s, u"none"_s},
    };
    for (const auto &[lang_code, locale] : cases)
        EXPECT_EQ(code(belgian().find_lang(lang_code)), locale) << qPrintable(lang_code);
    // With false, the unknown region is dropped and the script kept.
    EXPECT_EQ(code(belgian().find_lang(u"zh-Hant-XX"_s, false)), u"zh-Hant"_s);
}

TEST(International, FindsByAnyWordThatMeetsACriterion)
{
    const EIntlSearchCriterias names{sc_lang_eng, sc_lang_usr, sc_lang_loc};
    // No criteria at all still finds "de", but blank text finds nothing. Criteria do not stand in
    // for each other: "ger" is no two-letter code, so sc_iso639_1 misses it. 2055 is 0x807 in
    // decimal. sc_strict turns off the step from "en-XX" to "en". Names match regardless of case,
    // also inside a longer text.
    const std::tuple<QString, EIntlSearchCriterias, QString> cases[] = {
        {u"  "_s, {}, u"none"_s},
        {u"de"_s, {}, u"de"_s},
        {u"fr"_s, {sc_iso639_1}, u"fr-BE"_s}, // the user's own comes first
        {u"ger"_s, {sc_iso639_2}, u"de"_s},
        {u"iw"_s, {sc_lang_code, sc_iso639_1}, u"he"_s},
        {u"ger"_s, {sc_iso639_1}, u"none"_s},
        {u"mx"_s, {sc_iso3166}, u"es-MX"_s},
        {u"2055"_s, {sc_lcid}, u"de-CH"_s},
        {u"en-US"_s, {sc_lang_code}, u"en-US"_s},
        {u"en-XX"_s, {sc_lang_code}, u"en"_s},
        {u"en-XX"_s, {sc_lang_code, sc_strict}, u"none"_s},
        {u"Estonian"_s, {}, u"et"_s}, // and not "es"
        {u"Dutch (Netherlands)"_s, names, u"nl"_s},
        {u"ALLEMAND"_s, names, u"de"_s},
        {u"日本語"_s, names, u"ja"_s},
        {u"spoken in Belgium"_s, {sc_country_eng}, u"fr-BE"_s},
        {u"fr"_s, {sc_youtube}, u"none"_s},
    };
    for (const auto &[text, criteria, locale] : cases)
        EXPECT_EQ(code(belgian().find(text, criteria)), locale) << qPrintable(text);
}

TEST(International, ListsEachLanguageOnceWithTheMostSpokenFirst)
{
    const LocaleList languages = belgian().select_distinct_lang();
    QStringList codes;
    for (const TLocaleItem *locale : languages)
        codes.append(locale->language_code());
    EXPECT_EQ(codes.mid(0, 5), QStringList({u"en"_s, u"fr"_s, u"de"_s, u"es"_s, u"pt"_s}));
    // removeDuplicates() returns how many it removed, so zero means that each language came once.
    EXPECT_EQ(codes.removeDuplicates(), 0);
    EXPECT_GT(codes.size(), 80);
    EXPECT_TRUE(codes.contains(u"yue"_s)) << "which Windows has no identifier for";
}

TEST(International, KnowsEveryLanguageOfTheTable)
{
    for (const tiso639_codes &language : iso639_conversion_table()) {
        // Some languages have no two-letter code and are looked up by the three-letter one.
        const QString name = language.iso639_1.isEmpty() ? language.iso639_2 : language.iso639_1;
        const TLocaleItem *locale = belgian().find(name, {sc_lang_code});
        ASSERT_TRUE(locale) << qPrintable(name);
        // A locale that shows its bare code instead of a name fails here.
        EXPECT_NE(locale->lang_usr(), name);
    }
    EXPECT_EQ(belgian().find(u"lat"_s, {sc_iso639_2})->lang_usr(), u"latin"_s);
}

TEST(International, AddsWhatItLacks)
{
    TInternational international(u"en_US"_s);
    // Both are refused, because the code or the identifier is already in the collection.
    EXPECT_FALSE(international.add_locale(u"fr-CA"_s, 0xC0C));
    EXPECT_FALSE(international.add_winlcid(0x409));

    // The code is new but 0x40C belongs to fr-FR, which keeps it. The added locale gets another
    // identifier, and that has to lead back to it.
    EXPECT_TRUE(international.add_locale(u"fr_JP"_s, 0x40C));
    EXPECT_EQ(international.locale(0x40C).language_code(), u"fr-FR"_s);
    const TLocaleItem *added = international.find_lang(u"fr-JP"_s);
    ASSERT_TRUE(added);
    EXPECT_EQ(&international.locale(added->windows_lcid()), added);

    // An unknown identifier gives the undefined locale, not null. Adding 0x47A makes its bare
    // language known too, since 0x47A without the region bits is 0x7A.
    EXPECT_EQ(&international.locale(0x7A), &international.undefined());
    EXPECT_TRUE(international.add_winlcid(0x47A));
    EXPECT_EQ(international.locale(0x7A).language_code(), u"arn"_s);
}

TEST(International, ListsWhatIsAskedFor)
{
    const LocaleList main = belgian().sorted_array(2047, true);
    EXPECT_EQ(main.indexOf(&belgian().undefined()), 2); // behind "en" and "en-US"
    // 0x804 is 2052 and 0x816 is 2070, so being above 2047 does not by itself keep a locale out of
    // this list.
    for (const auto &[lcid, is_listed] :
         {std::pair(0x804, true), std::pair(0x816, true), std::pair(0x809, false)})
        EXPECT_EQ(main.contains(&belgian().locale(lcid)), is_listed) << lcid;
    EXPECT_FALSE(belgian().sorted_array(1027, false).contains(&belgian().locale(0x804)));
    EXPECT_EQ(belgian().sorted_array(0, false), belgian().locales());

    const LocaleList others = belgian().select_locales(EIntlSelectCriteria::select_all, false);
    // One fewer, because false leaves out the user's own locale.
    EXPECT_EQ(others.size(), belgian().locales().size() - 1);
    EXPECT_FALSE(others.contains(&belgian().user_default()));
}

} // namespace
