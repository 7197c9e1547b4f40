#pragma once

#include "engine/model/conversion.h"
#include "engine/model/deliveries.h"
#include "engine/model/download_state.h"
#include "engine/model/request.h"
#include "engine/model/stream_state.h"
#include "engine/model/subtitles.h"
#include "engine/model/tried.h"
#include "engine/model/work_files.h"
#include "engine/model/ydl_progress.h"

#include <QDateTime>

#include <functional>

// Enciphers a text, or gives it back; nothing where it can't. There may be none.
using TextCipher = std::function<std::optional<QString>(const QString &)>;

// All that is stored of a download: what was asked for, what the user chose, how far it has come.
struct TProgressBloc {
    TFullRequest request = {};
    QString final_name = {};   // as the user sees it
    QString final_folder = {}; // that the user chose for this download; else the settings have one
    QString final_fqpath = {}; // may begin with "~"
    QString thumbnail_fqpath = {};
    QString audio_type = {}; // codecs of the selected formats
    QString video_type = {};
    QDateTime start_time = {}; // of the last try to fetch it
    QDateTime end_time = {};   // of that, or of the conversion after it; the delivery comes later
    bool live_stream = false;
    bool user_wanted = false;
    Wish wish = Wish::rest;
    // By the user, before its page was read; or a playlist, whose lists aren't read and whose titles don't
    // start by themselves. All that waits for the user, also after a restart.
    bool is_stopped = false;
    TitleStart title_start = TitleStart::as_in_settings; // unless the user has chosen for this list alone
    // Why the page can't be read without another login; else ydsr_not_started.
    eydl_download_stop_reason refusal = ydsr_not_started;
    QString refusing_page = {}; // that wants it: the download's own may have led there
    QString asked_page = {};    // by the present run, so it may be the next to refuse
    Tried tried = {};
    bool prefer_playlist = false; // where the address names a playlist and one video of it
    QString user_format = {};     // a format text
    TYdlProgressParser ydl_progress = {};
    double global_progress = 0; // bytes over all streams
    double global_total = 0;
    int live_iteration = 0; // how often a live recording was started anew
    QString workfile_path = {};
    WorkFiles work_files = {};
    Deliveries deliveries = {};
    QString engine_comment = {};
    QList<TStreamState> streams = {};
    QList<TSubtitleFile> subtitles = {}; // made anew from the media information
    QString subtitles_wanted = {};
    TConvertBloc conversion = {};
    int creatorPID = 0;

    // Forgets the run before.
    void start_run(const QDateTime &now);
    void init_progress() { ydl_progress = {}; } // only its last report
    // An error leaves a status that says more.
    void SetCompleted(bool success, const QDateTime &now);

    // Takes in the report in ydl_progress. False where it tells nothing of how far the download is.
    bool compute_global_progress();

    // The object of a ".progress" file. Headers that carry a secret are enciphered, or left out.
    QJsonObject json_write(const TextCipher &encrypt) const;
    // Fills an empty record. Without `with_report` the last report is left out, for a download that is not
    // running. Extra parameters are taken back only if the engine adds such ones itself.
    void json_read(const QJsonObject &json, const TextCipher &decrypt, bool with_report);

    QString stream_ids() const; // "137+140"
    // To final_fqpath, with these streams; null where none was. The user may have moved it since.
    const DeliveredFile *delivered_file() const;

    bool has_picture() const; // or will have, as far as the page tells
    // Whether ffmpeg has to work on it, or it can be moved to its place as it is.
    bool postprocess_required(bool has_subtitles) const;

    QString build_final_filename(qsizetype max_length) const;
    // Of the final file where no container was chosen.
    QString own_extension() const;
    const FileFormat &final_format() const;
    QString getConversionFormat() const; // the name of ffmpeg's muxer

    // Subtitles are told apart by their address.
    bool subtitle_add(const TSubtitleFile &subtitle); // false if it replaces one
    const TSubtitleFile *subtitle_find(const QString &sub_url) const;
    const TSubtitleFile *subtitle_select(QStringView language_id) const;
    bool clear_subtitle_selection();
};
// What json_write takes as it stands.
BOOST_DESCRIBE_STRUCT(TProgressBloc, (),
                      (final_name, final_folder, final_fqpath, thumbnail_fqpath, audio_type, video_type,
                       live_stream, user_wanted, wish, is_stopped, title_start, refusal, refusing_page,
                       prefer_playlist, user_format, live_iteration, workfile_path, deliveries,
                       subtitles_wanted, creatorPID))

// What the engine adds to yt-dlp's arguments when a site takes it for a robot.
inline constexpr auto antibot_parameter = QLatin1StringView("--extractor-args=youtube:player_client=all");

float global_progress_percent(const TProgressBloc &progress);
