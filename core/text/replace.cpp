/*
 * Replaces patterns or keys in a text. str_replace_multi first collects the matches of all
 * patterns in order of position, then builds the result from left to right and asks the callback
 * along the way. str_replace_in_turn runs that pass once for each pattern, while str_replace_keys
 * leaves the search to a dictionary.
 */
#include "core/text/replace.h"

#include "core/text/key_dictionary.h"
#include "core/text/primitives/fast_runtime.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

namespace {

std::vector<TStrReplaceRecW> find_all(QStringView text, const QStringList &patterns,
                                      Qt::CaseSensitivity case_sensitivity)
{
    // Both searches count positions from 1 and give 0 for no match, while the records count from
    // 0.
    const auto find = case_sensitivity == Qt::CaseSensitive ? str_find_w : str_ifind_w;
    std::vector<TStrReplaceRecW> matches;
    for (qsizetype index = 0; index < patterns.size(); ++index) {
        const QString &pattern = patterns[index];
        qsizetype count = 0;
        // The search goes on behind the match, so "aa" in "aaaa" is found at 0 and 2, not at 1.
        for (qsizetype at = find(pattern, text, 1); at > 0; at = find(pattern, text, at + pattern.size()))
            matches.push_back({index, ++count, at - 1, pattern, QString(), true});
    }
    std::ranges::sort(matches, {}, [](const auto &match) { return std::pair(match.position, match.index); });
    return matches;
}

bool ask(const TStrReplaceWCallback &callback, TStrReplaceRecW &match)
try {
    callback(match);
    return true;
} catch (...) {
    return false;
}

} // namespace

QString str_replace_multi(const QString &text, const QStringList &patterns,
                          const TStrReplaceWCallback &callback, Qt::CaseSensitivity case_sensitivity)
{
    // One slot for each pattern, filled once an answer is to serve its later matches too.
    std::vector<std::optional<QString>> settled(std::size_t(patterns.size()));
    bool deciding = true;
    qsizetype copied = 0;
    qsizetype end_of_match = 0;
    QString result;
    for (const TStrReplaceRecW &match : find_all(text, patterns, case_sensitivity)) {
        if (match.position < end_of_match)
            continue;
        // Moved before the replacement is known, so a match that stays as it is still hides those
        // that overlap it.
        end_of_match = match.position + match.searched.size();

        std::optional<QString> &shared = settled[std::size_t(match.index)];
        // The callback works on a copy: the steps below use the untouched position and index,
        // whatever it writes there.
        TStrReplaceRecW decided = match;
        if (shared)
            decided.replacement = *shared;
        else if (deciding)
            deciding = ask(callback, decided);
        // Patterns with a settled answer are still replaced after a throw. For the others `copied`
        // stays put, so their text goes along with the next piece.
        if (!shared && !deciding)
            continue;
        if (decided.forall)
            shared = decided.replacement;

        result += QStringView(text).sliced(copied, match.position - copied);
        result += decided.replacement;
        copied = end_of_match;
    }
    return result.append(QStringView(text).sliced(copied));
}

QString str_replace_in_turn(QString text, const QStringList &patterns, const TStrReplaceWCallback &callback,
                            Qt::CaseSensitivity case_sensitivity)
{
    for (qsizetype index = 0; index < patterns.size(); ++index) {
        const auto with_index = [&](TStrReplaceRecW &match) {
            // The inner pass knows a list of one pattern and would report index 0 each time.
            match.index = index;
            callback(match);
        };
        text = str_replace_multi(text, {patterns[index]}, with_index, case_sensitivity);
    }
    return text;
}

QString str_replace_keys(const QString &text, const QStringList &keys,
                         const std::function<QString(qsizetype index)> &value)
{
    TKvDictionnary dictionary;
    for (const QString &key : keys)
        dictionary.add_key(key);
    // Its own index would not count a key that is listed twice.
    return dictionary.replace_in(text,
                                 [&](qsizetype, const QString &key) { return value(keys.indexOf(key)); });
}
