#pragma once

#include "engine/item/item_record.h"

// How a playlist becomes downloads: each of its entries gives the record of a title.

// Takes the entries out of the page, and leaves out those that can't be downloaded.
QList<ItemRecordPtr> make_titles(const ItemRecord &playlist, Tydl_meta_information &page,
                                 const QList<Tydl_playlist_entry> &titles_in_use);
// With the names of the nested playlists around it.
QString title_name(const ItemRecord &title);

// The address of its medium stands in the list, and may be good for some hours only.
bool has_address_of_list(const ItemRecord &title);

// Until a title's own page is known, or if forced, it is what its entry says. False where it stays as it is.
bool preset_from_playlist_item(ItemRecord &title, const Tydl_playlist_entry &entry, bool force_update);
// What the user has chosen for a playlist since `before` holds for its title, too.
void hand_choices(const TProgressBloc &playlist, TProgressBloc &title, const TProgressBloc &before = {});
