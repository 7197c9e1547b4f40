#pragma once

#include "radar/analysis/exchange.h"

#include <QRegularExpression>

// Which body of an exchange is to be read, and as what.
enum class DigType : quint8 {
    HLS,             // the answer, a playlist
    DASH,            // the answer, a manifest
    XML,             // the answer, perhaps a manifest
    JSON,            // the answer, perhaps with a playlist
    page,            // the answer, a page
    specific,        // the answer, for a site rule
    specificpostdata // what was posted, for a site rule
};

// How one site hides its media behind its pages and the calls of its scripts. Only an answer that the browser
// got anew is asked about: no redirection, and no 304.
struct SiteRule {
    QRegularExpression addresses;
    // Whether the exchange itself may still be a medium; without the function it may.
    bool (*isValidURL)(const Exchange &exchange) = nullptr;
    // The page that a request gives away, if any.
    QString (*DigNavigationRequest)(const Exchange &exchange) = nullptr;
    // The addresses in the body that `digtype` names; without the function no body is read.
    QStringList (*DigNavigationResponse)(const QString &body) = nullptr;
    DigType digtype = DigType::specific;
    bool passes_headers = false; // to what it finds in a body
};

// The first rule for that address; null for a site without one.
const SiteRule *find_site_rule(const QString &url);

// The page of the live channel whose playlist this is; empty for other playlists.
QString live_channel_page(const QString &playlist_url);
