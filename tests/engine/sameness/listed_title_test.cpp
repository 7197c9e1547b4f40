/*
 * Pins down how find_titles follows films from an earlier listing of a page to a later one. The
 * answer holds one number per old entry: its index in the new list, or -1 where it is gone or
 * can't be told for certain. The first test runs a table of small pages, which page_of builds as
 * JSON and passes through the metadata reader. The other two fill their entries by hand, since
 * they need site ids, playlist ids or feed names that page_of doesn't write.
 */
#include "engine/sameness/listed_title.h"
#include "tests/print.h"

#include <QJsonArray>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Only the address is required, so a row can say {a}. An empty title makes page_of number the
// film.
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
        // Counted before the append, so it is the place on the page from 1 up. A film put on top
        // shifts it: a is "Films (1)" in {a}, {b} but "Films (2)" in {c}, {a}, {b}.
        const QString number = QString::number(entries.size() + 1);
        const bool is_numbered = film.title.isEmpty();
        // Titled films all get the same id, "page", so neither kind of id identifies a film here.
        // The address is given only under formats.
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
    // In each row, places has as many numbers as before has films, and each number is an index
    // into now. In "signatures in the query", c now carries the signature a had, yet a is expected
    // at 1 and b at 2: the file name counts, not the signature.
    const struct {
        const char *what;
        // Similar titles and lengths help only while the address doesn't contradict them. Ann at
        // 60 seconds is still found at 61 when her file name is just a signature, but interview12
        // and interview13 stay apart though title and length agree.
        QList<Film> before;
        // The same address isn't enough either: a length going from 60 to 90, or a timestamp from
        // 100 to 200, makes it another film.
        QList<Film> now;
        // A tie gives -1, whether two new films fit one old one or two old ones fit one new.
        // Copies with the same address are no tie: they pair up in order, so {a}, {a} against {b},
        // {a}, {a} gives 1 and 2.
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
         {{a + "?s=9f86d081"_L1}, {b + "?s=60303ae2"_L1}},
         {{c + "?s=9f86d081"_L1}, {a + "?s=60303ae2"_L1}, {b + "?s=fd61a03a"_L1}},
         {1, 2}},
        {"signatures in the path, and another host",
         {{u"http://x/9f86d081884c7d65/a.mp4"_s}, {u"http://x/60303ae22b998861/b.mp4"_s}},
         {{u"http://y/fd61a03af4f77d87/b.mp4"_s}, {u"http://z/a4e624d686e03ed2/a.mp4"_s}},
         {1, 0}},
        {"the query names the film",
         {{u"http://x/get?id=1&s=9f86d081"_s}, {u"http://x/get?id=2&s=60303ae2"_s}},
         {{u"http://x/get?id=3&s=fd61a03a"_s}, {u"http://x/get?id=2&s=a4e624d6"_s}},
         {-1, 1}},
        {"that of the only one, too", {{u"http://x/get?id=1"_s}}, {{u"http://x/get?id=3"_s}}, {-1}},
        {"nothing but signatures tells them apart",
         {{u"http://x/9f86d081884c7d65/v.m3u8"_s}, {u"http://x/60303ae22b998861/v.m3u8"_s}},
         {{u"http://x/fd61a03af4f77d87/v.m3u8"_s}, {u"http://x/a4e624d686e03ed2/v.m3u8"_s}},
         {-1, -1}},
        {"films that are all called alike",
         {{u"http://x/05/ann/720p.mp4"_s}, {u"http://x/06/bob/720p.mp4"_s}},
         {{u"http://x/05/cid/720p.mp4"_s}, {u"http://x/06/bob/720p.mp4"_s}},
         {-1, 1}},
        {"the only one, too", {{u"http://x/ann/720p.mp4"_s}}, {{u"http://x/cid/720p.mp4"_s}}, {-1}},
        {"a signature in place of the name",
         {{u"http://x/9f86d081884c7d65.webm"_s, u"Ann"_s, 60},
          {u"http://x/60303ae22b998861.webm"_s, u"Bob"_s, 0, 7}},
         {{u"http://x/fd61a03af4f77d87.webm"_s, u"Bob"_s, 0, 7},
          {u"http://x/a4e624d686e03ed2.webm"_s, u"Ann"_s, 61}},
         {1, 0}},
        {"two are as much like it",
         {{u"http://x/9f86d081884c7d65.webm"_s, u"Ann"_s, 60}},
         {{u"http://x/60303ae22b998861.webm"_s, u"Ann"_s, 60},
          {u"http://x/fd61a03af4f77d87.webm"_s, u"Ann"_s, 60}},
         {-1}},
        {"two that one is as much like",
         {{u"http://x/9f86d081884c7d65.webm"_s, u"Ann"_s, 60},
          {u"http://x/60303ae22b998861.webm"_s, u"Ann"_s, 60}},
         {{u"http://x/fd61a03af4f77d87.webm"_s, u"Ann"_s, 60}},
         {-1, -1}},
        {"a signature for each visit, and a playlist that is called after it",
         {{u"http://x/ann/9f86d081884c7d65/chunklist_w12345.m3u8"_s, u"Ann"_s, 60}},
         {{u"http://x/ann/60303ae22b998861/chunklist_w67890.m3u8"_s, u"Ann"_s, 60}},
         {0}},
        {"the neighbour has that title and that length, but another file",
         {{u"http://x/interview12.mp3"_s, u"Interview"_s, 60}},
         {{u"http://x/interview13.mp3"_s, u"Interview"_s, 60}},
         {-1}},
        {"or another folder",
         {{u"http://x/ann/720p.mp4"_s, u"Interview"_s, 60, 100}},
         {{u"http://x/bob/720p.mp4"_s, u"Interview"_s, 60, 100}},
         {-1}},
        {"or another number for a name",
         {{u"http://x/20567.mp3"_s, u"Weather"_s, 60},
          {u"http://x/48213/media.mp3"_s, u"Traffic"_s, 60},
          {u"http://x/talk/567.mp3"_s, u"Talk"_s, 60}},
         {{u"http://x/20571.mp3"_s, u"Weather"_s, 60},
          {u"http://x/48219/media.mp3"_s, u"Traffic"_s, 60},
          {u"http://x/talk/571.mp3"_s, u"Talk"_s, 60}},
         {-1, -1, -1}},
        {"today's news", {{a, u"News"_s, 0, 100}}, {{a, u"News"_s, 0, 200}}, {-1}},
        {"today's news, in today's folder",
         {{u"http://x/2026/05/03/news.mp4"_s, u"News"_s, 900}},
         {{u"http://x/2026/05/04/news.mp4"_s, u"News"_s, 900}},
         {-1}},
        {"the film has been made anew", {{a, u"Ann"_s, 60}}, {{a, u"Ann"_s, 90}}, {-1}},
        {"the page shows one film twice", {{a}, {a}}, {{b}, {a}, {a}}, {1, 2}},
        {"nothing is left", {{a}}, {}, {-1}},
    };
    // A failed row doesn't stop the loop, so its description is printed to tell which one it was.
    for (const auto &[what, before, now, places] : cases)
        EXPECT_EQ(find_titles(page_of(before), page_of(now)), places) << what;
}

