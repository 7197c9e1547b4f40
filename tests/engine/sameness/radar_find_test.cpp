/*
 * Checks how judge decides which of the things found while browsing get a row of their own, so
 * that one film isn't offered twice and none gets lost. The helpers build a find as a page or a
 * stream, and then change a copy of it, so that they can be nested like in_a_row(page(...)). A
 * whole list goes to judge at once, because each verdict depends on the other finds, and verdicts
 * turns the answers into one letter per find in the order of the list. Tests that need rarer
 * fields set them by hand between two calls.
 */
#include "core/text/addresses.h"
#include "engine/sameness/radar_find.h"
#include "tests/print.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using enum FindStage;

// A page is its own visit, so both addresses of the visit are the same. The streams are the
// addresses that its analysis has named.
RadarFind page(const QString &address, FindStage stage = pending, const QStringList &streams = {},
               const QString &medium = {})
{
    // A ready page without a given medium takes its own address for one, so two ready pages are
    // different media unless a row gives both the same. In any other stage the medium stays empty,
    // as nothing has been learnt yet.
    RadarFind find{.address = address_mark(address),
                   .visits = {{QUrl(address), QUrl(address)}},
                   .kind = FindKind::page,
                   .stage = stage,
                   .medium = medium.isEmpty() && stage == ready ? address : medium};
    for (const QString &stream : streams)
        find.streams += address_mark(stream);
    // The marks get an order of their own, whatever order a row names the addresses in.
    std::ranges::sort(find.streams);
    return find;
}

// The visit is that of the page which plays the stream, not of the stream's own address. This is
// what ties a stream to a page in the tests below.
RadarFind stream(const QString &address, const QString &played_on, FindStage stage = pending)
{
    const QUrl page(played_on);
    RadarFind find{.address = address_mark(address), .visits = {{page, page}}, .stage = stage};
    // Only an analysis tells the medium and the streams, so a pending or failed stream has neither
    // and is known by its address alone. A ready one names itself as its only stream.
    if (stage == ready) {
        find.medium = address;
        find.streams = {find.address};
    }
    return find;
}

// A link has led the browser there.
RadarFind behind(const QString &link, RadarFind find)
{
    // Replaces the ways instead of adding to them. A page that names just the link can then be
    // matched with the stream, whose own address it never mentions.
    find.ways = {address_mark(link)};
    return find;
}

RadarFind in_a_row(RadarFind find)
{
    find.has_row = true;
    return find;
}

RadarFind kept(RadarFind find)
{
    // What is kept has a row too, so both flags are set together and no test can make a kept find
    // without one.
    find.is_kept = find.has_row = true;
    return find;
}

// As it is played there within a page of another site.
RadarFind framed(RadarFind find, const QString &page)
{
    // Only the outer page changes, and the other address of the visit remains that of the frame.
    // There must be a visit already, which page and stream see to.
    find.visits.first().page = QUrl(page);
    return find;
}

// What becomes of each, as its first letter: wait, show or drop.
QString verdicts(const std::vector<RadarFind> &all)
{
    QString text;
    // The verdict serves as an index, so the letters have to stand in the order of the
    // enumerators: 0 gives w, 1 gives s and 2 gives d. Another order in the enumeration would make
    // every expectation here wrong.
    for (const Judgement &judgement : judge(all))
        text += u"wsd"_s[judgement.verdict];
    return text;
}

