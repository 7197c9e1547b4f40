#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/localisation/own_originals.h"
#include "core/localisation/translation_files.h"
#include "core/log/log.h"
#include "gui/controls/bubble.h"
#include "gui/controls/path_edit.h"
#include "gui/credentials/credentials_form.h"
#include "gui/downloads/advanced_add.h"
#include "gui/downloads/browser_questions.h"
#include "gui/downloads/header_edit.h"
#include "gui/downloads/infos_form.h"
#include "gui/downloads/raw_log_view.h"
#include "gui/downloads/redownload_dialog.h"
#include "gui/downloads/removal.h"
#include "gui/downloads/target_dialog.h"
#include "gui/language/translation_engine.h"
#include "gui/log/log_view.h"
#include "gui/log/log_window.h"
#include "gui/main/about_box.h"
#include "gui/main/radar_mode.h"
#include "gui/main/settings_problems.h"
#include "gui/main/splash.h"
#include "gui/main/start_up.h"
#include "gui/main/windows.h"
#include "gui/rows/download_list.h"
#include "gui/settings/settings_window.h"
#include "gui/update/update_question.h"
#include "gui/update/updates.h"
#include "radar/client/installation.h"
#include "radar/client/radar_media_client.h"
#include "tests/gui/download_fixture.h"
#include "tests/update/update_service.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QTabBar>
#include <QTextDocumentFragment>
#include <QThreadPool>
#include <QToolButton>

#include <gmock/gmock.h>

// Every window, under a translation that puts each text between two marks and makes it a third longer.
// What pages and users bring is Greek here, so any other word outside the marks has been missed.

