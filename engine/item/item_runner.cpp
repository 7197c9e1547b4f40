#include "engine/item/item_runner.h"

#include "core/files/file_content.h"
#include "core/locale/translation.h"
#include "core/net/site.h"
#include "core/paths/file_system.h"
#include "core/paths/path_join.h"
#include "core/text/addresses.h"
#include "engine/diagnosis/stop_reason.h"
#include "engine/item/title_records.h"
#include "engine/model/credential.h"
#include "engine/model/secret_address.h"
#include "engine/model/site_names.h"

#include <QFileInfo>
#include <QJsonDocument>
#include <QPointer>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr float smallest_told_progress = 0.1F; // percent

// One that is on air only now and then may come again without a login.
bool had_film(const ItemRecord &record)
{
    return record.has_information() && !record.information.is_live;
}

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
    order_.job.goes_first = awaited_ != Awaited::nothing;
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
    forget_wait();
    emit interrupted(context_.logged({event, ydsr_generic_error, error}));
}

std::optional<PrivateRequest> ItemRunner::make_request(Handover handover)
{
    const RunOptions &options = context_.options;
    const SiteSecrets secrets = context_.secrets();
    YdlRequest plain{.request = secrets.request,
                     .referer = options.referer,
                     .user_agent = options.user_agent,
                     .extra_params = context_.record.progress.tried.extra_params,
                     .handover = handover};
    // Its page may have none, and lead to a site that has.
    for (const QString &page : secrets.led_to + QStringList{plain.request.url})
        if (const TCredential known = secrets.credential_for(page); have_auth(known))
            plain.request.credential = known;
    had_login_ = have_auth(plain.request.credential);
    const bool takes_those_of_list =
        !options.list_cookies.isEmpty() && !context_.record.progress.request.has_own_credential();
    const QByteArray cookies = takes_those_of_list ? options.list_cookies : options.browser_cookies;
    const Engines &engines = context_.surroundings.engines;
    if (!engines.are_known()) // see take_end()
        return std::nullopt;
    // Whoever is asked now may want a login, and the one that the user types then is for that server.
    const auto take_page = [context = &context_, is_there = QPointer(this)](const QByteArray &question) {
        const QJsonObject page = page_in(QJsonDocument::fromJson(question)[0].toString());
        if (is_there && !page.isEmpty())
            context->record.progress.asked_page = strip_url_query(page["address"_L1].toString());
        return QJsonDocument(page).toJson(QJsonDocument::Compact);
    };
    auto request = private_request(plain, cookies, secrets, engines.abilities());
    if (request && answer_plugin(*request, u"FETCHORA_PAGE"_s, take_page) &&
        add_received(*request, context_.received()))
        return request;
    context_.log().AddLog(LK_ERROR, u"There is no place for a private file."_s);
    return std::nullopt;
}

void ItemRunner::take_report()
{
    const TProgressBloc &progress = context_.record.progress;
    const QString &status = progress.ydl_progress.status;
    if (order_.job.phase == yst_downloading &&
        status == "downloading"_L1) // else it is that of an earlier run
        take_answer();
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
    run_.release()->deleteLater(); // it is telling us of its end
    if (end != EngineRunEnd::failed)
        take_answer();
    // A recording can't be had again; without a command it hasn't begun.
    const bool may_begin_anew =
        order_.job.source == source_ydl && (command_.isEmpty() || !context_.record.progress.live_stream);
    if (end == EngineRunEnd::failed && may_begin_anew && !context_.surroundings.engines.are_known())
        return with_engines([this] { start(order_); }); // another yt-dlp has taken the place
    if (end == EngineRunEnd::left_queue)
        return emit interrupted({ItemEvent::left_queue});
    finish(end);
}

