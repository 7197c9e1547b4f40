/*
 * Prepares texts for display: one_line() takes out what would break or reorder a line, discreet()
 * what an address gives away.
 */
#include "gui/controls/one_line.h"

#include "core/log/secrets.h"
#include "core/text/addresses.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QString one_line(const QString &text)
{
    static const QRegularExpression turns(uR"([\x{202A}-\x{202E}\x{2066}-\x{2069}])"_s);
    // A run becomes a single blank, so "a\r\nb" reads "a b". Tabs are control characters and go
    // too.
    static const QRegularExpression breaks(uR"([\p{Cc}\p{Zl}\p{Zp}]+)"_s);
    return QString(text).remove(turns).replace(breaks, u" "_s);
}

QString discreet(const QString &text)
{
    // Runs of blanks survive, as split() keeps the empty words between them.
    QStringList words = text.split(u' ');
    for (QString &word : words)
        if (word.contains("://"_L1)) // a title may well read "Top secret: the film"
            word = without_known_secrets(without_login(word));
    return words.join(u' ');
}
