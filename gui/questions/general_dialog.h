/*
 * Keeps its own copies of the question and the actions, so the window doesn't depend on the
 * caller's objects while it is open.
 */
#pragma once

#include "core/actions/action_script.h"
#include "gui/questions/notification_instance.h"

#include <QDialog>
#include <QTimer>

class QPushButton;
class Switch;

// Shows nearly every question: a title, a text and buttons.
class TGeneralDialog : public QDialog {
public:
    TGeneralDialog(const TNotificationInstance &question, const ActionTable &actions, QWidget *parent);

    bool remember_checked() const;

private:
    QPushButton *make_button(const TButtonRec &record);
    void click(const TButtonRec &record);
    void follow_link(const QString &link);
    void count_down();

    const TNotificationInstance question_;
    const ActionTable actions_;
    Switch *remember_;

    QTimer countdown_;
    // Null where no button has the question's automatic answer.
    QPushButton *auto_button_ = nullptr;
    // Without the seconds, which are added anew at each tick.
    QString auto_caption_;
    int seconds_left_;
};
