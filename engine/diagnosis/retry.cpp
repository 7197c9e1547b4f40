#include "engine/diagnosis/retry.h"

#include "engine/commands/ydl_command.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/model/progress_bloc.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr int most_tries = 4;
constexpr auto longest_limit = 90min;
constexpr auto damaged = "invalid data found"_L1;
// The addresses of pieces may run out half-way, and the next run gets new ones.
constexpr auto lost_piece = "giving up after"_L1;

bool has_said(const FailedRun &run, bool (*is_meant)(QStringView message))
{
    return std::ranges::any_of(run.raw_log, is_meant, &TrawLogEntry::txt);
}

bool has_error(const FailedRun &run, QLatin1StringView text)
{
    return std::ranges::any_of(run.raw_log, [&](const TrawLogEntry &entry) {
        return is_error(entry) && entry.txt.contains(text, Qt::CaseInsensitive);
    });
}

// As `site_secrets.py` has yt-dlp tell it.
bool asks_for_basic(QStringView message)
{
    return message.contains("HTTP Error 401: Basic"_L1);
}

// Whether nobody could be asked: then the site has refused nothing, and it will pass.
bool lacks_network(const FailedRun &run)
{
    const auto tells_of_absence = [&](const TrawLogEntry &entry) {
        return is_error(entry) &&
               (tells_of_outage(entry.txt) || (run.was_served && tells_of_missing_server(entry.txt)));
    };
    return (run.was_served && run.reaches_nobody) || std::ranges::any_of(run.raw_log, tells_of_absence);
}

// Who refuses us may want to be asked in another way.
RetryAction ask_otherwise(const FailedRun &run, const Tried &tried, eydl_download_stop_reason reason)
{
    if (reason == ydsr_retry_after_fix) // it takes us for a robot
        return RetryAction::change_client;
    if (run.has_login && !tried.asks_for_basic && has_said(run, asks_for_basic))
        return RetryAction::log_in;
    const bool is_refused = may_want_login(reason) || reason == ydsr_removed_content;
    const bool may_have_moved = run.asks_page && run.is_listed && !tried.list;
    return is_refused && may_have_moved ? RetryAction::ask_list : RetryAction::give_up;
}

Retry wait(int runs, int most_runs, std::chrono::seconds delay)
{
    return runs < most_runs ? Retry{RetryAction::run_again, delay} : Retry();
}

// Many sites count the requests of some seconds, or of a minute, and some those of an hour.
Retry leave_alone(const FailedRun &run, const Tried &tried)
{
    const int refusals = run.fetches_media ? tried.idle_runs : tried.runs;
    const bool has_got_more = run.fetches_media && refusals == 0;
    if (!has_said(run, tells_of_limit) || has_got_more || run.is_unseen)
        return wait(refusals, 3, 10s * (1 << std::min(refusals, 3)));
    const bool is_endless = tried.limit && tried.limit->hasExpired();
    return is_endless ? Retry() : Retry{RetryAction::await_limit};
}

// How often the same may help, though yt-dlp has tried again by itself.
int most_repeats(const FailedRun &run, eydl_download_stop_reason reason)
{
    constexpr auto any = std::nullopt;
    struct Failure {
        std::optional<eydl_download_stop_reason> reason;
        QLatin1StringView words; // of an error
        int most_repeats;
    };
    constexpr Failure failures[] = {
        // The first that fits counts.
        {ydsr_removed_content, lost_piece, 1},
        {ydsr_removed_content, {}, 0},
        {any, "unable to extract js player url"_L1, most_tries},
        {any, "unable to extract video data"_L1, most_tries},
        {any, "unable to download video data"_L1, most_tries},
        {ydsr_auth_error, lost_piece, 1},
        {ydsr_forbidden, lost_piece, 1},
        {any, damaged, 1},
        {ydsr_net_error, {}, 1},
        {ydsr_server_error, {}, 1},
    };
    const auto fits = [&](const Failure &failure) {
        return (!failure.reason || failure.reason == reason) &&
               (failure.words.isEmpty() || has_error(run, failure.words));
    };
    const auto found = std::ranges::find_if(failures, fits);
    return found == std::end(failures) ? 0 : found->most_repeats;
}

// The same again, or with new addresses.
Retry repeat_alone(const FailedRun &run, const Tried &tried, eydl_download_stop_reason reason)
{
    const bool is_outage = reason == ydsr_net_error || reason == ydsr_server_error;
    // Two minutes long, from when nothing more comes: a server may have to start anew.
    if (run.fetches_media && (reason == ydsr_net_error || (is_outage && !run.reconnects)))
        return wait(tried.idle_runs, 11, 1s * (1 << std::min(tried.idle_runs, 4)));
    const bool is_overloaded = !run.fetches_media && has_error(run, "http error 503"_L1);
    if (reason == ydsr_too_busy || is_overloaded)
        return leave_alone(run, tried);
    if (reason == ydsr_disk_full || reason == ydsr_io_error) // a full disk stays full
        return {};

    const bool asks_list = (run.had_document || run.fetches_media) && run.is_listed && !run.list_is_new &&
                           tried.restarts < most_tries;
    const bool needs_information = asks_list || run.information_is_obsolete;
    const bool are_damaged = has_error(run, damaged); // merging them would fail again
    const bool may_have_run_out = !is_outage && !are_damaged;
    if (may_have_run_out && (asks_list || (run.had_document && !run.is_on_page_of_list)))
        return {needs_information ? RetryAction::refresh_information : RetryAction::ask_page};
    // A fetch may take as many runs as it likes, as long as each brings something.
    const int runs_in_vain = run.fetches_media ? std::max(tried.idle_runs - 1, 0) : tried.runs;
    if (runs_in_vain >= std::min(most_repeats(run, reason), most_tries - tried.restarts))
        return {};
    return {.action = needs_information ? RetryAction::refresh_information : RetryAction::run_again,
            .delay = 3s,
            .begins_anew = are_damaged};
}

