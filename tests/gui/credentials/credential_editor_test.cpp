#include "engine/repository/repo_settings.h"
#include "gui/credentials/credentials_form.h"
#include "tests/gui/download_fixture.h"

#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>

namespace {

class CredentialEditorTest : public DownloadWindows {
protected:
    static void choose(const QWidget &window, ECredentialType type)
    {
        auto *types = child<QComboBox>(
            window, [](const QComboBox &box) { return box.accessibleName() == "AUTHENTICATION TYPE"_L1; });
        types->setCurrentIndex(types->findData(int(type)));
        emit types->activated(types->currentIndex());
    }
    static QLineEdit &edit(const QWidget &window, const QString &prompt)
    {
        return *child<QLineEdit>(
            window, [&](const QLineEdit &candidate) { return candidate.placeholderText() == prompt; });
    }
    static void type(const QWidget &window, const QString &prompt, const QString &text)
    {
        edit(window, prompt).setText(text);
        emit edit(window, prompt).textEdited(text);
    }
};

TEST_F(CredentialEditorTest, AnItemGetsItsPasswordEnciphered)
{
    Tvideo_downloader &item = make_download({.id = u"abc"_s});
    std::optional<bool> is_changed;
    edit_credentials(
        repo_, settings_, item, [&](bool changed) { is_changed = changed; }, nullptr);
    QDialog &form = *window();
    choose(form, ECredentialType::ct_username_password);
    type(form, u"Enter username"_s, u"anna"_s);
    EXPECT_FALSE(button<QPushButton>(form, u"Apply"_s)->isEnabled());
    type(form, u"Enter password"_s, u"secret"_s);
    EXPECT_EQ(edit(form, u"Enter password"_s).echoMode(), QLineEdit::Password);
    click(form, u"Apply"_s);
    EXPECT_EQ(is_changed, true);
    EXPECT_EQ(item.request().credential.username, u"anna"_s);
    EXPECT_EQ(item.request().credential.password, u"#SECRET"_s);
}

TEST_F(CredentialEditorTest, AMendedPasswordMendsTheSettingThatItCameFrom)
{
    TCredential known{.friendly_name = u"site"_s, .match_string = u"site.com"_s};
    known.credential_type = ECredentialType::ct_username_password;
    known.username = u"anna"_s;
    known.password = u"#OLD"_s;
    settings_.commit_value(setting::auth_credentials, {known});
    follow_settings(settings_, repo_);
    Tvideo_downloader &item =
        make_download({.id = u"abc"_s, .progress = {.request = {.url = u"https://site.com/film"_s}}});
    const auto change = [&](const QString &prompt, const QString &text) {
        edit_credentials(
            repo_, settings_, item, [](bool) {}, nullptr);
        QDialog &form = *window();
        type(form, prompt, text);
        click(form, u"Apply"_s);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    const auto stored = [&] { return settings_.value(setting::auth_credentials).value(0); };

    change(u"Enter password"_s, u"new"_s);
    EXPECT_EQ(stored().password, u"#NEW"_s);
    EXPECT_EQ(stored().match_string, known.match_string);
    EXPECT_FALSE(item.request().has_own_credential());
    EXPECT_EQ(item.credential().password, u"#NEW"_s);

    change(u"Enter username"_s, u"bert"_s);
    EXPECT_EQ(stored().username, u"anna"_s) << "another user is for this download";
    EXPECT_EQ(item.credential().username, u"bert"_s);
    change(u"Enter password"_s, u"his"_s);
    EXPECT_EQ(stored().password, u"#NEW"_s);
}

TEST_F(CredentialEditorTest, ANetrcCommandIsASecretToo)
{
    Tframe_credential_edit editor(repo_, Tframe_credential_edit::Place::tab);
    editor.start_item_editor({.credential_type = ECredentialType::ct_netrc});
    type(editor, u"Enter command to execute to get the credentials"_s, u"echo word"_s);
    EXPECT_EQ(editor.credential().netrc_command, u"#ECHO WORD"_s);
    EXPECT_FALSE(generate_report(editor.credential()).join(u' ').contains(u"WORD"_s));
}

TEST_F(CredentialEditorTest, ClosingTheWindowIsAnAnswerToo)
{
    std::optional<bool> is_changed;
    Tvideo_downloader &item = make_download({.id = u"abc"_s, .progress = {.refusal = ydsr_film_password}});
    edit_credentials(
        repo_, settings_, item, [&](bool changed) { is_changed = changed; }, nullptr);
    EXPECT_TRUE(edit(*window(), u"Enter password to access the video"_s).isVisible());
    window()->close();
    EXPECT_EQ(is_changed, false);
}

TEST_F(CredentialEditorTest, ShowsWhatIsStoredAndTakesChangesBack)
{
    const TCredential stored{.credential_type = ECredentialType::ct_username_password,
                             .username = u"anna"_s,
                             .password = u"#SECRET"_s};
    Tframe_credential_edit editor(repo_, Tframe_credential_edit::Place::tab);
    editor.start_item_editor(stored);
    EXPECT_EQ(edit(editor, u"Enter password"_s).text(), u"secret"_s);
    type(editor, u"Enter password"_s, u"other"_s);
    EXPECT_TRUE(editor.has_unsaved_changes());
    click(editor, u"Revert"_s);
    EXPECT_FALSE(editor.has_unsaved_changes());
    EXPECT_EQ(edit(editor, u"Enter password"_s).text(), u"secret"_s);

    // With another key than it was made with, it has to be typed again.
    editor.start_item_editor(
        {.credential_type = stored.credential_type, .username = u"anna"_s, .password = u"?"_s});
    EXPECT_EQ(editor.verdict().result, EGPCheckResult::missing_parameter);
}

TEST_F(CredentialEditorTest, TakesNoPasswordWithoutACipher)
{
    repo_.surroundings().storage.encrypt = [](const QString &) { return std::nullopt; };
    const Tframe_credential_edit editor(repo_, Tframe_credential_edit::Place::tab);
    EXPECT_FALSE(child<QLineEdit>(editor, [](const QLineEdit &candidate) {
        return candidate.isEnabled() && candidate.accessibleName() == "Enter password"_L1;
    }));
}

TEST_F(CredentialEditorTest, ACredentialForSitesIsAppliedOnlyWhenItIsComplete)
{
    QList<TCredential> applied;
    const auto apply = [&](const TCredential &credential) { applied += credential; };
    for (const bool is_complete : {false, true}) {
        edit_global(repo_, {.test_address = u"https://video.example/a"_s}, apply, nullptr);
        QDialog &form = *window();
        type(form, u"Enter a friendly name to uniquely identify this credential"_s, u"example "_s);
        if (is_complete)
            type(form, u"Enter a regular expression to match URL"_s, u"video\\.example"_s);
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
        QCoreApplication::sendEvent(
            &edit(form, u"Enter a friendly name to uniquely identify this credential"_s), &enter);
        EXPECT_EQ(form.isVisible(), !is_complete);
        if (!is_complete)
            click(form, u"Close"_s);
        EXPECT_EQ(applied.size(), is_complete);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(applied.value(0).match_string, u"video\\.example"_s);
    EXPECT_EQ(applied.value(0).friendly_name, u"example"_s);
}

} // namespace
