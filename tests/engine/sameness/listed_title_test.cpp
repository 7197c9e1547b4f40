#include "engine/sameness/listed_title.h"
#include "tests/print.h"

#include <QJsonArray>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Film {
    QString address;
    QString title = {};
    int duration = 0;
    qint64 timestamp = 0;
};

// As yt-dlp prints the players of a page. Those without a title of their own it numbers.
QList<Tydl_playlist_entry> page_of(const QList<Film> &films)
{
    QJsonArray entries;
    for (const Film &film : films) {
        const QString number = QString::number(entries.size() + 1);
        const bool is_numbered = film.title.isEmpty();
        entries += QJsonObject{{u"id"_s, is_numbered ? u"page-"_s + number : u"page"_s},
                               {u"title"_s, is_numbered ? u"Films (%1)"_s.arg(number) : film.title},
                               {u"extractor_key"_s, is_numbered ? u"HTML5MediaEmbed"_s : u"Generic"_s},
                               {u"duration"_s, film.duration},
                               {u"timestamp"_s, film.timestamp},
                               {u"formats"_s, QJsonArray{QJsonObject{{u"url"_s, film.address}}}}};
    }
    Tydl_meta_information page;
    page.json_read({{u"entries"_s, entries}});
    return page.entries;
}

TEST(FindTitles, KnowsThemByWhatTheyAre)
{
    const QString a = u"http://x/a.mp4"_s;
    const QString b = u"http://x/b.mp4"_s;
    const QString c = u"http://x/c.mp4"_s;
    const struct {
        const char *what;
        QList<Film> before;
        QList<Film> now;
        QList<qsizetype> places;
    } cases[] = {
        {"a new one on top, of which yt-dlp makes number 1", {{a}, {b}}, {{c}, {a}, {b}}, {1, 2}},
        {"one is gone, and another in its place", {{a}, {b}}, {{c}, {b}}, {-1, 1}},
        {"only a new one is left", {{a}}, {{b}}, {-1}},
        {"two of one name", {{a, u"Intro"_s}, {b, u"Intro"_s}}, {{b, u"Intro"_s}, {a, u"Intro"_s}}, {1, 0}},
        {"of two of one name one is gone", {{a, u"Intro"_s}, {b, u"Intro"_s}}, {{b, u"Intro"_s}}, {-1, 0}},
        {"equal durations",
         {{a, u"Ann"_s, 60}, {b, u"Bob"_s, 60}},
         {{c, u"Cid"_s, 60}, {b, u"Bob"_s, 60}},
         {-1, 1}},
        {"signatures in the query",
         {{a + "?s=1&e=5"_L1}, {b + "?s=2&e=5"_L1}},
         {{c + "?s=1&e=7"_L1}, {a + "?s=2&e=7"_L1}, {b + "?s=3&e=7"_L1}},
         {1, 2}},
        {"signatures in the path, and another host",
         {{u"http://x/s1/a.mp4"_s}, {u"http://x/s2/b.mp4"_s}},
         {{u"http://y/s3/b.mp4"_s}, {u"http://z/s4/a.mp4"_s}},
         {1, 0}},
        {"the query names the film",
         {{u"http://x/get?id=1&s=1"_s}, {u"http://x/get?id=2&s=2"_s}},
         {{u"http://x/get?id=3&s=3"_s}, {u"http://x/get?id=2&s=4"_s}, {u"http://x/get?id=4&s=5"_s}},
         {-1, 1}},
        {"nothing but signatures tells them apart",
         {{u"http://x/s1/v.m3u8"_s}, {u"http://x/s2/v.m3u8"_s}},
         {{u"http://x/s3/v.m3u8"_s}, {u"http://x/s4/v.m3u8"_s}},
         {-1, -1}},
        {"a signature in place of the name",
         {{u"http://x/s1.mp4"_s, u"Ann"_s, 60}, {u"http://x/s2.mp4"_s, u"Bob"_s, 0, 7}},
         {{u"http://x/s3.mp4"_s, u"Bob"_s, 0, 7}, {u"http://x/s4.mp4"_s, u"Ann"_s, 61}},
         {1, 0}},
        {"today's news", {{a, u"News"_s, 0, 100}}, {{a, u"News"_s, 0, 200}}, {-1}},
        {"today's news, in today's folder",
         {{u"http://x/2026/05/03/news.mp4"_s, u"News"_s}},
         {{u"http://x/2026/05/04/news.mp4"_s, u"News"_s}},
         {-1}},
        {"the film has been made anew", {{a, u"Ann"_s, 60}}, {{a, u"Ann"_s, 90}}, {-1}},
        {"the page shows one film twice", {{a}, {a}}, {{b}, {a}, {a}}, {1, 2}},
        {"nothing is left", {{a}}, {}, {-1}},
    };
    for (const auto &[what, before, now, places] : cases)
        EXPECT_EQ(find_titles(page_of(before), page_of(now)), places) << what;
}

TEST(FindTitles, TakesTheWordOfASiteForItsIds)
{
    const auto list = [](const QStringList &ids) {
        QList<Tydl_playlist_entry> entries;
        for (const QString &id : ids)
            entries += {.id = id,
                        .ie_key = u"Site"_s,
                        .title = u"%1 views"_s.arg(entries.size()),
                        .has_own_title = true};
        return entries;
    };
    EXPECT_EQ(find_titles(list({u"a"_s, u"b"_s}), list({u"c"_s, u"a"_s})), (QList<qsizetype>{1, -1}));
}

} // namespace
