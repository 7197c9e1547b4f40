/*
 * Decides what becomes of an item: from its state, an event and the facts, next_step() gives the
 * new state, the action to carry out, the reason and the wish that remains. Nothing is carried out
 * here and the caller's facts stay unchanged, so equal input gives equal output. step_after()
 * picks a rule for the event, the rules hand over to one another, and wish_after() then judges the
 * wish by the finished step. Several rules compare states with >=, so they depend on the order in
 * which eydl_state lists them.
 */
#include "engine/item/next_step.h"

#include <utility>

namespace {

using enum ItemAction;

// It has arrived as it is chosen now, wherever its file is by now.
bool is_done(const ItemFacts &facts)
{
    // Depends on the order of Left: whatever stands up to away counts as arrived, so a new value
    // has to go on the proper side of it.
    return facts.left <= Left::away;
}

// Delivered, of which the chosen file can be made.
bool has_film(const ItemFacts &facts)
{
    return facts.left == Left::other_file;
}

// The state stays as it is, and since the step isn't accepted, wish_after() doesn't turn it into a
// wish for the file.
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
    // It is on its way already, so the wish is accepted without a second job.
    if (state == yst_info_queue || state == yst_info_fetching)
        return {state};
    if (in_temporary_state(state) || state == yst_engine_error || state == yst_access_error)
        return refuse(state);
    const bool has_been_there = state >= yst_info_avail;
    // Fresh information is read again only when forced. The refusal names yst_info_avail, also
    // where the item had got further.
    if (has_been_there && facts.is_fresh && !facts.forced)
        return refuse(yst_info_avail);
    return fetch();
}

ItemStep start_conversion()
{
    return {yst_postprocess_queue, convert, ydsr_downloading};
}

ItemStep start_download()
{
    return {yst_download_queue, download, ydsr_downloading};
}

// Takes the item from whatever it has to its delivery. The order matters: a working file that
// still needs conversion is converted first, a missing file is looked for in other places, and
// only what is left goes to yst_finishing.
ItemStep want_finish(eydl_state state, const ItemFacts &facts)
{
    // While something else is running, the wish is refused. If it is being finished already, there
    // is nothing to add.
    if (in_temporary_state(state))
        return {.state = state, .accepted = state == yst_finishing};
    if (state == yst_done && facts.left == Left::nothing) // it is back, and needs no other place
        return {state};
    if (facts.needs_conversion && !facts.is_converted && facts.has_workfile)
        return start_conversion();
    // Nothing lies in the working folder. In this order: the file has been delivered, it can be
    // made of a delivered film, it has yet to be fetched, or it was expected here and is missed.
    if (!facts.has_workfile && !facts.is_converted) {
        if (is_done(facts))
            return {yst_done};
        if (has_film(facts)) // which is wanted otherwise by now
            return start_conversion();
        if (state == yst_info_avail) // so is this, but it has to be fetched
            return start_download();
        return {yst_access_error, miss_workfile, ydsr_io_error, false};
    }
    return {yst_finishing, finish};
}

// Does the least that leads to the file: information if there is none, then delivery or conversion
// of what is there, and a new fetch only at the end. A forced wish skips these savings, but not
// the delivery of a recording.
ItemStep want_download(eydl_state state, const ItemFacts &facts)
{
    if (state == yst_download_queue || state == yst_downloading)
        return {state};
    // A playlist has no media of its own, so its download consists of starting the wanted titles.
    // Without any, the wish is refused.
    if (facts.is_playlist && in_stable_state(state))
        return facts.has_wanted_titles ? ItemStep{yst_downloading, start_titles} : refuse(state);
    if (in_temporary_state(state) || state == yst_ready || state == yst_engine_error ||
        state == yst_info_none)
        return refuse(state);
    if (!facts.has_information)
        return fetch();

    // What a recording has can't be had again, so it is delivered before the next.
    if (facts.has_recording)
        return want_finish(state, facts);
    // Replacing a delivered file needs the user's word. The step isn't accepted, and a wish that
    // comes back forced passes this line. A live stream isn't asked about, as another recording
    // has other content.
    if (is_done(facts) && !facts.is_live && !facts.forced)
        return {state, ask_redownload, ydsr_obstruction_error, false};
    if ((facts.has_workfile || facts.is_converted) && !facts.forced)
        return want_finish(state, facts);
    // A delivered film from which the chosen file can be made spares the fetch.
    return has_film(facts) && !facts.forced ? start_conversion() : start_download();
}

