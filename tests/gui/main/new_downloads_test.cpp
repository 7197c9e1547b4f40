#include "gui/controls/switch.h"
#include "tests/gui/main/fixture.h"

#include <QLabel>

namespace {

const auto both = u"https://x.org/watch?v=1&list=2"_s; // names a video and a playlist

TEST_F(MainWindowTest, ANewDownloadTakesWhatTheSettingsSay)
{
    settings_.commit_value(setting::conversion_profile, EConversionProfile::mp3);
    settings_.commit_value(setting::audio_normalize, true);
    settings_.commit_value(setting::subtitle_languages, {u"fr"_s, u"en"_s});
    window_.downloads().analyse_url(u"https://x.org/1"_s);
    const Tvideo_downloader &item = *repo_.getlist().value(0);
    EXPECT_TRUE(item.is_mp3());
    EXPECT_TRUE(item.audio_normalize());
    EXPECT_EQ(item.subtitle_languages(), "fr en"_L1);
}

TEST_F(MainWindowTest, AnAddressIsAddedOnce)
{
    window_.downloads().analyse_url(u"https://x.org/1"_s);
    window_.downloads().analyse_url(u"https://x.org/1"_s);
    window_.downloads().analyse_url({});
    EXPECT_EQ(repo_.getlist().size(), 1);
    EXPECT_TRUE(
        child<QLabel>(window_, [](const QLabel &label) { return label.text() == "Already added ..."_L1; }));
}

TEST_F(MainWindowTest, WhereAnAddressNamesBothTheUserChooses)
{
    window_.downloads().analyse_url(both);
    QDialog *question = window();
    ASSERT_TRUE(question);
    child<Switch>(*question)->setChecked(true); // remember
    click(*question, u"playlist"_s);
    EXPECT_TRUE(wait_for([&] { return repo_.getlist().value(0)->prefer_playlist(); }));
    EXPECT_EQ(settings_.value(setting::prefer_playlist), EPlaylistPolicy::prefer_playlist);
}

TEST_F(MainWindowTest, WhoeverClosesThatQuestionDoesNotWantTheDownload)
{
    window_.downloads().analyse_url(both);
    QDialog *question = window();
    ASSERT_TRUE(question);
    question->close();
    EXPECT_TRUE(wait_for([&] { return repo_.getlist().isEmpty(); }));
}

} // namespace
