/*
 * Checks a single locale and what is built from it: codes, names, flags, sort keys, and texts for
 * sizes, speeds and durations. A locale is made from a code, a Windows identifier and the user's
 * own locale, and the last decides the language of some names. Other tests cover the exports as
 * formatted text and as a PHP array, and the comparers that sort lists of locales.
 */
#include "core/locale/international_data.h"
#include "core/locale/locale_export.h"
#include "core/locale/locale_item.h"
#include "core/locale/locale_order.h"

#include <QLocale>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(LocaleItem, KnowsItsCodesAndNames)
{
    // The third argument is the user's locale, which is why the names for the user below are
    // German.
    const TLocaleItem locale(u"fr_CA"_s, 0xC0C, u"de_DE"_s);
    EXPECT_EQ(locale.language_code(), u"fr-CA"_s);
    EXPECT_EQ(locale.iso639_1_lang_code(), u"fr"_s);
    EXPECT_EQ(locale.iso639_2_lang_code(), u"fra"_s);
    EXPECT_EQ(locale.iso3166_country_code(), u"CA"_s);
    EXPECT_EQ(locale.lang_flag_id(), u"ca"_s);
    EXPECT_EQ(locale.country_flag_id(), u"fr-CA"_s);
    EXPECT_EQ(locale.display_eng(), u"French (Canada)"_s);
    EXPECT_EQ(locale.display_usr(), u"Französisch (Kanada)"_s);
    EXPECT_EQ(locale.display_loc(), u"français (Canada)"_s);
    // 0xC0C and 0x40C share the low ten bits, 0x0C for French, and differ in the region, which
    // counts when the match is strict.
    EXPECT_TRUE(locale.lcid_match(0x40C, false));
    EXPECT_FALSE(locale.lcid_match(0x40C, true));
    for (const QString &text : {u" FR "_s, u"fra"_s, u"kanada"_s, u"FRENCH"_s})
        EXPECT_TRUE(locale.string_match(text)) << qPrintable(text);
    // Parts of a code or name do not match, and neither does the user's own language.
    for (const QString &text : {u"f"_s, u"de"_s, u"fre"_s})
        EXPECT_FALSE(locale.string_match(text)) << qPrintable(text);
}

TEST(LocaleItem, GivesALanguageTheFlagOfItsCountry)
{
    // A bare language takes the flag of one country, such as "sa" for Arabic. Basque has a flag of
    // its own, even with ES as its region, and languages without a country get "un".
    const std::tuple<QString, int, QString> cases[] = {
        {u"fr"_s, 0x0C, u"fr"_s}, {u"ar"_s, 0x01, u"sa"_s},         {u"sr"_s, 0x1A, u"rs"_s},
        {u"zh"_s, 0x04, u"cn"_s}, {u"eu_ES"_s, 0x42D, u"basque"_s}, {u"eo"_s, 0, u"un"_s},
        {u"kr"_s, 0x71, u"ng"_s}, {u"hmn"_s, 0x96, u"cn"_s},        {QString(), 0, u"un"_s},
    };
    for (const auto &[id, lcid, flag] : cases)
        EXPECT_EQ(TLocaleItem(id, lcid).lang_flag_id(), flag) << qPrintable(id);

    TLocaleItem locale(u"fr"_s);
    // The empty second argument leaves the flag of the language as it was.
    locale.set_flags_id(u"un"_s, QString());
    EXPECT_EQ(locale.country_flag_id(), u"un"_s);
    EXPECT_EQ(locale.lang_flag_id(), u"fr"_s);
}

