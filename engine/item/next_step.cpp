#include "engine/item/next_step.h"

namespace {

using enum ItemAction;

ItemStep refuse(eydl_state state)
{
    return {.state = state, .accepted = false};
}

ItemStep fetch()
{
    return {yst_info_queue, fetch_information, ydsr_downloading};
}

ItemStep want_information(eydl_state state, const ItemFacts &facts)
{
    if (state == yst_info_queue || state == yst_info_fetching)
        return {state};
    if (in_temporary_state(state) || state == yst_engine_error || state == yst_access_error)
        return refuse(state);
    const bool has_been_there = state >= yst_info_avail;
    if (has_been_there && facts.is_fresh && !facts.forced)
        return refuse(yst_info_avail);
    return fetch();
}

ItemStep want_finish(eydl_state state, const ItemFacts &facts)
{
    if (in_temporary_state(state))
        return {.state = state, .accepted = state == yst_finishing};
    if (!facts.has_workfile) {
        if (facts.is_target_taken)
            return {yst_done};
        return {yst_access_error, none, ydsr_io_error, false};
    }
    if (facts.is_target_taken && !facts.forced)
        return {state, ask_target, ydsr_obstruction_error, false};
    return {yst_finishing, finish};
}

ItemStep want_download(eydl_state state, const ItemFacts &facts)
{
    if (state == yst_download_queue || state == yst_downloading)
        return {state};
    if (in_temporary_state(state) || state == yst_ready || state == yst_engine_error ||
        state == yst_info_none)
        return refuse(state);
    if (!facts.has_information)
        return fetch();
    // What a recording has can't be had again, so one that was cut off is delivered before the next.
    if (facts.is_live && facts.has_workfile && !facts.has_final_file)
        return facts.needs_conversion ? ItemStep{yst_postprocess_queue, convert, ydsr_downloading}
                                      : want_finish(state, facts);

    constexpr eydl_states after_a_failure{yst_access_error, yst_info_failed, yst_download_stopped,
                                          yst_download_failed};
    if (facts.has_final_file && !facts.is_live && !facts.forced && !after_a_failure.contains(state))
        return {state, ask_redownload, ydsr_obstruction_error, false};
    return {yst_download_queue, download, ydsr_downloading};
}

ItemStep want_conversion(eydl_state state, const ItemFacts &facts)
{
    if (state == yst_postprocess_queue || state == yst_postprocessing)
        return {state};
    if (in_temporary_state(state) || state == yst_ready || state == yst_download_failed ||
        (in_info(state) && state != yst_info_avail))
        return refuse(state);
    if (facts.has_workfile)
        return {yst_postprocess_queue, convert, ydsr_downloading};
    return state == yst_download_stopped ? refuse(state) : want_download(state, facts);
}

// Nothing is known yet of what it could be.
constexpr eydl_states to_look_at{yst_ready, yst_info_failed, yst_info_none};
constexpr eydl_states to_download{yst_info_avail, yst_download_stopped, yst_download_failed};

ItemStep want_all(eydl_state state, const ItemFacts &facts)
{
    if (in_temporary_state(state))
        return {state};
    if (to_look_at.contains(state))
        return want_information(state, facts);
    if (to_download.contains(state) || state == yst_done)
        return want_download(state, facts);
    const bool is_stopped = state == yst_postprocess_stopped;
    if (facts.needs_conversion && !facts.is_converted && (is_stopped || state == yst_download_success))
        return want_conversion(state, facts);
    // Nothing but the place of the file was given up.
    return is_stopped ? want_finish(state, facts) : refuse(state);
}

ItemStep want_title(eydl_state state, const ItemFacts &facts)
{
    if (to_look_at.contains(state))
        return want_information(state, facts);
    // Otherwise it waits for its playlist.
    return to_download.contains(state) && facts.wants_download ? want_download(state, facts)
                                                               : ItemStep{state};
}

ItemStep start_run(eydl_state state)
{
    switch (state) {
    case yst_info_queue:
        return {yst_info_fetching};
    case yst_download_queue:
        return {yst_downloading};
    case yst_postprocess_queue:
        return {yst_postprocessing};
    default:
        return {state};
    }
}

ItemStep end_run(eydl_state state, const ItemFacts &facts)
{
    switch (state) {
    case yst_info_fetching:
        return {facts.has_final_file ? yst_done : yst_info_avail, none, ydsr_ended_without_error};
    case yst_downloading:
        // A stream that has ended gives nothing, without an error.
        if (facts.is_live && !facts.has_workfile)
            return {yst_download_failed, none, ydsr_live_offline};
        return {yst_download_success, none, ydsr_ended_without_error};
    case yst_postprocessing:
        return {yst_postprocess_success, none, ydsr_ended_without_error};
    case yst_finishing:
        return {yst_done};
    default:
        return {state};
    }
}

ItemStep fail_run(eydl_state state, const ItemFacts &facts)
{
    const bool is_stopped = facts.failure == ydsr_user_stopped;
    switch (start_run(state).state) { // it may have failed to begin
    case yst_info_fetching:
        if (facts.failure == ydsr_retry_after_fix)
            return {yst_info_queue, fetch_information, ydsr_retry_after_fix};
        return {yst_info_failed, none, facts.failure};
    case yst_downloading:
        if (facts.failure == ydsr_retry_after_fix)
            return {yst_download_queue, download, ydsr_retry_after_fix};
        return {is_stopped ? yst_download_stopped : yst_download_failed, none, facts.failure};
    case yst_postprocessing:
        if (is_stopped)
            return {yst_postprocess_stopped, none, facts.failure};
        return {yst_postprocess_failed, facts.failure == ydsr_io_error ? ask_target : none, facts.failure};
    case yst_finishing:
        return {facts.needs_conversion ? yst_postprocess_success : yst_download_success, ask_target,
                ydsr_io_error};
    default:
        return {state};
    }
}

ItemStep leave_queue(eydl_state state, const ItemFacts &facts)
{
    switch (state) {
    case yst_info_queue:
        return {facts.has_information ? yst_info_avail : yst_ready, none, ydsr_user_stopped};
    case yst_download_queue:
        return {yst_download_stopped, none, ydsr_user_stopped};
    case yst_postprocess_queue:
        return {yst_postprocess_failed, none, ydsr_user_stopped};
    default:
        return {state};
    }
}

ItemStep go_on(eydl_state state, const ItemFacts &facts)
{
    switch (state) {
    case yst_info_avail:
        return facts.wants_download ? want_download(state, facts) : ItemStep{state};
    case yst_download_success:
        return facts.needs_conversion ? want_conversion(state, facts) : want_finish(state, facts);
    case yst_postprocess_success:
        return want_finish(state, facts);
    default:
        return {state};
    }
}

// The action is what it takes to try again.
ItemStep forget_error(eydl_state state, const ItemFacts &facts)
{
    switch (state) {
    case yst_engine_error:
    case yst_access_error:
        if (facts.is_fresh)
            return {yst_info_avail, download};
        return {yst_ready, fetch_information};
    case yst_info_failed:
    case yst_info_none:
        return {yst_ready, fetch_information};
    case yst_download_failed:
        return {yst_info_avail, facts.is_live || !facts.is_fresh ? fetch_information : download};
    case yst_postprocess_failed:
        return {yst_download_success, convert};
    default:
        return refuse(state);
    }
}

} // namespace

