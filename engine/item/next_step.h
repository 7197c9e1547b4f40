#pragma once

#include "engine/item/work_state.h"

// What a download does next: the one place that decides it. The item carries it out.

// What it was asked for, or what happened to it.
enum class ItemEvent : quint8 {
    information_wanted,
    download_wanted,
    conversion_wanted,
    finish_wanted,
    autostart_wanted, // all of it, up to the final file
    title_wanted,     // chosen in a playlist
    opened,           // read from its files, or given another address
    restored,         // back in the list after an end of the program

    run_started,
    run_succeeded,
    run_failed,
    left_queue, // stopped before it ran
    address_missing,
    engine_missing,
    folder_refused,
    information_expired, // during the download, or the conversion
    film_lost,           // of which the chosen file was to be made
    film_suffices,       // the chosen formats can't be had, but it is as good
    title_joined,        // of the playlist, which goes on by itself
    title_started,       // of the playlist
    titles_settled,      // no chosen title is at work any more
    target_given_up,     // the user found no place for the final file

    everyone_told,   // of the present state; who heard may have chosen a format
    error_forgotten, // and tried again, if forced
    request_changed,
    choices_changed,
    final_file_named, // the user put it somewhere
    file_looked_for,  // disks come and go, and so does what is on them
};

// What the decision depends on; each event looks at some of these.
struct ItemFacts {
    bool forced = false; // even if there is no need
    bool has_information = false;
    bool is_fresh = false; // the addresses in the information still work
    bool is_live = false;
    bool is_playlist = false;
    bool has_wanted_titles = false;
    Left left = Left::film;
    bool has_workfile = false;  // whole, and of the chosen streams
    bool has_recording = false; // that is not delivered
    bool needs_conversion = false;
    bool is_converted = false; // as it is chosen now, and the file is there
    Wish wish = Wish::rest;
    bool is_wanted_title = false; // of a playlist that is being downloaded
    bool has_other_plan = false;  // since a choice: other streams, or another container
    eydl_download_stop_reason failure = ydsr_ended_without_error;
};

enum class ItemAction : quint8 {
    none,
    fetch_information,
    await_analysis, // the playlist says when
    start_titles,
    go_on_with_titles, // but for those that have failed
    ask_redownload,    // then download
    download,
    convert,
    finish,
    ask_target,
    miss_workfile,
};

struct ItemStep {
    eydl_state state;
    ItemAction action = ItemAction::none;
    std::optional<eydl_download_stop_reason> reason = {}; // where it changes
    bool accepted = true; // what was asked for happens, or has happened already
    Wish wish = Wish::rest;
};

Wish held(Wish wish); // stopped
ItemStep next_step(eydl_state state, ItemEvent event, const ItemFacts &facts);
