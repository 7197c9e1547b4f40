/*
 * Holds the engine to its rules for telling whether two things are one film: analysed pages by
 * their id, received files and playlists by a mark they share, a requested piece by the shorter
 * names it may go under, and one page read twice by what has changed on it. Each test walks a
 * table of pairs with the expected answer, and small helpers turn the short rows into what the
 * functions take. Ids and marks are only compared with each other, so their own form may change
 * without a change here. Many rows are near twins, one on either side of a rule.
 */
#include "engine/sameness/medium.h"
#include "tests/print.h"

#include <QJsonArray>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(MediumId, IsTheSitesOwnOrElseTheWholeAddress)
{
    // Type and title have defaults, so that only the rows about playlists need to give them.
    struct Page {
        QString extractor;
        QString id;
        QString address;
        QString type = u"video"_s;
        QString title = {};
    };
    // For Youtube the extractor and id settle it, whatever the address. With Generic or
    // HTML5MediaEmbed the id is a mere name such as "index" or "clip", so the address decides:
    // host, folder and query count, while http against https, the port 443 that https has anyway
    // and a fragment such as #t=5 do not. A number from Channels isn't enough either, as /news/55
    // and /sport/55 differ. A playlist is never the video that has its id, and two lists of one id
    // with different titles stay apart.
    const struct {
        const char *what;
        Page one;
        Page other;
        bool is_same;
    } cases[] = {
        {"two addresses of one film",
         {u"Youtube"_s, u"dQw4w9WgXcQ"_s, u"https://youtu.be/dQw4w9WgXcQ"_s},
         {u"Youtube"_s, u"dQw4w9WgXcQ"_s, u"https://www.youtube.com/watch?v=dQw4w9WgXcQ"_s},
         true},
        {"other sites may use the same id",
         {u"Vimeo"_s, u"76979871"_s, u"https://vimeo.com/76979871"_s},
         {u"Twitch"_s, u"76979871"_s, u"https://twitch.tv/videos/76979871"_s},
         false},
        {"a list that is named like a film",
         {u"Site"_s, u"summer"_s, u"https://x.org/summer"_s},
         {u"Site"_s, u"summer"_s, u"https://x.org/all/summer"_s, u"playlist"_s},
         false},
        {"the lists of one channel",
         {u"YoutubeTab"_s, u"UC0intLF"_s, u"https://x.org/@jo/videos"_s, u"playlist"_s, u"Jo - Videos"_s},
         {u"YoutubeTab"_s, u"UC0intLF"_s, u"https://x.org/@jo/shorts"_s, u"playlist"_s, u"Jo - Shorts"_s},
         false},
        {"two addresses of one list",
         {u"YoutubeTab"_s, u"PL0intLF"_s, u"https://x.org/playlist?list=PL0intLF"_s, u"playlist"_s, u"Jo"_s},
         {u"YoutubeTab"_s, u"PL0intLF"_s, u"https://x.org/watch?list=PL0intLF"_s, u"playlist"_s, u"Jo"_s},
         true},
        {"two pages of one list",
         {u"Site"_s, u"summer"_s, u"https://x.org/summer?page=1"_s, u"playlist"_s, u"Summer"_s},
         {u"Site"_s, u"summer"_s, u"https://x.org/summer?page=2"_s, u"playlist"_s, u"Summer"_s},
         false},
        {"the film is in the query",
         {u"HTML5MediaEmbed"_s, u"film-1"_s, u"https://x.org/film.php?v=1"_s},
         {u"HTML5MediaEmbed"_s, u"film-1"_s, u"https://x.org/film.php?v=2"_s},
         false},
        {"the film is in the folder",
         {u"Generic"_s, u"index"_s, u"https://x.org/alpha/index.html"_s},
         {u"Generic"_s, u"index"_s, u"https://x.org/beta/index.html"_s},
         false},
        {"the film is in the host",
         {u"Generic"_s, u"clip"_s, u"https://x.org/clip.mp4"_s},
         {u"Generic"_s, u"clip"_s, u"https://y.org/clip.mp4"_s},
         false},
        {"one address, written twice",
         {u"Generic"_s, u"clip"_s, u"https://x.org/clip.mp4"_s},
         {u"Generic"_s, u"clip"_s, u"https://x.org:443/clip.mp4#t=5"_s},
         true},
        {"typed once with http and once without",
         {u"Generic"_s, u"film"_s, u"http://x.org/film"_s},
         {u"Generic"_s, u"film"_s, u"https://x.org/film"_s},
         true},
        {"each channel counts from one",
         {u"Channels"_s, u"55"_s, u"https://x.org/news/55"_s},
         {u"Channels"_s, u"55"_s, u"https://x.org/sport/55"_s},
         false},
    };
    // Gives the id that a page has once it is analysed. Whatever isn't set here is equal for both
    // pages of a row, so two ids can differ only by what the row says.
    const auto id_of = [](const Page &page) {
        Tydl_meta_information information;
        // Tells this from the untouched information at the end of the test, which has to go
        // without an id.
        information.creation_timestamp = 1;
        information.extractor_key = page.extractor;
        information.id = page.id;
        information.webpage_url = page.address;
        information._type = page.type;
        information.title = page.title;
        return medium_id(information);
    };
    // The two ids are compared with each other and not with a text. The name of the row is printed
    // on failure, since the line number is the same for all of them.
    for (const auto &[what, one, other, is_same] : cases)
        EXPECT_EQ(id_of(one) == id_of(other), is_same) << what;
    // QString() also equals an empty string that isn't null, so this asks for emptiness only. Two
    // such ids would be equal to each other, hence an empty one has to be read as unknown and not
    // as a match.
    EXPECT_EQ(medium_id({}), QString()) << "nobody has looked yet";
}

