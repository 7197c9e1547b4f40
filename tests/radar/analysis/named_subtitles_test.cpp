/*
 * Checks which subtitles are read from a page's HTML, as a label and a full address, and which of
 * them are kept for a film. The second step weighs the page visited, the headers of the film and
 * the site of each subtitle against each other.
 */
#include "radar/analysis/named_subtitles.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(NamedSubtitles, AreThoseBesideTheOnlyPlayer)
{
    const QString german = u"<track kind=\"captions\" srclang='de' src=/de.vtt?a=1&amp;b=2>"_s;
    // A leading slash resolves to the root of the site, while en.vtt resolves beside /films/1.
    // Metadata tracks, file addresses and tracks without a source or any label are left out. Two
    // players give nothing, but a player inside a script is not counted.
    const std::pair<QString, QStringList> pages[] = {
        {u"<video id=film>"_s + german + u"<track default label='English' src=\"en.vtt\" /></video>"_s,
         {u"de https://site.com/de.vtt?a=1&b=2"_s, u"English https://site.com/films/en.vtt"_s}},
        {u"<hls-video>"_s + german + u"<track kind=metadata label=m src=pictures.vtt></hls-video>"_s,
         {u"de https://site.com/de.vtt?a=1&b=2"_s}},
        {u"<video><track srclang=de src=file:///etc/passwd><track srclang=en><track src=x.vtt></video>"_s,
         {}},
        {u"<video></video><video>"_s + german + u"</video>"_s, {}},
        {u"<script>add('<video>')</script><video>"_s + german + u"</video>"_s,
         {u"de https://site.com/de.vtt?a=1&b=2"_s}},
    };
    for (const auto &[html, subtitles] : pages)
        EXPECT_EQ(read_subtitles(QUrl(u"https://site.com/films/1"_s), html), subtitles) << qPrintable(html);
}

// Else any page could have something asked for there that only the viewer may.
TEST(NamedSubtitles, NoOtherSitesPageNamesWhereTheCookiesOfAFilmGo)
{
    const QStringList named{u"de https://cdn.org/act"_s, u"en https://else.org/en.vtt"_s};
    const HeaderList cookies{{u"Cookie"_s, u"id=1"_s}};
    const HeaderList token{{u"Authorization"_s, u"Bearer 1"_s}};
    const HeaderList plain{{u"User-Agent"_s, u"any"_s}, {u"Referer"_s, u"https://site.com/"_s}};
    const auto taken = [&](const QString &page, const HeaderList &headers) {
        return subtitles_for({.url = u"https://films.cdn.org/film.m3u8"_s,
                              .headers = headers,
                              .context = {.visit = {.document = QUrl(page)}}},
                             named);
    };
    // These headers hold no secret, so both subtitles stay.
    EXPECT_EQ(taken(u"https://site.com/film"_s, plain), named);
    EXPECT_EQ(taken(u"https://www.cdn.org/film"_s, cookies), named);
    // With a cookie or token, the one on cdn.org, the film's own site, is dropped, and else.org
    // stays.
    for (const HeaderList &secret : {cookies, token})
        EXPECT_EQ(taken(u"https://site.com/film"_s, secret), named.sliced(1));
}

} // namespace
