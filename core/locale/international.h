#pragma once

#include "core/locale/locale_item.h"
#include "core/types/enum_set.h"

#include <QHash>
#include <QList>

#include <boost/describe/enum.hpp>

#include <optional>
#include <vector>

// What find() compares a text with.
enum class EIntlSearchCriteria {
    sc_lcid,
    sc_lang_code,
    sc_iso639_1,
    sc_iso639_2,
    sc_iso3166,
    sc_lang_eng,
    sc_lang_usr,
    sc_lang_loc,
    sc_country_eng,
    sc_country_usr,
    sc_country_loc,
    sc_strict, // no close matches
    sc_youtube
};
BOOST_DESCRIBE_ENUM(EIntlSearchCriteria, sc_lcid, sc_lang_code, sc_iso639_1, sc_iso639_2, sc_iso3166,
                    sc_lang_eng, sc_lang_usr, sc_lang_loc, sc_country_eng, sc_country_usr, sc_country_loc,
                    sc_strict, sc_youtube)
using EIntlSearchCriterias = EnumSet<EIntlSearchCriteria>;

using LocaleList = QList<const TLocaleItem *>;

// Every locale that ICU knows. Each exists once and for good, so callers keep pointers and compare them.
class TInternational {
public:
    // The user's locale as the system names it: "fr_BE", "C".
    explicit TInternational(const QString &user_locale);
    Q_DISABLE_COPY_MOVE(TInternational)

    const TLocaleItem &user_default() const { return *user_default_; }
    const LocaleList &locales() const { return sorted_; } // by sort_id, then by windows_lcid
    LocaleList select_distinct_lang() const;              // one for each language

    // By Windows' identifier; 0 is the user's locale. Unless `exact`, the language alone may match.
    const TLocaleItem *find_lcid(int lcid, bool exact) const;
    // By code: "fr_CA", "fr-CA", "fr", "user". Unless `exact`, last parts that are not known are left out.
    const TLocaleItem *find_lang(const QString &lang_code, bool exact = true) const;
    // By the first word of the text that meets a criterion. Without criteria any will do.
    const TLocaleItem *find(const QString &something, EIntlSearchCriterias criteria = {}) const;

private:
    std::optional<qsizetype> find_place(const QString &lang_code, bool exact) const;
    const TLocaleItem *find_word(const QString &word, EIntlSearchCriterias criteria) const;

    std::vector<TLocaleItem> items_;
    LocaleList sorted_;
    const TLocaleItem *user_default_;
    QHash<QString, qsizetype> by_code_; // places in items_
};

// The one that all threads share, made on first use.
const TInternational &get_international();
