#pragma once

#include "engine/item/video_downloader.h"

// What the information window tells of a download, apart from what can be changed there.

struct MediaFact {
    enum class Kind : quint8 { line, long_text, web_address, file };

    QString name;
    QString value; // "-" where there is none
    Kind kind = Kind::line;

    bool operator==(const MediaFact &) const = default;
};
struct MediaFacts {
    QString title;
    QList<MediaFact> facts;

    bool operator==(const MediaFacts &) const = default;
};

// What its page or its playlist calls it, until the user gives it another name. File names leave out some
// signs.
QString shown_title(const Tvideo_downloader &item);

QList<MediaFacts> general_facts(const Tvideo_downloader &item); // of a playlist too
QList<MediaFacts> detail_facts(const Tvideo_downloader &item);
