#include "core/text/addresses.h"
#include "radar/finds/radar_finds.h"
#include "tests/core/wait_for.h"
#include "tests/files.h"
#include "tests/print.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const TextCipher as_it_is = [](const QString &text) { return text; };

// Without engines, so what is found stays unanalysed.
class Finds : public testing::Test {
protected:
    Finds()
    {
        repo_.surroundings().storage.working_folder = folder_.path();
        repo_.surroundings().info_queue.set_blocked(true);
        QObject::connect(&finds_, &RadarFinds::shown,
                         [this](const Tvideo_downloader &item) { rows_ += item.url(); });
    }

    // A player's request, with the pieces that the answer names.
    void play_live(const QString &address, const QStringList &pieces)
    {
        finds_.take({.url = address,
                     .headers = asked_by_,
                     .received = marks_of_playlist(address, pieces, true),
                     .context = {.visit = {page_, page_}}});
    }
    void redirect(const QString &address, const QString &place, bool is_part = false)
    {
        finds_.take({.url = address,
                     .kind = FindKind::redirection,
                     .headers = asked_by_,
                     .received = {address_mark(place)},
                     .context = {.visit = {page_, page_}},
                     .is_part = is_part});
    }
    // Its server signs the address anew each time.
    void play_signed(const QString &signature, std::chrono::seconds opened)
    {
        const QUrl page(u"https://x.org/film"_s);
        const QString address = u"https://x.org/get?sig="_s + signature;
        finds_.take({.url = address,
                     .received = marks_of_file(address, 5000, u"\"film 1\""_s),
                     .context = {.visit = {page, page, std::chrono::steady_clock::time_point(opened)}}});
    }
    void play_file(const QString &address, const QString &validator)
    {
        finds_.take({.url = address, .received = marks_of_file(address, 5000, validator)});
    }

    const QUrl page_{u"https://x.org/live"_s};
    const HeaderList asked_by_{{u"Referer"_s, u"https://x.org/"_s}};
    QTemporaryDir folder_;
    Engines engines_;
    TDownloadRepo repo_{engines_, as_it_is, as_it_is};
    RadarFinds finds_{repo_, [this](const TFullRequest &request) {
                          const auto [item, is_new] = repo_.create_downloader(request);
                          return is_new ? item : nullptr;
                      }};
    QStringList rows_;
};

TEST_F(Finds, APlayerThatAsksAgainAndAgainPlaysOneStream)
{
    for (int second = 0; second < 50; ++second)
        play_live(u"https://x.org/live.m3u8?_=%1"_s.arg(second),
                  {u"https://x.org/%1.ts"_s.arg(second), u"https://x.org/%1.ts"_s.arg(second + 1)});
    play_live(u"https://x.org/live.m3u8?channel=2"_s, {u"https://x.org/b1.ts"_s});
    EXPECT_EQ(rows_, (QStringList{u"https://x.org/live.m3u8?_=0"_s, u"https://x.org/live.m3u8?channel=2"_s}));
}

TEST_F(Finds, ASignedFileIsKnownAtItsNextVisit)
{
    play_file(u"https://x.org/get?expires=1&sig=a"_s, u"\"film 1\""_s);
    play_file(u"https://x.org/get?expires=2&sig=b"_s, u"\"film 1\""_s);
    play_file(u"https://x.org/get?expires=2&sig=c"_s, u"\"film 2\""_s);
    EXPECT_EQ(rows_.size(), 2);
}

TEST_F(Finds, AndAfterARestart)
{
    const ItemStorage &storage = repo_.surroundings().storage;
    const QString address = u"https://x.org/get?expires=1&sig=a"_s;
    const TFullRequest request{.url = address,
                               .origin = request_origin_radar,
                               .received = marks_of_file(address, 5000, u"\"film 1\""_s)};
    const ItemRecordPtr record = storage.open(request);
    ASSERT_TRUE(storage.take_document(*record, R"({"id": "get", "ext": "mp4", "extractor_key": "Generic"})"));
    ASSERT_TRUE(storage.save_progress(*record));
    repo_.create_downloader({.url = address}); // brings it back
    play_file(u"https://x.org/get?expires=2&sig=b"_s, u"\"film 1\""_s);
    EXPECT_EQ(rows_, QStringList());
}

