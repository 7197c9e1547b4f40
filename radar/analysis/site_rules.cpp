/*
 * Maps the addresses of some sites' scripts and files to functions that find the page or file
 * behind them. A lookup walks one fixed table and hands out the first rule whose pattern fits. The
 * caller then runs the functions that this rule has, on the request or on the body that its type
 * names. These read JSON or search the raw text, and give empty results where nothing fits. Live
 * channels are recognized apart from the table, by the address of their playlist.
 */
#include "radar/analysis/site_rules.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QUrl>
#include <QUrlQuery>

using namespace Qt::StringLiterals;

namespace {

constexpr auto twitch = "https://www.twitch.tv/"_L1;

QRegularExpression any_case(const QString &pattern)
{
    return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption);
}

// One group of each match, behind a prefix.
QStringList find_all(const QRegularExpression &pattern, const QString &text, const QString &prefix)
{
    QStringList found;
    for (const QRegularExpressionMatch &match : pattern.globalMatch(text))
        found += prefix + match.captured(1);
    return found;
}

bool is_youtube_watch_page(const Exchange &exchange)
{
    // "watch" counts anywhere in the path, the other words just at its start.
    static const QRegularExpression film(uR"(watch|^/(shorts|live|embed)/)"_s);
    const QUrl address(exchange.url);
    const QUrlQuery query(address);
    return address.path().contains(film) && !query.hasQueryItem(u"ab_channel"_s) &&
           !query.allQueryItemValues(u"pbj"_s).contains("1"_L1);
}

QString youtube_page(const Exchange &exchange)
{
    const QString referer = find_header(exchange.request_headers, u"Referer").value_or(QString());
    const bool is_other = is_by_other_site(exchange.request_headers) || referer.endsWith("pbj=1"_L1) ||
                          referer.contains("ab_channel="_L1);
    return is_other ? QString() : referer;
}

QStringList twitch_channels(const QString &body)
{
    QStringList channels;
    // The body is a list of answers, one for each call in it. What is no list gives an empty
    // array, and so no channels.
    for (const QJsonValue &element : QJsonDocument::fromJson(body.toUtf8()).array()) {
        const QJsonValue data = element["data"_L1];
        const QJsonValue user = data["user"_L1].isObject() ? data["user"_L1] : data["userOrError"_L1];
        if (user.isObject())
            channels += twitch + user["login"_L1].toString();
    }
    return channels;
}

QStringList instagram_page(const QString &form)
{
    // Takes the value of the second field, whatever its name: "a=1&b=%2Fp%2FAbc%2F" gives
    // "/p/Abc/".
    const QString path = QUrl::fromPercentEncoding(form.section(u'&', 1, 1).section(u'=', 1, 1).toUtf8());
    if (!path.startsWith(u'/')) // it would become a part of the host
        return {};
    return {"https://www.instagram.com"_L1 + path};
}

bool is_no_service_worker(const Exchange &exchange)
{
    const QUrl address(exchange.url);
    return address.isValid() && !address.path().contains("sw.js"_L1);
}

QStringList tweets(const QString &body)
{
    static const QRegularExpression video(
        uR"(https://(?:twitter|x)\.com/([^/]{0,100}/status/\d*+)/video/\d)"_s);
    return find_all(video, QString(body).replace("\\/"_L1, "/"_L1), u"https://x.com/"_s);
}

// An id belongs to the page before it on the same line.
QStringList tiktok_videos(const QString &body)
{
    // The body holds JSON as a string within JSON, hence the backslash before each quote. The
    // third alternative captures nothing and stands for the end of a line.
    static const QRegularExpression part =
        any_case(uR"(page_url\\":\\"(https://(?:[\w-]+\.)*tiktok\.com/[^\\]++)|group_id\\":\\"(\d++)|\n)"_s);
    QStringList videos;
    QUrl page;
    for (const QRegularExpressionMatch &match : part.globalMatch(body)) {
        if (match.hasCaptured(2) && page.isValid()) {
            page.setPath(page.path() + "/video/"_L1 + match.captured(2));
            videos += page.toString(QUrl::FullyEncoded);
        }
        page = QUrl(match.captured(1));
    }
    return videos;
}

