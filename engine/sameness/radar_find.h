#pragma once

#include "engine/sameness/medium.h"

#include <QUrl>

#include <chrono>
#include <vector>

// What the browser has met.
enum class FindKind : quint8 {
    medium,      // a file or a stream
    redirection, // to one
    page         // which may play one
};

// How far the analysis of a find is.
enum class FindStage : quint8 {
    pending,
    ready,
    failed,
    no_medium, // there is nothing to download
    gone       // its download has left the list
};

// Where the browser has met a find, as far as that is certain.
struct RadarVisit {
    QUrl document = {};                                // that plays it, perhaps in a frame; of a page, itself
    QUrl page = {};                                    // around the frame, or the same
    std::chrono::steady_clock::time_point opened = {}; // when that page was; not of each it is known

    bool operator==(const RadarVisit &) const = default;
};

// What radar has found, or what was in the list before.
struct RadarFind {
    quint64 address = 0;           // its mark
    QList<RadarVisit> visits = {}; // each may have had another page
    FindKind kind = FindKind::medium;
    MediumMarks marks = {}; // what the browser received; of a redirection, where it leads
    MediumMarks ways = {};  // addresses that have led there, by which a page may name it
    quint64 content = 0;    // of a medium at an address that may serve several
    double length = 0;      // in seconds, where that is known
    bool is_told = false;   // by the page that plays it, which has played no other before

    FindStage stage = FindStage::pending;
    QString medium = {};            // the `medium_id`, once it is analysed
    MediumMarks streams = {};       // the addresses of those that its page offers, sorted
    QList<MediumMarks> titles = {}; // of a list, the addresses of each
    bool is_kept = false;           // the user has asked for it, or it is being downloaded
    bool has_row = false;           // or had one, until the user removed it
    bool was_there_before = false;  // and the browser hasn't met it since
    bool is_from_list = false;      // so no page has brought it, and it stands for all that play it
    bool is_over = false;           // a recording, at whose address there is another programme by now

    bool is_lead() const { return kind != FindKind::medium; } // it only leads to one, if to any
};

// Whether the browser has only asked once more.
bool is_again(const RadarFind &find, const RadarFind &known);

bool share_a_visit(const RadarFind &one, const RadarFind &other); // to a page that is known

struct Judgement {
    enum Verdict : quint8 { wait, show, drop };
    Verdict verdict = show;
    const RadarFind *other = nullptr; // that a dropped one leaves its place to, if to any
};

// What becomes of each find. Radar finds both a page and the stream that it plays, in either order, and they
// get one row between them: that of the stream, since the browser has shown what its server wants. A stream
// has its row at once, unless one names it already. A page waits for its analysis, and for that of the
// streams that it plays; one without a medium never has a row. A find gives way only to one that stays.
std::vector<Judgement> judge(const std::vector<RadarFind> &all);
