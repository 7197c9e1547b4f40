/*
 * Checks which of the browser's cookies go along with a found medium or page. take_cookies_along()
 * gets the browser's cookies as text and changes the headers of the find; cookies_of_headers()
 * then reads the cookies back from those headers, and the tests compare names, values or scopes.
 * Streams adds what was sent for the parts of a playlist, and page_of() derives the request for a
 * film's page from the film. The request's own headers decide how much of the browser's store may
 * be used.
 */
#include "core/text/addresses.h"
#include "engine/cookies/request_cookies.h"
#include "radar/analysis/radar_cookies.h"
#include "radar/analysis/streams.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const HeaderList in_own_tab{{u"Sec-Fetch-Dest"_s, u"document"_s}, {u"Sec-Fetch-Site"_s, u"none"_s}};

// What the browser has for the site, and what each of its hosts then gets from a download.
TEST(RadarCookies, ADownloadHasNoMoreThanTheBrowsersOwnRequest)
{
    // One cookie per line. A domain with a leading dot covers the subdomains too, so sid reaches
    // www, cdn and keys, while __Host-own, key and new stay with their one host. The path of any
    // limits it to /pieces.
    const QByteArray all = "sid=1; secure; domain=.kino.test; path=/\n"
                           "__Host-own=2; secure; SameSite=Strict; domain=www.kino.test; path=/\n"
                           "key=3; secure; domain=keys.kino.test; path=/\n"
                           "new=4; secure; domain=cdn.kino.test; path=/\n"
                           "any=5; secure; SameSite=None; domain=.kino.test; path=/pieces";
    const QString own = u"https://www.kino.test/film"_s;
    const QString stream = u"https://cdn.kino.test/a.m3u8"_s;
    const QString foreign = u"https://other.test/"_s;
    const QString document = u"Sec-Fetch-Dest:document\n"_s;
    // The last four columns are the cookie names expected at the four addresses asked below,
    // separated by spaces and in any order. An empty column means that no cookie may go there.
    const struct {
        const char *what;
        QString url;
        QString page; // that plays it, or is around it
        QString headers;
        QString www, cdn, keys, pieces;
    } cases[] = {
        {"a member plays a film", u"https://www.kino.test/a.m3u8"_s, own, u"Cookie:sid=1; __Host-own=2"_s,
         u"sid __Host-own"_s, u"sid"_s, u"sid"_s, u"sid"_s},
        {"a signed stream", stream, own, u"Cookie:sid=1; new=4"_s, u"sid"_s, u"sid new"_s, u"sid"_s,
         u"sid new"_s},
        {"a script asks without cookies", stream, own, u"Accept:*/*"_s, {}, {}, {}, {}},
        {"a page on which a script has logged in", own, own, document + "Cookie:sid=0"_L1,
         u"sid __Host-own"_s, u"sid new"_s, u"sid key"_s, u"sid new any"_s},
        {"one that another site has opened", own, own,
         document + "Sec-Fetch-Site:cross-site\nCookie:sid=1"_L1, u"sid"_s, u"sid"_s, u"sid"_s, u"sid"_s},
        {"a page that was only named", own, own, u"Cookie:sid=1"_s, u"sid"_s, u"sid"_s, u"sid"_s, u"sid"_s},
        {"another site wants something done",
         u"https://www.kino.test/act.php/x.m3u8?do=delete"_s,
         foreign,
         u"Accept:*/*"_s,
         {},
         {},
         {},
         {}},
        {"a player in a frame with a login", u"https://www.kino.test/a.m3u8"_s, foreign, u"cookie:sid=1"_s,
         u"sid"_s, u"sid"_s, u"sid"_s, u"sid"_s},
        {"another site's stream has set one",
         stream,
         foreign,
         u"Set-Cookie:new=4"_s,
         {},
         u"new"_s,
         {},
         u"new"_s},
    };
    for (const auto &[what, url, page, lines, www, cdn, keys, pieces] : cases) {
        // A row whose url is its own page stands for a find of the page itself; the others are
        // media played on that page.
        TDownloaditemToParse found{.url = url, .kind = url == page ? FindKind::page : FindKind::medium};
        // Only the first colon separates name from value, so colons within a value survive.
        for (const QString &line : lines.split(u'\n'))
            found.headers.append({line.section(u':', 0, 0), line.section(u':', 1)});
        // Rows with the same kind of address differ by this header: it tells whether the site's
        // own page or a foreign one is around the find.
        found.headers.append({u"Referer"_s, page});
        take_cookies_along(found, all);
        const QList<TcookieRec> cookies =
            cookies_of_headers({.url = url, .headers = header_text(found.headers)});
        const auto sent_to = [&](const QString &address) {
            QStringList names;
            // A value of 0 is marked with '?'. The row with the login sends sid=0 while the
            // browser's store has sid=1, and it expects a plain sid, so the stored value has to
            // win.
            for (const TcookieRec &cookie : cookies)
                if (is_matching(cookie, QUrl(address)))
                    names += cookie.name + (cookie.value == u"0"_s ? u"?"_s : QString());
            names.sort();
            return names.join(u' ');
        };
        // Brings the expected names into the order that sent_to() gives: "sid __Host-own" becomes
        // "__Host-own sid". An empty column stays empty, as splitting it gives one empty name.
        const auto sorted = [](const QString &names) {
            QStringList list = names.split(u' ');
            list.sort();
            return list.join(u' ');
        };
        SCOPED_TRACE(what);
        EXPECT_EQ(sent_to(u"https://www.kino.test/key"_s), sorted(www));
        EXPECT_EQ(sent_to(u"https://cdn.kino.test/b.m3u8"_s), sorted(cdn));
        EXPECT_EQ(sent_to(u"https://keys.kino.test/1"_s), sorted(keys));
        EXPECT_EQ(sent_to(u"https://cdn.kino.test/pieces/1"_s), sorted(pieces));
        // Holds for every row: nothing goes to the foreign site, and nothing to the site's plain
        // http address, since all cookies in the store are secure. The joined text is empty only
        // if both are.
        EXPECT_EQ(sent_to(foreign) + sent_to(u"http://www.kino.test/"_s), QString());
    }
}

