#pragma once

#include <QStringList>

#include <functional>
#include <map>

// Action scripts are short command lines, "open /tmp/a.txt": a dialog's button runs one, and so does an
// update once it is installed.

enum class EActionResult : quint8 {
    action_param_invalid, // a parameter is missing
    action_started,       // and goes on elsewhere
    action_completed,
    action_error
};

// An action takes its parameters from the front of the words that follow its own.
using ActionFunction = std::function<EActionResult(QStringList &words)>;
// By their words, in small letters. Words of a script that name none are passed over.
using ActionTable = std::map<QString, ActionFunction>;

// The one that a word of a script names, or the table's end.
ActionTable::const_iterator find_action(const ActionTable &actions, const QString &word);

// Goes on after failures; tells how many actions did their work.
int PerformActions(const ActionTable &actions, const QString &script);

// A word may have blanks and commas between double quotes, and keeps the quotes.
QStringList quoted_script_words(const QString &script);

// Of such words. Stops at the first action_error, and is false then. `notify` hears of each action before it
// runs.
bool PerformActionsNotified(const ActionTable &actions, const QString &script,
                            const std::function<void(const QString &word)> &notify = {});
