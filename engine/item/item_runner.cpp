#include "engine/item/item_runner.h"

#include "core/files/file_content.h"
#include "core/locale/translation.h"
#include "core/paths/file_system.h"
#include "core/paths/path_join.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/item/item_names.h"
#include "engine/item/title_records.h"
#include "engine/model/secret_address.h"

#include <QFileInfo>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr float smallest_told_progress = 0.1F; // percent

ItemError error_lines(const QList<TrawLogEntry> &raw_log)
{
    QStringList lines;
    for (const TrawLogEntry &entry : raw_log)
        if (entry.level > log_level_warning)
            lines += entry.txt;
    if (lines.isEmpty())
        return {translatable(u"Generic error"_s)};
    return {u"%s"_s, {lines.join(u'\n')}};
}

} // namespace

void ItemRunner::with_engines(const std::function<void()> &go_on)
{
    context_.surroundings.engines.when_known(unless_stopped(go_on));
}

void ItemRunner::start(Order order)
{
    const Engines &engines = context_.surroundings.engines;
    const QString &folder = context_.storage.working_folder;
    if (order.job.source == source_ydl && !engines.download_engine().available())
        return refuse(ItemEvent::engine_missing,
                      {translatable(u"There is no yt-dlp that Fetchora can use. Version %s works."_s),
                       {good_ydl_version}});
    if (order.job.source == source_ffmpeg && !engines.conversion_engine().available())
        return refuse(ItemEvent::engine_missing, {u"engine not available."_s});
    if (!TPath::ForceDirectories(folder)) {
        const QString text =
            order.job.phase == yst_info_fetching
                ? translatable(u"working folder \"%s\" can't be created or written. Can't continue."_s)
                : translatable(u"working folder \"%s\" can't be created"_s);
        return refuse(ItemEvent::folder_refused, {text, {folder}});
    }

    order_ = std::move(order);
    order_.job.folder = folder;
    order_.job.without_secrets = [this](const QString &text) {
        return without_overheard(text, context_.record.progress.request);
    };
    is_stopping_ = false;
    told_percent_ = 0;
    run_ = std::make_unique<EngineRun>(*order_.queue, order_.job);
    connect(run_.get(), &EngineRun::started, this, &ItemRunner::started);
    connect(run_.get(), &EngineRun::reported, this, &ItemRunner::take_report);
    connect(run_.get(), &EngineRun::ended, this, &ItemRunner::take_end);
    context_.save();
}

void ItemRunner::refuse(ItemEvent event, const ItemError &error)
{
    context_.log().AddLog(LK_ERROR, error.english());
    emit interrupted({event, ydsr_generic_error, error});
}

std::optional<PrivateRequest> ItemRunner::make_request(Handover handover) const
{
    const RunOptions &options = context_.options;
    const SiteSecrets secrets = context_.secrets();
    const YdlRequest plain{.request = secrets.request,
                           .referer = options.referer,
                           .user_agent = options.user_agent,
                           .extra_params = context_.record.progress.tried.extra_params,
                           .handover = handover};
    const bool takes_those_of_list =
        !options.list_cookies.isEmpty() && !context_.record.progress.request.has_own_credential();
    const QByteArray cookies =
        takes_those_of_list ? options.list_cookies : options.browser_cookies.value_or(QByteArray());
    const Engines &engines = context_.surroundings.engines;
    if (!engines.are_known()) // see take_end()
        return std::nullopt;
    auto request = private_request(plain, cookies, secrets, engines.abilities());
    if (request && !add_received(*request, context_.received()))
        request.reset();
    if (!request)
        context_.log().AddLog(LK_ERROR, u"There is no place for a private file."_s);
    return request;
}

void ItemRunner::take_report()
{
    const TProgressBloc &progress = context_.record.progress;
    const QString &status = progress.ydl_progress.status;
    const float percent = global_progress_percent(progress);
    const bool is_steady =
        !progress.live_stream && (status == "downloading"_L1 || status == "postprocessing"_L1);
    if (is_steady && std::abs(percent - told_percent_) <= smallest_told_progress)
        return;
    told_percent_ = percent;
    context_.save_soon();
    emit progressed();
}

