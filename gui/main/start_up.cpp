/*
 * Runs the start as a queue of steps, each of which receives a callback that begins the next. To
 * the caller's steps run() adds two: one checks the engines while the stored downloads load, the
 * other waits until no question is open. If the engines are missing, a question leads back into
 * the check or ends the program. Meanwhile the repository's signals feed the splash window. Once
 * the queue is empty, the main window takes over.
 */
#include "gui/main/start_up.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/tasks/while_alive.h"
#include "core/text/html.h"
#include "gui/main/splash.h"
#include "gui/main/windows.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

// Both texts arrive untranslated and are translated here. The one for a found engine needs two
// places, for the version and then the path; these are encoded because the result is put into
// HTML.
QString engine_line(const QString &found, const QString &missing, const TBinary &engine)
{
    return engine.available()
               ? translate_fmt(found, {html_encode(engine.version()), html_encode(engine.fq_path())})
               : translate(missing);
}

} // namespace

StartUp::StartUp(TSplashForm &splash, Windows &windows, TDownloadRepo &repo, TnotificationService &questions)
    : splash_(splash), windows_(windows), repo_(repo), questions_(questions)
{
    // Questions belong to the splash window until Windows::post_init_start() names the main window
    // instead.
    questions.set_parent_window(&splash, true);
}

void StartUp::run(const QList<StartStep> &first_steps, const std::function<void()> &done)
{
    steps_ = first_steps;
    // This step doesn't call go_on itself; the engine check does, once it has an answer. The
    // signals are connected before the loading begins, so that its first one isn't missed. They
    // are connected here and not in the check, which runs again on every retry and would connect
    // them twice.
    steps_ += [this](const std::function<void()> &go_on) {
        launch_engine_check(go_on);
        show_loading();
        windows_.folders().check_and_load(); // meanwhile, and for as long as it takes
    };
    // A question that stands over the splash window would go with it.
    steps_ += [this](const std::function<void()> &go_on) { questions_.call_when_none_active(go_on); };
    done_ = done;
    QTimer::singleShot(0, this, &StartUp::next_step); // exit() works only once the event loop runs
}

void StartUp::next_step()
{
    if (steps_.isEmpty())
        return switch_to_mainform();
    // Taken out before it runs: a step may call go_on at once, and the nested next_step() must
    // then find the list already shortened.
    const StartStep step = steps_.takeFirst();
    // Copies of a std::function copy the lambda too, so the flag sits behind a shared pointer and
    // all copies of go_on see the same first call. Without it, a step that called twice would set
    // off two successors.
    step(while_alive(this, [this, is_called = std::make_shared<bool>()] {
        if (!std::exchange(*is_called, true))
            next_step();
    }));
}

void StartUp::show_loading()
{
    // With nothing stored, the text about the engine check stays on the splash window.
    connect(&repo_, &TDownloadRepo::OnCachedBegin, this, [this](int count) {
        if (count == 0)
            return;
        const QString text = translate_fmt(u"Reading %d entries from cache ..."_s, {count});
        splash_.update_current_step(text);
        splash_.show_progress(0, count);
    });
    // Loading may outlast the splash window, as the main window waits only for the steps and not
    // for the last download.
    connect(&repo_, &TDownloadRepo::OnCachedMedia, this,
            [this](int index, int count, Tvideo_downloader *item) {
                if (!splash_.isVisible())
                    return;
                splash_.update_status_caption(loading_caption(*item));
                splash_.show_progress(index, count);
            });
    // Loading and the engine check run side by side, and either may end first. If the engines are
    // known by now, only the switch is left to announce; otherwise the text goes back to the
    // check. Progress of 1 of 1 fills the bar, even when there were no entries.
    connect(&repo_, &TDownloadRepo::OnCachedEnd, this, [this] {
        const bool is_last = repo_.surroundings().engines.engines_available(true);
        splash_.update_current_step(is_last ? translate(u"Cache loaded. Switching to main ..."_s)
                                            : translate(u"Checking download engine ..."_s));
        splash_.show_progress(1, 1);
    });
}

void StartUp::launch_engine_check(const std::function<void()> &go_on)
{
    splash_.update_current_step(translate(u"Checking download engine ..."_s));
    Engines &engines = repo_.surroundings().engines;
    // Without engines go_on isn't called but passed on to the question, so the queue stands still
    // until the user has answered.
    const auto take = while_alive(this, [this, &engines, go_on](bool found) {
        if (!found)
            return ask_about_engines(go_on);
        splash_.update_status_caption(translate_fmt(u"engines: dl:%s - cvt:%s"_s,
                                                    {html_encode(engines.download_engine().version()),
                                                     html_encode(engines.conversion_engine().version())}));
        go_on();
    });
    // Even a known result is delivered through the event loop. Called directly, it would start the
    // next step before this one had connected its signals and begun to load.
    if (engines.engines_available(true)) // an earlier step has found them
        QTimer::singleShot(0, this, std::bind_front(take, true));
    else
        engines.find_engines(true, take);
}

void StartUp::ask_about_engines(const std::function<void()> &go_on)
{
    splash_.update_status_caption(translate(u"Engines not available ..."_s));
    const Engines &engines = repo_.surroundings().engines;
    const TBinary &download = engines.download_engine();
    const TBinary &conversion = engines.conversion_engine();
    // Each engine gets its line, found or not, so that the user can tell which of the two is
    // missing.
    const QString engine_lines =
        join_texts({engine_line(translatable(u"download module: <strong>%s</strong> [%s]"_s),
                                translatable(u"download module: <strong>NOT FOUND</strong>"_s), download),
                    engine_line(translatable(u"convert module: <strong>%s</strong> [%s]"_s),
                                translatable(u"Convert module: <strong>NOT FOUND</strong>"_s), conversion)},
                   u"<br>"_s);
    questions_.PushNotification({
        .uid = u"engine_error"_s,
        .title = translate(u"Download engine is not available"_s),
        .body = join_texts(
            {translate(u"<p>The download engine is not available. The software cannot continue.</p>"_s),
             u"<p>"_s, engine_lines, u"</p>"_s,
             translate_fmt(
                 u"<p>Debian has both programs: <strong>sudo apt install yt-dlp ffmpeg</strong>. "
                 "A newer yt-dlp goes into the folder <strong>.Fetchora6/engine</strong> in your home. "
                 "One that lacks what Fetchora needs is passed over; version %s works.</p>"_s,
                 {good_ydl_version})}),
        .dialog_buttons = {standard_button(answer::Retry), standard_button(answer::Close),
                           standard_button(answer::OpenLog)},
        .completed =
            [this, go_on](const TAnswer &answer) {
                // The new check gets the same go_on, so the queue continues from this step however
                // many rounds it takes.
                if (answer.modal_result == answer::Retry)
                    launch_engine_check(go_on);
                else
                    QCoreApplication::exit();
            },
    });
}

void StartUp::switch_to_mainform()
{
    // The main window is shown first, because post_init_start() makes it the parent of questions
    // and may open the settings over it at once. The caller's callback comes last, when all this
    // is done.
    splash_.give_way_to(windows_.main_window());
    windows_.post_init_start();
    if (done_)
        done_();
}
