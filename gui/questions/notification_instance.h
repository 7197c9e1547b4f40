#pragma once

#include "gui/questions/answer.h"
#include "gui/questions/button_list.h"

#include <QDateTime>

#include <chrono>
#include <map>

class QDialog;
class QWidget;

struct TAnswer {
    int modal_result = answer::None;
    bool remember_checked = false;
    QDateTime presentation_time = {}; // both are null where nobody was asked
    QDateTime close_time = {};
};

// Something to ask the user, or to tell them.
//
//     questions.PushNotification({
//         .uid = u"purge_all"_s,
//         .title = translate(u"Purge All Downloads"_s),
//         .body = translate(u"..."_s),
//         .dialog_buttons = {standard_button(answer::Yes), standard_button(answer::No)},
//         .completed = [this](const TAnswer &answer) { ... },
//     });
struct TNotificationInstance {
    QString uid; // names the question

    QString title = {}; // plain text
    QString body = {};  // HTML; texts from outside have to pass html_encode first
    // The main one first: it takes the Return key, so it throws nothing away. "Ok" where there is none.
    TButtonList dialog_buttons = {};
    bool show_remember = false; // offers "Remember my choice", and the answer tells
    // What a button in the body does that has onclick="NAME" and answers nothing.
    std::map<QString, std::function<void()>> calls = {};

    // Another window to ask with, made when its turn comes. Its result is the answer.
    std::function<QDialog *(QWidget *parent)> dialog = {};

    // Called once, however the window was closed.
    std::function<void(const TAnswer &)> completed = {};

    bool is_modal = true;           // else it holds up only those with the same uid
    QDateTime show_time = {};       // not before; those behind it needn't wait
    bool show_once = false;         // not asked while one with the same uid waits
    bool is_immediate = false;      // asked at once, even over the question on the screen
    QLatin1StringView ioption = {}; // the setting that remembers the answer; 0 there means to ask

    // Asked when its turn comes: another question may have settled this one. `None` where it has not.
    std::function<int()> known_answer = {};

    // What follows the answer, whichever it is.
    enum class Then : quint8 { go_on, shut_down, restart };
    Then then = Then::go_on;

    // The button with this answer is pressed by itself after that time.
    int auto_answer = answer::None;
    std::chrono::seconds auto_answer_delay = {};
};

// A body of translated texts: each is a paragraph, unless it brings its own tags.
QString paragraphs(const QStringList &texts);

// One with standard buttons, which stand in their usual order.
TNotificationInstance build_message_dialog(const QString &uid, const QString &title, const QString &body,
                                           const std::set<int> &answers, QLatin1StringView ioption = {});
