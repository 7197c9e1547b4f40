// How a download learns what its page offers.

#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "engine/item/video_downloader.h"
#include "engine/model/format_selection.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto longest_silence = 3min;

} // namespace

bool Tvideo_downloader::start_get_infos(bool forced)
{
    ItemFacts now = facts();
    now.forced = forced;
    const bool is_accepted = happen(ItemEvent::information_wanted, now);
    if (!is_accepted && state() == yst_info_avail)
        enter(yst_info_avail, true); // what is known is good enough
    return is_accepted;
}

void Tvideo_downloader::fetch_information(eMetainfoType type)
{
    if (record_.id.isEmpty())
        return fail(ItemEvent::address_missing, translate(u"Emtpy url. Cannot get information."_s));
    std::optional<PrivateRequest> request = make_request();
    if (!request)
        return;
    fetched_ = type;
    const QString engine = surroundings_.engines.download_engine().fq_path();
    const bool is_first = type != metainfo_autosub_infos;
    start_run(surroundings_.info_queue,
              {.tag = is_first ? u"fetch_info"_s : u"autosub_info"_s,
               .command = QStringList{engine} + info_arguments(request->ydl, type),
               .phase = yst_info_fetching,
               .source = source_ydl,
               .delay = is_first ? start_delay : 0s,
               .silence = longest_silence,
               .take_line = [this](const QByteArray &line) { return take_document_line(line); },
               .private_files = request->files});
}

QStringList Tvideo_downloader::take_document_line(const QByteArray &line)
{
    if (line.startsWith('{'))
        document_ = line;
    else if (line.trimmed() != "null")
        return {QString::fromUtf8(line)};
    return {};
}

// On a worker: a document can be as large as a playlist is long.
void Tvideo_downloader::read_document()
{
    const QByteArray text = std::exchange(document_, {});
    if (fetched_ != metainfo_autosub_infos) {
        run_on_worker(
            this,
            [storage = storage_, record = record_, text] { return storage.take_document(record, text); },
            [this](const std::shared_ptr<PageDocument> &page) { take_page(page.get()); },
            &surroundings_.document_worker);
        return;
    }
    run_on_worker(
        this, [storage = storage_, record = record_, text] { return storage.take_captions(record, text); },
        [this](const std::optional<QList<Tydl_subtitle>> &captions) {
            if (captions)
                record_.information.automatic_captions = *captions;
            end_information();
        },
        &surroundings_.document_worker);
}

void Tvideo_downloader::take_page(const PageDocument *page)
{
    if (is_stopping_)
        return end_phase(ydsr_user_stopped);
    if (!page) {
        log_.AddLog(LK_ERROR, u"Nothing found to download at this URL %s"_s, url());
        return end_phase(ydsr_unsupported);
    }

    if (owner() && page->information.is_playlist()) {
        log_.AddLog(LK_WARNING, u"Download engine has returned a media as a playlist"_s);
        return end_phase(ydsr_unsupported);
    }

    const Tydl_meta_information before = std::exchange(record_.information, page->information);
    is_from_cache_ = false;
    log_information();
    storage_.prepare(record_, playlist_title());
    // Another page may have the same title, and its file is not ours.
    while (surroundings_.is_taken && surroundings_.is_taken(final_path(), *this))
        suggest_new_name(true);
    take_titles(page->titles, before.entries);
    if (surroundings_.automatic_subtitles && metainfo().extractor == "youtube"_L1 &&
        metainfo().automatic_captions.isEmpty()) {
        log_.AddLog(LK_VERBOSE, u"Asking for automatic subtitles info"_s);
        return fetch_information(metainfo_autosub_infos);
    }
    end_information();
}

void Tvideo_downloader::end_information()
{
    if (!owner() && !subtitle_languages().isEmpty())
        start_download_subs(subtitle_languages());
    end_phase(is_stopping_ ? ydsr_user_stopped : ydsr_ended_without_error);
}

// Once, and not for what the program found by itself: the user may have to log in.
bool Tvideo_downloader::ask_browser()
{
    const TCredential &credential = request().credential;
    if (credential.credential_type != ECredentialType::ct_cookies_from_browser || browser_cookies_ ||
        !surroundings_.ask_browser || request().origin != request_origin_user)
        return false;
    surroundings_.ask_browser(
        credential.cookies_browser, QUrl(url()), [item = QPointer(this)](const QByteArray &cookies) {
            if (!item)
                return;
            item->browser_cookies_ = cookies;
            if (cookies.isEmpty() || item->is_stopping_)
                item->end_phase(item->is_stopping_ ? ydsr_user_stopped : ydsr_auth_error);
            else
                item->happen(ItemEvent::information_expired, {});
        });
    return true;
}

void Tvideo_downloader::log_information()
{
    const Tydl_meta_information &page = metainfo();
    TLogEvent event(LK_INFO, u"Download information received"_s);
    event.AddLogText(u"type: %s"_s, page._type);
    event.AddLogText(u"download ID: %s"_s, page.id);
    event.AddLogText(u"Title: %s"_s, page.title);
    if (page.is_playlist()) {
        event.AddLogText(u"Number of titles: %d"_s, page.entry_count());
    } else {
        const StreamCounts counts = count_streams(page);
        event.AddLogText(u"Duration: %s"_s, QTime(0, 0).addSecs(int(page.duration)).toString(u"hh:mm:ss"_s));
        event.AddLogText(u"Number of streams: %d - %d Audio, %d Video, %d AV, %d Storyboard"_s,
                         page.streams.size(), counts.audio_only, counts.video_only, counts.audio_video,
                         counts.storyboards);
    }
    event.file_uri = storage_.info_path(record_.id);
    log_.AddLog(event);
}
