#include "engine/repository/repo_settings.h"
#include "gui/controls/note.h"
#include "gui/downloads/infos_form.h"
#include "tests/gui/download_fixture.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollArea>
#include <QScrollBar>

namespace {

class InfosForm : public DownloadWindows {
protected:
    // The user has added a header there.
    TInfosForm *open(Tvideo_downloader &item)
    {
        auto *form = new TInfosForm(item, repo_, settings_, questions_, nullptr);
        form->show();
        auto *headers =
            child<QPlainTextEdit>(*form, [](const QPlainTextEdit &edit) { return !edit.isReadOnly(); });
        EXPECT_FALSE(headers->toPlainText().contains("secret"_L1));
        headers->appendPlainText(u"Referer: a"_s);
        return form;
    }
    static QDialog *question()
    {
        QDialog *found = nullptr;
        wait_for([&] {
            for (QWidget *candidate : QApplication::topLevelWidgets())
                if (candidate->isVisible() && candidate->windowTitle() == "Unsaved changes"_L1)
                    found = static_cast<QDialog *>(candidate);
            return found != nullptr;
        });
        return found;
    }
};

TEST_F(InfosForm, AsksBeforeChangesAreLost)
{
    Tvideo_downloader &item =
        make_download({.id = u"abc"_s, .progress = {.request = {.headers = u"Cookie: id=secret\r\n"_s}}});
    const QPointer form(open(item));
    form->close();
    const QPointer asked(question());
    asked->close();
    EXPECT_TRUE(wait_for([&] { return !asked; }));
    EXPECT_TRUE(form && form->isVisible());

    form->close();
    click(*question(), u"Yes"_s);
    EXPECT_TRUE(wait_for([&] { return !form; }));
    EXPECT_EQ(item.request().headers, u"Cookie: id=secret\r\nReferer: a\r\n"_s);
}

TEST_F(InfosForm, ClosesWithItsDownload)
{
    Tvideo_downloader &item = make_download({.id = u"abc"_s});
    const QPointer form(open(item));
    item.delete_item(false, false);
    EXPECT_TRUE(wait_for([&] { return !form; }));
}

TEST_F(InfosForm, KeepsTheReadersPlaceWhileItFollowsItsDownload)
{
    Tvideo_downloader &item =
        make_download({.id = u"abc"_s, .progress = {.request = {.url = u"https://x.org/v"_s}}});
    TInfosForm form(item, repo_, settings_, questions_, nullptr);
    form.resize(form.width(), 300);
    form.show();
    const auto bar = [&] {
        return child<QScrollArea>(form, [](const QScrollArea &area) { return area.isVisible(); })
            ->verticalScrollBar();
    };
    const auto link = [&] {
        return child<QWidget>(form,
                              [](const QWidget &widget) { return widget.accessibleName() == "Link:"_L1; });
    };
    ASSERT_TRUE(wait_for([&] { return bar()->maximum() > 40; }));
    bar()->setValue(40);
    const QPointer read(link());
    item.start_get_infos();
    ASSERT_TRUE(wait_for([&] { return in_error_state(item.state()); }));
    EXPECT_TRUE(read) << "its facts are the same";

    ASSERT_TRUE(item.update_url(u"https://x.org/other"_s));
    EXPECT_TRUE(wait_for([&] { return !read && link(); }));
    QCoreApplication::processEvents();
    EXPECT_EQ(bar()->value(), 40);
}

TEST_F(InfosForm, ProposesALoginForTheWholeSite)
{
    const struct {
        QString film;
        QString pattern;
        QString next;
    } cases[] = {
        {u"https://www.site.com/film/1?a=b"_s, u"site.com"_s, u"https://site.com/film/2"_s},
        {u"https://site.com:8443/1"_s, u"site.com:8443"_s, u"https://site.com:8443/2"_s},
        {u"http://nas.local/1"_s, u"http://nas.local"_s, u"http://nas.local/2"_s},
        {u"http://[::1]:8080/1"_s, uR"(http://\[::1\]:8080)"_s, u"http://[::1]:8080/2"_s},
    };
    for (const auto &[film, pattern, next] : cases) {
        TInfosForm form(make_download({.id = u"abc"_s, .progress = {.request = {.url = film}}}), repo_,
                        settings_, questions_, nullptr);
        button<QPushButton>(form, u"Edit as setting"_s)->click();
        const auto *proposed = child<QLineEdit>(*window(), [](const QLineEdit &edit) {
            return edit.placeholderText() == "Enter a regular expression to match URL"_L1;
        });
        EXPECT_EQ(proposed->text(), pattern);
        EXPECT_TRUE(TCredentialHandler({.match_string = proposed->text()}).may_follow(next))
            << next.toStdString();
    }
}

TEST_F(InfosForm, StoresALoginForTheSiteWhileItsDownloadIsAtWork)
{
    follow_settings(settings_, repo_);
    TInfosForm form(make_download({.id = u"abc"_s,
                                   .state = yst_info_fetching,
                                   .progress = {.request = {.url = u"https://site.com/film"_s}}}),
                    repo_, settings_, questions_, nullptr);
    button<QPushButton>(form, u"Edit as setting"_s)->click();
    click(*window(), u"Apply"_s);
    EXPECT_EQ(settings_.value(setting::auth_credentials).value(0).match_string, u"site.com"_s);
    EXPECT_FALSE(child<Note>(form, [](const Note &note) { return note.text().contains("can't be"_L1); }));
}

TEST_F(DownloadWindows, AnOpenInformationWindowTellsOfAFailureAndNoSecret)
{
    Tvideo_downloader &item = make_download(
        {.id = u"abc"_s, .progress = {.request = {.url = u"https://jo:secret@x.org/v?token=secret"_s}}});
    const TInfosForm form(item, repo_, settings_, questions_, nullptr);
    item.start_get_infos(); // there is no yt-dlp here
    ASSERT_TRUE(wait_for([&] { return in_error_state(item.state()); }));
    EXPECT_TRUE(child<Note>(
        form, [&](const Note &note) { return note.isVisibleTo(&form) && note.text() == item.error(); }));
    EXPECT_FALSE(child<QWidget>(form, [](const QWidget &widget) {
        return widget.property("text").toString().contains("secret"_L1);
    }));
}

} // namespace
