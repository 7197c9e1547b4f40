/*
 * Makes the records of a playlist's titles from the entries of its page, and keeps their ids the
 * same when the list is read again. make_titles() first drops duplicates, then lets keep_ids()
 * write known ids into the entries, and only then builds the records, because title_id() computes
 * an id just where none is written. The other functions name a title, fill it from its entry and
 * pass on the playlist's choices.
 */
#include "engine/item/title_records.h"

#include "core/crypto/sha1.h"
#include "core/log/log.h"
#include "core/types/plain_json.h"
#include "engine/item/item_names.h"
#include "engine/sameness/listed_title.h"
#include "engine/sameness/medium.h"

#include <QHash>

using namespace Qt::StringLiterals;

namespace {

// An entry is either the address of a page or a medium on the playlist's own page.
bool is_address(const Tydl_playlist_entry &entry)
{
    // Holds for "url" and "url_transparent" alike.
    return entry._type.startsWith("url"_L1);
}

// Not made of its number, which is another title's after the playlist has changed.
QString title_id(const Tydl_playlist_entry &entry, const ItemRecord &playlist, const QSet<QString> &taken)
{
    if (!entry.download_id.isEmpty())
        return entry.download_id;
    // The playlist's id is part of the hash, so the same film in two lists gets two ids. If the id
    // is taken, the address is hashed instead; an entry without an address keeps the taken id, and
    // make_titles() then leaves it out.
    const QString id = sha1_text_hex(playlist.id + (entry.id.isEmpty() ? entry.url : entry.id));
    return taken.contains(id) && !entry.url.isEmpty() ? sha1_text_hex(playlist.id + entry.url) : id;
}

ItemRecordPtr make_title(const QString &id, const Tydl_playlist_entry &entry, const ItemRecord &playlist,
                         const Tydl_meta_information &page, QHash<QString, int> &names)
{
    const auto record =
        std::make_shared<ItemRecord>(ItemRecord{.id = id, .playlist_id = playlist.id, .entry = entry});
    ItemRecord &title = *record;
    title.entry->download_id = id;
    TProgressBloc &progress = title.progress;
    // The request is copied whole and then stripped, so whatever is not reset below holds for the
    // title as well.
    progress.request = playlist.progress.request;
    progress.request.credential = {}; // it takes that of the playlist when it needs one
    progress.request.login_url.clear();
    progress.request.is_anonymous = false;
    progress.tried.asks_for_basic = playlist.progress.tried.asks_for_basic;
    hand_choices(playlist.progress, progress);
    if (is_address(entry)) {
        progress.request.move_to(entry.url);
        preset_from_playlist_item(title, entry, true);
    } else {
        if (!entry.listed_at.isEmpty())
            progress.request.move_to(entry.listed_at);
        // Where the document names no number, the place is used, counted from 1: index 0 gives 1.
        progress.request.playlist_index = entry.document["playlist_index"_L1].toInt(entry.index + 1);
        title.information.json_read(entry.document);
        title.information.creation_timestamp = page.creation_timestamp;
        if (entry._type.isEmpty())
            title.information._type = u"playlist_item"_s;
    }
    // As a feed names its episodes. Any other page tells its own name once it is read.
    const bool is_named_by_list = entry.has_own_title && entry._type == "url_transparent"_L1;
    if (is_named_by_list || !is_address(entry)) {
        progress.final_name = title_name(title);
        // The first "Intro" keeps its name, the second becomes "Intro (2)". `names` counts within
        // one reading of the list.
        if (const int count = ++names[progress.final_name]; count > 1)
            progress.final_name += u" (%1)"_s.arg(count);
    }
    return record;
}

// Of a list that was read again: what is a title already keeps its id, wherever it stands now.
void keep_ids(const ItemRecord &playlist, const QList<Tydl_playlist_entry> &titles,
              QList<Tydl_playlist_entry> &present)
{
    // Also guards first() below, which needs an entry.
    if (titles.isEmpty() || present.isEmpty())
        return;
    QSet<QString> taken;
    QList<Tydl_playlist_entry> of_list;
    for (const Tydl_playlist_entry &title : titles) {
        if (is_address(title) && !title.id.isEmpty()) // which the site goes on to name
            continue;
        // Ids from other pages count as taken too, though only titles of the same page are
        // compared with the new entries.
        taken += title.download_id;
        if (title.listed_at == present.first().listed_at)
            of_list += title;
    }
    // Gives for each title its place in `present`, or a negative number where it is not found
    // again.
    const QList<qsizetype> places = find_titles(of_list, present);
    for (qsizetype title = 0; title < of_list.size(); ++title)
        if (places[title] >= 0)
            present[places[title]].download_id = of_list[title].download_id;
    for (Tydl_playlist_entry &entry : present) {
        if (is_address(entry) || !entry.download_id.isEmpty())
            continue;
        // Some pages have numbers for ids, or one for all.
        QString id = title_id(entry, playlist, {});
        // An id that is in use but was not matched above belongs to another film, so the hash is
        // hashed again until it is free. With {} title_id() does not turn to the address by
        // itself.
        while (taken.contains(id))
            id = sha1_text_hex(id);
        taken += entry.download_id = id;
    }
}

} // namespace

