#pragma once

#include "engine/diagnosis/raw_log.h"

#include <chrono>
#include <optional>

// What follows a run of yt-dlp or ffmpeg that has failed, before anyone is told: the one place that decides
// it.

// What the run has left, and what is left to try.
struct FailedRun {
    QList<TrawLogEntry> raw_log = {};
    int runs = 0;      // of the job before this one
    int idle_runs = 0; // the last ones, with this, which brought nothing new
    int restarts = 0;  // the jobs that the user or we began anew
    bool information_is_obsolete = false;
    bool had_document = false;   // so it has not asked the page
    bool has_rival = false;      // another of our downloads is fetching from that site
    int waits = 0;               // for such ones
    bool asks_for_file = false;  // its address is that of a film, and no page
    bool may_have_moved = false; // somebody can be asked for a newer address

    bool fetches_media = false; // the rest is for such runs
    bool can_go_on = true;      // another run takes up what this one has
    bool reconnects = true;     // by itself, when a connection breaks
    bool lacks_sources = false; // it didn't know where the streams are now
    bool lacks_room = false;
    bool breaks_off = false; // it has ended well, with less than the file says it has
    bool has_part = false;   // of the chosen formats
    bool has_twin = false;   // the page offers another format of the same quality
    bool has_others = false; // or any other
};

enum class RetryAction : quint8 {
    give_up,
    run_again,           // the same job, a little later
    ask_page,            // the same, without the page's document
    refresh_information, // its addresses may no longer work: fetch it anew, then go on
    ask_sources,         // yt-dlp tells where the streams are, and others fetch them
    take_twin,
    await_rival, // the site may allow a visitor only so many connections
};

struct Retry {
    RetryAction action = RetryAction::give_up;
    std::chrono::seconds delay = {};
    bool begins_anew = false; // what there is of the media is damaged, or of something else
    // To give up for, where the program's own words don't tell it.
    std::optional<eydl_download_stop_reason> reason = {};
};
Retry choose_retry(const FailedRun &run);
