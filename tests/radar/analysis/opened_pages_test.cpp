/*
 * Checks how titles and addresses are read from pages, and to which opened page a stream is
 * ascribed. The first tests read HTML directly; the others feed OpenedPages through the Browsing
 * fixture and ask it for the context of a stream. Requests are ordered by a running id and by a
 * clock that moves on one second with each open, so the order of calls in a test is its scenario.
 * Pages opened there take their path as title: "/1" means that page was chosen, while a bare host
 * such as "a.org" means that no single page was.
 */
#include "core/text/addresses.h"
#include "radar/analysis/opened_pages.h"
#include "radar/analysis/traffic_analysis.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

TEST(OpenedPages, APageTellsItsTitle)
{
    // Runs of white space shrink to one space, and the title inside the svg does not replace the
    // first. A filled og:title goes before the title element, an empty one does not. The byte F8
    // becomes ø by the charset that the page declares.
    const struct {
        QByteArray html;
        QString title;
    } cases[] = {
        {"<html><TITLE lang=en>\n Two  Roads &amp; a River </TITLE><svg><title>Play</title>",
         u"Two Roads & a River"_s},
        {"<title>Kino - Waves</title><meta content='Ada&#39;s \"Waves\"' property='og:title'/>",
         u"Ada's \"Waves\""_s},
        {"<title>Kino</title><meta property=\"og:title\" content=\"\">", u"Kino"_s},
        {"<meta charset=iso-8859-1><title>Troms\xF8</title>", u"Tromsø"_s},
        {"<p>Nothing", u""_s},
    };
    for (const auto &[html, title] : cases)
        EXPECT_EQ(analyse_peeked_data({.digtype = DigType::page}, html).page.title, title);
}

TEST(OpenedPages, APageNamesAddressesInManyWays)
{
    const QString film = u"https://cdn.org/1/master.m3u8?a=1&b=2"_s;
    for (const QString &text : {
             uR"(<video data-hls="https://cdn.org/1/master.m3u8?a=1&amp;b=2">)"_s,
             uR"(<video data-hls=//cdn.org/1/master.m3u8?a=1&b=2>)"_s,
             uR"({"hls": "https:\/\/cdn.org\/1\/master.m3u8?a=1&b=2"})"_s,
             uR"({"hls":"https:\u002F\u002Fcdn.org\u002F1\u002Fmaster.m3u8?a\u003d1\u0026b=2"})"_s,
             uR"({"hls":"https:\\u002f\\/cdn.org\/\u0031\/master.m3u8?a=1&b=2"})"_s,
             uR"({"hls":"https:\/\/cdn.org\/1\/master.m3u8?a=1\u0026amp;b=2"})"_s,
             uR"(push([1,"{\"hls\":\"https://cdn.org/1/master.m3u8?a=1\\u0026b=2\"}"]))"_s,
         }) {
        const PageContent page = read_addresses(QUrl(u"https://a.org/1"_s), text);
        EXPECT_TRUE(page.addresses.contains(address_mark(film))) << qPrintable(text);
        EXPECT_EQ(page.playlists, QStringList{film});
    }
    // A path without a host is completed from the address of the page.
    EXPECT_EQ(read_addresses(QUrl(u"https://a.org/1"_s), u"<a href='/get/1.m3u8'>"_s).playlists,
              QStringList{u"https://a.org/get/1.m3u8"_s});
}

TEST(OpenedPages, WhatAVisitorHasWrittenNamesNothing)
{
    const QString film = u"https://a.org/1.m3u8"_s;
    const auto named = [&](const QString &html) {
        return read_page(QUrl(u"https://a.org/x"_s), html.arg(film)).playlists;
    };
    // Text that is merely shown names nothing, even when it looks like markup once unescaped. The
    // > inside a quoted title does not end its tag, and a lone < in "5 < 6" does not begin one.
    for (const QString &html : {u"<p>%1</p>"_s, u"<i title='>'>&lt;video src=\"%1\"&gt;"_s, u"5 < 6 \"%1\""_s,
                                u"<script>x</script>file: '%1'<br>"_s, u"<title>%1</title>%1"_s})
        EXPECT_TRUE(named(html).isEmpty()) << qPrintable(html);
    // Attributes, scripts, noscript and comments do count. The apostrophe in "it's" must not open
    // a quotation that swallows the tag behind it, and a tag cut off by the end of the text is
    // still read.
    for (const QString &html :
         {u"<video title='a > b' src='%1'>"_s, u"<VIDEO\nsrc=%1>"_s, u"<p>it's</p><video src=%1"_s,
          u"<script>if (a < b) play('%1')</script>"_s, u"<noscript>%1</noscript>"_s, u"<!-- %1 -->"_s})
        EXPECT_EQ(named(html), QStringList{film}) << qPrintable(html);
}