// A site may allow a visitor only so many connections, and refuse the next one in any way.
bool may_serve_rival_alone(const FailedRun &run, const Tried &tried, eydl_download_stop_reason reason)
{
    constexpr int most_waits = 3; // where it may refuse for another reason
    const bool is_busy = reason == ydsr_too_busy || has_error(run, "http error 503"_L1);
    const bool refuses =
        reason == ydsr_server_error || reason == ydsr_net_error || has_error(run, "http error 403"_L1);
    const bool asks_for_media = run.fetches_media || run.asks_for_file; // a page may just be out of order
    return run.has_rival && (is_busy || (refuses && asks_for_media && tried.waits < most_waits));
}

Retry repeat(const FailedRun &run, const Tried &tried, eydl_download_stop_reason reason)
{
    const Retry retry = repeat_alone(run, tried, reason);
    const bool is_first = run.fetches_media ? tried.idle_runs < 2 : tried.runs + tried.waits == 0;
    // A single refusal may pass by itself, as does an outage of the network.
    const bool may_pass = retry.action != RetryAction::give_up && (is_first || reason == ydsr_net_error);
    if (may_pass || !may_serve_rival_alone(run, tried, reason))
        return retry;
    // Some count the requests, too.
    return {.action = RetryAction::await_rival, .delay = reason == ydsr_too_busy ? 10s : 1s};
}

Retry repeat_fetch(const FailedRun &run, const Tried &tried, eydl_download_stop_reason reason)
{
    if (run.breaks_off) // where a server tells no length, only the file shows that the connection broke
        return tried.idle_runs == 0 ? Retry{RetryAction::run_again, 1s} : Retry();
    if (run.lacks_room)
        return {.reason = ydsr_disk_full};
    if (has_said(run, tells_of_web_page)) // the address has run out, or it wants a login
        return run.had_document && tried.restarts == 0 ? Retry{RetryAction::refresh_information} : Retry();
    // What the download has is of a format, or of a film, that the page no longer offers.
    const bool has_changed = has_said(run, tells_of_other_film);
    if (has_changed || has_said(run, tells_of_missing_format)) {
        if ((has_changed || run.has_part) && tried.restarts < most_tries)
            return {RetryAction::refresh_information};
        return has_changed ? Retry() : Retry{.reason = ydsr_incomplete}; // the user may choose another
    }
    const Retry retry = repeat(run, tried, reason);
    if (retry.action != RetryAction::give_up)
        return retry;
    if (!has_said(run, tells_of_missing_media))
        return retry;
    if (run.has_twin)
        return {RetryAction::take_twin};
    return run.has_others ? Retry{.reason = ydsr_incomplete} : Retry(); // the user may choose another
}

} // namespace

Retry choose_retry(const FailedRun &run, const Tried &tried)
{
    if (run.lacks_sources || (run.fetches_media && has_said(run, tells_of_handover)))
        return {RetryAction::ask_sources};
    const bool would_lose_recording = run.fetches_media && !run.can_go_on && run.has_part;
    if (run.has_answer || would_lose_recording)
        return {};
    if (lacks_network(run)) { // a film that was just coming has its turn until it was tried again
        const bool is_first = run.fetches_media && tried.idle_runs == 0;
        return is_first ? Retry{RetryAction::run_again, 1s} : Retry{RetryAction::await_network};
    }
    const eydl_download_stop_reason reason = diagnose_error(
        run.raw_log, source_ydl, {.had_film = run.had_film, .extra_params = tried.extra_params});
    if (const RetryAction way = ask_otherwise(run, tried, reason); way != RetryAction::give_up)
        return {way, 1s};
    if (run.fetches_media)
        return run.can_go_on ? repeat_fetch(run, tried, reason) : Retry();
    const Retry retry = run.can_go_on ? repeat(run, tried, reason) : Retry();
    const bool may_log_in = may_want_login(reason) && run.has_browser && !tried.browser;
    return retry.action == RetryAction::give_up && may_log_in ? Retry{RetryAction::ask_browser} : retry;
}

void note_retry(Tried &tried, RetryAction action)
{
    using enum RetryAction;
    tried.runs = action == run_again ? tried.runs + 1 : 0;
    tried.waits += action == await_rival;
    if (action == await_network) // in vain, but for no other reason
        tried.idle_runs = 0;
    tried.page = action == ask_page || (tried.page && action != await_rival); // which takes a connection, too
    tried.list |= action == ask_list;
    tried.browser |= action == ask_browser;
    tried.asks_for_basic |= action == log_in;
    if (action != await_limit)
        tried.limit.reset();
    else if (!tried.limit)
        tried.limit = QDeadlineTimer(longest_limit);
    if (action == change_client)
        tried.extra_params += antibot_parameter;
    if (action == refresh_information) {
        ++tried.restarts;
        tried.list_rest.setRemainingTime(list_is_new);
    }
}
