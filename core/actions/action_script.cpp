/*
 * Runs the actions that a script names, in the order of its words. The outer apostrophes go first,
 * then the script is split, and perform() takes words from the front of one shared list. An action
 * gets that same list by reference and removes its parameters from it, so whatever it leaves there
 * is looked up as the next action. The two ways to run a script differ in how they split it and in
 * what stops them.
 */
#include "core/actions/action_script.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

QString without_apostrophes(const QString &script)
{
    if (script.size() < 2 || !script.startsWith(u'\'') || !script.endsWith(u'\''))
        return script;
    // A doubled apostrophe stands for one, a single one for nothing.
    static const QRegularExpression apostrophes(u"'('?)"_s);
    // With the outer pair cut off, 'say ''hi''' leaves say ''hi'', which becomes say 'hi'.
    return script.sliced(1, script.size() - 2).replace(apostrophes, u"\\1"_s);
}

bool ends_word(QChar sign)
{
    return sign == u' ' || sign == u',';
}

// Hands each result to `go_on` until that is false.
void perform(const ActionTable &actions, QStringList words,
             const std::function<void(const QString &)> &notify,
             const std::function<bool(EActionResult)> &go_on)
{
    while (!words.isEmpty()) {
        const auto action = find_action(actions, words.takeFirst());
        if (action == actions.end())
            continue;
        if (notify)
            notify(action->first);
        if (!go_on(action->second(words)))
            return;
    }
}

} // namespace

ActionTable::const_iterator find_action(const ActionTable &actions, const QString &word)
{
    const auto action = actions.find(word.trimmed().toLower());
    // What asks for an administrator's rights has to be spelt exactly.
    const bool is_misspelt = action != actions.end() && action->first == "runas"_L1 && word != action->first;
    // This compares the word as it was written: "Open" can find "open", but "RunAs" and "runas "
    // find nothing.
    return is_misspelt ? actions.end() : action;
}

int PerformActions(const ActionTable &actions, const QString &script)
{
    int count = 0;
    // Quotes don't count here, and "a, b" splits into "a", "" and "b", so an action can meet an
    // empty word.
    static const QRegularExpression separator(u"[ ,]"_s);
    perform(actions, without_apostrophes(script).split(separator), {}, [&](EActionResult result) {
        count += result == EActionResult::action_started || result == EActionResult::action_completed;
        return true;
    });
    return count;
}

QStringList quoted_script_words(const QString &script)
{
    const QString text = without_apostrophes(script);
    QStringList words{QString()};
    bool in_quotes = false;
    for (qsizetype index = 0; index < text.size(); ++index) {
        QString &word = words.last();
        const QChar sign = text[index];
        if (!in_quotes && ends_word(sign)) {
            words += QString();
            continue;
        }
        const bool is_last = index + 1 == text.size() || ends_word(text[index + 1]);
        // A quote opens at the start of a word and closes before a separator or the end. This must
        // come before the sign is added, since an empty word marks the start.
        if (sign == u'"' && (word.isEmpty() || is_last))
            in_quotes = word.isEmpty();
        word += sign;
    }
    return words;
}

bool PerformActionsNotified(const ActionTable &actions, const QString &script,
                            const std::function<void(const QString &)> &notify)
{
    bool succeeded = true;
    perform(actions, quoted_script_words(script), notify, [&](EActionResult result) {
        // A missing parameter doesn't stop the script, and a script without a known action
        // succeeds.
        succeeded = result != EActionResult::action_error;
        return succeeded;
    });
    return succeeded;
}