TEST(LocaleItem, SortsTheUsersLocaleAndTheMainOnesFirst)
{
    // Smaller keys come first. The low 16 bits order the languages and the bits above them the
    // countries: 0x10800 is 0x800 for Chinese plus 0x10000 for its second region. The user's
    // locale, it_IT here, gets 0xFF and so lands before French at 0x100, while an ordinary one
    // such as nl_NL goes to the end.
    const std::tuple<QString, int, int> cases[] = {
        {u"en_US"_s, 0x409, 0},          {u"fr_FR"_s, 0x40C, 0x100},        {u"en_GB"_s, 0x809, 0x10000},
        {u"zh_Hans_CN"_s, 0x804, 0x800}, {u"zh_Hant_TW"_s, 0x404, 0x10800}, {u"fr_JP"_s, 0, 0xFE0100},
        {u"nl_NL"_s, 0x413, 0xFF0000},   {u"it_IT"_s, 0x410, 0xFF},         {QString(), 0, 1},
    };
    for (const auto &[id, lcid, key] : cases)
        EXPECT_EQ(TLocaleItem(id, lcid, u"it_IT"_s).sort_id(), key) << qPrintable(id);
}

TEST(LocaleItem, ShowsSizesAndSpeeds)
{
    // Numbers follow Qt's default locale, so it is fixed here to make the decimal point certain.
    // It holds for the whole process and is therefore set to C again at the end.
    QLocale::setDefault(QLocale::c());
    const TLocaleItem english(u"en_US"_s);
    // Bits are divided by 1000 and bytes by 1024, so 1000 is 1.00kb but still 1000B, and 1536
    // bytes are 1.50kB. TB is the largest unit: the highest value, almost 2^64, divided by 2^40
    // gives 16777216.
    const std::tuple<quint64, bool, QString> cases[] = {
        {0, false, u"0B"_s},
        {999, true, u"999b"_s},
        {1000, true, u"1.00kb"_s},
        {1000, false, u"1000B"_s},
        {1536, false, u"1.50kB"_s},
        {5000000, true, u"5.00Mb"_s},
        {1099511627776, false, u"1.00TB"_s},
        {std::numeric_limits<quint64>::max(), false, u"16777216.00TB"_s},
    };
    for (const auto &[size, is_bit, text] : cases) {
        EXPECT_EQ(english.build_size_string(size, is_bit), text);
        EXPECT_EQ(english.build_speed_string(size, is_bit), text + u"/s"_s);
    }
    // French counts in octets, so the unit changes with the locale and not just the "/s".
    EXPECT_EQ(TLocaleItem(u"fr_BE"_s).build_speed_string(1536, false), u"1.50ko/s"_s);
    EXPECT_EQ(TLocaleItem(u"ru"_s).build_speed_string(1000, true), u"1.00кбит/с"_s);

    QLocale::setDefault(QLocale(QLocale::German));
    EXPECT_EQ(english.build_size_string(1536, false), u"1,50kB"_s) << "numbers are written the user's way";
    QLocale::setDefault(QLocale::c());
}

TEST(LocaleItem, ShowsDurations)
{
    const TLocaleItem english(u"en_GB"_s);
    // Seconds are rounded first, and 2.5 becomes 2. A larger unit begins once one of the next
    // smaller can stand beside it: 60 stays 60s and 3659 is 60m 59s, but 3660 is 1h 1m. 31622400
    // seconds are 366 days, a year of 365 and one more.
    const std::pair<double, QString> cases[] = {
        {60.4, u"60s"_s},     {60.6, u"61s"_s},   {2.5, u"2s"_s},      {61, u"1m 1s"_s},
        {3659, u"60m 59s"_s}, {3660, u"1h 1m"_s}, {90000, u"1d 1h"_s}, {31622400, u"1y 1d"_s},
    };
    for (const auto &[seconds, text] : cases)
        EXPECT_EQ(english.build_duration_string(seconds), text);
    // The space between number and unit depends on the language: none in Chinese, one in German.
    EXPECT_EQ(TLocaleItem(u"zh_CN"_s).build_duration_string(90000), u"1天 1小时"_s);
    EXPECT_EQ(TLocaleItem(u"de"_s).build_duration_string(10), u"10 s"_s);
    EXPECT_EQ(TLocaleItem(u"de"_s).build_duration_string(3660), u"1 h 1 m"_s);
}

