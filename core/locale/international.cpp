#include "core/locale/international.h"

#include "core/locale/locale_order.h"

#include <QLocale>
#include <QRegularExpression>

#include <unicode/locid.h>
#include <unicode/uloc.h>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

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

// The codes that find a locale: "fr_CA" and "fr-CA". Where a country has one usual script, it may be left
// out: "zh_TW" is "zh_Hant_TW".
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
    for (QString code : QStringList(codes))
        if (const qsizetype last = code.lastIndexOf(u'_'); last > 0)
            codes.append(code.replace(last, 1, u'-'));
    return codes;
}

QString locale_for_lcid(int lcid)
{
    char id[ULOC_FULLNAME_CAPACITY];
    UErrorCode error = U_ZERO_ERROR;
    const int length = uloc_getLocaleForLCID(uint32_t(lcid), id, sizeof id, &error);
    return U_SUCCESS(error) ? QString::fromLatin1(id, length) : QString();
}

// Windows has no identifier of its own for many locales, and ICU then gives them that of another. The one
// that it stands for keeps it; the others count on from their language until one is free.
QList<int> windows_lcids(const QStringList &ids)
{
    constexpr int language_bits = 0x3FF;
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
        int &lcid = lcids[i];
        lcid = (lcid & language_bits) | 0x1000;
        while (owners.contains(lcid))
            lcid += language_bits + 1;
        owners[lcid] = i;
    }
    return lcids;
}

// Some languages go by two codes, as Hebrew on video sites; locales have the second.
QString usual_code(const QString &text)
{
    static const QHash<QString, QString> codes = {
        {u"fre"_s, u"fra"_s}, {u"ger"_s, u"deu"_s}, {u"chi"_s, u"zho"_s}, {u"may"_s, u"msa"_s},
        {u"dut"_s, u"nld"_s}, {u"nor"_s, u"nob"_s}, {u"iw"_s, u"he"_s},
    };
    return codes.value(text, text);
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
    items_.reserve(std::size_t(ids.size()));
    for (qsizetype i = 0; i < ids.size(); ++i)
        sorted_.append(&items_.emplace_back(ids[i], lcids[i], ids[user]));
    std::sort(sorted_.begin(), sorted_.end(), Tlocalesortid_comparer());
    user_default_ = &items_[std::size_t(user)];
}

LocaleList TInternational::select_distinct_lang() const
{
    LocaleList languages;
    std::copy_if(sorted_.begin(), sorted_.end(), std::back_inserter(languages),
                 [](const TLocaleItem *locale) { return locale->lang_only() && locale->have_lcid(); });
    return languages;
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
    QString code = lang_code.toLower();
    for (;;) {
        if (const auto place = by_code_.find(code); place != by_code_.end())
            return *place;
        const qsizetype length = qMax(code.lastIndexOf(u'-'), code.lastIndexOf(u'_'));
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