TEST(FindTitles, TakesTheWordOfASiteForItsIds)
{
    // The title is a view count made from the place in the list, so it misleads: "0 views" belongs
    // to a before and to c now. Only the id leads a to 1, and b, whose id is gone, to -1.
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

    // Here the id is the playlist id plus the place, so it moves when a file goes. File 3 is 9-3
    // before and 9-2 now, while 9-2 used to be file 2. Going by ids would give 0, 1, -1; the m in
    // the query gives the expected 0, -1, 1.
    const auto numbered = [](const QStringList &files) { // "9-2" is the second on page 9
        QList<Tydl_playlist_entry> entries;
        for (const QString &file : files)
            entries += {.url = u"http://x/file?h=9&m="_s + file,
                        .id = u"9-%1"_s.arg(entries.size() + 1),
                        .ie_key = u"Site"_s,
                        .document = {{u"playlist_id"_s, u"9"_s}}};
        return entries;
    };
    EXPECT_EQ(find_titles(numbered({u"1"_s, u"2"_s, u"3"_s}), numbered({u"1"_s, u"3"_s})),
              (QList<qsizetype>{0, -1, 1}));
}

// As yt-dlp prints the episodes of a feed.
TEST(FindTitles, AFeedTellsItsEpisodesByNamesOfTheirOwn)
{
    // The guid travels in the fragment of the address, as the force_videoid of a small
    // percent-encoded JSON object. It is encoded itself, so that a guid which is an address can't
    // break the quotes or the fragment. No id is set.
    const auto episode = [](const QString &address, const QByteArray &guid) {
        const QString note = u"#__youtubedl_smuggle=%7B%22force_videoid%22%3A+%22"_s +
                             QString::fromLatin1(guid.toPercentEncoding()) + u"%22%7D"_s;
        return Tydl_playlist_entry{.url = address + note,
                                   .ie_key = u"Generic"_s,
                                   .title = u"Weather"_s,
                                   .has_own_title = true,
                                   ._type = u"url_transparent"_s,
                                   .duration = 60};
    };
    // The two addresses differ only in s, and title and duration are the same for all episodes,
    // which leaves the guid to decide between the first two expectations.
    const QString before = u"http://x/media.mp3?s=1"_s;
    const QString now = u"http://x/media.mp3?s=2"_s;
    EXPECT_EQ(find_titles({episode(before, "7")}, {episode(now, "8")}), QList<qsizetype>{-1});
    EXPECT_EQ(find_titles({episode(before, "7")}, {episode(now, "7")}), QList<qsizetype>{0});
    // These guids differ as well, in s=1 and s=2, but being addresses they are no proof of two
    // episodes, so the match stands where 7 against 8 had none.
    EXPECT_EQ(find_titles({episode(before, before.toLatin1())}, {episode(now, now.toLatin1())}),
              QList<qsizetype>{0})
        << "which may be no more than an address";
}

} // namespace
