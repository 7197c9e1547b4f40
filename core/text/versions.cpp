/*
 * Compares two versions part by part until the first difference. parts_of splits each version and
 * turns known words into rank numbers, so that compare_versions can treat them like any other
 * number. Parts that are not both numbers are compared as text, ignoring case.
 */
#include "core/text/versions.h"

#include "core/text/parse_int.h"

#include <QRegularExpression>
#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

struct Word {
    QLatin1StringView name;
    qsizetype shortest; // "b" stands for beta, but "a" and "r" for nothing
    QLatin1StringView rank;
};
// The ranks lie around 0, which also stands for a part that is not there: in "1.2-beta" against
// "1.2" it is -3 against 0, so the beta is older.
constexpr Word words[] = {
    {"private"_L1, 1, "-5"_L1}, {"alpha"_L1, 2, "-4"_L1},  {"beta"_L1, 1, "-3"_L1},
    {"rc"_L1, 2, "0"_L1},       {"release"_L1, 2, "1"_L1},
};

// Decimal, or hexadecimal behind "$" or "0x".
std::optional<qint64> number_of(const QString &part)
{
    const auto [value, end] = parse_int_wide(part);
    // The number has to fill the whole part, so "3a" is compared as text.
    return end == part.size() ? std::optional(value) : std::nullopt;
}

QStringList parts_of(QStringView version)
{
    static const QRegularExpression separators(u"[ \\t\\r\\n.,:/_-]"_s);
    // "2beta1" is three parts, like "2-beta-1".
    static const QRegularExpression known_word(u"(?<![a-z])(private|alpha|beta|rc|release)(?![a-z])"_s,
                                               QRegularExpression::CaseInsensitiveOption);
    // The dots make a known word a part of its own. "arch" is not torn apart at its "rc", because
    // letters stand beside it.
    QStringList parts =
        version.toString().replace(known_word, u".\\1."_s).split(separators, Qt::SkipEmptyParts);
    for (qsizetype index = 0; index < parts.size(); ++index) {
        // "1.2 rc" ranks as the release, but the numbered candidates come before it.
        const bool numbered = index + 1 < parts.size();
        // Ranks go in after the split, since the minus sign is a separator too.
        if (numbered && parts[index].compare("rc"_L1, Qt::CaseInsensitive) == 0)
            parts[index] = u"-1"_s;
        else
            parts[index] = version_word_value(parts[index]);
    }
    return parts;
}

} // namespace

QString version_word_value(const QString &part)
{
    for (const Word &word : words) {
        // The part must be a beginning of the name: "bet" ranks as beta, "betas" does not.
        if (part.size() >= word.shortest && word.name.startsWith(part, Qt::CaseInsensitive))
            return word.rank;
    }
    return part;
}

int compare_versions(QStringView a, QStringView b)
{
    const QStringList parts_a = parts_of(a);
    const QStringList parts_b = parts_of(b);
    for (qsizetype index = 0; index < std::max(parts_a.size(), parts_b.size()); ++index) {
        // Makes "1.2" equal to "1.2.0".
        const QString part_a = parts_a.value(index, u"0"_s);
        const QString part_b = parts_b.value(index, u"0"_s);
        const std::optional<qint64> number_a = number_of(part_a), number_b = number_of(part_b);
        const int order = number_a && number_b ? (number_a > number_b) - (number_a < number_b)
                                               : str_icomp_w(part_a, part_b);
        if (order != 0)
            return order;
    }
    return 0;
}
