/*
 * Drives the mode buttons of the main window and hands it finds of the radar client, then checks
 * which mode remains and which downloads exist. The fixture moves the home folder to a temporary
 * one before it offers radar to the window. Two tests answer the questions that follow a click on
 * Radar; others emit the client's signal themselves, so finds arrive without a proxy. The last
 * test uses the plain window fixture and stored downloads only.
 */
#include "gui/main/modes.h"
#include "radar/client/radar_media_client.h"
#include "tests/gui/main/fixture.h"

#include <QToolButton>

namespace {

// Radar has not been installed in this home, and tarnel is never started.
class RadarModeTest : public MainWindowTest {
protected:
    RadarModeTest()
    {
        // Has to happen before offer_radar. The XDG variables would take precedence over HOME when
        // standard folders are worked out, so they are unset, and the memory backend keeps
        // GSettings changes within the process.
        qputenv("HOME", folder_.path().toUtf8());
        qputenv("GSETTINGS_BACKEND", "memory");
        qunsetenv("XDG_CONFIG_HOME");
        qunsetenv("XDG_DATA_HOME");
        window_.modes().offer_radar(radar_, questions_);
        questions_.set_parent_window(&window_);
    }
    ~RadarModeTest() override { qputenv("HOME", home_); }

    bool is_manual() const { return button<QToolButton>(window_, u"Manual"_s)->isChecked(); }
    static void answer(const QString &title, const QString &caption)
    {
        // Waiting for the title keeps two questions in a row apart. A failed ASSERT leaves only
        // this helper, not the test that called it.
        ASSERT_TRUE(wait_for([&] { return window() && window()->windowTitle() == title; }));
        click(*window(), caption);
    }

    // Initialised before the constructor's body runs, so it holds the HOME from before the change.
    const QByteArray home_ = qgetenv("HOME");
    TRadarMediaClient radar_{settings_, repo_, folder_.filePath(u"none"_s)};
};

TEST_F(RadarModeTest, WithoutConsentNothingIsInstalledAndTheModeIsManualAgain)
{
    button<QToolButton>(window_, u"Radar"_s)->click();
    answer(u"Radar mode activation"_s, u"Close"_s);
    EXPECT_TRUE(wait_for([&] { return is_manual(); }));
    EXPECT_FALSE(QFile::exists(folder_.filePath(u".Fetchora6/proxy/CA"_s)));
}

TEST_F(RadarModeTest, AFailedInstallationAndAMissingProxyAreTold)
{
    // A plain file stands where the installation needs its own path, so the first pass ends in the
    // installation error. The pass then removes it, and the second gets further, up to the proxy
    // that can't run.
    const QString obstacle = write(u".Fetchora6/proxy/CA"_s, "a file");
    for (const QString &error : {u"Local proxy installation error"_s, u"Radar mode has stopped"_s}) {
        button<QToolButton>(window_, u"Radar"_s)->click();
        answer(u"Radar mode activation"_s, u"Install"_s);
        answer(error, u"Close"_s);
        EXPECT_TRUE(wait_for([&] { return is_manual(); }));
        QFile::remove(obstacle);
    }
    EXPECT_EQ(settings_.value(setting::runtime_download_mode_state), EGUIDownloadModeState::Manual);
}

TEST_F(RadarModeTest, WhatRadarFindsIsAddedOnceWithItsHeadersAndWithoutAQuestion)
{
    // The address below has both v and list, the case in which this policy could raise a question.
    settings_.commit_value(setting::prefer_playlist, EPlaylistPolicy::ask);
    const QString url = u"https://x.org/watch?v=1&list=2"_s;
    // The same address comes twice with different cookies. One download results, and it carries
    // the header of the later find, "Cookie:b".
    for (const QString &cookie : {u"a"_s, u"b"_s})
        emit radar_.DoNewItemToParse({.url = url, .headers = {{u"Cookie"_s, cookie}}});
    ASSERT_EQ(addresses(), QStringList{url});
    const Tvideo_downloader &item = *repo_.getlist().first();
    EXPECT_EQ(item.request().headers, u"Cookie:b\r\n"_s) << "of the present session";
    EXPECT_EQ(item.request().origin, request_origin_radar);
    EXPECT_TRUE(wait_for([&] { return item.state() != yst_ready; }));
}

TEST_F(RadarModeTest, LeavingItDropsOnlyWhatNobodyHasSeen)
{
    button<QToolButton>(window_, u"Radar"_s)->click();
    // With the queue held, neither find is analysed before the mode changes.
    repo_.surroundings().info_queue.set_blocked(true);
    emit radar_.DoNewItemToParse({.url = u"https://x.org/live.m3u8"_s});
    emit radar_.DoNewItemToParse({.url = u"https://x.org/page"_s, .kind = FindKind::page});
    ASSERT_EQ(addresses().size(), 2);
    button<QToolButton>(window_, u"Manual"_s)->click();
    // The find of kind page goes, the stream stays.
    EXPECT_EQ(addresses(), QStringList{u"https://x.org/live.m3u8"_s});
}

TEST_F(MainWindowTest, AFalseAlarmOfTheRadarVanishesButWhatTheUserAddedStays)
{
    QList<QPointer<Tvideo_downloader>> items;
    for (const auto &[id, origin] : {std::pair(u"user"_s, request_origin_user),
                                     {u"again"_s, request_origin_radar},
                                     {u"radar"_s, request_origin_radar}}) {
        ItemRecord record{.id = id, .state = yst_info_none};
        record.progress.request = {.url = "https://x.org/"_L1 + record.id, .origin = origin};
        items += &make_download(record);
        window_.downloads().add_stored(*items.last());
    }
    // Asking for another try counts as the user's interest, so this radar find stays although its
    // origin and state equal those of items[2].
    items[1]->try_again();
    // The QPointer becomes null when the download is destroyed.
    EXPECT_TRUE(wait_for([&] { return !items[2]; }));
    EXPECT_TRUE(items[0] && items[1]);
    EXPECT_TRUE(repo_.url_is_blacklisted(u"https://x.org/radar"_s, false));
}

} // namespace
