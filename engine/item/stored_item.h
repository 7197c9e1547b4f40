#pragma once

#include "engine/item/media_check.h"

// The record of a download: what can be read from it, and the settings that set nothing in motion.
class StoredItem : public QObject {
public:
    StoredItem(ItemSurroundings &surroundings, const ItemRecordPtr &record, QObject *parent);

    // What was asked for.
    const QString &download_id() const { return record_.id; }
    const TFullRequest &request() const { return record_.progress.request; }
    const QString &url() const { return request().url; }
    const QString &headers() const { return request().headers; }
    virtual QString login_page() const { return context_.login_page(); }
    bool may_log_in() const { return context_.secrets().may_log_in(login_page()); } // there
    TCredential credential() const { return context_.secrets().credential_for(login_page()); }
    QList<TCredential> credentials() const; // deciphered: for login_page(), and for its own page
    const std::optional<Tydl_playlist_entry> &entry() const { return record_.entry; } // of a title
    std::optional<Tydl_playlist_entry> &entry() { return record_.entry; }             // for its playlist

    // What its page has said.
    const Tydl_meta_information &metainfo() const { return record_.information; }
    QString metainfo_path() const; // empty until the page's document is stored
    const QList<Tydl_stream_spec> &formats() const { return metainfo().streams; }
    qsizetype find_format(const QString &format_id) const; // or -1
    bool is_playlist() const { return record_.information.is_playlist() && record_.has_information(); }
    bool is_live() const { return record_.information.is_live; }
    bool is_from_cache() const { return context_.is_from_cache; }

    // What is chosen.
    QString title() const { return record_.title(); }
    QString format() const; // a format text
    std::optional<Tydl_stream_spec> selected_video_stream() const
    {
        return selected_stream(&TStreamState::have_video);
    }
    std::optional<Tydl_stream_spec> selected_audio_stream() const
    {
        return selected_stream(&TStreamState::have_audio);
    }
    // As the file has arrived, or else as the page tells; 0 where that doesn't tell it of each stream.
    qint64 media_size() const;
    const TConvertBloc &conversion() const { return record_.progress.conversion; }
    etarget_container target_container() const { return conversion().target_container; }
    bool is_mp3() const { return target_container() == tgc_mp3; }
    bool audio_normalize() const { return !conversion().audio_loudness.isEmpty(); }
    const QString &subtitle_languages() const { return record_.progress.subtitles_wanted; }
    bool user_wanted() const { return record_.progress.user_wanted; } // a title of a playlist
    QString final_path() const { return record_.progress.final_fqpath; }
    QString arrived_path() const;        // the final file, or one of an earlier choice; empty without any
    QStringList delivered_paths() const; // there or not, the present choice first
    const QList<DeliveredFile> &delivered_files() const { return record_.progress.deliveries.delivered; }
    QString target_folder() const;
    const QString &working_folder() const { return context_.storage.working_folder; }

    // Where it stands.
    eydl_state state() const { return record_.state; }
    bool queued() const { return in_queue_state(state()); }
    bool in_info_queue() const { return state() == yst_info_queue || state() == yst_info_fetching; }
    bool in_download_queue() const { return state() == yst_download_queue || state() == yst_downloading; }
    bool in_postprocess_queue() const
    {
        return state() == yst_postprocess_queue || state() == yst_postprocessing;
    }
    float percent() const { return global_progress_percent(record_.progress); } // of no playlist
    bool needs_postprocess() const;
    bool has_recording() const { return record_.progress.work_files.is_recording(); } // and not delivered
    bool lacks_subtitles() const;                             // that were chosen, and are not there
    MediaFault fault() const;                                 // of its file, once that is there
    bool is_unsaved() const { return context_.is_unsaved(); } // and gone after the next start
    QStringList rawlog_files() const;

    // Where an address names a playlist and one video of it.
    bool prefer_playlist() const { return record_.progress.prefer_playlist; }
    void set_prefer_playlist(bool value);
    void set_title_start(TitleStart value);
    const QString &limit_rate() const { return context_.options.limit_rate; } // "500K", for yt-dlp
    void set_limit_rate(const QString &value) { context_.options.limit_rate = value; }
    const QString &referer() const { return context_.options.referer; }
    const QString &user_agent() const { return context_.options.user_agent; }
    // What the browser has just received there needs no asking for at the next analysis.
    void set_received(const ReceivedTexts &value) { context_.received_page.take(value); }
    // The browser has asked for the same medium once more, perhaps at a fresh address.
    void take_fresh_request(const TFullRequest &value);
    void take_origin(erequest_origin value); // the user has typed or copied what was found
    // False where the present state doesn't allow it.
    bool set_referer(const QString &value);
    bool set_user_agent(const QString &value);
    bool update_credentials(const TCredential &value, const QString &page); // a login is for its server alone
    // Where the browser has sent the same lines as for this request.
    void take_sent_headers(const QHash<QString, QStringList> &servers_by_line);
    // The settings have another folder for what has none of its own. What has arrived stays.
    void follow_target_folder();

    // Choices do it by themselves. An item without a parent is in no list yet, and has no files.
    void save() { context_.save(); }
    // Deletes its media in the working folder. False where it has none, or is at work.
    bool cleanup_workfiles();

    const ObjectLog &log() const { return context_.log(); }
    void set_log(const ObjectLog &log) { context_.set_log(log); }
    void *opaque() const { return opaque_; } // a caller's own
    void set_opaque(void *value) { opaque_ = value; }

protected:
    bool guard_parameter(const QString &name) const; // false while a program runs for it

    ItemContext context_;
    ItemRecord &record_ = context_.record;

private:
    std::optional<Tydl_stream_spec> selected_stream(bool TStreamState::*has_it) const;
    void prefer_credential(const QString &page);

    void *opaque_ = nullptr;
};
