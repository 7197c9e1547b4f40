/*
 * Checks the rules for particular sites: which page a request stands for, and which media a body
 * names. Both tables go through recorded() and analyse(); the second hands the single dig on to
 * analyse_peeked_data(). Candidates are compared as one string joined by spaces, so their order
 * counts, and an empty string means that nothing may be found.
 */
#include "tests/radar/analysis/traffic.h"

namespace {

TEST(SiteRules, SomeRequestsGiveTheirPageAway)
{
    RadarSettings settings = usual_settings();
    // The usual predicate accepts only addresses that contain known.org; this one accepts those
    // with youtube instead.
    settings.has_extractor = [](const QString &url) { return url.contains("youtube"_L1); };
    const struct {
        QByteArray url;
        QByteArray referer;
        QByteArray found;
    } cases[] = {
        {"https://www.youtube.com/watch?v=x&pbj=0", "", "https://www.youtube.com/watch?v=x&pbj=0"},
        {"https://www.youtube.com/watch?v=x&pbj=1", "", ""},
        {"https://www.youtube.com/shorts/x", "", "https://www.youtube.com/shorts/x"},
        {"https://www.youtube.com/embed/x", "", "https://www.youtube.com/embed/x"},
        {"https://www.youtube.com/results?search_query=live", "", ""},
        {"https://www.youtube.com/watch?v=x&ab_channel=y", "", ""},
        {"https://www.youtube.com/api", " https://www.youtube.com/watch?v=y ",
         "https://www.youtube.com/watch?v=y"},
        {"https://www.youtube.com/api", "https://www.youtube.com/watch?v=y&pbj=1", ""},
        {"https://a.org/https://gql.twitch.tv/gql", "", ""},
        {"https://f.vimeocdn.com/v/clip.mp4?range=0-1023&sig=a%2Bb", "",
         "https://f.vimeocdn.com/v/clip.mp4?sig=a%2Bb"},
        {"https://notvimeocdn.com/v/clip.mp4?sig=x", "", ""},
        {"https://usher.ttvnw.net/api/channel/hls/some_one.m3u8?t=1", "", "https://www.twitch.tv/some_one"},
    };
    for (const auto &[url, referer, found] : cases) {
        // Pages are answered as video/mp4, so a wanted page has to win over its own type. The
        // Vimeo clip gets text/plain, so there the address alone must tell.
        const bool is_page = url.contains("/watch") || url.contains("/shorts/") || url.contains("/embed/");
        const QByteArray type = is_page ? "video/mp4" : "text/plain";
        // No blank follows "Referer:", and one row has blanks around its value, which shows that
        // they are trimmed.
        const auto stream = recorded("GET " + url, "Content-Type: " + type, "Referer:" + referer);
        EXPECT_EQ(addresses(analyse(stream, settings).candidates).toUtf8(), found) << url.constData();
    }
}

TEST(SiteRules, SomeBodiesNameMedia)
{
    using enum DigType;
    const struct {
        QByteArray url;
        DigType type;
        QByteArray body;
        // In the Facebook row the video comes before the reel, though the post's id stands first
        // in the body.
        QByteArray found;
    } cases[] = {
        {"https://gql.twitch.tv/gql", specific,
         R"([{"data":{"user":{"login":"a"}}},{},{"data":{"user":null}},{"data":{"userOrError":{"login":"b"}}}])",
         "https://www.twitch.tv/a https://www.twitch.tv/b"},
        {"https://gql.twitch.tv/gql", specific, R"({"data":{"user":{"login":"a"}}})", ""},
        {"https://www.instagram.com/ajax/navigation/", specificpostdata, "a=1&path=%2Fp%2Fabc%2F",
         "https://www.instagram.com/p/abc/"},
        {"https://www.instagram.com/ajax/navigation/", specificpostdata, "a=1&path=.evil.org", ""},
        {"https://www.instagram.com/ajax/navigation/", specificpostdata, "a=%2Fp", ""},
        {"https://x.com/i/api/graphql/q", specific, R"("https:\/\/twitter.com\/me\/status\/12\/video\/1")",
         "https://x.com/me/status/12"},
        {"https://mcs.tiktokw.us/v1/list", specificpostdata,
         R"(page_url\":\"https://www.tiktok.com/@a?l=en\",\"group_id\":\"1\"
            page_url\":\"https://www.tiktok.com/@b\",\"group_id\":\"x\"
            group_id\":\"2\",\"page_url\":\"https://www.tiktok.com/@c\",\"group_id\":\"3\"
            page_url\":\"https://other.org/a\",\"group_id\":\"4\")",
         "https://www.tiktok.com/@a/video/1?l=en https://www.tiktok.com/@c/video/3"},
        {"https://www.facebook.com/api/graphql/", specific,
         R"("{\"top_level_post_id\":\"7\"}" "https:\/\/www.facebook.com\/a.b\/videos\/5\/")",
         "https://www.facebook.com/a.b/videos/5 https://www.facebook.com/reel/7"},
        {"https://www.deezer.com/ajax/gw-light.php?method=log.listen&x", specificpostdata,
         R"({"next_media":{"media":{"id":3135556123}}})", "zem://dzr:3135556123"},
        {"https://www.deezer.com/ajax/gw-light.php?method=log.listen", specificpostdata, "{}", ""},
    };
    for (const auto &[url, type, body, found] : cases) {
        SCOPED_TRACE(body.constData());
        // The answer has no Content-Type, so the dig must come from the request line.
        const auto digs = analyse(recorded("POST " + url, "Server: x")).digs;
        // It has to stop here, as digs[0] is read next. Rows that find nothing still need their
        // dig: what they test is the body.
        ASSERT_EQ(digs.size(), 1);
        EXPECT_EQ(digs[0].digtype, type);
        EXPECT_EQ(addresses(analyse_peeked_data(digs[0], body).candidates).toUtf8(), found);
    }
}

TEST(SiteRules, TheFragmentBlacklistComesFirst)
{
    RadarSettings settings = usual_settings();
    settings.fragment_blacklist = fragment_patterns({u"gql"_s});
    // The same request yields a dig in the test above, so it is the pattern "gql" that suppresses
    // it, before the site's rule is applied.
    EXPECT_TRUE(analyse(recorded("POST https://gql.twitch.tv/gql", "Server: x"), settings).digs.isEmpty());
}

} // namespace