// Returns the cookies as name=value in the order of the headers. The values matter here, because
// the cookies in the store can share a name.
QString cookies_along(const QString &url, const HeaderList &headers, const QByteArray &all)
{
    TDownloaditemToParse found{.url = url, .kind = FindKind::page, .headers = headers};
    take_cookies_along(found, all);
    QStringList texts;
    for (const TcookieRec &cookie : cookies_of_headers({.url = url, .headers = header_text(found.headers)}))
        texts += cookie.name + u'=' + cookie.value;
    return texts.join(u' ');
}

TEST(RadarCookies, OfTwoWithOneNameTheOneThatWasSentGoesAlong)
{
    const QString url = u"https://kino.test/film"_s;
    // Both cookies fit the address and have the same name, so only the value in the Cookie header
    // tells which one was sent. Picking by name could hand out the Strict one, which a browser
    // holds back when another site's link is followed.
    const QByteArray all = "sid=member; SameSite=Strict; domain=kino.test; path=/\n"
                           "sid=visitor; SameSite=Lax; domain=.kino.test; path=/";
    const HeaderList link{{u"Sec-Fetch-Dest"_s, u"document"_s}, {u"Sec-Fetch-Site"_s, u"cross-site"_s}};
    EXPECT_EQ(cookies_along(url, link + HeaderList{{u"Cookie"_s, u"sid=visitor"_s}}, all), u"sid=visitor"_s);
    for (const QString &site : {u"cross-site"_s, u"same-origin"_s}) { // a script in a frame may lead on
        // No Cookie header was sent, so neither stored sid may be used, and the new value from
        // Set-Cookie isn't taken either, even for same-origin.
        const HeaderList frame{{u"Sec-Fetch-Dest"_s, u"iframe"_s},
                               {u"Sec-Fetch-Site"_s, site},
                               {u"Set-Cookie"_s, u"sid=new; path=/"_s}};
        EXPECT_EQ(cookies_along(url, frame, all), QString()) << "which the browser may not have taken";
    }
}