// Pages and streams in the order in which the browser asks for them, each second one.
class Browsing : public testing::Test {
protected:
    // Raises the id and the clock, then reports the page. What a script opens or a part asks for
    // brings no text of its own, so such a page has no title from here. Afterwards id_ is the id
    // of this page, which tests use to add more to it.
    void open(const char *address, const char *from = "", OpenedPage::How how = OpenedPage::by_user,
              const QSet<quint64> &names = {})
    {
        now_ += 1s;
        pages_.take({.id = ++id_,
                     .address = QUrl(QString::fromUtf8(address)),
                     .opened_from = QUrl(QString::fromUtf8(from)),
                     .how = how,
                     .time = now_});
        if (how != OpenedPage::by_script && how != OpenedPage::by_part)
            pages_.take_text(id_, {QUrl(QString::fromUtf8(address)).path(), names},
                             {{QString::fromUtf8(address), u"text/html"_s, "text"}});
    }

    // A stream takes the next id but leaves the clock alone, so it plays in the same second as the
    // page opened last. Calls without marks give nothing by which to recognise the stream later.
    FindContext meet(const char *referrer, const char *address = "https://cdn.org/get",
                     const MediumMarks &marks = {}, const ReceivedTexts &texts = {})
    {
        return pages_.context_of(++id_, QString::fromUtf8(address), QUrl(QString::fromUtf8(referrer)), marks,
                                 texts);
    }
    QString play(const char *referrer, const char *address = "https://cdn.org/get")
    {
        return meet(referrer, address).title;
    }

    OpenedPages pages_;
    quint32 id_ = 0;
    // Starts an hour after zero, so that no opened page has the default time, which stands for a
    // visit whose beginning is unknown.
    std::chrono::steady_clock::time_point now_{1h};
};

TEST_F(Browsing, AStreamIsCalledAsThePageThatPlaysIt)
{
    open("https://a.org/list");
    open("https://a.org/1", "https://a.org/list");
    EXPECT_EQ(play("https://a.org/"), u"/1"_s);
    EXPECT_EQ(play("https://a.org/"), u"/1"_s) << "the film after the advertisement";
    open("https://a.org/2", "https://a.org/list"); // after a step back
    EXPECT_EQ(play("https://a.org/"), u"/2"_s);
    EXPECT_EQ(play("https://a.org/1"), u"/1"_s);
    // No page of b.org is known, so its host serves as title. Without a referrer the host of the
    // stream does.
    EXPECT_EQ(play("https://b.org/"), u"b.org"_s);
    EXPECT_EQ(play(""), u"cdn.org"_s);

    // The script only drops the query. Its page has no text, so the title can come only from the
    // page opened before it.
    open("https://news.org/clip?ref=mail");
    open("https://news.org/clip", "", OpenedPage::by_script);
    EXPECT_EQ(play("https://news.org/clip"), u"/clip"_s);

    // Both pages name the film and differ only in the query, so they are taken for one page rather
    // than for a doubt between two.
    const QSet<quint64> film{address_mark(u"https://cdn.org/get"_s)};
    open("https://press.org/film?utm_source=mail", "", OpenedPage::by_user, film);
    open("https://press.org/film", "", OpenedPage::by_user, film);
    EXPECT_EQ(play("https://press.org/"), u"/film"_s);

    // Here the query does tell pages apart. Both have the title /index.php, so the address of the
    // visit is compared instead.
    open("https://club.org/index.php?film=7", "", OpenedPage::by_user, film);
    open("https://club.org/index.php");
    open("https://club.org/index.php", "", OpenedPage::by_script);
    EXPECT_EQ(meet("https://club.org/").visit.document.query(), u"film=7"_s) << "another page of that script";

    // A stream in a frame is called as the page around the frame.
    open("https://blog.org/trip");
    open("https://embed.org/e/7", "https://blog.org/", OpenedPage::in_frame);
    EXPECT_EQ(play("https://embed.org/"), u"/trip"_s);

    open("https://home.org/");
    // Following every possible chain of parents would multiply the work with each further frame,
    // so this also checks that the search stays short.
    for (int frame = 0; frame < 100; ++frame) // any of which may lie in any earlier one
        open("https://home.org/advert", "https://home.org/", OpenedPage::in_frame);
    EXPECT_EQ(play("https://home.org/"), u"/"_s);
}

