/*
 * Builds the table through which a script's words reach the program: each entry takes its
 * parameter off the front of the word list, acts, and reports how that went. What needs exactly
 * one parameter goes through a shared wrapper, which also rejects a missing one.
 */
#include "gui/questions/standard_actions.h"

#include "core/os/process/run_wait.h"
#include "gui/desktop/desktop.h"

#include <QApplication>
#include <QDialog>

using namespace Qt::StringLiterals;
using enum EActionResult;

namespace {

// An action that needs one parameter.
ActionFunction with_parameter(const std::function<EActionResult(const QString &)> &perform)
{
    // The word is removed from the caller's list, so what is left there belongs to whatever
    // follows.
    return [perform](QStringList &words) {
        return words.isEmpty() ? action_param_invalid : perform(words.takeFirst().trimmed());
    };
}

EActionResult close_form(const QString &answer)
{
    // A modal window comes first, as it keeps input from the others.
    QWidget *form = QApplication::activeModalWidget();
    if (!form)
        form = QApplication::activeWindow();
    if (!form)
        return action_error;
    auto *dialog = qobject_cast<QDialog *>(form);
    // Text that is no number gives 0 and ends in a plain close(), as does a window that is no
    // dialog; "1" ends a dialog as accepted.
    if (const int modal_result = answer.toInt(); modal_result != 0 && dialog) {
        dialog->done(modal_result);
        return action_completed;
    }
    return form->close() ? action_completed : action_error;
}

} // namespace

ActionTable standard_actions(const std::function<void()> &show_log)
{
    return {
        {u"open"_s, with_parameter([](const QString &target) {
             open_document(target);
             return action_completed;
         })},
        {u"show_log"_s,
         [show_log](QStringList &) {
             show_log();
             return action_completed;
         }},
        {u"formclose"_s, with_parameter(close_form)},
        {u"terminate"_s,
         [](QStringList &) {
             QCoreApplication::exit(); // unlike quit(), no window can refuse this
             // Only started: the event loop ends after control has returned to it.
             return action_started;
         }},
        {u"runas"_s, with_parameter([](const QString &command) {
             return run_command_line_detached(command, {}, true) ? action_started : action_error;
         })},
    };
}
