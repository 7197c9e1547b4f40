/*
 * Deletes a folder with its content and tallies the outcomes in a TFileOpResult. Delete() checks
 * the path, asks the callback about the folder itself and hands over to Deletion, whose
 * delete_folder() and delete_entry() call each other down the tree. An entry is addressed by its
 * name within its folder's open descriptor, and the content goes first, as only an empty folder
 * can be removed. All levels share one tally and one stop flag.
 */
#include "core/files/descriptor.h"
#include "core/files/directory.h"
#include "core/paths/file_system.h"
#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"

#include <QByteArrayList>

#include <dirent.h>
#include <fcntl.h>

#include <cerrno>

namespace {

using enum TFileAttribute;
using enum EWalkThroughBehavior;

int remove(int parent, const char *name, int flags)
{
    return ::unlinkat(parent, name, flags) == 0 ? 0 : errno;
}

QByteArrayList names_in(int folder)
{
    // The names are gathered in full before the caller deletes anything, so no listing is under
    // way while its folder changes.
    QByteArrayList names;
    // closedir() also closes the descriptor given to fdopendir(), so the listing gets a duplicate
    // and the caller's stays open for the deletions.
    DIR *listing = ::fdopendir(::fcntl(folder, F_DUPFD_CLOEXEC, 0));
    while (const dirent *entry = listing ? ::readdir(listing) : nullptr) {
        const QByteArray name = entry->d_name;
        if (name != "." && name != "..")
            names += name;
    }
    if (listing)
        ::closedir(listing);
    return names;
}

// Goes from open folder to open folder: by the time a path is used, it may lead elsewhere.
struct Deletion {
    const TDirectory::DeleteOptions &options;
    TFileOpResult result = {};
    bool is_stopped = false;

    void delete_folder(int parent, const char *name, const QString &path, int depth)
    {
        // O_NOFOLLOW makes this fail if a link has taken the folder's place, so nothing behind the
        // link is touched.
        const Descriptor folder(::openat(parent, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
        const int unreadable = folder ? 0 : errno;
        if (folder) {
            for (const QByteArray &entry : names_in(folder.get())) {
                delete_entry(folder.get(), entry, path, depth);
                if (is_stopped)
                    return;
            }
        }
        // Tried even if the folder couldn't be opened, since an empty one may still go. If it
        // doesn't, the error from opening is reported: EACCES, say, rather than ENOTEMPTY.
        const int error = remove(parent, name, AT_REMOVEDIR);
        result.DirProc(error != 0 && unreadable != 0 ? unreadable : error);
    }

    void delete_entry(int parent, const char *name, const QString &directory, int depth)
    {
        TPathInformation infos;
        if (!infos.read_status(parent, name, false))
            return; // gone; and if not, the folder can't be removed, which is reported
        infos.Name = TPath::path_text(name);
        infos.Path = TPath::PathIn(directory, infos.Name);
        const EWalkThroughResponse answer =
            options.ask ? options.ask(directory, depth, infos) : EWalkThroughResponse{use_entry};
        // An answer with both flags still deletes this entry, with what is below it, before the
        // stop takes effect.
        if (answer.contains(use_entry))
            delete_known(parent, name, infos, depth);
        is_stopped |= answer.contains(break_parsing);
    }

    void delete_known(int parent, const char *name, const TPathInformation &infos, int depth)
    {
        // A link is removed itself, whatever the options say. A file kept for lack of force_delete
        // isn't counted, but its folder then fails to go and counts as skipped.
        if (infos.Attributes.contains(faSymLink))
            result.LnkProc(remove(parent, name, 0));
        else if (!infos.Attributes.contains(faDirectory) && options.force_delete)
            result.FilProc(remove(parent, name, 0), qint64(infos.Size));
        else if (infos.Attributes.contains(faDirectory) && options.sub_directories)
            delete_folder(parent, name, infos.Path, depth + 1);
        else if (infos.Attributes.contains(faDirectory))
            result.DirProc(remove(parent, name, AT_REMOVEDIR));
    }
};

} // namespace

TFileOpResult TDirectory::Delete(QStringView directory, const DeleteOptions &options)
{
    // With a "/" at its end, a link would pass for the folder that it leads to.
    QString path =
        TPath::ExcludeTrailingPathDelimiter(TPath::path_text(TPath::native_path_or_none(directory)));
    if (!TPath::DirExists(path, false))
        return {.error_code = ENOTDIR};

    if (options.ask) {
        const EWalkThroughResponse answer = options.ask(path, 0, TPath::GetInfos(path, infos_of_status));
        if (answer.contains(break_parsing) || !answer.contains(use_entry))
            return {};
    }

    Deletion deletion{options};
    deletion.delete_folder(AT_FDCWD, TPath::native_path(path), path, 0);
    if (!options.clean_parent || !deletion.result.successful())
        return deletion.result;
    path = TPath::ExtractDirectory(path);
    // Climbs until a parent can't be removed, usually because it holds something else. That ends
    // the loop without being recorded as an error.
    while (!path.isEmpty() && remove(AT_FDCWD, TPath::native_path(path), AT_REMOVEDIR) == 0) {
        ++deletion.result.directories_processed;
        path = TPath::ExtractDirectory(path);
    }
    return deletion.result;
}

bool TDirectory::DelTree(QStringView directory)
{
    return Delete(directory, {.force_delete = true, .sub_directories = true}).successful();
}