TEST_F(Browsing, InDoubtItIsCalledAsItsSite)
{
    // Neither page led to the other and they are a second apart, so the site is named. A telling
    // part of the stream's address is added: "waves" is, "hls" and "720p" are not.
    open("https://a.org/1");
    open("https://a.org/2");
    EXPECT_EQ(play("https://a.org/"), u"a.org"_s) << "either may have begun first";
    EXPECT_EQ(play("https://a.org/", "https://cdn.org/waves/hls/720p.m3u8"), u"a.org - waves"_s);
    EXPECT_EQ(play("https://a.org/", "https://cdn.org/2/master.m3u8"), u"/2"_s)
        << "it is called like the page";
    // JSON within an attribute, so both the escaped slashes and the entity have to be undone
    // before the address matches.
    const QSet<quint64> names =
        read_page({}, uR"(<a data='{"file":"https:\/\/cdn.org\/get?a&amp;b"}'>)"_s).addresses;
    // This page names get?a&b and not the plain get, so the plain one stays in doubt.
    open("https://a.org/2b", "", OpenedPage::by_user, names);
    EXPECT_EQ(play("https://a.org/"), u"a.org"_s);
    EXPECT_EQ(play("https://a.org/", "https://cdn.org/get?a&b"), u"/2b"_s);
    // After a minute the earlier pages no longer compete with the new one.
    now_ += 1min;
    open("https://a.org/3");
    EXPECT_EQ(play("https://a.org/"), u"/3"_s);

    open("https://app.org/4");
    EXPECT_EQ(play("https://app.org/"), u"/4"_s);
    // The page gets no title of its own: "Sign in" arrives under its id but without any received
    // text, and is not taken. An answer from the site's own interface then supplies "Waves".
    open("https://app.org/5", "", OpenedPage::by_script);
    pages_.take_text(id_, {u"Sign in"_s}, {}); // which its script has fetched
    EXPECT_EQ(play("https://app.org/"), u"app.org"_s);
    pages_.told.take(u"app.org"_s,
                     Titles::in_answer(QUrl(u"https://app.org/api/5"_s), uR"({"title": "Waves"})"_s));
    EXPECT_EQ(play("https://app.org/"), u"Waves"_s);

    // The name of a file may change the title: 01-nocturne leaves it empty, a bare 02 is added to
    // that of the page, and final-cut-web or prog_index adds nothing.
    open("https://music.org/album");
    EXPECT_EQ(play("https://music.org/album", "https://music.org/01-nocturne.mp3"), u""_s);
    EXPECT_EQ(play("https://music.org/album", "https://music.org/02.mp3"), u"/album - 02"_s);
    EXPECT_EQ(play("https://music.org/album", "https://music.org/final-cut-web.mp4"), u"/album"_s);
    EXPECT_EQ(play("https://music.org/album", "https://music.org/big-wave/prog_index.m3u8"), u"/album"_s);
}

// Two tabs of one site, or a look at the next page and Back.
TEST_F(Browsing, WhoNamesAFilmIsItsPageWhateverWasOpenedSince)
{
    const auto film = [](int number) { return u"https://cdn.org/get?film=%1"_s.arg(number); };
    // Page 2 names films 2 and 3, for example, so film 2 is also named by page 1 and film 3 by
    // page 3 as its own.
    const auto named = [&](int number) {
        return QSet<quint64>{address_mark(film(number)), address_mark(film(number + 1))}; // the next one, too
    };
    // The number is also the mark of the film, so asking twice for one film is recognised as the
    // same film.
    const auto title_of = [&](int number) {
        return meet("https://a.org/", film(number).toUtf8(), {quint64(number)});
    };
    open("https://a.org/3", "", OpenedPage::by_user, named(3));
    open("https://a.org/1", "", OpenedPage::by_user, named(1));
    open("https://a.org/2", "https://a.org/1", OpenedPage::by_user, named(2));
    // This id is taken while /2 is the latest page, and its answer is handed in only after /8 and
    // /9 were opened. The id, not the moment of the answer, ties film 7 to /2.
    const qint64 answer = ++id_;
    now_ += 1min;
    open("https://a.org/8");
    open("https://a.org/9");
    pages_.take_addresses(answer, QUrl(u"https://api.a.org/films/2"_s), QUrl(u"https://a.org/"_s),
                          {.addresses = {address_mark(film(7))}}, false);
    // Each film goes to the page that names it first and not as the next one, although two newer
    // pages are open.
    for (const int number : {1, 2, 3}) {
        EXPECT_EQ(title_of(number).title, u"/%1"_s.arg(number));
        EXPECT_EQ(title_of(number).title_source, TitleSource::own_page);
    }
    EXPECT_EQ(title_of(7).title, u"/2"_s) << "as its script was told";
    EXPECT_EQ(title_of(4).title, u"/3"_s) << "whose page nobody has opened yet";
    EXPECT_EQ(title_of(4).title_source, TitleSource::any_page);
    EXPECT_EQ(title_of(5).title, u"a.org"_s) << "nobody names it";
}

TEST_F(Browsing, AnAdvertisementIsNotTheFilmOfItsPage)
{
    const QSet<quint64> film{address_mark(u"https://cdn.org/get"_s)};
    // Both pages name the film, so /2 has to win it as its own while /1 has it merely as the next.
    open("https://a.org/1", "", OpenedPage::by_user, film); // as its next one
    open("https://a.org/2", "https://a.org/1", OpenedPage::by_user,
         film + QSet{address_mark(u"https://ads.net/named"_s)});
    // This spot is named by nobody and plays first. It must not use up the place of the film on
    // its page.
    meet("https://a.org/", "https://ads.net/spot", {99});
    // The page does name this one, but it lasts only 20 seconds and the film is still to come, so
    // it is not the page's own.
    const FindContext named =
        pages_.context_of(++id_, u"https://ads.net/named"_s, QUrl(u"https://a.org/"_s), {98}, {}, 20);
    EXPECT_FALSE(named.is_own);
    EXPECT_EQ(meet("https://a.org/", "https://cdn.org/get", {2}).title, u"/2"_s);
}

