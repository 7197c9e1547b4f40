#include "core/locale/international_data.h"

#include "core/locale/locale_item.h"

using enum EInternationalData;

QString data_string(const TLocaleItem &locale, EInternationalData item)
{
    const auto after = [&](EInternationalData first) { return int(item) - int(first); };

    if (item < intldata_second_charcode) {
        const QString identity[] = {QString::number(locale.windows_lcid()),
                                    locale.language_code(),
                                    locale.iso639_1_lang_code(),
                                    locale.iso639_2_lang_code(),
                                    locale.iso3166_country_code(),
                                    locale.lang_eng(),
                                    locale.lang_usr(),
                                    locale.lang_loc(),
                                    locale.country_eng(),
                                    locale.country_usr(),
                                    locale.country_loc()};
        return identity[int(item)];
    }
    if (item < intldata_monday_long) {
        const auto unit = EDurationType(after(intldata_second_charcode) / 3);
        const int form = after(intldata_second_charcode) % 3;
        return form == 0 ? locale.duration_symbol(unit) : locale.duration_word(unit, form == 2);
    }
    if (item < intldata_monday_short)
        return locale.day_name_long(uint(after(intldata_monday_long)) + 1);
    if (item < intldata_january_long)
        return locale.day_name_short(uint(after(intldata_monday_short)) + 1);
    if (item < intldata_january_short)
        return locale.month_name_long(uint(after(intldata_january_long)));
    if (item < intldata_bit_code)
        return locale.month_name_short(uint(after(intldata_january_short)));

    const int unit = after(intldata_bit_code);
    const TLocaleDataStrings &words = locale.words();
    QString text = TLocaleDataStrings::word(unit / 6 % 2 == 0 ? words.size_bits : words.size_bytes, unit % 6);
    return item < intldata_bit_per_second_code ? text : text.append(words.per_second);
}