ItemStep next_step(eydl_state state, ItemEvent event, const ItemFacts &facts)
{
    switch (event) {
    case ItemEvent::information_wanted:
        return want_information(state, facts);
    case ItemEvent::download_wanted:
        return want_download(state, facts);
    case ItemEvent::conversion_wanted:
        return want_conversion(state, facts);
    case ItemEvent::finish_wanted:
        return want_finish(state, facts);
    case ItemEvent::autostart_wanted:
        return want_all(state, facts);
    case ItemEvent::title_wanted:
        return want_title(state, facts);
    case ItemEvent::run_started:
        return start_run(state);
    case ItemEvent::run_succeeded:
        return end_run(state, facts);
    case ItemEvent::run_failed:
        return fail_run(state, facts);
    case ItemEvent::left_queue:
        return leave_queue(state, facts);
    case ItemEvent::address_missing:
        return {yst_info_none, none, ydsr_unsupported, false};
    case ItemEvent::engine_missing:
        return {.state = yst_engine_error, .accepted = false};
    case ItemEvent::folder_refused:
        return {yst_access_error, none, ydsr_io_error, false};
    case ItemEvent::information_expired:
        return fetch();
    case ItemEvent::title_started:
        return {in_stable_state(state) ? yst_downloading : state};
    case ItemEvent::titles_settled:
        if (state != yst_downloading)
            return {state};
        return {facts.has_final_file ? yst_done : yst_download_stopped};
    case ItemEvent::target_given_up:
        // The question may have been open for long, and the download may have gone on.
        if (in_temporary_state(state) || state == yst_done)
            return {state};
        return {yst_postprocess_stopped, none, ydsr_user_stopped};
    case ItemEvent::everyone_told:
        return go_on(state, facts);
    case ItemEvent::error_forgotten:
        return forget_error(state, facts);
    case ItemEvent::final_name_changed:
        if (state == yst_info_avail || state == yst_done)
            return {facts.has_final_file ? yst_done : yst_info_avail};
        return {state};
    case ItemEvent::container_changed:
        if (facts.has_final_file)
            return {yst_done};
        return {state > yst_info_avail ? yst_info_avail : state};
    case ItemEvent::final_file_named:
        return {in_stable_state(state) && state >= yst_info_avail ? yst_done : state};
    }
    return {state};
}
