/*
 * Counts the visible rows of the main window while a page and its stream, both found by radar, are
 * analysed. A local HTTP server delivers pages whose video tag names the stream, another medium or
 * nothing. Finds go straight into the window's radar finds, with the page as their context. Where
 * a state has to last, a test blocks the info queue, and the order of blocking and finding then
 * decides what is analysed.
 */
#include "gui/rows/download_row.h"
#include "tests/core/net/http_server.h"
#include "tests/gui/main/fixture.h"

#include <QLabel>
#include <QToolButton>

using namespace std::chrono_literals;

namespace {

// With the real yt-dlp, on a site that has one stream.
class RadarRowsTest : public MainWindowTest {
protected:
    void SetUp() override
    {
        // Empty means that no reply has come yet. The wait therefore ends on either reply, and the
        // value then tells whether the engines were found.
        std::optional<bool> is_found;
        engines_.find_engines(true, [&](bool found) { is_found = found; });
        ASSERT_TRUE(wait_for([&] { return is_found.has_value(); }) && *is_found);
    }

    static HttpAnswer serve(const HttpRequest &request)
    {
        // The query of the clip is passed on to its variant: "/clip.m3u8?t=5" leads to
        // "low.m3u8?t=5". "names" has exactly the address that find_stream reports, while "renews"
        // has the same clip with another t, so comparing whole addresses would not match them.
        const QMap<QByteArray, QByteArray> files{
            {"/clip.m3u8",
             "#EXTM3U\n#EXT-X-STREAM-INF:BANDWIDTH=1000\nlow.m3u8?" + request.path.split('?').last()},
            {"/low.m3u8", "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\n0.ts\n#EXT-X-ENDLIST\n"},
            {"/names", "<video src='clip.m3u8?t=1798335551'></video>"},
            {"/renews", "<video src='clip.m3u8?t=1798335552'></video>"},
            {"/script", "<video></video>"},
            {"/other", "<video src='other.mp4'></video>"}};
        // The query is cut off for the lookup. A path that isn't in the table, such as "/refuses",
        // gives an empty body and hence the 403.
        const QByteArray body = files[request.path.split('?').first()];
        return body.isEmpty() ? http_answer("403 Forbidden", "Content-Length: 0\r\n", {}) : http_ok(body);
    }

    QString address(const QString &path) const { return site_.url(u'/' + path).toString(); }
    void find(const QString &path, FindKind kind, const QString &page)
    {
        // The page fills both places of the visit, so a stream and its page are linked by the same
        // address.
        const QUrl place(address(page));
        window_.downloads().radar_finds().take(
            {.url = address(path), .kind = kind, .context = {.visit = {place, place}}});
    }
    void find_page(const QString &page) { find(page, FindKind::page, page); }
    void find_stream(const QString &page) { find(u"clip.m3u8?t=1798335551"_s, FindKind::medium, page); }

    qsizetype rows() const
    {
        QCoreApplication::processEvents(); // new ones get their places together
        // isHidden tells of the row's own state, so a row counts even when a window around it
        // isn't shown.
        return std::ranges::count_if(window_.findChildren<QFrame *>(), [](const QFrame *frame) {
            return dynamic_cast<const DownloadRow *>(frame) && !frame->isHidden();
        });
    }

    // Until all is analysed, and a little longer.
    qsizetype most_rows() const
    {
        // The maximum is kept because a second row that appears briefly and vanishes would be
        // missed by a count at the end. Each poll counts the rows first, by way of the comma
        // operator; the second wait never succeeds and so lasts its full 200 ms.
        qsizetype most = 0;
        const auto look = [&] { most = std::max(most, rows()); };
        EXPECT_TRUE(wait_for([&] { return look(), repo_.radar_pending_count() == 0; }));
        wait_for([&] { return look(), false; }, 200ms);
        return most;
    }

