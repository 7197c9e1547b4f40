/*
 * Tests the service that queues questions and decides which of them may be on the screen. The
 * helper question() makes one whose window is a plain dialog named after its uid and whose answer
 * is added to answers_. Tests push questions, end their windows in various ways and compare the
 * open windows and the answers with what they expect. The service often acts later through the
 * event loop, so the tests wait for results, and where nothing may happen they let a short wait
 * run out.
 */
#include "gui/controls/switch.h"
#include "gui/questions/notification_service.h"
#include "tests/core/wait_for.h"
#include "tests/gui/children.h"

#include <QDialog>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr SettingKey<int> remembered{"remembered"};

class Questions : public testing::Test {
protected:
    // Asks with a plain window and notes the answer, as "first: 6".
    TNotificationInstance question(const QString &uid)
    {
        // The functions outlive this call, so they hold their own copy of the uid. They also refer
        // to the fixture, whose lists they fill.
        return {.uid = uid,
                .dialog =
                    [=, this](QWidget *parent) {
                        windows_ += new QDialog(parent);
                        windows_.last()->setObjectName(uid);
                        return windows_.last().data();
                    },
                .completed =
                    [=, this](const TAnswer &answer) {
                        answers_ += u"%1: %2"_s.arg(uid).arg(answer.modal_result);
                    }};
    }

    QStringList open_windows() const
    {
        QStringList names;
        // Entries stay in the list after their window has gone, as null pointers, so indexes keep
        // their meaning. Names come in the order in which the windows were made.
        for (const auto &window : windows_)
            if (window && window->isVisible())
                names += window->objectName();
        return names;
    }
    bool wait_for_windows(const QStringList &names)
    {
        return wait_for([&] { return open_windows() == names; });
    }
    bool wait_for_answers(const QStringList &answers)
    {
        return wait_for([&] { return answers_ == answers; });
    }

    // The settings file lies in the folder and the service uses the settings, so the three have to
    // be declared in this order.
    const QTemporaryDir folder_;
    TAppSettings settings_{{{.settings = {{.key = remembered.name, .default_value = TValue(0)}}}},
                           folder_.filePath(u"settings.json"_s),
                           [](int) {}};
    TnotificationService service_{settings_, [] {}};
    QList<QPointer<QDialog>> windows_;
    QStringList answers_;
};

TEST_F(Questions, AreAskedOneAfterTheOther)
{
    EXPECT_TRUE(service_.PushNotification(question(u"first"_s)));
    EXPECT_TRUE(service_.PushNotification(question(u"second"_s)));
    ASSERT_TRUE(wait_for_windows({u"first"_s}));
    // Yes is number 6, which gives the line "first: 6". Only this answer lets the second window
    // open.
    windows_.first()->done(answer::Yes);
    ASSERT_TRUE(wait_for_windows({u"second"_s}));
    EXPECT_EQ(answers_, QStringList{u"first: 6"_s});
}

TEST_F(Questions, AreAnsweredHoweverTheirWindowEnds)
{
    // Escape, closing and hiding count as Cancel. A window that is deleted can no longer be asked
    // for a result, so its answer is None.
    const struct {
        const char *name;
        std::function<void(QDialog *)> end;
        int answer;
    } cases[] = {
        {"answered", [](QDialog *window) { window->done(answer::Retry); }, answer::Retry},
        {"escape", [](QDialog *window) { window->reject(); }, answer::Cancel},
        {"closed", [](QDialog *window) { window->close(); }, answer::Cancel},
        {"hidden", [](QDialog *window) { window->hide(); }, answer::Cancel},
        {"deleted", [](QDialog *window) { delete window; }, answer::None},
    };
    // Grows with each case, so the comparison also shows that no earlier question is answered
    // twice.
    QStringList expected;
    for (const auto &[name, end, answer] : cases) {
        const QString uid = QString::fromLatin1(name);
        service_.PushNotification(question(uid));
        ASSERT_TRUE(wait_for_windows({uid})) << name;
        end(windows_.last());
        expected += u"%1: %2"_s.arg(uid).arg(answer);
        EXPECT_TRUE(wait_for_answers(expected)) << answers_.join(u", "_s).toStdString();
    }
}