TEST(LocaleItem, GivesEachItemOfItsData)
{
    using enum EInternationalData;
    const TLocaleItem locale(u"fr_FR"_s, 0x40C);
    // The identifier is given in decimal: 0x40C is 1036.
    const std::pair<EInternationalData, QString> cases[] = {
        {intldata_lcid, u"1036"_s},
        {intldata_country_localised, u"France"_s},
        {intldata_second_charcode, u"s"_s},
        {intldata_day, u"jour"_s},
        {intldata_years, u"années"_s},
        {intldata_monday_long, u"lundi"_s},
        {intldata_sunday_long, u"dimanche"_s},
        {intldata_sunday_short, u"dim."_s},
        {intldata_january_long, u"janvier"_s},
        {intldata_december_short, u"déc."_s},
        {intldata_bit_code, u"bit"_s},
        {intldata_petabyte_code, u"Po"_s},
        {intldata_kilobit_per_second_code, u"kbit/s"_s},
        {intldata_petabyte_per_second_code, u"Po/s"_s},
    };
    for (const auto &[item, text] : cases)
        EXPECT_EQ(data_string(locale, item), text);
    // A locale without a language has no day names and must answer with an empty text.
    EXPECT_EQ(TLocaleItem(QString()).day_name_long(0), QString());
}

TEST(LocaleExport, FillsInAFormat)
{
    const TLocaleItem locale(u"ja_JP"_s, 0x411);
    // The identifier is written in hexadecimal. Without a source for emoji that placeholder
    // becomes empty, while an unknown one such as {other} stays as it is.
    EXPECT_EQ(locale_format(locale,
                            u"{lcode} {lcid} {iso639-2}/{codepage}: {display_eng}{country_emoji} {other}"_s),
              u"ja-JP $0411 jpn/932: Japanese (Japan) {other}"_s);
}

TEST(LocaleExport, WritesAPhpArray)
{
    const QString table = BuildPhpTable();
    EXPECT_TRUE(
        table.startsWith(u"$intl_table = array(\n    'en' => array (\n        'lcid'          => 9,\n"_s));
    EXPECT_TRUE(table.contains(u"        'display_en'    => 'Portuguese (Portugal)',\n"_s));
    // The number of native speakers belongs to one locale of the language; repeated for each
    // region, it would be counted several times.
    EXPECT_EQ(table.count(u"'loc_native'    => 372900,"_s), 1); // en-US
    EXPECT_TRUE(table.endsWith(u"        'loc_second'    => 0,\n    ),\n\n);"_s));
}

TEST(LocaleOrder, PutsPreferredCountriesFirst)
{
    const TLocaleItem spain(u"es_ES"_s, 0xC0A);
    const TLocaleItem china(u"zh_Hans_CN"_s, 0x804);
    const TLocaleItem mexico(u"es_MX"_s, 0x80A);
    // Starts in an order that is wrong for both comparers. By country, Spain goes before Mexico
    // although its identifier is higher; by identifier the order is 0x804, 0x80A, 0xC0A.
    QList<const TLocaleItem *> locales{&mexico, &china, &spain};
    std::sort(locales.begin(), locales.end(), Tlocalecountry_comparer());
    EXPECT_EQ(locales, QList({&spain, &china, &mexico}));
    std::sort(locales.begin(), locales.end(), Tlocalelcid_comparer());
    EXPECT_EQ(locales, QList({&china, &mexico, &spain}));
}

TEST(LocaleItem, FollowsFromAWindowsIdentifierAlone)
{
    // With an empty code, language and country are derived from 0xC0C. The result equals the
    // user's fr_CA, so it is also marked as the user's default.
    const TLocaleItem locale(QString(), 0xC0C, u"fr_CA"_s);
    EXPECT_EQ(locale.display(EDisplayLang::displaylang_english), u"French (Canada)"_s);
    EXPECT_TRUE(locale.flags().contains(ELocaleflag::lf_user_default));
    // The function passed in supplies the emoji and receives the country code in lower case.
    EXPECT_EQ(locale.country_emoji([](const QString &country) { return u':' + country; }), u":ca"_s);
}

} // namespace
