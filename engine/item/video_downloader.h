#pragma once

#include "core/types/instance_storage.h"
#include "engine/item/delivery.h"
#include "engine/item/media_conversion.h"
#include "engine/item/media_work.h"
#include "engine/item/playlist.h"
#include "engine/item/side_files.h"
#include "engine/item/stored_item.h"

// One download, from its address to the finished file. A playlist is one too, and its titles are downloads
// that belong to it. This is the user's choices and the steps, upon its record (StoredItem); its parts do the
// work.
//
// It lives on the main thread and never waits. Signals tell what has happened, and the functions already
// answer accordingly.
class Tvideo_downloader final : public StoredItem {
    Q_OBJECT

public:
    using Stopped = std::function<void(eydl_stop_result)>;

    Tvideo_downloader(ItemSurroundings &surroundings, const ItemRecordPtr &record, QObject *parent);

    // Where it stands.
    TProgressBloc progress() const; // that of a playlist counts its chosen titles
    bool busy() const;
    // How much of the finished file has come to another disk, while it is copied there.
    std::optional<int> copied_percent() const { return delivery_.copied_percent(); }
    Awaited awaited() const { return runner_.awaited(); } // what it can't go on without
    // Whether it was asked to stop, and its program still has something to finish.
    bool is_stopping() const { return runner_.is_stopping(); }
    Left left() const; // to be done; of a playlist, for its chosen titles
    // As it is chosen now, wherever its file is; of a playlist, all chosen titles.
    bool has_arrived() const { return state() == yst_done; }
    bool is_to_come() const;      // its film never has, or is wanted once more
    bool is_over() const;         // it has arrived, and nothing new has come: its row may go
    bool keeps_recording() const; // itself or in a title, so that removing it would lose one
    eydl_download_stop_reason download_stop_reason() const { return stop_reason_; }
    bool lacks_login() const;            // the site has refused it, perhaps for want of one
    bool wants_login() const;            // surely
    QString login_page() const override; // of a playlist, that of the first title that was refused
    QString error() const { return error_.translated(); }
    // What yt-dlp or ffmpeg said in the present run, or in the last one.
    const QList<TrawLogEntry> &raw_log() const { return runner_.raw_log(); }
    QList<TrawLogEntry> raw_log(EnumSet<elog_level> levels, EnumSet<elog_source> sources) const;
    std::optional<TrawLogEntry> raw_log_entry(qsizetype index) const;

    // Its work. The answer is whether it goes on now, or has no need to.
    bool start_get_infos(bool forced = false);
    bool start_download();
    bool start_postprocess();
    bool start_finish(const std::optional<StandingFile> &overwrite_existing = {});
    // Asks the programs to end, and kills what doesn't in time. `done` is called once, perhaps at once.
    bool stop_async(std::chrono::milliseconds kill_timeout = std::chrono::seconds(30),
                    const Stopped &done = {});
    // `remove_subs` gives up the subtitles that could not be fetched.
    bool reset_error_state(bool restart, bool remove_subs = false);
    bool try_again(); // at once, and goes on as before; of a playlist the titles that were refused
    // Itself or titles, if that waited for the network, or the user has stopped it before all was read.
    bool go_on_now();
    // At the end of the program: a recording is ended and delivered, all else is cut off.
    void close();
    // At its start: an analysis that was cut off begins again, and a recording is delivered.
    void resume();
    // Whether what has arrived is still there, or again: disks come and go.
    void look_for_file(const std::function<void()> &done = [] {});

    // What the user chooses. It is stored at once.
    bool autostart() const { return wish() == Wish::file; } // goes on by itself, up to the final file
    Wish wish() const { return record_.progress.wish; }
    void set_autostart(bool value);
    void set_user_wanted(bool value);
    // Formats by id or by resolution. False where that changes nothing.
    bool select_download_ids(const QString &format_text, bool auto_start_download);
    void set_target_container(etarget_container value);
    void set_audio_normalize(bool value);
    void set_conversion(TConvertBloc value); // all but its container
    template <class Value>
    void set_conversion(Value TConvertBloc::*member, const std::type_identity_t<Value> &value)
    {
        TConvertBloc changed = conversion();
        changed.*member = value;
        set_conversion(changed);
    }
    void set_subtitle_languages(const QString &value);
    // Takes a name that no file in the target folder has, nor another download.
    void suggest_new_name(const std::function<void()> &done = [] {});
    // A file that has arrived is renamed first, for which its disk may take a while. `done` gets 0, or the
    // system's error: then both keep their name.
    void set_final_name(const QString &typed, const std::function<void(int error)> &done = {});
    // What its page is called, once that is known, perhaps in place of what it was taken for. A name that was
    // typed stays, and so does that of a file, but for one that has taken the name of another film.
    void take_title(const QString &title, const QString &former = {}, bool renames_file = false);
    void set_target_folder(const QString &value);
    // False while a program runs for it, or while it has media in the present one. A playlist takes its
    // titles along.
    bool set_working_folder(const QString &value);
    // These ask for the page in another way. False where the present state doesn't allow it.
    bool update_url(const QString &value);
    bool update_headers(const QString &value);