// The key may lie beside the page, and the playlist anywhere. A frame that nobody has seen may ask for the
// same with less.
TEST(RadarCookies, APartGetsWhatTheBrowserHasSentForIt)
{
    Streams sent;
    const QString film = u"https://cdn.test/a.m3u8?t=1"_s;
    const auto site = u"kino.test"_s;
    sent.take_sent(site, u"https://kino.test/key"_s, u"sid=1; own=2"_s);
    sent.take_sent(site, u"https://kino.test/act?do=delete"_s, u"sid=1; strict=3"_s);
    // The film leads to low.m3u8 and that to the key, so the key's cookies are found only by
    // following two playlists. The second one names the film again, and the search has to end
    // despite this circle. The act address is in no playlist, so its strict=3 must stay out.
    sent.take_playlist(film, {address_key(u"https://cdn.test/low.m3u8"_s)});
    sent.take_playlist(u"https://cdn.test/low.m3u8"_s,
                       {address_key(u"https://kino.test/key"_s), address_key(u"https://cdn.test/1.ts"_s),
                        address_key(film)});
    TDownloaditemToParse found{.url = film, .headers = {{u"Referer"_s, u"https://kino.test/"_s}}};
    // The find has no Cookie header, so any=4 from the store isn't added although it fits the
    // film's host.
    take_cookies_along(found, "any=4; domain=cdn.test; path=/", sent.sent_for(site, film));
    QStringList names;
    for (const TcookieRec &cookie : cookies_of_headers({.url = film, .headers = header_text(found.headers)}))
        names += cookie.domain + cookie.path + u' ' + cookie.name;
    // Each cookie is bound to the host and path of the part it was sent for, so sid goes to
    // kino.test/key and not to the rest of that site.
    EXPECT_EQ(names, (QStringList{u"kino.test/key sid"_s, u"kino.test/key own"_s}));
    EXPECT_TRUE(sent.sent_for(site, u"https://cdn.test/other.m3u8"_s).isEmpty());
    EXPECT_TRUE(sent.sent_for(u"evil.test"_s, film).isEmpty()) << "it may name the key of another site";
}

// A page may have been opened to have the user do something.
TEST(RadarCookies, TheFilmsPageIsAskedOnceMoreAsItWasOpened)
{
    // Returns the address of the film's page and the cookie names for it. The address comes from
    // the visited document, not from the Referer, which differs here on purpose.
    const auto names_for = [](const HeaderList &opened) {
        TDownloaditemToParse film{
            .url = u"https://cdn.kino.test/film.mp4"_s,
            .headers = {{u"Cookie"_s, u"sid=1"_s}, {u"Referer"_s, u"https://kino.test/"_s}}};
        film.context = {.visit = {.document = QUrl(u"https://kino.test/act"_s)}, .headers = opened};
        const TDownloaditemToParse page = page_of(film, "sid=1; domain=.kino.test\nany=2; domain=.kino.test");
        QStringList names;
        for (const TcookieRec &cookie :
             cookies_of_headers({.url = page.url, .headers = header_text(page.headers)}))
            names += cookie.name;
        return page.url + u' ' + names.join(u' ');
    };
    // A page opened by the user in a tab of its own gets both stored cookies, though its headers
    // list none.
    EXPECT_EQ(names_for(in_own_tab), u"https://kino.test/act sid any"_s);
    // Opened from another site, the page gets just the cookie that was sent then. The film's own
    // sid=1 must not slip into the page's request.
    EXPECT_EQ(names_for({{u"Sec-Fetch-Site"_s, u"cross-site"_s}, {u"Cookie"_s, u"any=2"_s}}),
              u"https://kino.test/act any"_s);
    EXPECT_EQ(names_for({{u"Cookie"_s, u"sid=1"_s}}), u"https://kino.test/act sid"_s)
        << "a script has opened it, and then asked for something";
}

} // namespace
