/*
 * Writes a duration as English words and adds such words up again, both by one table of units.
 */
#include "core/log/duration_text.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// Largest first: exact_duration hands what each unit leaves over to the next.
constexpr struct {
    QLatin1StringView word;
    qint64 milliseconds;
} units[] = {
    {"day"_L1, 86'400'000}, {"hour"_L1, 3'600'000}, {"minute"_L1, 60'000},
    {"second"_L1, 1000},    {"millisecond"_L1, 1},
};

} // namespace

// Units with a count of 0 are left out: 90,061,000 ms gives one each of day, hour, minute and
// second. A negative duration has no positive count and becomes "0 second".
QString exact_duration(std::chrono::milliseconds duration)
{
    QStringList parts;
    qint64 rest = duration.count();
    for (const auto &unit : units) {
        if (const qint64 count = rest / unit.milliseconds; count > 0)
            parts += u"%1 %2(s)"_s.arg(count).arg(unit.word);
        rest %= unit.milliseconds;
    }
    return parts.isEmpty() ? u"0 second"_s : parts.join(u' ');
}

std::chrono::milliseconds parse_duration(const QString &text)
{
    static const QRegularExpression part(u"(\\d+)[ \t]*(day|hour|minute|second|millisecond)?"_s,
                                         QRegularExpression::CaseInsensitiveOption);
    qint64 sum = 0;
    for (const QRegularExpressionMatch &match : part.globalMatch(text)) {
        // A number without a unit ends the sum: "2 minute(s) 5 items 3 second(s)" gives 120,000
        // ms. The "(s)" holds no digit and is skipped by the search.
        if (!match.hasCaptured(2))
            break;
        for (const auto &unit : units) {
            if (match.capturedView(2).compare(unit.word, Qt::CaseInsensitive) == 0)
                sum += match.capturedView(1).toInt() * unit.milliseconds;
        }
    }
    return std::chrono::milliseconds(sum);
}