QList<ItemRecordPtr> make_titles(const ItemRecord &playlist, Tydl_meta_information &page,
                                 const QList<Tydl_playlist_entry> &titles_in_use)
{
    // Before keep_ids(), so that no id is written into an entry that is dropped afterwards.
    page.delete_playlist_duplicates();
    keep_ids(playlist, titles_in_use, page.entries);
    QSet<QString> ids;
    QHash<QString, int> names;
    QList<ItemRecordPtr> titles;
    // Leaves the page without entries; from here on the records hold them.
    for (const Tydl_playlist_entry &entry : std::exchange(page.entries, {})) {
        if (entry.url.isEmpty() && !entry.document.contains("formats"_L1)) { // neither a page nor a film
            log_event(LK_WARNING, u"Unsupported playlist entry of type \"%s\""_s, entry._type.left(100));
            continue;
        }
        const QString id = title_id(entry, playlist, ids);
        // Of two entries with one id the first becomes a title, and the second is left out without
        // a message.
        if (!ids.contains(id))
            titles += make_title(id, entry, playlist, page, names);
        ids.insert(id);
    }
    return titles;
}

QString title_name(const ItemRecord &title)
{
    constexpr qsizetype longest_prefix = 100;
    const QString name = name_from_page(title.information);
    const QString prefix =
        title.entry ? suggest_reasonable_name(title.entry->title_prefix, longest_prefix) : QString();
    // With the prefix "Season 1", "Intro" becomes "Season 1 Intro", while "Season 1 Finale" stays
    // as it is.
    return prefix.isEmpty() || name.startsWith(prefix) ? name : prefix + u' ' + name;
}

bool has_address_of_list(const ItemRecord &title)
{
    return title.entry && !title.playlist_id.isEmpty() && is_address(*title.entry) &&
           !is_known_site(title.entry->ie_key);
}

bool preset_from_playlist_item(ItemRecord &title, const Tydl_playlist_entry &entry, bool force_update)
{
    if (!title.information.id.isEmpty() && !force_update)
        return false;
    // Read first, so that the entry's address replaces any that the document has put into
    // webpage_url.
    read_fields(entry.document, title.information);
    title.progress.request.url = title.information.webpage_url = entry.url;
    return true;
}

void hand_choices(const TProgressBloc &playlist, TProgressBloc &title, const TProgressBloc &before)
{
    const auto hand = [&](auto TProgressBloc::*choice) {
        // Only what differs from `before` is copied. If just the conversion has changed, a title
        // keeps the format that was chosen for it alone.
        if (!(playlist.*choice == before.*choice))
            title.*choice = playlist.*choice;
    };
    hand(&TProgressBloc::final_folder);
    hand(&TProgressBloc::user_format);
    hand(&TProgressBloc::subtitles_wanted);
    hand(&TProgressBloc::conversion);
}
