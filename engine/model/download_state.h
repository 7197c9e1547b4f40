#pragma once

#include "core/types/enum_set.h"

#include <QString>

#include <boost/describe/enum.hpp>

// Where a download stands. Later states are further on.
enum class eydl_state : quint8 {
    yst_ready, // nothing is known of it yet
    yst_engine_error,
    yst_access_error,
    yst_info_failed,
    yst_info_none,
    yst_info_queue,
    yst_info_fetching,
    yst_info_avail, // it can be downloaded
    yst_download_queue,
    yst_downloading,
    yst_download_stopped,
    yst_download_failed,
    yst_download_success,
    yst_postprocess_queue,
    yst_postprocessing,
    yst_postprocess_stopped,
    yst_postprocess_failed,
    yst_postprocess_success,
    yst_finishing, // on its way to the target folder
    yst_done
};
BOOST_DESCRIBE_ENUM(eydl_state, yst_ready, yst_engine_error, yst_access_error, yst_info_failed, yst_info_none,
                    yst_info_queue, yst_info_fetching, yst_info_avail, yst_download_queue, yst_downloading,
                    yst_download_stopped, yst_download_failed, yst_download_success, yst_postprocess_queue,
                    yst_postprocessing, yst_postprocess_stopped, yst_postprocess_failed,
                    yst_postprocess_success, yst_finishing, yst_done)
using eydl_states = EnumSet<eydl_state>;
using enum eydl_state;

// "info avail", in English: logs and reports hold it.
QString ydl_state_name(eydl_state state);

constexpr bool in_error_state(eydl_state state)
{
    return eydl_states{yst_engine_error, yst_access_error,    yst_info_failed,
                       yst_info_none,    yst_download_failed, yst_postprocess_failed}
        .contains(state);
}
constexpr bool in_queue_state(eydl_state state)
{
    return eydl_states{yst_info_queue, yst_download_queue, yst_postprocess_queue}.contains(state);
}
// Something runs or waits to run, and will change the state by itself.
constexpr bool in_temporary_state(eydl_state state)
{
    return in_queue_state(state) ||
           eydl_states{yst_info_fetching, yst_downloading, yst_postprocessing, yst_finishing}.contains(state);
}
constexpr bool in_stable_state(eydl_state state)
{
    return !in_temporary_state(state);
}

// The phases. A download that has just succeeded is in none of them.
constexpr bool in_info(eydl_state state)
{
    return state >= yst_info_failed && state <= yst_info_avail;
}
constexpr bool in_download(eydl_state state)
{
    return state >= yst_download_queue && state <= yst_download_failed;
}
constexpr bool in_postprocess(eydl_state state)
{
    return state >= yst_postprocess_queue && state <= yst_postprocess_success;
}
constexpr bool in_finish(eydl_state state)
{
    return state >= yst_finishing;
}

// Whether a download goes on by itself. The names stand in stored files.
enum class Wish : quint8 {
    rest, // it waits for its user
    held, // it does so again, though it was under way or in the queue
    file  // it goes on, up to the final file
};
BOOST_DESCRIBE_ENUM(Wish, rest, held, file)

// Whether the titles of a playlist begin by themselves once they are chosen.
BOOST_DEFINE_FIXED_ENUM_CLASS(TitleStart, quint8, as_in_settings, by_itself, by_hand)

// Why the last run for a download ended.
enum class eydl_download_stop_reason : quint8 {
    ydsr_not_started,
    ydsr_downloading,
    ydsr_ended_without_error,
    ydsr_io_error,          // a folder can't be written
    ydsr_obstruction_error, // the target file exists
    ydsr_unsupported,       // nothing to download at that address
    ydsr_country_locked,
    ydsr_private_content,
    ydsr_removed_content,
    ydsr_extractor_error,
    ydsr_user_stopped,
    ydsr_auth_error = 12,
    ydsr_net_error,
    ydsr_zombie_error, // silent for too long
    ydsr_too_busy,     // the site refuses so many requests
    ydsr_server_error,
    ydsr_generic_error,
    ydsr_live_offline,
    ydsr_drm_protected,
    ydsr_no_av_content,
    ydsr_retry_after_fix, // runs again with another command line
    ydsr_disk_full,
    ydsr_incomplete, // less has come than was chosen
    ydsr_untrusted,  // the server has a certificate that nobody vouches for
    ydsr_too_large,  // yt-dlp took too much memory for it
    ydsr_other_film, // is on that page now
    ydsr_refused,    // the site's own words tell why
    ydsr_forbidden,  // the media are, though their page could be read
    ydsr_browsers_only,
    ydsr_embed_only,     // it plays on other sites' pages alone
    ydsr_lacks_runtime,  // of JavaScript, with which yt-dlp could read the page
    ydsr_wants_password, // as HTTP itself has it, so the browser's cookies are no answer
    ydsr_film_password   // the film has one of its own
};
BOOST_DESCRIBE_ENUM(eydl_download_stop_reason, ydsr_not_started, ydsr_downloading, ydsr_ended_without_error,
                    ydsr_io_error, ydsr_obstruction_error, ydsr_unsupported, ydsr_country_locked,
                    ydsr_private_content, ydsr_removed_content, ydsr_extractor_error, ydsr_user_stopped,
                    ydsr_auth_error, ydsr_net_error, ydsr_zombie_error, ydsr_too_busy, ydsr_server_error,
                    ydsr_generic_error, ydsr_live_offline, ydsr_drm_protected, ydsr_no_av_content,
                    ydsr_retry_after_fix, ydsr_disk_full, ydsr_incomplete, ydsr_untrusted, ydsr_too_large,
                    ydsr_other_film, ydsr_refused, ydsr_forbidden, ydsr_browsers_only, ydsr_embed_only,
                    ydsr_lacks_runtime, ydsr_wants_password, ydsr_film_password)
using enum eydl_download_stop_reason;

// Not every site tells whether it refuses for want of a login.
constexpr bool may_want_login(eydl_download_stop_reason reason)
{
    return reason == ydsr_auth_error || reason == ydsr_forbidden || reason == ydsr_browsers_only ||
           reason == ydsr_wants_password;
}

constexpr bool wants_login(eydl_download_stop_reason reason)
{
    return reason == ydsr_auth_error || reason == ydsr_private_content || reason == ydsr_wants_password ||
           reason == ydsr_film_password;
}

// What became of the request to stop a download. The graver results are later.
enum class eydl_stop_result : quint8 {
    ysr_nothing_to_stop,
    ysr_already_stopping,
    ysr_stop_cooperative,
    ysr_stop_killed
};
using enum eydl_stop_result;
