/*
 * Finds out from the log of a run why it stopped. diagnose_error goes from broad evidence to
 * single messages: no error at all, a full disk, a missing runtime, a film that is no longer
 * shown, and then the latest message that yields a reason. Such a message is held against an
 * ordered table of phrases first, and its HTTP status counts if none fits. Some of the small tests
 * of a message serve these steps, others the choice of a retry.
 */
#include "engine/diagnosis/stop_reason.h"

#include "engine/commands/ydl_command.h"
#include "engine/model/progress_bloc.h"

#include <QRegularExpression>

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {

// The text may stand anywhere in a message, in upper or lower case. So a narrow phrase has to come
// before a wider one that it contains: "--video-password" after "password" would be told as
// ydsr_auth_error.
struct Phrase {
    QLatin1StringView text;
    eydl_download_stop_reason reason;
};

// The first that a message holds decides: what is wrong here or with yt-dlp, then what the user can do, what
// will pass, and only then what is final. So a limit is no removal, whatever else the site says.
constexpr Phrase phrases[] = {
    {"read-only file system"_L1, ydsr_io_error},
    {"permission denied"_L1, ydsr_io_error},
    {"open for writing"_L1, ydsr_io_error},
    {"unable to create directory"_L1, ydsr_io_error},
    {"no such file or directory"_L1, ydsr_io_error},

    {"unsupported url"_L1, ydsr_unsupported},
    {"not a valid url"_L1, ydsr_unsupported},
    {"urls are explicitly disabled"_L1, ydsr_unsupported},
    {"into the home network"_L1, ydsr_unsupported},
    {"unable to extract"_L1, ydsr_extractor_error},
    {"extractor error"_L1, ydsr_extractor_error},

    {"not a bot"_L1, ydsr_retry_after_fix},
    {"error 401: basic"_L1, ydsr_wants_password}, // as `site_secrets.py` has yt-dlp tell it
    {"only browsers"_L1, ydsr_browsers_only},     // as `browser_checks.py` has yt-dlp tell it
    {"impersonat"_L1, ydsr_browsers_only},
    {"page that embeds"_L1, ydsr_embed_only},
    {"private video"_L1, ydsr_private_content},
    {"video is private"_L1, ydsr_private_content},
    {"--video-password"_L1, ydsr_film_password},
    {"log in"_L1, ydsr_auth_error},
    {"login"_L1, ydsr_auth_error},
    {"sign in"_L1, ydsr_auth_error},
    {"password"_L1, ydsr_auth_error},
    {"--cookies"_L1, ydsr_auth_error},
    {"members"_L1, ydsr_auth_error},
    {"not have access"_L1, ydsr_auth_error},
    {"limits who can"_L1, ydsr_auth_error},

    {"again later"_L1, ydsr_too_busy},
    {"try later"_L1, ydsr_too_busy},
    {"rate-limit"_L1, ydsr_too_busy},
    {"is offline"_L1, ydsr_live_offline},
    {"not currently live"_L1, ydsr_live_offline},
    {"event has ended"_L1, ydsr_live_offline},
    {"event will begin"_L1, ydsr_live_offline},
    {"premieres in"_L1, ydsr_live_offline},

    {"drm"_L1, ydsr_drm_protected},
    {"your country"_L1, ydsr_country_locked},
    {"your location"_L1, ydsr_country_locked},
    {"geo-restrict"_L1, ydsr_country_locked},
    {"geolocation"_L1, ydsr_country_locked},
    {"geoblock"_L1, ydsr_country_locked},
    {"removed"_L1, ydsr_removed_content},
    {"no longer available"_L1, ydsr_removed_content},
    {"video unavailable"_L1, ydsr_removed_content},
    {"does not exist"_L1, ydsr_removed_content},
    {"no video"_L1, ydsr_no_av_content},
    {"media found"_L1, ydsr_no_av_content},
    {"requested format is not available"_L1, ydsr_no_av_content},

    {"certificate verify failed"_L1, ydsr_untrusted},
    {"invalid data found"_L1, ydsr_incomplete},
    {"moov atom not found"_L1, ydsr_incomplete},
    {"breaks off in the middle"_L1, ydsr_incomplete},
    {"timed out"_L1, ydsr_net_error},
    {"connection"_L1, ydsr_net_error},
    {"name resolution"_L1, ydsr_net_error},
    {"name or service not known"_L1, ydsr_net_error},
    {"failed to resolve"_L1, ydsr_net_error},
    {"unreachable"_L1, ydsr_net_error},
    {"no route to host"_L1, ydsr_net_error},
    {"did not get any data"_L1, ydsr_net_error},
    {"bytes, expected"_L1, ydsr_net_error},
    {"more expected"_L1, ydsr_net_error},
    {"bytes read"_L1, ydsr_net_error},
};

// What yt-dlp needs for some sites. It only warns of the lack, and tries without.
bool lacks_disguise(const TrawLogEntry &entry) // by which it would pass for a browser
{
    return entry.txt.contains("impersonate target"_L1);
}
bool lacks_runtime(const TrawLogEntry &entry)
{
    return entry.txt.contains("JavaScript runtime"_L1);
}

// Of a page, or of what its extractor has asked the site for: "[youtube] id: ...".
const QRegularExpression &page_mark()
{
    // "[download]" is left out because it marks a transfer and no extractor. In "[youtube] abc:
    // Private video" the match ends after "abc: ", so its length is also where the message itself
    // begins, as words_of_refusal needs it.
    static const QRegularExpression mark(uR"(^\[(?!download\])[\w:.+-]+\] (?:\S+: )?)"_s);
    return mark;
}

// What a 403 for a page means depends on the rest of the log, so the caller works it out and
// passes it in as `forbidden_page`.
eydl_download_stop_reason reason_of(const TrawLogEntry &entry, eydl_download_stop_reason forbidden_page)
{
    // A word in an address or in the medium's id says nothing of the error.
    static const QRegularExpression name(uR"(\bhttps?://\S+|^(ERROR: )?\[[^\]]*\] .*?: )"_s);
    const QString text = QString(entry.txt).remove(name);
    // Asks the entry's full text, because the removal above may have taken the mark out of `text`.
    const bool is_of_page = entry.source == source_ydl && entry.txt.contains(page_mark());
    // What yt-dlp didn't expect may still be the site's own answer.
    static const QRegularExpression answer(
        uR"(\bsaid: |\bquerying API: |^Request failed \(|^Video not available)"_s);
    // An error with the request to report a bug is a refusal only if its words show that the site
    // has answered; without that request, being an error about a page is enough.
    const bool is_refusal = is_of_page && is_error(entry) && (!entry.is_bug || text.contains(answer));
    // The order of the table decides, not the place in the message. "[site] 1: Unable to extract
    // title" as an error gives ydsr_refused, but ydsr_extractor_error if yt-dlp takes it for a
    // bug.
    for (const auto &[phrase, reason] : phrases)
        if (text.contains(phrase, Qt::CaseInsensitive))
            return reason == ydsr_extractor_error && is_refusal ? ydsr_refused : reason;

    // Letters are allowed after the first digit, as ffmpeg may name just the class: "Server
    // returned 5XX" gives "5XX", which the row for "5" catches.
    static const QRegularExpression status(uR"((?:HTTP Error|Server returned) (\d\w\w))"_s,
                                           QRegularExpression::CaseInsensitiveOption);
    // Without a status the view is empty, no row fits, and the reason is ydsr_generic_error.
    const eydl_download_stop_reason reason = reason_of_status(status.match(text).capturedView(1));
    if (reason == ydsr_forbidden && is_of_page)
        return forbidden_page;
    return reason == ydsr_generic_error && is_refusal ? ydsr_refused : reason;
}

// Of the latest message that tells one.
eydl_download_stop_reason latest_reason(const QList<TrawLogEntry> &raw_log, elog_source source,
                                        bool errors_only)
{
    // A warning from anywhere in the log is enough here, though the 403 itself stands in another
    // entry.
    const bool may_be_for_browsers = std::ranges::any_of(raw_log, lacks_disguise);
    const auto forbidden_page = may_be_for_browsers ? ydsr_browsers_only : ydsr_auth_error;
    // Entries that yield just ydsr_generic_error are passed over, so a vague last error doesn't
    // hide a telling one before it. With `errors_only` off, lines of a lower level count too if
    // they came from stderr.
    for (const TrawLogEntry &entry : raw_log | std::views::reverse)
        if (entry.source == source && (is_error(entry) || (!errors_only && entry.from_stderr)))
            if (const auto reason = reason_of(entry, forbidden_page); reason != ydsr_generic_error)
                return reason;
    return ydsr_generic_error;
}

} // namespace