TEST(Judge, GivesAMediumOneRow)
{
    const QString film = u"https://x.org/film.php?v=1"_s;
    const QString next_film = u"https://x.org/film.php?v=2"_s;
    const QString frame = u"https://frame.org/1"_s;
    // These two differ in the signature only and can be the same film, while the next list has
    // another v as well. A matching place alone isn't proof, so the page that played the stream
    // has to agree too.
    const QString list = u"https://cdn.org/list.m3u8?v=1&sig=5d41402a"_s;
    const QString signed_anew = u"https://cdn.org/list.m3u8?v=1&sig=7d793037"_s;
    const QString next_list = u"https://cdn.org/list.m3u8?v=2&sig=9e107d9d"_s;
    // Here the token tells the film, though it looks as random as a signature. Nothing in the
    // address shows which of both it is, so the rows depend on which page has played the stream.
    const QString by_token = u"https://cdn.org/get?film=dQw4w9WgXcQ"_s;
    const QString other_token = u"https://cdn.org/get?film=9bZkp7q19f0"_s;
    const QString other = u"https://cdn.org/other.mp4"_s;
    // The n-th letter belongs to the n-th find. Take a page in a row that names a list: while the
    // stream is pending the answer is "sw", once it is ready "ds", as the stream takes over, and
    // if it fails "sd", as the page is all that is left. The same pair without a common address
    // gives "ss", since dropping either could lose a film. Kept finds turn the preference round:
    // the page that the user has asked for stays, and the stream it names goes.
    const struct {
        const char *what;
        std::vector<RadarFind> finds;
        const char *verdicts;
    } cases[] = {
        {"a page waits for its analysis, a stream doesn't", {page(film), stream(list, film)}, "ws"},
        {"a page waits for that of the stream", {page(film, ready, {other}), stream(list, film)}, "ws"},
        {"a stream that a row names waits", {in_a_row(page(film, ready, {list})), stream(list, film)}, "sw"},
        {"and then takes its place", {in_a_row(page(film, ready, {list})), stream(list, film, ready)}, "ds"},
        {"or, if it fails, does not",
         {in_a_row(page(film, ready, {list})), stream(list, film, failed)},
         "sd"},
        {"a page that signs for each visitor",
         {page(film, ready, {signed_anew}), stream(list, film, ready)},
         "ds"},
        {"and another page with the same place", // each visitor may as well get another film there
         {page(next_film, ready, {signed_anew}), stream(list, film, ready)},
         "ss"},
        {"a page that names only the link to it",
         {page(film, ready, {other}), behind(other, stream(list, film, ready))},
         "ds"},
        {"the next film",
         {in_a_row(page(film, ready, {list})), page(next_film, ready, {next_list}),
          stream(next_list, next_film, ready)},
         "sds"},
        {"two films whose pages were opened at once",
         {page(next_film, ready, {by_token}), page(film, ready, {other_token}),
          stream(by_token, next_film, ready)},
         "dss"},
        {"and the one that plays is still analysed",
         {page(next_film), page(film, ready, {other_token}), stream(by_token, next_film, ready)},
         "wss"},
        {"the next film, whose page was told",
         {in_a_row(page(film, ready, {list})), stream(next_list, next_film, ready)},
         "ss"},
        {"two films of one page",
         {page(film, ready, {other}), stream(list, film, ready), stream(next_list, film, ready)},
         "sss"},
        {"a page that another plays in a frame",
         {page(film, ready, {}, u"Site 1"_s), framed(page(frame, ready, {}, u"Site 1"_s), film)},
         "sd"},
        {"a page that signs for each visitor, around a frame",
         {page(film, ready, {signed_anew}), framed(stream(list, frame, ready), film)},
         "ds"},
        {"two pages with one stream among others",
         {page(film, ready, {other, list}), page(next_film, ready, {other, next_list})},
         "sd"},
        {"a page without a film", {page(film, no_medium)}, "d"},
        {"which was shown, until a script plays one",
         {in_a_row(page(film, no_medium)), framed(stream(list, frame), film)},
         "ds"},
        {"a page refuses us", {in_a_row(page(film, failed)), stream(list, film)}, "ds"},
        {"and one of its frames plays", {page(film, failed), framed(stream(list, frame), film)}, "ws"},
        {"another page refuses us", {page(film, failed), stream(list, next_film, ready)}, "ss"},
        {"what the user has asked for stays", {kept(page(film, ready, {list})), stream(list, film)}, "sd"},
        {"even if it failed", {kept(page(film, failed)), stream(list, film)}, "ss"},
        {"what is being downloaded stays",
         {page(film, ready, {list}), kept(stream(list, film, ready))},
         "ds"},
        {"and takes no row away",
         {in_a_row(page(film, ready, {list})), kept(stream(list, film, ready))},
         "ss"},
    };
    for (const auto &[what, finds, expected] : cases)
        EXPECT_EQ(verdicts(finds), QLatin1StringView(expected)) << what;
}

