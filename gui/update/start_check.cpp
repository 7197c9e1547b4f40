/*
 * Checks for updates while the program starts, and lets the start go on once that is settled. The
 * bundle reports each step as a status, and one switch turns it into texts on the start display, a
 * question to the user or the end of the check. Most ways lead to go_on(), which cuts the
 * connection to the bundle. If engines are missing the update is mandatory: then there is no time
 * limit on the server and no offer to cancel.
 */
#include "gui/update/start_check.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/tasks/while_alive.h"
#include "gui/update/update_question.h"

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum EOnlineBundleStatus;

namespace {

constexpr auto longest_wait = 3s; // the next start asks again

} // namespace

StartCheck::StartCheck(TOnlineBundle &bundle, TnotificationService &questions, const StartDisplay &display,
                       const std::function<bool()> &engines_available, const std::function<void()> &go_on)
    : bundle_(bundle),
      questions_(questions),
      display_(display),
      engines_available_(engines_available),
      go_on_(go_on)
{
    connect(&bundle, &TOnlineBundle::status_changed, this, &StartCheck::bundle_status_changed);
    // The wait is counted from the request to the server, not from the launch.
    connect(&bundle, &TOnlineBundle::server_asked, this, [this] {
        if (!is_mandatory_)
            patience_.start(longest_wait);
    });
    patience_.setSingleShot(true);
    patience_.callOnTimeout(this, [this] {
        bundle_.cancel();
        // A server that is too slow is treated like one that can't be reached, so the start goes
        // on.
        bundle_status_changed(obs_net_error);
    });
    progress_.callOnTimeout(this, [this] { display_.progress(int(bundle_.progress().total_percent())); });
}

bool StartCheck::launch_autoupdate()
{
    // Has to be known before the check starts, as the time limit, the texts and the offer to
    // cancel depend on it.
    is_mandatory_ = !engines_available_();
    bundle_.set_mandatory(is_mandatory_);
    return bundle_.start_check_update_avail(EUpdateCheckFlavor::updatecheck_automatic);
}

void StartCheck::bundle_status_changed(EOnlineBundleStatus status)
{
    // Outside an installation there is no progress to show and nothing to cancel, so an empty
    // function takes back the offer.
    if (!is_installing(status)) {
        progress_.stop();
        display_.offer_cancel({});
    }
    // Any other status means that the wait for the server is over.
    if (status != obs_checking_update)
        patience_.stop();
    switch (status) {
    case obs_ready:
        return;
    case obs_checking_update:
        return display_.step(translate(u"Contacting update server ..."_s));
    case obs_net_error:
        display_.step(translate(u"Can't reach update server"_s));
        display_.problem(translate(u"Can't reach update server"_s));
        return go_on();
    case obs_update_available:
        display_.step(is_mandatory_ ? translate(u"Key update available ..."_s)
                                    : translate(u"Update available ..."_s));
        // Otherwise the bundle goes on without an answer, and its next status arrives here.
        if (!bundle_.installs_by_itself())
            ask();
        return;
    case obs_preupdating:
        // Asks for the progress ten times a second, until a status that is no part of installing
        // stops it.
        progress_.start(100ms);
        offer_cancel();
        return display_.step(translate(u"Preparing updates ..."_s));
    case obs_downloading:
        return display_.step(is_mandatory_ ? translate(u"Downloading mandatory updates ..."_s)
                                           : translate(u"Downloading updates ..."_s));
    case obs_postupdating:
        return display_.step(translate(u"Performing post-update operations..."_s));
    case obs_updating_failed:
        // What the user cancelled also ends as a failure, but needs no error message.
        if (is_cancelled_)
            return skip();
        display_.step(translate(u"Update failed"_s));
        display_.caption(translate(u"Update operations failed"_s));
        return tell_failure();
    case obs_updating_success:
        display_.caption(translate(u"Update operations success"_s));
        return go_on();
    // The start doesn't go on from here, as the program is about to close.
    case obs_updating_shutdown:
        return display_.caption(translate(u"Closing app to continue update ..."_s));
    case obs_uptodate:
        display_.caption(translate(u"You are up to date"_s));
        return go_on();
    case obs_updatecheck_ignored:
        display_.step(translate(u"update check skipped ..."_s));
        display_.caption(translate(u"check for update skipped due to settings"_s));
        return go_on();
    }
}

void StartCheck::ask()
{
    questions_.PushNotification(
        update_question(bundle_.update_flavors(), while_alive(this, [this](bool wanted) {
                            // The update starts only after a yes. A no, or an update that doesn't
                            // start, leads on with the start.
                            if (!wanted || !bundle_.start_update())
                                skip();
                        })));
}

// A server that crawls never times out, and must not keep the user from a program that works.
void StartCheck::offer_cancel()
{
    if (is_mandatory_)
        return;
    display_.offer_cancel(while_alive(this, [this] {
        // Set before cancelling, so that it is there however soon the failure is reported.
        is_cancelled_ = true;
        bundle_.cancel();
    }));
}

void StartCheck::skip()
{
    display_.step(translate(u"Available update skipped ..."_s));
    go_on();
}

void StartCheck::tell_failure()
{
    TNotificationInstance question{
        .uid = u"update_failed"_s,
        .title = translate(u"Update failed"_s),
        .body = join_texts({translate(u"There was an error during the update operation. See below"_s),
                            u"<p>"_s, bundle_.log_generate_report(true), u"</p>"_s}),
        .dialog_buttons = {standard_button(answer::Close)},
    };
    // Asked anew instead of trusting is_mandatory_, as the update may have changed which engines
    // there are. With them, the start goes on once the message is answered.
    if (engines_available_()) {
        question.completed = while_alive(this, [this](const TAnswer &) { go_on(); });
    } else {
        question.body = join_texts(
            {question.body, u"<p>"_s,
             translate(
                 u"<strong>NOTE:</strong> Due to this failed update a key element is missing. The software will be closed."_s),
             u"</p>"_s});
        question.dialog_buttons += standard_button(answer::OpenLog);
        // Without engines there is nothing to go on with, so go_on() isn't called and the answer
        // closes the program.
        question.then = TNotificationInstance::Then::shut_down;
    }
    questions_.PushNotification(question);
}

// Ends the check for good: the connections are made only in the constructor, so this object hears
// of no later status. The mandatory mark is taken off the bundle, so that it doesn't stick to
// later checks.
void StartCheck::go_on()
{
    bundle_.disconnect(this);
    bundle_.set_mandatory(false);
    go_on_();
}
