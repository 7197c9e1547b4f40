/*
 * Runs downloads against a local server whose pages change between analysis and download. show()
 * publishes a list with freshly signed film addresses and makes the earlier ones answer 403, so an
 * item that was analysed before must find its film anew. The usual course is show, analyse, show
 * again, start, and then compare the files and the number of times that the list was read.
 * Variations cover new episodes, pages handed over by the browser, films found without their page,
 * and sessions that have ended.
 */
#include "tests/end_to_end/engine/site_test.h"

#include <algorithm>

namespace {

// The placeholders are filled in two stages: film once for each entry, then text once with all
// entries joined.
struct ListKind {
    QString name;
    QString text; // %1 is its films
    QString film; // %1 is its name, %2 its address
};
const ListKind page{u"films.html"_s, u"<title>Films</title>%1"_s, u"<video title='%1' src='%2'></video>"_s};
const ListKind feed{u"feed"_s, u"<rss version='2.0'><channel><title>Feed</title>%1</channel></rss>"_s,
                    u"<item><title>Episode %1</title><enclosure url='%2'/></item>"_s};

// Films come and go, and whenever a list is shown anew, the site refuses the addresses that it had before.
class ChangingLists : public SiteTest {
protected:
    void show(const ListKind &list, const QStringList &films)
    {
        // Emptying signed_ while walking through the old addresses leaves it ready for the new
        // ones, so each address is refused from the next call on.
        for (const QByteArray &address : std::exchange(signed_, {}))
            server.special[address] = [](const HttpRequest &) { return refusal("403 Forbidden"); };
        // Has to come before the addresses are built, since newest_address uses the current
        // number. This makes even an unchanged film get a new address.
        ++signature_;
        QString text;
        for (const QString &film : films) {
            signed_ += newest_address(film);
            // Giving both arguments in one call replaces them in one pass, so a percent sign in
            // the name or address can't be taken for a placeholder.
            text += list.film.arg(film, server.url(QString::fromUtf8(signed_.last())).toString());
            server.special[signed_.last()] = server.file_at('/' + film.toUtf8());
        }
        // The answer is built now and captured by value, so the page stays as it is until the next
        // call.
        server.special['/' + list.name.toUtf8()] =
            [answer = http_ok(list.text.arg(text).toUtf8())](const HttpRequest &) { return answer; };
    }

    qsizetype times_read(const ListKind &list) const
    {
        return std::ranges::count(server.requests, '/' + list.name.toUtf8(), &HttpRequest::path);
    }

    // With all of its titles chosen and analysed.
    Tvideo_downloader &analysed(const ListKind &kind) { return analysed(add(kind.name)); }
    // The list must be analysed first, as its titles don't exist before that. Choosing them sets
    // off their own analysis, which is awaited until as many titles are counted as the list has
    // entries.
    static Tvideo_downloader &analysed(Tvideo_downloader &list)
    {
        list.start_get_infos();
        reaches(list, yst_info_avail);
        for (Tvideo_downloader *title : list.list_children())
            title->set_user_wanted(true);
        EXPECT_TRUE(eventually([&] { return list.list_children(true).size() == list.entry_count(); }));
        return list;
    }

