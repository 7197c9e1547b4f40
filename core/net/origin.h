#pragma once

#include <QString>

#include <optional>

class QUrl;

// Whom a secret belongs to: a scheme, a host and a port.
struct Origin {
    QString scheme = {};
    QString host = {};
    int port = 0;

    bool is_safe() const; // nobody else reads along
    bool has_usual_port() const;
    QString address() const; // "https://site.com", or "http://site.com:8080"
    friend bool operator==(const Origin &, const Origin &) = default;
};

// The one reading of an address that decides about secrets. Nothing where others may read another host: where
// signs stand in it that some of them skip or decode, or a login before the host.
std::optional<Origin> origin_of(const QString &address);
std::optional<Origin> origin_of(const QUrl &address); // which is read already, so a login does no harm

// Whether what a server was given may go there: to itself, and to the ordinary, safe side of its host.
bool is_same_server(const std::optional<Origin> &asked, const std::optional<Origin> &known);

// Headers for another server. Like from a browser, it learns of the page only its host.
QString without_page(QString headers);
