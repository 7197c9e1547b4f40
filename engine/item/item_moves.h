#pragma once

#include "engine/item/item_context.h"

// A download's files are named by its id, which is made of its request, and lie in its working folder. These
// change the one or the other for a download that is at rest, and see to the files. They refuse while the
// files of a removed download, or of an earlier folder, are still being deleted under that id.

// False while it has media in the present one, or where the other can't be made. `entries` are those of a
// playlist.
bool change_working_folder(ItemContext &context, const QString &folder,
                           const QList<Tydl_playlist_entry> &entries);
// False where another download has the id that these would give it.
bool change_headers(ItemContext &context, const QString &headers);
// What is stored of another address, or else a new record with the same choices.
ItemRecord record_of_address(const ItemContext &context, const QString &url);
