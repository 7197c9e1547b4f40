#include "engine/diagnosis/retry.h"

#include "engine/commands/ydl_command.h"
#include "engine/diagnosis/stop_reason.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr int most_tries = 4;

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

// Two minutes long, from when nothing more comes: a router may have to start anew.
Retry wait_out_outage(int idle_runs)
{
    constexpr int max_runs = 11;
    if (idle_runs >= max_runs)
        return {};
    return {.action = RetryAction::run_again, .delay = std::chrono::seconds(1 << std::min(idle_runs, 4))};
}

// Many sites count the requests of some seconds, or of a minute.
Retry wait_for_busy_site(int refusals)
{
    constexpr int max_runs = 3;
    if (refusals >= max_runs)
        return {};
    return {.action = RetryAction::run_again, .delay = std::chrono::seconds(10 << refusals)};
}

// The same again, or with new addresses.
Retry repeat_alone(const FailedRun &run, eydl_download_stop_reason reason)
{
    constexpr auto delay = 3s;
    const bool is_outage = reason == ydsr_net_error || reason == ydsr_server_error;
    if (run.fetches_media && (reason == ydsr_net_error || (is_outage && !run.reconnects)))
        return wait_out_outage(run.idle_runs);
    // The addresses of pieces may run out half-way, and the next run gets new ones.
    const bool lacks_piece =
        (reason == ydsr_removed_content || reason == ydsr_auth_error) && has_error(run, "giving up after"_L1);
    const bool is_overloaded = !run.fetches_media && has_error(run, "http error 503"_L1);
    if (reason == ydsr_too_busy || is_overloaded)
        return wait_for_busy_site(run.fetches_media ? run.idle_runs : run.runs);
    if (reason == ydsr_disk_full || reason == ydsr_io_error) // a full disk stays full
        return {};
    // A fetch may take as many runs as it likes, as long as each brings something.
    const int runs_in_vain = run.fetches_media ? std::max(run.idle_runs - 1, 0) : run.runs;
    // Merging them would fail again.
    const bool are_damaged = has_error(run, "invalid data found"_L1);
    if (run.had_document && !is_outage && !are_damaged)
        return {run.information_is_obsolete ? RetryAction::refresh_information : RetryAction::ask_page};
    if (runs_in_vain + run.restarts >= most_tries || (reason == ydsr_removed_content && !lacks_piece))
        return {};

    const bool is_passing = has_error(run, "unable to extract js player url"_L1) ||
                            has_error(run, "unable to extract video data"_L1) ||
                            has_error(run, "unable to download video data"_L1);
    // By itself yt-dlp has waited and tried again many times.
    const bool deserves_one = are_damaged || lacks_piece || is_outage;
    if (!is_passing && (!deserves_one || runs_in_vain > 0))
        return {};
    return {.action = run.information_is_obsolete ? RetryAction::refresh_information : RetryAction::run_again,
            .delay = delay,
            .begins_anew = are_damaged};
}

// A site may allow a visitor only so many connections, and refuse the next one in any way.
bool may_serve_rival_alone(const FailedRun &run, eydl_download_stop_reason reason)
{
    constexpr int most_waits = 3; // where it may refuse for another reason
    const bool is_busy = reason == ydsr_too_busy || has_error(run, "http error 503"_L1);
    const bool refuses = reason == ydsr_server_error || reason == ydsr_net_error ||
                         (!run.may_have_moved && has_error(run, "http error 403"_L1));
    const bool asks_for_media = run.fetches_media || run.asks_for_file; // a page may just be out of order
    return run.has_rival && (is_busy || (refuses && asks_for_media && run.waits < most_waits));
}

Retry repeat(const FailedRun &run)
{
    const eydl_download_stop_reason reason = diagnose_error(run.raw_log, source_ydl, false, {});
    const Retry retry = repeat_alone(run, reason);
    const bool is_first = run.fetches_media ? run.idle_runs < 2 : run.runs + run.waits == 0;
    // A single refusal may pass by itself, as does an outage of the network.
    const bool may_pass = retry.action != RetryAction::give_up && (is_first || reason == ydsr_net_error);
    if (may_pass || !may_serve_rival_alone(run, reason))
        return retry;
    // Some count the requests, too.
    return {.action = RetryAction::await_rival, .delay = reason == ydsr_too_busy ? 10s : 1s};
}

Retry repeat_fetch(const FailedRun &run)
{
    if (run.lacks_sources || has_said(run, tells_of_handover))
        return {RetryAction::ask_sources};
    if (!run.can_go_on)
        return {};
    if (run.breaks_off) // where a server tells no length, only the file shows that the connection broke
        return run.idle_runs == 0 ? Retry{RetryAction::run_again, 1s} : Retry();
    if (run.lacks_room)
        return {.reason = ydsr_disk_full};
    if (has_said(run, tells_of_web_page)) // it wants a login
        return {};
    // What the download has is of a format, or of a film, that the page no longer offers.
    const bool has_changed = has_said(run, tells_of_other_film);
    if (has_changed || has_said(run, tells_of_missing_format))
        return (has_changed || run.has_part) && run.restarts < most_tries
                   ? Retry{RetryAction::refresh_information}
                   : Retry();
    const Retry retry = repeat(run);
    if (retry.action != RetryAction::give_up)
        return retry;
    if (!has_said(run, tells_of_missing_media))
        return retry;
    if (run.has_twin)
        return {RetryAction::take_twin};
    return run.has_others ? Retry{.reason = ydsr_incomplete} : Retry(); // the user may choose another
}

} // namespace

Retry choose_retry(const FailedRun &run)
{
    return run.fetches_media ? repeat_fetch(run) : repeat(run);
}