TEST_F(Browsing, AShortFilmIsThatOfItsPageUnlessAMuchLongerOneFollows)
{
    // The mark is made from the address, so a film asked for again with another length is still
    // the same film.
    const auto play_for = [&](const char *film, double length) {
        return pages_
            .context_of(++id_, QString::fromUtf8(film), QUrl(u"https://a.org/"_s), {qHash(QByteArray(film))},
                        {}, length)
            .title;
    };
    const auto named = [](const char *film, const char *next) {
        return QSet{address_mark(QString::fromUtf8(film)), address_mark(QString::fromUtf8(next))};
    };
    open("https://a.org/1", "", OpenedPage::by_user, named("https://cdn.org/a", "https://cdn.org/b"));
    open("https://a.org/2", "", OpenedPage::by_user, named("https://cdn.org/b", "https://cdn.org/c"));
    // Only /1 names the first film. The second is named by both pages: at 500 seconds it makes the
    // one of 40 look like an advertisement, so /1 may still be waiting for its film and no title
    // is given. At 50 the first was a film in its own right, and the second falls to /2.
    EXPECT_EQ(play_for("https://cdn.org/a", 40), u"/1"_s);
    EXPECT_EQ(play_for("https://cdn.org/b", 500), QString()) << "of either, after an advertisement";
    EXPECT_EQ(play_for("https://cdn.org/b", 50), u"/2"_s);
}

// A course has all its films in each page.
TEST_F(Browsing, OfPagesThatNameAllFilmsEachKeepsItsOwn)
{
    // The last part of the address is the same for all films, so only the folder tells them apart.
    const auto film = [](const char *name) { return "https://cdn.org/" + QByteArray(name) + "/master.m3u8"; };
    QSet<quint64> films;
    for (const char *name : {"wind", "rain", "snow"})
        films += address_mark(QString::fromUtf8(film(name)));
    const auto page_of = [&](const char *name) {
        return meet("https://a.org/", film(name), {qHash(QByteArray(name))}).title;
    };
    // All three pages name all three films, so being named decides nothing. What a page has
    // played, what it is called and which page is still without a film decide instead.
    open("https://a.org/1", "", OpenedPage::by_user, films);
    EXPECT_EQ(page_of("wind"), u"/1"_s);
    open("https://a.org/rain", "", OpenedPage::by_user, films);
    open("https://a.org/3", "", OpenedPage::by_user, films);
    EXPECT_EQ(page_of("wind"), u"/1"_s) << "which has played it";
    EXPECT_EQ(page_of("rain"), u"/rain"_s) << "which is called like it";
    EXPECT_EQ(page_of("snow"), u"/3"_s) << "which has played no other";
    // Opening the page anew moves its film to the new visit, whose time is the present one.
    open("https://a.org/1", "", OpenedPage::by_user, films);
    EXPECT_EQ(meet("https://a.org/", film("wind"), {qHash(QByteArray("wind"))}).visit.opened, now_);

    // The second page was opened from the first, so one tab holds both and /2 is the current page.
    open("https://b.org/1", "", OpenedPage::by_user, films);
    open("https://b.org/2", "https://b.org/1", OpenedPage::by_user, films);
    EXPECT_EQ(play("https://b.org/", film("wind")), u"/2"_s) << "the tab has gone on";
    // Nothing led to this page, so it counts as another tab. Now /2 and /3 are both possible, and
    // the site is named with the folder of the film.
    open("https://b.org/3", "", OpenedPage::by_user, films);
    EXPECT_EQ(play("https://b.org/", film("rain")), u"b.org - rain"_s) << "either tab may play it";
    open("https://b.org/comments", "https://b.org/3", OpenedPage::in_frame);
    EXPECT_EQ(play("https://b.org/", film("rain")), u"b.org - rain"_s) << "a frame tells nothing";
    open("https://b.org/3", "", OpenedPage::by_user, films);
    EXPECT_EQ(play("https://b.org/", film("rain")), u"b.org - rain"_s) << "nor does a reload";
}