    QByteArray newest_address(const QString &film) const
    {
        // The number is padded to 20 digits, as in /clip.mp4?s=00000000000000000001, so a film's
        // addresses differ in their digits but not in length. The result is valid until the next
        // show().
        return u"/%1?s=%2"_s.arg(film).arg(signature_, 20, 10, QChar(u'0')).toUtf8();
    }

private:
    QByteArrayList signed_;
    int signature_ = 0;
};

TEST_F(ChangingLists, ATitleIsItsFilmWhereverThePageHasItNow)
{
    show(page, {u"small.mp4"_s, u"clip.webm"_s, u"clip.m3u8"_s});
    Tvideo_downloader &list = analysed(page);
    // Taken after the analysis as the baseline: finding three titles again may cost no more reads
    // than the first analysis did, not one for each title.
    const qsizetype reads = times_read(page);
    show(page, {u"clip.mp4"_s, u"small.mp4"_s, u"clip.m3u8"_s});
    list.set_autostart(true);
    // The list ends as stopped and not as done because one of its films no longer exists.
    ASSERT_TRUE(reaches(list, yst_download_stopped));
    EXPECT_EQ(times_read(page), 2 * reads) << "once for all titles";
    // File numbers follow the places at analysis. The first title is small.mp4, although the page
    // now has it second, and number 2 is missing with the film that is gone.
    EXPECT_EQ(all_in(target(u"Films"_s)), (QStringList{u"Films (1).mp4"_s, u"Films (3).mp4"_s}));
    EXPECT_TRUE(is_same(target(u"Films/Films (1).mp4"_s), u"small.mp4"_s));
    EXPECT_EQ(count_frames(target(u"Films/Films (3).mp4"_s)), clip_frames);
    EXPECT_EQ(list.list_children()[1]->download_stop_reason(), ydsr_removed_content) << "it is gone";
}

TEST_F(ChangingLists, AFilmIsNoneOfThoseThatItsPageShowsBesideItByNow)
{
    for (const bool is_still_there : {true, false}) {
        show(page, {u"small.mp4"_s});
        Tvideo_downloader &film = add(page.name);
        film.start_get_infos();
        ASSERT_TRUE(reaches(film, yst_info_avail));
        // Both new pages hold several films. With the old one among them the item must pick it
        // out; without it the item turns into a playlist instead of taking a neighbour.
        show(page, is_still_there ? QStringList{u"clip.webm"_s, u"small.mp4"_s, u"clip.mp4"_s}
                                  : QStringList{u"clip.webm"_s, u"clip.mp4"_s});
        film.set_autostart(true);
        // Waits for either outcome, so that a wrong one fails at once below instead of running
        // into the time limit.
        ASSERT_TRUE(eventually([&] { return film.state() == yst_done || film.is_playlist(); }))
            << story(film);
        EXPECT_EQ(film.state() == yst_done, is_still_there) << "else the user chooses";
        EXPECT_TRUE(!is_still_there || is_same(film.final_path(), u"small.mp4"_s)) << story(film);
        // The next round adds the same page address, so the item of this one has to go first.
        film.delete_item(true, true);
    }
}

TEST_F(ChangingLists, AnEpisodeWhoseAddressHasRunOutIsFoundAgainInItsFeed)
{
    show(feed, {u"small.mp4"_s, u"clip.mp4"_s});
    Tvideo_downloader &list = analysed(feed);
    const qsizetype reads = times_read(feed);
    // The order is reversed and a new episode stands in front, so neither place nor address leads
    // to the right film any more.
    show(feed, {u"sound.m4a"_s, u"clip.mp4"_s, u"small.mp4"_s});
    list.set_autostart(true);
    ASSERT_TRUE(reaches(list, yst_done)) << story(*list.list_children().first());
    // The titles keep their places from the analysis, whatever order the feed has by now.
    EXPECT_TRUE(is_same(list.list_children()[0]->final_path(), u"small.mp4"_s));
    EXPECT_TRUE(is_same(list.list_children()[1]->final_path(), u"clip.mp4"_s));
    EXPECT_EQ(times_read(feed), 2 * reads);
}

TEST_F(ChangingLists, AFeedThatIsDoneShowsItsNewEpisodesAndFetchesNothingAgain)
{
    show(feed, {u"small.mp4"_s});
    Tvideo_downloader &list = analysed(feed);
    list.set_autostart(true);
    ASSERT_TRUE(reaches(list, yst_done));
    show(feed, {u"clip.mp4"_s, u"small.mp4"_s});
    // From here on the log holds what the refresh causes, which lets the last count show that each
    // request was for the feed.
    server.requests.clear();
    ASSERT_TRUE(list.start_get_infos(true));
    // The list is already done, so waiting for that state alone could succeed before the refresh
    // has brought the second entry.
    ASSERT_TRUE(eventually([&] { return list.entry_count() == 2; }));
    ASSERT_TRUE(reaches(list, yst_done));
    EXPECT_EQ(list.new_titles(), 1);
    list.set_open(true);
    EXPECT_FALSE(list.is_over()) << "or its row would go, and the news with it";
    // Reads the stored record instead of the live item, since the mark must survive a restart.
    // Saving happens some time after the change, hence the repeated tries around it.
    const auto is_new_after_restart = [&] {
        const ItemRecordPtr stored = repo.surroundings().storage.load(list.download_id());
        return stored && stored->titles.size() == 2 && stored->titles.first()->entry->is_new;
    };
    EXPECT_TRUE(eventually(is_new_after_restart));
    // Closing the list counts as having seen the news: the stored mark disappears and the list may
    // count as over.
    list.set_open(false);
    EXPECT_TRUE(list.is_over());
    EXPECT_TRUE(eventually([&] { return !is_new_after_restart(); }));
    // The new episode comes first, as in the feed, and stays unchosen, while the finished one
    // moves to the second place and remains done.
    EXPECT_EQ(list.list_children()[0]->user_wanted(), false);
    EXPECT_EQ(list.list_children()[1]->state(), yst_done);
    EXPECT_EQ(times_read(feed), server.requests.size()) << "no film was asked for";
    list.list_children()[0]->set_user_wanted(true);
    EXPECT_EQ(list.new_titles(), 0);
}

TEST_F(ChangingLists, AnEpisodeDoesNotWaitForAnotherToAskForItsNewAddress)
{
    show(feed, {u"clip.mp4"_s, u"small.mp4"_s});
    Tvideo_downloader &list = analysed(feed);
    show(feed, {u"clip.mp4"_s, u"small.mp4"_s});
    // With this setting both episodes run at the same time, which the test depends on.
    repo.surroundings().download_queue.set_running_max(0);
    const auto [slow, other] = std::pair(list.list_children()[0], list.list_children()[1]);
    MediaServer::Answer &answer = server.special[newest_address(u"clip.mp4"_s)];
    // The capture copies the present answer before the assignment replaces it; calling through the
    // reference instead would make the new answer call itself.
    answer = [whole = answer](const HttpRequest &request) {
        const HttpAnswer film = whole(request);
        // A HEAD request gets the full answer, but the download lacks its last 1000 bytes and so
        // cannot finish while the other one runs.
        return request.method == "HEAD" ? film : HttpAnswer{film.bytes.chopped(1000), false};
    };
    slow->set_autostart(true);
    // Progress proves that the slow episode has its new address and is in the middle of its
    // download before the other one starts.
    ASSERT_TRUE(eventually([&] { return slow->percent() > 0; })) << story(*slow);
    other->set_autostart(true);
    ASSERT_TRUE(reaches(*other, yst_done)) << story(*other);
    EXPECT_TRUE(is_same(other->final_path(), u"small.mp4"_s));
    EXPECT_EQ(slow->state(), yst_downloading);
}

// A page that the browser has just received spares the site a request only while its addresses work.
TEST_F(ChangingLists, WhereAReceivedPageIsOutOfDateTheSiteIsAsked)
{
    // One film makes the page a single item, two make it a playlist, and both must notice that the
    // page is out of date.
    for (const QStringList &films :
         {QStringList{u"small.mp4"_s}, QStringList{u"small.mp4"_s, u"clip.mp4"_s}}) {
        // The number of films goes into the name, so each round has its own page and its count of
        // reads starts at zero.
        const ListKind kind{u"%1.html"_s.arg(films.size()), page.text, page.film};
        show(kind, films);
        // Calls the answer directly and not through the server, so that fetching the page here
        // leaves no request in the log.
        const QByteArray answer = server.special['/' + kind.name.toUtf8()]({}).bytes;
        Tvideo_downloader &item =
            *repo.create_downloader({.url = address(kind.name), .origin = request_origin_radar}).item;
        // The page is what follows the headers. The blank line that separates them is kept, which
        // does no harm in front of HTML.
        item.set_received({{item.url(), u"text/html"_s, answer.mid(answer.indexOf("\r\n\r\n"))}});
        analysed(item);
        // The analysis was content with the received page. The next show() makes its addresses
        // fail, and only then is there a reason to ask the site.
        EXPECT_EQ(times_read(kind), 0);
        show(kind, films);
        item.set_autostart(true);
        EXPECT_TRUE(reaches(item, yst_done)) << story(item);
    }
}

// Where radar has found the film itself, and its address has run out.
TEST_F(ChangingLists, AFilmOfRadarsIsWhereItsPageHasItNow)
{
    show(page, {u"small.mp4"_s, u"clip.mp4"_s});
    const auto find = [&](const QString &film) -> Tvideo_downloader & {
        // The item gets the address of the film itself, and the page is named beside it as the
        // place to look when that address fails.
        Tvideo_downloader &found =
            *repo.create_downloader({.url = server.url(QString::fromUtf8(newest_address(film))).toString(),
                                     .origin = request_origin_radar,
                                     .received = {1},
                                     .title = film.section(u'.', 0, 0),
                                     .page = address(page.name)})
                 .item;
        found.start_get_infos();
        reaches(found, yst_info_avail);
        return found;
    };
    Tvideo_downloader &clip = find(u"clip.mp4"_s);
    Tvideo_downloader &small = find(u"small.mp4"_s);
    // Clip.webm shares the title "clip" with the film that is wanted and stands before it, so the
    // first likely entry would be the wrong one. Small.mp4 is no longer there at all.
    show(page, {u"clip.webm"_s, u"clip.mp4"_s});
    clip.set_autostart(true);
    ASSERT_TRUE(reaches(clip, yst_done));
    EXPECT_TRUE(is_same(clip.final_path(), u"clip.mp4"_s));
    small.set_autostart(true);
    EXPECT_TRUE(eventually([&] { return in_error_state(small.state()); }));
    // With no film to be found on the page, the refusal of the old address remains as the reason.
    EXPECT_EQ(small.download_stop_reason(), ydsr_auth_error) << story(small);
}

// A members' page, once their session has ended.
TEST_F(ChangingLists, APageThatHadAFilmWantsALoginAndTakesWhatTheUserChooses)
{
    const QByteArray place = "/members.html";
    const auto answer = [this](const QByteArray &session, const HttpAnswer &film) {
        // Session and film are copied into the handler, since it is called long after this
        // function's arguments are gone.
        return [=](const HttpRequest &request) {
            const bool is_member = request.headers.value("cookie").contains("sid=" + session);
            // The login page comes with a success status, so the missing video and the password
            // field are what tells that the session has ended.
            return is_member ? film : http_ok("<html><title>Log in</title><input type='password'></html>");
        };
    };
    const HttpAnswer film = http_ok("<html><title>Film</title><video src='clip.mp4'></video></html>");
    server.special[place] = answer("old", film);
    const auto serve_clip = [&](const QByteArray &session) {
        server.special["/clip.mp4"] = [=, this](const HttpRequest &request) {
            const bool is_member = request.headers.value("cookie").contains("sid=" + session);
            return is_member ? server.file(request) : refusal("403 Forbidden");
        };
    };
    serve_clip("old");
    Tvideo_downloader &found = *repo.create_downloader({.url = address(u"members.html"_s),
                                                        .headers = u"Cookie:sid=old\r\n"_s,
                                                        .origin = request_origin_radar})
                                    .item;
    found.start_get_infos();
    ASSERT_TRUE(reaches(found, yst_info_avail));
    // Page and film change to the new session together; if the film still took the old cookie, the
    // item could finish without a login.
    server.special[place] = answer("new", film);
    serve_clip("new");
    found.set_autostart(true);
    ASSERT_TRUE(eventually([&] { return in_error_state(found.state()); }));
    EXPECT_TRUE(found.lacks_login()) << story(found);

    const QString file = folder.filePath(u"cookies.txt"_s);
    // The format wants seven fields separated by tabs, with name and value last. The expiry of 0
    // marks a session cookie.
    put(file, "# Netscape HTTP Cookie File\n127.0.0.1\tFALSE\t/\tFALSE\t0\tsid\tnew\n");
    ASSERT_TRUE(found.update_credentials(
        {.credential_type = ECredentialType::ct_cookies_from_file, .cookies_file = file},
        found.login_page()));
    // The item is in an error state and new credentials alone are not relied on to restart it, so
    // it is told to try again once they are in place.
    found.try_again();
    ASSERT_TRUE(reaches(found, yst_done));
    EXPECT_TRUE(is_same(found.final_path(), u"clip.mp4"_s));
}

} // namespace
