#pragma once

#include "engine/model/download_state.h"
#include "engine/model/media_information.h"
#include "engine/model/progress_bloc.h"

#include <QDateTime>

// All that a download knows and chose. The state and the titles are worked out anew when it is loaded.
struct ItemRecord {
    QString id = {};             // names its files; empty for an address that makes no sense
    QString working_folder = {}; // where they are, if it was stored
    eydl_state state = yst_ready;
    Tydl_meta_information information = {};
    TProgressBloc progress = {};
    QString playlist_id = {};                       // of the playlist that it is a title of
    std::optional<Tydl_playlist_entry> entry = {};  // what that playlist says of it
    QList<std::shared_ptr<ItemRecord>> titles = {}; // of a playlist; its entries have gone into them

    // Whether its page was read. If not, the information is at most what a playlist tells of its title.
    bool has_information() const { return !information.id.isEmpty() && information.creation_timestamp > 0; }
    // Whose addresses may have run out. One that was read a moment ago has no newer ones.
    bool has_old_page() const
    {
        const qint64 now = QDateTime::currentSecsSinceEpoch();
        return information.maybe_obsolete(now) &&
               std::chrono::seconds(now - information.creation_timestamp) > list_is_new;
    }
    // A title without a page of its own: all that can be known of it is what its list says.
    bool is_on_page_of_list() const { return entry && progress.request.playlist_index > 0; }
    QString title() const // as the user sees it
    {
        if (!progress.final_name.isEmpty())
            return progress.final_name;
        if (entry)
            return entry->has_own_title ? entry->title : progress.request.url;
        return information.title;
    }
};

// Records are large and come by the thousand, so a worker makes them and the item takes them over.
using ItemRecordPtr = std::shared_ptr<ItemRecord>;

// What yt-dlp printed of a page.
struct PageDocument {
    Tydl_meta_information information = {};
    QList<ItemRecordPtr> titles = {};
    bool is_of_other_film = false; // while that of the row has come
};
