/*
 * Holds the known translations as one flat list and answers which of them fits a language, a key
 * or a channel. Identity is the text that key() builds from language and kind, and both storing
 * and exact lookup go through index_of. A listing enters through merge_available, which compares
 * dates first and then either replaces or adds an entry, or at most refreshes its counts. Lookups
 * return copies, so a result doesn't follow later changes to the list.
 */
#include "core/localisation/translation_list.h"

#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/localisation/catalogue.h"

#include <QLocale>

using namespace Qt::StringLiterals;
using enum ETranslationSource;
using enum ETranslationComparisonResult;

// The names are picked by the enumerator's number, so their order has to match ETranslationSource.
// A number outside the list gives an empty string.
QString AsString(ETranslationSource source)
{
    return QStringList{u"resource"_s, u"local file"_s, u"online"_s}.value(int(source));
}

// The channel counts for online entries only, and an empty one reads as "public". An online entry
// for fr-FR without a channel thus gets "fr-FR|public", the same key as one whose channel is
// "public".
QString TTranslationAvailable::key() const
{
    if (!lang)
        return {};
    const QString kind = source == txsrc_resource     ? u"resource"_s
                         : source == txsrc_local_file ? u"local"_s
                         : channel.isEmpty()          ? u"public"_s
                                                      : channel;
    return lang->language_code() + u'|' + kind;
}

bool TTranslationAvailable::is_public() const
{
    return source != txsrc_online || is_public_channel(channel);
}

// The weight sits above the low 16 bits, so for ids below 0x10000 the source decides before the
// language does. A resource without a language gets 0x3F000, a local file without one 0x2F000.
quint32 TTranslationAvailable::sort_rank() const
{
    const quint32 weight = source == txsrc_resource ? 3 : source == txsrc_local_file ? 2 : is_public();
    return (weight << 16) + (lang ? quint32(lang->sort_id()) : 0xF000);
}

// More translated texts than original ones still count as complete: 120 of 100 gives 1, not 1.2.
float TTranslationAvailable::completion() const
{
    return or_count == 0 ? 0 : std::clamp(float(tx_count) / float(or_count), 0.f, 1.f);
}

QString TTranslationAvailable::describe() const
{
    const QString language = lang ? lang->lang_loc() : QString();
    if (!is_public())
        return translate_fmt(
            u"%s (%s) - %s"_s,
            {language, channel, QLocale().toString(timestamp.toLocalTime(), QLocale::ShortFormat)});
    return translate_fmt(source == txsrc_resource     ? u"%s,%s (internal) - %s - %.1f%%"_s
                         : source == txsrc_local_file ? u"%s,%s (local) - %s - %.1f%%"_s
                                                      : u"%s,%s (public) - %s - %.1f%%"_s,
                         {language, lang ? lang->country_loc() : QString(),
                          QLocale().toString(timestamp.toLocalTime().date(), QLocale::ShortFormat),
                          completion() * 100});
}

// The answer describes the other entry, so txc_newer means that `other` is the later one. A
// difference of one millisecond is still the same date: against 1000, 1001 is txc_same and 1002 is
// txc_newer. An entry without a valid date counts as 0, the start of 1970.
ETranslationComparisonResult TTranslationAvailable::compare(const TTranslationAvailable &other,
                                                            bool include_source) const
{
    if (other.lang != lang || (include_source && other.source != source))
        return txc_different;
    const auto milliseconds = [](const QDateTime &time) {
        return time.isValid() ? time.toMSecsSinceEpoch() : 0;
    };
    const qint64 later = milliseconds(other.timestamp) - milliseconds(timestamp);
    return later > 1 ? txc_newer : later < -1 ? txc_older : txc_same;
}

TranslationList::Entries TranslationList::of_source(ETranslationSource source) const
{
    Entries found = entries_;
    found.removeIf([&](const TTranslationAvailable &entry) { return entry.source != source; });
    return found;
}

bool TranslationList::merge_available(const Entries &listed)
{
    bool is_changed = false;
    for (const TTranslationAvailable &entry : listed) {
        // A listed entry is held back when a known one is at least as new and has the same key, or
        // is a local file in that language while the listed one is public. Sources are left out of
        // the comparison, or a local copy could never stand in for the online original.
        const auto is_as_new = [&](const TTranslationAvailable &known) {
            const auto standing = known.compare(entry, false);
            const bool is_copy = known.source == txsrc_local_file && entry.is_public();
            return (is_copy || known.key() == entry.key()) && (standing == txc_same || standing == txc_older);
        };
        if (std::ranges::any_of(entries_, is_as_new)) {
            is_changed |= take_counts(entry);
            continue;
        }
        store_available(entry);
        is_changed = true;
    }
    return is_changed;
}