TEST_F(Browsing, WhatWasFetchedAheadIsOpenOnceItAsksForSomethingOrItsFilmPlays)
{
    // The title is the full address here, so that in the expectations these pages differ from
    // those that open has reported with a path.
    const auto fetch_ahead = [this](const QString &page, const char *film) {
        pages_.take({.id = ++id_, .address = QUrl(page), .time = now_, .is_ahead = true});
        pages_.take_text(id_, {page, {address_mark(QString::fromUtf8(film))}}, {{page, {}, "text"}});
    };
    open("https://a.org/list");
    fetch_ahead(u"https://a.org/1"_s, "https://cdn.org/1");
    fetch_ahead(u"https://a.org/2"_s, "https://cdn.org/2");
    fetch_ahead(u"https://a.org/3"_s, "https://cdn.org/3");
    fetch_ahead(u"https://a.org/4"_s, "https://cdn.org/4");
    fetch_ahead(u"https://a.org/4"_s, "https://cdn.org/4"); // for another list
    // None of the pages fetched ahead is open yet, so the stream belongs to the list. A film that
    // one of them names opens that page, and that page alone.
    EXPECT_EQ(play("https://a.org/", "https://cdn.org/get"), u"/list"_s);
    EXPECT_EQ(play("https://a.org/", "https://cdn.org/1"), u"https://a.org/1"_s);
    EXPECT_EQ(play("https://a.org/", "https://cdn.org/4"), u"https://a.org/4"_s);
    EXPECT_TRUE(pages_.is_open(QUrl(u"https://a.org/1"_s)));
    EXPECT_FALSE(pages_.is_open(QUrl(u"https://a.org/2"_s)));
    // The address is that of the page whose icon is asked for, and this request is enough to make
    // it open. Its text, received ahead, is kept.
    open("https://a.org/2", "", OpenedPage::by_part); // its icon
    open("https://a.org/style.css", "", OpenedPage::by_part);
    EXPECT_TRUE(pages_.is_open(QUrl(u"https://a.org/2"_s)));
    EXPECT_EQ(meet("", "https://a.org/2").texts.size(), 1);
    now_ += 1min;
    // The script opens the page without a text, so the title comes from the one fetched ahead.
    open("https://a.org/2", "", OpenedPage::by_script);
    EXPECT_EQ(play("https://a.org/2", "https://cdn.org/get"), u"https://a.org/2"_s);
    // So many pages push out the older ones. A page that was fetched ahead and then forgotten must
    // not pass for an open one.
    for (int page = 0; page < 300; ++page)
        open(u"https://a.org/list/%1"_s.arg(page).toLatin1());
    EXPECT_FALSE(pages_.is_open(QUrl(u"https://a.org/3"_s))) << "also once it is forgotten";
}

TEST_F(Browsing, APageThatTheBrowserHasKeptIsAskedForItsTextOnceSomethingPlaysThere)
{
    const QUrl page(u"https://a.org/1"_s);
    const QUrl frame(u"https://embed.org/e/7"_s);
    const QUrl site(u"https://embed.org/"_s);
    open("https://a.org/other");
    // The browser had these two in its own store, so no text of theirs has passed by and both
    // count as unread.
    pages_.take({.id = ++id_, .address = page, .time = now_, .is_kept = true});
    pages_.take({.id = ++id_,
                 .address = frame,
                 .opened_from = page,
                 .how = OpenedPage::in_frame,
                 .time = now_,
                 .is_kept = true});
    EXPECT_EQ(pages_.unread_pages(id_ + 1, site).size(), 2) << "the frame, and the page around it";
    const ReceivedTexts text{{page.toString(), {}, "text"}};
    // The last argument makes the difference: with it the text changes nothing, and without it the
    // same address is read. The texts come under new ids, so they are matched by address.
    pages_.take_text(++id_, {u"Home"_s}, text, true);
    EXPECT_EQ(pages_.unread_pages(id_ + 1, site).size(), 2) << "another server has that name by now";
    pages_.take_text(++id_, {u"Waves"_s}, text);
    // The frame is still unread, but the title of the page around it is enough for the stream.
    EXPECT_EQ(pages_.unread_pages(id_ + 1, site).size(), 1);
    EXPECT_EQ(play("https://embed.org/"), u"Waves"_s);
}

TEST_F(Browsing, APlayerThatAsksAgainStaysOnItsPage)
{
    open("https://a.org/1");
    // The marks {1, 2} and {2, 3} share one, so the second address is the same film asked for
    // again and stays with /1. The marks {9} share none, so that stream goes to the newer page.
    EXPECT_EQ(meet("https://a.org/", "https://cdn.org/live?_=1", {1, 2}).title, u"/1"_s);
    open("https://a.org/2");
    EXPECT_EQ(meet("https://a.org/", "https://cdn.org/live?_=2", {2, 3}).title, u"/1"_s);
    EXPECT_EQ(meet("https://a.org/", "https://cdn.org/other", {9}).title, u"/2"_s);
}

TEST_F(Browsing, AFilmThatBeginsRightBeforeItsPageIsShownIsNotCalledAsTheLastOne)
{
    open("https://app.org/1");
    // The stream takes its id before the page does, though it is asked about afterwards: its
    // request went out first, while the referrer was still the previous page.
    const auto play_before = [&](const char *page, const char *film) {
        const qint64 id = ++id_;
        open(page, "", OpenedPage::by_script);
        return pages_.context_of(id, QString::fromUtf8(film), QUrl(u"https://app.org/1"_s), {}, {}).title;
    };
    // Only the query changes, so this is still /1 and its film keeps that title.
    EXPECT_EQ(play_before("https://app.org/1?t=0", "https://cdn.org/get?1"), u"/1"_s) << "its first film";
    EXPECT_EQ(play("https://app.org/1", "https://cdn.org/get?advert"), u"/1"_s);
    // The page /2 follows at once, so the stream may belong to it and not to /1. The site is named
    // instead.
    EXPECT_EQ(play_before("https://app.org/2", "https://cdn.org/get?2"), u"app.org"_s);
}

