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
    {"nebula.app"_L1, "nebula.tv"_L1},
    {"nico.ms"_L1, "nicovideo.jp"_L1},
    {"odnoklassniki.ru"_L1, "ok.ru"_L1},
    {"pin.it"_L1, "pinterest.com"_L1},
    {"redd.it"_L1, "reddit.com"_L1},
    {"redditmedia.com"_L1, "reddit.com"_L1},
    {"tiktokv.com"_L1, "tiktok.com"_L1},
    {"twitter.com"_L1, "x.com"_L1},
    {"vimeopro.com"_L1, "vimeo.com"_L1},
    {"vk.ru"_L1, "vk.com"_L1},
    {"vkvideo.ru"_L1, "vk.com"_L1},
    {"watchnebula.com"_L1, "nebula.tv"_L1},
    {"weibo.cn"_L1, "weibo.com"_L1},
    {"youtu.be"_L1, "youtube.com"_L1},
    {"youtube-nocookie.com"_L1, "youtube.com"_L1},
    {"youtubekids.com"_L1, "youtube.com"_L1}};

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
    QStringList addresses;
    for (const QString &name : all_names(site))
        if (name != site)
            addresses << "https://"_L1 + name + u'/' << "https://www."_L1 + name + u'/';
    return addresses;
}

QString page_of_real_site(const QString &page)
{
    const QString site = site_of(QUrl(page));
    const QString real = real_name(site);
    return real == site ? page : "https://"_L1 + real + u'/';
}