TEST(MediumMarks, TellWhetherABrowserHasReceivedTheSame)
{
    // The first two addresses have one place, x.org/get.mp4, and differ in the query alone, as
    // when a link is signed again. The mirror has the same file name on another host and no query.
    const QString film = u"https://x.org/get.mp4?expires=1&sig=a"_s;
    const QString signed_anew = u"https://x.org/get.mp4?expires=2&sig=b"_s;
    const QString mirror = u"https://y.org/get.mp4"_s;
    // The two lists overlap in 3.ts only. That is enough for a live playlist that is fetched again
    // from its own place, but not for two finished ones, and not for live ones from different
    // hosts, which may just show the same advertisement.
    const QStringList pieces{u"https://x.org/1.ts"_s, u"https://x.org/2.ts"_s, u"https://x.org/3.ts"_s};
    const QStringList later{u"https://x.org/3.ts"_s, u"https://x.org/4.ts"_s};
    // Makes two pieces in succession: numbered(98) gives c-98-v1.ts and c-99-v1.ts, and with the
    // channel "1" it gives c1-98-v1.ts and c1-99-v1.ts. The 1 in "v1" stays as it is, so a name
    // has a number that counts and others that don't.
    const auto numbered = [](int first, const QString &channel = {}) {
        const QString name = u"https://x.org/c%1-%2-v1.ts"_s;
        return QStringList{name.arg(channel).arg(first), name.arg(channel).arg(first + 1)};
    };
    // With the validator "e1" and the length 5000 a file is known even on the mirror, and "e2"
    // makes it another at the very same address. Without a validator both place and length have to
    // agree, so 5001 bytes instead of 5000 are enough to part them. For live playlists without a
    // common piece the distance counts: from 98 to 200 is a pause, from 98 to 9000 is another
    // broadcast. A piece address with $Time$ in it is only a pattern and proves nothing. An empty
    // playlist has no mark to share, not even with itself.
    const struct {
        const char *what;
        MediumMarks one;
        MediumMarks other;
        bool is_same;
    } cases[] = {
        {"a file", marks_of_file(film, 5000, u"\"e1\""_s), marks_of_file(signed_anew, 5000, u"\"e1\""_s),
         true},
        {"a file that has changed", marks_of_file(film, 5000, u"\"e1\""_s),
         marks_of_file(film, 5000, u"\"e2\""_s), false},
        {"a file on a mirror", marks_of_file(film, 5000, u"\"e1\""_s),
         marks_of_file(mirror, 5000, u"\"e1\""_s), true},
        {"no validator, one place", marks_of_file(film, 5000, {}), marks_of_file(signed_anew, 5000, {}),
         true},
        {"no validator, another length", marks_of_file(film, 5000, {}), marks_of_file(signed_anew, 5001, {}),
         false},
        {"no validator, another place", marks_of_file(film, 5000, {}), marks_of_file(mirror, 5000, {}),
         false},
        {"a playlist", marks_of_playlist(film, pieces, false), marks_of_playlist(signed_anew, pieces, false),
         true},
        {"a playlist that moves", marks_of_playlist(film, pieces, false),
         marks_of_playlist(mirror, pieces, false), true},
        {"two manifests with one pattern", marks_of_playlist(film, {u"https://x.org/$Time$.m4s"_s}, false),
         marks_of_playlist(mirror, {u"https://x.org/$Time$.m4s"_s}, false), false},
        {"playlists that share a title sequence", marks_of_playlist(film, pieces, false),
         marks_of_playlist(signed_anew, later, false), false},
        {"a live one a moment later", marks_of_playlist(film, pieces, true),
         marks_of_playlist(signed_anew, later, true), true},
        {"a live one after a pause", marks_of_playlist(film, numbered(98), true),
         marks_of_playlist(signed_anew, numbered(200), true), true},
        {"a live one the next day", marks_of_playlist(film, numbered(98), true),
         marks_of_playlist(signed_anew, numbered(9000), true), false},
        {"two live channels of one script", marks_of_playlist(film, numbered(98, u"1"_s), true),
         marks_of_playlist(signed_anew, numbered(98, u"2"_s), true), false},
        {"two channels with the same advertisement", marks_of_playlist(film, pieces, true),
         marks_of_playlist(mirror, later, true), false},
        {"empty ones", marks_of_playlist(film, {}, false), marks_of_playlist(film, {}, false), false},
    };
    // Marks are asked for in one direction only, the earlier of a row first.
    for (const auto &[what, one, other, is_same] : cases)
        EXPECT_EQ(share_a_mark(one, other), is_same) << what;
}

