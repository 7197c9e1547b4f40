/*
 * Turns a locale identifier into what TLocaleItem tells of a language: codes, names, sort key,
 * flag and unit words. The constructor asks ICU once and stores these, while names of days and
 * months and counts of speakers are looked up on each call. It works with two ICU locales: the one
 * as given for codes and names, and a copy with likely parts added, which supplies a missing
 * country and the script. Sizes and durations are built from the words chosen there.
 */
#include "core/locale/locale_item.h"

#include "core/locale/language_table.h"
#include "core/text/format.h"
#include "core/types/instance_storage.h"

#include <unicode/dtfmtsym.h>
#include <unicode/locid.h>
#include <unicode/uloc.h>

#include <algorithm>
#include <cmath>
#include <iterator>

using namespace Qt::StringLiterals;

namespace {

QString to_text(const icu::UnicodeString &text)
{
    return QString::fromUtf16(text.getBuffer(), text.length());
}

icu::Locale icu_locale(const QString &id)
{
    return icu::Locale(id.toLatin1().constData());
}

LocaleNames names(const icu::Locale &locale, const icu::Locale &in_language)
{
    // ICU writes into these two and returns a reference to them, so they must live until to_text
    // has copied the letters.
    icu::UnicodeString language;
    icu::UnicodeString country;
    return {to_text(locale.getDisplayLanguage(in_language, language)),
            to_text(locale.getDisplayCountry(in_language, country))};
}

// The country of a language that comes without one: where most of its speakers live, but for these.
QString main_country(const icu::Locale &likely)
{
    static constexpr std::pair<QLatin1StringView, QLatin1StringView> chosen[] = {
        {"ar"_L1, "SA"_L1}, {"bn"_L1, "IN"_L1},  {"ff"_L1, "NG"_L1}, {"hmn"_L1, "CN"_L1},
        {"kr"_L1, "NG"_L1}, {"moh"_L1, "US"_L1}, {"qu"_L1, "BO"_L1}, {"sd"_L1, "IN"_L1},
        {"sw"_L1, "KE"_L1}, {"syr"_L1, "SY"_L1}, {"ti"_L1, "ER"_L1}, {"yi"_L1, "RU"_L1},
    };
    // A listed language goes before ICU's likely country: a bare "sw" gives KE whatever ICU
    // suggests.
    for (const auto &[language, country] : chosen)
        if (language == QLatin1StringView(likely.getLanguage()))
            return country;
    // Regions can also be three digits, such as 419 for Latin America; those, ZZ for unknown and
    // an empty country all become UN.
    const QLatin1StringView country(likely.getCountry());
    return country.size() == 2 && country != "ZZ"_L1 ? country : "UN"_L1;
}

// A lower key comes earlier in lists. Bits 8 to 15 hold the place in first_languages, the bits
// from 16 up the variant: fr with 0x40C gives 0x100, with 0xC0C 0x10100. The user's 0xFF comes
// before both, but after en with 0x409, which gives 0.
int sort_key(const QString &language, int lcid, bool user_default)
{
    static constexpr QStringView first_languages[] = {u"en", u"fr", u"de", u"es", u"pt",
                                                      u"it", u"ru", u"ja", u"zh", u"ar"};
    if (user_default)
        return 0xFF;
    const auto found = std::ranges::find(first_languages, QStringView(language));
    if (found == std::end(first_languages))
        return 0xFF0000;
    int variant = (lcid >> 11) & 0xFF;
    // Taiwan is 0x404, variant 0, and China 0x804, variant 1; the swap gives China the key 0x800
    // and Taiwan 0x10800.
    if (language == "zh"_L1 && variant < 2)
        variant = 1 - variant; // China before Taiwan
    const int without_lcid = (lcid & 0x3FF) == 0 ? 0xFE0000 : 0;
    return without_lcid + (variant << 16 | int(found - std::begin(first_languages)) << 8);
}

// Some languages have a flag of their own; elsewhere than in their main country that country's counts.
QString language_flag(int lcid, const QString &country)
{
    static constexpr std::pair<int, QStringView> flags[] = {
        {0x2D, u"basque"},         {0x2E, u"sorbian"},          {0x30, u"lesotho"}, {0x45, u"bd"},
        {0x46, u"punjab"},         {0x47, u"gujarat"},          {0x48, u"odisha"},  {0x49, u"tamil_nadu"},
        {0x4A, u"andhra_pradesh"}, {0x4B, u"karnataka"},        {0x4C, u"kerala"},  {0x4D, u"assam"},
        {0x4E, u"maharashtra"},    {0x4F, u"himachal_pradesh"}, {0x5D, u"nunavut"}, {0x7A, u"mapuche"},
        {0x7C, u"mohawk"},         {0x7E, u"breton"},           {0x81, u"maori"},   {0x82, u"occitan"},
        {0x83, u"corse"},          {0x84, u"alsacien"},
    };
    constexpr int main_country_bit = 0x400;
    // With the bit cleared 0x42D becomes 0x2D and gets basque; 0x846 keeps its 0x800, matches no
    // row and takes the country's flag.
    for (const auto &[language, flag] : flags)
        if ((lcid & ~main_country_bit) == language)
            return flag.toString();
    return country.toLower();
}

// Searches by the full identifier, so a locale without a row of its own gives 0 even if another
// one of its language has a row.
int speakers(int lcid, int tiso639_codes::*count)
{
    const QList<tiso639_codes> &table = iso639_conversion_table();
    const auto row = std::ranges::find(table, lcid, &tiso639_codes::win_id);
    return row == table.end() ? 0 : (*row).*count;
}

// The name of a weekday or a month, out of one of ICU's lists.
using SymbolList = const icu::UnicodeString *(icu::DateFormatSymbols::*)(int32_t &count) const;
QString date_symbol(const QString &locale, SymbolList list, uint index)
{
    if (locale.isEmpty())
        return {};
    UErrorCode error = U_ZERO_ERROR;
    const icu::DateFormatSymbols symbols(icu_locale(locale), error);
    int32_t count = 0;
    // The index is not compared with count, so callers keep it in range: 1 to 7 for days, 0 to 11
    // for months.
    return U_SUCCESS(error) ? to_text((symbols.*list)(count)[index]) : QString();
}

// In the largest unit, up to tera, that leaves at least one of it.
QString amount_text(quint64 size, int step, QStringView units)
{
    // Single units are printed without decimals: with English words 1023 bytes give "1023B" and
    // 1536 give "1.50kB".
    if (size < quint64(step))
        return format_safe(u"%u%s", {size, TLocaleDataStrings::word(units, 0)});
    int unit = 0;
    auto amount = double(size);
    // Past tera the amount just grows: 2048 tera give "2048.00TB", though the lists of words go on
    // to peta.
    for (; amount >= step && unit < int(EComputerSizeType::cst_tera); ++unit)
        amount /= step;
    return format_safe(u"%.2f%s", {amount, TLocaleDataStrings::word(units, unit)});
}

} // namespace

