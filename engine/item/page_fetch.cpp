/*
 * Runs yt-dlp for a page, has its JSON document stored on a worker, and reports the outcome by
 * signals. The path goes from run() over launch(), take_line() and take_end() to read_document(),
 * look_whether_live() and take_page(); a second run may then fetch automatic captions before
 * succeed(). Where the page leaves open whether its stream is live, the manifest or the stream's
 * first bytes are fetched, and the document, amended, is read again. type_, document_ and cookies_
 * belong to the run under way, so one object can't have two runs at once.
 */
#include "engine/item/page_fetch.h"

#include "core/locale/amount_text.h"
#include "core/locale/translation.h"
#include "core/log/secrets.h"
#include "core/net/file_downloader.h"
#include "core/tasks/worker.h"
#include "engine/item/side_files.h"
#include "engine/item/work_state.h"
#include "engine/model/first_bytes.h"
#include "engine/model/format_selection.h"
#include "engine/model/live_manifest.h"
#include "engine/model/secret_address.h"
#include "engine/sameness/medium.h"

#include <QJsonDocument>
#include <QTimer>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_silence = 3min;
const ItemError shows_something_else{translatable(u"The page shows something else now."_s)};
// A file comes faster than one can listen to it, or ends.
constexpr auto time_to_listen = 2s;
constexpr qint64 most_heard = 2 << 20;

// A film that is known stays that one. And what the browser has opened was opened for what it plays there.
eMetainfoType what_is_meant(const ItemRecord &record)
{
    // A wish for the playlist beats the rest. An address seen for the first time has no
    // information, so it is read as metainfo_page, unless its origin is radar; a known playlist
    // also comes out as metainfo_page.
    const TProgressBloc &progress = record.progress;
    const bool is_film = record.has_information() && !record.information.is_playlist();
    if (progress.prefer_playlist)
        return metainfo_playlist;
    return is_film || progress.request.origin == request_origin_radar ? metainfo_download : metainfo_page;
}

StepResult nothing_found(const TFullRequest &request)
{
    return {ItemEvent::run_failed,
            ydsr_unsupported,
            {translatable(u"Nothing found to download at this URL %s"_s),
             {without_secrets(without_overheard(request.url, request))}}};
}

// On a site that it doesn't know, yt-dlp doesn't look whether a stream is live.
const Tydl_stream_spec *unread_stream(const Tydl_meta_information &page)
{
    // A duration of 0 or less counts as untold. A site that yt-dlp knows, a playlist, or a page
    // that already says live or gives a length yields null, and is then taken as it is.
    const bool is_open = !is_known_site(page.extractor_key) && !page.is_live && page.duration <= 0 &&
                         !page.is_playlist() && !page.streams.isEmpty();
    return is_open ? &page.streams.last() : nullptr;
}

bool has_manifest(const Tydl_stream_spec &stream)
{
    return stream.protocol.startsWith("m3u8"_L1) ||
           !stream.manifest_url.isEmpty(); // that of DASH may name files
}

QByteArray with_member(const QByteArray &document, QLatin1StringView name, const QJsonValue &value)
{
    QJsonObject page = QJsonDocument::fromJson(document).object();
    page[name] = value;
    return QJsonDocument(page).toJson(QJsonDocument::Compact);
}

// With what its manifest tells; empty where that is nothing.
QByteArray with_facts_of(const QByteArray &document, const QByteArray &manifest)
{
    if (is_live_manifest(manifest))
        return with_member(document, "is_live"_L1, true);
    const double length = manifest_length(manifest);
    return length > 0 ? with_member(document, "duration"_L1, length) : QByteArray();
}

// `done` comes also where nothing could be fetched. The downloader lives until then.
void fetch(TFileDownloader &download, const QString &address, const DownloadOptions &options,
           const std::function<void()> &done)
{
    // Deletion waits for the event loop, so `done` can still ask the downloader for Success() and
    // DataStream() although deleteLater() comes first.
    const auto end = [&download, done] {
        download.deleteLater();
        done();
    };
    QObject::connect(&download, &TFileDownloader::OnDownloadEnd, &download, end);
    if (!download.DownloadToStream(QUrl(address), options))
        end();
}

} // namespace