    // The answers to ItemSurroundings::ask_target.
    // Only the file that the question was about is replaced. delivery_ended follows.
    bool deliver_to(const QString &path, const std::optional<StandingFile> &replaced = {});
    void cancel_delivery() { delivery_.cancel(); }
    bool write_final_path(const QString &path); // this file is the download
    void give_up_target();

    // Side files.
    QString thumbnail_path() const { return side_files_.picture_path(); } // empty where there is none
    // Below 0 is the last, mostly the best.
    bool start_get_thumbnail(int index) { return side_files_.fetch_picture(index); }
    int start_download_subs(const QString &languages);

    // Playlists.
    Tvideo_downloader *owner() const { return qobject_cast<Tvideo_downloader *>(parent()); }
    bool is_owned() const { return owner(); }
    QList<Tvideo_downloader *> list_states(eydl_states states) const;
    QList<Tvideo_downloader *> list_children(bool with_metainfo = false) const;
    QList<Tvideo_downloader *> list_wanted(bool wanted) const { return playlist_.wanted(wanted); }
    qsizetype entry_count() const { return playlist_.titles().size(); }
    qsizetype wanted_count() const { return list_wanted(true).size(); }
    // Playlists in it, whose titles are still to come.
    qsizetype unread_lists() const { return playlist_.unread_lists(); }
    // A title that a later reading has brought, and that the user has neither seen nor chosen.
    bool is_new() const;
    qsizetype new_titles() const { return playlist_.new_titles(); }
    // On the screen. Its titles are marked as new until it is closed.
    void set_open(bool value) { playlist_.set_open(value); }
    qsizetype finished_count() const;
    qsizetype failed_count() const;                       // of the chosen titles
    qsizetype find_entry_index(const QString &url) const; // of the title that an address names, or -1
    // The title that is taken out is the caller's. Null where it is none of this playlist.
    std::unique_ptr<Tvideo_downloader> replace_playlist_entry(Tvideo_downloader &title,
                                                              std::unique_ptr<Tvideo_downloader> other = {});
    bool delete_children(Tvideo_downloader &title, bool permanent); // else the next start brings it back
    // Takes this title out of its playlist, where `other` gets its place.
    std::unique_ptr<Tvideo_downloader> pull_me_from_owner(std::unique_ptr<Tvideo_downloader> other = {});
    void take_choices(const TProgressBloc &playlist, const TProgressBloc &before); // what has changed since
    void stay_as_it_is(); // whatever was chosen since it has arrived

    // Ends the item; it is gone when control returns to the event loop.
    void delete_item(bool delete_workfiles, bool delete_final);

    // Draws attention to its row, and to that of its playlist.
    void glow(quint32 argb);
    TGPStorage &instances() { return instances_; } // what others hang on it

signals:
    void OnYdlOperation(eydl_state state);
    void OnYdlUserWantedChange(bool value);
    void identified(); // its page has told for the first time what the medium is; it may be removed now
    void removed();    // forget the item now
    void OnYdlProgress();
    void OnYdlThumbnailReceived(const QString &path); // empty if there is none
    void OnYdlSubtitleReceived(const TSubtitleFile &subtitle);
    void OnYdlSubtitlesStart(int count);
    void OnYdlSubtitlesDone(int count);
    void OnYdlAutostartChange(bool value);
    void Glow(quint32 argb);
    void delivery_progressed(int percent);
    void delivery_ended(int error); // of the system, or 0
    void id_changed(const QString &old_id);

private:
    void connect_parts();
    bool cut_off(std::chrono::milliseconds kill_timeout, const Stopped &done = {});
    bool read_on(); // what the user has stopped

    // Steps.
    ItemFacts facts(bool forced = false) const;
    bool happen(ItemEvent event, ItemFacts facts);
    bool happen(ItemEvent event) { return happen(event, facts()); }
    void take_wish(Wish wish);
    void enter(eydl_state state);
    void carry_out(ItemAction action);
    void take_result(const StepResult &result);
    void take_page(const PageDocument &page);
    void convert();
    QString untaken(const QString &path) const; // that, or with a number, so that no other download has it
    void avoid_taken_path(); // another page may have the same title, and its file is not ours
    void download_again();
    void want_again();
    void join_playlist();
    void ask_redownload();
    void ask_target();

    // Choices.
    void take_name(const QString &value);
    // The one way in which they change; `edit` tells whether it changes any.
    bool choose(const std::function<bool(TProgressBloc &choices)> &edit, bool is_stored = true);
    void take_present_folders();

    ItemRunner runner_{context_};
    PageFetch page_{context_, runner_, [this] { return playlist_.entries(); }};
    MediaWork media_{context_, runner_};
    MediaConversion conversion_{context_, runner_};
    SideFiles side_files_{context_};
    Delivery delivery_{context_};
    Playlist playlist_{context_, *this};

    eydl_download_stop_reason stop_reason_ = ydsr_not_started;
    ItemError error_;
    bool is_looking_ = false; // for the file of the last download, before the next

    TGPStorage instances_; // last, so that its events still find the item whole
};