namespace {

using testing::IsEmpty;

QString marked(const QString &text)
{
    static const QRegularExpression tags(u"<[^>]*>"_s);
    const qsizetype more = QString(text).remove(tags).size() / 3;
    return u'«' + text + u" ééééé"_s.repeated(more / 6 + 1).left(more - 2 > 0 ? more - 2 : 0) + u'»';
}

void add_items(QSet<QString> &texts, const QAbstractItemModel &model)
{
    for (int row = 0; row < model.rowCount(); ++row)
        for (const int role : {Qt::DisplayRole, Qt::ToolTipRole, Qt::AccessibleTextRole})
            texts += model.index(row, 0).data(role).toString();
}

// In a file dialog only the title and the filters are ours.
bool is_qts_own(const QWidget &widget)
{
    const QWidget *parent = widget.parentWidget();
    return parent && widget.objectName() != "fileTypeCombo"_L1 &&
           (qobject_cast<const QFileDialog *>(parent) || is_qts_own(*parent));
}

QSet<QString> shown_texts()
{
    QSet<QString> texts;
    for (const QWidget *widget : QApplication::allWidgets()) {
        if (is_qts_own(*widget) || dynamic_cast<const RawLogView *>(widget))
            continue;
        QList<const QObject *> owners{widget};
        for (const QAction *action : widget->actions())
            owners += action;
        for (const QObject *owner : owners)
            for (const char *name :
                 {"text", "plainText", "title", "windowTitle", "placeholderText", "toolTip", "statusTip",
                  "accessibleName", "accessibleDescription", "suffix"})
                texts += owner->property(name).toString();
        if (const auto *box = qobject_cast<const QComboBox *>(widget))
            add_items(texts, *box->model());
        // The lines of the log, which its headers know too, stay English.
        const bool is_log = dynamic_cast<const TZemLogTreeview *>(widget) || widget->inherits("QHeaderView");
        if (const auto *view = qobject_cast<const QAbstractItemView *>(widget);
            view && view->model() && !is_log)
            add_items(texts, *view->model());
        if (const auto *tabs = qobject_cast<const QTabBar *>(widget))
            for (int tab = 0; tab < tabs->count(); ++tab)
                texts += tabs->tabText(tab);
    }
    return texts;
}

QStringList unmarked(const QSet<QString> &texts)
{
    static const QRegularExpression in_marks(u"«[^«»]*»"_s);
    // Languages; paths, addresses and patterns; names of programs and formats; Qt's own texts.
    static const QRegularExpression no_text(
        uR"(^[\w-]+ - .*|\S*[/.\\]\S+|Fetchora|FETCHORA|ZEM|yt-dlp|ffmpeg|avc1|mp4a|mkv|vtt|French|)"
        "chromium|chrome|firefox|test_every_text|^Scroll (Left|Right)$|^All Files"_s);
    static const QRegularExpression word(u"[A-Za-z]{3}"_s);
    QStringList missed;
    for (const QString &text : texts) {
        QString rest = Qt::mightBeRichText(text) ? QTextDocumentFragment::fromHtml(text).toPlainText() : text;
        while (rest.contains(in_marks))
            rest.remove(in_marks);
        if (rest.remove(no_text).contains(word))
            missed += text;
    }
    return missed;
}

QStringList cut_off()
{
    QStringList texts;
    for (const QWidget *widget : QApplication::allWidgets()) {
        const auto *box = qobject_cast<const QComboBox *>(widget);
        for (int index = 0; box && box->isVisible() && index < box->count(); ++index)
            if (box->itemText(index).contains(u'«') &&
                box->fontMetrics().horizontalAdvance(box->itemText(index)) > box->width() - 40)
                texts += box->itemText(index);
        if (const auto *edit = qobject_cast<const QLineEdit *>(widget);
            edit && edit->isVisible() &&
            edit->fontMetrics().horizontalAdvance(edit->placeholderText()) >
                edit->contentsRect().marginsRemoved(edit->textMargins()).width())
            texts += edit->placeholderText();
        if (const auto *area = qobject_cast<const QScrollArea *>(widget);
            area && area->isVisible() && area->widget() &&
            area->widget()->width() > area->viewport()->width())
            texts += u"what is scrolled in "_s + area->window()->windowTitle();
        const auto *label = qobject_cast<const QLabel *>(widget);
        const auto *button = qobject_cast<const QAbstractButton *>(widget);
        const QString text = label ? label->text() : button ? button->text() : QString();
        if (!widget->isVisible() || !text.contains(u'«'))
            continue;
        const bool fits = widget->hasHeightForWidth()
                              ? widget->height() >= widget->heightForWidth(widget->width())
                              : widget->width() >= widget->sizeHint().width();
        if (!fits || widget->geometry().right() > widget->parentWidget()->width())
            texts += text;
    }
    return texts;
}

// But for their numbers, some of which count down.
QStringList only_in(const QSet<QString> &these, const QSet<QString> &others)
{
    const auto without_numbers = [](const QSet<QString> &texts) {
        static const QRegularExpression number(u"\\d+"_s);
        const QStringList list = QStringList(texts.values()).replaceInStrings(number, u"0"_s);
        return QSet<QString>(list.begin(), list.end());
    };
    return (without_numbers(these) - without_numbers(others)).values();
}

ItemRecord record(int number, eydl_state state)
{
    ItemRecord record{.id = QString::number(number), .state = state};
    record.information.id = record.id;
    record.information.title = u"Ταινία"_s;
    record.information.creation_timestamp = QDateTime::currentSecsSinceEpoch();
    record.information.duration = 100;
    record.information.streams = {
        {.format_id = u"1"_s,
         .acodec = u"none"_s,
         .vcodec = u"avc1"_s,
         .width = 640,
         .height = 360,
         .tbr = 900},
        {.format_id = u"2"_s, .acodec = u"mp4a"_s, .vcodec = u"none"_s, .abr = 64, .language = u"fr"_s},
        {.format_id = u"3"_s, .acodec = u"mp4a"_s, .vcodec = u"none"_s, .abr = 64, .language = u"qad"_s}};
    record.information.subtitles.emplace_back().lang = u"fr"_s;
    record.progress.request.url = u"https://x.org/%1"_s.arg(number);
    return record;
}

// Until the result is dropped.
auto set_variable(const char *name, const QString &value)
{
    const QByteArray before = qgetenv(name);
    qputenv(name, value.toLocal8Bit());
    return qScopeGuard([=] { qputenv(name, before); });
}

// A control that is shown before it has its place flashes up as a window, and below scale 1 stays blank.
class StrayControls : public QObject {
public:
    StrayControls() { qApp->installEventFilter(this); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() == QEvent::Show && !watched->parent() && watched->property("text").isValid())
            ADD_FAILURE() << "A window of its own: " << qPrintable(watched->property("text").toString());
        return false;
    }
};