PageFetch::PageFetch(ItemContext &context, ItemRunner &runner, const Titles &titles)
    : context_(context), runner_(runner), titles_(titles)
{
    connect(this, &PageFetch::ended, this, [this] { context_.received_page.end_analysis(); });
}

void PageFetch::start()
{
    context_.received_page.begin_analysis();
    if (context_.record.id.isEmpty()) {
        const ItemError error{translatable(u"Emtpy url. Cannot get information."_s)};
        return emit ended(context_.logged({ItemEvent::address_missing, ydsr_unsupported, error}));
    }
    // Such a title has its document in the list's entry, which is read once the list has answered;
    // no run is started for it here.
    if (context_.record.is_on_page_of_list())
        return runner_.ask_list([this](const QString &) {
            is_incomplete_ = false;
            read_document(QJsonDocument(context_.record.entry->document).toJson(QJsonDocument::Compact));
        });
    is_list_ = false;
    run(what_is_meant(context_.record));
}

void PageFetch::start_list()
{
    is_list_ = true;
    run(what_is_meant(context_.record));
}

void PageFetch::run(eMetainfoType type)
{
    // Set before the start, since launch() and take_end() go by it; the old text is dropped so
    // that a run that prints nothing isn't taken to have answered.
    type_ = type;
    document_.clear();
    const bool is_first = type != metainfo_autosub_infos;
    const auto failed_run = [=, this] {
        return FailedRun{.has_answer = !document_.isEmpty(), .asks_page = is_first};
    };
    runner_.start({.queue = &context_.surroundings.info_queue,
                   .job = {.tag = is_first ? u"fetch_info"_s : u"autosub_info"_s,
                           .launch = std::bind_front(&PageFetch::launch, this),
                           .phase = yst_info_fetching,
                           .source = source_ydl,
                           .delay = is_first ? ItemRunner::start_delay : 0s,
                           .silence = longest_silence,
                           .memory = context_.surroundings.analysis_memory,
                           .take_line = std::bind_front(&PageFetch::take_line, this)},
                   .failed_run = failed_run,
                   .ended = std::bind_front(&PageFetch::take_end, this)});
}

EngineRun::Launch PageFetch::launch()
{
    std::optional<PrivateRequest> request = runner_.make_request();
    if (!request)
        return {};
    // The jar is held in a member because take_end() reads it after the run. Without a request or
    // a jar the launch is empty.
    cookies_ = add_cookie_jar(*request);
    if (!cookies_)
        return {};
    if (type_ == metainfo_page) // see titles.py
        request->environment[u"FETCHORA_WHOLE_PAGE"_s] = u"1"_s;
    return {QStringList{context_.surroundings.engines.download_engine().fq_path()} +
                info_arguments(request->ydl, type_),
            request->files, request->environment};
}

QStringList PageFetch::take_line(const QByteArray &line)
{
    // A later document replaces an earlier one. A line of null is swallowed; other lines go back
    // to the runner as text.
    if (line.startsWith('{'))
        document_ = line;
    else if (line.trimmed() != "null")
        return {QString::fromUtf8(line)};
    return {};
}

// The document is read on a worker: it can be as large as a playlist is long.
void PageFetch::take_end(EngineRunEnd end)
{
    const QByteArray text = std::exchange(document_, {});
    const auto jar = std::exchange(cookies_, {});
    const QByteArray cookies = jar ? jar->content() : QByteArray();
    const bool was_stopped = end == EngineRunEnd::stopped || end == EngineRunEnd::killed;
    is_incomplete_ = end != EngineRunEnd::succeeded;
    const bool wants_captions = type_ == metainfo_autosub_infos; // the page is good without them
    // Captions may come back empty, a page may not: if yt-dlp prints just null and exits well, the
    // text is empty, and succeeded is judged as failed. A stop keeps its own end.
    if (was_stopped || (text.isEmpty() && !wants_captions)) {
        if (!was_stopped) // the reason follows, which is the error
            context_.logged(nothing_found(context_.record.progress.request), LK_WARNING);
        return emit ended(runner_.judge(end == EngineRunEnd::succeeded ? EngineRunEnd::failed : end));
    }
    // A list isn't stored: its text goes to the receiver even after an error, with the judgement
    // beside it.
    if (is_list_)
        return emit list_read(text, cookies, is_incomplete_ ? runner_.judge(end) : StepResult());
    context_.options.page_cookies = cookies;
    if (!wants_captions)
        return read_document(text);
    // The worker gets copies of the storage, the record and the text, so the record can change on
    // this thread meanwhile.
    run_on_worker(
        this,
        [storage = context_.storage, record = context_.record, text] {
            return storage.take_captions(record, text);
        },
        runner_.unless_stopped(std::bind_front(&PageFetch::take_captions, this)),
        &context_.surroundings.document_worker);
}

