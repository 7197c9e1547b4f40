#pragma once

#include "core/actions/action_script.h"
#include "core/settings/app_settings.h"
#include "gui/questions/notification_instance.h"

#include <QObject>
#include <QPointer>
#include <QTimer>
#include <QWidget>

// Every question to the user waits here for its turn: one that blocks is on the screen at a time. Whatever
// becomes of its window, it is answered and the next one follows. One that blocks nothing takes no turn.
class TnotificationService : public QObject {
public:
    TnotificationService(TAppSettings &settings, const std::function<void()> &show_log);
    ~TnotificationService() override; // what is still open gets no answer

    // The window that the questions stand over. Once it is gone, nothing is asked or answered any more. Over
    // one that is passing, questions that block nothing aren't asked yet.
    void set_parent_window(QWidget *window, bool is_passing = false);

    // False for a question that isn't asked because of its `show_once`. That one is answered at once.
    bool PushNotification(const TNotificationInstance &question);
    // For one that has become untrue; it counts as closed. False where it was answered already.
    bool withdraw(const QString &uid);

    // While it is stopped, questions wait. It runs from the beginning.
    void stop() { is_stopped_ = true; }
    void start();
    void clear_notifs(); // drops every question, also that on the screen, without an answer

    // Now, or as soon as the question that blocks is answered.
    void call_when_none_active(const std::function<void()> &call);
    bool is_active() const; // whether there is such a question

    // Ends the program after a question that says so. Without one, or where it is false, the event loop is
    // left.
    void RegisterShutdownManager(const std::function<bool(bool restart)> &manager) { shut_down_ = manager; }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Asked {
        TNotificationInstance question;
        QPointer<QDialog> window;
        QDateTime since = QDateTime::currentDateTime();
    };

    void take_turn();
    bool has_turn(const TNotificationInstance &question) const;
    void ask(const TNotificationInstance &question);
    void take_answer(const Asked &asked);
    void finish(const TNotificationInstance &question, const TAnswer &answer);
    int remembered_answer(const TNotificationInstance &question) const;

    TAppSettings &settings_;
    const ActionTable actions_;
    QPointer<QWidget> parent_window_;
    bool is_passing_ = false;

    QList<TNotificationInstance> waiting_;
    QList<Asked> asked_;
    QList<std::function<void()>> deferred_calls_;
    std::function<bool(bool restart)> shut_down_;
    QTimer turn_;
    bool is_stopped_ = false;
    bool is_over_ = false;
};