TEST_F(Questions, FailuresOfOthersStopNothing)
{
    // Three kinds of failure come before the last question: a dialog function that returns null,
    // one that throws, and an answer function that throws.
    TNotificationInstance no_window = question(u"no window"_s);
    no_window.dialog = [](QWidget *) { return nullptr; };
    TNotificationInstance throws = question(u"throws"_s);
    throws.dialog = [](QWidget *) -> QDialog * { throw std::runtime_error("no window"); };
    throws.completed = [](const TAnswer &) { throw std::runtime_error("no answer"); };
    service_.PushNotification(no_window);
    service_.PushNotification(throws);
    service_.PushNotification(question(u"last"_s));
    EXPECT_TRUE(wait_for_windows({u"last"_s}));
    // A question without a window is still answered, with 0. The throwing one replaced its answer
    // function and leaves no line.
    EXPECT_EQ(answers_, QStringList{u"no window: 0"_s});
}

TEST_F(Questions, WaitForTheirTimeWithoutHoldingUpOthers)
{
    TNotificationInstance later = question(u"later"_s);
    // Pushed first but due only in 300 ms, so the other one has to overtake it.
    later.show_time = QDateTime::currentDateTime().addMSecs(300);
    service_.PushNotification(later);
    service_.PushNotification(question(u"now"_s));
    ASSERT_TRUE(wait_for_windows({u"now"_s}));
    windows_.first()->accept();
    EXPECT_TRUE(wait_for_windows({u"later"_s}));
    EXPECT_GE(QDateTime::currentDateTime(), later.show_time);
}

TEST_F(Questions, CanBeAskedOnlyOnce)
{
    TNotificationInstance once = question(u"once"_s);
    once.show_once = true;
    EXPECT_TRUE(service_.PushNotification(once));
    // Refused because the same uid is still waiting to be shown.
    EXPECT_FALSE(service_.PushNotification(once));
    // The refused question is answered with 0 during the push itself, as nothing has been waited
    // for.
    EXPECT_EQ(answers_, QStringList{u"once: 0"_s});
    ASSERT_TRUE(wait_for_windows({u"once"_s}));
    EXPECT_TRUE(service_.PushNotification(once)); // the one on the screen doesn't count
}

TEST_F(Questions, ThatBlockNothingHoldUpOnlyTheirOwnKind)
{
    TNotificationInstance guide = question(u"guide"_s);
    // A question that isn't modal lets others open beside it and waits only for those that block
    // or for another of its kind.
    guide.is_modal = false;
    QWidget splash;
    // The flag marks a window that will soon go. The guides are held back under it, while the
    // modal question opens.
    service_.set_parent_window(&splash, true);
    service_.PushNotification(guide);
    service_.PushNotification(guide);
    service_.PushNotification(question(u"at the start"_s));
    ASSERT_TRUE(wait_for_windows({u"at the start"_s}));
    bool goes_on = false;
    // The guides that still wait don't count as active, otherwise this call would never come.
    service_.call_when_none_active([&] { goes_on = true; });
    windows_.last()->accept();
    ASSERT_TRUE(wait_for([&] { return goes_on; }));
    EXPECT_EQ(open_windows(), QStringList()) << "it would go with the splash window";

    QWidget main;
    // With a lasting window the first guide may open; the second one waits behind it.
    service_.set_parent_window(&main);
    ASSERT_TRUE(wait_for_windows({u"guide"_s}));
    service_.PushNotification(question(u"blocks"_s));
    ASSERT_TRUE(wait_for_windows({u"guide"_s, u"blocks"_s}));
    // Index 0 is the window from the start, 1 the guide and 2 the one that blocks.
    windows_[1]->hide(); // the guide
    EXPECT_FALSE(wait_for([&] { return open_windows().size() != 1; }, 100ms)) << "the next can't be used yet";
    windows_.last()->accept();
    // This is the second guide: its turn comes after both the first guide and the blocking window
    // are gone.
    EXPECT_TRUE(wait_for_windows({u"guide"_s}));
}

