#include "core/locale/international.h"

#include "core/locale/language_table.h"
#include "core/locale/locale_order.h"

#include <QLocale>
#include <QRegularExpression>

#include <unicode/locid.h>
#include <unicode/uloc.h>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int language_bits = 0x3FF;

QStringList available_locales()
{
    QStringList ids;
    for (int i = 0; i < uloc_countAvailable(); ++i)
        ids.append(QString::fromLatin1(uloc_getAvailable(i)));
    ids.removeOne(u"en_US_POSIX"_s); // the locale "C", which is nobody's language
    return ids;
}

bool is_language_alone(const QString &id)
{
    return !id.contains(u'_');
}

// The codes that find a locale. Where a country has one usual script, it may be left out: "zh_TW" is
// "zh_Hant_TW".
QStringList codes_of(const QString &id)
{
    QStringList codes{id};
    const icu::Locale locale(id.toLatin1().constData());
    if (*locale.getScript() && *locale.getCountry()) {
        icu::Locale likely(locale.getLanguage(), locale.getCountry());
        const QString without_script = QString::fromLatin1(likely.getName());
        UErrorCode error = U_ZERO_ERROR;
        likely.addLikelySubtags(error);
        if (likely == locale)
            codes.append(without_script);
    }
    return codes;
}

// ICU's way to write it, whatever the signs between its parts and the standard: "ru_RU" for "rus-RU", "cs"
// for "cze", "he" for "iw".
QString standard_code(const QString &lang_code)
{
    const icu::Locale locale = icu::Locale::createCanonical(lang_code.toLatin1().constData());
    return QString::fromLatin1(locale.getName()).toLower();
}

// An identifier of the same language that nobody has yet.
int invent_lcid(int lcid, const std::function<bool(int)> &is_taken)
{
    lcid = (lcid & language_bits) | 0x1000;
    while (is_taken(lcid))
        lcid += language_bits + 1;
    return lcid;
}

// Windows has no identifier of its own for many locales, and ICU then gives them that of another. The one
// that it stands for keeps it; the others count on from their language until one is free.
QList<int> windows_lcids(const QStringList &ids)
{
    QList<int> lcids;
    QHash<int, qsizetype> owners;
    for (qsizetype i = 0; i < ids.size(); ++i) {
        const int lcid = int(uloc_getLCID(ids[i].toLatin1().constData()));
        lcids.append(is_language_alone(ids[i]) ? lcid & language_bits : lcid);
        if (lcids[i] > language_bits && (!owners.contains(lcid) || locale_for_lcid(lcid) == ids[i]))
            owners[lcid] = i;
    }
    for (qsizetype i = 0; i < ids.size(); ++i) {
        if (is_language_alone(ids[i]) || owners.value(lcids[i], -1) == i)
            continue;
        lcids[i] = invent_lcid(lcids[i], [&](int lcid) { return owners.contains(lcid); });
        owners[lcids[i]] = i;
    }
    return lcids;
}

// Some languages go by two codes, as Hebrew on video sites; the fields of a locale have the second.
QString usual_code(const QString &text)
{
    static const QHash<QString, QString> codes = {
        {u"fre"_s, u"fra"_s}, {u"ger"_s, u"deu"_s}, {u"chi"_s, u"zho"_s}, {u"may"_s, u"msa"_s},
        {u"dut"_s, u"nld"_s}, {u"nor"_s, u"nob"_s}, {u"iw"_s, u"he"_s},
    };
    static const QRegularExpression separator(u"[-_]"_s);
    const QString language = text.left(text.indexOf(separator));
    return codes.value(language, language) + text.sliced(language.size());
}

} // namespace

TInternational::TInternational(const QString &user_locale)
{
    const QStringList ids = available_locales();
    for (qsizetype i = 0; i < ids.size(); ++i)
        for (const QString &code : codes_of(ids[i]))
            by_code_.insert(code.toLower(), i);

    const qsizetype user = find_place(user_locale, false).value_or(by_code_.value(u"en_us"_s));
    by_code_.insert(u"user"_s, user);
    by_code_.insert(u"system"_s, user);

    const QList<int> lcids = windows_lcids(ids);
    for (qsizetype i = 0; i < ids.size(); ++i)
        sorted_.append(&items_.emplace_back(ids[i], lcids[i], ids[user]));
    std::ranges::stable_sort(sorted_, Tlocalesortid_comparer());
    user_default_ = &items_[std::size_t(user)];

    for (const tiso639_codes &language : iso639_conversion_table())
        add_locale(language.iso639_1.isEmpty() ? language.iso639_2 : language.iso639_1, language.win_id);
}

bool TInternational::add_locale(const QString &lang_code, int lcid)
{
    const QString id = lang_code.trimmed().replace(u'-', u'_');
    if (id.isEmpty())
        return add_winlcid(lcid);
    if (find_lang(id))
        return false;
    if (is_language_alone(id))
        lcid &= language_bits;
    else if (lcid <= language_bits || find_lcid(lcid, true))
        lcid = invent_lcid(lcid, [this](int candidate) { return find_lcid(candidate, true) != nullptr; });

    for (const QString &code : codes_of(id))
        if (!by_code_.contains(code.toLower()))
            by_code_.insert(code.toLower(), qsizetype(items_.size()));
    const TLocaleItem *added = &items_.emplace_back(id, lcid, user_default_->platform_langid());
    sorted_.insert(std::upper_bound(sorted_.cbegin(), sorted_.cend(), added, Tlocalesortid_comparer()),
                   added);
    return true;
}

