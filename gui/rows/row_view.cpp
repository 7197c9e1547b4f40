#include "gui/rows/row_view.h"

#include "core/locale/amount_text.h"
#include "core/locale/international.h"
#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "engine/item/video_downloader.h"
#include "engine/model/credential.h"
#include "gui/controls/one_line.h"
#include "gui/downloads/media_facts.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// What a state says until there is something better to say; a title of a playlist has less room.
struct StateText {
    eydl_state state;
    QStringView download;
    QStringView title = download;
};
constexpr StateText state_texts[] = {
    {yst_ready, translatable(u"Ready to analyse \"%s\""), translatable(u"Ready to analyse ...")},
    {yst_info_queue, translatable(u"Analysing \"%s\", please wait...")},
    {yst_info_fetching, translatable(u"Analysing \"%s\", please wait...")},
    {yst_download_queue, translatable(u"Please wait, download will begin ...")},
    {yst_downloading, translatable(u"Downloading in progress ...")},
    {yst_download_stopped, translatable(u"Download paused")},
    {yst_download_success, translatable(u"Download success, post-processing to start..."),
     translatable(u"Download Finished.")},
    {yst_postprocess_queue, translatable(u"Post processing will start shortly ...")},
    {yst_postprocessing, translatable(u"Post processing ..."),
     translatable(u"Post processing in progress ...")},
    {yst_postprocess_stopped, translatable(u"Download paused")},
    {yst_postprocess_success, translatable(u"Post processing finished")},
    {yst_finishing, translatable(u"Post processing finished")},
    {yst_done, translatable(u"Download complete.")},
};

constexpr QStringView recording_kept = translatable(u"The recording is kept, but not saved yet");
constexpr QStringView waiting_for_titles = translatable(u"Playlist waiting for title selection ...");

using enum RowHelp;

struct ErrorText {
    QStringView text;
    RowHelps help = {};
};

struct ReasonText {
    eydl_download_stop_reason reason;
    ErrorText error;
};
constexpr ReasonText reason_texts[] = {
    {ydsr_generic_error,
     {translatable(u"Generic error.If this continue, please report a bug."), {retry, report, credentials}}},
    {ydsr_io_error,
     {translatable(u"Target and/or working folder are not accessible for write."), {retry, choose_folders}}},
    {ydsr_disk_full,
     {translatable(u"The disk of the working folder is full. Make room, then retry."),
      {retry, choose_working_folder}}},
    {ydsr_incomplete,
     {translatable(u"The site has sent less than was chosen. Retry, or choose another format."),
      {retry, report}}},
    {ydsr_untrusted,
     {translatable(u"This server's certificate can't be trusted, so nothing was fetched."), {retry}}},
    {ydsr_obstruction_error,
     {translatable(u"Target file already exist. Please delete it before retrying."), {retry}}},
    {ydsr_unsupported,
     {translatable(u"Unsupported URL. If you think it's an error, please report a bug."),
      {report, credentials}}},
    {ydsr_country_locked, {translatable(u"This content is unavailable in your country.")}},
    {ydsr_private_content,
     {translatable(u"This content is private. Please set authentication to bypass."), {credentials, retry}}},
    {ydsr_removed_content, {translatable(u"This content has been removed and/or is no longer available.")}},
    {ydsr_extractor_error,
     {translatable(u"Internal extractor/downloader error. Please report a bug or edit credential."),
      {credentials, retry, report}}},
    {ydsr_user_stopped, {translatable(u"Operation stopped by user."), {retry}}},
    // The login may be mended elsewhere: in the settings, or in the browser.
    {ydsr_auth_error, {translatable(u"This content need authentication to download."), {credentials, retry}}},
    {ydsr_net_error, {translatable(u"A network error has occured. You can retry later."), {retry}}},
    {ydsr_zombie_error,
     {translatable(
          u"No download activity has been detected for a while. Are you still connected to Internet"),
      {retry}}},
    {ydsr_other_film, {translatable(u"The page shows this film now. Retry to download it."), {retry}}},
    {ydsr_too_large, {translatable(u"This page is endless, or too large to be read."), {retry}}},
    {ydsr_too_busy, {translatable(u"Too busy. Try again later"), {retry}}},
    {ydsr_server_error, {translatable(u"Server error. Try again later"), {retry}}},
    {ydsr_live_offline, {translatable(u"Livestream seems to be offline now. Retry later."), {retry}}},
    {ydsr_drm_protected, {translatable(u"This content is DRM protected. It can't be downloaded."), {retry}}},
    {ydsr_no_av_content,
     {translatable(u"No video or audio can be found in this post"), {report, credentials}}},
};

