#include "core/locale/locale_export.h"

#include "core/locale/international.h"
#include "core/locale/iso639_dictionary.h"
#include "core/text/replace.h"

using namespace Qt::StringLiterals;

namespace {

tiso639_codes language_of(const TLocaleItem &locale)
{
    const tiso639_codes *language = get_iso639_dictionary().lang_code(locale.iso639_1_lang_code());
    return language ? *language : tiso639_codes();
}

QString php_text(QString text)
{
    return u'\'' + text.replace(u'\'', "\\'"_L1) + u'\'';
}

} // namespace

QStringList BuildPhpTableItem(const TLocaleItem &locale, int indent)
{
    const tiso639_codes language = language_of(locale);
    const std::pair<QString, QString> values[] = {
        {u"lcid"_s, QString::number(locale.windows_lcid())},
        {u"lang_code"_s, php_text(locale.language_code())},
        {u"platform_id"_s, php_text(locale.platform_langid())},
        {u"cp"_s, QString::number(language.oem_cp)},
        {u"win_cp"_s, QString::number(language.win_cp)},
        {u"mac_cp"_s, QString::number(language.mac_cp)},
        {u"sort_id"_s, QString::number(locale.sort_id())},
        {u"iso3166"_s, php_text(locale.iso3166_country_code())},
        {u"iso639_1"_s, php_text(locale.iso639_1_lang_code())},
        {u"iso639_2"_s, php_text(locale.iso639_2_lang_code())},
        {u"lang_en"_s, php_text(locale.lang_eng())},
        {u"country_en"_s, php_text(locale.country_eng())},
        {u"display_en"_s, php_text(locale.display_eng())},
        {u"lang"_s, php_text(locale.lang_loc())},
        {u"country"_s, php_text(locale.country_loc())},
        {u"display"_s, php_text(locale.display_loc())},
        {u"country_flag"_s, php_text(locale.country_flag_id())},
        {u"lang_flag"_s, php_text(locale.lang_flag_id())},
        {u"country_emoji"_s, php_text(locale.country_emoji())},
        {u"loc_native"_s, QString::number(locale.locutor_native())},
        {u"loc_second"_s, QString::number(locale.locutor_second())},
    };
    QStringList lines{php_text(locale.language_code()) + " => array ("_L1};
    for (const auto &[key, value] : values)
        lines += QString(indent, u' ') + php_text(key).leftJustified(16) + "=> "_L1 + value + u',';
    return lines << u"),"_s;
}

QString locale_format(const TLocaleItem &locale, const QString &format)
{
    const tiso639_codes language = language_of(locale);
    const std::pair<QString, QString> values[] = {
        {u"{lcid}"_s, u"$%1"_s.arg(locale.windows_lcid(), 4, 16, QChar(u'0')).toUpper()},
        {u"{lcode}"_s, locale.language_code()},
        {u"{iso3166}"_s, locale.iso3166_country_code()},
        {u"{iso639-1}"_s, locale.iso639_1_lang_code()},
        {u"{iso639-2}"_s, locale.iso639_2_lang_code()},
        {u"{codepage}"_s, QString::number(language.oem_cp)},
        {u"{win_codepage}"_s, QString::number(language.win_cp)},
        {u"{mac_codepage}"_s, QString::number(language.mac_cp)},
        {u"{sort_order}"_s, QString::number(locale.sort_id())},
        {u"{lang_eng}"_s, locale.lang_eng()},
        {u"{country_eng}"_s, locale.country_eng()},
        {u"{display_eng}"_s, locale.display_eng()},
        {u"{lang_usr}"_s, locale.lang_usr()},
        {u"{country_usr}"_s, locale.country_usr()},
        {u"{display_usr}"_s, locale.display_usr()},
        {u"{lang_loc}"_s, locale.lang_loc()},
        {u"{country_loc}"_s, locale.country_loc()},
        {u"{display_loc}"_s, locale.display_loc()},
        {u"{country_emoji}"_s, locale.country_emoji()},
    };
    QStringList keys;
    for (const auto &[key, value] : values)
        keys.append(key);
    return str_replace_keys(format, keys, [&](qsizetype index) { return values[index].second; });
}

QString BuildPhpTable()
{
    constexpr int last_main_lcid = 0x7FF;
    QString table = u"$intl_table = array(\n"_s;
    for (const TLocaleItem *locale : get_international().sorted_array(last_main_lcid, false))
        table += "    "_L1 + BuildPhpTableItem(*locale, 4).join("\n    "_L1) + "\n\n"_L1;
    return table + ");"_L1;
}
