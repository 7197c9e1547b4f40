/*
 * Checks how titles are read from JSON answers, scripts of pages, advertisements and fetched
 * pages, and given to the right medium. A source becomes a Titles object, and title_of() is then
 * asked for the address of a medium; an empty string means that no title may be told. With take()
 * further answers are added, so that a title from one and an address from another can meet by an
 * id.
 */
#include "radar/analysis/titles.h"
#include "tests/print.h"

#include <QUrl>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

constexpr auto site = "kino.org"_L1;

TEST(Titles, AreThoseOfTheObjectsThatNameAMediumOrHaveItsId)
{
    const QString waves = u"https://cdn.net/a/master.m3u8?sig=1"_s;
    const struct {
        const char *what;
        // The path counts as well as the answer. Two objects with the id 2 leave the title open
        // when "/api" was asked, but "/api/film/2" settles it for the film against the genre.
        const char *asked_for;
        QString answer;
        // It need not equal the address in the answer: with "&t=5" added by a player it is still
        // the same medium. It may also be a page, or hold only the id, as /2/ does.
        QString meant;
        QString title;
    } cases[] = {
        {"its address", "/api", uR"([{"title": "Roads", "src": "/r.mp4"}, {"title": "Ada\u2019s \"Waves\"",
              "files": [{"name": "720p", "src": "https:\/\/cdn.net\/a\/master.m3u8?sig=1"}]}])"_s,
         waves, u"Ada’s \"Waves\""_s},
        {"with what its player adds", "/api",
         uR"({"name": "Waves", "hls": "https://cdn.net/a/master.m3u8?sig=1"})"_s, waves + "&t=5"_L1,
         u"Waves"_s},
        {"beside the object with its title", "/api",
         uR"({"film": {"title": "Waves", "by": {"name": "Ada"}}, "play": {"url": "https://cdn.net/a/master.m3u8?sig=1"}})"_s,
         waves, u"Waves"_s},
        {"its page", "/api",
         uR"([{"title": "Waves", "url": "/film/2"}, {"title": "Roads", "url": "/film/3"}])"_s,
         u"https://kino.org/film/2"_s, u"Waves"_s},
        {"its id", "/api", uR"([{"id": 2, "title": "Waves"}, {"id": 3, "title": "Roads"}])"_s,
         u"https://cdn.net/2/hls/720p.m3u8"_s, u"Waves"_s},
        {"an id of several things", "/api",
         uR"([{"id": 2, "title": "Waves"}, {"id": 2, "title": "Drama"}])"_s,
         u"https://cdn.net/2/master.m3u8"_s, u""_s},
        {"and the one that was asked for", "/api/film/2",
         uR"({"id": 2, "title": "Waves", "genre": {"id": 2, "name": "Drama"}})"_s,
         u"https://kino.org/watch?v=2"_s, u"Waves"_s},
        {"and by its name, among others", "/api/songs?id=2",
         uR"({"title": "Songs", "all": [{"id": 2, "name": "Waves"}, {"id": 3, "name": "Roads"}]})"_s,
         u"https://cdn.net/2/master.m3u8"_s, u"Waves"_s},
        {"by a title that is an object", "/api",
         uR"([{"title": {"type": "plain", "text": "Waves"}, "src": "/w.mp4"}, {"src": "/n.mp4"},
              {"title": {"runs": [{"text": "Roads"}]}, "files": [{"src": "/r.mp4"}]}])"_s,
         u"https://kino.org/w.mp4"_s, u"Waves"_s},
        {"only another's", "/api", uR"([{"title": "Waves", "src": "/b.mp4"}, {"title": "Roads"}])"_s, waves,
         u""_s},
        {"nothing whole", "/api", uR"({"title": "Waves", "src": "https://cdn.net/a/mas)"_s, waves, u""_s},
    };
    for (const auto &[what, asked_for, answer, meant, title] : cases) {
        const QUrl address("https://kino.org"_L1 + QLatin1StringView(asked_for));
        EXPECT_EQ(Titles::in_answer(address, answer).title_of(QUrl(meant), site), title) << what;
    }
}