class EveryText : public DownloadWindows {
protected:
    EveryText()
    {
        TTranslation translation(languages_.parser().software(), {get_international().find_lang(u"eo"_s)});
        for (const TOriginalItem &original : translation.software().originals->original_items()) {
            TlocalisedItem item{1, {marked(original.as_string())}};
            item.update_signature(services_.translation_key);
            translation.set_item(original, item);
        }
        EXPECT_EQ(translation.stats().available_count, translation.stats().original_count);
        SaveToDirectory(translation, folder_.filePath(u"lang"_s));
        languages_.refresh_local_list();
        wait_for([&] { return !languages_.parser().availables().isEmpty(); });

        settings_.commit_value(setting::target_folder, folder_.filePath(u"new"_s));
        settings_.commit_value(setting::working_folder, folder_.path());
        settings_.commit_value(setting::gui_enable_anim, false);
        settings_.commit_value(setting::settings_expertise, EAppSettingExpertise::settingexpertise_expert);
        for (const auto key :
             {setting::radar_mime_types_excluded, setting::radar_headers_removed,
              setting::radar_files_excluded, setting::fragment_blacklist, setting::ads_blacklist})
            settings_.commit_value(key, {});
        for (int state = 0; state <= int(yst_done); ++state)
            items_ += &make_download(record(state, eydl_state(state)));
        ItemRecord playlist = record(99, yst_info_avail);
        playlist.information._type = u"playlist"_s;
        playlist.information.entries.emplace_back();
        playlist.titles += std::make_shared<ItemRecord>(record(100, yst_info_avail));
        items_ += &make_download(playlist);
    }

    static Services all_services()
    {
        Services services;
        services.translation_key = u"{KEY}"_s;
        for (QUrl *page : {&services.support_page, &services.forum_page, &services.tutorials_page,
                           &services.guide_page, &services.history_page, &services.translator_page})
            *page = QUrl(u"https://www.example.org/"_s);
        return services;
    }

    void speak(bool is_marked)
    {
        settings_.commit_value(setting::lang_langid, is_marked ? u"eo|local"_s : u"en-US|resource"_s);
        ASSERT_TRUE(wait_for([&] { return bool(translation_locale()) == is_marked; }));
    }