TEST_F(Browsing, AFindKnowsWhereItWasMetAndWhatTheBrowserHasReceivedThere)
{
    const QUrl page(u"https://blog.org/trip"_s);
    const QUrl frame(u"https://embed.org/e/7"_s);
    // Joins the paths of the texts in their order, which the expectations below rely on: the page,
    // then the frame, then what the stream brought.
    const auto texts = [](const FindContext &context) {
        QStringList addresses;
        for (const ReceivedText &text : context.texts)
            addresses += QUrl(text.address).path();
        return addresses.join(u' ');
    };
    // A minute lies between the two pages, so the referrer of the frame, which gives only the
    // site, can mean just the later one.
    open("https://blog.org/other");
    now_ += 1min;
    open("https://blog.org/trip");
    const auto opened = now_;
    open("https://embed.org/e/7", "https://blog.org/", OpenedPage::in_frame);
    // Nothing was opened under this address. The frame below is offered until it has itself been
    // met as a find.
    EXPECT_FALSE(pages_.unread_player(id_, {}, QUrl(u"https://blog.org/nothing"_s)));
    EXPECT_EQ(pages_.unread_player(id_ + 1, {}, frame)->address, frame);

    // The playlist handed in with the stream is kept with the visit, so it shows up again when the
    // frame itself is asked about.
    const FindContext stream = meet("https://embed.org/", "https://cdn.org/list?_=1", {},
                                    {{u"https://cdn.org/list?_=1"_s, u"application/x-mpegurl"_s, "#EXTM3U"}});
    EXPECT_EQ(stream.visit, (RadarVisit{frame, page, opened}));
    EXPECT_EQ(texts(stream), u"/trip /e/7 /list"_s);
    const FindContext frame_itself = meet("https://blog.org/", "https://embed.org/e/7");
    EXPECT_EQ(frame_itself.visit, (RadarVisit{frame, page, opened}));
    EXPECT_EQ(texts(frame_itself), u"/trip /e/7 /list"_s);
    EXPECT_FALSE(pages_.unread_player(id_ + 1, {}, frame)) << "it has been offered";

    // Two frames of embed.org now fit the referrer, so the frame is left empty, while the page and
    // its time remain certain.
    open("https://embed.org/e/8", "https://blog.org/", OpenedPage::in_frame);
    EXPECT_EQ(meet("https://embed.org/").visit, (RadarVisit{{}, page, opened})) << "it may be either frame";
    const QUrl film(u"https://film.org/7"_s);
    open("https://film.org/7", "", OpenedPage::by_user, {address_mark(u"https://cdn.org/get"_s)});
    open("https://film.org/comments", "https://film.org/7", OpenedPage::in_frame);
    EXPECT_EQ(meet("https://film.org/").visit.document, film) << "which names it itself";
    const QUrl earlier(u"https://c.org/opened/before"_s); // radar was switched on
    // A full address that was never seen opening stands for both the frame and the page, without a
    // time. A referrer with only the site gives nothing at all.
    EXPECT_EQ(meet("https://c.org/opened/before").visit, (RadarVisit{earlier, earlier, {}}));
    EXPECT_EQ(meet("https://c.org/").visit, RadarVisit());
}

TEST_F(Browsing, AFilmIsKnownByTheLinksThatHaveLedThere)
{
    const QString link = u"https://a.org/dl/20"_s;
    const QString next = u"https://cdn.org/20"_s;
    const QString film = u"https://cdn.org/get?sig=1"_s;
    open("https://a.org/1", "", OpenedPage::by_user, {address_mark(link)});
    open("https://a.org/2");
    // The page names only the first link, and the film is two redirections away. Following them
    // back leads to /1, although /2 was opened later, and both steps are reported as ways.
    pages_.told.take_redirection(link, next);
    pages_.told.take_redirection(next, film);
    const FindContext found = meet("https://a.org/", "https://cdn.org/get?sig=1");
    EXPECT_EQ(found.title, u"/1"_s) << "that page names it";
    EXPECT_EQ(found.ways, (MediumMarks{address_mark(next), address_mark(link)}));
}

// Its name doesn't tell, and any page may show one that is there.
TEST_F(Browsing, AFindIsAtHomeWhereItsPageAndFrameAre)
{
    const QUrl around(u"https://wiki.company.com/film"_s);
    const QUrl frame(u"https://media.company.com/player"_s);
    // Both the page and its frame have to be at home, so one of them elsewhere is enough to deny
    // it. The minute between the rounds makes each a new opening.
    for (const auto &[page_is, frame_is] : {std::pair(true, true), {true, false}, {false, true}}) {
        now_ += 1min;
        pages_.take({.id = ++id_, .address = around, .time = now_, .is_at_home = page_is});
        EXPECT_EQ(meet("https://wiki.company.com/film").is_at_home, page_is);
        pages_.take({.id = ++id_,
                     .address = frame,
                     .opened_from = around,
                     .how = OpenedPage::in_frame,
                     .time = now_,
                     .is_at_home = frame_is});
        for (const char *find : {"https://cdn.org/get", "https://media.company.com/player"})
            EXPECT_EQ(meet("https://media.company.com/player", find).is_at_home, page_is && frame_is) << find;
    }
    // Without a referrer no page is known, and then nothing counts as at home.
    EXPECT_FALSE(meet("").is_at_home);
}

