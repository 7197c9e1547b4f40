/*
 * Holds the main window together with the folder check and the log, and opens the other windows
 * when they are asked for. The callbacks in rows_ are the way in for the parts that need a window
 * but shouldn't know this class. Settings asked for before post_init_start() are remembered and
 * opened then. Results that come later, from a dialog or a renamed file, return through callbacks
 * bound to the life of an object they concern.
 */
#include "gui/main/windows.h"

#include "core/locale/translation.h"
#include "core/tasks/while_alive.h"
#include "core/text/addresses.h"
#include "engine/cookies/browsers.h"
#include "gui/credentials/credentials_form.h"
#include "gui/downloads/advanced_add.h"
#include "gui/downloads/infos_form.h"
#include "gui/downloads/removal.h"
#include "gui/main/about_box.h"
#include "gui/main/translation_button.h"
#include "gui/settings/settings_window.h"

#include <QClipboard>
#include <QGuiApplication>

using namespace Qt::StringLiterals;

namespace {

QList<TOptionChoice> browser_choices()
{
    QList<TOptionChoice> choices;
    for (const Tydl_browser_item &browser : browser_list())
        choices += {browser.browser_name, browser.display_name, browser.display_hint};
    return choices;
}

} // namespace

// The callbacks in rows_ use main_ and log_, which are built after it. They are only stored here,
// and none may be called until those members exist.
Windows::Windows(TAppSettings &settings, const Services &services, TDownloadRepo &repo,
                 TnotificationService &questions, const QString &log_file_name)
    : settings_(settings),
      repo_(repo),
      questions_(questions),
      rows_{.settings = settings,
            .tell =
                [this](const QString &problem) {
                    main_.status().show_message(problem, StatusLine::Kind::error);
                },
            .open_settings = [this](const SettingNames &meant) { open_settings(meant); },
            .show_information = [this](Tvideo_downloader &item) { show_information(item); },
            .edit_credentials = [this](Tvideo_downloader &item) { edit_credentials(item); },
            .report = [this](Tvideo_downloader &item) { log_.DoInvokeTechSupport(&item); },
            .rename = [this](Tvideo_downloader &item, const QString &name) { rename(item, name); },
            .remove = [this](Tvideo_downloader &item) { remove_download(questions_, item); }},
      main_(settings, services, repo, questions, rows_,
            {.open_settings = [this] { open_settings({}); },
             .add_in_detail = [this] { add_in_detail(); },
             .closed = [] { QCoreApplication::exit(); }}),
      folders_(repo, questions, rows_.open_settings),
      log_(settings, repo.surroundings().network, services.report, log_file_name, &main_)
{
    main_.side_bar().offer(SideBar::Help::log, [this] { log_.show_program_log(); });
    main_.side_bar().offer(SideBar::Help::technical_support, [this] {
        // The first failed download is the one to report. Without any, value(0) gives a null
        // pointer instead of reading past the end of an empty list.
        log_.DoInvokeTechSupport(repo_.list_with_states({yst_download_failed}).value(0));
    });
    main_.side_bar().offer(SideBar::Help::about, [this] {
        // The versions are read when the box is opened: at construction the engines may not have
        // been found yet.
        const Engines &engines = repo_.surroundings().engines;
        (new TAboutForm(engines.download_engine().version(), engines.conversion_engine().version(), &main_))
            ->open();
    });
    // Stored downloads arrive one by one, and may do so while the splash window still covers the
    // start. Each goes straight into the main window's list.
    QObject::connect(&repo, &TDownloadRepo::OnCachedMedia, &main_,
                     [this](int, int, Tvideo_downloader *item) { main_.downloads().add_stored(*item); });
}

void Windows::offer_languages(TTranslationEngine &languages)
{
    // Only the address is kept, for settings windows made later, so the engine must live as long
    // as these can be opened.
    languages_ = &languages;
    add_translation_button(main_.side_bar(), languages, settings_);
}

