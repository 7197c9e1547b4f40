/*
 * Gives the English caption of an event kind, and the kind for a caption. The search back goes
 * through the forward lookup, so one table serves both ways.
 */
#include "core/log/log_kind.h"

#include <algorithm>
#include <iterator>

QString log_kind_caption(Tlog_kind kind)
{
    // Stands in the order of Tlog_kind: a new kind needs its caption at the same place.
    static const QString captions[] = {
        QStringLiteral("------------"), QStringLiteral("Group"),     QStringLiteral("Show Stopper"),
        QStringLiteral("Critical"),     QStringLiteral("Exception"), QStringLiteral("Error"),
        QStringLiteral("Warning"),      QStringLiteral("Hint"),      QStringLiteral("Important"),
        QStringLiteral("Info"),         QStringLiteral("Verbose"),   QStringLiteral("Very Verbose"),
        QStringLiteral("Debug"),        QStringLiteral("Unknown"),
    };
    // Numbers past the end give the last caption: 200 is cut to 13, "Unknown".
    return captions[std::min(std::size_t(kind), std::size(captions) - 1)];
}

Tlog_kind log_kind_from_caption(QStringView caption)
{
    for (int kind = 0; kind < int(LK_UNDEFINED); ++kind) {
        if (caption.compare(log_kind_caption(Tlog_kind(kind)), Qt::CaseInsensitive) == 0)
            return Tlog_kind(kind);
    }
    return LK_UNDEFINED;
}
