#include "core/types/enum_names.h"
#include "engine/diagnosis/retry.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

using enum RetryAction;

QList<TrawLogEntry> log_of(const char *output)
{
    return classify_output_lines(QString::fromUtf8(output).split(u'\n'), source_ydl, true, yst_downloading,
                                 0);
}

constexpr auto no_document = "ERROR: Unable to download webpage: timed out";
constexpr auto refused = "ERROR: unable to download video data: HTTP Error 403: Forbidden";
constexpr auto forbidden_page = "ERROR: Unable to download webpage: HTTP Error 403: Forbidden";
constexpr auto gone = "ERROR: unable to download video data: HTTP Error 404: Not Found";
constexpr auto cut = "ERROR: \n[download] Got error: 5 bytes read, 7 more expected";
constexpr auto lost_piece =
    "ERROR: [download] Got error: HTTP Error 403: Forbidden. Giving up after 4 retries";
constexpr auto other_formats = "ERROR: [generic] film: Requested format is not available. Use --list-formats";
constexpr auto web_page = "ERROR: The site has sent a web page in place of the media";
constexpr auto other_film = "ERROR: The page shows something else now";
constexpr auto no_program = "ERROR: embedded null byte";
constexpr auto damaged =
    "ERROR: Postprocessing: file:/temp/id.f0.mp4: Invalid data found when processing input";
constexpr auto too_busy = "ERROR: Unable to download webpage: HTTP Error 429: Too Many Requests";
constexpr auto overloaded = "ERROR: Unable to download webpage: HTTP Error 503: Overload";

struct Case {
    const char *story;
    const char *output;
    FailedRun run;
    RetryAction action;
    bool begins_anew = false;
    std::optional<eydl_download_stop_reason> reason = {};
};

const Case cases[] = {
    {"a dead network is tried once more", no_document, {}, run_again},
    {"and then no longer", no_document, {.runs = 1}, give_up},
    {"when the user tries again, so do we", no_document, {.restarts = 3}, run_again},
    {"though not for ever", no_document, {.restarts = 4}, give_up},
    {"an address out of a document may have run out", refused, {.had_document = true}, ask_page},
    {"and the whole document with it",
     refused,
     {.information_is_obsolete = true, .had_document = true},
     refresh_information},
    {"a refusal may pass", refused, {.runs = 3}, run_again},
    {"with new addresses where the old are stale",
     refused,
     {.runs = 3, .information_is_obsolete = true},
     refresh_information},
    {"or may not", refused, {.runs = 4}, give_up},
    {"a busy site is asked again", too_busy, {.runs = 2}, run_again},
    {"a few times", too_busy, {.runs = 3}, give_up},
    {"as is one that is overloaded", overloaded, {.runs = 2}, run_again},

    {"one refusal may pass while another film comes from there", overloaded, {.has_rival = true}, run_again},
    {"a site that allows one connection is left to the download that has it",
     too_busy,
     {.idle_runs = 2, .has_rival = true, .waits = 50, .fetches_media = true},
     await_rival},
    {"also where its page is asked for", overloaded, {.runs = 1, .has_rival = true}, await_rival},
    {"also where a film is looked at",
     forbidden_page,
     {.has_rival = true, .asks_for_file = true},
     await_rival},
    {"unless its list may have a newer address",
     forbidden_page,
     {.has_rival = true, .asks_for_file = true, .may_have_moved = true},
     give_up},
    {"but a page that refuses mostly wants a login", forbidden_page, {.has_rival = true}, give_up},
    {"in whatever way it refuses the next",
     refused,
     {.idle_runs = 2, .has_rival = true, .fetches_media = true},
     await_rival},
    {"unless that may mean something else",
     refused,
     {.idle_runs = 2, .has_rival = true, .waits = 3, .fetches_media = true},
     run_again},

    {"a download that brings something goes on for as long as it takes",
     too_busy,
     {.runs = 100, .idle_runs = 1, .fetches_media = true},
     run_again},
    {"a broken connection is taken up again", cut, {.runs = 100, .fetches_media = true}, run_again},
    {"the pieces of a stream may have new addresses",
     lost_piece,
     {.runs = 100, .fetches_media = true},
     run_again},
    {"but not if none comes by them", lost_piece, {.idle_runs = 2, .fetches_media = true}, give_up},
    {"yt-dlp leaves a stream to another program, which must not see its secrets",
     no_program,
     {.fetches_media = true},
     ask_sources},
    {"a recording lacks what the site has told its page",
     "",
     {.fetches_media = true, .can_go_on = false, .lacks_sources = true},
     ask_sources},
    {"else a recording that fails has ended", cut, {.fetches_media = true, .can_go_on = false}, give_up},
    {"a file that breaks off goes on from there", "", {.fetches_media = true, .breaks_off = true}, run_again},
    {"unless nothing more comes", "", {.idle_runs = 1, .fetches_media = true, .breaks_off = true}, give_up},
    {"a full disk stays full",
     damaged,
     {.fetches_media = true, .lacks_room = true},
     give_up,
     false,
     ydsr_disk_full},
    {"a page in place of the film mostly wants a login",
     web_page,
     {.had_document = true, .fetches_media = true},
     give_up},
    {"damaged files are fetched anew", damaged, {.fetches_media = true}, run_again, true},
    {"for what the site no longer has in that format the page is read",
     other_formats,
     {.fetches_media = true, .has_part = true},
     refresh_information},
    {"but not for ever", other_formats, {.restarts = 4, .fetches_media = true, .has_part = true}, give_up},
    {"as for another film", other_film, {.fetches_media = true}, refresh_information},
    {"a format that is named in vain has a twin",
     gone,
     {.fetches_media = true, .has_twin = true, .has_others = true},
     take_twin},
    {"or others, from which the user chooses",
     gone,
     {.fetches_media = true, .has_others = true},
     give_up,
     false,
     ydsr_incomplete},
    {"or none", gone, {.fetches_media = true}, give_up},
};

TEST(ChooseRetry, FollowsFromWhatWasSaidAndWhatIsLeft)
{
    for (const Case &c : cases) {
        SCOPED_TRACE(c.story);
        FailedRun run = c.run;
        run.raw_log = log_of(c.output);
        const Retry retry = choose_retry(run);
        EXPECT_EQ(int(retry.action), int(c.action));
        EXPECT_EQ(retry.begins_anew, c.begins_anew);
        EXPECT_EQ(retry.reason, c.reason);
    }
}

TEST(ChooseRetry, AnOutageOfTwoMinutesIsWaitedOut)
{
    FailedRun run{.raw_log = log_of(cut), .fetches_media = true};
    for (const bool reconnects : {false, true}) { // as a stream in pieces does, but not to its page
        run.reconnects = reconnects;
        std::chrono::seconds waited{0};
        for (run.idle_runs = 0; choose_retry(run).action == run_again; ++run.idle_runs)
            waited += choose_retry(run).delay;
        EXPECT_GE(waited, 120s);
        EXPECT_LE(waited, 150s);
    }
}

TEST(ChooseRetry, ABusySiteIsLeftAloneForAWhile)
{
    const QList<TrawLogEntry> log = log_of(too_busy);
    EXPECT_GE(choose_retry({log}).delay, 10s);
    EXPECT_GT(choose_retry({.raw_log = log, .runs = 1}).delay, choose_retry({log}).delay);
}

} // namespace
