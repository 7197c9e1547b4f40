#include "gui/controls/switch.h"
#include "gui/downloads/advanced_add.h"
#include "tests/gui/download_fixture.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>

namespace {

class AdvancedAdd : public DownloadWindows {
protected:
    void open(const QString &address)
    {
        const auto add = [this](std::unique_ptr<Tvideo_downloader> item) { added_ = std::move(item); };
        (new TFormAdvancedAdd(repo_, settings_, address, add, nullptr))->show();
    }
    static QLineEdit &edit(const QString &name)
    {
        return *child<QLineEdit>(
            *window(), [&](const QLineEdit &candidate) { return candidate.accessibleName() == name; });
    }

    std::unique_ptr<Tvideo_downloader> added_;
};

TEST_F(AdvancedAdd, MakesADownloadOfWhatWasChosen)
{
    settings_.commit_value(setting::target_folder, folder_.path());
    settings_.commit_value(setting::subtitle_languages, {u"en"_s, u"fr"_s});
    open(u"https://video.example/1"_s);
    edit(u"Link to the content to be downloaded."_s).setText(u"--exec https://video.example/2 and more"_s);
    edit(u"Name of the final file"_s).setText(u" My clip "_s);
    child<QComboBox>(*window(), [](const QComboBox &box) {
        return box.accessibleName() == "Conversion profile"_L1;
    })->setCurrentIndex(int(tgc_mkv));
    button<Switch>(*window(), u"Prefer Playlist"_s)->setChecked(true);
    button<Switch>(*window(), u"Auto start download"_s)->setChecked(false);
    child<QPlainTextEdit>(*window())->setPlainText(u"Referer: a\n\n X-Name:b"_s);
    click(*window(), u"Start analyse"_s);

    ASSERT_TRUE(added_);
    EXPECT_EQ(added_->url(), u"https://video.example/2"_s);
    EXPECT_EQ(added_->title(), u"My clip"_s);
    EXPECT_EQ(added_->target_folder(), folder_.path() + u'/');
    EXPECT_EQ(added_->target_container(), tgc_mkv);
    EXPECT_EQ(added_->request().headers, u"Referer: a\r\nX-Name:b\r\n"_s);
    EXPECT_EQ(added_->subtitle_languages(), u"en fr"_s);
    EXPECT_TRUE(added_->prefer_playlist());
    EXPECT_EQ(added_->state(), yst_ready);
}

TEST_F(AdvancedAdd, AnAddressThatStandsAloneIsNotCut)
{
    for (const QString &address : {u"https://video.example/vidéo"_s, u"https://video.example/?v=a|b"_s}) {
        open(address + u' ');
        click(*window(), u"Start analyse"_s);
        ASSERT_TRUE(added_);
        EXPECT_EQ(added_->url(), address);
    }
}

TEST_F(AdvancedAdd, TakesTheCredentialOfTheSiteThatIsAskedInTheEnd)
{
    CredentialList credentials;
    credentials.add_credential({.friendly_name = u"a"_s,
                                .match_string = u"//a\\.example/"_s,
                                .credential_type = ECredentialType::ct_videopass,
                                .videopass = u"#SECRET"_s},
                               true);
    repo_.set_credentials(credentials);
    for (const QString &site : {u"a"_s, u"b"_s}) {
        open(u"https://a.example/1"_s);
        edit(u"Link to the content to be downloaded."_s).setText(u"https://%1.example/2"_s.arg(site));
        click(*window(), u"Start analyse"_s);
        ASSERT_TRUE(added_);
        EXPECT_EQ(added_->credential().videopass, site == "a"_L1 ? u"#SECRET"_s : QString());
    }
}

TEST_F(AdvancedAdd, StartsOnlyWithAnAddressAndAFolder)
{
    open({});
    const auto can_start = [] { return button<QPushButton>(*window(), u"Start analyse"_s)->isEnabled(); };
    QLineEdit &source = edit(u"Link to the content to be downloaded."_s);
    EXPECT_FALSE(can_start());
    source.setText(u"https://video.example/1"_s);
    EXPECT_TRUE(can_start());
    edit(u"Enter the target directory in which the download will be written"_s).setText(write(u"file"_s, {}));
    EXPECT_TRUE(wait_for([&] { return !can_start(); }));
    click(*window(), u"Cancel"_s);
    EXPECT_FALSE(added_);
}

} // namespace
