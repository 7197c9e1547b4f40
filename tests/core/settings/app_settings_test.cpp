#include "core/settings/app_settings.h"
#include "tests/core/settings/fixture.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

class AppSettings : public Settings {
protected:
    const std::unique_ptr<TAppSettings> settings_ = new_settings();
};

TEST_F(AppSettings, AHandlerIsToldOfEachChangeAndCantCommitItsOwnSetting)
{
    QList<float> scales;
    settings_->set_on_change(setting::gui_scale, [&](float scale) {
        scales += scale;
        EXPECT_FALSE(settings_->commit_value(setting::gui_scale, 1));
    });
    EXPECT_TRUE(settings_->commit_value(setting::gui_scale, 2));
    EXPECT_FALSE(settings_->commit_value(setting::gui_scale, 2));
    EXPECT_EQ(scales, QList<float>{2});
}

TEST_F(AppSettings, WithoutAPathTheFileLiesAmongTheUsersData)
{
    const QTemporaryDir data;
    const QByteArray before = qgetenv("XDG_DATA_HOME");
    qputenv("XDG_DATA_HOME", QFile::encodeName(data.path()));
    TAppSettings settings({}, {}, [](int) {});
    qputenv("XDG_DATA_HOME", before);
    EXPECT_EQ(settings.save(true), 0);
    EXPECT_TRUE(QFile::exists(data.filePath(u"ZEM/test_settings/6/settings.json"_s)));
}

TEST_F(AppSettings, AKeyWithoutARowIsNamed)
{
    EXPECT_THAT([&] { settings_->value(SettingKey<bool>("rowless")); },
                testing::ThrowsMessage<std::out_of_range>(testing::HasSubstr("\"rowless\"")));
}

TEST_F(AppSettings, AHandlerThatThrowsIsRemovedAndTheChangeStays)
{
    int calls = 0;
    settings_->set_on_change(setting::search_beta, [&](bool) {
        ++calls;
        throw std::runtime_error("no");
    });
    EXPECT_TRUE(settings_->commit_value(setting::search_beta, true));
    EXPECT_TRUE(settings_->commit_value(setting::search_beta, false));
    EXPECT_EQ(calls, 1);
}

TEST_F(AppSettings, EditsCountOnceTheyAreApplied)
{
    const QLatin1StringView theme = setting::gui_theme.name;
    EXPECT_TRUE(settings_->set_edit_value(theme, TValue(u"dark"_s)));
    EXPECT_EQ(settings_->value(setting::gui_theme), u"light");
    settings_->editing_cancel();
    EXPECT_EQ(tvalue_to_text(settings_->edit_value(theme)), u"light");

    settings_->set_edit_value(theme, TValue(u"dark"_s));
    settings_->editing_apply();
    EXPECT_EQ(settings_->value(setting::gui_theme), u"dark");
}

TEST_F(AppSettings, OnlyASettingThatTheUserEditsRefusesCommits)
{
    settings_->set_edit_value(setting::probe_max.name, TValue(8));
    EXPECT_FALSE(settings_->commit_value(setting::probe_max, 2));
    EXPECT_TRUE(settings_->commit_value(setting::prefer_playlist, EPlaylistPolicy::prefer_video));
    settings_->editing_apply();
    EXPECT_EQ(settings_->value(setting::probe_max), 8);
    EXPECT_EQ(settings_->value(setting::prefer_playlist), EPlaylistPolicy::prefer_video);
}

TEST_F(AppSettings, DefaultsComeBackWhenTheyAreAppliedAndOnlyForWhatIsShown)
{
    settings_->commit_value(setting::auth_credentials, {TCredential{.friendly_name = u"mine"_s}});
    settings_->commit_value(setting::runtime_download_mode_state, EGUIDownloadModeState::Clipboard);
    settings_->editing_set_defaults();
    settings_->editing_cancel();
    EXPECT_EQ(settings_->value(setting::auth_credentials).size(), 1);

    settings_->editing_set_defaults();
    settings_->editing_apply();
    EXPECT_TRUE(settings_->value(setting::auth_credentials).isEmpty());
    EXPECT_EQ(settings_->value(setting::runtime_download_mode_state), EGUIDownloadModeState::Clipboard);
}

TEST_F(AppSettings, NumbersOfAnyTypeBecomeWhatASettingHolds)
{
    EXPECT_TRUE(settings_->commit_value(setting::radar_minimum_size_mb.name, TValue(2.5)));
    EXPECT_EQ(settings_->value(setting::radar_minimum_size_mb), 2);
    EXPECT_TRUE(settings_->commit_value(setting::gui_scale.name, TValue(2)));
    EXPECT_EQ(settings_->value(setting::gui_scale), 2);
    EXPECT_TRUE(settings_->commit_value(setting::download_mode.name, TValue(3)));
    EXPECT_EQ(settings_->value(setting::download_mode), EDownloadMode::Latest);

    EXPECT_FALSE(settings_->commit_value(setting::download_mode.name, TValue(4)));
    EXPECT_FALSE(settings_->commit_value(setting::probe_max.name, TValue(u"8"_s)));
    EXPECT_FALSE(settings_->set_edit_value(setting::gui_theme.name, TValue(1)));
}

TEST_F(Settings, NothingIsCommittedWhileAValueIsPulled)
{
    const auto settings = new_settings();
    EXPECT_TRUE(settings->pull_value(setting::probe_max.name, [&](const TValue &) {
        EXPECT_FALSE(settings->commit_value(setting::probe_max, 9));
    }));
    EXPECT_EQ(settings->unlock_changes(setting::probe_max.name), 0);
    EXPECT_TRUE(settings->commit_value(setting::probe_max, 9));
}

TEST_F(Settings, AnEditCanBeAmendedOrRefused)
{
    const auto settings = new_settings();
    const QLatin1StringView number = setting::probe_max.name;
    settings->set_on_value_tracking(number, [](const TValue &, TValue &edited) {
        edited = TValue(*edited.get<int>() / 2 * 2);
        return *edited.get<int>() > 0;
    });
    EXPECT_TRUE(settings->set_edit_value(number, TValue(7)));
    EXPECT_FALSE(settings->set_edit_value(number, TValue(1)));
    EXPECT_EQ(*settings->edit_value(number).get<int>(), 6);
}

} // namespace
