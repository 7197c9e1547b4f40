/*
 * Prepares a run of the download engine and judges how it has ended. launch collects the request,
 * the page's document, the arguments and the environment, and creates two private files: one for
 * the name of the finished file, one for ffmpeg's errors. After the run, judge reads both through
 * named_file and has_ffmpeg_said, so it depends on a launch before it. PageDownload also removes
 * what an earlier run has joined, and PageRecording leaves the verdict to judge_recording.
 */
#include "engine/item/ydl_fetch.h"

#include "core/files/file_content.h"
#include "core/locale/translation.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/item/item_choices.h"
#include "engine/item/item_names.h"
#include "engine/item/media_check.h"
#include "engine/item/private_json.h"
#include "engine/item/stream_pieces.h"
#include "engine/item/work_state.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"
#include "engine/sameness/medium.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

#include <algorithm>

using namespace Qt::StringLiterals;

// Null means that there is no usable document, and yt-dlp has to ask the site.
std::shared_ptr<PrivateFile> page_document(const ItemContext &context, AddressSource source)
{
    const ItemRecord &record = context.record;
    QByteArray document;
    const QString path = context.storage.info_path(record.id);
    // This case comes first, so a title on its list's page uses the entry even if the site was
    // asked for or the information is old.
    if (record.is_on_page_of_list()) // of which yt-dlp would take any medium
        document = QJsonDocument(record.entry->document).toJson(QJsonDocument::Compact);
    else if (source == AddressSource::site ||
             record.information.maybe_obsolete(QDateTime::currentSecsSinceEpoch()))
        return nullptr;
    else if (has_secret_address(record.progress.request)) // so the file is enciphered
        document =
            QJsonDocument(read_private_json(path, context.storage.decrypt)).toJson(QJsonDocument::Compact);
    else
        document = TFile::ReadRawByteStringFile(path).value_or(QByteArray());
    // A file that is missing or can't be read ends here too, like an outdated one. Otherwise only
    // the key is changed: "webpage_url":"x" becomes "":"x".
    if (document.isEmpty())
        return nullptr;
    // With the page's address yt-dlp asks it by itself after a failure, and goes on with whatever it gets.
    return PrivateFile::make(document.replace(R"("webpage_url":)", R"("":)"));
}

YdlFetch::YdlFetch(ItemContext &context, ItemRunner &runner, Handover handover, AddressSource source)
    : MediaFetch(context, runner), handover_(handover), source_(source)
{
}

EngineRun::Launch YdlFetch::launch()
{
    begin();
    const Engines &engines = context_.surroundings.engines;
    std::optional<PrivateRequest> request = runner_.make_request(handover_);
    name_file_ = PrivateFile::make();
    ffmpeg_errors_ = PrivateFile::make();
    // An empty launch means that no run can begin.
    if (!request || !name_file_ || !ffmpeg_errors_)
        return {};
    const auto document = page_document(context_, source_);
    // This must precede the copy of request->environment below, since guard_files adds variables
    // to it.
    if (!progress_.live_stream && !guard_files(*request))
        return {};
    const YdlDownload options{.ffmpeg = engines.conversion_engine().fq_path(),
                              .limit_rate = context_.options.limit_rate,
                              .info_json = document ? document->path() : QString(),
                              .name_file = name_file_->path(),
                              .goes_on = !progress_.live_stream && goes_on()};
    const QStringList arguments = download_arguments(request->ydl, options, context_.record.information,
                                                     progress_, engines.abilities());
    // The page may also have been received for just this address, and then counts as a document.
    const bool was_received =
        std::ranges::count(context_.received_page.texts(), progress_.request.url, &ReceivedText::address) > 0;
    // download_arguments decides whether the file is used, so its path is looked for in the
    // result. failed_run passes the answer on.
    has_document_ = was_received || (document && arguments.contains(document->path()));
    // ffmpeg writes its report where FFREPORT says; level 16 limits it to errors and worse, which
    // has_ffmpeg_said searches.
    QMap<QString, QString> environment = request->environment;
    environment[u"FFREPORT"_s] = u"level=16:file="_s + ffmpeg_errors_->path();
    // The document is shared with the launch, as the arguments name its path and this function's
    // own pointer ends here.
    return {.command = QStringList{engines.download_engine().fq_path()} + arguments,
            .private_files = request->files + PrivateFiles{document},
            .environment = environment};
}

