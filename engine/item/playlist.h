#pragma once

#include "engine/item/item_context.h"
#include "engine/item/playlist_title.h"

// The titles of a playlist: downloads of their own, each with the entry that it was made of. A download that
// is no playlist has none.
class Playlist : public QObject {
    Q_OBJECT

public:
    using Titles = QList<PlaylistTitle *>;
    using MakeTitle = std::function<PlaylistTitle *(const ItemRecordPtr &record)>;

    Playlist(ItemContext &context, const MakeTitle &make_title) : context_(context), make_title_(make_title)
    {
    }

    // Titles that are there already stay, and so do those that the user wanted and the page no longer names.
    void take(const QList<ItemRecordPtr> &records);
    void delete_titles(bool delete_workfiles, bool delete_final);
    // Takes a title out, and puts the other, if any, in its place. False where it is none of these.
    bool replace(PlaylistTitle &title, PlaylistTitle *other);
    void save_entries_soon();

    const Titles &titles() const { return titles_; }
    QSet<QString> ids() const;
    QList<Tydl_playlist_entry> entries() const;
    Titles wanted(bool is_wanted = true) const;
    bool is_done() const; // there are chosen titles, and all have their file
    qsizetype find_entry_index(const QString &url) const;
    void add_progress(TProgressBloc &progress) const; // counted in chosen titles

    void hand_on_choices();
    void hand_on_working_folder(); // to the titles that have no media in another
    // In its turn: a new address shall not wait behind hundreds of titles.
    void analyse(PlaylistTitle &title);
    void start();
    void forget_waiting(); // no further title is started or analysed
    // False where nothing was at work.
    bool stop(std::chrono::milliseconds kill_timeout, const PlaylistTitle::Stopped &done);

signals:
    void title_started();
    void settled(); // no chosen title is at work or waits for it
    void emptied(); // the last title was removed

private:
    PlaylistTitle *watch(PlaylistTitle *title);
    void forget(PlaylistTitle *title);
    void start_title(PlaylistTitle &title);
    void look_soon();
    void feed_analyses();

    ItemContext &context_;
    const MakeTitle make_title_;
    Titles titles_;
    QList<QPointer<PlaylistTitle>> to_start_;
    QList<QPointer<PlaylistTitle>> to_analyse_;
    bool is_look_due_ = false;
    bool are_entries_due_ = false;
};
