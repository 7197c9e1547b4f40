#include "engine/model/site_names.h"

#include "core/net/site.h"

#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// That yt-dlp, or an old one, asks like any other.
constexpr std::pair<QLatin1StringView, QLatin1StringView> short_names[] = {
    {"b23.tv"_L1, "bilibili.com"_L1}, {"fb.watch"_L1, "facebook.com"_L1}, {"redd.it"_L1, "reddit.com"_L1},
    {"t.co"_L1, "x.com"_L1},          {"twitter.com"_L1, "x.com"_L1},     {"youtu.be"_L1, "youtube.com"_L1}};

QString site_of_host(const QString &host)
{
    QUrl url;
    url.setHost(host);
    return site_of(url);
}

QStringList addresses_of(const QStringList &sites)
{
    QStringList addresses;
    for (const QString &site : sites)
        addresses << "https://"_L1 + site + u'/' << "https://www."_L1 + site + u'/';
    return addresses;
}

} // namespace

SiteNames::SiteNames(const QJsonObject &real_hosts)
{
    for (auto host = real_hosts.begin(); host != real_hosts.end(); ++host)
        asked_[site_of_host(host.key())] = site_of_host(host->toString());
}

QString SiteNames::real_name(const QString &site) const
{
    for (const auto &[name, real] : short_names)
        if (site == name)
            return real;
    return asked_name(site);
}

QStringList SiteNames::all_names(const QString &site) const
{
    const QString real = real_name(site);
    QStringList names{real};
    for (const auto &[name, of] : short_names)
        if (of == real)
            names += name;
    names += asked_.keys(real);
    names.removeDuplicates();
    return names;
}

QStringList SiteNames::other_addresses(const QString &page) const
{
    const QString site = site_of(QUrl(page));
    QStringList names = all_names(site);
    names.removeOne(site);
    return addresses_of(names);
}

QStringList SiteNames::real_addresses(const QString &page) const
{
    const QString site = site_of(QUrl(page));
    const QString real = real_name(site);
    return real == site ? QStringList() : addresses_of({real});
}