// Unless there is another way.
void ItemRunner::finish(EngineRunEnd end)
{
    const QString host = QUrl(context_.record.progress.request.url).host();
    const bool has_failed = end == EngineRunEnd::failed && order_.failed_run;
    const Retry retry = has_failed ? take_failure(order_.failed_run(), host) : Retry();
    if (retry.action == RetryAction::give_up) {
        const auto ended = order_.ended; // which may give the next order
        return ended(end);
    }
    try_again(retry, host, [this](std::chrono::seconds delay) {
        order_.job.delay = delay;
        start(Order(order_));
    });
}

Retry ItemRunner::take_failure(FailedRun run, const QString &host)
{
    const ItemRecord &record = context_.record;
    Tried &tried = context_.record.progress.tried;
    const QString ending = QFileInfo(QUrl(record.progress.request.url).path()).suffix();
    run.raw_log = raw_log_;
    // Its page came from there, or its list.
    const ItemRecord *read = record.has_information() ? &record : context_.playlist();
    run.was_served = run.has_part || (read && QUrl(read->progress.request.url).host() == host);
    run.had_film = had_film(record);
    run.has_rival = context_.surroundings.sites.has_others(host, place_);
    const TCredential login = context_.credential();
    run.has_login = login.credential_type == ECredentialType::ct_username_password;
    run.asks_for_file = is_media_extension(ending);
    const bool are_new = // as they are for the site to which the page has led
        uses_cookies(login) && !uses_cookies(context_.secrets().credential_for(record.progress.request.url));
    const bool has_come = have_auth(login) && !had_login_; // into the settings, while the page was read
    run.has_browser = run.asks_page && (are_new || has_come ||
                                        login.credential_type == ECredentialType::ct_cookies_from_browser);
    run.is_on_page_of_list = record.is_on_page_of_list();
    run.is_listed =
        run.is_on_page_of_list || has_address_of_list(record) || !record.progress.request.page.isEmpty();
    run.list_is_new = !tried.list_rest.hasExpired();
    // A document from an earlier start may also be damaged, in ways that only yt-dlp minds.
    run.information_is_obsolete =
        (run.had_document && context_.is_from_cache) ||
        (record.has_information() && record.information.maybe_obsolete(QDateTime::currentSecsSinceEpoch()));
    run.is_unseen =
        run.asks_page && !record.has_information() && record.progress.request.origin == request_origin_radar;
    const Retry retry = choose_retry(run, tried);
    note_retry(tried, retry.action);
    const bool still_waits = retry.action == RetryAction::await_limit && awaited_ == Awaited::limit;
    if (retry.action != RetryAction::await_network && !still_waits)
        take_answer();
    return retry;
}

void ItemRunner::try_again(const Retry &retry, const QString &host, const Again &again)
{
    switch (retry.action) {
    case RetryAction::give_up:
        return;
    case RetryAction::ask_page:
        context_.received_page.ask_site();
        [[fallthrough]];
    case RetryAction::run_again:
    case RetryAction::change_client:
    case RetryAction::log_in:
    case RetryAction::ask_sources:
    case RetryAction::take_twin:
        context_.log().AddLog(LK_WARNING, u"RETRY: try #%d after failure."_s,
                              context_.record.progress.tried.runs + 1);
        return again(retry.delay);
    case RetryAction::refresh_information:
        context_.log().AddLog(LK_WARNING,
                              u"RETRY: Refreshing meta information as current one seems obsolete"_s);
        return emit interrupted({ItemEvent::information_expired});
    case RetryAction::await_network:
        return await_site(Awaited::network, host, again);
    case RetryAction::await_limit:
        return await_site(Awaited::limit, host, again);
    case RetryAction::await_rival:
        return await_rival(host, retry.delay, again);
    case RetryAction::ask_list:
        return ask_list([this, again](const QString &newest) { follow_list(newest, again); });
    case RetryAction::ask_browser:
        return ask_browser(again);
    }
}

void ItemRunner::leave_site(bool was_served)
{
    if (place_)
        place_->was_served = was_served;
    place_.reset();
}

void ItemRunner::tell_outage()
{
    if (std::exchange(awaited_, Awaited::network) != Awaited::network)
        emit progressed();
}

