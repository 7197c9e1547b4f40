#pragma once

#include <QFuture>
#include <QRegularExpression>

// The sites that yt-dlp has extractors for. With others it can only look whether the page holds a medium.
class KnownSites {
public:
    // A worker reads the many patterns. Make it a moment before the first question, which else has to wait.
    KnownSites();

    bool probeUrlForExtractor(const QString &address) const;

private:
    QFuture<QList<QRegularExpression>> patterns_;
};