TEST_F(Questions, ThatHaveBecomeUntrueAreWithdrawn)
{
    TNotificationInstance guide = question(u"guide"_s);
    guide.is_modal = false;
    service_.PushNotification(guide);
    service_.PushNotification(question(u"other"_s));
    ASSERT_TRUE(wait_for_windows({u"guide"_s, u"other"_s}));
    // A question on the screen is closed and answered as cancelled, which gives "guide: 2". A
    // second attempt finds nothing and returns false.
    EXPECT_TRUE(service_.withdraw(u"guide"_s));
    EXPECT_TRUE(wait_for_answers({u"guide: 2"_s}));
    EXPECT_EQ(open_windows(), QStringList{u"other"_s});
    EXPECT_FALSE(service_.withdraw(u"guide"_s));

    service_.PushNotification(guide); // while the other blocks it
    EXPECT_TRUE(service_.withdraw(u"guide"_s));
    windows_.last()->accept();
    // The guide was withdrawn before it had a window, so nothing may open when the other one ends,
    // and the wait has to run out.
    EXPECT_FALSE(wait_for([&] { return !open_windows().isEmpty(); }, 100ms));
}

TEST_F(Questions, ThatAreImmediateStandOverTheOther)
{
    TNotificationInstance immediate = question(u"immediate"_s);
    immediate.is_immediate = true;
    service_.PushNotification(question(u"first"_s));
    ASSERT_TRUE(wait_for_windows({u"first"_s}));
    service_.PushNotification(question(u"second"_s));
    service_.PushNotification(immediate);
    // There is no wait before this check: an immediate question opens within the push. The second
    // question remains behind the first.
    EXPECT_EQ(open_windows(), (QStringList{u"first"_s, u"immediate"_s}));
    windows_.last()->accept();
    ASSERT_TRUE(wait_for_answers({u"immediate: 1"_s}));
    // Ending the upper window must neither answer the first question nor let the second one in.
    EXPECT_EQ(open_windows(), QStringList{u"first"_s});
}

TEST_F(Questions, WaitForTheWindowThatAnAnswerOpens)
{
    const auto open = [this](const QString &uid) {
        TNotificationInstance opened = question(uid);
        // Immediate, so its window exists before the answer or call that opens it returns. The
        // service therefore sees it before it looks for the next question.
        opened.is_immediate = true;
        service_.PushNotification(opened);
    };
    TNotificationInstance first = question(u"first"_s);
    first.completed = [&](const TAnswer &) { open(u"by the answer"_s); };
    service_.PushNotification(first);
    service_.PushNotification(question(u"second"_s));
    ASSERT_TRUE(wait_for_windows({u"first"_s}));
    service_.call_when_none_active([&] { open(u"by a call"_s); });
    // Each pass ends the last window and expects the next alone: first leads to the window of its
    // answer, that one to the window of the waiting call, and only then comes second.
    for (const QString &uid : {u"by the answer"_s, u"by a call"_s, u"second"_s}) {
        windows_.last()->accept();
        ASSERT_TRUE(wait_for_windows({uid})) << uid.toStdString();
        // No further window may join within 100 ms, so the wait has to run out.
        EXPECT_FALSE(wait_for([&] { return open_windows().size() != 1; }, 100ms));
    }
}

TEST_F(Questions, CallsWaitUntilNoneIsActive)
{
    QStringList calls;
    // With no question active, the function runs before call_when_none_active returns.
    service_.call_when_none_active([&] { calls += u"at once"_s; });
    EXPECT_EQ(calls.size(), 1);
    service_.PushNotification(question(u"first"_s));
    ASSERT_TRUE(wait_for_windows({u"first"_s}));
    // Appends whatever answers exist at that moment. The final size of 2 therefore shows that the
    // answer had been noted before the call ran.
    service_.call_when_none_active([&] { calls += answers_; });
    EXPECT_EQ(calls.size(), 1);
    windows_.first()->accept();
    EXPECT_TRUE(wait_for([&] { return calls.size() == 2; }));
    EXPECT_EQ(calls.last(), u"first: 1"_s);
}