ItemStep want_conversion(eydl_state state, const ItemFacts &facts)
{
    if (state == yst_postprocess_queue || state == yst_postprocessing)
        return {state};
    if (in_temporary_state(state) || state == yst_ready || state == yst_download_failed ||
        (in_info(state) && state != yst_info_avail))
        return refuse(state);
    if (facts.has_workfile || has_film(facts))
        return start_conversion();
    // Without a film to convert, the wish becomes one for the download, except after a stopped
    // download, which a wish for conversion doesn't set going again.
    return state == yst_download_stopped ? refuse(state) : want_download(state, facts);
}

// Nothing is known yet of what it could be.
constexpr eydl_states to_look_at{yst_ready, yst_info_failed, yst_info_none};
// The download goes on from what it has.
constexpr eydl_states to_download{yst_info_avail,       yst_download_stopped,    yst_download_failed,
                                  yst_download_success, yst_postprocess_stopped, yst_postprocess_success};

ItemStep want_all(eydl_state state, const ItemFacts &facts)
{
    // Accepted, unlike in most other rules, so an item that is busy reading its page gets the wish
    // for its file and goes on to the download afterwards.
    if (in_temporary_state(state))
        return {state};
    // A playlist skips this, since want_download() fetches its information itself where that is
    // needed.
    if (to_look_at.contains(state) && !facts.is_playlist)
        return want_information(state, facts);
    const bool can_go_on = to_download.contains(state) || state == yst_done || facts.is_playlist;
    return can_go_on ? want_download(state, facts) : refuse(state);
}

bool goes_on_by_itself(const ItemFacts &facts)
{
    return facts.wish == Wish::file || facts.is_wanted_title;
}

// An item without information waits for the analysis. The others start only if they are wanted,
// and a title in yst_done stays so, because to_download leaves it out.
ItemStep want_title(eydl_state state, const ItemFacts &facts)
{
    if (to_look_at.contains(state))
        return {state, await_analysis};
    // Otherwise it waits for its playlist.
    return to_download.contains(state) && goes_on_by_itself(facts) ? want_download(state, facts)
                                                                   : ItemStep{state};
}

// Done, or to be downloaded.
eydl_state at_rest(const ItemFacts &facts)
{
    return is_done(facts) ? yst_done : yst_info_avail;
}

// After a restart, only an item that was never looked at or one with a recording does something by
// itself. The rest keep their state until they are asked.
ItemStep restore(eydl_state state, const ItemFacts &facts)
{
    if (state == yst_ready)
        return fetch();
    return facts.has_recording ? want_finish(state, facts) : ItemStep{state};
}

// Also used by end_run(), fail_run() and leave_queue(), so that a queued state and its running one
// share a case: yst_download_queue is treated there as yst_downloading.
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
    switch (start_run(state).state) { // a playlist may have answered for its title
    case yst_info_fetching:
        // New information doesn't undo a delivery: an item whose file has arrived returns to
        // yst_done.
        return {at_rest(facts), none, ydsr_ended_without_error};
    case yst_downloading:
        // A stream that has ended gives nothing, without an error.
        if (facts.is_live && !facts.has_workfile)
            return {yst_download_failed, none, ydsr_live_offline};
        // Not the last state. When everyone_told arrives, go_on() starts the conversion or the
        // delivery from here.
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
        if (facts.failure == ydsr_other_film) // which a retry fetches
            return {yst_download_failed, none, facts.failure};
        // Reading the page again has failed, but the film is at hand, so the failure is shown as
        // one of the conversion, from which the file can still be made.
        if (!is_stopped && facts.wish == Wish::file && (facts.has_workfile || has_film(facts)))
            return {yst_postprocess_failed, none, facts.failure}; // the film is there
        return {yst_info_failed, none, facts.failure};
    case yst_downloading:
        return {is_stopped ? yst_download_stopped : yst_download_failed, none, facts.failure};
    case yst_postprocessing:
        return {is_stopped ? yst_postprocess_stopped : yst_postprocess_failed, none, facts.failure};
    case yst_finishing:
        if (is_stopped)
            return {yst_postprocess_stopped, none, facts.failure};
        // The file is intact and only its delivery has failed, so the item returns to the state
        // before it and the user is asked for another target.
        return {facts.is_converted ? yst_postprocess_success : yst_download_success, ask_target,
                facts.failure};
    default:
        return {state};
    }
}

