/*
 * Works out what a row says in two steps. row_facts() reads an item and fills a RowFacts;
 * row_view() makes texts, icon, percent and flags from these facts alone and doesn't see the item.
 * There an error goes its own way, through error_text() with its ways out, while the others show a
 * warning if there is one and else the status. Many functions here are chains of questions in
 * which the first that fits decides, so the order of the branches matters. An empty text often
 * means that there is nothing to say, and the caller goes on to the next source.
 */
#include "gui/rows/row_view.h"

#include "core/locale/amount_text.h"
#include "core/locale/international.h"
#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/item/video_downloader.h"
#include "engine/model/credential.h"
#include "gui/controls/one_line.h"
#include "gui/downloads/media_facts.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// These are only marked for translation here and get translated when they are shown, so the
// language of that moment counts.
constexpr QStringView recording_kept = translatable(u"The recording is kept, but not saved yet");
constexpr QStringView waiting_for_titles = translatable(u"Playlist waiting for title selection ...");

// What a state says until there is something better to say; a title of a playlist has less room.
struct StateText {
    QStringView download = {};
    // A state with one text uses it for both, since title takes over download unless it gets its
    // own. download has to stay the first member for that.
    QStringView title = download;
};

// Without a default, here and below, the compiler asks what a new value means.
StateText state_text(eydl_state state)
{
    switch (state) {
    case yst_ready:
        return {translatable(u"Ready to analyse \"%s\""), translatable(u"Ready to analyse ...")};
    case yst_info_queue:
    case yst_info_fetching:
        return {translatable(u"Analysing \"%s\", please wait...")};
    case yst_info_avail:
        return {translatable(u"Ready to download")};
    case yst_download_queue:
        return {translatable(u"Please wait, download will begin ...")};
    case yst_downloading:
        return {translatable(u"Downloading in progress ...")};
    case yst_download_stopped:
    case yst_postprocess_stopped:
        return {translatable(u"Download paused")};
    case yst_download_success:
        return {translatable(u"Download success, post-processing to start..."),
                translatable(u"Download Finished.")};
    case yst_postprocess_queue:
        return {translatable(u"Post processing will start shortly ...")};
    case yst_postprocessing:
        return {translatable(u"Post processing ..."), translatable(u"Post processing in progress ...")};
    case yst_postprocess_success:
    case yst_finishing:
        return {translatable(u"Post processing finished")};
    case yst_done:
        return {translatable(u"Download complete.")};
    case yst_engine_error: // an error has its own text
    case yst_access_error:
    case yst_info_failed:
    case yst_info_none:
    case yst_download_failed:
    case yst_postprocess_failed:
        break;
    }
    return {};
}

using enum RowHelp;

// The text is translated in row_view(), which also puts refusing_host() in for a %s.
struct ErrorText {
    QStringView text;
    WaysOut help = {};
};
// The ways that follow are then offered as equals, with no button marked as primary and none moved
// to the end.
constexpr std::nullopt_t nothing = std::nullopt; // as the solution

