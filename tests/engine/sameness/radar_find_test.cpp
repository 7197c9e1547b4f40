#include "core/text/addresses.h"
#include "engine/sameness/radar_find.h"
#include "tests/print.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

using enum FindStage;

// In short: each is found a second after the one before it.
RadarFind page(const QString &address, FindStage stage = pending, const QStringList &streams = {},
               const QString &medium = {})
{
    RadarFind find{.address = address_mark(address),
                   .visits = {{QUrl(address)}},
                   .is_lead = true,
                   .stage = stage,
                   .medium = medium.isEmpty() && stage == ready ? address : medium};
    for (const QString &stream : streams)
        find.streams += address_mark(stream);
    std::ranges::sort(find.streams);
    return find;
}

RadarFind stream(const QString &address, const QString &played_on, FindStage stage = pending)
{
    RadarFind find{.address = address_mark(address), .visits = {{QUrl(played_on)}}, .stage = stage};
    if (stage == ready) {
        find.medium = address;
        find.streams = {find.address};
    }
    return find;
}

RadarFind in_a_row(RadarFind find)
{
    find.has_row = true;
    return find;
}

RadarFind kept(RadarFind find)
{
    find.is_kept = find.has_row = true;
    return find;
}

RadarFind later(RadarFind find, std::chrono::seconds delay)
{
    find.visits.first().time += delay;
    return find;
}

// What becomes of each, as its first letter: wait, show or drop.
QString verdicts(std::vector<RadarFind> all)
{
    QString text;
    for (std::size_t index = 0; index < all.size(); ++index)
        all[index].visits.first().time += std::chrono::hours(1) + std::chrono::seconds(index);
    for (const Judgement &judgement : judge(all))
        text += u"wsd"_s[judgement.verdict];
    return text;
}

TEST(Judge, GivesAMediumOneRow)
{
    const QString film = u"https://x.org/film.php?v=1"_s;
    const QString next_film = u"https://x.org/film.php?v=2"_s;
    const QString home = u"https://x.org/"_s; // all that another site is told of the page
    const QString list = u"https://cdn.org/list.m3u8?v=1&sig=5d41402a"_s;
    const QString signed_anew = u"https://cdn.org/list.m3u8?v=1&sig=7d793037"_s;
    const QString next_list = u"https://cdn.org/list.m3u8?v=2&sig=9e107d9d"_s;
    const QString by_token = u"https://cdn.org/get?film=dQw4w9WgXcQ"_s;
    const QString other_token = u"https://cdn.org/get?film=9bZkp7q19f0"_s;
    const QString other = u"https://cdn.org/other.mp4"_s;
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
         {page(film, ready, {signed_anew}), stream(list, home, ready)},
         "ds"},
        {"the next film",
         {in_a_row(page(film, ready, {list})), page(next_film, ready, {next_list}),
          stream(next_list, home, ready)},
         "sds"},
        {"two films whose pages were opened at once",
         {page(next_film, ready, {by_token}), page(film, ready, {other_token}),
          stream(by_token, home, ready)},
         "dss"},
        {"and the one that plays is still analysed",
         {page(next_film), page(film, ready, {other_token}), stream(by_token, home, ready)},
         "wws"},
        {"the next film, whose page was told",
         {in_a_row(page(film, ready, {list})), stream(next_list, next_film, ready)},
         "ss"},
        {"two films of one page",
         {page(film, ready, {other}), stream(list, film, ready), stream(next_list, film, ready)},
         "sss"},
        {"a page that another plays in a frame",
         {page(film, ready, {}, u"Site 1"_s), page(u"https://frame.org/1"_s, ready, {}, u"Site 1"_s)},
         "sd"},
        {"two pages with one stream among others",
         {page(film, ready, {other, list}), page(next_film, ready, {other, next_list})},
         "sd"},
        {"a script knows the stream", {page(film, no_medium), stream(list, u"https://frame.org/"_s)}, "ds"},
        {"a page refuses us", {in_a_row(page(film, failed)), stream(list, home)}, "ds"},
        {"another site refuses us", {page(film, failed), stream(list, u"https://y.org/"_s, ready)}, "ss"},
        {"a page that was refused an hour ago",
         {page(film, failed), later(stream(list, u"https://x.org/other"_s), 1h)},
         "ss"},
        {"what the user has asked for stays", {kept(page(film, ready, {list})), stream(list, film)}, "sd"},
        {"even if it failed", {kept(page(film, failed)), stream(list, film)}, "ss"},
        {"what is being downloaded stays",
         {page(film, ready, {list}), kept(stream(list, film, ready))},
         "ds"},
    };
    for (const auto &[what, finds, expected] : cases)
        EXPECT_EQ(verdicts(finds), QLatin1StringView(expected)) << what;
}