QStringList facebook_videos(const QString &body)
{
    static const QRegularExpression page(
        uR"((https://(?:www\.)?facebook\.com/(?:reel|[\w.-]{1,100}/videos(?:/[\w.%-]{1,200})?)/\d++))"_s);
    static const QRegularExpression post(uR"(\\"top_level_post_id\\":\\"(\d++)\\")"_s);
    // The slashes are unescaped for the addresses alone; the ids are found by their escaped quotes
    // in the body as it came.
    return find_all(page, QString(body).replace("\\/"_L1, "/"_L1), {}) +
           find_all(post, body, u"https://www.facebook.com/reel/"_s);
}

QStringList deezer_track(const QString &body)
{
    const QJsonDocument report = QJsonDocument::fromJson(body.toUtf8());
    // A missing step gives an undefined value, which ends as an empty text. The detour by a
    // variant takes an id that is a number as well as one that is a string.
    const QString id = report["next_media"_L1]["media"_L1]["id"_L1].toVariant().toString();
    return id.isEmpty() ? QStringList() : QStringList{"zem://dzr:"_L1 + id};
}

// The player asks for the file range by range.
QString vimeo_file(const Exchange &exchange)
{
    QUrl address(exchange.url);
    QUrlQuery query(address);
    // Without it, the requests for "?a=1&range=0-99" and "?a=1&range=100-199" give one and the
    // same address.
    query.removeAllQueryItems(u"range"_s);
    address.setQuery(query);
    return address.toString(QUrl::FullyEncoded);
}

} // namespace

const SiteRule *find_site_rule(const QString &url)
{
    // Built once and kept until the program ends, so the pointers handed out stay valid. The order
    // matters where two patterns fit.
    static const SiteRule rules[] = {
        {.addresses = any_case(uR"(^https?://(?:www\.|m\.)?youtube\.com/)"_s),
         .isValidURL = is_youtube_watch_page,
         .DigNavigationRequest = youtube_page},
        {.addresses = any_case(uR"(^https://gql\.twitch\.tv/gql)"_s),
         .DigNavigationResponse = twitch_channels},
        {.addresses = any_case(uR"(^https://(?:www\.)?instagram\.com/ajax/navigation/)"_s),
         .DigNavigationResponse = instagram_page,
         .digtype = DigType::specificpostdata},
        {.addresses = any_case(
             uR"(^https://(?:twitter|x)\.com/i/api/(?:2/timeline|2/notifications|graphql|1\.1/live_event)/)"_s),
         .isValidURL = is_no_service_worker,
         .DigNavigationResponse = tweets},
        {.addresses = any_case(uR"(^https?://(?:[\w-]+\.)*tiktok[vw]?\.(?:com|us|eu)/v1/list)"_s),
         .DigNavigationResponse = tiktok_videos,
         .digtype = DigType::specificpostdata},
        {.addresses = any_case(uR"(^https://(?:www\.)?facebook\.com/(?:api/graphql/|(?:.*/)?reel/$))"_s),
         .DigNavigationResponse = facebook_videos,
         .passes_headers = true},
        {.addresses = any_case(uR"(^https://(?:www\.)?deezer\.com/ajax/gw-light\.php\?method=log\.listen)"_s),
         .DigNavigationResponse = deezer_track,
         .digtype = DigType::specificpostdata,
         .passes_headers = true},
        {.addresses = QRegularExpression(uR"(^https?://(?:[\w-]+\.)*vimeocdn\.com/[\w/=~%-]+\.mp4\?.)"_s),
         .DigNavigationRequest = vimeo_file},
    };
    for (const SiteRule &rule : rules)
        if (url.contains(rule.addresses))
            return &rule;
    return nullptr;
}

QString live_channel_page(const QString &playlist_url)
{
    static const QRegularExpression channel(uR"(^https?://usher\.ttvnw\.net/api/channel/hls/(\w+)\.m3u8)"_s);
    return find_all(channel, playlist_url, twitch).value(0);
}
