#pragma once

#include "core/types/instance_storage.h"
#include "engine/diagnosis/raw_log.h"
#include "engine/item/item_context.h"

class Delivery;
class ItemRunner;
class MediaWork;
class PageFetch;
class Playlist;
class SideFiles;

// One download, from its address to the finished file. A playlist is one too, and its titles are downloads
// that belong to it. This is its record, the user's choices and the steps; its parts do the work.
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
    float percent() const { return global_progress_percent(record_.progress); } // of no playlist
    QString title() const;
    QString format() const; // a format text
    QString final_path() const { return record_.progress.final_fqpath; }
    QString target_folder() const;
    const QString &working_folder() const { return context_.storage.working_folder; }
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
    bool has_recording() const { return record_.progress.work_files.is_recording; } // and not delivered
    bool lacks_subtitles() const; // that were chosen, and are not there
    bool is_from_cache() const { return context_.is_from_cache; }
    eydl_download_stop_reason download_stop_reason() const { return stop_reason_; }
    QString error() const { return error_.translated(); }
    // What yt-dlp or ffmpeg said in the present run, or in the last one.
    const QList<TrawLogEntry> &raw_log() const;
    QList<TrawLogEntry> raw_log(EnumSet<elog_level> levels, EnumSet<elog_source> sources) const;
    QStringList rawlog_files() const;

    // Its work. The answer is whether it goes on now, or has no need to.
    bool start_get_infos(bool forced = false);
    bool start_download();
    bool start_postprocess();
    bool start_finish(bool overwrite_existing = false);
    // Asks the programs to end, and kills what doesn't in time. `done` is called once, perhaps at once.
    bool stop_async(std::chrono::milliseconds kill_timeout = std::chrono::seconds(30),
                    const std::function<void(eydl_stop_result)> &done = {});
    // `remove_subs` gives up the subtitles that could not be fetched.
    bool reset_error_state(bool restart, bool remove_subs = false);
    // At the end of the program: a recording is ended and delivered, all else is cut off.
    void close();
    // At its start: an analysis that was cut off begins again, and a recording is delivered.
    void resume();

    // What the user chooses. It is stored at once.
    bool autostart() const { return autostart_; } // goes on by itself, up to the final file
    void set_autostart(bool value);
    bool user_wanted() const { return record_.progress.user_wanted; } // a title of a playlist
    void set_user_wanted(bool value);
    // Where an address names a playlist and one video of it.
    bool prefer_playlist() const { return record_.progress.prefer_playlist; }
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
    void set_limit_rate(const QString &value) { context_.options.limit_rate = value; } // "500K", for yt-dlp
    const QString &referer() const { return context_.options.referer; }
    const QString &user_agent() const { return context_.options.user_agent; }
    // False while a program runs for it.
    bool set_referer(const QString &value);
    bool set_user_agent(const QString &value);
    bool set_working_folder(const QString &value); // or while it has media in the present one
    // These ask for the page in another way. False where the present state doesn't allow it.
    bool update_url(const QString &value);
    bool update_headers(const QString &value);
    bool update_credentials(const TCredential &value);

    // The answers to ItemSurroundings::ask_target.
    bool deliver_to(const QString &path, bool overwrite); // delivery_ended follows
    void cancel_delivery();
    bool write_final_path(const QString &path); // this file is the download
    void give_up_target();
    QString suggest_new_name(bool update); // one that no file in the target folder has

    // Side files.
    bool start_get_thumbnail(int index); // below 0 is the last, mostly the best
    int start_download_subs(const QString &languages);

    // Playlists.
    Tvideo_downloader *owner() const { return qobject_cast<Tvideo_downloader *>(parent()); }
    QList<Tvideo_downloader *> list_children(bool with_metainfo = false) const;
    QList<Tvideo_downloader *> list_wanted(bool wanted) const;
    qsizetype entry_count() const;
    qsizetype wanted_count() const { return list_wanted(true).size(); }
    qsizetype finished_count() const;
    qsizetype failed_count() const;                       // of the chosen titles
    qsizetype find_entry_index(const QString &url) const; // of the title that an address names, or -1
    // For a title.
    const std::optional<Tydl_playlist_entry> &entry() const { return record_.entry; }
    void take_choices(const TProgressBloc &playlist);

    // Choices do it by themselves. An item without a parent is in no list yet, and has no files.
    void save() { context_.save(); }
    // Deletes its media in the working folder. False where it has none, or is at work.
    bool cleanup_workfiles();
    // Ends the item; it is gone when control returns to the event loop.
    void delete_item(bool delete_workfiles, bool delete_final);

    // Draws attention to its row, and to that of its playlist.
    void glow(quint32 argb);
    const ObjectLog &log() const { return context_.log(); }
    void set_log(const ObjectLog &log) { context_.set_log(log); }
    TGPStorage &instances() { return instances_; } // what others hang on it

signals:
    void OnYdlOperation(eydl_state state);
    void OnYdlProgress();
    void OnYdlThumbnailReceived(const QString &path); // empty if there is none
    void OnYdlSubtitleReceived(const TSubtitleFile &subtitle);
    void OnYdlSubtitlesStart(int count);
    void OnYdlSubtitlesDone(int count);
    void OnYdlAutostartChange(bool value);
    void OnYdlUserWantedChange(bool value);
    void Glow(quint32 argb);
    void delivery_progressed(int percent);
    void delivery_ended(int error); // of the system, or 0
    void id_changed(const QString &old_id);
    void removed(); // forget the item now

private:
    void connect_parts();

    // Steps.
    ItemFacts facts(bool forced = false) const;
    bool happen(ItemEvent event, const ItemFacts &facts);
    bool happen(ItemEvent event) { return happen(event, facts()); }
    void enter(eydl_state state);
    void carry_out(ItemAction action);
    void take_result(const StepResult &result);
    void take_page(const PageDocument &page);
    void convert();
    void ask_redownload();
    void ask_target();

    // Choices.
    std::optional<Tydl_stream_spec> selected_stream(bool TStreamState::*has_it) const;
    QString format_ids(const QString &format_text) const;
    void apply_choices();
    void choose_subtitles();
    void drop_lacking_subtitles();
    void take_present_folders();
    bool guard_parameter(const QString &name) const;

    ItemContext context_;
    ItemRecord &record_ = context_.record;
    const std::unique_ptr<ItemRunner> runner_;
    const std::unique_ptr<PageFetch> page_;
    const std::unique_ptr<MediaWork> media_;
    const std::unique_ptr<SideFiles> side_files_;
    const std::unique_ptr<Delivery> delivery_;
    const std::unique_ptr<Playlist> playlist_;

    eydl_download_stop_reason stop_reason_ = ydsr_not_started;
    ItemError error_;
    bool autostart_ = false;
    bool resumes_ = false; // the download goes on when the information is there again

    TGPStorage instances_; // last, so that its events still find the item whole
};