QString locale_for_lcid(int lcid)
{
    char id[ULOC_FULLNAME_CAPACITY];
    UErrorCode error = U_ZERO_ERROR;
    const int length = uloc_getLocaleForLCID(uint32_t(lcid), id, sizeof id, &error);
    return U_SUCCESS(error) ? QString::fromLatin1(id, length) : QString();
}

QString LocaleNames::display() const
{
    return country.isEmpty() ? language : u"%1 (%2)"_s.arg(language, country);
}

QString locale_name(const QString &lang_code, const TLocaleItem &in_language)
{
    icu::UnicodeString name;
    const icu::Locale locale = icu::Locale::createCanonical(lang_code.toLatin1().constData());
    return to_text(locale.getDisplayName(icu_locale(in_language.platform_langid()), name));
}

// Members are initialised in the order of their declaration, so platform_langid_ has to stay ahead
// of user_default_, which compares it after an empty identifier has been filled from the lcid.
TLocaleItem::TLocaleItem(const QString &platform_langid, int windows_lcid, const QString &user_locale)
    : platform_langid_(platform_langid.isEmpty() && windows_lcid > 0 ? locale_for_lcid(windows_lcid)
                                                                     : platform_langid),
      windows_lcid_(windows_lcid),
      user_default_(platform_langid_ == user_locale),
      instances_(std::make_shared<TGPStorage>())
{
    // Also reached when ICU finds no identifier for the lcid. words_ must be set here too, since
    // words() and the builders dereference it untested.
    if (platform_langid_.isEmpty()) {
        iso639_1_ = u"un"_s;
        iso639_2_ = u"und"_s;
        iso3166_ = u"UN"_s;
        sort_id_ = 1;
        english_.language = u"Undefined"_s;
        own_.language = u"No language or country set"_s;
        lang_flag_id_ = u"un"_s;
        words_ = &unit_words(u"en");
        return;
    }
    const icu::Locale locale = icu_locale(platform_langid_);
    // A copy, so that guessed parts do not reach the names: "zh_TW" gains the script Hant here,
    // while a bare "fr" is still shown without a country.
    icu::Locale likely = locale;
    UErrorCode error = U_ZERO_ERROR;
    likely.addLikelySubtags(error);

    iso639_1_ = QLatin1StringView(locale.getLanguage());
    iso639_2_ = QLatin1StringView(locale.getISO3Language());
    iso3166_ = QLatin1StringView(locale.getCountry());
    if (iso3166_.isEmpty())
        iso3166_ = main_country(likely);
    // The codes must be set by now: the sort key reads iso639_1_, the flag iso3166_.
    sort_id_ = sort_key(iso639_1_, windows_lcid_, user_default_);
    english_ = names(locale, icu::Locale::getUS());
    user_ = names(locale, icu_locale(user_locale));
    own_ = names(locale, locale);
    lang_flag_id_ = language_flag(windows_lcid_, iso3166_);
    // "zh_TW" names no script itself, so the script is read from likely.
    const bool is_traditional = QLatin1StringView(likely.getScript()) == "Hant"_L1;
    words_ = &unit_words(is_traditional ? u"zh_Hant"_s : iso639_1_);
}