void ItemRunner::take_end(EngineRunEnd end)
{
    raw_log_ = run_->raw_log();
    command_ = run_->command();
    std::ranges::transform(command_, command_.begin(), order_.job.without_secrets);
    if (end == EngineRunEnd::failed && !context_.surroundings.engines.are_known()) { // yt-dlp has changed
        release_run();
        return with_engines([this] { start(order_); });
    }
    if (end == EngineRunEnd::failed && order_.may_try_again && order_.may_try_again() && try_again())
        return;
    release_run();
    if (end == EngineRunEnd::left_queue)
        return emit interrupted({ItemEvent::left_queue});
    const auto ended = order_.ended; // which may give the next order
    ended(end);
}

bool ItemRunner::try_again()
{
    const int run_count = run_->run_count();
    const QUrl address(context_.record.progress.request.url);
    const QString host = address.host();
    const QString ending = QFileInfo(address.path()).suffix();
    const Retry retry = choose_retry({.runs = run_count,
                                      .has_rival = has_rival(host),
                                      .asks_for_file = media_extension(ending) == ending,
                                      .may_have_moved = order_.may_have_moved});
    if (retry.action == RetryAction::give_up)
        return false;
    if (retry.action == RetryAction::refresh_information) {
        refresh_information();
    } else if (retry.action == RetryAction::await_rival) {
        release_run();
        await_rival(host, retry.delay, [this] { emit interrupted({ItemEvent::information_expired}); });
    } else {
        log_retry(run_count);
        run_->run_again(retry.delay);
    }
    return true;
}

Retry ItemRunner::choose_retry(FailedRun run) const
{
    const ItemRecord &record = context_.record;
    run.raw_log = raw_log_;
    run.restarts = retry_count_;
    // Only its list knows newer addresses of such a title.
    const bool is_listed = record.is_on_page_of_list() || has_address_of_list(record);
    const bool asks_list = run.had_document && is_listed && list_rest_.hasExpired();
    run.had_document &= asks_list || !record.is_on_page_of_list();
    // A document from an earlier start may also be damaged, in ways that only yt-dlp minds.
    run.information_is_obsolete =
        asks_list || (run.had_document && context_.is_from_cache) ||
        (record.has_information() && record.information.maybe_obsolete(QDateTime::currentSecsSinceEpoch()));
    run.waits = wait_count_;
    return ::choose_retry(run);
}

void ItemRunner::leave_site(bool was_served)
{
    if (place_)
        place_->was_served = was_served;
    place_.reset();
}

void ItemRunner::await_rival(const QString &host, std::chrono::milliseconds delay,
                             const std::function<void()> &go_on)
{
    context_.log().AddLog(LK_INFO, u"The site may allow only so many connections, so this one waits."_s);
    ++wait_count_;
    context_.record.progress.ydl_progress.status = u"waiting"_s;
    emit progressed();
    leave_site();
    const auto take_place = [this, delay, ticket = std::weak_ptr(ticket_),
                             go_on = unless_stopped(go_on)](const SitesInUse::Place &place) {
        if (ticket.expired())
            return false;
        place_ = place;
        QTimer::singleShot(delay, this, go_on);
        return true;
    };
    context_.surroundings.sites.await_end(host, take_place);
}

void ItemRunner::log_retry(int run_count) const
{
    context_.log().AddLog(LK_WARNING, u"RETRY: try #%d after failure."_s, run_count + 1);
}

void ItemRunner::refresh_information()
{
    context_.log().AddLog(LK_WARNING, u"RETRY: Refreshing meta information as current one seems obsolete"_s);
    ++retry_count_;
    list_rest_.setRemainingTime(list_is_new);
    release_run();
    emit interrupted({ItemEvent::information_expired});
}

void ItemRunner::release_run()
{
    if (run_)
        run_.release()->deleteLater(); // it may be telling us of its end
}

