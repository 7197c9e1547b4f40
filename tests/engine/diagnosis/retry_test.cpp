#include "core/types/enum_names.h"
#include "engine/diagnosis/retry.h"
#include "engine/model/progress_bloc.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

void PrintTo(eydl_download_stop_reason reason, std::ostream *out); // as everywhere in this program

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
constexpr auto page_is_gone = "ERROR: [generic] Unable to download webpage: HTTP Error 404: Not Found";
constexpr auto closed = "ERROR: [site] Unable to download webpage: HTTP Error 401: Basic authentication";
constexpr auto wants_own_login = "ERROR: [site] Unable to download webpage: HTTP Error 401: Unauthorized";
constexpr auto robot_check = "ERROR: [youtube] 1: Sign in to confirm you’re not a bot";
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
constexpr auto later = "ERROR: [youtube] 1: An error occurred. Please try again later.";
constexpr auto overloaded = "ERROR: Unable to download webpage: HTTP Error 503: Overload";

struct Case {
    const char *story;
    const char *output;
    FailedRun run;
    RetryAction action;
    Tried tried = {};
    bool begins_anew = false;
    std::optional<eydl_download_stop_reason> reason = {};
};

const Case cases[] = {
    {"a server that says nothing is asked once more", no_document, {}, run_again},
    {"and then no longer", no_document, {}, give_up, {.runs = 1}},
    {"when the user tries again, so do we", no_document, {}, run_again, {.restarts = 3}},
    {"though not for ever", no_document, {}, give_up, {.restarts = 4}},
    {"an address out of a document may have run out", refused, {.had_document = true}, ask_page},
    {"and the whole document with it",
     refused,
     {.information_is_obsolete = true, .had_document = true},
     refresh_information},
    {"a refusal may pass", refused, {}, run_again, {.runs = 3}},
    {"with new addresses where the old are stale",
     refused,
     {.information_is_obsolete = true},
     refresh_information,
     {.runs = 3}},
    {"or may not", refused, {}, give_up, {.runs = 4}},
    {"a busy site is asked again", later, {}, run_again, {.runs = 2}},
    {"a few times", later, {}, give_up, {.runs = 3}},
    {"as is one that is overloaded", overloaded, {}, run_again, {.runs = 2}},

    {"one that counts requests may want an hour's rest", too_busy, {}, await_limit, {.runs = 3}},
    {"but not more", too_busy, {}, give_up, {.limit = QDeadlineTimer(0)}},
    {"nor where no row would tell", too_busy, {.is_unseen = true}, give_up, {.runs = 3}},

    {"one refusal may pass while another film comes from there", overloaded, {.has_rival = true}, run_again},
    {"a site that allows one connection is left to the download that has it",
     too_busy,
     {.has_rival = true, .fetches_media = true},
     await_rival,
     {.idle_runs = 2, .waits = 50}},
    {"also where its page is asked for", overloaded, {.has_rival = true}, await_rival, {.runs = 1}},
    {"also where a film is looked at",
     forbidden_page,
     {.has_rival = true, .asks_for_file = true},
     await_rival},
    {"unless its list may have a newer address",
     forbidden_page,
     {.has_rival = true, .is_listed = true, .asks_page = true, .asks_for_file = true},
     ask_list},
    {"but a page that refuses mostly wants a login", forbidden_page, {.has_rival = true}, give_up},
    {"in whatever way it refuses the next",
     refused,
     {.has_rival = true, .fetches_media = true},
     await_rival,
     {.idle_runs = 2}},
    {"unless that may mean something else",
     refused,
     {.has_rival = true, .fetches_media = true},
     run_again,
     {.idle_runs = 2, .waits = 3}},

    {"a download that brings something goes on for as long as it takes",
     too_busy,
     {.fetches_media = true},
     run_again,
     {.runs = 100, .limit = QDeadlineTimer(0)}},
    {"a broken connection is taken up again", cut, {.fetches_media = true}, run_again, {.runs = 100}},
    {"the pieces of a stream may have new addresses",
     lost_piece,
     {.fetches_media = true},
     run_again,
     {.runs = 100}},
    {"but not if none comes by them", lost_piece, {.fetches_media = true}, give_up, {.idle_runs = 2}},
    {"yt-dlp leaves a stream to another program, which must not see its secrets",
     no_program,
     {.fetches_media = true},
     ask_sources},
    {"a recording lacks what the site has told its page",
     "",
     {.can_go_on = false, .fetches_media = true, .lacks_sources = true},
     ask_sources},
    {"else a recording that fails has ended", cut, {.can_go_on = false, .fetches_media = true}, give_up},
    {"a file that breaks off goes on from there", "", {.fetches_media = true, .breaks_off = true}, run_again},
    {"unless nothing more comes", "", {.fetches_media = true, .breaks_off = true}, give_up, {.idle_runs = 1}},
    {"a full disk stays full",
     damaged,
     {.fetches_media = true, .lacks_room = true},
     give_up,
     {},
     false,
     ydsr_disk_full},
    {"a page in place of the film may come where the address has run out",
     web_page,
     {.had_document = true, .fetches_media = true},
     refresh_information},
    {"else it mostly wants a login", web_page, {.fetches_media = true}, give_up},
    {"damaged files are fetched anew", damaged, {.fetches_media = true}, run_again, {}, true},
    {"for what the site no longer has in that format the page is read",
     other_formats,
     {.fetches_media = true, .has_part = true},
     refresh_information},
    {"but not for ever",
     other_formats,
     {.fetches_media = true, .has_part = true},
     give_up,
     {.restarts = 4},
     false,
     ydsr_incomplete},
    {"as for another film", other_film, {.fetches_media = true}, refresh_information},
    {"a format that is named in vain has a twin",
     gone,
     {.fetches_media = true, .has_twin = true, .has_others = true},
     take_twin},
    {"or others, from which the user chooses",
     gone,
     {.fetches_media = true, .has_others = true},
     give_up,
     {},
     false,
     ydsr_incomplete},
    {"or none", gone, {.fetches_media = true}, give_up},

    {"a robot check is answered with another command line",
     robot_check,
     {.had_document = true},
     change_client},
    {"once; then only the browser may know better",
     robot_check,
     {.asks_page = true, .has_browser = true},
     ask_browser,
     {.extra_params = {QString(antibot_parameter)}}},
    {"a login goes as HTTP has it where the server wants that",
     closed,
     {.has_login = true, .is_listed = true, .asks_page = true},
     log_in},
    {"also to a live stream", closed, {.can_go_on = false, .has_login = true}, log_in},
    {"but no recording is given up for that",
     closed,
     {.can_go_on = false, .has_login = true, .fetches_media = true, .has_part = true},
     give_up},
    {"unless it has got nothing",
     closed,
     {.can_go_on = false, .has_login = true, .fetches_media = true},
     log_in},
    {"and not twice", closed, {.has_login = true}, give_up, {.asks_for_basic = true}},
    {"nor without one", closed, {}, give_up},
    {"nor to who wants it in another way", wants_own_login, {.has_login = true}, give_up},
    {"who has lost its address asks its list",
     page_is_gone,
     {.is_listed = true, .asks_page = true},
     ask_list},
    {"which tells no more than it knows",
     page_is_gone,
     {.is_listed = true, .asks_page = true},
     give_up,
     {.list = true}},
    {"then the browser is asked",
     forbidden_page,
     {.is_listed = true, .asks_page = true, .has_browser = true},
     ask_browser,
     {.list = true}},
    {"once", forbidden_page, {.asks_page = true, .has_browser = true}, give_up, {.browser = true}},
    {"a film that only its list knows is looked for there",
     refused,
     {.had_document = true, .is_listed = true, .is_on_page_of_list = true, .fetches_media = true},
     refresh_information},
    {"unless that was just done, and then nobody asks the page for any film",
     refused,
     {.had_document = true,
      .is_listed = true,
      .is_on_page_of_list = true,
      .list_is_new = true,
      .fetches_media = true},
     run_again},
};

