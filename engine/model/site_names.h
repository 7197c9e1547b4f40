#pragma once

#include <QHash>
#include <QJsonObject>

// Sites have short and former names: a page at "youtu.be" is one of "youtube.com". A site is told as
// `site_of` tells it.
class SiteNames {
public:
    // For hosts that yt-dlp never asks, those that it asks in their place.
    explicit SiteNames(const QJsonObject &real_hosts = {});

    QString real_name(const QString &site) const;
    QStringList all_names(const QString &site) const;
    // Only where yt-dlp knows the real name by itself. To the others it has to be led.
    QString asked_name(const QString &site) const { return asked_.value(site, site); }

    // For a page that has another name there, the site that it is of. Settings may know that with "www.".
    QStringList real_addresses(const QString &page) const;
    QStringList other_addresses(const QString &page) const; // under all other names

private:
    QHash<QString, QString> asked_;
};
