#pragma once

#include "engine/model/media_information.h"

// Where the titles of a list are now that it was read again: for each its place among the present entries, or
// -1 where none is surely the same. Its old place tells nothing, nor do numbers, hosts and signatures.
QList<qsizetype> find_titles(const QList<Tydl_playlist_entry> &titles,
                             const QList<Tydl_playlist_entry> &present);
