/*
 * Tells whether an address fits one of the extractor patterns, which a worker thread compiles from
 * JSON text while the constructor returns at once.
 */
#include "engine/repository/known_sites.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QtConcurrent>

#include <algorithm>

extern const char extractor_patterns[]; // made by extractor_patterns.py

namespace {

QList<QRegularExpression> read_patterns()
{
    QList<QRegularExpression> patterns;
    for (const QJsonValue &text : QJsonDocument::fromJson(extractor_patterns).array()) {
        const QRegularExpression pattern(text.toString());
        if (pattern.isValid()) // a few are for nobody but Python
            patterns += pattern;
    }
    return patterns;
}

} // namespace

KnownSites::KnownSites() : patterns_(QtConcurrent::run(read_patterns)) {}

bool KnownSites::probeUrlForExtractor(const QString &address) const
{
    // Blocks until the worker is done; later calls get the stored list.
    const QList<QRegularExpression> patterns = patterns_.result();
    return std::ranges::any_of(patterns, [&](const QRegularExpression &pattern) {
        // A match has to begin at the first character, as with Python's match(), but may end
        // before the address does.
        return pattern
            .match(address, 0, QRegularExpression::NormalMatch, QRegularExpression::AnchorAtOffsetMatchOption)
            .hasMatch();
    });
}