// Whole codes stand before the single digits that take the rest: "404" gives ydsr_removed_content,
// "418" ydsr_refused and "503" ydsr_server_error. Another start, such as "302", gives
// ydsr_generic_error.
eydl_download_stop_reason reason_of_status(QStringView status)
{
    constexpr std::pair<QLatin1StringView, eydl_download_stop_reason> reasons[] = {
        {"401"_L1, ydsr_auth_error},      {"403"_L1, ydsr_forbidden},  {"404"_L1, ydsr_removed_content},
        {"410"_L1, ydsr_removed_content}, {"429"_L1, ydsr_too_busy},   {"451"_L1, ydsr_country_locked},
        {"4"_L1, ydsr_refused},           {"5"_L1, ydsr_server_error},
    };
    for (const auto &[start, reason] : reasons)
        if (status.startsWith(start))
            return reason;
    return ydsr_generic_error;
}

bool tells_of_full_disk(QStringView message)
{
    return message.contains("no space left"_L1, Qt::CaseInsensitive) ||
           message.contains("disk quota"_L1, Qt::CaseInsensitive);
}

bool tells_of_outage(QStringView message)
{
    return message.contains("failure in name resolution"_L1) ||
           message.contains("Network is unreachable"_L1) || message.contains("No route to host"_L1);
}