void PageFetch::read_document(const QByteArray &text)
{
    // titles_() is called here, before the worker starts, so the titles are those of this moment.
    // The text is also bound to the callback, which may have to amend it.
    run_on_worker(
        this,
        [storage = context_.storage, record = context_.record, text, titles = titles_(),
         is_incomplete = is_incomplete_] {
            return storage.take_document(record, text, titles, is_incomplete);
        },
        runner_.unless_stopped(std::bind_front(&PageFetch::look_whether_live, this, text)),
        &context_.surroundings.document_worker);
}

void PageFetch::change_document(const std::function<QByteArray()> &change,
                                const std::function<void()> &otherwise)
{
    // Empty means that there is nothing to add. Otherwise the document takes the whole way again;
    // the second time unread_stream() passes over it, as it does with a page that is live or has a
    // duration.
    const auto take = [this, otherwise](const QByteArray &changed) {
        if (changed.isEmpty())
            otherwise();
        else
            read_document(changed);
    };
    run_on_worker(this, change, runner_.unless_stopped(take), &context_.surroundings.document_worker);
}

// A page may not tell that its stream is live. Then the few seconds that a live manifest lists would pass for
// the whole, and a radio station for a file that never arrives.
void PageFetch::look_whether_live(const QByteArray &text, const std::shared_ptr<PageDocument> &page)
{
    // Three ways: an audio stream over https with no manifest and no size is listened to; one
    // whose protocol is m3u8_native has its manifest read; an https video with no manifest goes
    // straight to take_page(), as does a null page, which is refused there.
    const Tydl_stream_spec *stream = page ? unread_stream(page->information) : nullptr;
    if (stream && !has_manifest(*stream) && !stream_has_video(*stream) && stream->filesize <= 0)
        return listen_in(stream->url, text, page);
    if (!stream || !has_manifest(*stream))
        return take_page(page);
    // An HLS stream has its own playlist; the manifest only lists the qualities.
    const bool is_dash = !stream->protocol.startsWith("m3u8"_L1);
    const QString address = is_dash && !stream->manifest_url.isEmpty() ? stream->manifest_url : stream->url;
    read_manifest(address, [this, text, page](const QByteArray &manifest) {
        change_document([text, manifest] { return with_facts_of(text, manifest); },
                        [this, page] { take_page(page); });
    });
}

void PageFetch::listen_in(const QString &address, const QByteArray &text,
                          const std::shared_ptr<PageDocument> &page)
{
    auto *download = new TFileDownloader(context_.surroundings.network, this);
    // Set by the timer and read at the end of the download, when this method may have returned,
    // hence shared. It stays false if the download ends first, so the page is then taken as it
    // came.
    const auto is_endless = std::make_shared<bool>(false);
    connect(download, &TFileDownloader::OnDownloadStart, this, [download, is_endless](qint64 length) {
        // A length of 0 or more means a file with an end, so nothing need be heard. The zero timer
        // puts the cancelling after the downloader's own signal.
        if (length >= 0)
            return void(QTimer::singleShot(0, download, &TFileDownloader::CancelDownload));
        // No length was given. After two seconds the bytes so far decide; the timer has the
        // downloader as its context, so it dies with it.
        QTimer::singleShot(time_to_listen, download, [download, is_endless] {
            *is_endless = !is_of_whole_file(download->DataStream());
            download->CancelDownload();
        });
    });
    DownloadOptions options = side_file_options(context_, address);
    options.size_limit = most_heard;
    options.is_packed = false; // its length counts
    fetch(*download, address, options, runner_.unless_stopped([this, text, page, is_endless] {
        if (!*is_endless)
            return take_page(page);
        change_document([text] { return with_member(text, "is_live"_L1, true); },
                        [this, page] { take_page(page); });
    }));
}

