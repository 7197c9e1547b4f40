/*
 * Starts the program, runs its event loop and shuts it down again. `main` first settles whether
 * this process goes on at all: one option is answered without an application, and a second copy
 * ends before it opens the log or the settings. Then log, settings, languages, secrets, engines
 * and repository are built, mostly by handing each the ones before it, so their order can't be
 * changed freely. What the user sees lives in an inner block and is gone before the repository is
 * shut down. The helpers above it set the look and wire up the first step of the start.
 */
#include "core/locale/translation.h"
#include "core/localisation/own_originals.h"
#include "core/log/log_session.h"
#include "core/log/startup_report.h"
#include "core/net/services.h"
#include "core/os/ipc/single_instance.h"
#include "core/os/machine/exe_version.h"
#include "core/os/process/end_signals.h"
#include "core/settings/fetchora_settings.h"
#include "core/tasks/worker.h"
#include "engine/repository/repo_settings.h"
#include "engine/repository/secrets.h"
#include "engine/repository/shutdown.h"
#include "gui/controls/click_guard.h"
#include "gui/desktop/desktop.h"
#include "gui/downloads/browser_questions.h"
#include "gui/downloads/redownload_dialog.h"
#include "gui/downloads/target_questions.h"
#include "gui/language/translation_engine.h"
#include "gui/main/modes.h"
#include "gui/main/settings_problems.h"
#include "gui/main/splash.h"
#include "gui/main/start_up.h"
#include "gui/main/windows.h"
#include "gui/questions/general_dialog.h"
#include "gui/theme/scale.h"
#include "gui/update/updates.h"
#include "radar/client/own_traffic.h"
#include "radar/client/radar_media_client.h"
#include "radar/clipboard/clipboard_capture.h"

#include <QApplication>
#include <QFileInfo>
#include <QScreen>
#include <QStandardPaths>

#include <algorithm>
#include <cstdio>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

const auto application_id = u"{9E5571CD-2639-4AA5-B824-B8E3F10E86F6}"_s;

void introduce(QApplication &application)
{
    application.setApplicationName(u"Fetchora"_s);
    application.setApplicationDisplayName(u"Fetchora 6"_s);
    application.setApplicationVersion(QStringLiteral(FETCHORA_VERSION));
    // The name of the desktop entry without its suffix. On Wayland, Qt passes it on as the
    // application id of the windows.
    application.setDesktopFileName(u"fetchora"_s);
    application.setWindowIcon(QIcon(u":/icons/fetchora.svg"_s));
}

// Nothing is loaded yet: all that there is belongs to the copy that runs.
bool ask_to_try_again(QApplication &application)
{
    apply_theme(application, Theme::light);
    const TNotificationInstance question{
        .uid = u"silent_copy"_s,
        .title = translate(u"Fetchora is already running"_s),
        .body =
            translate(u"It doesn't answer. It may be busy, or have been started in another session of yours. "
                      "If it stays like that, end it and try again."_s),
        .dialog_buttons = {standard_button(answer::TryAgain), standard_button(answer::Close)},
    };
    // application.exec() is still far off, so the dialog has to run by its own exec(). Any answer
    // but TryAgain gives false.
    return TGeneralDialog(question, {}, nullptr).exec() == answer::TryAgain;
}

// Theme and scale, now and whenever one changes.
void follow_look(TAppSettings &settings, QApplication &application)
{
    const auto apply_skin = [&application](const QString &name) {
        // An unknown name leaves the look alone once there is a style sheet, but falls back to
        // light while there is none. So "blue" gives light at the start, and changes nothing when
        // it is set later.
        if (name == "dark"_L1 || name == "light"_L1 || application.styleSheet().isEmpty())
            apply_theme(application, name == "dark"_L1 ? Theme::dark : Theme::light);
    };
    apply_skin(settings.value(setting::gui_theme));
    settings.set_on_change(setting::gui_theme, apply_skin);
    settings.set_on_change(setting::gui_scale, apply_scale);
    // Reads the setting anew at each call, so that a change of screens applies the scale that is
    // valid then.
    const auto rescale = [&settings] { apply_scale(settings.value(setting::gui_scale)); };
    const auto take_screen = [rescale](const QScreen *screen) {
        // The screen is the context object too, so the connection ends with it. Being queued, the
        // rescaling runs from the event loop, after the signal has been dealt with.
        QObject::connect(screen, &QScreen::availableGeometryChanged, screen, rescale, Qt::QueuedConnection);
        rescale();
    };
    // take_screen rescales as well, so this loop also applies the scale for the first time. With
    // two screens that happens twice.
    std::ranges::for_each(QGuiApplication::screens(), take_screen);
    QObject::connect(&application, &QGuiApplication::screenAdded, take_screen);
    QObject::connect(&application, &QGuiApplication::screenRemoved, &application, rescale,
                     Qt::QueuedConnection); // it is in the list until then
}