TEST_F(Questions, CanEndTheProgramOnceTheyAreAnswered)
{
    // The manager is told whether to restart or just end. Its line lands in the same list as the
    // answers, which shows that the answer comes first.
    service_.RegisterShutdownManager([this](bool restart) {
        answers_ += restart ? u"restart"_s : u"end"_s;
        return true;
    });
    TNotificationInstance last = question(u"last"_s);
    last.then = TNotificationInstance::Then::restart;
    service_.PushNotification(last);
    ASSERT_TRUE(wait_for_windows({u"last"_s}));
    windows_.last()->close();
    EXPECT_TRUE(wait_for_answers({u"last: 2"_s, u"restart"_s}));
}

TEST_F(Questions, EndWithTheWindowThatTheyStandOver)
{
    // Held by pointer so that it can be destroyed in the middle of the test, together with the
    // dialog that it owns.
    auto window = std::make_unique<QWidget>();
    service_.set_parent_window(window.get());
    for (const QString &uid : {u"open"_s, u"waiting"_s})
        service_.PushNotification(question(uid));
    ASSERT_TRUE(wait_for_windows({u"open"_s}));
    window.reset();
    service_.PushNotification(question(u"late"_s));
    // The list counts every window that was ever made. More than one would mean that the waiting
    // or the late question had opened after the parent went; an answer would mean that the
    // destroyed one was reported.
    EXPECT_FALSE(wait_for([&] { return !answers_.isEmpty() || windows_.size() > 1; }, 100ms));
}

TEST_F(Questions, AreAnsweredByTheSettingThatRemembers)
{
    // The local variable hides the method of the same name, hence this->.
    TNotificationInstance question = this->question(u"remembered"_s);
    // Without this function the service makes its own dialog. Here none is needed, because the
    // setting already holds No, which is 7.
    question.dialog = {};
    question.ioption = remembered.name;
    settings_.commit_value(remembered, answer::No);
    service_.PushNotification(question);
    EXPECT_TRUE(wait_for_answers({u"remembered: 7"_s}));
}

TEST_F(Questions, OnlyAnAnswerThatWasChosenIsRemembered)
{
    // The service makes the dialog itself in this test, so it is found as a visible child of this
    // widget.
    QWidget parent;
    service_.set_parent_window(&parent);
    TNotificationInstance question = this->question(u"q"_s);
    question.dialog = {};
    question.ioption = remembered.name;
    question.is_immediate = true;
    // Rejected comes first and is 0, the default of the setting, so nothing may have been stored
    // although the switch was on. The other order would fail, since a stored No would answer the
    // next question without a window.
    for (const int result : {int(QDialog::Rejected), int(answer::No)}) {
        service_.PushNotification(question);
        QDialog &window = *child<QDialog>(parent, &QDialog::isVisible);
        child<Switch>(window)->setChecked(true);
        window.done(result);
        ASSERT_TRUE(wait_for([&] { return !service_.is_active(); }));
        EXPECT_EQ(settings_.value(remembered), result);
    }
}

TEST_F(Questions, WaitWhileTheServiceIsStoppedAndCanBeDropped)
{
    // Questions are still accepted while the service is stopped, but none is shown, even after
    // events have been processed.
    service_.stop();
    service_.PushNotification(question(u"first"_s));
    service_.PushNotification(question(u"second"_s));
    QCoreApplication::processEvents();
    EXPECT_FALSE(service_.is_active());
    service_.start();
    ASSERT_TRUE(wait_for_windows({u"first"_s}));

    // Drops both the question on the screen and the one that waits. Neither is answered, and the
    // third opens in their place.
    service_.clear_notifs();
    service_.PushNotification(question(u"third"_s));
    EXPECT_TRUE(wait_for_windows({u"third"_s}));
    EXPECT_TRUE(answers_.isEmpty());
}

} // namespace
