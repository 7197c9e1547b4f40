#include "core/actions/action_script.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

QStringList script_words(QString script)
{
    if (script.size() >= 2 && script.startsWith(u'\'') && script.endsWith(u'\'')) {
        script = script.sliced(1, script.size() - 2);
        // A doubled apostrophe stands for one, a single one for nothing.
        static const QRegularExpression apostrophes(u"'('?)"_s);
        script.replace(apostrophes, u"\\1"_s);
    }
    static const QRegularExpression separator(u"[ ,]"_s);
    return script.split(separator);
}

QStringList join_quoted(const QStringList &words)
{
    QStringList joined;
    bool in_quotes = false;
    for (const QString &word : words) {
        if (in_quotes)
            joined.last() += u' ' + word;
        else
            joined += word;
        in_quotes = joined.last().startsWith(u'"') && !word.endsWith(u'"');
    }
    return joined;
}

// Hands each result to `go_on` until that is false.
void perform(const ActionTable &actions, QStringList words,
             const std::function<void(const QString &)> &notify,
             const std::function<bool(EActionResult)> &go_on)
{
    while (!words.isEmpty()) {
        const QString word = words.takeFirst();
        const auto action = actions.find(word.trimmed().toLower());
        // What asks for an administrator's rights has to be spelt exactly.
        if (action == actions.end() || (action->first == "runas"_L1 && word != action->first))
            continue;
        if (notify)
            notify(action->first);
        if (!go_on(action->second(words)))
            return;
    }
}

} // namespace

int PerformActions(const ActionTable &actions, const QString &script)
{
    int count = 0;
    perform(actions, script_words(script), {}, [&](EActionResult result) {
        count += result == EActionResult::action_started || result == EActionResult::action_completed;
        return true;
    });
    return count;
}

QStringList quoted_script_words(const QString &script)
{
    return join_quoted(script_words(script));
}

bool PerformActionsNotified(const ActionTable &actions, const QString &script,
                            const std::function<void(const QString &)> &notify)
{
    bool succeeded = true;
    perform(actions, quoted_script_words(script), notify, [&](EActionResult result) {
        succeeded = result != EActionResult::action_error;
        return succeeded;
    });
    return succeeded;
}