// Binds the first step of the start to the splash screen and the status line. The result holds a
// copy of `display`, but that points to `updates`, `splash` and `status`, so all three must
// outlive it.
StartStep update_step(Updates &updates, TSplashForm &splash, StatusLine &status)
{
    const StartDisplay display{
        .step = std::bind_front(&TSplashForm::update_current_step, &splash),
        .caption = std::bind_front(&TSplashForm::update_status_caption, &splash),
        .progress = [&splash](int percent) { splash.show_progress(percent, 100); },
        .problem = [&status](const QString &text) { status.show_message(text, StatusLine::Kind::warning); },
        .offer_cancel = std::bind_front(&TSplashForm::offer_cancel, &splash),
    };
    return std::bind_front(&Updates::check_at_start, &updates, display);
}

} // namespace

int main(int argc, char **argv)
{
    // Stands before everything else: this path makes no QApplication, takes no lock and opens
    // neither log nor settings.
    if (argc > 1 && QLatin1StringView(argv[1]) == tell_copies_option)
        return tell_copies(argc, argv);
    // The port can't be taken from `settings`, which is made and loaded only further down.
    keep_own_traffic_off_proxy(configured_proxy().listen_port);
    QApplication application(argc, argv);
    introduce(application);
    const ClickGuard guard(application);
    // The lock lies beside the settings file: with settings in /a/b/x, it is /a/b/lock. Copies
    // that use different settings folders thus use different locks.
    TAppInstanceControl instance(application_id, QFileInfo(settings_path()).path() + "/lock"_L1);
    instance.set_receiver([](const QStringList &, int) { return 1; });
    // No value means that this process may go on; otherwise the value is the exit code. The check
    // has to come before the log, the settings and the key are opened, so that a refused copy
    // leaves them alone.
    if (const std::optional<int> refusal =
            instance.start(std::bind_front(ask_to_try_again, std::ref(application)))) {
        std::fputs("Fetchora is already running.\n", stderr);
        return *refusal;
    }
    exit_on_end_signals();
    const LogSession log(u"Fetchora6.log"_s);
    log_startup_information();

    const Services services = read_services(services_path());
    // Gathers what goes wrong with the settings until there is a way to tell the user. It is
    // declared before `settings`, whose callback points to it, and so is destroyed after it.
    SettingsProblems settings_problems;
    TAppSettings settings(fetchora_settings(), settings_path(),
                          std::bind_front(&SettingsProblems::take_save_error, &settings_problems));
    settings_problems.take_load(settings.load());
    // The version is read on a worker, so that the start needn't wait for it. Only an address
    // passes between the two functions, which is why get_exe_version() has to return a reference
    // to something lasting.
    run_on_worker(
        &application, [] { return &get_exe_version(); },
        [&](const TExeVersion *program) { settings.set_program(program); });
    // At the end of a session the process may be ended before exec() returns, so the save that
    // follows it can't be relied on.
    QObject::connect(&application, &QGuiApplication::commitDataRequest, [&] { settings.save(); }); // a logout
    follow_look(settings, application);
    TTranslationEngine languages(settings, services, load_own_originals());

    const Secrets secrets = open_secrets(QFileInfo(settings_path()).path() + "/key"_L1);
    // GenericCacheLocation leaves out the application's name, hence the folder in the path. On a
    // usual Linux desktop this gives ~/.cache/ZEM/yt-dlp.json.
    Engines engines(QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) +
                    "/ZEM/yt-dlp.json"_L1);
    TDownloadRepo repo(engines, secrets.encrypt, secrets.decrypt);
    follow_settings(settings, repo);

    const auto show_log = [&] { show_in_finder({log.file_name()}); };
    TnotificationService questions(settings, show_log);
    TargetQuestions target_questions(questions);
    // Both hooks point to objects that are made after the repository and so are destroyed before
    // it. shut_down() at the end still runs while they live.
    repo.surroundings().ask_redownload = std::bind_front(ask_redownload, std::ref(questions));
    repo.surroundings().ask_target = std::bind_front(&TargetQuestions::ask, &target_questions);
    BrowserQuestions browser_questions(questions);
    repo.cookie_imports().register_notif(&browser_questions);

    // Declared outside the block, as it is returned after the block's objects are gone. These go
    // in reverse order, so the windows end before the updates and the radar client that they were
    // given by reference.
    int exit_code = 0;
    {
        TRadarMediaClient radar(settings, repo);
        radar.reset_system_proxy();
        Updates updates(services, settings, engines, languages.parser(), questions, show_log);
        // Without an address for translations there is no list to fetch, so nothing is connected.
        if (!services.translations.isEmpty())
            QObject::connect(&updates, &Updates::automatic_check_started,
                             [&] { languages.refresh_list({}); });
        TSplashForm splash(settings.value(setting::gui_enable_anim));
        Windows windows(settings, services, repo, questions, log.file_name());
        windows.offer_languages(languages);
        windows.main_window().side_bar().offer(SideBar::Help::check_update, [&] { updates.open_window(); });
        windows.main_window().modes().offer_radar(radar, questions);
        StartUp start_up(splash, windows, repo, questions);
        const QList<StartStep> first_steps = {update_step(updates, splash, windows.main_window().status())};
        // The problems found while loading are told only here, because `questions` didn't exist at
        // that time.
        start_up.run(first_steps, [&] { settings_problems.tell_through(questions); });
        exit_code = application.exec();
        instance.make_way();
        settings.save(); // first, as a logout doesn't wait long
    }
    shut_down(repo, settings.value(setting::purge_finished));
    return exit_code;
}
