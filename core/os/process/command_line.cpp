/*
 * Cuts a command line into arguments by regular expressions, and joins arguments into a line for
 * display.
 */
#include "core/os/process/command_line.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

QStringList split_command_line(QStringView text)
{
    // A quoted stretch may stand inside a piece, so x="a b" is one argument, and an unclosed quote
    // runs to the end of the text. The possessive quantifiers spare long input any backtracking.
    static const QRegularExpression piece(uR"((?:[^ \t"]++|"[^"]*+"?)++)"_s);
    static const QRegularExpression quotes(uR"("("?))"_s);
    QStringList args;
    for (const QRegularExpressionMatch &match : piece.globalMatch(text.toString())) {
        QString arg = match.captured();
        // "a ""b"" c" becomes a "b" c: the outer quotes go, and each inner pair leaves one. A
        // piece that doesn't both begin and end with a quote keeps those it has.
        if (arg.size() >= 2 && arg.startsWith(u'"') && arg.endsWith(u'"'))
            arg = arg.sliced(1, arg.size() - 2).replace(quotes, u"\\1"_s);
        if (!arg.isEmpty())
            args.append(arg);
    }
    return args;
}

QString join_command_line(const QStringList &args)
{
    static const QRegularExpression special(uR"([\t "*?<>|])"_s);
    QStringList words;
    for (QString arg : args) {
        // An empty argument is quoted too, or it would vanish from the line.
        const bool is_plain = !arg.isEmpty() && !arg.contains(special);
        words += is_plain ? arg : u'"' + arg.replace(u'"', u"\\\""_s) + u'"';
    }
    return words.join(u' ');
}