QString TLocaleItem::language_code() const
{
    QString code = platform_langid_;
    if (const qsizetype last = code.lastIndexOf(u'_'); last > 0)
        code[last] = u'-';
    return code;
}

QString TLocaleItem::display(EDisplayLang language) const
{
    if (language == EDisplayLang::displaylang_english)
        return display_eng();
    return language == EDisplayLang::displaylang_user ? display_usr() : display_loc();
}

ELocaleFlags TLocaleItem::flags() const
{
    using enum ELocaleflag;
    return user_default_ ? ELocaleFlags{lf_updated, lf_user_default, lf_system_default}
                         : ELocaleFlags{lf_updated};
}

// A loose match compares the low ten bits, the language without its region: 0xC0C matches a locale
// with 0x40C, as both give 0x0C.
bool TLocaleItem::lcid_match(int lcid, bool exact) const
{
    return lcid == windows_lcid_ || (!exact && (lcid & 0x3FF) == primary_language());
}

bool TLocaleItem::string_match(const QString &text) const
{
    const QString code = text.trimmed().toLower();
    // An empty text would otherwise equal the country name of a locale that has none.
    if (code.size() < 2)
        return false;
    if (code == iso639_1_ || code == iso639_2_)
        return true;
    const QString *const all_names[] = {&english_.language, &user_.language, &own_.language,
                                        &english_.country,  &user_.country,  &own_.country};
    return std::ranges::any_of(
        all_names, [&](const QString *name) { return text.compare(*name, Qt::CaseInsensitive) == 0; });
}

int TLocaleItem::locutor_native() const
{
    return speakers(windows_lcid_, &tiso639_codes::L1);
}

int TLocaleItem::locutor_second() const
{
    return speakers(windows_lcid_, &tiso639_codes::L2);
}

void TLocaleItem::set_flags_id(const QString &country_id, const QString &lang_id)
{
    if (!country_id.isEmpty())
        country_flag_id_ = country_id;
    if (!lang_id.isEmpty())
        lang_flag_id_ = lang_id;
}

QString TLocaleItem::country_emoji(const std::function<QString(const QString &)> &converter) const
{
    return converter ? converter(iso3166_.toLower()) : QString();
}

// ICU counts the days from 1.
QString TLocaleItem::day_name_long(uint day) const
{
    // Slot 0 of ICU's list is unused. The remainder keeps the slot within 1 to 7: day 0 gives 1,
    // Sunday, and day 8 gives 2, Monday.
    return date_symbol(platform_langid_, &icu::DateFormatSymbols::getWeekdays, day % 7 + 1);
}

QString TLocaleItem::day_name_short(uint day) const
{
    return date_symbol(platform_langid_, &icu::DateFormatSymbols::getShortWeekdays, day % 7 + 1);
}

QString TLocaleItem::month_name_long(uint month) const
{
    return date_symbol(platform_langid_, &icu::DateFormatSymbols::getMonths, month % 12);
}

QString TLocaleItem::month_name_short(uint month) const
{
    return date_symbol(platform_langid_, &icu::DateFormatSymbols::getShortMonths, month % 12);
}

QString TLocaleItem::duration_word(EDurationType type, bool plural) const
{
    // The type's number is the position of the word, so the enum and the lists have to keep the
    // same order.
    return TLocaleDataStrings::word(plural ? words_->durations_many : words_->durations_one, int(type));
}

QString TLocaleItem::build_size_string(quint64 size, bool is_bit) const
{
    return is_bit ? amount_text(size, 1000, words_->size_bits) : amount_text(size, 1024, words_->size_bytes);
}

QString TLocaleItem::build_speed_string(quint64 size, bool is_bit) const
{
    return build_size_string(size, is_bit).append(words_->per_second);
}

// Each limit is one small unit past the large one: 60 seconds stay "60s" and 61 become "1m 1s";
// 3600 give "60m 0s" and 3660 "1h 1m". Months are never used, and a negative time comes out in
// seconds.
QString TLocaleItem::build_duration_string(double seconds) const
{
    using enum EDurationType;
    const auto part = [&](qint64 count, EDurationType unit) {
        return QString::number(count) + words_->gap.toString() + duration_symbol(unit);
    };
    const auto parts = [&](double amount, int small_in_large, EDurationType large, EDurationType small) {
        // Rounding comes before the split, so the smaller part cannot reach a full large unit:
        // 119.7 seconds round to 120 and give "2m 0s", not "1m 60s".
        const qint64 count = std::llrint(amount);
        return part(count / small_in_large, large) + u' ' + part(count % small_in_large, small);
    };
    if (seconds < 61)
        return part(std::llrint(seconds), dt_sec);
    if (seconds < 61 * 60)
        return parts(seconds, 60, dt_min, dt_sec);
    if (seconds < 25 * 3600)
        return parts(seconds / 60, 60, dt_hour, dt_min);
    if (seconds < 366 * 86400)
        return parts(seconds / 3600, 24, dt_day, dt_hour);
    return parts(seconds / 86400, 365, dt_year, dt_day);
}
