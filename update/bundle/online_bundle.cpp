/*
 * Moves a search and the installation after it through the states kept in status_. A check surveys
 * the installed programs on a worker, posts what it found, reads the answer into offer_ and looks
 * at the disk before it announces the result. An installation is left to a run object, whose
 * phases come back through take_phase. The worker steps of a check are tied to check_, so dropping
 * that object cuts them off.
 */
#include "update/bundle/online_bundle.h"

#include "core/locale/translation.h"
#include "core/tasks/while_alive.h"
#include "core/tasks/worker.h"
#include "core/types/enum_names.h"
#include "update/bundle/check_record.h"
#include "update/bundle/elevated_run.h"
#include "update/bundle/plain_run.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum EOnlineBundleStatus;
using enum EUpdateCheckFlavor;
using enum TAutoUpdateRules;

namespace {

constexpr auto time_between_searches = 20min;

// For the log, in the order of EUpdateCheckFlavor.
constexpr struct {
    QStringView started;
    // Empty for the automatic search, which may_search never turns away.
    QStringView skipped;
} search_texts[] = {
    {translatable(u"Automatic search for update search started"), {}},
    {translatable(u"Search of language pack started"),
     translatable(u"anti hammer: language pack search skipped")},
    {translatable(u"Search of engine pack started"), translatable(u"anti hammer: engine search skipped")},
    {translatable(u"Search of software update started"),
     translatable(u"anti hammer: software search skipped")},
};
// The texts are picked by the number of the flavor, so a flavor without a row would read past the
// end.
static_assert(std::size(search_texts) == enum_size<EUpdateCheckFlavor>);

} // namespace

// request_ is built with network_, which therefore has to stay declared before it in the class.
TOnlineBundle::TOnlineBundle(const Services &services, UpdateHost &host, std::chrono::milliseconds patience)
    : host_(host),
      patience_(patience),
      request_(network_, {.Url = service_url(services.update, u"/secure/auto_update.php"_s),
                          .answer_key = services.answer_key,
                          .ConnectionTimeout = patience,
                          .ResponseTimeout = patience})
{
    if (has_service())
        all_log_ = log_ = ObjectLog(u"auto_update"_s, translatable(u"Updater module"_s));
}

// Defined here because the header only declares TInstallerClient, and a unique_ptr needs the whole
// type to delete it.
TOnlineBundle::~TOnlineBundle() = default;

bool TOnlineBundle::has_service() const
{
    return !request_.options().Url.isEmpty() && !request_.options().answer_key.isEmpty();
}

void TOnlineBundle::set_status(EOnlineBundleStatus status)
{
    // The new status is stored before the signal, so a listener that asks for it or calls back in
    // sees the present one. Setting the same status again is silent.
    if (std::exchange(status_, status) != status)
        emit status_changed(status);
}

// Asked twice in a check: first with null, to spare the survey when the rule alone says no, then
// by send with what is installed.
bool TOnlineBundle::is_due(const Installed *installed) const
{
    if (search_.flavor != updatecheck_automatic || is_mandatory_)
        return true;
    // These two rules search once in the life of this object. has_checked_ is set only by an
    // accepted answer, so a search that failed on the network doesn't use up the turn.
    if (has_checked_ && (rule_ == UpdateRule_EachStart || rule_ == UpdateRule_FullAuto))
        return false;
    return must_check_update(rule_, read_check_record(), QDateTime::currentDateTime(), installed);
}

// Asking again and again changes nothing, unless there was something to be had.
bool TOnlineBundle::may_search()
{
    if (search_.flavor == updatecheck_automatic || next_search_.hasExpired() || !offer_.flavors.empty())
        return true;
    log_.AddLog(LK_WARNING, search_texts[int(search_.flavor)].skipped.toString());
    return false;
}