// A wrong address can bring the same words, so lacks_network heeds them only for a server that has
// served us before.
bool tells_of_missing_server(QStringView message)
{
    const bool has_answered =
        message.contains("HTTP Error"_L1); // "522: Connection timed out", of a site behind it
    return (message.contains("timed out"_L1) && !has_answered) || message.contains("Connection refused"_L1) ||
           message.contains("Name or service not known"_L1) ||
           message.contains("No address associated with hostname"_L1);
}

bool tells_of_no_film(QStringView message)
{
    return message.contains("Unsupported URL: "_L1) || message.contains("No video formats found"_L1);
}

// Decides in leave_alone between waiting for a limit to end and a few repeats with growing delays.
// ydsr_too_busy alone doesn't tell them apart, since "try later" leads to it as well.
bool tells_of_limit(QStringView message)
{
    return message.contains("HTTP Error 429"_L1) || message.contains("rate-limit"_L1) ||
           message.contains("isn't available, try again later"_L1);
}

// The full wording keeps out a 404 for a page. When repeating no longer helps, repeat_fetch turns
// to another format because of it.
bool tells_of_missing_media(QStringView message)
{
    return message.contains("unable to download video data: HTTP Error 404"_L1) ||
           message.contains("unable to download video data: HTTP Error 410"_L1);
}

// Gives the words of the last line that has a page mark, without that mark and what yt-dlp puts
// around them: "[site] 1: API said: Gone" becomes "Gone". Empty if no line has a mark.
QString words_of_refusal(const QString &error)
{
    static const QRegularExpression around(
        uR"(^Unable to download [^:]+: |^[^:]+ (?:said|says|querying API): | \(caused by .*)"_s);
    const QStringList lines = error.split(u'\n');
    for (const QString &line : lines | std::views::reverse) // the last has decided
        if (const QRegularExpressionMatch page = page_mark().match(line); page.hasMatch())
            return line.sliced(page.capturedLength()).remove(around);
    return {};
}

