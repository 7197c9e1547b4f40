#pragma once

#include <QString>

class TLocaleItem;

// What there is to know of a locale, one by one.
// clang-format off
enum class EInternationalData {
    intldata_lcid, intldata_lang_code, intldata_iso639_1, intldata_iso639_2, intldata_iso3166,
    intldata_lang_english, intldata_lang_userlocale, intldata_lang_localised,
    intldata_country_english, intldata_country_userlocale, intldata_country_localised,

    intldata_second_charcode, intldata_second, intldata_seconds,
    intldata_minute_charcode, intldata_minute, intldata_minutes,
    intldata_hour_charcode, intldata_hour, intldata_hours,
    intldata_day_charcode, intldata_day, intldata_days,
    intldata_month_charcode, intldata_month, intldata_months,
    intldata_year_charcode, intldata_year, intldata_years,

    intldata_monday_long, intldata_tuesday_long, intldata_wednesday_long, intldata_thursday_long,
    intldata_friday_long, intldata_saturday_long, intldata_sunday_long,
    intldata_monday_short, intldata_tuesday_short, intldata_wednesday_short, intldata_thursday_short,
    intldata_friday_short, intldata_saturday_short, intldata_sunday_short,

    intldata_january_long, intldata_february_long, intldata_march_long, intldata_april_long,
    intldata_may_long, intldata_june_long, intldata_july_long, intldata_august_long,
    intldata_september_long, intldata_october_long, intldata_november_long, intldata_december_long,
    intldata_january_short, intldata_february_short, intldata_march_short, intldata_april_short,
    intldata_may_short, intldata_june_short, intldata_july_short, intldata_august_short,
    intldata_september_short, intldata_october_short, intldata_november_short, intldata_december_short,

    intldata_bit_code, intldata_kilobit_code, intldata_megabit_code,
    intldata_gigabit_code, intldata_terabit_code, intldata_petabit_code,
    intldata_byte_code, intldata_kilobyte_code, intldata_megabyte_code,
    intldata_gigabyte_code, intldata_terabyte_code, intldata_petabyte_code,
    intldata_bit_per_second_code, intldata_kilobit_per_second_code, intldata_megabit_per_second_code,
    intldata_gigabit_per_second_code, intldata_terabit_per_second_code, intldata_petabit_per_second_code,
    intldata_byte_per_second_code, intldata_kilobyte_per_second_code, intldata_megabyte_per_second_code,
    intldata_gigabyte_per_second_code, intldata_terabyte_per_second_code, intldata_petabyte_per_second_code
};
// clang-format on

QString data_string(const TLocaleItem &locale, EInternationalData item);
