/*
 * Joins a program's originals with the translations loaded for them, and looks up what to show for
 * a text. set_item keeps three tables in step: items and their states by the original's id, and
 * the shown texts by the original's wording. load_items and UpdateFromDB both end there, and the
 * item is judged before its text is let in. The build methods write the JSON keys that the loading
 * methods read, so a renamed key has to change on both sides.
 */
#include "core/localisation/catalogue.h"

#include "core/locale/international.h"
#include "core/log/log.h"
#include "core/time/day_number.h"

#include <QJsonArray>

using namespace Qt::StringLiterals;
using enum ETranslationAvailability;

const ObjectLog &translation_log()
{
    static const ObjectLog log(u"translations"_s, u"Translations"_s);
    return log;
}

const TLocaleItem *find_translation_locale(const QString &code)
{
    return get_international().find_lang(code, false);
}

TranslationMeta TranslationMeta::load_json(const QJsonObject &json)
{
    TranslationMeta meta{.locale = find_translation_locale(json[u"locale"].toString()),
                         .date = from_day_number(json[u"date"].toDouble()),
                         .revision = json[u"revn"].toInteger(),
                         .channel = json[u"chan"].toString(),
                         .line_break = json[u"lb"].toString(),
                         .flag_svg = json[u"flag_svg"].toString()};
    // Names and values alternate in one flat list, so five texts give two pairs and the fifth is
    // dropped. A pair with an empty half is skipped.
    const QStringList infos = json_texts(json[u"infos"]);
    for (qsizetype at = 0; at + 1 < infos.size(); at += 2)
        if (!infos[at].isEmpty() && !infos[at + 1].isEmpty())
            meta.informations.insert(infos[at], infos[at + 1]);
    return meta;
}

TTranslation::TTranslation(TranslatedSoftware software, TranslationMeta meta_data)
    : meta(std::move(meta_data)), software_(std::move(software))
{
    // Every original starts out as its own translation. Lookups therefore succeed before any item
    // is loaded, and the last line of have_translation can count on an entry.
    texts_.reserve(software_.originals->original_items().size());
    for (const TOriginalItem &original : software_.originals->original_items()) {
        const QString text = original.as_string();
        texts_.insert(text, text);
    }
}

ETranslationAvailability TTranslation::avail(const TOriginalItem &original) const
{
    return states_.value(original.id, translation_unavailable);
}

TTranslationStats TTranslation::stats() const
{
    TTranslationStats stats{.original_count = software_.originals->original_count(),
                            .orphan_translation = orphans_};
    // An incomplete translation counts as unavailable here, because has_translation accepts only
    // current and outdated ones.
    for (const TOriginalItem &original : software_.originals->original_items()) {
        if (avail(original) == translation_need_signature)
            ++stats.need_signature_count;
        else if (has_translation(avail(original)))
            stats.available_count += original.string_count();
        else
            stats.unavailable_count += original.string_count();
    }
    return stats;
}

bool TTranslation::load_items(const QJsonObject &json)
{
    // "tx" comes second, so where both lists hold an item for the same original, the one from "tx"
    // replaces the public one.
    for (const QString &list : {u"public_tx"_s, u"tx"_s})
        for (const QJsonValue element : json[list].toArray()) {
            // Of an original that comes along only the id counts: ours says whether it needs a signature.
            const QString id = element[u"orig"][u"id"].toString(element[u"otid"].toString());
            const TOriginalItem *original = software_.originals->ByID(id);
            const TlocalisedItem item = TlocalisedItem::load_json(element.toObject());
            if (original && !item.lines.isEmpty())
                set_item(*original, item);
            else
                ++orphans_;
        }
    // Items that were stored but can't be shown count too, and so do those of earlier calls.
    return !items_.isEmpty();
}

void TTranslation::set_item(const TOriginalItem &original, const TlocalisedItem &item)
{
    // The state is worked out once, here, and avail() only looks it up. A later change to the item
    // needs another set_item to be judged again.
    const ETranslationAvailability state = item.avail(original, software_.sensitive_key);
    items_.insert(original.id, item);
    states_.insert(original.id, state);
    const QString text = original.as_string();
    // An unusable item puts the original back, so that no text of an earlier item stays on show
    // beside the new state.
    texts_.insert(text, has_translation(state) ? item.as_string(original) : text);

    if (state == translation_need_signature)
        translation_log().AddLog(LK_WARNING, u"Left in English, a link needs a valid signature: %s"_s, text);
    if (state == translation_incomplete)
        translation_log().AddLog(LK_WARNING, u"Left in English, the placeholders don't fit: %s"_s, text);
}

int TTranslation::UpdateFromDB(const Database &database)
{
    int count = 0;
    for (const TOriginalItem &original : software_.originals->original_items()) {
        // Outdated translations are asked for as well, not just missing or unusable ones.
        if (avail(original) == translation_available)
            continue;
        if (const std::optional<QString> text = database(original, meta.locale)) {
            // The answer gets the original's own revision, so it isn't taken for outdated. It
            // carries no signature, so one that brings links ends as translation_need_signature,
            // yet it is still counted.
            set_item(original, {original.revision, original.is_array() ? split_lines(*text) : QList{*text}});
            ++count;
        }
    }
    return count;
}

QJsonObject TTranslation::build_meta() const
{
    const TTranslationStats counts = stats();
    QJsonObject json{{u"zem_type"_s, u"translation_meta"_s},
                     {u"sname"_s, software_.soft_name},
                     {u"or_count"_s, counts.original_count}};
    if (meta.date.isValid())
        json[u"date"] = to_day_number(meta.date);
    if (meta.revision != 0)
        json[u"revn"] = meta.revision;
    if (meta.locale)
        json[u"locale"] = meta.locale->language_code();
    if (!meta.line_break.isEmpty())
        json[u"lb"] = meta.line_break;
    if (!meta.flag_svg.isEmpty())
        json[u"flag_svg"] = meta.flag_svg;
    if (counts.available_count != 0)
        json[u"tx_count"] = counts.available_count;

    // The flat form that load_json takes apart again. The map is sorted by name, so equal data
    // gives equal output.
    QJsonArray infos;
    for (const auto &[name, value] : meta.informations.asKeyValueRange())
        infos << name << value;
    if (!infos.isEmpty())
        json[u"infos"] = infos;
    return json;
}

QJsonObject TTranslation::build_data(bool embed_meta, bool embed_originals) const
{
    QJsonArray items;
    // Going through the originals rather than the hash of items keeps the output in a stable
    // order.
    for (const TOriginalItem &original : software_.originals->original_items())
        if (has_translation(avail(original)))
            items += item(original).build_json(original, embed_originals);

    QJsonObject json = embed_meta ? build_meta() : QJsonObject();
    // Has to follow build_meta, whose "translation_meta" it replaces.
    json[u"zem_type"] = u"translation_data"_s;
    json[u"tx"] = items;
    json[u"chan"] = meta.channel;
    return json;
}

std::optional<QString> TTranslation::have_translation(const QString &text) const
{
    // Tries the text as it is, then with Windows line ends turned into plain ones, and at last as
    // an original's id. The copy with replaced line ends is made only after a miss on a text that
    // has a carriage return.
    auto found = texts_.constFind(text);
    if (found == texts_.cend() && text.contains(u'\r'))
        found = texts_.constFind(QString(text).replace("\r\n"_L1, "\n"_L1));
    if (found != texts_.cend())
        return *found;
    const TOriginalItem *original = software_.originals->ByID(text);
    return original ? std::optional(texts_.value(original->as_string())) : std::nullopt;
}
