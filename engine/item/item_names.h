#pragma once

#include "engine/model/media_information.h"
#include "engine/model/progress_bloc.h"

// What a download will be called, and where its files go, worked out of what its page says.

// Where a download lives.
struct ItemPlace {
    QString working_folder = {};
    QString item_id = {}; // begins the names of all files in the working folder
    QString target_folder = {};
    QString playlist_title = {}; // of the playlist that it is a title of
};

// A title without the parts that don't belong in a file name; the first word stays whole. Empty for a title
// without words.
QString suggest_reasonable_name(const QString &full_name, qsizetype max_length, bool is_playlist);
// The first text of a page that gives such a name.
QString name_from_page(const Tydl_meta_information &information);

// Only these end the name of a file; what else a page says becomes "unknown_video", as yt-dlp has it.
QString media_extension(const QString &from_page);

// Directly in the target folder, or in a folder of the playlist there.
QString compute_final_path(const TProgressBloc &progress, const ItemPlace &place);

// Prepares a run: streams, working file and final path follow from the chosen format. A name that is there
// stays. False for a page without anything to download.
bool preset_format(TProgressBloc &progress, const Tydl_meta_information &information, const ItemPlace &place,
                   const QDateTime &now);
