#pragma once

#include "core/log/log.h"
#include "engine/item/engine_run.h"
#include "engine/item/item_surroundings.h"
#include "engine/item/next_step.h"

#include <QPointer>

#include <atomic>

// One download, from its address to the finished file. A playlist is one too, and its titles are downloads
// that belong to it.
//
// It lives on the main thread and never waits. Signals tell what has happened, and the functions already
// answer accordingly.
class Tvideo_downloader : public QObject {
    Q_OBJECT

public:
    Tvideo_downloader(ItemSurroundings &surroundings, const ItemRecordPtr &record, QObject *parent);
    ~Tvideo_downloader() override;

    // What it is.
    const QString &download_id() const { return record_.id; }
    eydl_state state() const { return record_.state; }
    const TFullRequest &request() const { return record_.progress.request; }
    const QString &url() const { return request().url; }
    const Tydl_meta_information &metainfo() const { return record_.information; }
    TProgressBloc progress() const; // that of a playlist counts its chosen titles
    QString title() const;
    QString format() const; // a format text
    QString final_path() const;
    QString target_folder() const;
    bool is_playlist() const { return record_.information.is_playlist() && record_.has_information(); }
    bool is_live() const { return record_.information.is_live; }
    bool is_mp3() const { return target_container() == tgc_mp3; }
    std::optional<Tydl_stream_spec> selected_video_stream() const
    {
        return selected_stream(&TStreamState::have_video);
    }
    std::optional<Tydl_stream_spec> selected_audio_stream() const
    {
        return selected_stream(&TStreamState::have_audio);
    }
    QString thumbnail_path() const; // empty where there is none

    // Where it stands.
    bool busy() const;
    bool finished() const; // the final file is there; of a playlist, those of all titles
    bool queued() const { return in_queue_state(state()); }
    bool in_info_queue() const { return state() == yst_info_queue || state() == yst_info_fetching; }
    bool in_download_queue() const { return state() == yst_download_queue || state() == yst_downloading; }
    bool in_postprocess_queue() const
    {
        return state() == yst_postprocess_queue || state() == yst_postprocessing;
    }
    bool needs_postprocess() const;
    bool is_from_cache() const { return is_from_cache_; } // nothing was fetched since it was loaded
    eydl_download_stop_reason download_stop_reason() const { return stop_reason_; }
    const QString &error() const { return error_; }
    // What yt-dlp or ffmpeg said in the present run, or in the last one.
    const QList<TrawLogEntry> &raw_log() const { return run_ ? run_->raw_log() : raw_log_; }
    QStringList rawlog_files() const;
    // The item of the same medium that was there before; this one then does nothing by itself.
    Tvideo_downloader *duplicate_of() const { return duplicate_of_; }
    void set_duplicate_of(Tvideo_downloader *other) { duplicate_of_ = other; }

    // Its work. The answer is whether it goes on now, or has no need to.
    bool start_get_infos(bool forced = false);
    bool start_download();
    bool start_postprocess();
    bool start_finish(bool overwrite_existing = false);
    // Asks the programs to end, and kills what doesn't in time. `done` is called once, perhaps at once.
    bool stop_async(std::chrono::milliseconds kill_timeout = std::chrono::seconds(30),
                    const std::function<void(eydl_stop_result)> &done = {});
    bool reset_error_state(bool restart, bool remove_subs = false);

    // What the user chooses. It is stored at once.
    bool autostart() const { return autostart_; } // goes on by itself, up to the final file
    void set_autostart(bool value);
    bool user_wanted() const { return record_.progress.user_wanted; } // a title of a playlist
    void set_user_wanted(bool value);
    // Where an address names a playlist and one video of it.
    bool prefer_playlist() const { return prefer_playlist_; }
    void set_prefer_playlist(bool value);
    // Formats by id or by resolution. False where that changes nothing.
    bool select_download_ids(const QString &format_text, bool auto_start_download);
    etarget_container target_container() const { return record_.progress.conversion.target_container; }
    void set_target_container(etarget_container value);
    bool audio_normalize() const { return !record_.progress.conversion.audio_loudness.isEmpty(); }
    void set_audio_normalize(bool value);
    void set_conversion(TConvertBloc value); // all else of it
    const QString &subtitle_languages() const { return record_.progress.subtitles_wanted; }
    void set_subtitle_languages(const QString &value);
    void set_final_name(const QString &value);
    void set_target_folder(const QString &value);
    void set_limit_rate(const QString &value) { limit_rate_ = value; } // "500K", for yt-dlp
    // These ask for the page in another way. False where the present state doesn't allow it.
    bool update_url(const QString &value);
    bool update_headers(const QString &value);
    bool update_credentials(const TCredential &value);

    // The answers to ItemSurroundings::ask_target.
    bool write_final_path(const QString &path); // the file is there now
    void give_up_target();
    QString suggest_new_name(bool update); // one that no file in the target folder has

    // Side files.
    bool start_get_thumbnail(int index); // below 0 is the last, mostly the best
    int start_download_subs(const QString &languages);

