#pragma once

#include "engine/item/download_plan.h"
#include "engine/item/item_record.h"

// The working folder. "<id>.info" is what yt-dlp said of a page, without secrets; "<id>.progress" is what the
// user chose and how far the download is; the files of yt-dlp and ffmpeg begin with the id as well. Where the
// address itself holds a login, both are enciphered.
//
// Any thread may use it, and a copy of it. The files of an item are written for that item alone.
struct ItemStorage {
    QString working_folder = {};
    QString target_folder = {}; // for downloads without one of their own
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

    // Reads and keeps what yt-dlp printed for a download. Null where a page has nothing to download. A title
    // that is a playlist itself gives its entries, which nested_titles() takes.
    std::shared_ptr<PageDocument> take_document(const ItemRecord &record, const QByteArray &text,
                                                const QList<Tydl_playlist_entry> &titles_in_use = {},
                                                bool is_incomplete = false) const;
    QList<ItemRecordPtr> nested_titles(const ItemRecord &playlist, const Tydl_playlist_entry &list,
                                       Tydl_meta_information page,
                                       const QList<Tydl_playlist_entry> &in_use) const;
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
