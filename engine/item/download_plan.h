#pragma once

#include "engine/model/media_information.h"
#include "engine/model/progress_bloc.h"

// Where a download lives.
struct ItemPlace {
    QString working_folder = {};
    QString item_id = {}; // begins the names of all files in the working folder
    QString target_folder = {};
    QString playlist_title = {}; // of the playlist that it is a title of
};

// What a download will fetch, and the names of its files: streams with their codecs, the working file, the
// final path. All of that follows from what the page offers, what the user chose, which files there are, and
// the place, so it is worked out anew after a change of any of these. The rest of the record stays as it is.
TProgressBloc plan(const Tydl_meta_information &page, TProgressBloc progress, const ItemPlace &place);
// Works out the final path alone, unless the file is there already.
void plan_final_path(TProgressBloc &progress, const ItemPlace &place);
