#pragma once

#include <QString>
#include <QStringList>

#include <functional>

// One match of a pattern, for which the callback sets the replacement.
struct TStrReplaceRecW {
    qsizetype index;    // of the pattern in the list
    qsizetype nb_found; // 1 for the pattern's first match
    qsizetype position;
    QString searched;
    QString replacement;
    bool forall; // true at first: the replacement serves the pattern's later matches too
};
using TStrReplaceWCallback = std::function<void(TStrReplaceRecW &match)>;

// Replaces all patterns in one pass, so no replacement is searched again. Where matches overlap the first
// wins, and at one position the pattern that is listed first. After a callback has thrown no other is asked,
// and what has no replacement by then stays as it is: a log line must not be lost.
QString str_replace_multi(const QString &text, const QStringList &patterns,
                          const TStrReplaceWCallback &callback,
                          Qt::CaseSensitivity case_sensitivity = Qt::CaseSensitive);

// The same, pattern after pattern, each in what the ones before it have left.
QString str_replace_in_turn(QString text, const QStringList &patterns, const TStrReplaceWCallback &callback,
                            Qt::CaseSensitivity case_sensitivity = Qt::CaseSensitive);

// Replaces each key by its value, which is asked for at every occurrence by the key's index. Where two begin
// at one place, the longer wins. Exceptions pass.
QString str_replace_keys(const QString &text, const QStringList &keys,
                         const std::function<QString(qsizetype index)> &value);