    // A change of language is a chain of posted events, layouts and answers of workers. It takes so many
    // turns of the event loop, however long each of them lasts.
    static void settle()
    {
        for (int turn = 0; turn < 40; ++turn) {
            QThreadPool::globalInstance()->waitForDone();
            QCoreApplication::processEvents();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }

    // `open` gives what keeps its windows on the screen.
    void check(const std::function<std::shared_ptr<void>()> &open)
    {
        std::shared_ptr<void> windows = open();
        settle();
        const QSet<QString> english = shown_texts();
        speak(true);
        settle();
        const QSet<QString> followed = shown_texts();
        EXPECT_THAT(unmarked(followed), IsEmpty());
        EXPECT_THAT(cut_off(), IsEmpty());
        EXPECT_GT(only_in(followed, english).size(), 2);

        speak(false);
        settle();
        EXPECT_THAT(only_in(english, shown_texts()), IsEmpty()) << "back in English";
        EXPECT_THAT(QStringList(shown_texts().values()).filter(u"«"_s), IsEmpty()) << "back in English";

        windows.reset();
        speak(true);
        windows = open();
        settle();
        EXPECT_THAT(only_in(shown_texts(), followed), IsEmpty()) << "opened in that language";
        EXPECT_THAT(cut_off(), IsEmpty()) << "opened in that language";
        windows.reset();
        speak(false);
    }

    template <class Window, class... Arguments>
    void check_window(Arguments &&...arguments)
    {
        check([&] {
            auto window = std::make_shared<Window>(arguments...);
            window->show();
            return window;
        });
    }

    // Of a window that opens by itself.
    void check_question(const std::function<void()> &ask)
    {
        check([&] {
            ask();
            const QPointer question(window());
            EXPECT_TRUE(question);
            return std::shared_ptr<void>(nullptr, [question](void *) {
                if (question)
                    question->reject();
                wait_for([&] { return !question; });
            });
        });
    }

    template <class Window>
    void check_what_opens(const std::function<void()> &open)
    {
        check([&] {
            open();
            Window *opened = window<Window>();
            EXPECT_TRUE(opened);
            return std::shared_ptr<void>(nullptr, [opened = QPointer(opened)](void *) {
                if (opened)
                    opened->close();
                wait_for([&] { return !opened; });
            });
        });
    }

    Tvideo_downloader &item() const { return *items_[int(yst_info_avail)]; }

    StrayControls stray_controls_;
    const Services services_ = all_services();
    TTranslationEngine languages_{settings_, services_, load_own_originals(), folder_.filePath(u"lang"_s)};
    QList<Tvideo_downloader *> items_;
};

TEST_F(EveryText, OfTheMainWindow)
{
    check([&] {
        auto windows = std::make_shared<Windows>(settings_, services_, repo_, questions_, QString());
        windows->offer_languages(languages_);
        windows->main_window().show();
        windows->post_init_start();
        return windows;
    });
}

TEST_F(EveryText, OfRowsInEveryState)
{
    const RowHost host{.settings = settings_};
    check([&] {
        auto list = std::make_shared<DownloadList>(host);
        list->resize(1400, 2400); // the choices fit beside the texts in either language
        list->show();
        for (Tvideo_downloader *download : items_)
            list->add(*download);
        settle();
        for (QAbstractButton *opener : list->findChildren<QAbstractButton *>())
            if (opener->isCheckable() && opener->isVisible() && !opener->inherits("QCheckBox"))
                opener->click();
        return list;
    });
}

TEST_F(EveryText, OfWhatOpensFromTheMainWindow)
{
    Windows windows(settings_, services_, repo_, questions_, QString());
    windows.offer_languages(languages_);
    windows.main_window().show();
    windows.post_init_start();
    const auto press = [&](const QString &original) {
        return
            [&, original] { button<QAbstractButton>(windows.main_window(), translate(original))->click(); };
    };
    check_question(press(u"Open Settings Panel"_s));
    repo_.create_downloader({.url = u"https://x.org/"_s});
    check_question(press(u"Remove all downloads"_s));
    ItemRecord recording;
    recording.progress.work_files.begin({}, true);
    check_question([&, &item = make_download(recording)] { remove_download(questions_, item); });
    check_question(
        [&] { windows.main_window().downloads().analyse_url(u"https://x.org/watch?v=1&list=2"_s); });
}

TEST_F(EveryText, OfContextMenusAndBubbles)
{
    Windows windows(settings_, services_, repo_, questions_, QString());
    windows.main_window().show();
    windows.post_init_start();
    for (QWidget *owner : QWidgetList{&windows.main_window(), child<QLineEdit>(windows.main_window())})
        check_what_opens<QMenu>([&] {
            QContextMenuEvent click(QContextMenuEvent::Mouse, {5, 5}, owner->mapToGlobal(QPoint(5, 5)));
            QApplication::sendEvent(owner, &click);
        });
    check([&] {
        show_bubble(translate(u"This translation can't be loaded. The log tells why."_s),
                    windows.main_window());
        return nullptr;
    });
}

TEST_F(EveryText, OfFileDialogs)
{
    TFrmTargetFileChoice target(item(), {u"/α.mkv"_s, u"/β.mkv"_s, EEXIST}, nullptr);
    check_what_opens<QFileDialog>(
        [&] { click(target, translate(u"Let me choose the target folder and name"_s)); });

    TSettingsForm settings(settings_, {}, {}, nullptr, &languages_);
    for (QLineEdit *edit : settings.findChildren<QLineEdit *>())
        if (dynamic_cast<PathEdit *>(edit))
            check_what_opens<QFileDialog>([&] { child<QToolButton>(*edit)->click(); });
}

TEST_F(EveryText, OfAStartWithoutEngines)
{
    const auto home = set_variable("HOME", folder_.path());
    const auto path = set_variable("PATH", folder_.filePath(u"bin"_s));
    struct Start {
        explicit Start(TAppSettings &settings, TDownloadRepo &repo)
            : questions(settings, [] {}),
              windows(settings, {}, repo, questions, {}),
              start_up(splash, windows, repo, questions)
        {
        }
        TSplashForm splash{false};
        TnotificationService questions;
        Windows windows;
        StartUp start_up;
    };
    check([&] {
        auto start = std::make_shared<Start>(settings_, repo_);
        start->start_up.run({});
        EXPECT_TRUE(window());
        return start;
    });
}

TEST_F(EveryText, OfTroubleWithFoldersAndSettings)
{
    repo_.surroundings().storage.target_folder = write(u"α"_s, {}) + u"/β"_s;
    Folders folders(repo_, questions_, [](const SettingNames &) {});
    check_question([&] { folders.check_and_load(); });

    SettingsProblems problems;
    problems.tell_through(questions_);
    check_question([&] {
        SettingsLoad load;
        load.defaulted = {u"α"_s};
        load.kept_as = u"β"_s;
        problems.take_load(load);
    });
    check_question([&] { problems.take_save_error(ENOSPC); });
}

// Radar only says that it has come so far; nothing is installed or started.
TEST_F(EveryText, OfRadarsQuestions)
{
    const auto home = set_variable("HOME", folder_.path());
    const auto desktop = set_variable("GSETTINGS_BACKEND", u"memory"_s);
    TRadarMediaClient radar(settings_, repo_, folder_.filePath(u"none"_s));
    QWidget button;
    RadarMode mode(radar, settings_, repo_, questions_, &button);
    mode.set_chosen(true);
    window()->reject();
    settle();

    check_question([&] { emit radar.checked({.has_own_proxy = true}); });
    check_question([&] { emit radar.installed({.is_installed = true, .refusing_browsers = {u"α"_s}}); });
    for (const auto state : {ERadarModeState::radar_install_error, ERadarModeState::radar_runtime_error})
        check_question([&] { emit radar.DoRadarModeChange(state); });

    std::optional<RadarMode> fresh; // each tells the proxy's address only once
    QObject::disconnect(&radar, nullptr, &mode, nullptr);
    check_question([&] {
        fresh.emplace(radar, settings_, repo_, questions_, &button);
        QObject::disconnect(&radar, &TRadarMediaClient::checked, nullptr, nullptr);
        fresh->set_chosen(true);
        emit radar.DoRadarModeChange(ERadarModeState::radar_active);
    });
}

TEST_F(EveryText, OfTheWindowsAboutOneDownload)
{
    check_window<TInfosForm>(item(), repo_, settings_, questions_, nullptr);
    check_window<TInfosForm>(*items_.last(), repo_, settings_, questions_, nullptr);
    check_window<TFormAdvancedAdd>(repo_, settings_, u"https://x.org/"_s, nullptr, nullptr);
    check_window<TFrmRedownload>(item(), nullptr);
    for (const int error : {EEXIST, EACCES})
        check_window<TFrmTargetFileChoice>(item(), TargetProblem{u"/α.mkv"_s, u"/β.mkv"_s, error}, nullptr);
}

TEST_F(EveryText, OfTheInformationWindowsQuestions)
{
    ItemRecord missing = record(101, yst_info_avail);
    missing.progress.final_fqpath = u"/α.mkv"_s;
    TInfosForm form(make_download(missing), repo_, settings_, questions_, nullptr);
    check_question([&] { button<QToolButton>(form, translate(u"Show the file"_s))->click(); });

    child<HeaderEdit>(form)->setPlainText(u"α: β"_s);
    check_question([&] { form.reject(); });
}

TEST_F(EveryText, OfAFailedDownloadsPictureErrorAndRawLog)
{
    const auto home = set_variable("HOME", folder_.path());
    QFile::setPermissions(
        write(u".Fetchora6/engine/yt-dlp"_s, "#!/bin/sh\n" + ydl_answer + "echo 'ERROR: α' >&2; exit 1"),
        QFile::ReadOwner | QFile::ExeOwner);
    engines_.find_engines(false);
    ASSERT_TRUE(wait_for([&] { return !engines_.is_searching(); }));
    ItemRecord pictured = record(101, yst_ready);
    pictured.progress.thumbnail_fqpath = folder_.filePath(u"α.png"_s);
    ASSERT_TRUE(QWidget().grab().save(pictured.progress.thumbnail_fqpath));
    Tvideo_downloader &failed = make_download(pictured);
    failed.start_get_infos(true);
    ASSERT_TRUE(wait_for([&] { return in_error_state(failed.state()); }));

    check_window<TInfosForm>(failed, repo_, settings_, questions_, nullptr);
    TInfosForm form(failed, repo_, settings_, questions_, nullptr);
    for (const QString &caption : {u"Save"_s, u"Save the picture"_s})
        check_what_opens<QFileDialog>([&] { button<QAbstractButton>(form, translate(caption))->click(); });
}

TEST_F(EveryText, OfLogins)
{
    check_question([&] {
        edit_credentials(
            repo_, settings_, item(), [](bool) {}, nullptr);
    });
    check_question([&] {
        edit_global(
            repo_, {}, [](const TCredential &) {}, nullptr);
    });

    TCookiesDict cookies;
    TCookieExtractor extractor(cookies, {.browser_name = u"β"_s, .remote_debug_port = 1});
    BrowserQuestions browser(questions_);
    check_question([&] { browser.OnBrowserStartRequest(extractor, nullptr, nullptr); });
    check_question([&] { browser.OnBrowserShutdownRequest(extractor, nullptr); });
}

TEST_F(EveryText, OfTheLogWindow)
{
    QNetworkAccessManager network;
    check_window<TLogVisForm>(settings_, network, QUrl(), folder_.filePath(u"log"_s));

    const auto home = set_variable("HOME", folder_.path());
    check([&] {
        auto form = std::make_shared<TLogVisForm>(settings_, network, QUrl(u"http://127.0.0.1:1"_s),
                                                  folder_.filePath(u"log"_s));
        form->DoInvokeTechSupport(nullptr);
        EXPECT_TRUE(wait_for([&] { return button<QPushButton>(*form, translate(u"Hide"_s)); }));
        return form;
    });
}

TEST_F(EveryText, OfUpdatesAndTheAboutBox)
{
    Updates updates(services_, settings_, engines_, languages_.parser(), questions_, [] {});
    check_question([&] { updates.open_window(); });
    check_question([&] {
        questions_.PushNotification(update_question({EUpdateFlavor::update_new_version}, [](bool) {}));
    });
    check_window<TAboutForm>(u"1"_s, u"2"_s, nullptr);
}

TEST_F(EveryText, OfAnUpdateThatFailsAtTheStart)
{
    const auto home = set_variable("HOME", folder_.path());
    UpdateService &service = UpdateService::fresh();
    const auto path = set_variable("PATH", folder_.filePath(u"bin"_s)); // it waits for what it needs
    service.add_file("1", "1");
    service.offer("1", "~/1");
    service.set_fault("file_changed");
    settings_.commit_value(setting::update_rule, TAutoUpdateRules::UpdateRule_FullAuto);
    const auto ignore = [](const auto &) {};
    std::optional<Updates> updates;
    check_question([&] {
        updates.emplace(service.services(), settings_, engines_, languages_.parser(), questions_, [] {});
        ObjectLog(u"auto_update"_s).clear(); // the question tells all that it holds
        updates->check_at_start({ignore, ignore, ignore, ignore, ignore}, [] {});
    });
}

} // namespace