// As with the news of every evening.
TEST_F(Finds, ALiveAddressHasTheNextProgrammeOnceTheLastRecordingHasEnded)
{
    const ItemStorage &storage = repo_.surroundings().storage;
    const QString address = u"https://x.org/live.m3u8"_s;
    const ItemRecordPtr record =
        storage.open({.url = address, .headers = header_text(asked_by_), .origin = request_origin_radar});
    ASSERT_TRUE(storage.take_document(*record, R"({"id": "live", "extractor_key": "Generic", "is_live": true,
        "formats": [{"format_id": "0", "ext": "mp4", "url": "https://x.org/live.m3u8"}]})"));
    ASSERT_TRUE(storage.save_progress(*record));
    Tvideo_downloader &first =
        *repo_.create_downloader({.url = address, .headers = header_text(asked_by_)}).item;
    const auto play_at = [&](std::chrono::seconds opened) {
        const RadarVisit visit{page_, page_, std::chrono::steady_clock::time_point(opened)};
        finds_.take({.url = address, .headers = asked_by_, .received = {1}, .context = {.visit = visit}});
        return repo_.getlist().size();
    };
    EXPECT_EQ(play_at(1s), 1) << "it has not ended";
    put(folder_.filePath(u"news.mp4"_s), "film");
    ASSERT_TRUE(first.write_final_path(folder_.filePath(u"news.mp4"_s)));
    EXPECT_EQ(play_at(1s), 1) << "the viewer has stayed";
    EXPECT_EQ(play_at(2s), 2);
    EXPECT_EQ(play_at(2s), 2);
    EXPECT_EQ(rows_, QStringList{address});
}

TEST_F(Finds, WhatTheBrowserGetsAtHomeCountsThoughItsNameHasLedElsewhere)
{
    const QString address = u"https://wiki.company.com/film"_s;
    const auto play = [&](bool is_at_home) {
        finds_.take(
            {.url = address, .received = {1}, .is_from_home = true, .context = {.is_at_home = is_at_home}});
        Tvideo_downloader &item = *repo_.getlist().value(0);
        item.set_prefer_playlist(!item.prefer_playlist()); // so it is saved
        return item.request().leads_home;
    };
    EXPECT_TRUE(play(true));
    EXPECT_FALSE(play(false)) << "any page may show a film that is there";
    repo_.surroundings().moved_hosts += u"wiki.company.com"_s;
    EXPECT_TRUE(play(true));
}

TEST_F(Finds, WhereAPartLeadsIsNoFilmEither)
{
    for (const auto &place : {u"https://edge.org/7.m3u8"_s, u"https://edge.org/8.m3u8"_s})
        redirect(u"https://x.org/sound.m3u8?t=7"_s, place, true);
    play_live(u"https://edge.org/7.m3u8"_s, {});
    EXPECT_EQ(rows_, QStringList());
}

TEST_F(Finds, WhatTheUserRemovesDoesNotComeBackWhileItPlays)
{
    play_live(u"https://x.org/live.m3u8?_=1"_s, {u"https://x.org/1.ts"_s, u"https://x.org/2.ts"_s});
    repo_.getlist().first()->delete_item(true, false);
    play_live(u"https://x.org/live.m3u8?_=2"_s, {u"https://x.org/2.ts"_s, u"https://x.org/3.ts"_s});
    EXPECT_TRUE(repo_.getlist().isEmpty());
}

TEST_F(Finds, WhatTheUserRemovesComesBackWhenItsPageIsOpenedAnew)
{
    play_signed(u"a"_s, 1s);
    repo_.getlist().first()->delete_item(true, false);
    play_signed(u"b"_s, 1s);
    EXPECT_EQ(rows_.size(), 1) << "the viewer has jumped ahead";
    play_signed(u"c"_s, 2s);
    EXPECT_EQ(rows_.size(), 2);
}

TEST_F(Finds, WhatRadarHasDroppedWhenItWasLeftIsFoundAtTheNextVisit)
{
    for (const RadarVisit &visit : {RadarVisit(), RadarVisit{page_, page_}}) {
        const TDownloaditemToParse page{
            .url = page_.toString(), .kind = FindKind::page, .context = {.visit = visit}};
        finds_.take(page);
        ASSERT_EQ(repo_.getlist().size(), 1);
        finds_.drop_unshown();
        EXPECT_TRUE(wait_for([&] { return repo_.getlist().isEmpty(); }));
        finds_.take(page);
        EXPECT_EQ(repo_.getlist().size(), 1);
        finds_.drop_unshown();
    }
}