void Windows::post_init_start()
{
    // Set before the remembered request is looked at, or open_settings() would only store it
    // again. The parent is changed before that too, so that the settings belong to the main
    // window. The exchange empties the request, which is thus opened once.
    is_started_ = true;
    questions_.set_parent_window(&main_);
    main_.post_init_start();
    if (const auto meant = std::exchange(wanted_settings_, {}))
        open_settings(*meant);
}

// As a question, so that those that come meanwhile wait until the window is closed.
void Windows::open_settings(const SettingNames &meant)
{
    // Only the last request is kept: of two that come during the start, the second replaces the
    // first.
    if (!is_started_)
        return void(wanted_settings_ = meant);
    questions_.PushNotification({
        .uid = u"settings"_s,
        .dialog = [this, meant](QWidget *) { return make_settings(meant); },
    });
}

QDialog *Windows::make_settings(const SettingNames &meant)
{
    // The editor works on the list that the settings window passes in, not on one read from
    // settings_ here, and it returns its result through apply.
    const CredentialEditor edit_credential = [this](QWidget *parent, const QList<TCredential> &credentials,
                                                    qsizetype index,
                                                    const std::function<void(const TCredential &)> &apply) {
        edit_global(repo_, {.list = credentials, .index = index}, apply, parent);
    };
    auto *window = new TSettingsForm(settings_, browser_choices(), edit_credential, &main_, languages_);
    // Happens only on acceptance; a dismissed window neither saves nor checks anything. The
    // folders go through the same check as at the start, because the accepted settings may name
    // other ones.
    QObject::connect(window, &QDialog::accepted, &folders_, [this] {
        settings_.save_on_worker(); // now, so that a failure is told while the user still thinks of it
        folders_.check_and_load();
    });
    window->point_at(meant);
    return window;
}

void Windows::rename(Tvideo_downloader &item, const QString &name)
{
    // The error is an errno value, and 0 means success, about which nothing is said. EEXIST has a
    // text of its own, as it can name the file that is in the way. The name is captured by value
    // because the answer may come after this method has returned.
    const auto take = [this, &item, name](int error) {
        if (error == EEXIST)
            rows_.tell(translate_fmt(u"\"%s\" keeps its name: there is another file called \"%s\"."_s,
                                     {item.title(), name}));
        else if (error != 0)
            rows_.tell(
                translate_fmt(u"\"%s\" can't be renamed: %s"_s, {item.title(), qt_error_string(error)}));
    };
    item.set_final_name(name, while_alive(&main_, take)); // the program may end meanwhile
}

void Windows::show_information(Tvideo_downloader &item)
{
    // One window for each download. The first request creates an empty entry, and QPointer turns
    // null when its dialog is deleted, so a window is made anew only if none is left; otherwise
    // the present one comes to the front.
    QPointer<QDialog> &window = information_[&item];
    if (!window)
        window = new TInfosForm(item, repo_, settings_, questions_, &main_);
    window->show();
    window->activateWindow();
}

void Windows::add_in_detail()
{
    // The clipboard is read at the moment of the command, and its first address is offered to the
    // form.
    const QString address = extract_first_url(QGuiApplication::clipboard()->text());
    // The form gives up ownership of the prepared download here, and the main window's list takes
    // it over.
    const auto add = [this](std::unique_ptr<Tvideo_downloader> item) {
        main_.downloads().add_prepared(std::move(item));
    };
    (new TFormAdvancedAdd(repo_, settings_, address, add, &main_))->open();
}

void Windows::edit_credentials(Tvideo_downloader &item)
{
    // The download is tried again only if something has changed. It may be removed while the
    // dialog is open, so the callback is bound to the item itself. The leading :: below is needed,
    // since this method hides the free function of the same name.
    const auto take = [&item](bool is_changed) {
        if (is_changed)
            item.try_again();
    };
    ::edit_credentials(repo_, settings_, item, while_alive(&item, take), &main_);
}