// Gives each reason its sentence and its ways out: first the solution, then a set of others that
// may help. {retry} alone means a solution without others; no ways at all leave the row without
// buttons, as for content that is locked to a country.
ErrorText reason_text(eydl_download_stop_reason reason)
{
    switch (reason) {
    case ydsr_io_error:
        // The solution is the setting, not retry, as a second try would meet the same folders.
        return {translatable(u"Target and/or working folder are not accessible for write."),
                {choose_folders, {retry}}};
    case ydsr_disk_full:
        return {translatable(u"The disk of the working folder is full. Make room, then retry."),
                {retry, {choose_working_folder}}};
    case ydsr_incomplete:
        return {translatable(u"The site has sent less than was chosen. Retry, or choose another format."),
                {retry, {report}}};
    case ydsr_untrusted:
        return {translatable(u"This server's certificate can't be trusted, so nothing was fetched."),
                {nothing, {retry}}};
    case ydsr_obstruction_error:
        return {translatable(u"Target file already exist. Please delete it before retrying."), {retry}};
    case ydsr_unsupported:
        return {translatable(u"Unsupported URL. If you think it's an error, please report a bug."),
                {nothing, {report, credentials}}};
    case ydsr_country_locked:
        return {translatable(u"This content is unavailable in your country.")};
    // A login may be mended elsewhere, too: in the settings, or in the browser.
    case ydsr_private_content:
        return {translatable(u"This content is private. Please set authentication to bypass."),
                {credentials, {retry}}};
    case ydsr_auth_error:
        return {translatable(u"This content need authentication to download."), {credentials, {retry}}};
    case ydsr_wants_password:
        return {translatable(u"This site asks for a user name and a password."), {credentials, {retry}}};
    case ydsr_film_password:
        return {translatable(u"This film has a password of its own. Enter it as \"Video password\"."),
                {credentials, {retry}}};
    case ydsr_removed_content:
        return {translatable(u"This content has been removed and/or is no longer available.")};
    case ydsr_extractor_error:
        return {translatable(u"Internal extractor/downloader error. Please report a bug or edit credential."),
                {nothing, {credentials, retry, report}}};
    case ydsr_user_stopped:
        return {translatable(u"Operation stopped by user."), {retry}};
    case ydsr_net_error:
        return {translatable(u"A network error has occured. You can retry later."), {retry}};
    case ydsr_zombie_error:
        return {
            translatable(
                u"No download activity has been detected for a while. Are you still connected to Internet"),
            {retry}};
    case ydsr_other_film:
        return {translatable(u"The page shows this film now. Retry to download it."), {retry}};
    case ydsr_too_large:
        return {translatable(u"This page is endless, or too large to be read."), {nothing, {retry}}};
    case ydsr_too_busy:
        return {translatable(u"Too busy. Try again later"), {retry}};
    case ydsr_server_error:
        return {translatable(u"Server error. Try again later"), {retry}};
    case ydsr_live_offline:
        return {translatable(u"Livestream seems to be offline now. Retry later."), {retry}};
    case ydsr_drm_protected:
        return {translatable(u"This content is DRM protected. It can't be downloaded."), {nothing, {retry}}};
    case ydsr_no_av_content:
        return {translatable(u"No video or audio can be found in this post"),
                {nothing, {report, credentials}}};
    case ydsr_refused:
        return {translatable(u"The site doesn't give this film."), {nothing, {retry, credentials}}};
    case ydsr_forbidden:
        return {translatable(u"The site shows this film, but refuses to send it."), {retry, {credentials}}};
    case ydsr_browsers_only:
        return {
            translatable(u"This site seems to let only browsers in. Switch to Radar, and play it in yours."),
            {nothing, {retry, credentials}}};
    case ydsr_embed_only:
        return {translatable(u"This film plays only on other pages. Paste the address of one of them.")};
    case ydsr_lacks_runtime:
        return {translatable(u"yt-dlp lacks a JavaScript runtime for this film. Install Deno, then retry."),
                {retry, {credentials}}}; // without a login it may do without
    case ydsr_generic_error:
    case ydsr_not_started: // these are no errors
    case ydsr_downloading:
    case ydsr_ended_without_error:
    case ydsr_retry_after_fix:
        break;
    }
    // The reasons that are no errors lead here, too, should a failed download carry one.
    return {translatable(u"Generic error.If this continue, please report a bug."),
            {retry, {report, credentials}}};
}

ErrorText conversion_error_text(const RowFacts &facts)
{
    if (facts.stop_reason == ydsr_disk_full || facts.stop_reason == ydsr_io_error)
        return reason_text(facts.stop_reason);
    // Means something else here than in reason_text(), which says that a post has neither video
    // nor audio: the conversion had no sound to work on.
    if (facts.stop_reason == ydsr_no_av_content)
        return {translatable(u"This video has no sound. Choose another format."), {nothing, {retry}}};
    return {facts.lacks_subtitles
                ? translatable(u"Post-processing failed due to subtitles no longer available.")
                : translatable(u"Post-processing failed for unknown cause."),
            {retry, {report, choose_conversion}}};
}

QString refusing_host(const RowFacts &facts)
{
    // The page that refused may be on another host than the one asked for; without such a page it
    // is the request's own.
    const QString &page = facts.progress.refusing_page;
    return QUrl(page.isEmpty() ? facts.progress.request.url : page).host();
}