TEST_F(Finds, ARedirectionGetsNoRowBesideWhereItLeads)
{
    for (int server = 1; server < 4; ++server) { // each time another one
        const QString place = u"https://edge%1.org/live.m3u8"_s.arg(server);
        redirect(u"https://x.org/live.m3u8"_s, place);
        play_live(place, {place + "/1.ts"_L1});
    }
    EXPECT_EQ(rows_, QStringList{u"https://edge1.org/live.m3u8"_s});
    EXPECT_EQ(repo_.getlist().size(), 1);
    EXPECT_FALSE(repo_.url_is_blacklisted(u"https://x.org/live.m3u8"_s, false)) << "it leads on tomorrow";
}

TEST_F(Finds, ARowTakesTheFreshAddressAndIsTriedAgainWhenItsPageIsOpenedAnew)
{
    play_signed(u"a"_s, 1s);
    Tvideo_downloader &film = *repo_.getlist().first();
    ASSERT_TRUE(wait_for([&] { return film.state() == yst_engine_error; })) << "there is none";
    int tries = 0;
    QObject::connect(&film, &Tvideo_downloader::OnYdlOperation,
                     [&](eydl_state state) { tries += state == yst_info_queue; });
    play_signed(u"b"_s, 1s);
    EXPECT_EQ(film.url(), u"https://x.org/get?sig=b"_s);
    EXPECT_EQ(tries, 0) << "a player that asks again and again";
    play_signed(u"c"_s, 2s);
    play_signed(u"d"_s, 2s);
    EXPECT_EQ(tries, 1);
    EXPECT_EQ(film.url(), u"https://x.org/get?sig=d"_s);
    EXPECT_EQ(rows_.size(), 1);
}

// It would have the film hidden, or fetched without the viewer's cookies.
TEST_F(Finds, NoOtherSiteSpeaksForAFilm)
{
    play_signed(u"a"_s, 1s);
    const Tvideo_downloader &film = *repo_.getlist().first();
    const MediumMarks marks = film.request().received;
    const auto ask = [&](const QString &address, const HeaderList &headers, const MediumMarks &received) {
        finds_.take({.url = address, .headers = headers, .received = received});
        EXPECT_EQ(film.url(), u"https://x.org/get?sig=a"_s);
    };
    ask(u"https://evil.org/get"_s, {}, marks);
    ask(u"https://x.org/get?sig=b"_s, {{u"Referer"_s, u"https://evil.org/"_s}}, marks);
    ask(u"https://x.org/get?sig=b"_s, {{u"Sec-Fetch-Site"_s, u"cross-site"_s}}, marks);

    const QString next = u"https://x.org/next.mp4"_s;
    ask(next, {{u"Origin"_s, u"https://evil.org"_s}}, {1});
    ASSERT_TRUE(wait_for([&] {
        return std::ranges::all_of(
            repo_.getlist(), [](const Tvideo_downloader *item) { return item->state() == yst_engine_error; });
    }));
    rows_.clear();
    ask(next, {}, {2});
    EXPECT_EQ(rows_, QStringList{next});
}

TEST_F(Finds, SongsOfOnePageAreToldApart)
{
    QStringList titles;
    for (const QString &song : {u"1"_s, u"2"_s})
        finds_.take({.url = u"https://x.org/%1.mp3"_s.arg(song), .context = {.title = u"Album"_s}});
    for (const Tvideo_downloader *item : repo_.getlist())
        titles += item->request().title;
    EXPECT_EQ(titles, (QStringList{u"Album"_s, u"Album - 2"_s}));
    const Tvideo_downloader &second = *repo_.getlist().last();
    repo_.getlist().first()->delete_item(true, false);
    EXPECT_FALSE(wait_for([&] { return second.request().title != u"Album - 2"_s; }, 300ms)) << "it has one";
    finds_.take({.url = u"https://x.org/3.mp3"_s, .context = {.title = u"Album"_s}});
    EXPECT_EQ(repo_.getlist().last()->request().title, u"Album"_s);
    EXPECT_EQ(second.request().title, u"Album - 2"_s);
}

// Which tells nothing of a page that was open before radar was.
TEST_F(Finds, ARowTakesTheTitleOfItsPageOnceThatIsOpenedAnew)
{
    using enum TitleSource;
    const auto play = [this](const QString &title, TitleSource source) {
        finds_.take({.url = u"https://cdn.org/final-cut/master.m3u8"_s,
                     .headers = {{u"Referer"_s, u"https://www.x.org/"_s}},
                     .context = {.title = title, .title_source = source}});
        return repo_.getlist().first()->request().title;
    };
    EXPECT_EQ(play({}, address), u""_s); // called after its file
    EXPECT_EQ(play(u"www.x.org"_s, address), u""_s);
    EXPECT_EQ(play(u"Roads"_s, any_page), u"Roads"_s) << "whose player has fetched it ahead";
    EXPECT_EQ(play(u"Waves"_s, own_page), u"Waves"_s);
    EXPECT_EQ(play(u"(1) Waves"_s, own_page), u"Waves"_s) << "it has one";
    EXPECT_EQ(play(u"Roads"_s, any_page), u"Waves"_s);
    EXPECT_EQ(rows_.size(), 1);
}

