#include "engine/model/site_names.h"

#include "core/net/site.h"

#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// Each leads to pages of its site alone, unlike "t.co".
constexpr std::pair<QLatin1StringView, QLatin1StringView> other_names[] = {
    {"b23.tv"_L1, "bilibili.com"_L1},
    {"biliintl.com"_L1, "bilibili.tv"_L1},
    {"dai.ly"_L1, "dailymotion.com"_L1},
    {"fb.watch"_L1, "facebook.com"_L1},
    {"instagr.am"_L1, "instagram.com"_L1},
    {"nico.ms"_L1, "nicovideo.jp"_L1},
    {"pin.it"_L1, "pinterest.com"_L1},
    {"redd.it"_L1, "reddit.com"_L1},
    {"redditmedia.com"_L1, "reddit.com"_L1},

    {"tiktokv.com"_L1, "tiktok.com"_L1},
    {"twitter.com"_L1, "x.com"_L1},
    {"vimeopro.com"_L1, "vimeo.com"_L1},
    {"vk.ru"_L1, "vk.com"_L1},
    {"vkvideo.ru"_L1, "vk.com"_L1},
    {"youtu.be"_L1, "youtube.com"_L1},
    {"youtube-nocookie.com"_L1, "youtube.com"_L1},
    {"youtubekids.com"_L1, "youtube.com"_L1}};

QStringList addresses_of(const QStringList &sites)
{
    QStringList addresses;
    for (const QString &site : sites)
        addresses << "https://"_L1 + site + u'/' << "https://www."_L1 + site + u'/';
    return addresses;
}

} // namespace

QString real_name(const QString &site)
{
    for (const auto &[name, real] : other_names)
        if (site == name)
            return real;
    return site;
}

QStringList all_names(const QString &site)
{
    QStringList names{real_name(site)};
    for (const auto &[name, real] : other_names)
        if (real == names.first())
            names += name;
    return names;
}

QStringList other_addresses(const QString &page)
{
    const QString site = site_of(QUrl(page));
    QStringList names = all_names(site);
    names.removeOne(site);
    return addresses_of(names);
}

QStringList real_addresses(const QString &page)
{
    const QString site = site_of(QUrl(page));
    const QString real = real_name(site);
    return real == site ? QStringList() : addresses_of({real});
}