// A list may go only when nothing would be lost by it, so its titles are counted one by one.
TEST(Judge, AListOfFilmsGoesOnceEachHasARow)
{
    const QString site = u"https://x.org/films"_s;
    const QStringList films{u"https://x.org/1.mp4"_s, u"https://x.org/2.mp4"_s};
    RadarFind list = in_a_row(page(site, ready));
    // Each title has the mark of the list's page and that of its own film. The first is common to
    // all of them, so only the second can tell which film has been found.
    for (const QString &film : films)
        list.titles += MediumMarks{address_mark(site), address_mark(film)};
    EXPECT_EQ(verdicts({list, stream(films[0], site, ready)}), u"ss"_s);
    // The second film is found but still pending, and that isn't enough to give up the list.
    EXPECT_EQ(verdicts({list, stream(films[0], site, ready), stream(films[1], site)}), u"sss"_s);
    EXPECT_EQ(verdicts({list, stream(films[0], site, ready), stream(films[1], site, ready)}), u"dss"_s);
    // A film that had a row and was removed counts as dealt with. The list goes although only one
    // film is left to show, or it would offer the removed one again.
    const RadarFind removed = in_a_row(stream(films[0], site, gone));
    EXPECT_EQ(verdicts({list, removed, stream(films[1], site, ready)}), u"dds"_s);
}

TEST(Judge, APageDoesNotBringBackWhatTheUserHasJustRemoved)
{
    const QString site = u"https://x.org/film"_s;
    const QString film = u"https://x.org/film.mp4"_s;
    // It is gone and had a row, which together mean that the user has seen it and thrown it out.
    const RadarFind removed = in_a_row(stream(film, site, gone));
    EXPECT_EQ(verdicts({removed, page(site, ready, {film})}), u"dd"_s);
    // The new query gives this find another address, so only the mark of the old one, set in the
    // next line, connects it with what the page names.
    RadarFind renewed = in_a_row(stream(film + "?_=2"_L1, site, gone));
    renewed.marks = {removed.address};
    EXPECT_EQ(verdicts({renewed, page(site, ready, {film})}), u"dd"_s) << "its player has asked anew";
    EXPECT_EQ(verdicts({removed, page(site, ready, {u"https://x.org/next.mp4"_s})}), u"ds"_s);
    EXPECT_EQ(verdicts({stream(film, site, gone), page(site, ready, {film})}), u"ds"_s) << "it had no row";
    RadarFind opened_anew = page(site, ready, {film});
    // A visit that begins after the removed one is a new wish to see the film, so the page gets
    // its row.
    opened_anew.visits.first().opened += std::chrono::seconds(1);
    EXPECT_EQ(verdicts({removed, opened_anew}), u"ds"_s);
}

TEST(Judge, OneAddressMayServeSeveralFilms)
{
    RadarFind film = in_a_row(stream(u"https://x.org/play.m3u8"_s, u"https://x.org/"_s, ready));
    // Copied before the changes below, so the two have the same address, page and streams, and
    // only the medium and the content can tell them apart.
    RadarFind next = film;
    film.medium = u"Generic play"_s;
    film.content = 1;
    next.content = 1;
    EXPECT_EQ(verdicts({film, next}), u"sd"_s);
    // Different contents outweigh all that the two have in common.
    next.content = 2;
    EXPECT_EQ(verdicts({film, next}), u"ss"_s);
}

TEST(Judge, AFilmThatItsPageNamesAsAFileTooHasOneRow)
{
    const QString site = u"https://news.org/1"_s;
    RadarFind film = stream(u"https://cdn.org/1.m3u8"_s, site, ready);
    RadarFind file = page(site, ready, {u"https://cdn.org/1.mp4"_s});
    EXPECT_EQ(verdicts({film, file}), u"ss"_s) << "the stream may be an advertisement";
    // Now the stream is known to be the film of the page, and with no lengths to contradict it the
    // file is a second form of it. A length of 90.4 against 90 is mere rounding, but 20 against 90
    // means two different things again.
    film.is_told = true;
    EXPECT_EQ(verdicts({film, file}), u"sd"_s);
    film.length = 90.4;
    file.length = 90;
    EXPECT_EQ(verdicts({film, file}), u"sd"_s);
    film.length = 20;
    EXPECT_EQ(verdicts({film, file}), u"ss"_s);
}