// Gives 0 for other messages, as an empty capture converts to 0.
double lost_seconds(QStringView message)
{
    static const QRegularExpression loss(uR"(The site never sends ([\d.]+) seconds)"_s);
    return loss.match(message.toString()).captured(1).toDouble();
}

bool tells_of_foreign_kind(QStringView message)
{
    return message.contains("Format not on whitelist"_L1) || message.contains("Not detecting m3u8/hls"_L1);
}

bool tells_of_other_film(QStringView message)
{
    return message.contains("The page shows something else now"_L1);
}

bool tells_of_web_page(QStringView message)
{
    return message.contains("has sent a web page in place of the media"_L1);
}

bool tells_of_lost_piece(QStringView message)
{
    // An answer without a length "should be" 2^64 - 1 bytes long. The last is the sum of a file with nothing.
    static const QRegularExpression loss(
        uR"(\] (Failed to open segment |Stream ends prematurely at \d+, should be \d{1,18}\b|)"
        uR"(Unable to (open|read) key file |video:0\w+ audio:0\w+ ))"_s);
    // 2^64 - 1 has 20 digits, so the limit of 18 keeps it out, and the \b prevents a match with
    // its first 18 alone. The leading "] " is the end of the part's tag, which ffmpeg_message
    // leaves in the text.
    return message.contains(loss);
}

eydl_download_stop_reason diagnose_error(const QList<TrawLogEntry> &raw_log, elog_source source,
                                         const DiagnosedItem &item)
{
    // Errors of the other source don't count: if ffmpeg alone has told of one, asking for
    // source_ydl ends here, before the disk is looked at.
    if (std::ranges::none_of(
            raw_log, [&](const TrawLogEntry &entry) { return entry.source == source && is_error(entry); }))
        return ydsr_ended_without_error;

    // Whatever fails after that fails because of it.
    if (std::ranges::any_of(raw_log, [](const TrawLogEntry &entry) {
            // Warnings count, and from both sources, because ffmpeg_message lowers what a part of
            // ffmpeg reports as an error.
            return entry.level >= log_level_warning && tells_of_full_disk(entry.txt);
        }))
        return ydsr_disk_full;

    // Looks at entries of both sources and of any level.
    const auto has_said = [&](bool (*is_meant)(QStringView message)) {
        return std::ranges::any_of(raw_log, is_meant, &TrawLogEntry::txt);
    };
    const bool shows_no_film = has_said(tells_of_no_film);
    // A missing runtime proves nothing by itself, as yt-dlp goes on without it. It is blamed once
    // the film or the format is missing, too.
    if ((shows_no_film || has_said(tells_of_missing_format)) && std::ranges::any_of(raw_log, lacks_runtime))
        return ydsr_lacks_runtime;
    // The page did have a film, so showing none now is taken for a demand to log in.
    if (item.had_film && shows_no_film)
        return ydsr_auth_error;

    eydl_download_stop_reason reason = latest_reason(raw_log, source, true);
    // yt-dlp passes on what its ffmpeg says, and then names an exit code alone.
    if (reason == ydsr_generic_error && source == source_ydl)
        reason = latest_reason(raw_log, source, false);

    // note_retry adds this parameter when it changes the client. If the site still takes us for a
    // robot, the same reason would make ask_otherwise choose that change again, run after run.
    if (reason == ydsr_retry_after_fix && item.extra_params.contains(antibot_parameter))
        return ydsr_auth_error;
    // For a live stream, words of removal may just mean that nothing is being sent now.
    return item.is_live && reason == ydsr_removed_content ? ydsr_live_offline : reason;
}