void ItemRunner::await(Awaited awaited)
{
    leave_site();
    awaited_ = awaited;
    emit progressed();
}

// Of the site, whatever it is.
void ItemRunner::take_answer()
{
    awaited_ = Awaited::nothing;
    if (std::exchange(trial_, {}))
        outage_->end();
}

void ItemRunner::await_site(Awaited awaited, const QString &host, const Again &again)
{
    if (awaited_ != awaited)
        context_.log().AddLog(LK_WARNING, awaited == Awaited::limit
                                              ? u"The site allows no more requests for now, so this waits."_s
                                              : u"The site can't be reached, so this waits until it can."_s);
    await(awaited);
    go_on_ = [again] { again({}); };
    ItemSurroundings &around = context_.surroundings;
    QUrl server;
    server.setHost(host);
    outage_ = awaited == Awaited::limit
                  ? &around.limits.try_emplace({order_.queue, site_of(server)}, 10s, 10min).first->second
                  : &around.outages[{order_.queue, host}];
    outage_->await_end([waiting = QPointer(this)](const Outage::Trial &trial) {
        return waiting && waiting->go_on_now(trial);
    });
    trial_.reset();
}

bool ItemRunner::go_on_now(const Outage::Trial &trial)
{
    if (!go_on_)
        return false;
    trial_ = trial;
    std::exchange(go_on_, {})();
    return true;
}

void ItemRunner::await_rival(const QString &host, std::chrono::milliseconds delay, const Again &again)
{
    context_.log().AddLog(LK_INFO, u"The site may allow only so many connections, so this one waits."_s);
    await(Awaited::rival);
    const auto take_place = [this, delay, again,
                             ticket = std::weak_ptr(ticket_)](const SitesInUse::Place &place) {
        if (ticket.expired())
            return false;
        place_ = place;
        QTimer::singleShot(delay, this, unless_stopped([again] { again(start_delay); }));
        return true;
    };
    context_.surroundings.sites.await_end(host, take_place);
}

void ItemRunner::ask_list(const std::function<void(const QString &newest)> &go_on)
{
    emit list_needed(unless_stopped([this, go_on](const ListAnswer &answer) {
        std::optional<Tydl_playlist_entry> &entry = context_.record.entry;
        const bool has_found = answer.result.event == ItemEvent::run_succeeded;
        if (!has_found) {
            context_.record.progress.asked_page = answer.refusing_page;
            return entry ? emit interrupted(answer.result) : finish(EngineRunEnd::failed);
        }
        if (entry) {
            entry->url = answer.entry.url;
            entry->document = answer.entry.document;
        }
        context_.options.list_cookies = answer.cookies;
        go_on(answer.entry.url);
    }));
}

void ItemRunner::follow_list(const QString &newest, const Again &again)
{
    TFullRequest &request = context_.record.progress.request;
    if (request.url == newest)
        return finish(EngineRunEnd::failed);
    request.move_to(newest);
    if (const ItemRecord *list = context_.playlist())
        request.headers = list->progress.request.headers_for(newest);
    again(start_delay);
}

void ItemRunner::ask_browser(const Again &again)
{
    TProgressBloc &progress = context_.record.progress;
    const QString &page = progress.request.url;
    const SiteSecrets secrets = context_.secrets();
    if (!progress.asked_page.isEmpty())
        progress.refusing_page = progress.asked_page;
    if (!had_login_ ||
        secrets.credential_for(page).credential_type != ECredentialType::ct_cookies_from_browser)
        return again(start_delay); // they are new, or for the site to which it leads, and now go along
    const auto take = [this, again](const QByteArray &cookies) {
        context_.options.browser_cookies = cookies;
        context_.options.list_cookies.clear(); // they were refused
        if (cookies.isEmpty())
            return finish(EngineRunEnd::failed);
        context_.received_page.ask_site();
        again(start_delay);
    };
    const QString refusing = context_.login_page();
    context_.surroundings.ask_browser(secrets.credential_for(refusing).cookies_browser,
                                      QUrl(page_of_real_site(refusing)), secrets.cookie_rule(),
                                      unless_stopped(take));
}

