#include "core/locale/iso639_dictionary.h"

#include "core/locale/international.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

template <class Languages>
const tiso639_codes *find_language(const Languages &languages, QStringView key)
{
    const auto found = std::find_if(languages.begin(), languages.end(), [&](const tiso639_codes &language) {
        if (key.size() > 3)
            return key.compare(language.eng_name, Qt::CaseInsensitive) == 0;
        return key.compare(language.iso639_1, Qt::CaseInsensitive) == 0 ||
               key.compare(language.iso639_2, Qt::CaseInsensitive) == 0;
    });
    return found == languages.end() ? nullptr : &*found;
}

} // namespace

const tiso639_codes *TIso639Dictionary::lang_code(QStringView language) const
{
    const QStringView key = language.trimmed();
    if (key.size() < 2)
        return nullptr;
    const tiso639_codes *added = find_language(added_, key);
    return added ? added : find_language(iso639_conversion_table(), key);
}

bool TIso639Dictionary::add_code(const tiso639_codes &code)
{
    if (code.iso639_1.isEmpty() && code.iso639_2.isEmpty() && code.eng_name.isEmpty())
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
        const auto added = std::find_if(added_.begin(), added_.end(),
                                        [&](const tiso639_codes &language) { return &language == known; });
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
    QString rows;
    for (auto language = added_.rbegin(); language != added_.rend(); ++language)
        if (!strict_iso || language->iso639_1.size() == 2)
            rows += u"{u\"%1\"_s, u\"%2\"_s, u\"%3\"_s, 0x%4, %5, %6, %7, %8, %9},\n"_s
                        .arg(language->iso639_2, language->iso639_1, language->eng_name)
                        .arg(language->win_id, 3, 16, QChar(u'0'))
                        .arg(language->oem_cp)
                        .arg(language->win_cp)
                        .arg(language->mac_cp)
                        .arg(language->L1)
                        .arg(language->L2);
    return rows;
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