TEST(Judge, NoPageTakesTheFilmOfAnotherSite)
{
    const QString film = u"https://x.org/film.mp4"_s;
    RadarFind own = stream(film, u"https://x.org/1"_s);
    RadarFind alike = kept(stream(u"https://evil.org/alike.mp4"_s, u"https://evil.org/"_s, ready));
    // Any common number would do, as it only makes the two alike. Even so the find on the other
    // site, kept and ready as it is, can't take the row away.
    own.marks = alike.marks = {7};
    EXPECT_EQ(verdicts({alike, own}), u"ss"_s);
    // Naming the address of the stream doesn't help a page of another site either, whereas in the
    // next line a second page of x.org is enough.
    EXPECT_EQ(verdicts({kept(page(u"https://evil.org/"_s, ready, {film})), own}), u"ss"_s);
    EXPECT_EQ(verdicts({kept(stream(film, u"https://x.org/2"_s, ready)), own}), u"sd"_s);
}

TEST(Judge, ARedirectionGivesWayToWhereItLeads)
{
    RadarFind redirection = stream(u"https://x.org/live.m3u8"_s, u"https://x.org/live"_s);
    redirection.kind = FindKind::redirection;
    // The mark of the address it leads to is the only link between the two finds, whose own
    // addresses have nothing in common.
    redirection.marks = {address_mark(u"https://edge.org/7.m3u8"_s)};
    const QString edge = u"https://edge.org/7.m3u8"_s;
    const QString site = u"https://x.org/live"_s;
    EXPECT_EQ(verdicts({redirection, stream(edge, site)}), u"ws"_s);
    EXPECT_EQ(verdicts({redirection, stream(edge, site, ready)}), u"ds"_s);
    // A redirection that has failed needn't wait for the other's analysis and goes at once, but by
    // itself it still has to be shown.
    redirection.stage = failed;
    EXPECT_EQ(verdicts({redirection, stream(edge, site)}), u"ds"_s);
    EXPECT_EQ(verdicts({redirection}), u"s"_s) << "there is nothing else";
}

// However they are ranked, and in whatever order they came.
TEST(Judge, OfSeveralThatAreTheSameOneStays)
{
    std::vector<RadarFind> kinds;
    // Five stages with four forms make 20 finds, and every triple of them 8000 lists. The lowest
    // bit of the form chooses page or medium and the next one the row, so form 3 is a page with a
    // row. The common mark and site make all of them the same.
    for (const FindStage stage : {pending, ready, failed, no_medium, gone})
        for (const int form : {0, 1, 2, 3})
            kinds.push_back({.visits = {{QUrl(u"https://x.org/"_s), {}}},
                             .kind = form & 1 ? FindKind::page : FindKind::medium,
                             .marks = {1},
                             .stage = stage,
                             .has_row = (form & 2) != 0});
    for (const RadarFind &first : kinds)
        for (const RadarFind &second : kinds)
            for (const RadarFind &third : kinds) {
                // The judgements point into this list, so it has to outlive them.
                const std::vector<RadarFind> all{first, second, third};
                const std::vector<Judgement> judgements = judge(all);
                for (const Judgement &judgement : judgements)
                    if (judgement.other) {
                        // The distance from the start of the list gives the index of the find that
                        // was preferred. If that one were dropped as well, two finds could give
                        // way to each other and the film would have no row at all.
                        ASSERT_NE(judgements[std::size_t(judgement.other - all.data())].verdict,
                                  Judgement::drop);
                    }
            }
}

// The first page's analysis may end only after the next visit, which has another address and signature.
TEST(Judge, RemembersEveryPageThatPlayedAStream)
{
    const QString first_visit = u"https://x.org/film.php?visit=1"_s;
    // Both the visit and the signature differ from those of the page below, so the equal place
    // a.mp4 is all that they share at first.
    RadarFind film =
        in_a_row(stream(u"https://x.org/a.mp4?sig=7d793037"_s, u"https://x.org/film.php?visit=2"_s, ready));
    const RadarFind page_of_first = page(first_visit, ready, {u"https://x.org/a.mp4?sig=5d41402a"_s});
    EXPECT_EQ(verdicts({film, page_of_first}).count(u'd'), 0) << "two films may share a place";
    // With the earlier visit remembered, the page and the stream belong together. The count of 1
    // says that one of them gives way and leaves open which.
    film.visits += RadarVisit{QUrl(first_visit), QUrl(first_visit)};
    EXPECT_EQ(verdicts({film, page_of_first}).count(u'd'), 1);
}

} // namespace