ItemStep leave_queue(eydl_state state, const ItemFacts &facts)
{
    switch (start_run(state).state) {
    case yst_info_fetching:
        // Back to what was known before it queued up: a page that had been read earlier still
        // counts.
        return {facts.has_information ? at_rest(facts) : yst_ready, none, ydsr_user_stopped};
    case yst_downloading:
        return {yst_download_stopped, none, ydsr_user_stopped};
    case yst_postprocessing:
        return {yst_postprocess_stopped, none, ydsr_user_stopped};
    default:
        return {state};
    }
}

// Comes after a run when its result has been announced. Known information leads to the download
// only if the file is wished for, while a finished file is always taken further.
ItemStep go_on(eydl_state state, const ItemFacts &facts)
{
    if (state == yst_info_avail && goes_on_by_itself(facts))
        return want_download(state, facts);
    const bool has_file = state == yst_download_success || state == yst_postprocess_success;
    return has_file ? want_finish(state, facts) : ItemStep{state};
}

// Takes the facts by value because it clears forced in them. Here forced means to start again at
// once, and want_download() would otherwise read it as an order to fetch everything anew.
ItemStep forget_error(eydl_state state, ItemFacts facts)
{
    if (!in_error_state(state))
        return refuse(state);
    const bool restarts = std::exchange(facts.forced, false);
    const bool has_file = facts.has_workfile || facts.is_converted;
    // What has been fetched is kept. For example, a failed conversion with its working file, when
    // forced, passes through want_download() to want_finish(), which queues the conversion again
    // without a fetch.
    if (has_file || state == yst_postprocess_failed)
        return restarts ? want_download(yst_postprocess_stopped, facts) : ItemStep{yst_postprocess_stopped};
    if (state == yst_download_failed && !restarts)
        return {yst_info_avail};
    // The page is read again if reading it was what failed, if it is no longer fresh, or if a live
    // stream broke down. A delivered film makes that needless.
    const bool needs_page = in_info(state) || !facts.is_fresh || (facts.is_live && in_download(state));
    if (needs_page && !has_film(facts))
        return restarts ? fetch() : ItemStep{yst_ready};
    return restarts ? want_download(yst_info_avail, facts) : ItemStep{yst_info_avail};
}

ItemStep change_choices(eydl_state state, const ItemFacts &facts)
{
    const bool is_known = state >= yst_info_avail || facts.left != Left::film;
    // Other choices make the present work useless only in a stable state. A job that is running
    // keeps its state.
    const bool begins_anew = (facts.has_other_plan || is_done(facts)) && in_stable_state(state) && is_known;
    return {begins_anew || state == yst_info_avail || state == yst_done ? at_rest(facts) : state};
}

ItemStep settle_titles(eydl_state state, const ItemFacts &facts)
{
    if (state == yst_downloading)
        return {is_done(facts) ? yst_done : yst_download_stopped};
    // Goes both ways: a finished playlist is reopened when not all of it has arrived, and a
    // waiting one is closed when it has.
    if (state == yst_done || state == yst_info_avail)
        return {at_rest(facts)};
    return {state == yst_download_stopped && is_done(facts) ? yst_done : state};
}

// Whatever was tried while it was away.
ItemStep look_for_file(eydl_state state, const ItemFacts &facts)
{
    // A file that is found again closes any stable state, while a yst_done without its file falls
    // back to yst_info_avail through at_rest().
    const bool is_back = in_stable_state(state) && facts.left == Left::nothing;
    return {is_back || state == yst_info_avail || state == yst_done ? at_rest(facts) : state};
}

