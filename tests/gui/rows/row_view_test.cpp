#include "core/locale/international.h"
#include "gui/rows/row_view.h"
#include "tests/print.h"

#include <QLocale>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum RowHelp;

namespace {

RowFacts facts(eydl_state state, eydl_download_stop_reason reason = ydsr_not_started)
{
    RowFacts facts{.state = state, .stop_reason = reason, .title = u"Glaciers"_s};
    facts.progress.request.url = u"https://x.org/v"_s;
    return facts;
}

TEST(RowView, EveryStateHasItsText)
{
    struct Case {
        eydl_state state;
        const char *download;
        const char *title;
    };
    const Case cases[] = {
        {yst_ready, "Ready to analyse \"https://x.org/v\"", "Ready to analyse ..."},
        {yst_info_queue, "Analysing \"https://x.org/v\", please wait...",
         "Analysing \"https://x.org/v\", please wait..."},
        {yst_info_fetching, "Analysing \"https://x.org/v\", please wait...",
         "Analysing \"https://x.org/v\", please wait..."},
        {yst_info_avail, "Ready to download", "Ready to download"},
        {yst_download_queue, "Please wait, download will begin ...", "Please wait, download will begin ..."},
        {yst_downloading, "Downloading in progress ...", "Downloading in progress ..."},
        {yst_download_stopped, "Download paused", "Download paused"},
        {yst_download_success, "Download success, post-processing to start...", "Download Finished."},
        {yst_postprocess_queue, "Post processing will start shortly ...",
         "Post processing will start shortly ..."},
        {yst_postprocessing, "Post processing ...", "Post processing in progress ..."},
        {yst_done, "Download complete.", "Download complete."},
    };
    for (const auto &[state, download, title] : cases) {
        RowFacts item = facts(state);
        EXPECT_EQ(row_view(item).status, QString::fromLatin1(download)) << qPrintable(ydl_state_name(state));
        item.is_title = true;
        EXPECT_EQ(row_view(item).status, QString::fromLatin1(title)) << qPrintable(ydl_state_name(state));
    }
}

TEST(RowView, ARowTellsWhatItWaitsFor)
{
    RowFacts item = facts(yst_info_fetching);
    item.awaited = Awaited::network;
    EXPECT_TRUE(row_view(item).status.startsWith("\"https://x.org/v\" can't be reached"_L1));
    item.awaited = Awaited::limit;
    EXPECT_TRUE(row_view(item).status.contains("no more requests"_L1));
    item.state = yst_downloading;
    item.awaited = Awaited::rival;
    EXPECT_TRUE(row_view(item).status.contains("no more connections"_L1));
}

TEST(RowView, ARowAtRestTellsWhatItHoldsOrLacks)
{
    RowFacts recording = facts(yst_info_avail);
    recording.has_recording = true;
    EXPECT_EQ(row_view(recording).status, "The recording is kept, but not saved yet"_L1);
    recording.state = yst_postprocess_failed;
    recording.stop_reason = ydsr_disk_full;
    EXPECT_TRUE(row_view(recording).status.contains("recording is kept"_L1));
    EXPECT_TRUE(row_view(recording).status.contains("is full"_L1));

    RowFacts unsaved = facts(yst_info_avail);
    unsaved.is_unsaved = true;
    EXPECT_TRUE(row_view(unsaved).status.startsWith("Not saved"_L1));

    // A piece is missing, not the page.
    EXPECT_TRUE(
        row_view(facts(yst_download_failed, ydsr_removed_content)).help.others.contains(RowHelp::retry));
    EXPECT_TRUE(row_view(facts(yst_download_failed, ydsr_incomplete)).can_choose); // another format
    EXPECT_TRUE(row_view(facts(yst_postprocess_failed)).can_choose);
    const RowView silent = row_view(facts(yst_postprocess_failed, ydsr_no_av_content)); // as music
    EXPECT_TRUE(silent.can_choose && silent.status.contains(u"no sound"_s)) << qPrintable(silent.status);

    RowFacts playlist = facts(yst_download_stopped);
    playlist.is_playlist = true;
    playlist.wanted_count = 5;
    playlist.failed_count = 1;
    EXPECT_EQ(row_view(playlist).status, "1 of 5 title(s) failed"_L1);
    RowFacts empty = facts(yst_info_avail);
    empty.is_playlist = true;
    EXPECT_TRUE(row_view(empty).status.contains("no titles"_L1));

    for (const eydl_state state : {yst_info_failed, yst_download_failed, yst_postprocess_failed}) {
        const RowView view = row_view(facts(state, ydsr_disk_full));
        EXPECT_TRUE(view.status.contains("working folder is full"_L1) && view.help.solution == retry);
    }
    EXPECT_TRUE(
        row_view(facts(yst_download_success, ydsr_disk_full)).status.contains("target folder is full"_L1));
}

TEST(RowView, ACompleteFileThatLacksSomethingIsNoPlainSuccess)
{
    RowFacts done = facts(yst_done);
    EXPECT_FALSE(row_view(done).is_warning);
    done.duration = 3600;
    done.progress.work_files.learn({.duration = 60});
    const std::pair<MediaFault, QLatin1StringView> cases[] = {
        {MediaFault::broke_off, "broke off"_L1},
        {MediaFault::shortened, "only 00:01:00 of 01:00:00 came."_L1},
        {MediaFault::silent, "no sound"_L1},
        {MediaFault::omits_subtitles, "a subtitle is missing"_L1},
    };
    for (const auto &[fault, text] : cases) {
        done.fault = fault;
        EXPECT_TRUE(row_view(done).is_warning && row_view(done).status.contains(text)) << text.data();
    }
    RowFacts with_gaps = facts(yst_done);
    with_gaps.fault = MediaFault::shortened;
    with_gaps.progress.work_files.learn({.duration = 3600});
    with_gaps.progress.work_files.lose(60);
    EXPECT_TRUE(row_view(with_gaps).status.contains("only 00:59:00 of 01:00:00 came."_L1));
    RowFacts playlist = facts(yst_done);
    playlist.is_playlist = true;
    playlist.wanted_count = 5;
    playlist.faulty_count = 2;
    EXPECT_EQ(row_view(playlist).status,
              "Download complete, but something is missing in 2 of 5 title(s)."_L1);
}

TEST(RowView, FilesThatAreAwayAreToldOnceThereIsNothingElseToDo)
{
    RowFacts item = facts(yst_done);
    EXPECT_TRUE(row_view(item).is_done);
    item.left = Left::away;
    EXPECT_FALSE(row_view(item).is_done || row_view(item).awaits_start);
    EXPECT_EQ(row_view(item).status, "Downloaded, but the file has gone, or its drive is away."_L1);

    item.is_playlist = true;
    item.title_count = item.wanted_count = item.away_count = 5;
    EXPECT_EQ(row_view(item).status, "The files of 5 title(s) have gone, or their drive is away."_L1);
    item.new_titles = 1;
    EXPECT_EQ(row_view(item).status, "1 new title(s) to choose from"_L1);
    item.new_titles = 0;
    item.state = yst_info_avail;
    item.left = Left::film;
    EXPECT_EQ(row_view(item).status, "Ready to download"_L1);
}

TEST(RowView, AnErrorOffersItsWayOut)
{
    struct Case {
        RowFacts facts;
        const char *text;
        WaysOut help;
    };
    RowFacts from_radar = facts(yst_info_failed, ydsr_unsupported);
    from_radar.progress.request.origin = request_origin_radar;
    RowFacts outdated = facts(yst_info_failed, ydsr_auth_error);
    outdated.progress.request.received = {1};
    RowFacts without_subtitles = facts(yst_postprocess_failed);
    without_subtitles.lacks_subtitles = true;
    RowFacts suspended = facts(yst_info_failed, ydsr_refused);
    suspended.error = u"[twitter] 1008: Suspended"_s;
    const Case cases[] = {
        {suspended, "Not available: Suspended", {{}, {retry, credentials}}},
        {facts(yst_download_failed, ydsr_forbidden),
         "The site shows this film, but refuses to send it.",
         {retry, {credentials}}},
        {facts(yst_engine_error),
         "Engine error. Click the button to open settings",
         {{}, {open_settings, retry}}},
        {facts(yst_access_error),
         "Access error. Click the button to open settings",
         {choose_working_folder, {retry}}},
        {facts(yst_info_none), "Unsupported URL. Nothing found to download here", {{}, {report}}},
        {facts(yst_info_failed, ydsr_auth_error),
         "This content need authentication to download.",
         {credentials, {retry}}},
        {facts(yst_download_failed, ydsr_net_error),
         "A network error has occured. You can retry later.",
         {retry}},
        {facts(yst_download_failed, ydsr_no_av_content),
         "No video or audio can be found in this post",
         {{}, {report, credentials}}},
        {facts(yst_download_failed, ydsr_drm_protected),
         "This content is DRM protected. It can't be downloaded.",
         {{}, {retry}}},
        {from_radar, "RADAR: Nothing found to download here.", {}},
        {outdated,
         "The address of this film has run out. Play it once more in the browser.",
         {{}, {retry, credentials}}},
        {without_subtitles,
         "Post-processing failed due to subtitles no longer available.",
         {retry, {report, choose_conversion}}},
        {facts(yst_postprocess_failed),
         "Post-processing failed for unknown cause.",
         {retry, {report, choose_conversion}}},
    };
    for (const auto &[item, text, help] : cases) {
        const RowView view = row_view(item);
        EXPECT_TRUE(view.is_error);
        EXPECT_TRUE(view.can_remove);
        EXPECT_EQ(view.status, QString::fromLatin1(text));
        EXPECT_EQ(view.help, help) << text;
    }
}

TEST(RowView, APageThatNobodyCanReadMayPlayInTheBrowser)
{
    RowFacts item = facts(yst_info_failed, ydsr_unsupported);
    EXPECT_TRUE(row_view(item).advice.contains("Radar"_L1));
    item.progress.request.origin = request_origin_radar;
    EXPECT_EQ(row_view(item).advice, QString()) << "that has tried it";
    EXPECT_EQ(row_view(facts(yst_info_failed, ydsr_net_error)).advice, QString());
    EXPECT_TRUE(row_view(facts(yst_download_failed, ydsr_forbidden)).advice.contains("Radar"_L1));
}

TEST(RowView, ALoginThatWasRefusedSaysSo)
{
    RowFacts item = facts(yst_info_failed, ydsr_auth_error);
    item.progress.request.credential.credential_type = ECredentialType::ct_username_password;
    EXPECT_EQ(row_view(item).status, "The site didn't accept this login."_L1);
    EXPECT_EQ(row_view(item).help.solution, credentials);
    item.progress.request.credential.credential_type = ECredentialType::ct_noauth;
    item.progress.refusing_page = u"http://player.org/film"_s;
    EXPECT_EQ(row_view(item).status, "The page leads to player.org, which wants a login of its own."_L1);
    item.may_log_in = false;
    EXPECT_TRUE(row_view(item).status.startsWith("player.org wants a login, but by http"_L1));

    item.progress.request.credential.credential_type = ECredentialType::ct_cookies_from_browser;
    EXPECT_EQ(row_view(item).help, (WaysOut{retry, {credentials}})) << "it is mended in the browser";
    RowFacts closed = facts(yst_info_failed, ydsr_wants_password);
    closed.progress.request.credential = item.progress.request.credential;
    EXPECT_EQ(row_view(closed).status, "This site asks for a user name and a password."_L1);
    EXPECT_EQ(row_view(closed).help.solution, credentials) << "no browser helps there";
    closed.stop_reason = ydsr_film_password;
    EXPECT_EQ(row_view(closed).status,
              "This film has a password of its own. Enter it as \"Video password\"."_L1);
}

TEST(RowView, APlaylistTakesTheLoginThatItsTitlesWant)
{
    RowFacts list = facts(yst_download_stopped);
    list.is_playlist = true;
    list.title_count = list.wanted_count = list.failed_count = 4;
    EXPECT_EQ(row_view(list).help, WaysOut());
    list.refused_count = 3;
    EXPECT_EQ(row_view(list).status, "3 of 4 title(s) want a login"_L1);
    EXPECT_EQ(row_view(list).help, (WaysOut{credentials, {retry}}));

    list = facts(yst_info_avail);
    list.is_playlist = true;
    EXPECT_EQ(row_view(list).help.solution, credentials) << "it may hide its titles";
}

TEST(RowView, ShowsNoPasswordAndNothingThatWouldGarbleItsLine)
{
    RowFacts item = facts(yst_info_fetching);
    item.progress.request.url = u"https://jo:secret@x.org/v"_s;
    item.title = u"two\r\nlines \u202E\u05D0\u202C"_s;
    const RowView view = row_view(item);
    EXPECT_EQ(view.address, "https://x.org/v"_L1);
    EXPECT_EQ(view.status, "Analysing \"https://x.org/v\", please wait..."_L1);
    EXPECT_EQ(view.title, u"two lines \u05D0"_s);

    item.progress.request.url = u"https://x.org/v?id=7&access_token=abc"_s;
    item.title = u"Top secret: https://x.org/?token=abc"_s;
    EXPECT_EQ(row_view(item).address, "https://x.org/v?id=7&access_token=********"_L1);
    EXPECT_EQ(row_view(item).title, "Top secret: https://x.org/?token=********"_L1);
}

// A download of two streams, of which the second one runs.
RowFacts running()
{
    RowFacts item = facts(yst_downloading);
    TProgressBloc &progress = item.progress;
    progress.streams.resize(2);
    progress.streams[0].have_video = progress.streams[1].have_audio = true;
    progress.ydl_progress.is_download = true;
    progress.ydl_progress.status = u"downloading"_s;
    progress.ydl_progress.stream_index = 1;
    progress.ydl_progress.downloaded_bytes = 3 << 19;
    progress.global_progress = 30;
    progress.global_total = 40;
    return item;
}

QString duration(double seconds)
{
    return get_international().user_default().build_duration_string(seconds);
}

TEST(RowView, ARunningDownloadTellsHowFarItIs)
{
    QLocale::setDefault(QLocale::c());
    RowFacts item = running();
    EXPECT_EQ(row_view(item).status, "Downloading audio stream #2/2: 1.50 Mb"_L1);
    EXPECT_EQ(row_view(item).percent, 75);
    EXPECT_FALSE(row_view(item).can_choose);
    EXPECT_FALSE(row_view(item).can_remove);

    item.time_left = THRTimeStamp::InitSeconds(65);
    EXPECT_EQ(row_view(item).status, "Downloading audio stream #2/2: 1.50 Mb, ETA: "_L1 + duration(65));

    item.progress.ydl_progress.stream_index = 2;
    EXPECT_TRUE(row_view(item).status.startsWith("Downloading ? stream #3/2"_L1));
    item.progress.ydl_progress.stream_index = TYdlProgressParser::all_streams;
    EXPECT_TRUE(row_view(item).status.startsWith("Downloading video+audio stream #1/1: 1.50 Mb"_L1));

    item.progress.live_stream = true;
    item.progress.ydl_progress.elapsed = 5;
    EXPECT_EQ(row_view(item).status, u"Downloading Livestream: %1, size: 1.50 Mb"_s.arg(duration(5)));
    EXPECT_EQ(row_view(item).percent, 100);
}

TEST(RowView, WhatWasSaidStaysUntilThereIsSomethingTruer)
{
    QLocale::setDefault(QLocale::c());
    RowFacts item = running();
    TYdlProgressParser &report = item.progress.ydl_progress;
    const auto text_of = [&](const QString &line) {
        EXPECT_TRUE(report.parse(line));
        return row_view(item).status;
    };
    const QString at_end = u"Downloading audio stream #2/2: 1.50 Mb"_s;
    EXPECT_EQ(text_of(u"DLP|finished|a|a|x|NA|NA|NA|NA|NA|NA|NA|NA"_s), at_end);
    EXPECT_EQ(text_of(u"PPP|started|a|a|Merger"_s), "Working on Merger, please wait ..."_L1);
    EXPECT_EQ(text_of(u"PPP|finished|a|a|Merger"_s), "Working on Merger, please wait ..."_L1);
    report = {};
    EXPECT_EQ(text_of(u"PPP|started|a|a|SponsorBlock"_s), "Download starting, Please wait ..."_L1);

    item.progress.live_stream = item.is_stopping = true;
    const QString ending = row_view(item).status;
    EXPECT_TRUE(ending.contains("being ended"_L1));
    item.is_stopping = false; // the file is looked into
    item.progress.work_files.begin({}, true);
    item.progress.work_files.finish(u"mkv"_s, {});
    EXPECT_EQ(row_view(item).status, ending);
}

TEST(RowView, AFailureLeavesTheWayToTheFileThatIsThere)
{
    RowFacts item = facts(yst_download_failed, ydsr_removed_content);
    EXPECT_FALSE(row_view(item).has_file || row_view(item).can_choose);
    item.has_file = true;
    EXPECT_TRUE(row_view(item).has_file && row_view(item).can_choose);
}

TEST(RowView, ARunningConversionTellsWhatIsDoneOnceThatIsWorthIt)
{
    RowFacts item = facts(yst_postprocessing);
    item.progress.ydl_progress.status = u"postprocessing"_s;
    item.progress.global_total = 100;
    item.progress.global_progress = 10;
    EXPECT_EQ(row_view(item).status, "Post processing, please wait ..."_L1);
    EXPECT_TRUE(row_view(item).is_converting);
    item.time_left = THRTimeStamp::InitSeconds(9);
    EXPECT_EQ(row_view(item).status, "Post processing: ETA: "_L1 + duration(9));
    item.progress.global_progress = 20;
    EXPECT_EQ(row_view(item).status, u"Post processing: %1 done, ETA: %2"_s.arg(duration(20), duration(9)));
}

TEST(RowView, APlaylistCountsItsTitles)
{
    RowFacts item = facts(yst_info_avail);
    item.is_playlist = true;
    item.title_count = 24;
    EXPECT_EQ(row_view(item).status, "Playlist waiting for title selection ..."_L1);
    item.wanted_count = 3;
    EXPECT_EQ(row_view(item).status, "Ready to download"_L1);
    EXPECT_EQ(row_view(item).facts, "Playlist: 24 title(s), 3 selected"_L1);
    EXPECT_FALSE(row_view(item).has_file);

    item.state = yst_done;
    item.new_titles = 2;
    EXPECT_EQ(row_view(item).status, "2 new title(s) to choose from"_L1);

    item.state = yst_downloading;
    item.has_file = true;
    item.progress.ydl_progress.status = u"downloading"_s;
    item.done_count = 1;
    EXPECT_EQ(row_view(item).status, "Downloading playlist: 2 to go, 1 done"_L1);
    EXPECT_TRUE(row_view(item).has_file);
}

TEST(RowView, SmallDifferencesCount)
{
    RowFacts item = facts(yst_info_avail);
    item.progress.global_total = 100;
    item.progress.global_progress = 1;
    EXPECT_EQ(row_view(item).status, "Ready to resume"_L1);

    item.duration = 90061;
    item.extension = u"gif"_s;
    EXPECT_EQ(row_view(item).facts, "25:01:01"_L1); // more than a day
    item.size = 49 << 10;
    item.resolution = u"1920x1080"_s;
    EXPECT_EQ(row_view(item).facts, u"25:01:01 · 1920x1080 · 49 kB"_s);
    EXPECT_EQ(row_view(item).icon, "image"_L1);
    item.progress.conversion.target_container = tgc_mp3;
    EXPECT_EQ(row_view(item).icon, "music"_L1);
    EXPECT_EQ(row_view(item).facts, u"25:01:01 · 49 kB"_s);

    EXPECT_TRUE(row_view(facts(yst_info_fetching)).is_at_work);
    EXPECT_FALSE(row_view(facts(yst_info_queue)).is_at_work);
}

} // namespace