TEST(Judge, AFreshAddressTakesThePlaceOfAnOldOneOnceItWorks)
{
    const QString site = u"https://x.org/film"_s;
    const auto file = [&](const QString &signature, FindStage stage) {
        RadarFind find = stream(u"https://x.org/film.mp4?sig="_s + signature, site, stage);
        find.marks = marks_of_file(u"https://x.org/film.mp4"_s, 5000, {});
        find.renewals = signature == u'b';
        return find;
    };
    const RadarFind old = in_a_row(file(u"a"_s, ready));
    EXPECT_EQ(verdicts({old, file(u"b"_s, pending)}), u"sw"_s);
    EXPECT_EQ(verdicts({old, file(u"b"_s, ready)}), u"ds"_s);
    EXPECT_EQ(verdicts({old, file(u"b"_s, failed)}), u"sd"_s);
    EXPECT_EQ(verdicts({kept(old), file(u"b"_s, pending)}), u"sd"_s);
}

TEST(Judge, ARedirectionGivesWayToWhereItLeads)
{
    RadarFind redirection = stream(u"https://x.org/live.m3u8"_s, u"https://x.org/live"_s);
    redirection.is_lead = true;
    redirection.marks = {address_mark(u"https://edge.org/7.m3u8"_s)};
    const QString edge = u"https://edge.org/7.m3u8"_s;
    const QString site = u"https://x.org/live"_s;
    EXPECT_EQ(verdicts({redirection, stream(edge, site)}), u"ws"_s);
    EXPECT_EQ(verdicts({redirection, stream(edge, site, ready)}), u"ds"_s);
    redirection.stage = failed;
    EXPECT_EQ(verdicts({redirection, stream(edge, site)}), u"ds"_s);
    EXPECT_EQ(verdicts({redirection}), u"s"_s) << "there is nothing else";
}

// However they are ranked, and in whatever order they came.
TEST(Judge, OfSeveralThatAreTheSameOneStays)
{
    std::vector<RadarFind> kinds;
    for (const FindStage stage : {pending, ready, failed, no_medium})
        for (const int form : {0, 1, 2, 3, 4, 5, 6, 7}) {
            RadarFind find{.visits = {{QUrl(u"https://x.org/"_s), {}}},
                           .is_lead = (form & 1) != 0,
                           .marks = {1},
                           .renewals = form & 2,
                           .stage = stage,
                           .has_row = (form & 4) != 0};
            find.visits.first().time += 1h;
            kinds.push_back(find);
        }
    for (const RadarFind &first : kinds)
        for (const RadarFind &second : kinds)
            for (const RadarFind &third : kinds) {
                const std::vector<RadarFind> all{first, second, third};
                const std::vector<Judgement> judgements = judge(all);
                for (const Judgement &judgement : judgements)
                    if (judgement.verdict == Judgement::drop) {
                        ASSERT_NE(judgements[std::size_t(judgement.other - all.data())].verdict,
                                  Judgement::drop);
                    }
            }
}

// The first page's analysis may end only after the next visit, which has another address and signature.
TEST(Judge, RemembersEveryPageThatPlayedAStream)
{
    const QString first_visit = u"https://x.org/film.php?visit=1"_s;
    RadarFind film =
        in_a_row(stream(u"https://x.org/a.mp4?sig=7d793037"_s, u"https://x.org/film.php?visit=2"_s, ready));
    const RadarFind page_of_first = page(first_visit, ready, {u"https://x.org/a.mp4?sig=5d41402a"_s});
    EXPECT_EQ(verdicts({film, page_of_first}).count(u'd'), 0) << "two films may share a place";
    film.visits += RadarVisit{QUrl(first_visit)};
    EXPECT_EQ(verdicts({film, page_of_first}).count(u'd'), 1);
}

// To another site the browser tells only the page's host.
TEST(Judge, KnowsThePageOfEachVisitByItsTime)
{
    const auto visit = [](int number) {
        return page(u"https://x.org/film.php?visit=%1"_s.arg(number), ready,
                    {u"https://cdn.org/a.mp4?sig=%1"_s.arg(10000000 + number)});
    };
    RadarFind film = in_a_row(stream(u"https://cdn.org/a.mp4?sig=5d41402a"_s, u"https://x.org/"_s, ready));
    const RadarFind third_page = later(visit(3), 20s);
    EXPECT_EQ(verdicts({visit(1), film, third_page}), u"dss"_s) << "it may have another film";
    film.visits += RadarVisit{film.visits.first().page, std::chrono::steady_clock::time_point() + 1h + 23s};
    EXPECT_EQ(verdicts({visit(1), film, third_page}), u"dsd"_s);
}

} // namespace