TEST_F(Finds, WhatTheUserHasTypedBeforeTheLastEndStays)
{
    Tvideo_downloader &item = *repo_
                                   .create_downloader({.url = u"https://cdn.org/film/master.m3u8"_s,
                                                       .origin = request_origin_radar,
                                                       .title = u"www.x.org"_s})
                                   .item;
    item.set_final_name(u"Mine"_s);
    finds_.take({.url = u"https://cdn.org/next/master.m3u8"_s});
    EXPECT_EQ(item.request().title, u"www.x.org"_s) << "else a better one would replace the name";
}

TEST_F(Finds, AQualityAloneGivesWayToTheWholeFilm)
{
    const QString kept = u"https://cdn.org/film/480.m3u8"_s; // in the list since the last run
    const QString quality = u"https://cdn.org/film/720.m3u8"_s;
    repo_.create_downloader({.url = kept, .origin = request_origin_radar});
    finds_.take({.url = quality});
    finds_.take({.url = u"https://cdn.org/film/master.m3u8"_s,
                 .qualities = {address_mark(quality), address_mark(kept)}});
    ASSERT_TRUE(wait_for([&] { return repo_.getlist().size() == 2; }));
    EXPECT_EQ(repo_.getlist().first()->url(), kept);
    EXPECT_EQ(repo_.getlist().last()->url(), u"https://cdn.org/film/master.m3u8"_s);
}

TEST_F(Finds, OfAnAdvertisementAndTheFilmTheLongerHasTheTitle)
{
    const auto play = [this](const QString &name, double length, const QString &title = u"Waves"_s,
                             const QUrl &page = QUrl(u"https://x.org/film"_s)) {
        finds_.take(
            {.url = u"https://cdn.org/%1/master.m3u8"_s.arg(name),
             .length = length,
             .context = {.visit = {page, page}, .title = title, .title_source = TitleSource::any_page}});
    };
    play(u"spot"_s, 20);
    play(u"film"_s, 5400);
    play(u"spot2"_s, 20);
    play(u"part-2"_s, 5500);
    play(u"morning"_s, 60, u"News"_s, {}); // its page was open before radar
    play(u"evening"_s, 1200, u"News"_s, {});
    QStringList titles;
    for (const Tvideo_downloader *item : repo_.getlist())
        titles += item->request().title;
    EXPECT_EQ(titles, (QStringList{u"Waves - spot"_s, u"Waves"_s, u"Waves - spot2"_s, u"Waves - part-2"_s,
                                   u"News"_s, u"News - evening"_s}))
        << "news of another page are no advertisement";
}

TEST_F(Finds, FilmsThatACookieChoosesHaveARowEach)
{
    for (const quint64 film : {1, 2, 1})
        finds_.take({.url = u"https://x.org/play.m3u8"_s,
                     .headers = {{u"Cookie"_s, u"film=%1"_s.arg(film)}},
                     .received = {film},
                     .content = film});
    EXPECT_EQ(rows_.size(), 2);
}

// The browser has shown what its site gets, and any page may name another one.
TEST_F(Finds, GetNothingOfTheSettings)
{
    repo_.surroundings().find_credential = [](const QString &, const QString &) {
        return TCredential{.friendly_name = u"x"_s, .credential_type = ECredentialType::ct_username_password};
    };
    finds_.take({.url = u"https://x.org/get"_s, .headers = {{u"Accept"_s, u"*/*"_s}}});
    finds_.take({.url = u"https://x.org/film"_s, .kind = FindKind::page, .is_named = true});
    QList<ECredentialType> types;
    for (const Tvideo_downloader *item : repo_.getlist())
        types += item->credentials().value(0).credential_type;
    EXPECT_EQ(types, QList<ECredentialType>(2, ECredentialType::ct_noauth));
}

TEST_F(Finds, OnlyWebAddressesAreDownloaded)
{
    finds_.take({.url = u"zem://dzr:42"_s, .kind = FindKind::page});
    EXPECT_TRUE(repo_.getlist().isEmpty());
}

} // namespace