// What is there, and what the row shows, may be of another film than the one that the site has now.
bool YdlFetch::guard_files(PrivateRequest &request) const
{
    // Both are captured as copies, so the comparison rests on what was known at the launch, even
    // if the record changes before the question comes.
    const auto compare = [seen = context_.record.information,
                          asked = progress_.request](const QByteArray &told) {
        QJsonObject document = QJsonDocument::fromJson(told).object();
        choose_title(document, asked);
        if (!document["has_own_title"_L1].toBool()) // but that of the page, which proves nothing
            document["title"_L1] = document["title"_L1].toString() + " (0)"_L1;
        Tydl_meta_information page;
        page.json_read(document);
        return shows_another_film(seen, page) ? "another"_ba : "same"_ba;
    };
    QJsonObject lengths;
    // Served sizes are passed by stream id: stream 137 with 5000 bytes gives {"137":5000}.
    for (const TStreamState &stream : progress_.streams)
        lengths[stream.stream_id] = stream.served_size;
    request.environment[u"FETCHORA_LENGTHS"_s] =
        QString::fromUtf8(QJsonDocument(lengths).toJson(QJsonDocument::Compact));
    // The list has told which one it is; and some pages look different each time, so the user's word counts.
    const bool is_known = context_.record.is_on_page_of_list() || progress_.tried.restarts > 1;
    // Where the film is known, no question is set up and the launch goes on. Otherwise a failure
    // of answer_plugin makes launch give up.
    return is_known || answer_plugin(request, u"FETCHORA_FILM"_s, compare);
}

QString YdlFetch::named_file() const
{
    // Trimmed because a line break may follow the name. Before a launch there is no file, and the
    // result is empty.
    return name_file_ ? own_file(progress_, QFile::decodeName(name_file_->content()).trimmed()) : QString();
}

bool YdlFetch::has_ffmpeg_said(bool (*is_meant)(QStringView message)) const
{
    return ffmpeg_errors_ && is_meant(QString::fromUtf8(ffmpeg_errors_->content()));
}

EngineRun::Launch PageDownload::launch()
{
    EngineRun::Launch launch = YdlFetch::launch();
    // A run that goes on must not find the earlier joined file beside the pieces. If it can't be
    // deleted, the finished launch is dropped and an empty one returned.
    if (!goes_on() || forget_joined())
        return launch;
    context_.log().AddLog(LK_ERROR, u"Can't delete what the last run has joined."_s);
    return {};
}

void PageDownload::take_message(const QString &line)
{
    progress_.work_files.lose(lost_seconds(line));
}

FailedRun PageDownload::failed_run() const
{
    // A single offer leaves nothing to switch to, so has_others needs at least two.
    const Tydl_meta_information &page = context_.record.information;
    return {.had_document = has_document(),
            .fetches_media = true,
            .reconnects = reconnects(page, progress_),
            .lacks_room = has_ffmpeg_said(tells_of_full_disk),
            .has_part = !list_temp_file(progress_).isEmpty(),
            .has_twin = !twin_of_missing_format(context_.record).isEmpty(),
            .has_others = format_offers(page, progress_.conversion.target_container).size() > 1};
}

FetchEnd PageDownload::judge(EngineRunEnd end)
{
    const QString file = named_file();
    // Asked before the runner's verdict, because a full disk can hide behind a run that reports
    // success. Without a named file the parts stay, so that a later run can go on with them.
    if (has_ffmpeg_said(tells_of_full_disk)) {
        // Where yt-dlp has noticed nothing, it has put the damaged file in place of the good ones.
        if (!file.isEmpty())
            discard_work_files(progress_);
        const ItemError error{translatable(u"There is no room left in the working folder \"%s\"."_s),
                              {context_.storage.working_folder}};
        return {context_.logged({ItemEvent::run_failed, ydsr_disk_full, error})};
    }

    const StepResult result = runner_.judge(end);
    if (result.event == ItemEvent::run_succeeded) {
        // Success alone is not enough: the run must also have named a file that is there, or it
        // counts as failed.
        if (!file.isEmpty())
            return {.file = file};
        const ItemError error{translatable(u"Can't find the workfile \"%s\" in path"_s),
                              {progress_.workfile_path}};
        return {context_.logged({ItemEvent::run_failed, ydsr_generic_error, error})};
    }
    // The result is ignored here, since launch tries again before a run that goes on and reports a
    // failure then.
    forget_joined();
    // Parts of a foreign kind are no use to a further run, so they are discarded before the
    // failure is returned.
    if (has_ffmpeg_said(tells_of_foreign_kind)) {
        discard_work_files(progress_);
        return {no_media_failure()};
    }
    return {runner_.has_said(tells_of_web_page) ? web_page_failure() : result};
}

bool PageDownload::forget_joined() const
{
    return forget_joined_pieces(context_.storage.working_folder, context_.record.id,
                                has_all_streams(progress_));
}

FetchEnd PageRecording::judge(EngineRunEnd end)
{
    return judge_recording(end, named_file(), has_ffmpeg_said(tells_of_full_disk));
}
