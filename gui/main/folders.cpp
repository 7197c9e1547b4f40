/*
 * Checks the folders in the background and loads the saved downloads as soon as that works.
 * `check_and_load` starts the check on a pool thread; the watcher then calls `take_result` on this
 * object's thread, which tries the loading again and shows a failure as a question. Both share
 * `is_loaded_`, so that nothing is loaded again after a success.
 */
#include "gui/main/folders.h"

#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/text/html.h"
#include "engine/repository/download_repo.h"
#include "gui/questions/notification_service.h"

#include <QtConcurrent>

using namespace Qt::StringLiterals;

Folders::Folders(TDownloadRepo &repo, TnotificationService &questions,
                 const std::function<void(const SettingNames &meant)> &open_settings)
    : repo_(repo), questions_(questions), open_settings_(open_settings)
{
    // Connected before a future is set, so that no end of a check can be missed.
    connect(&check_, &QFutureWatcherBase::finished, this, &Folders::take_result);
}

void Folders::check_and_load()
{
    is_loaded_ = is_loaded_ || repo_.load_cache(); // the disk of the target folder may have to wake up first
    const ItemStorage &storage = repo_.surroundings().storage;
    // run() copies both paths, so the settings may change while the check is going on. A second
    // call replaces the future, and the watcher then reports only the newer check.
    check_.setFuture(QtConcurrent::run(check_folders, storage.working_folder, storage.target_folder));
}

void Folders::take_result()
{
    is_loaded_ = is_loaded_ || repo_.load_cache(); // the working folder may be there only now
    const std::optional<FolderProblem> problem = check_.result();
    if (!problem)
        return;
    const QStringList lines{translate(u"Write access check failed"_s), problem->message(), problem->reason(),
                            problem->solution()};
    QStringList body;
    // Each line is encoded on its own, as a folder's name may hold & or <, and gets its own block.
    for (const QString &line : lines)
        body += derive(line, [](const QString &text) { return html_div(html_encode(text)); });
    // `completed` doesn't look at the answer: the settings open at the folder in question
    // whichever button was pressed. It copies the setting's name, because `problem` is gone by
    // then.
    questions_.PushNotification({
        .uid = u"touch_check"_s,
        .title = translate(u"Error"_s),
        .body = join_texts(body),
        .dialog_buttons = {standard_button(answer::Close), standard_button(answer::OpenLog)},
        .completed = [this, meant = problem->setting](const TAnswer &) { open_settings_({meant}); },
    });
}
