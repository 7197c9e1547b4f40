#include "core/files/file_content.h"
#include "core/os/machine/exe_version.h"
#include "core/settings/settings_file.h"
#include "tests/core/settings/fixture.h"
#include "tests/core/wait_for.h"

#include <QCoreApplication>
#include <QJsonDocument>
#include <QRandomGenerator>

#include <gmock/gmock.h>
#include <sys/wait.h>

using namespace Qt::StringLiterals;

namespace {

class SettingsFile : public Settings {
protected:
    QStringList stored_keys() const { return QJsonDocument::fromJson(content(file_)).object().keys(); }
};

TEST_F(SettingsFile, HoldsOnlyWhatDiffersFromTheDefaults)
{
    const auto settings = new_settings();
    EXPECT_EQ(settings->save(), 0);
    EXPECT_FALSE(QFile::exists(file_));

    settings->commit_value(setting::gui_theme, u"dark"_s);
    settings->commit_value(setting::probe_max, 8);
    EXPECT_EQ(settings->save(), 0);
    EXPECT_EQ(stored_keys(), (QStringList{u"gui_theme"_s, u"probe_max"_s, u"zem_settings"_s}));
    settings->commit_value(setting::probe_max, 4);
    EXPECT_EQ(settings->save(), 0);
    EXPECT_EQ(stored_keys(), (QStringList{u"gui_theme"_s, u"zem_settings"_s}));
}

TEST_F(SettingsFile, IsAsciiThatOnlyItsOwnerCanRead)
{
    const auto settings = new_settings();
    settings->commit_value(setting::target_folder, u"/vidéos/\u65e5\U0001F3AC"_s);
    EXPECT_EQ(settings->save(), 0);
    EXPECT_THAT(content(file_).toStdString(), testing::HasSubstr(R"(/vid\u00e9os/\u65e5\ud83c\udfac)"));
    EXPECT_THAT(content(file_), testing::Each(testing::AllOf(testing::Ge(' '), testing::Le('~'))));
    EXPECT_EQ(QFile::permissions(file_) & ~(QFile::ReadUser | QFile::WriteUser),
              QFile::ReadOwner | QFile::WriteOwner);
}

TEST_F(SettingsFile, GivesEveryKindOfValueBack)
{
    {
        const auto settings = new_settings();
        settings->commit_value(setting::target_folder, u"/vidéos/\u65e5\U0001F3AC"_s);
        settings->commit_value(setting::gui_scale, 1.1F);
        settings->commit_value(setting::purge_finished, false);
        settings->commit_value(setting::update_rule, TAutoUpdateRules::UpdateRule_Never);
        settings->commit_value(setting::subtitle_languages, {u"fr"_s, u"en"_s});
        settings->commit_value(setting::ads_blacklist, {}); // its default is not empty
        settings->commit_value(setting::auth_credentials,
                               {TCredential{.friendly_name = u"mine"_s,
                                            .credential_type = ECredentialType::ct_netrc,
                                            .netrc_command = u"cat netrc"_s}});
        EXPECT_EQ(settings->save(), 0);
    }
    const auto settings = new_settings();
    const SettingsLoad load = settings->load();
    EXPECT_EQ(load.error, 0);
    EXPECT_EQ(load.kept_as, QString());
    EXPECT_EQ(settings->value(setting::target_folder), u"/vidéos/\u65e5\U0001F3AC");
    EXPECT_EQ(settings->value(setting::gui_scale), 1.1F);
    EXPECT_FALSE(settings->value(setting::purge_finished));
    EXPECT_EQ(settings->value(setting::update_rule), TAutoUpdateRules::UpdateRule_Never);
    EXPECT_EQ(settings->value(setting::subtitle_languages), (QStringList{u"fr"_s, u"en"_s}));
    EXPECT_TRUE(settings->value(setting::ads_blacklist).isEmpty());
    const QList<TCredential> credentials = settings->value(setting::auth_credentials);
    ASSERT_EQ(credentials.size(), 1);
    EXPECT_EQ(credentials[0].credential_type, ECredentialType::ct_netrc);
    EXPECT_EQ(credentials[0].netrc_command, u"cat netrc");
}

TEST_F(SettingsFile, OfAnOlderVersionLacksTheNewestFieldsAndMeansWhatItMeant)
{
    ASSERT_TRUE(QDir().mkpath(path(u"new"_s)));
    put(file_, R"({"zem_settings":{},"auth_credentials":{"tk":17,"ni":2,"itk":14,"iqn":"TCredential","v":[)"
               R"({"nf":2,"v":{"friendly_name":{"v":"a"},"username":{"v":"me"}}},)"
               R"({"nf":1,"v":{"friendly_name":{"v":"b"}}}]},)"
               R"("target_resolution":{"tk":3,"v":3},"update_rule":{"tk":3,"v":6}})");
    const auto settings = new_settings();
    EXPECT_EQ(settings->load().defaulted, QStringList());
    const QList<TCredential> credentials = settings->value(setting::auth_credentials);
    ASSERT_EQ(credentials.size(), 2);
    EXPECT_EQ(credentials[0].username, u"me");
    EXPECT_EQ(credentials[1].friendly_name, u"b");
    EXPECT_EQ(settings->value(setting::target_resolution), eTargetResolution::video_sd);
    EXPECT_EQ(settings->value(setting::update_rule), TAutoUpdateRules::UpdateRule_FullAuto);
}

TEST_F(SettingsFile, IsKeptWhenItIsDamaged)
{
    ASSERT_TRUE(QDir().mkpath(path(u"new"_s)));
    for (const QByteArray text : {"", "{}", "[1]", "hello", R"({"zem_settings":{"revision":1},"gui_th)"}) {
        put(file_, text);
        const auto settings = new_settings();
        const SettingsLoad load = settings->load();
        EXPECT_EQ(load.error, 0);
        EXPECT_EQ(content(load.kept_as), text);
        EXPECT_EQ(settings->value(setting::gui_theme), u"light");
        EXPECT_EQ(settings->save(), 0);
        EXPECT_EQ(new_settings()->load().kept_as, QString());
    }

    put(file_, "hello");
    const auto settings = new_settings();
    {
        const FullDisk full(1);
        EXPECT_EQ(settings->load().error, EFBIG);
    }
    EXPECT_EQ(settings->save(), EFBIG);
    EXPECT_EQ(content(file_), "hello") << "there is no copy of it";
}

TEST_F(SettingsFile, LosesOnlyTheMemberThatMakesNoSense)
{
    ASSERT_TRUE(QDir().mkpath(path(u"new"_s)));
    const QByteArray text =
        R"({"zem_settings":{},"unknown":1,"gui_theme":{"tk":18,"v":"dark"},)"
        R"("probe_max":{"tk":1,"v":0},"update_rule":{"tk":3,"v":99},"lang_langid":7} more)";
    put(file_, text);
    const auto settings = new_settings();
    const SettingsLoad load = settings->load();
    EXPECT_THAT(load.defaulted, testing::UnorderedElementsAre(u"update_rule"_s, u"lang_langid"_s));
    EXPECT_EQ(content(load.kept_as), text);
    EXPECT_EQ(settings->value(setting::gui_theme), u"dark");
    EXPECT_EQ(settings->value(setting::update_rule), TAutoUpdateRules::UpdateRule_Daily);
    EXPECT_EQ(settings->value(setting::probe_max), 1) << "a queue that may run nothing would stop all work";
}

TEST_F(SettingsFile, IsLeftAloneWhenItCantBeRead)
{
    const auto settings = new_settings();
    settings->commit_value(setting::gui_theme, u"dark"_s);
    ASSERT_EQ(settings->save(), 0);
    const QByteArray before = content(file_);
    ASSERT_TRUE(QFile::setPermissions(file_, {}));
    const auto denied = new_settings();
    {
        const AsNobody nobody;
        EXPECT_EQ(denied->load().error, EACCES);
    }
    denied->commit_value(setting::gui_theme, u"neither"_s);
    denied->save_on_worker();
    EXPECT_EQ(denied->save(), EACCES) << "though it could";
    ASSERT_TRUE(QFile::setPermissions(file_, QFile::ReadOwner));
    EXPECT_EQ(content(file_), before);
}

TEST_F(SettingsFile, StaysAsItWasWhenTheDiskIsFull)
{
    const auto settings = new_settings();
    settings->commit_value(setting::gui_theme, u"dark"_s);
    ASSERT_EQ(settings->save(), 0);
    const QByteArray before = content(file_);

    settings->commit_value(setting::subtitle_languages, {u"fr"_s});
    {
        const FullDisk full(rlim_t(before.size()));
        EXPECT_EQ(settings->save(), EFBIG);
        EXPECT_EQ(settings->save(), EFBIG);
    }
    EXPECT_EQ(save_errors_, QList<int>{EFBIG}) << "the user is told once";
    EXPECT_EQ(content(file_), before);
    EXPECT_EQ(settings->save(), 0);
    EXPECT_TRUE(stored_keys().contains(u"subtitle_languages"_s));
}

TEST_F(SettingsFile, IsWrittenByItselfSomeTimeAfterAChange)
{
    const auto settings = new_settings(std::chrono::milliseconds(1));
    settings->commit_value(setting::gui_theme, u"dark"_s);
    EXPECT_FALSE(QFile::exists(file_));
    EXPECT_TRUE(wait_for([this] { return QFile::exists(file_); }));
    EXPECT_EQ(stored_keys(), (QStringList{u"gui_theme"_s, u"zem_settings"_s}));
}

TEST_F(SettingsFile, KeepsTheNewestValuesWhoeverWritesItAndTellsOfAWorkersFailure)
{
    {
        const auto earlier = new_settings();
        for (int size = 1; size <= 20; ++size) {
            earlier->commit_value(setting::radar_minimum_size_mb, size);
            earlier->save_on_worker();
        }
        earlier->commit_value(setting::radar_minimum_size_mb, 21);
        EXPECT_EQ(earlier->save(), 0);
    } // and its worker has ended
    const auto settings = new_settings();
    settings->load();
    EXPECT_EQ(settings->value(setting::radar_minimum_size_mb), 21);

    settings->commit_value(setting::gui_theme, u"dark"_s);
    {
        const FullDisk full(1);
        settings->save_on_worker();
        EXPECT_TRUE(wait_for([this] { return save_errors_ == QList<int>{EFBIG}; }));
    }
    EXPECT_EQ(settings->save(), 0) << "it is still to be saved";
    EXPECT_TRUE(stored_keys().contains(u"gui_theme"_s));
}

// Saves 1, 2, 3 and so on, and says so each time, until it is killed.
[[noreturn]] void save_for_ever(TAppSettings &settings, int report)
{
    settings.load();
    for (;;) {
        const qint64 next = settings.value(setting::radar_minimum_size_mb) + 1;
        settings.commit_value(setting::radar_minimum_size_mb, next);
        if (settings.save() != 0 || ::write(report, &next, sizeof next) != sizeof next)
            ::_exit(1);
    }
}

TEST_F(SettingsFile, SurvivesAKillAtAnyMoment)
{
    for (int round = 0; round < 100; ++round) {
        int report[2];
        ASSERT_EQ(::pipe(report), 0);
        const pid_t child = ::fork();
        if (child == 0)
            save_for_ever(*new_settings(), report[1]);
        ::close(report[1]);
        qint64 saved = 0;
        EXPECT_EQ(::read(report[0], &saved, sizeof saved), sizeof saved);
        ::usleep(QRandomGenerator::global()->bounded(5000));
        ::kill(child, SIGKILL);
        ::waitpid(child, nullptr, 0);
        while (::read(report[0], &saved, sizeof saved) == sizeof saved)
            continue;
        ::close(report[0]);

        const auto settings = new_settings();
        EXPECT_EQ(settings->load().kept_as, QString());
        const qint64 found = settings->value(setting::radar_minimum_size_mb);
        EXPECT_TRUE(found == saved || found == saved + 1)
            << found << " after " << saved; // unless it fell silent
    }
}

TEST_F(SettingsFile, TellsWhichProgramWroteIt)
{
    TExeVersion program;
    program.product_id = 70;
    program.hash_bytes = "\xAB";
    const auto settings = new_settings();
    settings->set_program(&program);
    settings->commit_value(setting::probe_max, 8);
    ASSERT_EQ(settings->save(), 0);
    const QJsonValue header = QJsonDocument::fromJson(content(file_))["zem_settings"_L1];
    EXPECT_EQ(header["zem_pid"_L1], 70);
    EXPECT_EQ(header["exe_hash"_L1], u"ab"_s);
}

TEST_F(Settings, TheRevisionOfTheFileStaysAndAForcedSaveHasTheDefaultsToo)
{
    ASSERT_TRUE(TFile::WriteBytes(file_, R"({"zem_settings":{"timestamp":5}})"));
    const auto settings = new_settings();
    settings->load();
    EXPECT_EQ(settings->header().timestamp, 5);
    ASSERT_EQ(settings->save(true), 0);
    const QJsonObject saved = settings_from_file(TFile::ReadRawByteStringFile(file_).value()).value();
    EXPECT_EQ(saved["zem_settings"_L1]["revision"_L1], 0);
    EXPECT_TRUE(saved.contains(setting::probe_max.name));
}

} // namespace