TEST(ChooseRetry, FollowsFromWhatWasSaidAndWhatIsLeft)
{
    for (const Case &c : cases) {
        SCOPED_TRACE(c.story);
        FailedRun run = c.run;
        run.raw_log = log_of(c.output);
        const Retry retry = choose_retry(run, c.tried);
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
        for (Tried tried; choose_retry(run, tried).action == run_again; ++tried.idle_runs)
            waited += choose_retry(run, tried).delay;
        EXPECT_GE(waited, 120s);
        EXPECT_LE(waited, 150s);
    }
}

TEST(ChooseRetry, WhatNobodyCouldBeAskedForWaits)
{
    struct Absence {
        const char *output;
        bool is_of_network;
    };
    // Of both versions of yt-dlp, with the network taken away in different ways.
    constexpr Absence absences[] = {
        {"ERROR: [generic] None: Unable to download webpage: <urlopen error [Errno -3] Temporary failure in "
         "name resolution> (caused by URLError(gaierror(-3, 'Temporary failure in name resolution')))",
         true},
        {"ERROR: [download] Got error: <urlopen error [Errno 101] Network is unreachable>. Giving up after 2 "
         "retries",
         true},
        {"ERROR: [generic] None: Unable to download webpage: <urlopen error [Errno 113] No route to host> "
         "(caused by URLError(OSError(113, 'No route to host')))",
         true},
        {"ERROR: [download] Got error: <urlopen error timed out>. Giving up after 2 retries", false},
        {"ERROR: [generic] None: Unable to download webpage: <urlopen error [Errno 111] Connection refused> "
         "(caused by URLError(ConnectionRefusedError(111, 'Connection refused')))",
         false},
        {"ERROR: [generic] None: Unable to download webpage: <urlopen error [Errno -2] Name or service not "
         "known> (caused by URLError(gaierror(-2, 'Name or service not known')))",
         false},
        {"ERROR: [generic] None: Unable to download webpage: timed out (caused by TimeoutError('timed out'))",
         false},
    };
    for (const auto &[output, is_of_network] : absences) {
        SCOPED_TRACE(output);
        // The address may be wrong; but who has served us once is only away.
        const FailedRun unknown{.raw_log = log_of(output)};
        EXPECT_EQ(choose_retry(unknown, {.runs = 4}).action, is_of_network ? await_network : give_up);
        FailedRun known{.raw_log = log_of(output), .was_served = true, .has_rival = true};
        EXPECT_EQ(choose_retry(known, {.runs = 4}).action, await_network);
        known.fetches_media = true;
        EXPECT_EQ(choose_retry(known, {}).action, run_again) << "more was just coming";
        Tried tried{.idle_runs = 50};
        EXPECT_EQ(choose_retry(known, tried).action, await_network);
        note_retry(tried, await_network);
        EXPECT_EQ(tried.idle_runs, 0) << "what fails later for another reason has all its tries";
        known.has_part = true;
        known.can_go_on = false;
        EXPECT_EQ(choose_retry(known, tried).action, give_up) << "no recording is given up for that";
    }
}

