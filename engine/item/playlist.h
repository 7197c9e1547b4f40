#pragma once

#include "engine/item/list_reading.h"

// The titles of a playlist: downloads of their own, each with the entry that it was made of. A download that
// is no playlist has none.
class Playlist : public QObject {
    Q_OBJECT

public:
    using Titles = QList<Tvideo_downloader *>;

    Playlist(ItemContext &context, Tvideo_downloader &owner) : context_(context), owner_(owner) {}

    // Titles that are there already stay, and so do those that the user wanted and the page no longer names.
    void take(const QList<ItemRecordPtr> &records);
    void delete_titles(bool delete_workfiles, bool delete_final);

    // A channel lists playlists, and those may do the same. Their titles take the place of the list, as deep
    // as it goes. Does nothing where the user has stopped that.
    void look_for_lists();
    bool read_on(); // once the user goes on; false where none is left
    // False where there is nothing new in it.
    bool open_list(Tvideo_downloader &list, const Tydl_meta_information &page);
    qsizetype unread_lists() const;
    qsizetype new_titles() const; // none while the user looks at them
    void set_open(bool value);

    // What the list that the title stood in says of it now. Of a film that radar has found, which is no
    // title, the page that plays it tells that.
    void ask_list(const Tvideo_downloader &title, const ListReading::Take &take);

    // Takes a title out, and puts the other, if any, in its place. False where it is none of these.
    bool replace(Tvideo_downloader &title, Tvideo_downloader *other);
    void save_entries_soon();

    const Titles &titles() const { return titles_; }
    QSet<QString> ids() const;
    QList<Tydl_playlist_entry> entries() const;
    Titles wanted(bool is_wanted = true) const;
    Left left() const;       // of the chosen ones
    bool is_to_come() const; // some of them, or none is chosen yet
    qsizetype find_entry_index(const QString &url) const;
    void add_progress(TProgressBloc &progress) const; // counted in chosen titles

    void hand_on_choices(const TProgressBloc &before = {}); // those that have changed since
    void hand_on_working_folder();                          // to the titles that have no media in another
    // In its turn: a new address shall not wait behind hundreds of titles.
    void analyse(Tvideo_downloader &title);
    void start(bool tries_failed); // of the chosen titles
    void forget_waiting();         // no further title is started or analysed
    // False where nothing was at work.
    bool stop(std::chrono::milliseconds kill_timeout, const std::function<void(eydl_stop_result)> &done);

signals:
    void title_started();
    void settled(); // no chosen title is at work or waits for it
    void emptied(); // the last title was removed

private:
    using Waiting = QList<QPointer<Tvideo_downloader>>;

    Tvideo_downloader *make_title(const ItemRecordPtr &record);
    Tvideo_downloader *watch(Tvideo_downloader *title);
    QSet<QString> opened_lists() const; // whose titles have taken their place
    Waiting to_look_into() const;
    void learn(const Tvideo_downloader &title, EntryKind kind);
    void learn_from_end(const Tvideo_downloader &title); // of its analysis, if that has ended
    void forget(Tvideo_downloader *title);
    void start_titles();
    void start_title(Tvideo_downloader &title);
    void look_soon();
    void feed_analyses();
    void add_titles(Tvideo_downloader &list, const QList<ItemRecordPtr> &records);

    ItemContext &context_;
    Tvideo_downloader &owner_;
    Titles titles_;
    Waiting to_start_;
    Waiting to_analyse_;
    QSet<QString> read_lists_; // their addresses, so that no circle is followed
    std::map<QString, std::unique_ptr<ListReading>> readings_; // by the addresses of the lists
    bool is_open_ = false;                                     // on the screen
    bool looks_for_lists_ = false;
    bool is_look_due_ = false;
    bool are_entries_due_ = false;
    int handing_on_ = 0; // choices that are on their way to the titles
};
