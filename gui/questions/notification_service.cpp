/*
 * Keeps questions in a queue, shows them when their turn comes and hands the answers back.
 * PushNotification adds to waiting_, and the timer turn_ runs take_turn, which first takes the
 * answers of closed windows and then asks the next question that may be shown. ask() moves it to
 * asked_ together with its window, and the hiding or end of that window starts the timer again.
 * While is_stopped_ is set, only immediate questions are asked; once is_over_ is set, none are.
 */
#include "gui/questions/notification_service.h"

#include "core/log/log.h"
#include "gui/questions/general_dialog.h"
#include "gui/questions/standard_actions.h"

#include <QCoreApplication>
#include <QEvent>

#include <algorithm>
#include <functional>
#include <utility>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// What others do with a question may fail without stopping those behind it.
void call_safely(const QString &uid, const std::function<void()> &call)
{
    try {
        call();
    } catch (const std::exception &error) {
        log_exception(error, "Question "_L1 + uid);
    }
}

void answer_question(const TNotificationInstance &question, const TAnswer &answer)
{
    if (question.completed)
        call_safely(question.uid, [&] { question.completed(answer); });
}

} // namespace

TnotificationService::TnotificationService(TAppSettings &settings, const std::function<void()> &show_log)
    : settings_(settings), actions_(standard_actions(show_log))
{
    // A new start replaces the wait under way. Nothing is lost by that, as take_turn works out the
    // next wait afresh.
    turn_.setSingleShot(true);
    turn_.callOnTimeout(this, &TnotificationService::take_turn);
}

TnotificationService::~TnotificationService()
{
    // Has to happen while turn_ still exists, since the end of a window starts it.
    clear_notifs();
}

void TnotificationService::start()
{
    is_stopped_ = false;
    turn_.start(0ms);
}

void TnotificationService::clear_notifs()
{
    waiting_.clear();
    // The list is emptied before the windows go, so nothing that runs meanwhile finds a
    // half-deleted entry. `completed` isn't called for these questions.
    for (const Asked &asked : std::exchange(asked_, {}))
        delete asked.window;
}

void TnotificationService::set_parent_window(QWidget *window, bool is_passing)
{
    parent_window_ = window;
    is_passing_ = is_passing;
    // Questions that a passing window held back may have their turn now.
    turn_.start(0ms);
    // Whoever waits for an answer may be gone with it, while the program still ends.
    connect(window, &QObject::destroyed, this, [this] {
        is_over_ = true;
        asked_.clear();
    });
}

bool TnotificationService::PushNotification(const TNotificationInstance &question)
{
    const auto has_same_uid = [&](const TNotificationInstance &other) { return other.uid == question.uid; };
    if (question.show_once && std::any_of(waiting_.begin(), waiting_.end(), has_same_uid)) {
        // The one that isn't asked still gets its call, with None and no times, before this
        // returns.
        answer_question(question, {});
        return false;
    }
    if (question.is_immediate && !is_over_) {
        ask(question);
        return true;
    }
    waiting_ += question;
    turn_.start(0ms);
    return true;
}

// A waiting question goes without a call of `completed`. One on the screen is closed instead,
// which counts as Cancel and does lead to that call.
bool TnotificationService::withdraw(const QString &uid)
{
    if (waiting_.removeIf([&](const TNotificationInstance &question) { return question.uid == uid; }) > 0)
        return true;
    const auto asked = std::ranges::find_if(asked_, [&](const Asked &one) {
        return one.question.uid == uid && one.window && one.window->isVisible();
    });
    return asked != asked_.end() && asked->window->close();
}

// A call made at once lets its exceptions through to the caller; a deferred one has them logged by
// take_turn.
void TnotificationService::call_when_none_active(const std::function<void()> &call)
{
    if (is_active())
        deferred_calls_ += call;
    else
        call();
}

// A closed window still counts until take_turn has removed it, so the next question can't overtake
// its answer.
bool TnotificationService::is_active() const
{
    return std::ranges::any_of(asked_, [](const Asked &asked) { return asked.question.is_modal; });
}

// One that blocks nothing holds up only its own kind. It could not be used beside one that blocks.
bool TnotificationService::has_turn(const TNotificationInstance &question) const
{
    const auto is_of_its_kind = [&](const Asked &asked) { return asked.question.uid == question.uid; };
    // With a non-modal "news" on the screen, a second "news" waits, while a non-modal "update" or
    // a modal question may stand beside it.
    return !is_active() &&
           (question.is_modal || (!is_passing_ && std::ranges::none_of(asked_, is_of_its_kind)));
}