StepResult ItemRunner::judge(EngineRunEnd end)
{
    const auto fail = [this](Tlog_kind kind, eydl_download_stop_reason reason, const ItemError &error) {
        return context_.logged({ItemEvent::run_failed, reason, error}, kind);
    };
    const ItemError stopped{translatable(u"Operation stopped per user request"_s)};
    if (end == EngineRunEnd::stopped) {
        context_.log().AddLog(LK_INFO, u"Operation cancelled by user"_s);
        return {ItemEvent::run_failed, ydsr_user_stopped, stopped};
    }
    if (end == EngineRunEnd::killed)
        return fail(LK_CRITICAL, ydsr_user_stopped, stopped);
    if (end == EngineRunEnd::fell_silent)
        return fail(LK_CRITICAL, ydsr_zombie_error,
                    {translatable(u"Operation stopped due to unresponsive engine"_s)});
    if (end == EngineRunEnd::took_too_much)
        return fail(LK_ERROR, ydsr_too_large,
                    {translatable(u"Operation stopped as it took more than %d MB of memory"_s),
                     {qint64(order_.job.memory >> 20)}});
    if (end == EngineRunEnd::broke_down)
        return fail(LK_ERROR, ydsr_generic_error,
                    {translatable(u"The program \"%s\" has failed."_s), {command_.value(0)}});

    // ffmpeg may name an error and still claim success.
    const bool claims_success = end == EngineRunEnd::succeeded;
    if (claims_success && order_.job.source == source_ydl)
        return {};
    // No other client would help: that was tried.
    eydl_download_stop_reason reason = diagnose_error(raw_log_, order_.job.source,
                                                      {.is_live = context_.record.progress.live_stream,
                                                       .had_film = had_film(context_.record),
                                                       .extra_params = {QString(antibot_parameter)}});
    if (reason == ydsr_ended_without_error && claims_success)
        return {};
    if (reason == ydsr_ended_without_error)
        reason = ydsr_generic_error;

    const ItemError error = error_lines(raw_log_);
    TLogEvent event(LK_ERROR, u"%s: %s"_s, ydl_state_name(order_.job.phase), for_log(error.english()));
    const bool is_unclear = reason == ydsr_generic_error || reason == ydsr_refused;
    if (is_unclear && !raw_log_.isEmpty()) { // the whole story, for whoever can read it
        const QString name = u"%1.%2.rawlog"_s.arg(context_.record.id).arg(raw_log_.first().timestamp);
        event.file_uri = TPath::Combine(context_.storage.working_folder, name);
        context_.surroundings.document_worker.start(
            [path = event.file_uri, command = command_, log = raw_log_] {
                TFile::WriteBytes(path, rawlog_file(command, log), 0600);
            });
    }
    context_.log().AddLog(event);
    return {ItemEvent::run_failed, reason, error};
}

bool ItemRunner::has_said(bool (*is_meant)(QStringView message)) const
{
    return std::ranges::any_of(raw_log(), is_meant, &TrawLogEntry::txt);
}

void ItemRunner::stop(std::chrono::milliseconds kill_timeout,
                      const std::function<void(eydl_stop_result)> &done)
{
    forget_wait();
    if (run_) {
        is_stopping_ = true;
        emit stopping();
        return run_->stop(kill_timeout, done);
    }
    drop();
    emit interrupted({ItemEvent::left_queue});
    done(ysr_stop_cooperative);
}

void ItemRunner::forget_wait()
{
    awaited_ = Awaited::nothing;
    go_on_ = {};
    trial_.reset();
}

void ItemRunner::drop()
{
    forget_wait();
    run_.reset();
    ticket_ = std::make_shared<bool>();
    place_.reset();
}