TEST_F(Browsing, WhatAPageHasSentIsNoTextOfTheNextServerWithItsName)
{
    open("https://evil.org/film");
    // The same address now comes from the browser's store and is at home. The text that open has
    // recorded for it belongs to the earlier server and must not be handed out.
    pages_.take(
        {.id = ++id_, .address = QUrl(u"https://evil.org/film"_s), .is_kept = true, .is_at_home = true});
    EXPECT_EQ(meet("", "https://evil.org/film").texts.size(), 0);
}

TEST_F(Browsing, WhatAPageThatAScriptHasOpenedAsksForFirstIsItsOwn)
{
    const QString film = u"https://cdn.org/waves.m3u8"_s;
    open("https://app.org/");
    open("https://app.org/1", "", OpenedPage::by_script);
    // The answer comes under the id with which the script has opened the page, and the film counts
    // as named although that page has no text.
    pages_.take_addresses(id_, QUrl(u"https://app.org/api"_s), QUrl(u"https://app.org/1"_s),
                          {.addresses = {address_mark(film)}}, false);
    EXPECT_TRUE(pages_.is_named(film));
}

TEST_F(Browsing, AScriptMayOpenAPageAnew)
{
    // Compares the time at which the visit began, since the address alone would not show whether a
    // page was opened anew.
    const auto opened = [this](const char *page) { return meet(page, "https://cdn.org/get").visit.opened; };
    open("https://app.org/");
    open("https://app.org/1", "", OpenedPage::by_script);
    const auto first = opened("https://app.org/1");
    now_ += 1min;
    open("https://app.org/1", "", OpenedPage::by_script);
    EXPECT_EQ(opened("https://app.org/1"), first) << "the viewer has jumped ahead";
    open("https://app.org/2", "", OpenedPage::by_script);
    open("https://app.org/1", "", OpenedPage::by_script);
    EXPECT_EQ(opened("https://app.org/1"), first) << "another tab";
    // With /2 opened in between and a minute gone by, the same address now counts as a new visit.
    // Either of these alone, as above, was not enough.
    now_ += 1min;
    open("https://app.org/1", "", OpenedPage::by_script);
    const auto second = opened("https://app.org/1");
    EXPECT_GT(second, first);

    now_ += 1min;
    // Hands in two requests in reverse order. If id_ is 10, /3 gets 12, then /1 gets 11, and id_
    // ends at 12 again. The page /1 was asked for first, so its late answer must not begin a new
    // visit.
    id_ += 1;
    open("https://app.org/3", "", OpenedPage::by_script);
    id_ -= 2;
    open("https://app.org/1", "", OpenedPage::by_script);
    id_ += 1;
    EXPECT_EQ(opened("https://app.org/1"), second) << "which has led on, and was answered later";

    open("https://app.org/4");
    EXPECT_TRUE(pages_.has_received(u"https://app.org/4"_s));
    // The page is opened anew by a script, and such an opening brings no text, so it may be asked
    // for. The text of the earlier visit is still handed out.
    open("https://app.org/5", "", OpenedPage::by_script);
    now_ += 1min;
    open("https://app.org/4", "", OpenedPage::by_script);
    EXPECT_FALSE(pages_.has_received(u"https://app.org/4"_s)) << "no other text comes";
    EXPECT_EQ(meet("", "https://app.org/4").texts.size(), 1);
}

TEST_F(Browsing, APageStaysOpenWhileRadarIsOff)
{
    open("https://blog.org/trip");
    open("https://embed.org/e/7", "https://blog.org/", OpenedPage::in_frame);
    const FindContext before = meet("https://embed.org/", "https://cdn.org/get?_=1", {1});
    EXPECT_EQ(before.title, u"/trip"_s);

    // Ids start again from one after this, so old pages can no longer be compared with new
    // requests by id.
    pages_.count_anew();
    id_ = 0;
    // The mark is the same as before, so the stream is found again under its old visit in spite of
    // another address.
    const FindContext after = meet("https://embed.org/", "https://cdn.org/get?_=2", {1});
    EXPECT_EQ(after.visit, before.visit) << "the viewer has jumped ahead";
    EXPECT_EQ(after.title, u"/trip"_s);
    // The full address of the frame still finds its page. With the site alone, a page opened while
    // radar was off might be meant.
    EXPECT_EQ(play("https://embed.org/e/7"), u"/trip"_s);
    EXPECT_EQ(play("https://embed.org/"), u"embed.org"_s) << "it may be a page that was opened meanwhile";
    EXPECT_FALSE(pages_.has_received(u"https://blog.org/trip"_s)) << "no text comes any more";
    open("https://blog.org/act");
    // Each frame has a site of its own, so any limit on the number of pages has to spare those of
    // other sites.
    for (int frame = 0; frame < 300; ++frame)
        open("https://evil" + QByteArray::number(frame) + ".org/", "https://evil.org/", OpenedPage::in_frame);
    EXPECT_TRUE(pages_.has_received(u"https://blog.org/act"_s)) << "and a second request would act again";
    EXPECT_EQ(play("https://blog.org/act"), u"/act"_s) << "no site makes it forget another's pages";
    // Something opened as a file counts as received too, so it is not asked for a second time.
    open("https://blog.org/bill.pdf", "", OpenedPage::as_file);
    EXPECT_TRUE(pages_.has_received(u"https://blog.org/bill.pdf"_s));
    const QString kept = u"https://blog.org/kept"_s;
    pages_.take({.id = ++id_, .address = QUrl(kept), .is_kept = true});
    EXPECT_FALSE(pages_.has_received(kept)) << "so its text can come only from the site";
    // Opened from /trip, it takes the place of that page and becomes the one that plays.
    open("https://blog.org/next", "https://blog.org/trip");
    EXPECT_EQ(play("https://blog.org/"), u"/next"_s);
}