ErrorText error_text(const RowFacts &facts)
{
    switch (facts.state) {
    case yst_engine_error:
        return {translatable(u"Engine error. Click the button to open settings"), {open_settings}};
    case yst_access_error:
        return {translatable(u"Access error. Click the button to open settings"),
                {retry, choose_working_folder}};
    case yst_info_none:
        return {translatable(u"Unsupported URL. Nothing found to download here"), {report}};
    case yst_postprocess_failed:
        if (facts.stop_reason == ydsr_disk_full || facts.stop_reason == ydsr_io_error)
            return std::ranges::find(reason_texts, facts.stop_reason, &ReasonText::reason)->error;
        if (facts.stop_reason == ydsr_no_av_content)
            return {translatable(u"This video has no sound. Choose another format."), {retry}};
        return {facts.lacks_subtitles
                    ? translatable(u"Post-processing failed due to subtitles no longer available.")
                    : translatable(u"Post-processing failed for unknown cause."),
                {retry, report, choose_conversion}};
    default:
        if (facts.stop_reason == ydsr_unsupported && facts.progress.request.origin == request_origin_radar)
            return {translatable(u"RADAR: Nothing found to download here.")};
        if ((facts.stop_reason == ydsr_auth_error || facts.stop_reason == ydsr_private_content) &&
            have_auth(facts.progress.request.credential))
            return {facts.progress.login_pages.isEmpty()
                        ? translatable(u"The site didn't accept this login.")
                        : translatable(u"The page leads to %s, which wants a login of its own."),
                    {credentials, retry}};
        const auto found = std::ranges::find(reason_texts, facts.stop_reason, &ReasonText::reason);
        return found == std::end(reason_texts) ? reason_texts[0].error : found->error;
    }
}

