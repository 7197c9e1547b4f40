#pragma once

#include <QCache>
#include <QNetworkCookie>
#include <QSet>

// The cookies that the browser has sent for what a stream consists of, as another host may have its key. They
// count for these very addresses, and for streams that the same site has asked for: any page may name the
// addresses of another.
class StreamCookies {
public:
    void take_parts(const QString &playlist, const QStringList &parts); // that it names, by their keys
    void take_sent(const QString &site, const QString &address, const QString &cookies); // as in the header
    QList<QNetworkCookie> sent_for(const QString &site, const QString &playlist) const;

private:
    struct Sent {
        QString site; // that has asked
        QString address;
        QString cookies;
    };
    QCache<size_t, QSet<size_t>> parts_{1'000'000}; // by the hashes of addresses, like those in the sets
    QCache<size_t, Sent> sent_{10'000};
};
