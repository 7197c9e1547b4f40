#include "core/locale/iso639_dictionary.h"

#include "core/locale/international.h"
#include "core/text/format.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

template <class Languages>
const tiso639_codes *find_language(const Languages &languages, QStringView key, bool by_number)
{
    const auto found = std::ranges::find_if(languages, [&](const tiso639_codes &language) {
        if (key.size() > 3)
            return key.compare(language.eng_name, Qt::CaseInsensitive) == 0;
        return key.compare(language.iso639_1, Qt::CaseInsensitive) == 0 ||
               key.compare(language.iso639_2, Qt::CaseInsensitive) == 0 ||
               (by_number && key == QString::number(language.win_id));
    });
    return found == languages.end() ? nullptr : &*found;
}

QString quoted(QString text)
{
    return u'\'' + text.replace(u'\'', "''"_L1) + u'\'';
}

} // namespace

const tiso639_codes *TIso639Dictionary::lang_code(QStringView language) const
{
    const QStringView key = language.trimmed();
    if (key.size() < 2)
        return nullptr;
    const tiso639_codes *added = find_language(added_, key, true);
    return added ? added : find_language(iso639_conversion_table(), key, false);
}

QString TIso639Dictionary::lang_iso(QStringView language, bool three_letters) const
{
    const tiso639_codes *known = lang_code(language);
    if (!known)
        return {};
    return three_letters ? known->iso639_2 : known->iso639_1;
}

int TIso639Dictionary::number(QStringView language, int tiso639_codes::*field) const
{
    const tiso639_codes *known = lang_code(language);
    return known ? known->*field : -1;
}

bool TIso639Dictionary::add_code(const tiso639_codes &code)
{
    if (code.iso639_1.isEmpty() && code.iso639_2.isEmpty() && code.eng_name.isEmpty() && code.win_id == 0)
        return false;
    added_.push_front(code);
    return true;
}

bool TIso639Dictionary::update_code(const tiso639_codes &code)
{
    for (const QString &key : {code.iso639_1, code.iso639_2, code.eng_name}) {
        const tiso639_codes *known = lang_code(key);
        if (!known)
            continue;
        const auto added =
            std::ranges::find_if(added_, [&](const tiso639_codes &language) { return &language == known; });
        if (added != added_.end())
            *added = code;
        else if (*known != code)
            add_code(code);
        return true;
    }
    return false;
}

QString TIso639Dictionary::gen_static_table(bool strict_iso) const
{
    QStringList rows;
    for (auto language = added_.rbegin(); language != added_.rend(); ++language)
        if (!strict_iso || language->iso639_1.size() == 2)
            rows += format_safe(u"    (iso639_2: %s; iso639_1: %-5s; eng_name: %-24s; win_id: $%.4x; "
                                u"oem_cp: %5d; win_cp: %5d; mac_cp: %5d;)",
                                {quoted(language->iso639_2), quoted(language->iso639_1),
                                 quoted(language->eng_name), language->win_id, language->oem_cp,
                                 language->win_cp, language->mac_cp});
    const QString head =
        u"const\r\n  iso639_conversion_table: array[0..%1] of tiso639_codes = (\r\n"_s.arg(rows.size() - 1);
    return rows.isEmpty() ? head : head + rows.join(",\r\n"_L1) + ");\r\n"_L1;
}

const TIso639Dictionary &get_iso639_dictionary()
{
    static const TIso639Dictionary dictionary = [] {
        TIso639Dictionary languages;
        for (const TLocaleItem *locale : get_international().locales())
            if (locale->lang_only() && !languages.lang_code(locale->iso639_1_lang_code()))
                languages.add_code({.iso639_2 = locale->iso639_2_lang_code(),
                                    .iso639_1 = locale->iso639_1_lang_code(),
                                    .eng_name = locale->lang_eng(),
                                    .win_id = locale->windows_lcid()});
        return languages;
    }();
    return dictionary;
}
