#include "gui/main/start_up.h"

#include "core/locale/translation.h"
#include "core/log/log.h"
#include "core/text/html.h"

#include <QtConcurrent>

using namespace Qt::StringLiterals;

namespace {

QString engine_line(const QString &found, const QString &missing, const TBinary &engine)
{
    return engine.available()
               ? translate_fmt(found, {html_encode(engine.version()), html_encode(engine.fq_path())})
               : translate(missing);
}

} // namespace

StartUp::StartUp(TDownloadRepo &repo, TnotificationService &questions, MainWindow &window,
                 const std::function<void()> &open_settings)
    : repo_(repo), questions_(questions), window_(window), open_settings_(open_settings)
{
    connect(&repo, &TDownloadRepo::OnCachedBegin, this, [this](int count) {
        if (count > 0)
            window_.status().show_message(translate_fmt(u"Reading %d entries from cache ..."_s, {count}));
    });
    connect(&repo, &TDownloadRepo::OnCachedMedia, this,
            [this](int, int, Tvideo_downloader *item) { window_.downloads().add_stored(*item); });
    connect(&folders_, &QFutureWatcherBase::finished, this, &StartUp::take_folders);
    check_folders();
    check_engines();
}

void StartUp::check_folders()
{
    const ItemStorage &storage = repo_.surroundings().storage;
    folders_.setFuture(QtConcurrent::run(::check_folders, storage.working_folder, storage.target_folder));
}

void StartUp::take_folders()
{
    if (!is_loaded_)
        is_loaded_ = repo_.load_cache(); // later, where the folder isn't there yet
    const std::optional<FolderProblem> problem = folders_.result();
    if (!problem)
        return;
    static const ObjectLog log(u".check_access"_s, u"Check write access"_s);
    TLogEvent event(LK_ERROR, problem->message);
    event.AddLogTextArray({}, {problem->reason, problem->solution});
    log.AddLog(event);
    const QStringList lines{translate(u"Write access check failed"_s), problem->message, problem->reason,
                            problem->solution};
    QString body;
    for (const QString &line : lines)
        body += html_div(html_encode(line));
    questions_.PushNotification({
        .uid = u"touch_check"_s,
        .title = translate(u"Error"_s),
        .body = body,
        .dialog_buttons = {standard_button(answer::Close), standard_button(answer::OpenLog)},
        .completed = [this](const TAnswer &) { open_settings_(); },
    });
}

void StartUp::check_engines()
{
    window_.status().show_message(translate(u"Checking download engine ..."_s));
    // The window may be closed before they answer.
    repo_.surroundings().engines.find_engines(true, [start_up = QPointer(this)](bool found) {
        if (start_up)
            start_up->take_engines(found);
    });
}

void StartUp::take_engines(bool found)
{
    const Engines &engines = repo_.surroundings().engines;
    const TBinary &download = engines.download_engine();
    const TBinary &conversion = engines.conversion_engine();
    if (found)
        return window_.status().show_message(
            translate_fmt(u"engines: dl:%s - cvt:%s"_s, {download.version(), conversion.version()}));

    const QString engine_lines = engine_line(u"download module: <strong>%s</strong> [%s]"_s,
                                             u"download module: <strong>NOT FOUND</strong>"_s, download) +
                                 u"<br>"_s +
                                 engine_line(u"convert module: <strong>%s</strong> [%s]"_s,
                                             u"Convert module: <strong>NOT FOUND</strong>"_s, conversion);
    questions_.PushNotification({
        .uid = u"engine_error"_s,
        .title = translate(u"Download engine is not available"_s),
        .body =
            translate(u"<p>The download engine is not available. The software cannot continue.</p>"_s) +
            html_element(u"p"_s, engine_lines) +
            translate(
                u"<p>Debian has both programs: <strong>sudo apt install yt-dlp ffmpeg</strong>. "
                "A newer yt-dlp goes into the folder <strong>.Fetchora6/engine</strong> in your home.</p>"_s),
        .dialog_buttons = {standard_button(answer::Retry), standard_button(answer::Close),
                           standard_button(answer::OpenLog)},
        .completed =
            [this](const TAnswer &answer) {
                if (answer.modal_result == answer::Retry)
                    check_engines();
                else
                    window_.close();
            },
    });
}