    const HttpServer site_{&serve};
};

// The page, and whether it is analysed before the user presses Play.
class PageAndStream : public RadarRowsTest,
                      public testing::WithParamInterface<std::tuple<const char *, bool>> {};

TEST_P(PageAndStream, HaveOneRowAtAnyTime)
{
    const QString page = QString::fromLatin1(std::get<0>(GetParam()));
    find_page(page);
    if (std::get<1>(GetParam())) {
        // "script" has a video tag without a source and gets no row, whereas the refused page does
        // get one.
        EXPECT_EQ(most_rows(), page == "script"_L1 ? 0 : 1) << "a page without a film has none";
    }
    find_stream(page);
    // No analysis is waited for here: the stream has to share the page's row or bring the only one
    // immediately.
    EXPECT_EQ(rows(), 1) << "at once";
    EXPECT_EQ(most_rows(), 1);
    EXPECT_EQ(rows(), 1);
    ASSERT_EQ(repo_.getlist().size(), 1);
    EXPECT_EQ(repo_.getlist().first()->state(), yst_info_avail);
    EXPECT_FALSE(
        child<QLabel>(window_, [](const QLabel &label) { return label.text() == "Already added ..."_L1; }));
}

// Four pages, each with and without the analysis beforehand, make eight cases.
INSTANTIATE_TEST_SUITE_P(Radar, PageAndStream,
                         testing::Combine(testing::Values("names", "renews", "script", "refuses"),
                                          testing::Bool()));

TEST_F(RadarRowsTest, WhatTheUserRemovesAtOnceDoesNotComeBackWithItsPage)
{
    find_stream(u"names"_s);
    ASSERT_EQ(rows(), 1);
    // Removed before its page is known. The page names the same address, so its analysis must not
    // bring the stream back.
    repo_.getlist().first()->delete_item(true, false);
    find_page(u"names"_s);
    EXPECT_EQ(most_rows(), 0);
}

TEST_F(RadarRowsTest, APageThatIsStoppedWithoutARowStaysStopped)
{
    settings_.commit_value(setting::autostart_download, true);
    // The page stays unanalysed, and without a row, until it is stopped. Stopping has to give it a
    // row, and autostart must not set it going again.
    repo_.surroundings().info_queue.set_blocked(true);
    find_page(u"names"_s);
    Tvideo_downloader &page = *repo_.getlist().first();
    page.stop_async();
    EXPECT_TRUE(wait_for([&] { return rows() == 1; }));
    EXPECT_FALSE(repo_.busy());
}

TEST_F(RadarRowsTest, AChangeOfModeEndsNoAnalysisThatTheUserAskedFor)
{
    repo_.surroundings().info_queue.set_blocked(true);
    // This is the way of an address that the user enters, unlike the finds of the other tests, so
    // changing the mode must leave it in the queue.
    window_.downloads().analyse_url(address(u"names"_s));
    for (const QString &mode : {u"Clipboard"_s, u"Manual"_s}) {
        button<QToolButton>(window_, mode)->click();
        EXPECT_TRUE(repo_.getlist().value(0)->in_info_queue());
    }
}

TEST_F(RadarRowsTest, StopAllHoldsAPageThatWaitsForTheAnalysisOfItsStream)
{
    settings_.commit_value(setting::autostart_download, true);
    find_page(u"other"_s);
    Tvideo_downloader &page = *repo_.getlist().first();
    // The page has to be fetching before the queue is blocked: its own analysis can then finish,
    // while that of the stream found afterwards can't begin.
    ASSERT_TRUE(wait_for([&] { return page.state() == yst_info_fetching; }));
    repo_.surroundings().info_queue.set_blocked(true);
    find_stream(u"other"_s);
    ASSERT_TRUE(wait_for([&] { return page.state() == yst_info_avail; }));
    // Only one of the two is shown, as the page waits to learn whether the stream is its own
    // medium.
    ASSERT_EQ(rows(), 1);

    window_.downloads().stop_all();
    // Stopping ends the wait, so both get rows, and the page must not start by itself later.
    EXPECT_TRUE(wait_for([&] { return rows() == 2; }));
    EXPECT_FALSE(page.autostart());
    EXPECT_FALSE(page.busy());
}

TEST_F(RadarRowsTest, APageWithAnotherMediumGetsARowOfItsOwn)
{
    find_stream(u"other"_s);
    find_page(u"other"_s);
    // The page names other.mp4 and the find is clip.m3u8, so neither replaces the other, and both
    // rows are still there at the end.
    EXPECT_EQ(most_rows(), 2);
    EXPECT_EQ(rows(), 2);
}

} // namespace
