#pragma once

#include "engine/diagnosis/raw_log.h"
#include "engine/model/tried.h"

#include <chrono>
#include <optional>

// What follows a run that was to read a page or to fetch media, and didn't: whether, and how, to try again.
// `ItemRunner::try_again` carries it out, after `MediaWork` where it concerns the media.

// What the run has left, and what there is to turn to.
struct FailedRun {
    QList<TrawLogEntry> raw_log = {};
    bool has_answer = false;              // though it told of an error, too
    bool can_go_on = true;                // another run takes up what this one has
    bool information_is_obsolete = false; // so its addresses may no longer work
    bool had_document = false;            // so it has not asked the page
    bool reaches_nobody = false;          // as our relay has told, and not the program
    bool was_served = false;              // by that server, before
    bool had_film = false;           // the page, so it may show that to members alone, or lead to their login
    bool has_rival = false;          // another of our downloads is fetching from that site
    bool has_login = false;          // a name and a password for that site
    bool is_listed = false;          // only a list, or the page of a film, knows a newer address
    bool is_on_page_of_list = false; // without a page of its own
    bool list_is_new = false;        // and has nothing newer to tell

    bool asks_page = false;     // what the page offers; the rest is for such runs
    bool asks_for_file = false; // its address is that of a film, and no page
    bool has_browser = false;   // that may know better cookies, or any login that is new
    bool is_unseen = false;     // radar has found the page, which may have no row yet

    bool fetches_media = false; // the rest is for such runs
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
    run_again,           // the same, a little later
    change_client,       // yt-dlp poses as another one
    log_in,              // as HTTP itself has it
    ask_list,            // for a newer address of its title
    ask_browser,         // for its cookies, and it the user
    await_network,       // or the server, for as long as it takes
    await_limit,         // of requests to end; one of all that wait for it tries now and then
    await_rival,         // the site may allow a visitor only so many connections
    refresh_information, // its addresses may no longer work: fetch it anew, then go on
    ask_page,            // the same, without the page's document
    ask_sources,         // yt-dlp tells where the streams are, and others fetch them
    take_twin,
};

struct Retry {
    RetryAction action = RetryAction::give_up;
    std::chrono::seconds delay = {};
    bool begins_anew = false; // what there is of the media is damaged, or of something else
    // To give up for, where the program's own words don't tell it.
    std::optional<eydl_download_stop_reason> reason = {};
};
Retry choose_retry(const FailedRun &run, const Tried &tried);
void note_retry(Tried &tried, RetryAction action);