// Goes from the certain to the general: first states that say enough by themselves, then reasons
// seen together with the login, the origin and the address, and last the plain text of the reason.
ErrorText error_text(const RowFacts &facts)
{
    const TFullRequest &request = facts.progress.request;
    // The :: is needed, since the variable hides the function of the same name from here on.
    const bool wants_login =
        ::wants_login(facts.stop_reason) && facts.stop_reason != ydsr_film_password; // which no login opens
    // A login was sent and one is still wanted. Cookies don't count where a user name and password
    // are asked for, as they are neither: such a site has not refused them but wants something
    // else.
    const bool was_login_refused =
        wants_login && have_auth(request.credential) &&
        !(facts.stop_reason == ydsr_wants_password && uses_cookies(request.credential));
    // Reasons that an address may also give once it has run out. They count only together with
    // request.received, below.
    const bool may_have_moved =
        wants_login || may_want_login(facts.stop_reason) || facts.stop_reason == ydsr_removed_content;
    if (facts.state == yst_engine_error)
        return {translatable(u"Engine error. Click the button to open settings"),
                {nothing, {open_settings, retry}}};
    if (facts.state == yst_access_error)
        return {translatable(u"Access error. Click the button to open settings"),
                {choose_working_folder, {retry}}};
    if (facts.state == yst_info_none)
        return {translatable(u"Unsupported URL. Nothing found to download here"), {nothing, {report}}};
    if (facts.state == yst_postprocess_failed)
        return conversion_error_text(facts);
    if (facts.stop_reason == ydsr_unsupported && request.origin == request_origin_radar)
        return {translatable(u"RADAR: Nothing found to download here.")};
    // The login lives in the browser here, so the user mends it there and the solution is retry;
    // for others it is to edit the credentials.
    if (was_login_refused && request.credential.credential_type == ECredentialType::ct_cookies_from_browser)
        return {translatable(u"The site didn't accept your browser's login. Log in there with \"Stay signed "
                             u"in\", wait a minute, then retry."),
                {retry, {credentials}}};
    if (was_login_refused)
        return {translatable(u"The site didn't accept this login."), {credentials, {retry}}};
    // Its page was asked for the present one.
    if (may_have_moved && !request.received.isEmpty())
        return {translatable(u"The address of this film has run out. Play it once more in the browser."),
                {nothing, {retry, credentials}}};
    if (wants_login && !facts.may_log_in)
        return {
            translatable(u"%s wants a login, but by http, where others can read it. Paste its own address in "
                         u"Manual mode to log in there."),
            {credentials, {retry}}};
    // A login for the requested host wouldn't open the other, so the text names the host that
    // wants one.
    if (wants_login && refusing_host(facts) != QUrl(request.url).host())
        return {translatable(u"The page leads to %s, which wants a login of its own."),
                {credentials, {retry}}};
    ErrorText error = reason_text(facts.stop_reason);
    // It may be one piece that the site has lost; the download goes on from what it has. Or a page has
    // another film than the one that has arrived.
    if (facts.stop_reason == ydsr_removed_content && (facts.state == yst_download_failed || facts.has_file))
        error.help.others.insert(retry);
    return error;
}

// Most players get their film by a script, which the browser alone runs.
QString advice_text(const RowFacts &facts)
{
    static constexpr EnumSet unread{ydsr_unsupported, ydsr_no_av_content};
    const bool has_failed = facts.state == yst_info_failed && unread.contains(facts.stop_reason);
    const bool is_for_browsers = facts.state == yst_download_failed && facts.stop_reason == ydsr_forbidden;
    // None for what came by Radar: the user has done already what the advice says.
    if (!(facts.state == yst_info_none || has_failed || is_for_browsers) ||
        facts.progress.request.origin == request_origin_radar)
        return {};
    return translate(u"If it plays in your browser: switch to Radar, and play it there."_s);
}

// Where they tell more than we could: when a stream will begin, or why there is no film.
QString words_of_site(const RowFacts &facts)
{
    // Static, so that the pattern is compiled once. From "Starting soon. Premieres in 3 hours" it
    // takes "Premieres in 3 hours", as the match runs to the end of the line.
    static const QRegularExpression time(
        uR"(\b(?:Premieres|This live event will begin|Starts|Live) in .+)"_s);
    // Without a match this is empty, and row_view() takes the text of the reason.
    if (facts.stop_reason == ydsr_live_offline)
        return time.match(facts.error).captured();
    const QString words = facts.stop_reason == ydsr_refused ? words_of_refusal(facts.error) : QString();
    return words.isEmpty() ? words : translate_fmt(u"Not available: %s"_s, {discreet(one_line(words))});
}

