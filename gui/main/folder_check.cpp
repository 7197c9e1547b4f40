/*
 * Tries whether files can be written to the working and the target folder, and puts failures into
 * words. `check_folders` writes a probe to each, logs the result and returns the first failure
 * with the setting it belongs to. The texts come from one table, looked up by result: the log gets
 * them as they stand there, while the methods of FolderProblem translate them when they are
 * called.
 */
#include "gui/main/folder_check.h"

#include "core/files/write_probe.h"
#include "core/locale/translation.h"
#include "core/log/log.h"
#include "core/paths/new_names.h"
#include "core/settings/fetchora_settings.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using enum ETouchResult;

namespace {

// What to tell about one result. The texts are untranslated, and `message` holds a %s for the
// folder.
struct Problem {
    ETouchResult result;
    QLatin1StringView message;
    QLatin1StringView reason;
    QLatin1StringView solution;
};
constexpr auto cannot_write = translatable("Cannot write to directory \"%s\""_L1);
constexpr Problem problems[] = {
    {TOUCH_DRIVE_NOT_MOUNTED, cannot_write, translatable("Reason: DRIVE NOT PRESENT OR MOUNTED"_L1),
     translatable("Solution: Plug in its drive or change of directory in the settings"_L1)},
    {TOUCH_ACCESS_DENIED, cannot_write, translatable("Reason: CANNOT CREATE FILE"_L1),
     translatable(
         "Solution: If its drive was unplugged, plug it in. Or change the authorizations to this directory, or change of directory in the settings"_L1)},
    {TOUCH_WRITE_ERROR, translatable("Write error to directory \"%s\""_L1),
     translatable("Reason: WRITE ERROR"_L1),
     translatable("Solution: Your drive is maybe damaged. Use another drive"_L1)},
    {TOUCH_INSUFFICIENT_SPACE, cannot_write, translatable("Reason: INSUFFICIENT SPACE"_L1),
     translatable("Solution: Cleanup your drive to make room or change of directory in the settings"_L1)},
    {TOUCH_NEED_ELEVATION, cannot_write, translatable("Reason: NEED ELEVATION"_L1),
     translatable(
         "Solution: Change of directory in the settings or start this software with elevated privileges"_L1)},
    {TOUCH_FILE_BUSY, translatable("Cannot write to file \"%s\": it is opened elsewhere"_L1),
     translatable("Reason: FILE BUSY"_L1),
     translatable("Solution: Close the other software that is using this file and retry"_L1)},
    {TOUCH_DIR_OBSTRUCTION, translatable("Cannot create file \"%s\": It is a directory"_L1),
     translatable("Reason: FILE OBSTRUCTION"_L1),
     translatable("Solution: Chose another file name or remove the directory"_L1)},
};
// Stands in for each result that the table lacks. Its own `result` is just a filler that isn't
// read.
constexpr Problem unknown_problem = {{},
                                     cannot_write,
                                     translatable("Reason: UNKNOWN ERROR"_L1),
                                     translatable("Solution: Change of directory in the settings"_L1)};

// The reference is to a constant and stays valid for the whole run. TOUCH_OK isn't in the table
// and would give the unknown error, so callers have to sort it out first.
const Problem &problem_for(ETouchResult result)
{
    const auto found = std::ranges::find(problems, result, &Problem::result);
    return found == std::end(problems) ? unknown_problem : *found;
}

void log_access(const QString &folder, ETouchResult result)
{
    // Made at the first call. C++ lets only one thread initialise a static local, which matters
    // because check_folders may run on a worker.
    static const ObjectLog log(u"check_access"_s, u"Check write access"_s);
    if (result == TOUCH_OK)
        return log.AddLog(LK_INFO, u"Write access to directory \"%s\" enabled"_s, folder);
    const Problem &problem = problem_for(result);
    TLogEvent event(LK_ERROR, problem.message, folder);
    event.AddLogTextArray({}, {problem.reason, problem.solution});
    log.AddLog(event);
}

} // namespace

QString FolderProblem::message() const
{
    return translate_fmt(problem_for(result).message, {folder});
}

QString FolderProblem::reason() const
{
    return translate(problem_for(result).reason);
}

QString FolderProblem::solution() const
{
    return translate(problem_for(result).solution);
}

std::optional<FolderProblem> check_folders(const QString &working_folder, const QString &target_folder)
{
    // The probe has some content because an empty file can often still be made on a full disk.
    constexpr qint64 probe_size = 2048;
    const QString probe = ".fetchora-"_L1 + TPath::GetRandomFileName(10); // no download has that name
    // The working folder comes first, and the first failure ends the loop. If both folders are
    // bad, the target folder is neither tried nor logged until the other is put right. The
    // setting's name travels along, so that the caller can open the settings at that place.
    for (const auto &[folder, setting] : {std::pair(working_folder, setting::working_folder.name),
                                          std::pair(target_folder, setting::target_folder.name)}) {
        const ETouchResult result = TPath::Touch(folder, probe, probe_size);
        // Log and messages show a folder with one slash at its end: "/a" becomes "/a/", and "/a/"
        // stays. The returned FolderProblem holds this form, not the text of the setting.
        const QString shown = folder.endsWith(u'/') ? folder : folder + u'/';
        log_access(shown, result);
        if (result != TOUCH_OK)
            return FolderProblem{shown, result, setting};
    }
    return std::nullopt;
}