    // Playlists.
    Tvideo_downloader *owner() const { return qobject_cast<Tvideo_downloader *>(parent()); }
    QList<Tvideo_downloader *> list_children(bool with_metainfo = false) const;
    QList<Tvideo_downloader *> list_wanted(bool wanted) const;
    qsizetype entry_count() const { return record_.information.entry_count(); }
    qsizetype wanted_count() const { return list_wanted(true).size(); }
    qsizetype finished_count() const;
    qsizetype find_entry_index(const QString &url) const; // of the title that an address names, or -1

    // Choices do it by themselves. An item without a parent is in no list yet, and has no files.
    void save();
    // Ends the item; it is gone when control returns to the event loop.
    void delete_item(bool delete_workfiles, bool delete_final);

    // Draws attention to its row, and to that of its playlist.
    void glow(quint32 argb);
    const ObjectLog &log() const { return log_; }
    void set_log(const ObjectLog &log) { log_ = log; }

signals:
    // Whoever hears of yst_info_avail can still choose what will be downloaded.
    void OnYdlOperation(eydl_state state);
    void OnYdlProgress();
    void OnYdlThumbnailReceived(const QString &path); // empty if there is none
    void OnYdlSubtitleReceived(const TSubtitleFile &subtitle);
    void OnYdlSubtitlesStart(int count);
    void OnYdlSubtitlesDone(int count);
    void OnYdlAutostartChange(bool value);
    void OnYdlUserWantedChange(bool value);
    void Glow(quint32 argb);
    void id_changed(const QString &old_id);
    void removed(); // forget the item now

private:
    // Steps.
    ItemFacts facts();
    bool happen(ItemEvent event, const ItemFacts &facts);
    void enter(eydl_state state, bool tell_anyway = false);
    void carry_out(ItemAction action);
    void wait_for_engines(ItemAction action);
    void go_on();
    void fail(ItemEvent event, const QString &error);

    std::optional<PrivateRequest> make_request();
    void start_run(TRunQueue &queue, EngineRun::Job job);
    void end_run(EngineRunEnd end);
    void end_phase(eydl_download_stop_reason failure);
    bool try_again();
    eydl_download_stop_reason diagnose(const EngineRun::Job &job, bool is_success);

    void fetch_information(eMetainfoType type);
    QStringList take_document_line(const QByteArray &line);
    void read_document();
    void take_page(const PageDocument *page); // null where there is nothing to download
    void log_information();
    bool ask_browser();
    void end_information();

    void ask_redownload();
    void download();
    QString information_file();
    QStringList take_download_line(const QByteArray &line);
    void take_extension();
    void keep_recording();

    void convert();
    QStringList take_conversion_line(const QByteArray &line);
    void notify_progress();

    QString finished_workfile();
    void finish();
    void take_finished_file(const QString &path);
    void ask_target();

    // Choices.
    ItemPlace place() const;
    QString playlist_title() const;
    std::optional<Tydl_stream_spec> selected_stream(bool TStreamState::*has_it) const;
    bool wants_download() const;
    void prepare();
    void save_soon(); // at most twice a second
    void fetch_next_subtitle(int fetched_count);

    // Titles of a playlist, in the order of the information's entries.
    void take_titles(const QList<ItemRecordPtr> &records, const QList<Tydl_playlist_entry> &old_entries = {});
    const Tydl_playlist_entry &entry_of(Tvideo_downloader &title) const;
    void forget_title(Tvideo_downloader *title);
    void save_entries_soon();
    bool start_titles();
    bool stop_titles(std::chrono::milliseconds kill_timeout,
                     const std::function<void(eydl_stop_result)> &done);
    void look_at_titles();

    // Gives the user time to think better of it, and a site a rest.
    static constexpr std::chrono::seconds start_delay{1};

    ItemSurroundings &surroundings_;
    const ItemStorage storage_; // its files stay where they are when the settings change
    const ItemRecordPtr owned_record_;
    ItemRecord &record_ = *owned_record_;
    ObjectLog log_;
    QPointer<Tvideo_downloader> duplicate_of_;

    bool autostart_ = false;
    bool prefer_playlist_ = false;
    QString limit_rate_;

    std::unique_ptr<EngineRun> run_;
    QList<TrawLogEntry> raw_log_;
    eMetainfoType fetched_ = metainfo_download;
    QByteArray document_;                       // as yt-dlp printed it
    std::optional<QByteArray> browser_cookies_; // once the browser was asked
    eydl_download_stop_reason stop_reason_ = ydsr_not_started;
    QString error_;
    int retry_count_ = 0;
    int error_code_ = EEXIST; // why the final file has no place
    float told_percent_ = 0;
    std::shared_ptr<std::atomic_bool> move_; // false stops it
    bool is_from_cache_ = false;
    bool is_stopping_ = false;
    bool is_converted_ = false; // the file beside the working file is what was asked for
    bool resumes_ = false;      // the download goes on when the information is there again
    bool is_removed_ = false;
    bool is_save_due_ = false;

    QList<TSubtitleFile> subtitles_to_fetch_;
    bool is_fetching_picture_ = false;

    QList<Tvideo_downloader *> titles_;
    QList<QPointer<Tvideo_downloader>> titles_to_start_;
    bool is_look_due_ = false;
    bool are_entries_due_ = false;
};