// `done` gets nothing where it can't be had, and isn't called after a stop.
void PageFetch::read_manifest(const QString &address,
                              const std::function<void(const QByteArray &manifest)> &done)
{
    // Kept by value, as `known` points into it while `done` runs. A text already received is
    // handed over before this method returns; one from the network comes later, unless the
    // download can't start.
    const ReceivedTexts received = context_.received();
    if (const auto known = std::ranges::find(received, address, &ReceivedText::address);
        known != received.end())
        return done(known->text);
    auto *download = new TFileDownloader(context_.surroundings.network, this);
    fetch(*download, address, side_file_options(context_, address), runner_.unless_stopped([download, done] {
        done(download->Success() ? download->DataStream() : QByteArray());
    }));
}

void PageFetch::take_page(const std::shared_ptr<PageDocument> &page)
{
    if (!page)
        return refuse();
    // A title that turns out to be a list itself ends with list_arrived, without `ended`.
    if (context_.record.entry && page->information.is_playlist())
        return emit list_arrived(page->information);
    if (page->is_of_other_film)
        return emit ended(
            context_.logged({ItemEvent::run_failed, ydsr_removed_content, shows_something_else}));
    const ObjectLog &log = context_.log();
    // Compared before page_arrived, whose receivers are free to change the record; succeed() needs
    // the answer later, perhaps after the captions run.
    shows_another_ = is_of_other_film(context_.record, page->information);
    log_page(*page);
    emit page_arrived(*page);
    // A receiver may have removed the item; then neither captions nor `ended` follow.
    if (context_.is_removed)
        return;
    // Asked for when the page lists none itself. That run comes back through take_captions() to
    // succeed(), whether captions were found or not, unless it is stopped.
    if (context_.surroundings.automatic_subtitles && page->information.extractor == "youtube"_L1 &&
        page->information.automatic_captions.isEmpty()) {
        log.AddLog(LK_VERBOSE, u"Asking for automatic subtitles info"_s);
        return run(metainfo_autosub_infos);
    }
    succeed();
}

void PageFetch::refuse()
{
    emit ended(context_.logged(nothing_found(context_.record.progress.request)));
}

void PageFetch::take_captions(const std::optional<QList<Tydl_subtitle>> &captions)
{
    if (captions)
        context_.record.information.automatic_captions = *captions;
    succeed();
}

void PageFetch::succeed()
{
    context_.storage.shorten(context_.record);
    // Another film matters when the wish is for a file: with Wish::rest the new page ends well,
    // with Wish::file the run fails with ydsr_other_film.
    if (!shows_another_ || context_.record.progress.wish != Wish::file)
        return emit ended({});
    // Nobody has asked for that film.
    emit ended(context_.logged({ItemEvent::run_failed, ydsr_other_film, shows_something_else}));
}

void PageFetch::log_page(const PageDocument &document) const
{
    const Tydl_meta_information &page = document.information;
    TLogEvent received(LK_INFO, u"Download information received"_s);
    received.AddLogText(u"type: %s"_s, for_log(page._type));
    if (context_.record.progress.request.origin != request_origin_radar) // it may be a piece of the address
        received.AddLogText(u"download ID: %s"_s, for_log(page.id));
    received.AddLogText(u"Title: %s"_s, for_log(page.title));
    if (page.is_playlist()) {
        received.AddLogText(u"Number of titles: %d"_s, document.titles.size());
    } else {
        const StreamCounts counts = count_streams(page);
        received.AddLogText(u"Duration: %s"_s, clock_time(page.duration));
        received.AddLogText(u"Number of streams: %d - %d Audio, %d Video, %d AV, %d Storyboard"_s,
                            page.streams.size(), counts.audio_only, counts.video_only, counts.audio_video,
                            counts.storyboards);
    }
    context_.log().AddLog(received);

    const QString path = context_.storage.info_path(context_.record.id);
    TLogEvent stored(LK_INFO, u"info file: %s"_s, path);
    stored.file_uri = path;
    context_.log().AddLog(stored);
}
