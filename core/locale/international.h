#pragma once

#include "core/locale/locale_item.h"
#include "core/types/enum_set.h"

#include <QHash>
#include <QList>

#include <boost/describe/enum.hpp>

#include <deque>
#include <optional>

// What find() compares a text with; sc_strict wants no close matches.
BOOST_DEFINE_ENUM_CLASS(EIntlSearchCriteria, sc_lcid, sc_lang_code, sc_iso639_1, sc_iso639_2, sc_iso3166,
                        sc_lang_eng, sc_lang_usr, sc_lang_loc, sc_country_eng, sc_country_usr, sc_country_loc,
                        sc_strict, sc_youtube)
using EIntlSearchCriterias = EnumSet<EIntlSearchCriteria>;

enum class EIntlSelectCriteria { select_all, select_distinct_lang };

using LocaleList = QList<const TLocaleItem *>;

// Every locale that ICU knows, and the languages of our table that it lacks. Each exists once and for good,
// so callers keep pointers and compare them.
class TInternational {
public:
    // The user's locale as the system names it: "fr_BE", "C".
    explicit TInternational(const QString &user_locale);
    Q_DISABLE_COPY_MOVE(TInternational)

    // False for what is known already. A region whose Windows identifier is missing or taken gets a new one.
    bool add_locale(const QString &lang_code, int lcid);
    bool add_winlcid(int lcid); // its language

    const TLocaleItem &user_default() const { return *user_default_; }
    const TLocaleItem &undefined() const { return undefined_; } // in no list but where it is asked for

    // Lists are sorted by sort_id, then by windows_lcid.
    const LocaleList &locales() const { return sorted_; }
    LocaleList select_distinct_lang() const; // one for each language
    LocaleList select_locales(EIntlSelectCriteria criteria, bool include_default) const;
    // Up to this identifier, or all for 0. China and Portugal count as main countries, like Taiwan and
    // Brazil.
    LocaleList sorted_array(int lcid_max, bool include_undefined) const;

    const TLocaleItem &locale(int lcid) const; // exactly this one, or the undefined one
    // By Windows' identifier; 0 is the user's locale. Unless `exact`, the language alone may match.
    const TLocaleItem *find_lcid(int lcid, bool exact) const;
    // By code: "fr_CA", "fr-CA", "fr", "fra", "user". Unless `exact`, last parts that are not known are left
    // out.
    const TLocaleItem *find_lang(const QString &lang_code, bool exact = true) const;
    // By the first word of the text that meets a criterion. Without criteria any will do.
    const TLocaleItem *find(const QString &something, EIntlSearchCriterias criteria = {}) const;

private:
    std::optional<qsizetype> find_place(const QString &lang_code, bool exact) const;
    const TLocaleItem *find_word(const QString &word, EIntlSearchCriterias criteria) const;

    const TLocaleItem undefined_{QString()};
    std::deque<TLocaleItem> items_;
    LocaleList sorted_;
    const TLocaleItem *user_default_;
    QHash<QString, qsizetype> by_code_; // places in items_
};

// The one that all threads share, made on first use.
const TInternational &get_international();