// One request may have several names, and the test asks whether a certain one is among them. For
// 720.m3u8 and sound.m3u8 the parameters may be left off from the end, so "?film=1&t=5" is also
// known as "?film=1". The name without a query is missing for get.php?film=1&t=5, because every
// film of that script would then have the same one. An address without parameters is a name of its
// own.
TEST(NamesOfPart, AParameterBehindAScriptMayTellTheFilm)
{
    const struct {
        QString asked_for;
        QString named;
        bool is_part;
    } cases[] = {
        {u"https://x.org/720.m3u8?film=1&t=5"_s, u"https://x.org/720.m3u8?film=1"_s, true},
        {u"https://x.org/720.m3u8?film=2&t=5"_s, u"https://x.org/720.m3u8?film=1"_s, false},
        {u"https://x.org/sound.m3u8?t=5&u=6"_s, u"https://x.org/sound.m3u8"_s, true},
        {u"https://x.org/get.php?film=1&t=5"_s, u"https://x.org/get.php?film=1"_s, true},
        {u"https://x.org/get.php?film=1&t=5"_s, u"https://x.org/get.php"_s, false},
        {u"https://x.org/get.php"_s, u"https://x.org/get.php"_s, true},
        {u"https://x.org/film/5?t=5"_s, u"https://x.org/film/5"_s, false},
    };
    for (const auto &[asked_for, named, is_part] : cases)
        EXPECT_EQ(names_of_part(asked_for).contains(named), is_part) << asked_for.toStdString();
    // If each of the 100,000 ampersands gave a name that reaches up to it, the names would average
    // some 50,000 characters, which makes several gigabytes. The number of names must therefore
    // have a limit that doesn't depend on the address.
    const QString hostile = u"https://x.org/get.ts?"_s + QString(100'000, u'&');
    EXPECT_LT(names_of_part(hostile).size(), 100) << "or they would fill the memory";
}

// No single sign is enough by itself, unless the site tells the id of its films. Both readings are
// of the same page at different times.
TEST(ShowsAnotherFilm, GoesByWhatMostOfTheSignsSay)
{
    // A duration of 0 stands for an unknown one, and Generic with an empty id for a site that
    // doesn't name its films. Rows that leave them out are judged by title and file alone.
    struct Page {
        QString title;
        QString file;
        int duration = 0;
        QString extractor = u"Generic"_s;
        QString id = {};
        bool is_live = false;
    };
    // Goes through json_read, so that the address of the file arrives inside a list of formats, as
    // it does from yt-dlp. The file may have a folder or a query, since it is just put behind the
    // host.
    const auto read = [](const Page &page) {
        Tydl_meta_information information;
        information.json_read(
            {{u"id"_s, page.id},
             {u"title"_s, page.title},
             {u"duration"_s, page.duration},
             {u"extractor_key"_s, page.extractor},
             {u"is_live"_s, page.is_live},
             {u"formats"_s, QJsonArray{QJsonObject{{u"format_id"_s, u"0"_s},
                                                   {u"url"_s, u"https://x.org/"_s + page.file}}}}});
        return information;
    };
    // For the news the title stays, but file and duration (900, then 870) change, so two of three
    // signs speak for another film. With a better title only one of three does, and the film is
    // the same. Where no duration is known, Bob after Ann is enough though latest.mp4 stays, and
    // that is why the counter in "(1) Ann" must not pass for a new title. An equal id from Site
    // outweighs a new title, file and duration together, and a live stream may change title and
    // file as it goes on.
    const struct {
        const char *what;
        Page before;
        Page now;
        bool is_another;
    } cases[] = {
        {"nothing has changed", {u"Ann"_s, u"a.mp4"_s}, {u"Ann"_s, u"a.mp4"_s}, false},
        {"a new signature", {u"Ann"_s, u"a.mp4?s=9f86d081"_s}, {u"Ann"_s, u"a.mp4?s=60303ae2"_s}, false},
        {"a signature in the path", {u"Ann"_s, u"9f86/a.mp4"_s}, {u"Ann"_s, u"6030/a.mp4"_s}, false},
        {"a counter in the title", {u"Ann"_s, u"a.mp4"_s}, {u"(1) Ann"_s, u"a.mp4"_s}, false},
        {"another film", {u"Ann"_s, u"a.mp4"_s}, {u"Bob"_s, u"b.mp4"_s}, true},
        {"that is as long", {u"Ann"_s, u"a.mp4"_s, 60}, {u"Bob"_s, u"b.mp4"_s, 60}, true},
        {"today's news", {u"News"_s, u"3.mp4"_s, 900}, {u"News"_s, u"4.mp4"_s, 870}, true},
        {"the latest film", {u"Ann"_s, u"latest.mp4"_s}, {u"Bob"_s, u"latest.mp4"_s}, true},
        {"a film with a better title", {u"Ann"_s, u"a.mp4"_s, 60}, {u"Anna"_s, u"a.mp4"_s, 60}, false},
        {"a film that has grown", {u"Ann"_s, u"a.mp4"_s, 60}, {u"Ann"_s, u"a.mp4"_s, 90}, false},
        {"a site knows its films",
         {u"Ann"_s, u"a.mp4"_s, 60, u"Site"_s, u"1"_s},
         {u"Anna"_s, u"b.mp4"_s, 61, u"Site"_s, u"1"_s},
         false},
        {"yt-dlp has come to know the site",
         {u"Ann"_s, u"a.mp4"_s, 60, u"Generic"_s, u"a"_s},
         {u"Ann"_s, u"a.mp4"_s, 60, u"Site"_s, u"1"_s},
         false},
        {"a live stream goes on",
         {u"At 9"_s, u"9.m3u8"_s, 0, u"Generic"_s, {}, true},
         {u"At 10"_s, u"10.m3u8"_s, 0, u"Generic"_s, {}, true},
         false},
    };
    // The order matters to the reader of a row: the earlier reading goes first.
    for (const auto &[what, before, now, is_another] : cases)
        EXPECT_EQ(shows_another_film(read(before), read(now)), is_another) << what;
}

} // namespace