TEST(ChooseRetry, ASiteWhoseOwnServerIsAwayHasAnswered)
{
    const FailedRun run{.raw_log =
                            log_of("ERROR: Unable to download webpage: HTTP Error 522: Connection timed out"),
                        .was_served = true};
    EXPECT_EQ(choose_retry(run, {.runs = 4}).action, give_up);
}

TEST(ChooseRetry, ABusySiteIsLeftAloneForAWhile)
{
    const FailedRun run{log_of(later)};
    EXPECT_GE(choose_retry(run, {}).delay, 10s);
    EXPECT_GT(choose_retry(run, {.runs = 1}).delay, choose_retry(run, {}).delay);
}

TEST(ChooseRetry, ALimitOfAnHourIsWaitedOut)
{
    Tried tried;
    note_retry(tried, await_limit);
    ASSERT_TRUE(tried.limit);
    EXPECT_GT(tried.limit->remainingTimeAsDuration(), 1h);
    note_retry(tried, run_again); // something else has happened since
    EXPECT_FALSE(tried.limit);
}

// Or a download would try one way for ever.
TEST(ChooseRetry, WhatWasChosenCountsAsTried)
{
    const FailedRun runs[] = {
        {.raw_log = log_of(robot_check)},
        {.raw_log = log_of(closed), .has_login = true},
        {.raw_log = log_of(page_is_gone), .is_listed = true, .asks_page = true},
        {.raw_log = log_of(forbidden_page), .asks_page = true, .has_browser = true},
        {.raw_log = log_of(forbidden_page), .has_rival = true, .asks_for_file = true},
        {.raw_log = log_of(refused), .information_is_obsolete = true},
        {.raw_log = log_of(refused)},
        {.raw_log = log_of(refused), .had_document = true, .is_listed = true, .is_on_page_of_list = true},
        {.raw_log = log_of(later)},
    };
    for (const FailedRun &run : runs) {
        Tried tried;
        int tries = 0;
        for (RetryAction next = run_again; next != give_up && tries < 10; ++tries) {
            next = choose_retry(run, tried).action;
            note_retry(tried, next);
        }
        EXPECT_GT(tries, 1) << run.raw_log.first().txt.toStdString();
        EXPECT_LT(tries, 10) << run.raw_log.first().txt.toStdString();
    }
}

} // namespace