QString rough_time(double seconds)
{
    return get_international().user_default().build_duration_string(seconds);
}

double megabytes(qint64 bytes)
{
    return double(bytes) / (1024 * 1024);
}

QString stream_kind(const TStreamState &stream)
{
    if (stream.have_video_only())
        return translate(u"video"_s);
    return stream.have_audio_only() ? translate(u"audio"_s) : translate(u"video+audio"_s);
}

QString playlist_text(const RowFacts &facts)
{
    const TProgressBloc &progress = facts.progress;
    const QString &status = progress.ydl_progress.status;
    // While titles are cut off, the row tells how many wait instead of how many are to go.
    if (facts.cut_off_count > 0)
        return translate_fmt(u"Downloading playlist: %d done, %d wait until their site answers"_s,
                             {facts.done_count, facts.cut_off_count});
    if (status == "downloading"_L1)
        return translate_fmt(u"Downloading playlist: %d to go, %d done"_s,
                             {facts.wanted_count - facts.done_count, facts.done_count});
    if (status == "finished"_L1)
        return translate_fmt(u"Downloading playlist: %d done"_s, {qint64(progress.global_total)});
    return translate(waiting_for_titles.toString());
}

QString stream_text(const RowFacts &facts)
{
    const TProgressBloc &progress = facts.progress;
    const TYdlProgressParser &report = progress.ydl_progress;
    const double size = megabytes(report.downloaded_bytes);
    if (progress.live_stream)
        return translate_fmt(u"Downloading Livestream: %s, size: %.2f Mb"_s,
                             {rough_time(report.elapsed), size});
    const int index = report.stream_index;
    // The index comes from a report and may lie outside the list; the kind is then shown as "?"
    // instead of being read from beyond its end.
    const bool is_known = index >= 0 && index < progress.streams.size();
    // Counted from 1 for the user: index 0 of two streams gives #1/2.
    TVarRecArray arguments{is_known ? stream_kind(progress.streams[index]) : u"?"_s, index + 1,
                           progress.streams.size(), size};
    // One report for picture and sound together counts as stream 1 of 1.
    if (index == TYdlProgressParser::all_streams)
        arguments = {translate(u"video+audio"_s), 1, 1, size};
    if (!facts.time_left)
        return translate_fmt(u"Downloading %s stream #%d/%d: %.2f Mb"_s, arguments);
    // Joins as the fifth argument and so must stay behind the four others, in the order of the
    // placeholders.
    arguments += rough_time(facts.time_left->AsSeconds());
    return translate_fmt(u"Downloading %s stream #%d/%d: %.2f Mb, ETA: %s"_s, arguments);
}

QString download_text(const RowFacts &facts)
{
    const TProgressBloc &progress = facts.progress;
    const TYdlProgressParser &report = progress.ydl_progress;
    if (facts.is_playlist)
        return playlist_text(facts);
    // A live recording that is being stopped, or is recorded already, still needs a moment; its
    // last report would otherwise go on being shown as a running download.
    if (progress.live_stream && (facts.is_stopping || progress.work_files.is_recorded()))
        return translate(u"The recording is being ended, please wait ..."_s);
    if (report.status.trimmed().isEmpty())
        return {};
    if (!report.is_download) // a post-processor; some have their turn before the download
        return report.downloaded_bytes > 0
                   ? translate_fmt(u"Working on %s, please wait ..."_s, {report.processor})
                   : translate(u"Download starting, Please wait ..."_s);
    // A stream that has finished stays on show until something else begins.
    if (report.status == "downloading"_L1 || report.status == "finished"_L1)
        return stream_text(facts);
    return translate_fmt(u"Condition signaled (%s) ..."_s, {report.status});
}

