#include "core/crypto/cipher.h"
#include "core/locale/translation.h"
#include "core/log/log.h"
#include "core/log/log_session.h"
#include "core/log/startup_report.h"
#include "core/os/ipc/single_instance.h"
#include "core/settings/fetchora_settings.h"
#include "core/text/html.h"
#include "gui/desktop/desktop.h"
#include "gui/downloads/browser_questions.h"
#include "gui/downloads/redownload_dialog.h"
#include "gui/downloads/target_dialog.h"
#include "gui/main/repo_settings.h"
#include "gui/main/shutdown.h"
#include "gui/main/windows.h"
#include "gui/theme/scale.h"

#include <QApplication>
#include <QFileInfo>

#include <cstdio>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

const auto application_id = u"{9E5571CD-2639-4AA5-B824-B8E3F10E86F6}"_s;

void show_theme(QApplication &application, const QString &name)
{
    apply_theme(application, name == "dark"_L1 ? Theme::dark : Theme::light);
}

// The key is this user's own. Without a cipher no password is stored.
std::optional<TTwoFishCryptoEngine> make_cipher()
{
    const EngineResult result = create_twofish_engine(QFileInfo(settings_path()).path() + "/key"_L1);
    if (result.engine)
        log_event(LK_VERBOSE, u"cipher test success. Password will be stored encrypted."_s);
    else
        log_event(LK_ERROR, u"cipher test failed. Passwords will not be stored. %s"_s, result.error);
    return result.engine;
}

TNotificationInstance settings_problem(const SettingsLoad &load)
{
    QString text = translate(u"The settings could not be read, so the program's own are in use."_s);
    if (!load.defaulted.isEmpty())
        text = translate_fmt(u"These settings could not be read: %s"_s, {load.defaulted.join(u", "_s)});
    if (!load.kept_as.isEmpty())
        text += u' ' + translate_fmt(u"The old file is kept as \"%s\"."_s, {load.kept_as});
    return {.uid = u"settings_problem"_s, .title = translate(u"Settings"_s), .body = html_encode(text)};
}

} // namespace

int main(int argc, char **argv)
{
    TAppSettings settings(fetchora_settings(), settings_path(), [](int error) {
        log_event(LK_ERROR, u"The settings can't be saved: %s"_s, qt_error_string(error));
    });
    const SettingsLoad load = settings.load();

    // Qt looks at this once, here. Programs that we start have scales of their own.
    const float scale = settings.value(setting::gui_scale);
    if (scale > 1)
        qputenv("QT_SCALE_FACTOR", QByteArray::number(double(scale)));
    QApplication application(argc, argv);
    qunsetenv("QT_SCALE_FACTOR");
    if (scale < 1)
        shrink_windows(application, scale);
    application.setApplicationName(u"Fetchora"_s);
    application.setApplicationDisplayName(u"Fetchora 6"_s);
    application.setApplicationVersion(QStringLiteral(FETCHORA_VERSION));
    application.setWindowIcon(QIcon(u":/icons/fetchora.svg"_s));

    TAppInstanceControl instance(application_id);
    if (const std::optional<int> refusal = instance.start()) {
        std::fputs("Fetchora is already running.\n", stderr);
        return *refusal;
    }
    const LogSession log(u"Fetchora6.log"_s);
    log_startup_information();

    show_theme(application, settings.value(setting::gui_theme));
    settings.set_on_change(setting::gui_theme, [&](const QString &name) { show_theme(application, name); });

    const auto cipher = make_cipher();
    const TextCipher encrypt = [&](const QString &text) {
        return cipher ? cipher->encrypt(text) : std::nullopt;
    };
    const TextCipher decrypt = [&](const QString &text) {
        return cipher ? cipher->decrypt(text) : std::nullopt;
    };
    Engines engines;
    TDownloadRepo repo(engines, encrypt, decrypt);
    follow_settings(settings, repo);

    const auto show_log = [&] { show_in_finder({log.file_name()}); };
    TnotificationService questions(settings, show_log);
    repo.surroundings().ask_redownload = std::bind_front(ask_redownload, std::ref(questions));
    repo.surroundings().ask_target = std::bind_front(ask_target, std::ref(questions));
    BrowserQuestions browser_questions(questions);
    repo.cookie_imports().register_notif(&browser_questions);
    if (load.error != 0 || !load.kept_as.isEmpty())
        questions.PushNotification(settings_problem(load));

    int exit_code = 0;
    {
        const Windows windows(settings, repo, questions, show_log);
        exit_code = application.exec();
    }
    shut_down(repo, settings.value(setting::purge_finished));
    settings.save();
    return exit_code;
}
