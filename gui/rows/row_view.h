#pragma once

#include "core/time/time_stamp.h"
#include "engine/item/media_check.h"

class Tvideo_downloader;

// What a row of the list shows of a download, worked out of what the download is.

struct RowFacts {
    eydl_state state = yst_ready;
    eydl_download_stop_reason stop_reason = ydsr_not_started;
    TProgressBloc progress = {};
    QString title = {};
    QString error = {};     // in the words of the site
    bool may_log_in = true; // where it was refused

    QString extension = {};
    double duration = 0;     // seconds
    QString resolution = {}; // "1280x720"
    qint64 size = 0;
    qint64 creation_timestamp = 0; // Unix time

    bool is_title = false; // of a playlist
    bool is_playlist = false;
    qsizetype title_count = 0;
    qsizetype wanted_count = 0;
    qsizetype done_count = 0; // of these
    qsizetype failed_count = 0;
    qsizetype refused_count = 0; // of those, for want of a login
    qsizetype faulty_count = 0;  // of those that have arrived: they lack something
    qsizetype away_count = 0;    // their file isn't there
    qsizetype unread_lists = 0;
    qsizetype new_titles = 0;
    bool is_incomplete = false; // some titles could not be read

    std::optional<int> copied_percent = {}; // of the finished file, while it goes to another disk
    Awaited awaited = Awaited::nothing;
    qsizetype cut_off_count = 0; // of the titles: those whose site doesn't answer, or allows no more
    bool is_stopping = false;

    bool is_unsaved = false;                    // and gone after the next start
    bool has_recording = false;                 // that is not delivered
    bool has_file = false;                      // in its folder, though perhaps of an earlier choice
    Left left = Left::film;                     // to be done
    bool lacks_subtitles = false;               // that were chosen
    MediaFault fault = MediaFault::none;        // of its file
    std::optional<THRTimeStamp> time_left = {}; // as far as one can tell
};
RowFacts row_facts(const Tvideo_downloader &item);

// Ways out of an error. Several lead to the settings, each to those that it means.
BOOST_DEFINE_FIXED_ENUM_CLASS(RowHelp, quint8, retry, open_settings, choose_folders, choose_working_folder,
                              choose_conversion, credentials, report)
using RowHelps = EnumSet<RowHelp>;

struct WaysOut {
    std::optional<RowHelp> solution = {}; // its button is the main one
    RowHelps others = {};

    bool operator==(const WaysOut &) const = default;
};

struct RowView {
    QString title = {};
    QString address = {}; // without a password or token
    QString facts = {};   // duration, number of titles
    QString status = {};
    bool is_pending = false;     // nothing is known yet, so there is only the status
    QLatin1StringView icon = {}; // the kind of medium

    float percent = 0;
    bool is_converting = false;
    bool is_at_work = false; // something moves, even where the percentage does not

    bool is_error = false;
    WaysOut help = {};
    QString advice = {};     // what else may help
    bool is_warning = false; // the status tells what the user should know
    bool is_done = false;    // its file is there, as it is chosen now
    bool awaits_start = false;
    bool can_choose = false; // format, subtitles, container
    bool can_remove = false;
    bool has_file = false;
};
RowView row_view(const RowFacts &facts);