void TnotificationService::take_turn()
{
    if (is_over_)
        return;
    const auto is_closed = [](const Asked &asked) { return !asked.window || !asked.window->isVisible(); };
    // Closed ones move to the end and leave asked_ before their answers are taken, because
    // `completed` may push an immediate question and so change the list.
    const auto closed = std::stable_partition(asked_.begin(), asked_.end(), std::not_fn(is_closed));
    const QList<Asked> answered(closed, asked_.end());
    asked_.erase(closed, asked_.end());
    for (const Asked &asked : answered)
        take_answer(asked);
    // Runs after the answers, on a list taken out of the member, so a call may defer another one
    // meanwhile.
    if (!is_active())
        for (const auto &call : std::exchange(deferred_calls_, {}))
            call_safely({}, call);
    if (is_stopped_)
        return;

    const QDateTime now = QDateTime::currentDateTime();
    auto wait = std::chrono::milliseconds::max();
    for (qsizetype i = 0; i < waiting_.size(); ++i) {
        if (!has_turn(waiting_[i]))
            continue;
        const auto time_left = std::chrono::milliseconds(now.msecsTo(waiting_[i].show_time));
        // One without a show time is due at once. One that isn't due yet doesn't hold up those
        // behind it.
        if (!waiting_[i].show_time.isValid() || time_left <= 0ms) {
            ask(waiting_.takeAt(i));
            return turn_.start(0ms); // another may stand beside it
        }
        wait = std::min(wait, time_left);
    }
    // For a question due in three hours the timer runs for one hour at a time and the rest is
    // worked out again. No timer is needed for those without a turn, as the closing of a window
    // starts it.
    if (wait != wait.max())
        turn_.start(std::min<std::chrono::milliseconds>(wait, 1h)); // the clock may be set meanwhile
}

void TnotificationService::ask(const TNotificationInstance &question)
{
    // A remembered answer is passed on without a window, so its times stay null.
    if (const int modal_result = remembered_answer(question))
        return finish(question, {modal_result});
    QDialog *window = nullptr;
    call_safely(question.uid, [&] {
        window = question.dialog ? question.dialog(parent_window_)
                                 : new TGeneralDialog(question, actions_, parent_window_);
    });
    // If making the window failed, the null entry counts as closed, and take_turn finishes the
    // question with None.
    asked_ += {question, window};
    if (!window)
        return turn_.start(0ms);

    // However a window ends, it is hidden or deleted.
    window->installEventFilter(this);
    // Tied to turn_ and not to the service, so the connection ends together with the timer that it
    // starts.
    connect(window, &QObject::destroyed, &turn_, [this] { turn_.start(0ms); });
    // Neither call waits for the user; take_turn picks up the answer later.
    if (question.is_modal)
        window->open();
    else
        window->show();
}

bool TnotificationService::eventFilter(QObject *, QEvent *event)
{
    // A spontaneous hide comes from the window system, as when the window is minimized, and
    // answers nothing. The timer lets the closing code finish before the result is read.
    if (event->type() == QEvent::Hide && !event->spontaneous())
        turn_.start(0ms);
    return false;
}

void TnotificationService::take_answer(const Asked &asked)
{
    TAnswer answer;
    if (asked.window) {
        const auto *general = dynamic_cast<const TGeneralDialog *>(asked.window.data());
        const bool is_chosen = asked.window->result() != 0; // else it was just closed
        // Escape or the close button leaves 0, which becomes Cancel (2). A window that ends with
        // accept() gives 1, the number of Ok.
        answer.modal_result = is_chosen ? asked.window->result() : int(answer::Cancel);
        answer.remember_checked = is_chosen && general && general->remember_checked();
        answer.presentation_time = asked.since;
        answer.close_time = QDateTime::currentDateTime();
        asked.window->deleteLater();
    }
    const QLatin1StringView ioption = asked.question.ioption;
    // Handed to the settings before finish(), which may end the program.
    if (answer.remember_checked && !ioption.isEmpty())
        settings_.commit_value(ioption, TValue(answer.modal_result));
    finish(asked.question, answer);
}

void TnotificationService::finish(const TNotificationInstance &question, const TAnswer &answer)
{
    using enum TNotificationInstance::Then;
    answer_question(question, answer);
    // Without a handler, or when it returns false, the program is ended here. The handler gets
    // true for a restart.
    if (question.then != go_on && !(shut_down_ && shut_down_(question.then == restart)))
        QCoreApplication::exit();
}

int TnotificationService::remembered_answer(const TNotificationInstance &question) const
{
    // Takes precedence over the setting, even when it gives None and the user has to be asked.
    if (question.known_answer)
        return question.known_answer();
    if (question.ioption.isEmpty())
        return answer::None;
    const TValue &value = settings_.current_value(question.ioption);
    // A setting whose type isn't ordinal can't hold an answer, so the question is asked.
    return value.type()->is_ordinal() ? int(value.type()->ordinal(value.data())) : int(answer::None);
}