// A translator adds texts to a file, whose date stays.
bool TranslationList::take_counts(const TTranslationAvailable &listed)
{
    const qsizetype index = index_of(listed.key());
    // An entry that was held back by a local copy may have no key of its own in the list, and an
    // older listing must not overwrite the counts of a later file.
    if (index < 0 || entries_[index].compare(listed, true) != txc_same)
        return false;
    TTranslationAvailable &known = entries_[index];
    const bool is_changed = known.tx_count != listed.tx_count || known.or_count != listed.or_count;
    known.tx_count = listed.tx_count;
    known.or_count = listed.or_count;
    return is_changed;
}

// The whole entry is replaced, its `loaded` flag included. That is why take_loaded calls
// mark_applied after storing and not before.
void TranslationList::store_available(const TTranslationAvailable &entry)
{
    if (const qsizetype index = index_of(entry.key()); index >= 0)
        entries_[index] = entry;
    else
        entries_ += entry;
}

// An empty key matches no entry that has a language, which is how unload() clears the flags.
void TranslationList::mark_applied(const QString &key)
{
    for (TTranslationAvailable &entry : entries_)
        entry.loaded = entry.key() == key;
}

// The loop doesn't stop at the first hit, because several entries can share a language and its
// flag. Each entry needs a language here.
bool TranslationList::update_lang_flag(const QString &flag_id, const QString &svg)
{
    bool is_found = false;
    for (TTranslationAvailable &entry : entries_)
        if (entry.lang->lang_flag_id() == flag_id) {
            entry.flag_svg = svg;
            is_found = true;
        }
    return is_found;
}

// The comparison starts at 0 and is strict, so an entry without translated texts is never chosen,
// and of equally complete ones the first stays.
TranslationList::Found TranslationList::best_available(const TLocaleItem *locale) const
{
    Found best;
    for (const TTranslationAvailable &entry : entries_)
        if (entry.lang == locale && entry.completion() > (best ? best->completion() : 0))
            best = entry;
    return best;
}

TranslationList::Found TranslationList::is_available(const TLocaleItem *locale) const
{
    return newest([&](const TTranslationAvailable &entry) { return entry.lang == locale; });
}

TranslationList::Found TranslationList::is_available(ETranslationSource source, const TLocaleItem *locale,
                                                     const QString &channel) const
{
    return newest([&](const TTranslationAvailable &entry) {
        return entry.source == source && entry.lang == locale &&
               (channel.isEmpty() || entry.channel == channel);
    });
}

// Tries the exact key first. A missing "fr-FR|public" is then answered by the local file for
// fr-FR, while other missing keys give nothing. A bare "fr-FR" goes on to the newest entry for
// that locale, and last to a public one of the same language, such as fr-CA.
TranslationList::Found TranslationList::is_available(const QString &lang_id) const
{
    if (const qsizetype index = index_of(lang_id); index >= 0)
        return entries_[index];
    const TLocaleItem *locale = get_international().find_lang(lang_id.section(u'|', 0, 0).trimmed());
    if (!locale)
        return {};
    if (lang_id.contains(u'|'))
        return lang_id.endsWith("|public"_L1) ? is_available(txsrc_local_file, locale, {}) : std::nullopt;
    if (const Found exact = is_available(locale))
        return exact;
    return newest([&](const TTranslationAvailable &entry) {
        return entry.is_public() && entry.lang->iso639_1_lang_code() == locale->iso639_1_lang_code();
    });
}

qsizetype TranslationList::index_of(const QString &key) const
{
    const auto found = std::ranges::find(entries_, key, &TTranslationAvailable::key);
    return found == entries_.end() ? -1 : found - entries_.begin();
}

// Of entries with equal dates the later one in the list wins, because of the >=.
TranslationList::Found
TranslationList::newest(const std::function<bool(const TTranslationAvailable &)> &fits) const
{
    Found found;
    for (const TTranslationAvailable &entry : entries_)
        if (fits(entry) && (!found || entry.timestamp >= found->timestamp))
            found = entry;
    return found;
}