QString conversion_text(const RowFacts &facts)
{
    constexpr double worth_telling = 15; // seconds of the medium
    const TProgressBloc &progress = facts.progress;
    if (progress.ydl_progress.status == "finished"_L1)
        return translate(u"Post processing finished"_s);
    if (progress.ydl_progress.status != "postprocessing"_L1)
        return {};
    if (!facts.time_left)
        return translate(u"Post processing, please wait ..."_s);
    const QString time_left = rough_time(facts.time_left->AsSeconds());
    // With 15 seconds done or fewer, only the time left is told; beyond that both are.
    if (progress.global_progress > worth_telling)
        return translate_fmt(u"Post processing: %s done, ETA: %s"_s,
                             {rough_time(progress.global_progress), time_left});
    return translate_fmt(u"Post processing: ETA: %s"_s, {time_left});
}

QString shown_address(const RowFacts &facts)
{
    // yt-dlp hangs data for its own use behind this mark. It is cut off, and an address without
    // the mark stays whole.
    return discreet(one_line(facts.progress.request.url.section(u"#__youtubedl_smuggle"_s, 0, 0)));
}

QString fault_text(const RowFacts &facts)
{
    // Only a playlist has this count, set in row_facts() when it is done, so it speaks for its
    // titles before a fault of its own is asked for.
    if (facts.faulty_count > 0)
        return translate_fmt(u"Download complete, but something is missing in %d of %d title(s)."_s,
                             {facts.faulty_count, facts.wanted_count});
    const WorkFiles &files = facts.progress.work_files;
    const double read = files.reading().duration;
    const double length = read > 0 ? read : facts.duration; // without ffprobe
    switch (facts.fault) {
    case MediaFault::none:
        break;
    case MediaFault::broke_off:
        return translate(u"The live stream broke off. What was recorded is saved."_s);
    case MediaFault::shortened:
        // With a read length of 580 seconds, 30 lost and 600 promised, it tells of 550 out of 600:
        // the larger of the two lengths is taken as the whole.
        return translate_fmt(
            u"Download complete, but only %s of %s came."_s,
            {clock_time(length - files.lost()), clock_time(std::max(length, facts.duration))});
    case MediaFault::silent:
        return translate(u"Download complete, but the site has given no sound with it."_s);
    case MediaFault::omits_subtitles:
        return translate(
            u"Download complete, but a subtitle is missing: it is empty or doesn't fit this kind of file."_s);
    }
    return {};
}

bool shows_no_titles(const RowFacts &facts)
{
    // It was read without an error and still has no entry; row_view() offers a login for it.
    return facts.state == yst_info_avail && facts.is_playlist && facts.title_count == 0;
}

// What the user should know of a download that hasn't failed, the gravest first. Mostly there is nothing.
QString warning_text(const RowFacts &facts)
{
    // Two states in which a finished file waits for its place: after the download and after the
    // conversion.
    const bool awaits_place = facts.state == yst_download_success || facts.state == yst_postprocess_success;
    // These states are also passed on the way to the next step; the stop reason then says that the
    // step ended well, and there is nothing to warn of.
    const bool goes_on = awaits_place && facts.stop_reason == ydsr_ended_without_error;
    if (!in_stable_state(facts.state) || goes_on)
        return {};
    if (facts.is_unsaved && facts.state != yst_done)
        return translate(u"Not saved: the working folder takes no files."_s);
    if (awaits_place && facts.stop_reason == ydsr_disk_full)
        return translate(u"The disk of the target folder is full."_s);
    if (facts.has_recording)
        return translate(recording_kept.toString());
    // Goes before the failed ones: of 3 failed titles, 2 for want of a login, the row tells of the
    // 2, and row_view() offers the credentials for them.
    if (facts.refused_count > 0)
        return translate_fmt(u"%d of %d title(s) want a login"_s, {facts.refused_count, facts.wanted_count});
    if (facts.failed_count > 0)
        return translate_fmt(u"%d of %d title(s) failed"_s, {facts.failed_count, facts.wanted_count});
    if (facts.state == yst_info_avail && facts.is_incomplete)
        return translate(u"Some titles could not be read"_s);
    if (shows_no_titles(facts))
        return translate(u"This playlist shows no titles. It may want a login."_s);
    if (const QString fault = fault_text(facts); !fault.isEmpty())
        return fault;
    if (facts.new_titles > 0)
        return translate_fmt(u"%d new title(s) to choose from"_s, {facts.new_titles});
    if (facts.left != Left::away)
        return {};
    return facts.is_playlist ? translate_fmt(u"The files of %d title(s) have gone, or their drive is away."_s,
                                             {facts.away_count})
                             : translate(u"Downloaded, but the file has gone, or its drive is away."_s);
}