StepResult ItemRunner::judge(EngineRunEnd end)
{
    const ObjectLog &log = context_.log();
    if (end == EngineRunEnd::stopped || end == EngineRunEnd::killed) {
        const ItemError error{translatable(u"Operation stopped per user request"_s)};
        if (end == EngineRunEnd::killed)
            log.AddLog(LK_CRITICAL, error.english());
        else
            log.AddLog(LK_INFO, u"Operation cancelled by user"_s);
        return {ItemEvent::run_failed, ydsr_user_stopped, error};
    }
    if (end == EngineRunEnd::fell_silent) {
        const ItemError error{translatable(u"Operation stopped due to unresponsive engine"_s)};
        log.AddLog(LK_CRITICAL, error.english());
        return {ItemEvent::run_failed, ydsr_zombie_error, error};
    }
    if (end == EngineRunEnd::took_too_much) {
        const ItemError error{translatable(u"Operation stopped as it took more than %d MB of memory"_s),
                              {qint64(order_.job.memory >> 20)}};
        log.AddLog(LK_ERROR, error.english());
        return {ItemEvent::run_failed, ydsr_too_large, error};
    }
    if (end == EngineRunEnd::broke_down) {
        const ItemError error{translatable(u"The program \"%s\" has failed."_s), {command_.value(0)}};
        log.AddLog(LK_ERROR, error.english());
        return {ItemEvent::run_failed, ydsr_generic_error, error};
    }

    // ffmpeg may name an error and still claim success.
    const bool claims_success = end == EngineRunEnd::succeeded;
    if (claims_success && order_.job.source == source_ydl)
        return {};
    TProgressBloc &progress = context_.record.progress;
    eydl_download_stop_reason reason =
        diagnose_error(raw_log_, order_.job.source, progress.live_stream, progress.tried.extra_params);
    if (reason == ydsr_ended_without_error && claims_success)
        return {};
    if (reason == ydsr_ended_without_error)
        reason = ydsr_generic_error;
    if (reason == ydsr_retry_after_fix)
        progress.tried.extra_params += antibot_parameter;

    const ItemError error = error_lines(raw_log_);
    TLogEvent event(LK_ERROR, u"%s: %s"_s, ydl_state_name(order_.job.phase), for_log(error.english()));
    if (reason == ydsr_generic_error && !raw_log_.isEmpty()) { // the whole story, for whoever can read it
        const QString name = u"%1.%2.rawlog"_s.arg(context_.record.id).arg(raw_log_.first().timestamp);
        event.file_uri = TPath::Combine(context_.storage.working_folder, name);
        context_.surroundings.document_worker.start(
            [path = event.file_uri, command = command_, log = raw_log_] {
                TFile::WriteBytes(path, rawlog_file(command, log), 0600);
            });
    }
    log.AddLog(event);
    return {ItemEvent::run_failed, reason, error};
}

bool ItemRunner::try_basic()
{
    const auto asks_for_it = [](QStringView message) {
        return message.contains("HTTP Error 401"_L1) &&
               (message.contains("[generic]"_L1) || message.contains("unable to download video data"_L1));
    };
    const auto is_login = [](const TCredential &credential) {
        return credential.credential_type == ECredentialType::ct_username_password;
    };
    TProgressBloc &progress = context_.record.progress;
    const auto &find = context_.surroundings.find_credential;
    const auto find_login = [&](const QString &page) { return find(page, {}); };
    const bool has_login = is_login(context_.credential()) ||
                           (find && std::ranges::any_of(progress.login_pages, is_login, find_login));
    if (progress.tried.asks_for_basic || !has_login || !has_said(asks_for_it))
        return false;
    progress.tried.asks_for_basic = true;
    return true;
}

bool ItemRunner::has_said(bool (*is_meant)(QStringView message)) const
{
    return std::ranges::any_of(raw_log(), is_meant, &TrawLogEntry::txt);
}

void ItemRunner::stop(std::chrono::milliseconds kill_timeout,
                      const std::function<void(eydl_stop_result)> &done)
{
    if (run_) {
        is_stopping_ = true;
        emit stopping();
        return run_->stop(kill_timeout, done);
    }
    drop();
    emit interrupted({ItemEvent::left_queue});
    done(ysr_stop_cooperative);
}

void ItemRunner::drop()
{
    run_.reset();
    ticket_ = std::make_shared<bool>();
    place_.reset();
}
