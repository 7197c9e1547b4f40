/*
 * Compares locales by two keys, the second of which decides when the first is equal; the pointers
 * must not be null.
 */
#include "core/locale/locale_order.h"

#include "core/locale/locale_item.h"

#include <algorithm>
#include <tuple>

bool Tlocalesortid_comparer::operator()(const TLocaleItem *a, const TLocaleItem *b) const
{
    return std::pair(a->sort_id(), a->windows_lcid()) < std::pair(b->sort_id(), b->windows_lcid());
}

bool Tlocalelcid_comparer::operator()(const TLocaleItem *a, const TLocaleItem *b) const
{
    return std::tuple(a->windows_lcid(), a->lang_usr()) < std::tuple(b->windows_lcid(), b->lang_usr());
}

bool Tlocalecountry_comparer::operator()(const TLocaleItem *a, const TLocaleItem *b) const
{
    static constexpr QStringView preferred[] = {u"US", u"FR", u"DE", u"ES", u"PT", u"IT",
                                                u"RU", u"JP", u"CN", u"TW", u"SA"};
    const auto key = [](const TLocaleItem *locale) {
        // The position in the list is the key, so US comes before FR; a country that is not listed
        // gets the end position and follows them all.
        return std::pair(std::ranges::find(preferred, QStringView(locale->iso3166_country_code())),
                         locale->windows_lcid());
    };
    return key(a) < key(b);
}
