#pragma once

#include "engine/diagnosis/raw_log.h"

#include <chrono>

// Why a job ended, out of what the program said. ydsr_ended_without_error if it named no error;
// ydsr_retry_after_fix if the site took it for a robot and adding antibot_parameter to extra_params may help.
eydl_download_stop_reason diagnose_error(const QList<TrawLogEntry> &raw_log, elog_source source, bool is_live,
                                         const QStringList &extra_params);

eydl_download_stop_reason reason_of_status(QStringView status); // of HTTP: "404", or ffmpeg's "5XX"

bool tells_of_full_disk(QStringView message);
bool tells_of_missing_media(QStringView message); // though the page is there
bool tells_of_lost_piece(QStringView message);    // ffmpeg goes on without it, and claims success

// A run of yt-dlp that has failed.
struct FailedRun {
    QList<TrawLogEntry> raw_log = {};
    int runs = 0;      // of the job before this one
    int idle_runs = 0; // the last ones, with this, which brought nothing new
    int restarts = 0;  // the jobs that the user or we began anew
    bool information_is_obsolete = false;
    bool had_document = false; // so it has not asked the page
    bool fetches_media = false;
    bool reconnects = true; // by itself, when a connection breaks
};

// What to do then, before anyone is told.
enum class RetryAction : quint8 {
    give_up,
    run_again,           // the same job, a little later
    ask_page,            // the same, without the page's document
    refresh_information, // its addresses may no longer work: fetch it anew, then go on
};

struct Retry {
    RetryAction action = RetryAction::give_up;
    std::chrono::seconds delay = {};
    bool delete_workfiles = false; // they may be damaged
};
Retry choose_retry(const FailedRun &run);