bool TInternational::add_winlcid(int lcid)
{
    lcid &= language_bits;
    const QString id = locale_for_lcid(lcid);
    return !id.isEmpty() && !find_lcid(lcid, true) && add_locale(id, lcid);
}

LocaleList TInternational::select_distinct_lang() const
{
    LocaleList languages;
    std::ranges::copy_if(sorted_, std::back_inserter(languages), &TLocaleItem::lang_only);
    return languages;
}

LocaleList TInternational::select_locales(EIntlSelectCriteria criteria, bool include_default) const
{
    if (criteria == EIntlSelectCriteria::select_distinct_lang)
        return select_distinct_lang();
    LocaleList all = sorted_;
    if (!include_default)
        all.removeOne(user_default_);
    return all;
}

LocaleList TInternational::sorted_array(int lcid_max, bool include_undefined) const
{
    constexpr int taiwan = 0x404, china = 0x804, portugal = 0x816;
    LocaleList list = sorted_;
    list.removeIf([&](const TLocaleItem *locale) {
        const int lcid = locale->windows_lcid();
        return lcid_max > 0 && (lcid == china || lcid == portugal ? taiwan : lcid) > lcid_max;
    });
    if (include_undefined)
        list.insert(std::lower_bound(list.cbegin(), list.cend(), &undefined_, Tlocalesortid_comparer()),
                    &undefined_);
    return list;
}

const TLocaleItem &TInternational::locale(int lcid) const
{
    const TLocaleItem *found = lcid != 0 ? find_lcid(lcid, true) : nullptr;
    return found ? *found : undefined_;
}

const TLocaleItem *TInternational::find_lcid(int lcid, bool exact) const
{
    if (lcid == 0)
        return user_default_;
    const TLocaleItem *of_language = nullptr;
    for (const TLocaleItem *locale : sorted_) {
        if (locale->lcid_match(lcid, true))
            return locale;
        if (!exact && !of_language && locale->lang_only() && locale->lcid_match(lcid, false))
            of_language = locale;
    }
    return of_language;
}

std::optional<qsizetype> TInternational::find_place(const QString &lang_code, bool exact) const
{
    QString code = standard_code(lang_code);
    for (;;) {
        if (const auto place = by_code_.find(code); place != by_code_.end())
            return *place;
        const qsizetype length = code.lastIndexOf(u'_');
        if (exact || length < 0)
            return {};
        code.truncate(length);
    }
}

const TLocaleItem *TInternational::find_lang(const QString &lang_code, bool exact) const
{
    const std::optional<qsizetype> place = find_place(lang_code, exact);
    return place ? &items_[std::size_t(*place)] : nullptr;
}

const TLocaleItem *TInternational::find(const QString &something, EIntlSearchCriterias criteria) const
{
    static const QRegularExpression separators(u"[ \t\r\n()]+"_s);
    for (const QString &word : something.split(separators, Qt::SkipEmptyParts))
        if (const TLocaleItem *locale = find_word(word, criteria))
            return locale;
    return nullptr;
}

const TLocaleItem *TInternational::find_word(const QString &word, EIntlSearchCriterias criteria) const
{
    using enum EIntlSearchCriteria;
    const bool strict = criteria.contains(sc_strict);
    criteria.remove(sc_strict);
    const auto wanted = [&](EIntlSearchCriteria criterion) {
        return criteria.empty() || criteria.contains(criterion);
    };
    const QString text = usual_code(word.toLower());
    if (text == "user"_L1 || text == "system"_L1)
        return user_default_;

    bool is_number = false;
    const int lcid = text.toInt(&is_number);
    if (is_number && wanted(sc_lcid))
        if (const TLocaleItem *locale = find_lcid(lcid, strict))
            return locale;

    using Field = const QString &(TLocaleItem::*)() const;
    const auto first = [&](std::initializer_list<std::pair<EIntlSearchCriteria, Field>> fields) {
        for (const auto &[criterion, field] : fields)
            if (wanted(criterion))
                for (const TLocaleItem *locale : sorted_)
                    if ((locale->*field)().compare(text, Qt::CaseInsensitive) == 0)
                        return locale;
        return static_cast<const TLocaleItem *>(nullptr);
    };
    if (const TLocaleItem *locale = first({{sc_iso639_1, &TLocaleItem::iso639_1_lang_code},
                                           {sc_iso639_2, &TLocaleItem::iso639_2_lang_code},
                                           {sc_iso3166, &TLocaleItem::iso3166_country_code}}))
        return locale;
    if (wanted(sc_lang_code))
        if (const TLocaleItem *locale = find_lang(word, strict))
            return locale;
    return first({{sc_lang_eng, &TLocaleItem::lang_eng},
                  {sc_lang_usr, &TLocaleItem::lang_usr},
                  {sc_lang_loc, &TLocaleItem::lang_loc},
                  {sc_country_eng, &TLocaleItem::country_eng},
                  {sc_country_usr, &TLocaleItem::country_usr},
                  {sc_country_loc, &TLocaleItem::country_loc}});
}

const TInternational &get_international()
{
    static const TInternational international(QLocale::system().name());
    return international;
}