QString awaited_text(const RowFacts &facts)
{
    // While it is analysed, a download has just its address to tell it from others, so the text
    // quotes it. A title of a playlist is known by name already.
    const bool has_no_name = in_info(facts.state) && !facts.is_title; // but its address
    switch (facts.awaited) {
    case Awaited::nothing:
        break;
    case Awaited::rival:
        if (has_no_name)
            return translate_fmt(u"\"%s\" waits for others, as the site allows no more connections."_s,
                                 {shown_address(facts)});
        return translate(u"The site allows no more connections. This one waits for the others."_s);
    case Awaited::limit:
        if (has_no_name)
            return translate_fmt(u"\"%s\" has to wait, as the site allows no more requests for now."_s,
                                 {shown_address(facts)});
        return translate(u"The site allows no more requests for now. This goes on by itself later."_s);
    case Awaited::network:
        if (has_no_name)
            return translate_fmt(u"\"%s\" can't be reached. This goes on by itself once it can."_s,
                                 {shown_address(facts)});
        return translate(u"The site can't be reached. This goes on by itself once it can."_s);
    }
    return {};
}

QString status_text(const RowFacts &facts, float percent)
{
    // Goes before everything else, whatever the state. shown_percent() asks for it first, too, so
    // that text and bar agree.
    if (facts.copied_percent)
        return translate_fmt(u"Copying to the target folder: %d %%"_s, {*facts.copied_percent});
    // Asked before "Ready to resume" and the state's "Ready to download", as without a chosen
    // title there is nothing to start.
    if (facts.state == yst_info_avail && facts.is_playlist && facts.wanted_count == 0)
        return translate(waiting_for_titles.toString());
    // From 1 percent on there is something to go on with; 0.4 still counts as a new start. What is
    // marked as Left::other_file isn't called resumable either.
    if (facts.state == yst_info_avail && percent >= 1 && facts.left != Left::other_file)
        return translate(u"Ready to resume"_s);
    // What waits makes no progress, so the reason for it goes before the last report of the
    // download.
    QString running = awaited_text(facts);
    if (!running.isEmpty())
        return running;
    if (facts.state == yst_downloading)
        running = download_text(facts);
    else if (facts.state == yst_postprocessing)
        running = conversion_text(facts);
    if (!running.isEmpty())
        return running;
    const StateText text = state_text(facts.state);
    return translate_fmt((facts.is_title ? text.title : text.download).toString(), {shown_address(facts)});
}

QString facts_text(const RowFacts &facts)
{
    if (facts.is_playlist) {
        // Lists that haven't been read are entries, too, but no titles: 12 entries with 2 such
        // lists give 10 titles and "2 more list(s) to read".
        const QString titles = translate_fmt(u"Playlist: %d title(s), %d selected"_s,
                                             {facts.title_count - facts.unread_lists, facts.wanted_count});
        return facts.unread_lists == 0
                   ? titles
                   : join_texts({titles, translate_fmt(u"%d more list(s) to read"_s, {facts.unread_lists})},
                                u" · "_s);
    }
    if (facts.progress.live_stream) {
        const QDateTime start = QDateTime::fromSecsSinceEpoch(facts.creation_timestamp);
        return translate_fmt(u"live started from %s"_s, {QLocale().toString(start, QLocale::ShortFormat)});
    }
    QStringList texts;
    if (const QString duration = clock_time(facts.duration); !duration.isEmpty())
        texts += duration;
    // A conversion to sound alone leaves no picture whose size could be told.
    if (!facts.resolution.isEmpty() && !facts.progress.conversion.drops_picture())
        texts += facts.resolution;
    if (facts.size > 0)
        texts += file_size_text(facts.size);
    return join_texts(texts, u" · "_s);
}