ItemStep step_after(eydl_state state, ItemEvent event, const ItemFacts &facts)
{
    // Has no default, so that a compiler with such warnings points out an event without a case.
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
    case ItemEvent::opened:
        return {facts.has_information ? at_rest(facts) : yst_ready};
    case ItemEvent::restored:
        return restore(state, facts);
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
    // Comes from MediaWork::download() in yst_downloading. The item goes to yst_info_queue,
    // wish_after() keeps Wish::file, and after the reading everyone_told leads it back to the
    // download.
    case ItemEvent::information_expired:
        return fetch();
    case ItemEvent::film_lost:
        return start_download();
    // MediaWork::finish() sends this when the site refused a format but a delivered film can
    // replace it.
    case ItemEvent::film_suffices:
        return start_conversion();
    case ItemEvent::title_joined:
        // A title has joined a playlist that may have been finished already, so it goes back to
        // yst_downloading. During a job the state stays.
        return in_stable_state(state) ? ItemStep{yst_downloading, go_on_with_titles} : ItemStep{state};
    case ItemEvent::title_started:
        return {in_stable_state(state) ? yst_downloading : state};
    case ItemEvent::titles_settled:
        return settle_titles(state, facts);
    case ItemEvent::target_given_up:
        // The question may have been open for long, and the download may have gone on.
        if (in_temporary_state(state) || state == yst_done)
            return {state};
        return {yst_postprocess_stopped, none, ydsr_user_stopped};
    case ItemEvent::everyone_told:
        return go_on(state, facts);
    case ItemEvent::error_forgotten:
        return forget_error(state, facts);
    case ItemEvent::request_changed:
        return {in_error_state(state) ? yst_ready : state};
    case ItemEvent::choices_changed:
        return change_choices(state, facts);
    case ItemEvent::final_file_named:
        return {in_stable_state(state) && state >= yst_info_avail ? yst_done : state};
    case ItemEvent::file_looked_for:
        return look_for_file(state, facts);
    }
    return {state};
}

// The wish decides whether an item goes on by itself after its next run. It is judged by the
// finished step, since a refused wish must not count and a delivered item has nothing left to wish
// for.
Wish wish_after(eydl_state state, ItemEvent event, const ItemFacts &facts, const ItemStep &step)
{
    const Wish wish = facts.wish;
    if (step.state == yst_done)
        return Wish::rest;
    switch (event) {
    case ItemEvent::download_wanted:
    case ItemEvent::conversion_wanted:
    case ItemEvent::finish_wanted:
    case ItemEvent::autostart_wanted:
    case ItemEvent::title_joined:
        return step.accepted ? Wish::file : wish;
    case ItemEvent::information_expired:
        return in_download(state) ? Wish::file : wish;
    case ItemEvent::run_succeeded: // a playlist without chosen titles waits for some
        return facts.is_playlist && !facts.has_wanted_titles && wish == Wish::file ? Wish::rest : wish;
    case ItemEvent::run_failed:
        // After a stop by the user the item must not start again by itself. After another failure
        // the wish stays, so a retry can still lead to the file.
        return facts.failure == ydsr_user_stopped ? held(wish) : wish;
    case ItemEvent::error_forgotten: {
        // Starting again renews the wish for the file if a download had failed or the item is past
        // its information. Otherwise only the page was wanted.
        const bool goes_on = state == yst_download_failed || !in_info(step.state);
        return facts.forced && step.accepted && goes_on ? Wish::file : held(wish);
    }
    case ItemEvent::choices_changed: // then it waits for the user
        return in_error_state(state) && !in_error_state(step.state) ? held(wish) : wish;
    case ItemEvent::titles_settled:
        return state == yst_downloading ? held(wish) : wish;
    case ItemEvent::left_queue:
    case ItemEvent::target_given_up:
        return held(wish);
    default:
        return wish;
    }
}

} // namespace

Wish held(Wish wish)
{
    // Where nothing was wished for, there is nothing to hold back.
    return wish == Wish::rest ? wish : Wish::held;
}

ItemStep next_step(eydl_state state, ItemEvent event, const ItemFacts &facts)
{
    ItemStep step = step_after(state, event, facts);
    // The file that was missed may have come back with its drive meanwhile.
    const bool is_cut_off = event == ItemEvent::run_failed || event == ItemEvent::left_queue;
    // A new download that fails or is cancelled doesn't take away the file that was delivered
    // before. The whole step is replaced, so its reason and action go too, and this has to come
    // before wish_after(), which then sets the wish to rest.
    if (is_cut_off && !in_info(state) && facts.left == Left::nothing && !facts.is_live)
        step = {yst_done};
    step.wish = wish_after(state, event, facts, step);
    return step;
}
