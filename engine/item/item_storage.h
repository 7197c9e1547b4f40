#pragma once

#include "engine/item/download_plan.h"
#include "engine/model/download_state.h"

#include <QSet>

// All that a download knows and chose. The state and the titles are worked out anew when it is loaded.
struct ItemRecord {
    QString id = {}; // names its files; empty for an address that makes no sense
    eydl_state state = yst_ready;
    Tydl_meta_information information = {};
    TProgressBloc progress = {};
    QString playlist_id = {};                       // of the playlist that it is a title of
    std::optional<Tydl_playlist_entry> entry = {};  // what that playlist says of it
    QList<std::shared_ptr<ItemRecord>> titles = {}; // of a playlist; its entries have gone into them

    // Otherwise the information is at most what a playlist tells of its title.
    bool has_information() const { return !information.id.isEmpty() && information.creation_timestamp > 0; }
};

// Records are large and come by the thousand, so a worker makes them and the item takes them over.
using ItemRecordPtr = std::shared_ptr<ItemRecord>;

// What yt-dlp printed of a page.
struct PageDocument {
    Tydl_meta_information information = {};
    QList<ItemRecordPtr> titles = {};
};

// Until a title's own page is known, or if forced, it is what its entry says. False where it stays as it is.
bool preset_from_playlist_item(ItemRecord &title, const Tydl_playlist_entry &entry, bool force_update);
// What the user chooses for a playlist holds for each of its titles.
void hand_choices(const TProgressBloc &playlist, TProgressBloc &title);

// The working folder. "<id>.info" is what yt-dlp said of a page, without secrets; "<id>.progress" is what the
// user chose and how far the download is; the files of yt-dlp and ffmpeg begin with the id as well. Where the
// address itself holds a login, both are enciphered.
//
// Any thread may use it, and a copy of it. The files of an item are written for that item alone.
struct ItemStorage {
    QString working_folder = {};
    QString target_folder = {}; // for new downloads
    TextCipher encrypt = {};
    TextCipher decrypt = {};

    // Reading a download clears up as after a crash, so the files of one that is in use are left alone.
    using InUse = std::function<bool(const QString &id)>;

    // A new download, or what the folder has of one that was asked for in the same way.
    ItemRecordPtr open(const TFullRequest &request, const InUse &is_in_use = {}) const;
    // Null for a title of a playlist that is there, as it comes with that.
    ItemRecordPtr load(const QString &id) const;
    QStringList stored_ids() const;

    // Plans the download anew, and measures what is there of it.
    void prepare(ItemRecord &record, const QString &playlist_title) const;
    // Those that the page has in these languages. It may have to read the page's document.
    QList<TSubtitleFile> subtitles(const ItemRecord &record, const QString &languages) const;
    // Keeps in memory what is shown and the chosen subtitles, where the folder has the rest.
    void shorten(ItemRecord &record) const;

    // Reads and keeps what yt-dlp printed for a download. Null where a page has nothing to download.
    std::shared_ptr<PageDocument> take_document(const ItemRecord &record, const QByteArray &text,
                                                const QSet<QString> &titles_in_use = {}) const;
    // Takes only the captions out of it.
    std::optional<QList<Tydl_subtitle>> take_captions(const ItemRecord &record, const QByteArray &text) const;

    bool save_progress(const ItemRecord &record) const; // choices and progress
    // What is known of a page without having asked for it.
    bool save_document(const ItemRecord &record, QJsonObject document) const;
    // Of a playlist, after some were removed.
    bool save_metainfo_playlist(const ItemRecord &record, const QList<Tydl_playlist_entry> &entries) const;
    bool is_saved(const QString &id) const;

    QString info_path(const QString &id) const;
    QStringList rawlog_files(const QString &id) const;
    ItemPlace place(const ItemRecord &record, const QString &playlist_title) const;
    // For a changed id. False if there are files of that id already.
    bool rename_files(const QString &old_id, const QString &new_id) const;
};