QLatin1StringView kind_icon(const RowFacts &facts)
{
    struct Kind {
        QLatin1StringView icon;
        std::initializer_list<QLatin1StringView> extensions;
    };
    // Made once and kept. The extensions are compared as they stand here, in lower case, and one
    // that isn't listed ends as "film".
    static const Kind kinds[] = {
        {"image"_L1, {"jpg"_L1, "jpeg"_L1, "png"_L1, "gif"_L1, "webp"_L1, "svg"_L1}},
        {"film"_L1,
         {"mp4"_L1, "mov"_L1, "webm"_L1, "wmv"_L1, "mkv"_L1, "flv"_L1, "ogv"_L1, "avi"_L1, "mpg"_L1,
          "mpeg"_L1, "f4v"_L1}},
        {"archive"_L1, {"zip"_L1, "7z"_L1, "rar"_L1, "tar"_L1, "gz"_L1}},
        {"music"_L1, {"mp3"_L1, "ogg"_L1, "aac"_L1, "wma"_L1, "wav"_L1, "m4a"_L1, "opus"_L1, "flac"_L1}},
    };
    if (facts.is_playlist)
        return "playlist"_L1;
    if (facts.progress.live_stream)
        return "live"_L1;
    // Goes before the extension: an mp4 of which only the sound is kept is music.
    if (facts.progress.conversion.drops_picture())
        return "music"_L1;
    for (const Kind &kind : kinds)
        if (std::ranges::find(kind.extensions, facts.extension) != kind.extensions.end())
            return kind.icon;
    return "film"_L1;
}

// A live stream has no end to compare with.
float shown_percent(const RowFacts &facts)
{
    if (facts.copied_percent)
        return float(*facts.copied_percent);
    const bool is_recording = facts.state == yst_downloading && facts.progress.live_stream;
    // Rests on the order of the states, as all from yst_postprocess_success on count as full.
    // yst_download_success comes before the conversion and so is named by itself.
    if (is_recording || facts.state == yst_download_success || facts.state >= yst_postprocess_success)
        return 100;
    // Keeps the bar in its range: 103 shows as 100, and -1 as 0.
    return qBound(0.0F, global_progress_percent(facts.progress), 100.0F);
}

QString resolution_of(const Tvideo_downloader &item)
{
    // There may be no such stream, as for sound alone, or one without a width; both give an empty
    // text, which facts_text() leaves out. Otherwise 1920 and 1080 give 1920x1080.
    const std::optional<Tydl_stream_spec> video = item.selected_video_stream();
    return video && video->width > 0 ? u"%1x%2"_s.arg(video->width).arg(video->height) : QString();
}

} // namespace

RowFacts row_facts(const Tvideo_downloader &item)
{
    // The names have to keep the order of the members in RowFacts, which C++ asks of such
    // initialisers. What is left out keeps its default and is filled below, where it applies.
    RowFacts facts{
        .state = item.state(),
        .stop_reason = item.download_stop_reason(),
        .progress = item.progress(),
        .title = shown_title(item),
        .extension = item.metainfo().ext,
        .duration = item.metainfo().duration,
        .resolution = resolution_of(item),
        .size = item.media_size(),
        .creation_timestamp = item.metainfo().creation_timestamp,
        .is_title = item.owner() != nullptr,
        .is_playlist = item.is_playlist(),
        .copied_percent = item.copied_percent(),
        .awaited = item.awaited(),
        .is_stopping = item.is_stopping(),
        .is_unsaved = item.is_unsaved(),
        .has_recording = item.has_recording(),
        .has_file = !item.arrived_path().isEmpty(),
        .left = item.left(),
        .lacks_subtitles = item.state() == yst_postprocess_failed && item.lacks_subtitles(),
        .fault = item.fault(),
    };
    // Another tick analyses it, so that is no error.
    if (facts.is_title && facts.state == yst_info_failed && facts.stop_reason == ydsr_user_stopped)
        facts.state = yst_ready;
    // Comes after the state may have been set back to yst_ready, so such a title gets neither an
    // error text nor a credential.
    if (in_error_state(facts.state)) {
        facts.error = item.error();
        // The present login goes in place of the one in the copied progress, and error_text()
        // judges by it.
        facts.progress.request.credential = item.credential();
        facts.may_log_in = item.may_log_in();
    }
    if (facts.is_playlist) {
        facts.title_count = item.entry_count();
        facts.wanted_count = item.wanted_count();
        facts.done_count = std::ranges::count(item.list_wanted(true), yst_done, &Tvideo_downloader::state);
        const auto has_file = [](const Tvideo_downloader *title) { return !title->arrived_path().isEmpty(); };
        // For a playlist this replaces the answer from above: one title with a file is enough,
        // whether it is wanted now or not.
        facts.has_file = std::ranges::any_of(item.list_children(), has_file);
        facts.failed_count = item.failed_count();
        if (facts.state == yst_downloading)
            facts.cut_off_count = std::ranges::count_if(item.list_wanted(true), [](const auto *title) {
                // A title that waits for a rival isn't cut off: it gets its turn when the others
                // end.
                return title->awaited() == Awaited::limit || title->awaited() == Awaited::network;
            });
        if (facts.failed_count > 0)
            facts.refused_count =
                std::ranges::count_if(item.list_wanted(true), &Tvideo_downloader::wants_login);
        // The files are asked for only when the whole playlist is done; before that both counts
        // stay 0 and bring no warning.
        if (facts.state == yst_done) {
            const QList<Tvideo_downloader *> titles = item.list_wanted(true);
            facts.away_count = std::ranges::count(titles, Left::away, &Tvideo_downloader::left);
            // Counts the titles without a fault and takes the rest: 10 titles, 8 with
            // MediaFault::none, give 2, whatever kinds of fault they have.
            facts.faulty_count =
                titles.size() - std::ranges::count(titles, MediaFault::none, &Tvideo_downloader::fault);
        }
        facts.unread_lists = item.unread_lists();
        facts.new_titles = item.new_titles();
        facts.is_incomplete = item.metainfo().is_incomplete;
    }
    return facts;
}

