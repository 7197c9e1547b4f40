#include "gui/downloads/browser_questions.h"
#include "tests/gui/download_fixture.h"

namespace {

using enum ECookieFetchState;

class BrowserQuestion : public DownloadWindows {
protected:
    // A fetch that goes on fails here: there is no browser to start.
    TCookiesDict cookies_;
    TCookieExtractor extractor_{cookies_, {.browser_name = u"chromium"_s, .remote_debug_port = 1}};
    BrowserQuestions browser_questions_{questions_};
};

TEST_F(BrowserQuestion, ABrowserIsClosedOnlyWithConsent)
{
    const struct {
        QString caption;
        bool is_closed;
        ECookieFetchState state;
    } cases[] = {{u"Automatic"_s, true, cookiefetch_failed},
                 {u"Shutdown"_s, true, cookiefetch_failed},
                 {u"Manual"_s, false, cookiefetch_failed},
                 {u"Cancel"_s, false, cookiefetch_canceled}};
    for (const auto &[caption, is_closed, state] : cases) {
        SCOPED_TRACE(caption.toStdString());
        const auto browser = new_runapp_from_args({u"sleep"_s, u"600"_s});
        ASSERT_TRUE(browser->run());
        ASSERT_TRUE(wait_for([&] { return browser->is_running(); }));

        extractor_.set_keep_remote_mode(true); // from an earlier answer
        browser_questions_.OnBrowserShutdownRequest(extractor_, browser);
        click(*window(), caption);
        EXPECT_TRUE(wait_for([&] { return !questions_.is_active() && extractor_.fetch_state() == state; }));
        EXPECT_EQ(browser->is_finished(), is_closed);
        EXPECT_EQ(extractor_.keep_remote_mode(), caption == "Automatic"_L1);
        extractor_.cancel_fetch();
    }
}

TEST_F(BrowserQuestion, ALoginEndsWithTheUsersWord)
{
    browser_questions_.OnBrowserStartRequest(extractor_, nullptr, nullptr);
    click(*window(), u"I'm authenticated"_s);
    EXPECT_TRUE(wait_for([&] { return extractor_.fetch_state() == cookiefetch_failed; }));

    browser_questions_.OnBrowserStartRequest(extractor_, nullptr, nullptr);
    window()->close();
    EXPECT_TRUE(wait_for([&] { return extractor_.fetch_state() == cookiefetch_canceled; }));
}

TEST_F(BrowserQuestion, ABrowserInTheWayGivesPlaceWhileTheQuestionStays)
{
    const auto in_the_way = new_runapp_from_args({u"sleep"_s, u"600"_s});
    const auto for_login = new_runapp_from_args({u"sleep"_s, u"600"_s});
    ASSERT_TRUE(in_the_way->run());
    ASSERT_TRUE(wait_for([&] { return in_the_way->is_running(); }));

    browser_questions_.OnBrowserStartRequest(extractor_, in_the_way, for_login);
    click(*window(), u"Close browser"_s);
    EXPECT_TRUE(wait_for([&] { return for_login->is_running(); }));
    EXPECT_TRUE(in_the_way->is_finished());
    EXPECT_TRUE(questions_.is_active());
    window()->close();
}

} // namespace