bool TOnlineBundle::start_check_update_avail(EUpdateCheckFlavor flavor)
{
    // After any other end, such as a network error or a finished installation, reset has to come
    // first.
    if (status_ != obs_ready && status_ != obs_updatecheck_ignored)
        return false;
    search_.flavor = flavor;
    if (has_service())
        log_ = ObjectLog(all_log_, QString::number(++search_count_), translatable(u"Search for updates"_s));
    // Replacing the object also cuts off whatever an earlier check still has under way.
    check_ = std::make_unique<QObject>();
    set_status(obs_checking_update);
    if (status_ != obs_checking_update) // cancelled at once
        return false;
    const bool is_wanted = has_service() && is_due(nullptr);
    // The order matters: may_search logs a skipped search, which would be wrong for one that
    // wasn't wanted anyway.
    if (!is_wanted || !may_search()) {
        set_status(obs_updatecheck_ignored);
        return is_wanted && flavor != updatecheck_software;
    }
    host_.programs(while_alive(check_.get(), [this](const InstalledPrograms &programs) {
        run_on_worker(check_.get(), survey(programs), std::bind_front(&TOnlineBundle::send, this));
    }));
    return true;
}

void TOnlineBundle::send(const Installed &installed)
{
    if (!is_due(&installed))
        return set_status(obs_updatecheck_ignored);
    if (search_.version_map.empty())
        log_.AddLog(LK_INFO, u"Request update for release only version"_s);
    else
        log_.AddLog(LK_INFO, u"Request update for flavor(s) %s"_s,
                    QString(version_names(search_.version_map).join(u',') + u','));
    log_.AddLog(LK_INFO, search_texts[int(search_.flavor)].started.toString());

    installed_ = installed;
    const bool with_languages = include_langs_ || search_.flavor == updatecheck_lang_pack;
    search_.translation = with_languages ? host_.translation() : std::nullopt;
    request_.init();
    request_.AssignPostParams(search_parameters(search_, installed));
    // This callback isn't tied to check_, which is why cancel has to abort the request besides
    // dropping check_.
    request_.execute(ENetRequestCachePolicy::ncp_net_only,
                     std::bind_front(&TOnlineBundle::take_answer, this));
    emit server_asked();
}

void TOnlineBundle::take_answer(ENetRequestStatus outcome)
{
    // Whoever plays back an old answer can keep the user at a version with a known fault.
    if (outcome == ENetRequestStatus::NRS_VALID_ANSWER &&
        is_out_of_date(request_.ResponseTime(), read_check_record(), QDateTime::currentDateTime())) {
        log_.AddLog(LK_ERROR, u"This answer of the update server is older than its last one."_s);
        // Turned into a bad answer so that it takes the common way out below, and neither offer_
        // nor the stored record is touched.
        outcome = ENetRequestStatus::NRS_BAD_ANSWER;
    }
    if (outcome != ENetRequestStatus::NRS_VALID_ANSWER) {
        TLogEvent event(
            LK_ERROR,
            outcome == ENetRequestStatus::NRS_NO_ANSWER
                ? translatable(
                      u"Internet connection is not available or the update server is not responding."_s)
                : translatable(
                      u"Internet connection available but server responded with invalid/unsigned data."_s));
        event.AddLogText(u"URL: %s"_s, request_.options().Url.toString());
        if (const std::optional<QString> error = request_.GetResponse(u"error"_s))
            event.AddLogText(u"%s"_s, *error);
        log_.AddLog(event);
        return set_status(obs_net_error);
    }

    log_.AddLog(LK_VERBOSE, u"Update server returned an answer"_s);
    offer_ = read_offer(request_.response(), request_.session_id());
    // Logged before the status is looked at, so that a refused answer still leaves its remarks.
    for (const TLogEvent &remark : std::as_const(offer_.remarks))
        log_.AddLog(remark);
    if (offer_.status == obs_net_error)
        return set_status(obs_net_error);

    // Set only for an accepted answer. After a failure the next search need not wait the 20
    // minutes.
    has_checked_ = true;
    next_search_.setRemainingTime(time_between_searches);
    // Everything is captured by value, as this runs on a worker while the members may change. A
    // record that can't be written is only a warning, and the update is offered all the same.
    const auto look_at_disk = [offer = offer_, installed = installed_, signed_at = request_.ResponseTime(),
                               log = log_] {
        if (!store_check_response(offer.status, offer.flavors, installed, signed_at))
            log.AddLog(LK_WARNING, u"Unable to create local file \"%s\" for auto update engine"_s,
                       state_file_path());
        return needs_elevation(offer.components);
    };
    // The status stays at checking until this is known, because start_update chooses the kind of
    // run by it.
    run_on_worker(check_.get(), look_at_disk, [this](bool elevated) {
        offer_.product.requires_elevation = elevated;
        end_check();
    });
}