TEST_F(Browsing, AFrameIsKnownAlsoAfterManyPages)
{
    // More pages than are kept in full, each on its own site. The frame belongs to the last of
    // them.
    for (int page = 0; page < 300; ++page)
        open("https://blog" + QByteArray::number(page) + ".org/trip");
    open("https://embed.org/e/7", "https://blog299.org/", OpenedPage::in_frame);
    EXPECT_EQ(play("https://embed.org/e/7"), u"/trip"_s);
}

TEST_F(Browsing, OnlyTheSiteThatPlaysAFilmTellsWhatItIs)
{
    // Each site tells another title for the same film address, so the title found shows whose word
    // was taken.
    const auto tell = [&](const QString &site, const QString &title) {
        const QString answer = uR"({"title": "%1", "src": "https://cdn.org/get"})"_s.arg(title);
        pages_.told.take(site, Titles::in_answer(QUrl("https://api."_L1 + site), answer));
    };
    open("https://a.org/1");
    open("https://embed.org/e/7", "https://a.org/", OpenedPage::in_frame);
    // The word of a foreign site does not count for a stream whose referrer is a.org. It is used
    // where there is no referrer and nobody else has told a title.
    tell(u"evil.org"_s, u"Spam"_s);
    EXPECT_EQ(play("https://a.org/"), u"/1"_s);
    EXPECT_EQ(play(""), u"Spam"_s) << "its page hides itself, and nobody else has told one";
    // The site of the frame is believed for its own streams. Without a referrer there are now two
    // different titles, so neither is used.
    tell(u"embed.org"_s, u"Waves"_s);
    EXPECT_EQ(play("https://embed.org/"), u"Waves"_s);
    EXPECT_EQ(play(""), u"cdn.org"_s);
}

TEST_F(Browsing, WhatAPlaylistNamesIsNoFilmWhateverThePlayerAdds)
{
    // What a playlist names is recorded under the site that played it. A player may add
    // parameters, such as t=5, but film=2 in place of film=1 is another address.
    pages_.told.take(u"a.org"_s, {}, {u"https://cdn.org/720.m3u8?film=1"_s, u"https://cdn.org/sound.m3u8"_s});
    // The key with a question mark holds for streams without a referrer and is made from their own
    // host, so the same address from b.org is no part.
    pages_.told.take(u"?cdn.org"_s, {}, {u"https://cdn.org/240.m3u8"_s});
    const struct {
        const char *address;
        const char *referrer;
        bool is_part;
    } cases[] = {
        {"https://cdn.org/720.m3u8?film=1&t=5", "https://a.org/", true},
        {"https://cdn.org/sound.m3u8?t=5&u=6", "https://a.org/", true},
        {"https://cdn.org/720.m3u8?film=2", "https://a.org/", false},
        {"https://cdn.org/sound.m3u8", "https://b.org/", false},
        {"https://cdn.org/240.m3u8", "", true},
        {"https://cdn.org/240.m3u8", "https://b.org/", false},
    };
    for (const auto &[address, referrer, is_part] : cases)
        EXPECT_EQ(pages_.told.is_part(QString::fromLatin1(address), QUrl(QString::fromLatin1(referrer))),
                  is_part)
            << address << ' ' << referrer;
}

TEST_F(Browsing, OfManyLongPlaylistsTheLastIsStillKnown)
{
    // Together the five texts have 4.5 million characters. Whatever is dropped for their size, the
    // newest one has to stay.
    for (int film = 0; film < 5; ++film)
        pages_.told.take(
            u"a.org"_s, {}, {},
            {{.text = QString(900'000, u'#'), .parts = {u"https://cdn.org/%1.m3u8"_s.arg(film)}}});
    EXPECT_TRUE(pages_.told.playlist_around(u"https://cdn.org/4.m3u8"_s, u"a.org"_s));
}

TEST_F(Browsing, TheTextsOfOldPagesAreForgotten)
{
    for (const char *address : {"https://a.org/1", "https://a.org/2", "https://a.org/3"}) {
        open(address);
        // Each text has 12 MiB. The last two, 24 MiB together, are kept, while the third pushes
        // out the first.
        pages_.take_text(id_, {}, {{QString::fromUtf8(address), {}, QByteArray(12 << 20, ' ')}});
    }
    EXPECT_EQ(meet("", "https://a.org/1").texts.size(), 0);
    EXPECT_EQ(meet("", "https://a.org/2").texts.size(), 1);
}

} // namespace