// A stream that has not begun: the site says when it will.
QString announcement(const RowFacts &facts)
{
    static const QRegularExpression time(
        uR"(\b(?:Premieres|This live event will begin|Starts|Live) in .+)"_s);
    return facts.stop_reason == ydsr_live_offline ? time.match(facts.error).captured() : QString();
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

QString downloading_text(const RowFacts &facts)
{
    const TProgressBloc &progress = facts.progress;
    const TYdlProgressParser &report = progress.ydl_progress;
    const double size = megabytes(report.downloaded_bytes);
    if (progress.live_stream && facts.is_stopping)
        return translate(u"The recording is being ended, please wait ..."_s);
    if (progress.live_stream)
        return translate_fmt(u"Downloading Livestream: %s, size: %.2f Mb"_s,
                             {rough_time(report.elapsed), size});
    if (facts.is_playlist)
        return translate_fmt(
            u"Downloading playlist: %d to go, %d done"_s,
            {qint64(progress.global_total - progress.global_progress), qint64(progress.global_progress)});

    const int index = report.stream_index;
    const bool is_known = index >= 0 && index < progress.streams.size();
    TVarRecArray arguments{is_known ? stream_kind(progress.streams[index]) : u"?"_s, index + 1,
                           progress.streams.size(), size};
    if (index == TYdlProgressParser::all_streams)
        arguments = {translate(u"video+audio"_s), 1, 1, size};
    if (!facts.time_left)
        return translate_fmt(u"Downloading %s stream #%d/%d: %.2f Mb"_s, arguments);
    arguments += rough_time(facts.time_left->AsSeconds());
    return translate_fmt(u"Downloading %s stream #%d/%d: %.2f Mb, ETA: %s"_s, arguments);
}

QString download_text(const RowFacts &facts)
{
    const TYdlProgressParser &report = facts.progress.ydl_progress;
    const QString &status = report.status;
    if (status == "downloading"_L1)
        return downloading_text(facts);
    if (status == "postprocessing"_L1)
        return translate_fmt(u"Working on %s, please wait ..."_s, {report.processor});
    if (status == "finished"_L1)
        return facts.is_playlist
                   ? translate_fmt(u"Downloading playlist: %d done"_s, {qint64(facts.progress.global_total)})
                   : QString();
    if (status == "started"_L1)
        return translate(u"Download starting, Please wait ..."_s);
    if (status == "waiting"_L1)
        return translate(u"The site allows no more connections. This one waits for the others."_s);
    if (status == "idle"_L1)
        return translate(waiting_for_titles.toString());
    return status.trimmed().isEmpty() ? QString() : translate_fmt(u"Condition signaled (%s) ..."_s, {status});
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
    if (progress.global_progress > worth_telling)
        return translate_fmt(u"Post processing: %s done, ETA: %s"_s,
                             {rough_time(progress.global_progress), time_left});
    return translate_fmt(u"Post processing: ETA: %s"_s, {time_left});
}

QString shown_address(const RowFacts &facts)
{
    return discreet(one_line(facts.progress.request.url));
}

QString status_text(const RowFacts &facts, float percent)
{
    const bool is_at_rest = in_stable_state(facts.state) && facts.state != yst_done;
    if (is_at_rest && facts.is_unsaved)
        return translate(u"Not saved: the working folder takes no files."_s);
    if (is_at_rest && facts.has_recording)
        return translate(recording_kept.toString());
    if (facts.state == yst_done && facts.broke_off)
        return translate(u"The live stream broke off. What was recorded is saved."_s);
    if (facts.state == yst_done && facts.omits_subtitles)
        return translate(
            u"Download complete, but a subtitle is missing: it is empty or doesn't fit this kind of file."_s);
    if (facts.state == yst_done && facts.shortened_length > 0)
        return translate_fmt(u"Download complete, but only %s of %s came."_s,
                             {clock_time(facts.shortened_length), clock_time(facts.duration)});
    if (facts.state == yst_done && facts.lacks_sound)
        return translate(u"Download complete, but the site has given no sound with it."_s);
    if (is_at_rest && facts.failed_count > 0)
        return translate_fmt(u"%d of %d title(s) failed"_s, {facts.failed_count, facts.wanted_count});
    const bool awaits_place = facts.state == yst_download_success || facts.state == yst_postprocess_success;
    if (awaits_place && facts.stop_reason == ydsr_disk_full)
        return translate(u"The disk of the target folder is full."_s);
    if (facts.copied_percent)
        return translate_fmt(u"Copying to the target folder: %d %%"_s, {*facts.copied_percent});
    if (facts.state == yst_info_avail && facts.is_incomplete)
        return translate(u"Some titles could not be read"_s);
    if (facts.state == yst_info_avail && facts.is_playlist && facts.title_count == 0)
        return translate(u"This playlist shows no titles. It may want a login."_s);
    if (facts.state == yst_info_avail && facts.is_playlist && facts.wanted_count == 0)
        return translate(waiting_for_titles.toString());
    if (facts.state == yst_info_avail)
        return percent < 1 ? translate(u"Ready to download"_s) : translate(u"Ready to resume"_s);
    QString running;
    if (facts.state == yst_downloading)
        running = download_text(facts);
    else if (facts.state == yst_postprocessing)
        running = conversion_text(facts);
    if (!running.isEmpty())
        return running;
    const auto text = std::ranges::find(state_texts, facts.state, &StateText::state);
    return translate_fmt((facts.is_title ? text->title : text->download).toString(), {shown_address(facts)});
}

QString facts_text(const RowFacts &facts)
{
    if (facts.is_playlist) {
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
    if (!facts.resolution.isEmpty())
        texts += facts.resolution;
    if (facts.expected_size > 0)
        texts += translate_fmt(u"%.1f Mb"_s, {megabytes(facts.expected_size)});
    return join_texts(texts, u" · "_s);
}

QLatin1StringView kind_icon(const RowFacts &facts)
{
    struct Kind {
        QLatin1StringView icon;
        std::initializer_list<QLatin1StringView> extensions;
    };
    static const Kind kinds[] = {
        {"image"_L1, {"jpg"_L1, "jpeg"_L1, "png"_L1, "gif"_L1, "webp"_L1, "svg"_L1}},
        {"film"_L1,
         {"mp4"_L1, "mov"_L1, "webm"_L1, "wmv"_L1, "mkv"_L1, "flv"_L1, "ogv"_L1, "avi"_L1, "mpg"_L1,
          "mpeg"_L1, "f4v"_L1}},
        {"archive"_L1, {"zip"_L1, "7z"_L1, "rar"_L1, "tar"_L1, "gz"_L1}},
        {"music"_L1, {"mp3"_L1, "ogg"_L1, "aac"_L1, "wma"_L1, "wav"_L1}},
    };
    if (facts.is_playlist)
        return "playlist"_L1;
    if (facts.progress.live_stream)
        return "live"_L1;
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
    if (is_recording || facts.state >= yst_postprocess_success)
        return 100;
    return qBound(0.0F, global_progress_percent(facts.progress), 100.0F);
}

QString resolution_of(const Tvideo_downloader &item)
{
    const std::optional<Tydl_stream_spec> video = item.selected_video_stream();
    return video && video->width > 0 ? u"%1x%2"_s.arg(video->width).arg(video->height) : QString();
}

} // namespace

RowFacts row_facts(const Tvideo_downloader &item)
{
    RowFacts facts{
        .state = item.state(),
        .stop_reason = item.download_stop_reason(),
        .progress = item.progress(),
        .title = shown_title(item),
        .extension = item.metainfo().ext,
        .duration = item.metainfo().duration,
        .resolution = resolution_of(item),
        .expected_size = item.expected_size(),
        .creation_timestamp = item.metainfo().creation_timestamp,
        .is_title = item.owner() != nullptr,
        .is_playlist = item.is_playlist(),
        .copied_percent = item.copied_percent(),
        .is_stopping = item.is_stopping(),
        .is_unsaved = item.is_unsaved(),
        .has_recording = item.has_recording(),
        .lacks_subtitles = item.state() == yst_postprocess_failed && item.lacks_subtitles(),
        .broke_off = item.broke_off(),
        .omits_subtitles = item.state() == yst_done &&
                           (item.omits_subtitles() ||
                            std::ranges::any_of(item.list_wanted(true), &StoredItem::omits_subtitles)),
        .shortened_length = item.state() == yst_done ? item.shortened_length() : 0,
        .lacks_sound = item.state() == yst_done && item.lacks_sound(),
    };
    if (in_error_state(facts.state)) {
        facts.error = item.error();
        facts.progress.request.credential = item.credential();
    }
    if (facts.is_playlist) {
        facts.title_count = item.entry_count();
        facts.wanted_count = item.wanted_count();
        facts.finished_count = item.finished_count();
        facts.failed_count = item.failed_count();
        facts.unread_lists = item.unread_lists();
        facts.is_incomplete = item.metainfo().is_incomplete;
    }
    return facts;
}

RowView row_view(const RowFacts &facts)
{
    const bool is_stable = in_stable_state(facts.state);
    RowView view{
        .title = discreet(one_line(facts.title)),
        .address = shown_address(facts),
        .facts = facts_text(facts),
        .icon = kind_icon(facts),
        .percent = shown_percent(facts),
        .can_remove = is_stable || in_info(facts.state), // an analysis may hang
    };
    if (in_error_state(facts.state)) {
        const ErrorText error = error_text(facts);
        const QString when = announcement(facts);
        const QStringList &sites = facts.progress.login_pages;
        const QString refusing_site = QUrl(sites.value(sites.size() - 1)).host();
        view.status = when.isEmpty() ? translate_fmt(error.text.toString(), {refusing_site}) : when;
        view.is_error = true;
        view.help = error.help;
        // It may be one piece that the site has lost; the download goes on from what it has.
        if (facts.state == yst_download_failed && facts.stop_reason == ydsr_removed_content)
            view.help.insert(retry);
        view.can_choose =
            (facts.state == yst_postprocess_failed && facts.stop_reason == ydsr_no_av_content) ||
            (facts.state == yst_download_failed && facts.stop_reason == ydsr_incomplete);
        if (facts.has_recording) // which removing the row would delete
            view.status.prepend(translate(recording_kept.toString()) + u" · "_s);
        return view;
    }
    view.status = status_text(facts, view.percent);
    view.is_pending = !facts.is_title && facts.state < yst_info_avail;
    view.is_converting = in_postprocess(facts.state);
    view.is_at_work = !is_stable && facts.state != yst_info_queue;
    view.is_done = facts.state == yst_done;
    view.can_choose = is_stable && facts.state >= yst_info_avail;
    view.has_file = view.is_done || facts.finished_count > 0;
    if (facts.state == yst_info_avail && facts.is_incomplete)
        view.help.insert(retry);
    return view;
}
