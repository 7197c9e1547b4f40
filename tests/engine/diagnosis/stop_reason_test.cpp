#include "core/types/enum_names.h"
#include "engine/diagnosis/retry.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/model/progress_bloc.h"
#include "tests/print.h"

#include <gtest/gtest.h>

#include <span>

using namespace Qt::StringLiterals;

void PrintTo(eydl_download_stop_reason reason, std::ostream *out)
{
    *out << enum_value_to_name(reason).data();
}

namespace {

QList<TrawLogEntry> log_of(const char *output, elog_source source = source_ydl)
{
    return classify_output_lines(QString::fromUtf8(output).split(u'\n'), source, true, yst_downloading, 0);
}

eydl_download_stop_reason reason_of(const char *output, elog_source source = source_ydl, bool is_live = false,
                                    const QStringList &extra_params = {})
{
    return diagnose_error(log_of(output, source), source, {.is_live = is_live, .extra_params = extra_params});
}

struct Failure {
    const char *output;
    eydl_download_stop_reason reason;
    bool is_worth_a_retry = false;
};

// What yt-dlp 2023.03.04 says, recorded from a local web server where that can be had.
constexpr Failure failures[] = {
    {"ERROR: [generic] None: Unable to download webpage: HTTP Error 401: Unauthorized", ydsr_auth_error},
    {"ERROR: [generic] film: Unable to download webpage: HTTP Error 401: Basic authentication (caused by "
     "<HTTPError 401: Basic authentication>)",
     ydsr_wants_password},
    {"ERROR: [vimeo] 1: This video is protected by a password, use the --video-password option",
     ydsr_film_password},
    {"ERROR: [generic] None: Unable to download webpage: HTTP Error 403: Forbidden (caused by <HTTPError "
     "403: "
     "'Forbidden'>); please report this issue on  https://github.com/yt-dlp/yt-dlp/issues?q= ",
     ydsr_auth_error},
    {"ERROR: [generic] None: Unable to download webpage: HTTP Error 404: Not Found", ydsr_removed_content},
    {"ERROR: [generic] None: Unable to download webpage: HTTP Error 410: Gone", ydsr_removed_content},
    {"ERROR: [generic] None: Unable to download webpage: HTTP Error 429: Too Many Requests", ydsr_too_busy,
     true},
    {"ERROR: [generic] None: Unable to download webpage: HTTP Error 451: Unavailable For Legal Reasons",
     ydsr_country_locked},
    {"ERROR: [generic] None: Unable to download webpage: HTTP Error 503: Service Unavailable",
     ydsr_server_error, true},
    // A closed port, a stalled server, a name without a machine, a cut connection
    {"ERROR: [generic] None: Unable to download webpage: <urlopen error [Errno 111] Connection refused>",
     ydsr_net_error, true},
    {"ERROR: [generic] None: Unable to download webpage: timed out (caused by TimeoutError('timed out'))",
     ydsr_net_error, true},
    {"ERROR: [generic] None: Unable to download webpage: <urlopen error [Errno -2] Name or service not "
     "known>",
     ydsr_net_error, true},
    {"[download] Got error: Downloaded 124959 bytes, expected 249918 bytes. Retrying (1/10)...\n"
     "ERROR: Did not get any data blocks",
     ydsr_net_error, true},
    {"ERROR: [download] Got error: 65536 bytes read. Giving up after 4 retries", ydsr_net_error, true},

    {"ERROR: unable to write data: [Errno 28] No space left on device\n"
     "ERROR: unable to download video data: [Errno 28] No space left on device",
     ydsr_disk_full},
    {"ERROR: unable to write data: [Errno 122] Disk quota exceeded", ydsr_disk_full},
    {"ERROR: unable to open for writing: [Errno 13] Permission denied: '/temp/private video.mp4.part'",
     ydsr_io_error},
    {"ERROR: unable to create directory [Errno 2] No such file or directory: '/proc/nope'", ydsr_io_error},

    {"ERROR: Unsupported URL: http://site/private-video/login", ydsr_unsupported},
    {"ERROR: [generic] None: 'foo bar' is not a valid URL. Set --default-search \"ytsearch\"",
     ydsr_unsupported},
    {"ERROR: [generic] index: This video is DRM protected", ydsr_drm_protected},
    {"ERROR: [site] 1: No video formats found!", ydsr_no_av_content},
    {"ERROR: [site] 1: Unable to extract title; please report this issue on  https://github.com",
     ydsr_extractor_error},
    {"ERROR: [site] 1: This video is not available from your location due to geo restriction",
     ydsr_country_locked},
    {"ERROR: [site] 1: Video unavailable. The uploader has not made this video available in your country",
     ydsr_country_locked},
    {"ERROR: [site] 1: Private video. Sign in if you've been granted access to this video",
     ydsr_private_content},
    {"ERROR: [site] 1: Video unavailable. This video has been removed by the uploader", ydsr_removed_content},
    {"ERROR: [site] 1: This video is only available for registered users. Use --cookies, --username and "
     "--password to provide account credentials",
     ydsr_auth_error},
    {"ERROR: [site] 1: The channel is not currently live", ydsr_live_offline},
    {"ERROR: [site] 1: Something new; please report this issue on  https://github.com", ydsr_generic_error},

    {"ERROR: [generic] Unable to download webpage: <urlopen error [SSL: CERTIFICATE_VERIFY_FAILED] "
     "certificate verify failed: self signed certificate (_ssl.c:992)>",
     ydsr_untrusted},
    {"ERROR: Postprocessing: Error opening input files: Invalid data found when processing input",
     ydsr_incomplete, true},
    {"ERROR: The site breaks off in the middle of a piece", ydsr_incomplete},
    {"ERROR: [generic] my-password-story: Something new", ydsr_refused},
    {"ERROR: [generic] login-tutorial: Unable to download webpage: HTTP Error 404: Not Found",
     ydsr_removed_content},

    // The last message does not always tell the cause.
    {"ERROR: [download] Got error: HTTP Error 403: Forbidden. Giving up after 10 retries\n"
     "ERROR: fragment 1 not found, unable to continue",
     ydsr_forbidden, true},
    {"ERROR: \n[download] Got error: HTTP Error 404: Not Found. Giving up after 4 retries",
     ydsr_removed_content, true},
    {"ERROR: \n[download] Got error: 5 bytes read, 7 more expected", ydsr_net_error, true},
    {"[download] Got error: HTTP Error 503: Service Unavailable. Retrying fragment 1 (1/4)...",
     ydsr_ended_without_error},
    {"ERROR: \n[download] Got error: HTTP Error 503: Service Unavailable. Giving up after 4 retries",
     ydsr_server_error, true},
    {"[http @ 0x55f02611e400] HTTP error 404 Not Found\n"
     "http://site/live.m3u8: Server returned 404 Not Found\nERROR: ffmpeg exited with code 1",
     ydsr_removed_content},
    {"WARNING: [generic] Falling back on generic information extractor", ydsr_ended_without_error},
};

// What yt-dlp 2026.12.12 says of the big sites.
constexpr Failure refusals[] = {
    {"ERROR: [youtube] 1: Video unavailable. This content isn't available, try again later. The current "
     "session has "
     "been rate-limited by YouTube for up to an hour. It is recommended to use `-t sleep` to add a delay",
     ydsr_too_busy, true},
    {"ERROR: [BiliBili] 1: Request is blocked by server (412), please wait and try later.", ydsr_too_busy,
     true},
    {"ERROR: [Instagram] 1: The webpage request was redirected to the login page. You have exceeded the "
     "rate-limit "
     "for accessing posts anonymously. Use --cookies-from-browser or --cookies for the authentication",
     ydsr_auth_error},
    {"ERROR: [youtube] 1: Premiere will begin shortly", ydsr_refused},
    {"ERROR: [youtube] 1: This live stream recording is not available.", ydsr_refused},
    {"ERROR: [youtube] 1: This video is only available to Music Premium members", ydsr_auth_error},
    {"ERROR: [twitter] 1: Suspended", ydsr_refused},
    {"ERROR: [patreon] 1: You do not have access to this post", ydsr_auth_error},
    {"ERROR: [BBC] 1: BBC returned error: geolocation", ydsr_country_locked},
    {"ERROR: [site] 1: Unable to extract video ID from webpage", ydsr_refused}, // it expects that
    {"ERROR: [site] 1: Unable to download JSON metadata: HTTP Error 412: Precondition Failed; please report "
     "this "
     "issue on  https://github.com",
     ydsr_refused},

    {"WARNING: [TikTok] The extractor is attempting impersonation, but no impersonate target is available. "
     "If you "
     "encounter errors, then see  https://github.com/yt-dlp/yt-dlp#impersonation\n"
     "ERROR: [TikTok] 1: Unable to download webpage: HTTP Error 403: Forbidden (caused by <HTTPError 403: "
     "Forbidden>)",
     ydsr_browsers_only},
    {"WARNING: [TikTok] The extractor is attempting impersonation, but no impersonate target is available.\n"
     "ERROR: [TikTok] 1: Video not available, status code 10216; please report this issue on  "
     "https://github.com",
     ydsr_refused},
    {"ERROR: [twitter] 1: Error(s) while querying API: No status found with that ID.; please report this "
     "issue on "
     " https://github.com",
     ydsr_refused},
    {"ERROR: [site] 1: Unable to download webpage: HTTP Error 403: Only browsers are let in",
     ydsr_browsers_only},
    {"ERROR: [generic] Got HTTP Error 403 caused by Cloudflare anti-bot challenge; see  https://github.com  "
     "for how to "
     "install the required impersonation dependency",
     ydsr_browsers_only},
    {"ERROR: [vimeo] 1: Cannot download embed-only video without embedding URL. Please call yt-dlp with the "
     "URL of "
     "the page that embeds this video.",
     ydsr_embed_only},

    {"WARNING: [youtube] 1: n challenge solving failed: Some (or all) formats may be missing. Ensure you "
     "have a "
     "supported JavaScript runtime and challenge solver script distribution installed.\n"
     "ERROR: [youtube] 1: No video formats found!; please report this issue on  https://github.com",
     ydsr_lacks_runtime},
    {"WARNING: [youtube] 1: n challenge solving failed: ... Ensure you have a supported JavaScript runtime\n"
     "ERROR: [youtube] 1: Private video",
     ydsr_private_content},
    {"ERROR: [youtube] 1: Requested format is not available. Use --list-formats for a list of available "
     "formats",
     ydsr_no_av_content},
};

TEST(DiagnoseError, EachFailureHasItsReason)
{
    for (const auto &table : {std::span<const Failure>(failures), std::span<const Failure>(refusals)})
        for (const auto &[output, reason, is_worth_a_retry] : table) {
            EXPECT_EQ(reason_of(output), reason) << output;
            const bool retries = choose_retry({log_of(output)}, {}).action != RetryAction::give_up;
            EXPECT_EQ(retries, is_worth_a_retry) << output;
        }
}

TEST(DiagnoseError, APageWithoutItsFilmMayHideIt)
{
    const auto reason_of = [](const char *output) {
        return diagnose_error(log_of(output), source_ydl, {.had_film = true});
    };
    EXPECT_EQ(reason_of("ERROR: [site] 1: No video formats found!"), ydsr_auth_error);
    EXPECT_EQ(reason_of("WARNING: Ensure you have a supported JavaScript runtime\n"
                        "ERROR: [youtube] 1: No video formats found!"),
              ydsr_lacks_runtime);
}

TEST(DiagnoseError, ARefusalIsToldInTheWordsOfTheSite)
{
    const std::pair<const char *, const char *> cases[] = {
        {"[twitter] 1008: Suspended", "Suspended"},
        {"[twitter] 1008: Twitter API says: This Post was deleted", "This Post was deleted"},
        {"[twitter] 1008: Error(s) while querying API: No status found with that ID.",
         "No status found with that ID."},
        {"Something went wrong\n[TikTok] 1: Your IP address is blocked from accessing this post\nMore",
         "Your IP address is blocked from accessing this post"},
        {"[TikTok] 1: Unable to download JSON metadata: HTTP Error 500: Internal Server Error\n"
         "[TikTok] 1: Your IP address is blocked from accessing this post",
         "Your IP address is blocked from accessing this post"},
        {"[BiliBili] 1: Unable to download JSON metadata: HTTP Error 412: Precondition Failed (caused by "
         "<HTTPError 412: Precondition Failed>)",
         "HTTP Error 412: Precondition Failed"},
        {"[download] Got error: HTTP Error 400: Bad Request", ""},
    };
    for (const auto &[error, words] : cases)
        EXPECT_EQ(words_of_refusal(QString::fromLatin1(error)), QString::fromLatin1(words)) << error;
}

TEST(DiagnoseError, ALiveStreamThatIsGoneIsOffline)
{
    EXPECT_EQ(reason_of("ERROR: unable to download video data: HTTP Error 404: Not Found", source_ydl, true),
              ydsr_live_offline);
}

TEST(DiagnoseError, ARobotCheckIsAnsweredOnce)
{
    const char *output =
        "ERROR: [youtube] 1: Sign in to confirm you’re not a bot. Use --cookies for the login";
    EXPECT_EQ(reason_of(output), ydsr_retry_after_fix);
    EXPECT_EQ(reason_of(output, source_ydl, false, {antibot_parameter}), ydsr_auth_error);
}

// ffmpeg ends with 0 even where the disk was full.
TEST(DiagnoseError, AConversionFailsByWhatFfmpegItselfCallsAnError)
{
    EXPECT_EQ(reason_of("[info]     title           : HTTP Error 404, Permission denied\n"
                        "[h264 @ 0x556bb2c34ec0] [error] error while decoding MB 0 7, bytestream 748",
                        source_ffmpeg),
              ydsr_ended_without_error);
    EXPECT_EQ(reason_of("[error] Error writing trailer of /temp/id.mkv: No space left on device\n"
                        "[info] video:187kB audio:51kB subtitle:0kB other streams:0kB",
                        source_ffmpeg),
              ydsr_disk_full);
    EXPECT_EQ(reason_of("[http @ 0x556024d21400] [warning] HTTP error 503 Service Unavailable\n"
                        "[error] http://site/fr.vtt: Server returned 5XX Server Error reply",
                        source_ffmpeg),
              ydsr_server_error);
}

} // namespace