TEST(Titles, AreFoundWhereTheAddressCameByAnotherAnswer)
{
    // The album tells ids and titles but no address, so by itself it can't name any of the files
    // below.
    Titles titles = Titles::in_answer(QUrl(u"https://api.kino.org/album/9"_s),
                                      uR"({"title": "Coast", "songs": [{"id": 502, "title": "Waves"},
                                                                       {"id": 503, "title": "Roads"}]})"_s);
    // Here it is the other way round: an address and an id without a title. The id 502 joins the
    // two answers.
    titles.take(Titles::in_answer(QUrl(u"https://api.kino.org/stream/502"_s),
                                  uR"({"id": 502, "url": "https://cdn.net/a.mp3?k=1"})"_s));
    EXPECT_EQ(titles.title_of(QUrl(u"https://cdn.net/a.mp3?k=1"_s), site), u"Waves"_s);
    // Nothing has told of k=2, and a differing value in the query makes it another address.
    EXPECT_EQ(titles.title_of(QUrl(u"https://cdn.net/a.mp3?k=2"_s), site), QString());
    // This answer holds no id at all; 503 stands only in the query of the request for it.
    titles.take(Titles::in_answer(QUrl(u"https://api.kino.org/api.php?track_id=503"_s),
                                  uR"({"url": "https://cdn.net/b.mp3"})"_s));
    EXPECT_EQ(titles.title_of(QUrl(u"https://cdn.net/b.mp3"_s), site), u"Roads"_s);
    // A redirection has no answer to read: the id is taken from the path that was asked for, and
    // the address from where it leads.
    titles.take(Titles::in_redirection(QUrl(u"https://kino.org/tracks/503/stream"_s),
                                       QUrl(u"https://cdn.net/c.mp3?k=1"_s)));
    EXPECT_EQ(titles.title_of(QUrl(u"https://cdn.net/c.mp3?k=1"_s), site), u"Roads"_s);
}

TEST(Titles, OfAFilmAreNotThoseOfWhatPlaysItOrWhoSeesIt)
{
    // The rows turn on what an entry of a list is. Under "sources" the entries are ways to one
    // film, so "Akamai" is passed over and the outer "Waves" holds; under "songs" they are works
    // of their own, so "Nocturne" wins over the outer "Queue".
    const struct {
        const char *told; // "M" is the film's address
        // The title expected if the text is the whole answer to a request. It may be told where a
        // script's isn't: "Standard Player" beside the address is taken here, but not in a page.
        const char *in_answer;
        const char *in_script; // whose page has a title of its own
    } cases[] = {
        // ways to the same film
        {R"({"title": "Waves", "sources": [{"name": "Akamai", "url": "M"}, {"name": "Two", "url": "/2"}]})",
         "Waves", "Waves"},
        {R"({"film": {"videoFiles": [{"title": "Full HD", "url": "M"}], "title": "Waves"}})", "Waves",
         "Waves"},
        {R"({"name": "Waves", "id": "waves", "streams": [{"name": "Deutsch", "hls": {"url": "M"}}]})",
         "Waves", "Waves"},
        {R"({"title": "Waves", "cdns": {"west": {"title": "Akamai", "url": "M"}}})", "Waves", "Waves"},
        {R"({"title": "Waves", "stream": {"title": "Full HD", "url": "M"}})", "Waves", "Waves"},
        {R"({"video": {"url": "/2", "quality": [{"name": "Hohe Qualität", "url": "M"}]}})", "", ""},
        {R"({"sources": [{"name": "Akamai", "file": "M"}]})", "", ""},
        {R"({"player": {"name": "Standard Player", "hls": "M"}})", "", ""},
        {R"({"name": "Standard Player", "hls": "M"})", "Standard Player", ""},
        {R"({"player": {"title": "Waves", "src": "M"}})", "Waves", ""},
        {R"({"title": "Waves", "origin": {"name": "Akamai", "url": "M"}})", "Waves", "Waves"},
        // what stands beside it
        {R"({"playback": {"hls": "M"}, "quality": {"title": "Full HD"}})", "", ""},
        {R"({"playback": {"hls": "M"}, "user": {"name": "Max", "face": "/7", "plan": {"title": "Premium"}}})",
         "", ""},
        {R"({"playback": {"hls": "M"}, "country": {"id": 49, "name": "Deutschland"}})", "", ""},
        {R"({"playback": {"hls": "M"}, "film": {"name": "Waves", "duration": 90}, "user": {"name": "Max"}})",
         "Waves", ""},
        {R"({"playback": {"hls": "M"}, "film": {"name": "Waves", "slug": "waves"}, "by": {"name": "Ada"}})",
         "Waves", ""},
        {R"({"title": "Roads", "hls": "/r.m3u8", "next": {"hls": "M"}})", "", ""},
        {R"({"title": "Roads", "hls": "/r.m3u8", "upNext": "M"})", "", ""},
        // films of their own
        {R"({"title": "Queue", "songs": [{"name": "Nocturne", "url": "M"}, {"name": "Waltz", "url": "/2"}]})",
         "Nocturne", "Nocturne"},
        {R"({"title": "Night", "songs": {"a": {"id": "a", "name": "Nocturne", "url": "M"}}})", "Nocturne",
         "Nocturne"},
        {R"([{"name": "Nocturne", "artist": {"name": "Ada"}, "url": "M"}])", "Nocturne", "Nocturne"},
        {R"({"title": "Ada", "resources": [{"title": "Nocturne", "file": {"mp3-128": "M"}}]})", "Nocturne",
         "Nocturne"},
        {R"({"player": {"playlist": [{"title": "Waves", "sources": [{"file": "M", "label": "HD"}]}]}})",
         "Waves", "Waves"},
        {R"({"name": "My disk", "files": [{"name": "Trip to Rome.mp4", "url": "M"}]})", "Trip to Rome.mp4",
         "Trip to Rome.mp4"},
        {R"({"@type": "VideoObject", "name": "Waves", "duration": "PT9M", "contentUrl": "M"})", "Waves",
         "Waves"},
        {R"({"channel": {"name": "Ada TV", "live": {"hls": "M"}}})", "Ada TV", ""},
    };
    const QUrl film(u"https://cdn.net/x/master.m3u8"_s);
    for (const auto &[told, in_answer, in_script] : cases) {
        // The quotes are part of what is replaced, so only a whole string "M" becomes the address,
        // and names such as "Max" or "My disk" stay as they are.
        const QString text = QString::fromUtf8(told).replace(u"\"M\""_s, u'"' + film.toString() + u'"');
        const Titles answer = Titles::in_answer(QUrl(u"https://kino.org/api/waves"_s), text);
        EXPECT_EQ(answer.title_of(film, site), QLatin1StringView(in_answer)) << told;
        // The same text is now the argument of a call, so the objects have to be found within a
        // script that is no JSON as a whole.
        const Titles script =
            Titles::in_page(QUrl(u"https://kino.org/waves"_s), "<script>f("_L1 + text + ")</script>"_L1);
        EXPECT_EQ(script.title_of(film, site), QLatin1StringView(in_script)) << told;
    }
}

TEST(Titles, AreNotTakenFromWhatElseAPageAsksForOfAFilm)
{
    const auto answer = [](const QString &asked_for, const QString &json) {
        return Titles::in_answer(QUrl("https://kino.org/api/"_L1 + asked_for), json);
    };
    // The answers below never name this address. What links them to it is the number 4711 in its
    // path.
    const QUrl film(u"https://cdn.net/4711/master.m3u8"_s);
    // The last text has no id, so there the 4711 in the path of the request must do.
    for (const QString &told : {uR"({"id": 4711, "title": "Waves"})"_s, uR"({"id": 4711, "name": "Waves"})"_s,
                                uR"({"title": "Waves"})"_s}) {
        // A new object for each text, or the title from the round before would hide a failure.
        Titles titles = answer(u"films/4711"_s, told);
        EXPECT_EQ(titles.title_of(film, site), u"Waves"_s) << qPrintable(told);
        // The id fits, but it is that of the film commented on, and "Bob" is who wrote it.
        titles.take(
            answer(u"comments?videoId=4711"_s, uR"([{"text": "!", "videoId": 4711, "name": "Bob"}])"_s));
        // The path ends in the film's id, just as that of the film's own answer does, yet the
        // title is a heading over other films.
        titles.take(
            answer(u"related/4711"_s, uR"({"title": "You may also like", "films": [{"title": "Roads"}]})"_s));
        // The film's id stands in the middle of the path, and the object has an id of its own, 3,
        // so its name is that of something else.
        titles.take(answer(u"films/4711/channel"_s, uR"({"id": 3, "name": "Ada TV"})"_s));
        EXPECT_EQ(titles.title_of(film, site), u"Waves"_s) << qPrintable(told);
    }
}

TEST(Titles, StandInTheScriptsOfAPageAndInAdvertisements)
{
    // The slash at the end matters: "1.mp3" is resolved to /album/1.mp3, both by this test and by
    // the reader of the page.
    const QUrl page(u"https://kino.org/album/"_s);
    // The apostrophes in the text and in the script's comment open no string, and the brace before
    // the script opens no object. The objects are JavaScript rather than JSON, with bare keys and
    // either kind of quotes.
    const Titles songs = Titles::in_page(page, uR"(<p>Don't {stop}<script>// it's a list
        const servers = [{name: 'Server West', url: '3.mp3'}, {name: 'Server East', url: '4.mp3'}];
        play([{title: 'Nocturne', src: '1.mp3'}, {src: "2.mp3", title: "Ada's Waltz"}])</script>)"_s);
    EXPECT_EQ(songs.title_of(page.resolved(QUrl(u"1.mp3"_s)), site), u"Nocturne"_s);
    EXPECT_EQ(songs.title_of(page.resolved(QUrl(u"2.mp3"_s)), site), u"Ada's Waltz"_s);
    // "Server East" stands beside this address just as a title would, but in a list of servers.
    EXPECT_EQ(songs.title_of(page.resolved(QUrl(u"4.mp3"_s)), site), u""_s);

    // The address stands in CDATA, so its "&" is meant literally, and the blanks around it don't
    // belong to it.
    const Titles spot = Titles::in_advertisement(uR"(<VAST><AdTitle>Soap</AdTitle>
        <MediaFile type="application/x-mpegURL"><![CDATA[ https://ads.net/1.m3u8?a&b ]]></MediaFile></VAST>)"_s);
    EXPECT_EQ(spot.title_of(QUrl(u"https://ads.net/1.m3u8?a&b"_s), site), u"Soap"_s);
}

TEST(Titles, OfAFilmAreNotThoseOfTheAdvertisementsAroundIt)
{
    const QUrl spot(u"https://spots.net/g/1.m3u8"_s);
    const QUrl film(u"https://kino.org/f/master.m3u8"_s);
    const struct {
        const char *asked_for;
        QString answer;
        // Where the spot has no title of its own, its host is told instead, and never the title of
        // the film beside it. The last row names no spot, so there it is empty.
        QString title_of_spot;
        QString title_of_film;
    } cases[] = {
        {"/api/ads?film=2", uR"({"media": {"src": "https://spots.net/g/1.m3u8"}})"_s, u"spots.net"_s, u""_s},
        {"//ads.net/next", uR"([{"src": "https://spots.net/g/1.m3u8"}])"_s, u"spots.net"_s, u""_s},
        {"/api/2", uR"({"adBreaks": [{"src": "https://spots.net/g/1.m3u8"}], "src": "/f/master.m3u8"})"_s,
         u"spots.net"_s, u""_s},
        {"/api/2",
         uR"({"title": "Waves", "pre_roll": "https://spots.net/g/1.m3u8", "hls": "/f/master.m3u8"})"_s,
         u"spots.net"_s, u"Waves"_s},
        {"/api/2", uR"({"film": {"title": "Waves"}, "src": "/f/master.m3u8",
              "ads": [{"title": "Soap", "files": [{"src": "https://spots.net/g/1.m3u8"}]}]})"_s,
         u"Soap"_s, u"Waves"_s},
        {"/api/why-ads-work", uR"({"text": {"title": "Ads"}, "loads": {"src": "/f/master.m3u8"}})"_s, u""_s,
         u"Ads"_s},
    };
    for (const auto &[asked_for, answer, title_of_spot, title_of_film] : cases) {
        const QUrl address = QUrl(u"https://kino.org"_s).resolved(QUrl(QString::fromLatin1(asked_for)));
        const Titles titles = Titles::in_answer(address, answer);
        EXPECT_EQ(titles.title_of(spot, site), title_of_spot) << qPrintable(answer);
        // The last row guards against too wide a match: "why-ads-work", "Ads" and "loads" all
        // contain "ads", yet the film there is no advertisement and keeps its title.
        EXPECT_EQ(titles.title_of(film, site), title_of_film) << qPrintable(answer);
    }
}

TEST(Titles, APageThatAScriptHasFetchedTellsThatOfItsOnlyFilm)
{
    const auto title_of = [](const QString &medium, const QString &html) {
        const QUrl page(u"https://kino.org/film/waves"_s);
        // The title is handed in and not read from the text, so only the number of films in the
        // text decides whether it is told.
        return Titles::of_fetched_page(page, html, u"Waves"_s).title_of(page.resolved(QUrl(medium)), site);
    };
    // Two forms of one film, as their addresses differ only in the ending. The "&amp;" must be
    // read as "&" for the first to be found.
    const QString film = uR"(<source src="/f/2.m3u8?a&amp;b"><source src='/f/2.mp4'>)"_s;
    // The page's own address has the title even if the text is empty.
    EXPECT_EQ(title_of(u"/film/waves"_s, {}), u"Waves"_s);
    EXPECT_EQ(title_of(u"/f/2.m3u8?a&b"_s, film), u"Waves"_s);
    EXPECT_EQ(title_of(u"/f/2.mp4"_s, film), u"Waves"_s);
    // With /f/3.mp4 there is a second film, and the title could be that of either.
    EXPECT_EQ(title_of(u"/f/2.mp4"_s, film + "<video src='/f/3.mp4'>"_L1), u""_s);
}

TEST(Titles, APartOfAnAddressTellsWhichFilmItIs)
{
    // Parts that many films share are passed over: "hls_720p" and "master" leave "waves", and
    // "index-v1-a1" leaves "4711". An ending such as ".html" is cut off, and if nothing telling is
    // left the part is empty.
    const std::pair<const char *, const char *> cases[] = {
        {"https://cdn.net/waves/hls_720p/master.m3u8", "waves"},
        {"https://cdn.net/vod/4711/index-v1-a1.m3u8", "4711"},
        {"https://kino.org/film/two-roads.html", "two-roads"},
        {"https://cdn.net/hls/master.m3u8", ""},
    };
    for (const auto &[address, part] : cases)
        EXPECT_EQ(telling_part(QUrl(QString::fromLatin1(address))), QLatin1StringView(part));
}

} // namespace
