/*
 * Checks next_step, which turns a state, an event and the facts about an item into the next state,
 * an action, a wish and whether the event was accepted. One table follows items through asking the
 * page, downloading, converting and finishing, and compares state, action and acceptance. A second
 * looks only at the wish, by which an item goes on by itself. The last test sends events to every
 * state at work and expects it to stay. Nothing is carried from one row to the next, so each row
 * brings all the facts it rests on.
 */
#include "core/types/enum_names.h"
#include "engine/item/next_step.h"

#include <gtest/gtest.h>

namespace {

using enum ItemEvent;
using enum ItemAction;

// One row of the first table: what goes in, then what must come out. The fields are filled by
// position, so their order is that of the rows below.
struct Case {
    const char *story;
    eydl_state state;
    // For run_failed the reason counts as much as the event: from yst_downloading,
    // ydsr_user_stopped leads to yst_download_stopped and ydsr_other_film to yst_download_failed.
    // If the finished file is there after all, as with Left::nothing, the same stop leads to
    // yst_done.
    ItemEvent event;
    // Facts that a row leaves out keep their defaults, so those it names are the ones that count.
    // A working file with needs_conversion goes to yst_postprocess_queue; with is_converted
    // besides, it goes to yst_finishing and isn't converted twice.
    ItemFacts facts;
    // May depend on the facts alone: left_queue takes yst_info_queue back to yst_ready for a new
    // item, but to yst_info_avail for a known one.
    eydl_state next;
    // Rows that end with the next state expect no action. One that is refused without an action
    // must still write none, to reach the last field.
    ItemAction action = none;
    // Is independent of the other two results. A refused event may still change the state and ask
    // for an action, as when a missing working file leads to yst_access_error and miss_workfile;
    // an accepted one may change nothing, as when information is wanted that is already being
    // fetched.
    bool accepted = true;
};

// Formats are known and their addresses still usable. Rows about stale addresses can't use it and
// set has_information alone: a finished item asked for information then goes to yst_info_queue,
// where a fresh one is refused and goes to yst_info_avail.
const ItemFacts known{.has_information = true, .is_fresh = true};

// Neighbouring rows often differ in one fact, which shows what decides. After yst_download_failed,
// error_forgotten with forced and is_fresh downloads at once; without is_fresh it asks the page
// first; without forced it only goes back to yst_info_avail. In the same way download_wanted on a
// finished file asks first, and goes to yst_download_queue once forced is set. Left::other_file
// turns a download into a conversion of the film that is there, until film_lost says that it has
// gone.
const Case cases[] = {
    {"a new address is looked at", yst_ready, information_wanted, {}, yst_info_queue, fetch_information},
    {"once is enough", yst_info_fetching, information_wanted, {}, yst_info_fetching},
    {"what is fresh stays", yst_done, information_wanted, known, yst_info_avail, none, false},
    {"what is old does not",
     yst_done,
     information_wanted,
     {.has_information = true},
     yst_info_queue,
     fetch_information},
    {"a download is not disturbed", yst_downloading, information_wanted, known, yst_downloading, none, false},

    {"known formats are downloaded", yst_info_avail, download_wanted, known, yst_download_queue, download},
    {"without any, the page is asked first",
     yst_info_failed,
     download_wanted,
     {},
     yst_info_queue,
     fetch_information},
    {"a finished file is not replaced without a question",
     yst_done,
     download_wanted,
     {.has_information = true, .left = Left::nothing},
     yst_done,
     ask_redownload,
     false},
    {"with the answer it is",
     yst_done,
     download_wanted,
     {.forced = true, .has_information = true, .left = Left::nothing},
     yst_download_queue,
     download},
    {"a stopped download goes on without a question",
     yst_download_stopped,
     download_wanted,
     {.has_information = true, .wish = Wish::held},
     yst_download_queue,
     download},

    {"what a finished film holds is taken from there",
     yst_info_avail,
     download_wanted,
     {.has_information = true, .left = Left::other_file},
     yst_postprocess_queue,
     convert},
    {"also after a failure, though the addresses are stale",
     yst_download_failed,
     error_forgotten,
     {.forced = true, .has_information = true, .left = Left::other_file},
     yst_postprocess_queue,
     convert},
    {"unless it has gone",
     yst_postprocessing,
     film_lost,
     {.left = Left::other_file},
     yst_download_queue,
     download},
    {"a failure leaves a way back to the film",
     yst_info_failed,
     choices_changed,
     {.has_information = true, .left = Left::nothing, .has_other_plan = true},
     yst_done},

    {"a recording that was cut off is not recorded over",
     yst_info_avail,
     download_wanted,
     {.has_information = true, .is_live = true, .has_workfile = true, .has_recording = true},
     yst_finishing,
     finish},
    {"nor is it forgotten at the next start",
     yst_info_avail,
     restored,
     {.has_information = true, .is_live = true, .has_workfile = true, .has_recording = true},
     yst_finishing,
     finish},
    {"a live stream that gave nothing is offline",
     yst_downloading,
     run_succeeded,
     {.is_live = true},
     yst_download_failed},
    {"what the container refuses is converted",
     yst_download_success,
     everyone_told,
     {.has_information = true, .has_workfile = true, .needs_conversion = true},
     yst_postprocess_queue,
     convert},
    {"what it takes is finished",
     yst_download_success,
     everyone_told,
     {.has_workfile = true},
     yst_finishing,
     finish},
    {"what is still to be converted is never delivered",
     yst_postprocess_failed,
     finish_wanted,
     {.forced = true, .has_workfile = true, .needs_conversion = true},
     yst_postprocess_queue,
     convert},
    {"a whole working file is not fetched again",
     yst_info_avail,
     download_wanted,
     {.has_information = true, .has_workfile = true},
     yst_finishing,
     finish},
    {"a working file that is gone is told",
     yst_download_success,
     finish_wanted,
     {},
     yst_access_error,
     miss_workfile,
     false},
    {"what was made of a finished film is of no use once another is chosen",
     yst_info_avail,
     finish_wanted,
     {.left = Left::other_file},
     yst_postprocess_queue,
     convert},
    {"a question about its place may be answered once the film is wanted otherwise",
     yst_info_avail,
     finish_wanted,
     {.has_information = true},
     yst_download_queue,
     download},
    {"or once its drive is back",
     yst_done,
     finish_wanted,
     {.left = Left::nothing, .has_workfile = true},
     yst_done},
    {"a failed move leaves the file for another try",
     yst_finishing,
     run_failed,
     {.needs_conversion = true, .is_converted = true},
     yst_postprocess_success,
     ask_target},

    {"who gives up the place of the file has stopped the download",
     yst_postprocess_success,
     target_given_up,
     {},
     yst_postprocess_stopped},
    {"and may think better of it, without another conversion",
     yst_postprocess_stopped,
     autostart_wanted,
     {.has_information = true, .has_workfile = true, .needs_conversion = true, .is_converted = true},
     yst_finishing,
     finish},

    {"another film on the page is fetched by the next try only",
     yst_info_fetching,
     run_failed,
     {.failure = ydsr_other_film},
     yst_download_failed},
    {"a stop is no failure",
     yst_downloading,
     run_failed,
     {.failure = ydsr_user_stopped},
     yst_download_stopped},
    {"nor is it for a conversion",
     yst_postprocessing,
     run_failed,
     {.failure = ydsr_user_stopped},
     yst_postprocess_stopped},
    {"a program that never ran has failed too",
     yst_download_queue,
     run_failed,
     {.failure = ydsr_generic_error},
     yst_download_failed},
    {"a new item leaves the queue as it came", yst_info_queue, left_queue, {}, yst_ready},
    {"a conversion that waits is stopped", yst_postprocess_queue, left_queue, known, yst_postprocess_stopped},
    {"a known one too", yst_info_queue, left_queue, known, yst_info_avail},

    {"autostart downloads what is known",
     yst_info_avail,
     everyone_told,
     {.has_information = true, .wish = Wish::file},
     yst_download_queue,
     download},
    {"and nothing else does", yst_info_avail, everyone_told, known, yst_info_avail},
    {"a chosen title waits for its playlist", yst_info_avail, title_wanted, known, yst_info_avail},

    {"it begins with one that goes on by itself",
     yst_done,
     title_joined,
     {.is_playlist = true},
     yst_downloading,
     go_on_with_titles},

    {"a failed download tries again",
     yst_download_failed,
     error_forgotten,
     {.forced = true, .has_information = true, .is_fresh = true},
     yst_download_queue,
     download},
    {"with new addresses where the old are stale",
     yst_download_failed,
     error_forgotten,
     {.forced = true, .has_information = true},
     yst_info_queue,
     fetch_information},
    {"or waits to", yst_download_failed, error_forgotten, known, yst_info_avail},
    {"a conversion that is no longer needed is left out",
     yst_postprocess_failed,
     error_forgotten,
     {.forced = true, .has_information = true, .has_workfile = true},
     yst_finishing,
     finish},

    {"a file that is back needs no download, whatever was tried meanwhile",
     yst_download_stopped,
     file_looked_for,
     {.has_information = true, .left = Left::nothing, .wish = Wish::held},
     yst_done},
    {"nor does one that came back while it was fetched again",
     yst_downloading,
     run_failed,
     {.has_information = true, .left = Left::nothing, .wish = Wish::file, .failure = ydsr_user_stopped},
     yst_done},
    {"one that is away leaves it to the user",
     yst_done,
     file_looked_for,
     {.has_information = true, .left = Left::away},
     yst_done},
    {"there is no error to forget", yst_done, error_forgotten, known, yst_done, none, false},
};

TEST(NextStep, FollowsFromStateEventAndFacts)
{
    // A row that fails doesn't end the loop, so one run shows every transition that a change has
    // touched.
    for (const Case &c : cases) {
        // Names the row in each of the three messages below, which would otherwise all point to
        // the same lines.
        SCOPED_TRACE(c.story);
        const ItemStep step = next_step(c.state, c.event, c.facts);
        // Compared by name, so that a failure prints the states readably and not as numbers.
        EXPECT_EQ(ydl_state_name(step.state).toStdString(), ydl_state_name(c.next).toStdString());
        EXPECT_EQ(int(step.action), int(c.action));
        EXPECT_EQ(step.accepted, c.accepted);
    }
}

// The wish outlives a single step and decides what happens later: in the first table,
// everyone_told starts a download from yst_info_avail with Wish::file and does nothing without it.
// A stop by the user must therefore turn file into held, or the item would start again by itself,
// while a network error leaves file as it is.
TEST(NextStep, TellsWhetherItGoesOnByItself)
{
    const struct {
        const char *story;
        eydl_state state;
        ItemEvent event;
        // Holds the wish before the event, where there is one. The constant known names none, yet
        // a running download whose addresses expire still comes out with Wish::file.
        ItemFacts facts;
        // The wish after the event. Forgetting an error can move it either way: with forced from
        // held to file, without it from file to held.
        Wish wish;
    } wishes[] = {
        {"who asks for a download wants the file", yst_info_avail, download_wanted, known, Wish::file},
        {"unless that can't be had", yst_ready, download_wanted, {}, Wish::rest},
        {"the file ends it", yst_finishing, run_succeeded, {.wish = Wish::file}, Wish::rest},
        {"a failure doesn't",
         yst_downloading,
         run_failed,
         {.wish = Wish::file, .failure = ydsr_net_error},
         Wish::file},
        {"a stop holds it",
         yst_downloading,
         run_failed,
         {.wish = Wish::file, .failure = ydsr_user_stopped},
         Wish::held},
        {"in the queue, too", yst_download_queue, left_queue, {.wish = Wish::file}, Wish::held},
        {"it outlives addresses that run out", yst_downloading, information_expired, known, Wish::file},
        {"another try wants the file, though the page comes first",
         yst_download_failed,
         error_forgotten,
         {.forced = true, .has_information = true, .wish = Wish::held},
         Wish::file},
        {"a forgotten error waits for the user",
         yst_download_failed,
         error_forgotten,
         {.has_information = true, .is_fresh = true, .wish = Wish::file},
         Wish::held},
        {"of a playlist the titles are chosen first",
         yst_info_fetching,
         run_succeeded,
         {.is_playlist = true, .wish = Wish::file},
         Wish::rest},
        {"unless some were while it was read again",
         yst_info_fetching,
         run_succeeded,
         {.is_playlist = true, .has_wanted_titles = true, .wish = Wish::file},
         Wish::file},
    };
    // Only the wish is compared here, not the state or the action that come with it.
    for (const auto &[story, state, event, facts, wish] : wishes)
        EXPECT_EQ(int(next_step(state, event, facts).wish), int(wish)) << story;
}

// Nothing that runs or waits may be forgotten, and no event may take it by surprise.
TEST(NextStep, WorkInProgressEndsOnlyByItsEnd)
{
    // Goes through the enum itself and not through a list of states, so that one added later is
    // tested as well.
    for (const auto &state : type_info<eydl_state>().enumerators) {
        const auto at_work = eydl_state(state.value);
        // A state at rest may well be moved by these events, as the first table shows.
        if (!in_temporary_state(at_work))
            continue;
        // Left out are events that may end or redirect the work, such as run_succeeded,
        // run_failed, left_queue and film_lost. The list is kept by hand, so a new event that must
        // not disturb work has to be added. Only the state is compared, since acceptance differs:
        // yst_info_fetching accepts information_wanted, yst_downloading refuses it.
        for (ItemEvent event :
             {information_wanted, download_wanted, conversion_wanted, finish_wanted, autostart_wanted,
              title_wanted, everyone_told, error_forgotten, final_file_named, target_given_up,
              choices_changed, request_changed, restored, file_looked_for})
            EXPECT_EQ(next_step(at_work, event, known).state, at_work)
                << state.name.data() << ' ' << int(event);
    }
}

} // namespace