RowView row_view(const RowFacts &facts)
{
    const bool is_stable = in_stable_state(facts.state);
    // A finished download counts as having a file even if that has gone, so the folder button
    // stays, and show_file() opens the folder or tells what happened.
    RowView view{
        .title = discreet(one_line(facts.title)),
        .address = shown_address(facts),
        .facts = facts_text(facts),
        .icon = kind_icon(facts),
        .percent = shown_percent(facts),
        .can_remove = is_stable || in_info(facts.state), // an analysis may hang
        .has_file = facts.has_file || facts.state == yst_done,
    };
    if (in_error_state(facts.state)) {
        const ErrorText error = error_text(facts);
        view.status = words_of_site(facts);
        if (view.status.isEmpty())
            view.status = translate_fmt(error.text.toString(), {refusing_host(facts)});
        view.is_error = true;
        view.help = error.help;
        view.advice = advice_text(facts);
        // After a failed conversion, or a transfer that came short, another choice can help.
        view.can_choose = // with a file there is a way back
            facts.has_file || facts.state == yst_postprocess_failed ||
            (facts.state == yst_download_failed && facts.stop_reason == ydsr_incomplete);
        if (facts.has_recording) // which removing the row would delete
            view.status.prepend(translate(recording_kept.toString()) + u" · "_s);
        return view;
    }
    // A warning takes the place of the status, and its being there is what sets is_warning, by
    // which HeadLine hides the done mark.
    view.status = warning_text(facts);
    view.is_warning = !view.status.isEmpty();
    if (!view.is_warning)
        view.status = status_text(facts, view.percent);
    // Not analysed yet, by the order of the states. A title isn't pending, as it has its name from
    // the playlist.
    view.is_pending = !facts.is_title && facts.state < yst_info_avail;
    view.is_converting = in_postprocess(facts.state);
    // Waiting for the analysis is no work yet, so neither the loading sign nor the busy bar runs
    // for it.
    view.is_at_work = !is_stable && facts.state != yst_info_queue;
    // With its file away a download isn't over: show_actions() then shows the switch instead of
    // again_.
    view.is_done = facts.state == yst_done && facts.left != Left::away;
    view.awaits_start = facts.state == yst_info_avail && (!facts.is_playlist || facts.wanted_count > 0);
    // While a download runs, show_actions() therefore still shows choose_, but disabled.
    view.can_choose = is_stable && facts.state >= yst_info_avail;
    // Ways out without an error: the download itself stands, but a login could bring the titles
    // that are held back.
    if (is_stable && (facts.refused_count > 0 || shows_no_titles(facts)))
        view.help = {credentials, {retry}};
    else if (facts.state == yst_info_avail && facts.is_incomplete)
        view.help.solution = retry;
    return view;
}