void TOnlineBundle::end_check()
{
    set_status(offer_.status);
    // No test of the status is needed: start_update does nothing unless an update is available,
    // also when a listener has just changed that.
    if (installs_by_itself())
        start_update();
}

bool TOnlineBundle::installs_by_itself() const
{
    // A search the user asked for is never installed by itself, even when the update is mandatory.
    return search_.flavor == updatecheck_automatic && (is_mandatory_ || rule_ == UpdateRule_FullAuto);
}

std::optional<TAvailableVersion> TOnlineBundle::have_update() const
{
    return status_ == obs_update_available ? std::optional(offer_.product) : std::nullopt;
}

bool TOnlineBundle::start_update()
{
    if (status_ != obs_update_available)
        return false;
    // Made once and kept for later installations, since the runs hold only a reference to it.
    if (!installer_)
        installer_ = std::make_unique<TInstallerClient>();
    const UpdateRun::Report report = std::bind_front(&TOnlineBundle::take_phase, this);
    if (offer_.product.requires_elevation)
        run_ = std::make_unique<ElevatedRun>(offer_.components, *installer_, log_, report);
    else
        run_ = std::make_unique<PlainRun>(
            offer_.components, PlainRun::Means{host_, *installer_, network_, patience_}, log_, report);
    // run_ has to exist by now, as a listener may answer this signal with cancel, which goes to
    // the run. An ElevatedRun remembers that and fails in start.
    set_status(obs_preupdating);
    if (const std::optional<TLogEvent> refusal = refusal_of(offer_.components)) {
        log_.AddLog(*refusal);
        set_status(obs_updating_failed);
    } else {
        run_->start();
    }
    // True tells that the installation was taken up, not that it went well: a refusal also ends
    // here, with the status failed.
    return true;
}

void TOnlineBundle::take_phase(EOnlineBundleStatus phase)
{
    if (is_installing(phase))
        return set_status(phase);
    if (phase == obs_updating_shutdown) {
        // Listeners hear of the shutdown before it is asked for. Unlike the other ends, this one
        // doesn't wait for a new look at the programs.
        set_status(phase);
        return host_.shutdown_application();
    }
    // Also a run that failed may have brought a new engine. The end is told from outside the run, which
    // whoever hears of it may drop.
    host_.find_programs_again(while_alive(
        this, [this, phase] { QTimer::singleShot(0, this, [this, phase] { set_status(phase); }); }));
}

void TOnlineBundle::cancel()
{
    // Only passes on the wish. The status changes later, when the run reports its end through
    // take_phase.
    if (is_installing(status_))
        return run_->cancel();
    if (status_ != obs_checking_update)
        return;
    check_.reset();
    request_.abort();
    set_status(obs_ready);
}

bool TOnlineBundle::reset()
{
    if (status_ == obs_checking_update || is_installing(status_) || status_ == obs_updating_shutdown)
        return false;
    // Assigned directly, since set_status would send a signal.
    status_ = obs_ready;
    // Only the components go. offer_.flavors stays, and while it isn't empty may_search lets the
    // next search through at once.
    offer_.components.clear();
    run_.reset();
    return true;
}

void TOnlineBundle::delete_local()
{
    // has_checked_ is left alone, so under the rules that search once the automatic check is still
    // not due again.
    QFile::remove(state_file_path());
}
