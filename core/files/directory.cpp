/*
 * Walks folder trees to list or measure what is in them, compares folder paths and moves files to
 * the trash. Walk does the descending: it asks `before` about each entry, enters a used folder at
 * once and calls `after` when that is done. The listing and Size() pass in a callback that gathers
 * their results and asks Recursion which folders to enter. All depths share the latest answer,
 * which is how a break deep down ends the whole walk.
 */
#include "core/files/directory.h"

#include "core/paths/directory_walker.h"
#include "core/paths/links.h"
#include "core/paths/native_path.h"
#include "core/paths/path_join.h"
#include "core/paths/path_rules.h"

#include <QDir>
#include <QFile>
#include <QStandardPaths>

#include <algorithm>

namespace {

using enum TFileAttribute;
using enum EWalkThroughBehavior;
using enum EWalkThroughParsingOption;
using enum EWalkThroughRecurseOption;

bool is_listed(TFileAttributes entry, EWalkThroughParsingOptions options)
{
    // Hidden entries must pass here first, so a hidden link needs include_hidden and
    // include_symlink both, while a hidden file can do without include_normal.
    if (entry.contains(faHidden) && !options.contains(include_hidden))
        return false;
    if (entry.contains(faSymLink))
        return options.contains(include_symlink);
    return entry.contains(faHidden) || options.contains(include_normal);
}

// Decides which folders a walk enters, and remembers them where links are followed.
class Recursion {
public:
    Recursion(QStringView top, EWalkThroughRecurseOptions options) : options_(options)
    {
        // The top counts as visited from the start, or a link back to it would have it walked
        // twice.
        if (options_.contains(recurse_symlinks_safe))
            visited_.find_or_add(top);
    }

    bool enters(const TPathInformation &folder)
    {
        // is_wanted() comes first, so a folder that isn't entered isn't remembered either.
        // Otherwise a later link to it would be refused as already seen.
        return is_wanted(folder.Attributes) &&
               !(options_.contains(recurse_symlinks_safe) && visited_.find_or_add(folder.Path));
    }

private:
    bool is_wanted(TFileAttributes folder) const
    {
        // For a link only the link options count, hidden or not. A hidden folder goes by
        // recurse_hidden, whatever recurse_dir says.
        if (folder.contains(faSymLink))
            return options_.contains(recurse_symlinks_safe) || options_.contains(recurse_symlinks_unsafe);
        return options_.contains(folder.contains(faHidden) ? recurse_hidden : recurse_dir);
    }

    EWalkThroughRecurseOptions options_;
    TDupeCheckList visited_;
};

struct Walk {
    QStringView mask;
    bool all_dir; // folders whatever the mask says
    ENodeInfos infos;
    const TDirectory::TWalkThroughCb &before;
    const TDirectory::TWalkThroughCb &after;
    int used = 0;
    EWalkThroughResponse answer = {};

    void folder(const QString &path, int depth)
    {
        // The walk itself needs the path and the attributes, and the listing compares names, so
        // these are fetched even when the caller asks for nothing.
        const ENodeInfos needed{ENodeInfo::ninf_path, ENodeInfo::ninf_name, ENodeInfo::ninf_attribs};
        TDirWalkthrough walker(path, infos | needed, mask, all_dir);
        for (TPathInformation entry; walker.next(entry);) {
            answer = before ? before(path, depth, entry) : EWalkThroughResponse{use_entry};
            const bool is_used = answer.contains(use_entry);
            // Counted before the break is looked at: an entry answered with both use_entry and
            // break_parsing counts, but isn't entered.
            used += is_used;
            if (is_used && !answer.contains(break_parsing))
                use(path, depth, entry);
            // This also catches a break from further down or from `after`, so that each level
            // returns in its turn.
            if (answer.contains(break_parsing))
                return;
        }
    }

    void use(const QString &path, int depth, const TPathInformation &entry)
    {
        const bool is_folder = entry.Attributes.contains(faDirectory);
        // Without `before` nobody could turn down a link that leads back up, and the walk might go
        // in circles.
        if (is_folder && (before || !entry.Attributes.contains(faSymLink)))
            folder(entry.Path, depth + 1);
        // After a break the folder isn't done with, so `after` isn't called for it or for the
        // folders above.
        if (after && (is_folder || !before) && !answer.contains(break_parsing))
            answer = after(path, depth, entry);
    }
};

// The mask is held against the files only.
void walk_all_folders(QStringView directory, QStringView mask, ENodeInfos infos,
                      const TDirectory::TWalkThroughCb &before)
{
    Walk{mask, true, infos, before, {}}.folder(directory.toString(), 0);
}

} // namespace

int TDirectory::Walkthrough(QStringView directory, QStringView mask, ENodeInfos infos,
                            const TWalkThroughCb &before, const TWalkThroughCb &after)
{
    Walk walk{mask, false, infos, before, after};
    walk.folder(directory.toString(), 0);
    // Each answer replaces the one before it, so a callback that reports signal_failure should add
    // break_parsing, or a later answer may wipe it out.
    return walk.answer.contains(signal_failure) ? -1 : walk.used;
}

QStringList TDirectory::Walkthrough(QStringView directory, QStringView mask,
                                    EWalkThroughParsingOptions dir_opt, EWalkThroughParsingOptions file_opt,
                                    EWalkThroughRecurseOptions recurse)
{
    QStringList found;
    Recursion recursion(directory, recurse);
    walk_all_folders(directory, mask, {}, [&](const QString &, int, const TPathInformation &entry) {
        const bool is_folder = entry.Attributes.contains(faDirectory);
        // The walker hands over folders whatever their name, so that they can be entered. Whether
        // one is listed is decided here by its own name, and has no influence on entering it.
        if (is_listed(entry.Attributes, is_folder ? dir_opt : file_opt) &&
            (!is_folder || mask.isEmpty() || TPath::is_matching(entry.Name, mask)))
            found += QString(entry.Path.constData(), entry.Path.size()); // without its room to grow
        return is_folder && recursion.enters(entry) ? EWalkThroughResponse{use_entry}
                                                    : EWalkThroughResponse();
    });
    return found;
}

QStringList TDirectory::GetFiles(QStringView directory, QStringView mask, bool recurse)
{
    // With no options for folders, none is listed. Hidden files and links are left out too, and
    // hidden or linked folders aren't entered.
    return Walkthrough(directory, mask, {}, EWalkThroughParsingOptions{include_normal},
                       recurse ? EWalkThroughRecurseOptions{recurse_dir} : EWalkThroughRecurseOptions());
}

TFileOpResult TDirectory::Size(QStringView directory, QStringView mask, EWalkThroughParsingOptions file_opt,
                               EWalkThroughRecurseOptions recurse)
{
    using enum ENodeInfo;
    TFileOpResult result;
    Recursion recursion(directory, recurse);
    const auto count = [&](const QString &, int, const TPathInformation &entry) -> EWalkThroughResponse {
        result.DateProc(entry);
        const bool is_link = entry.Attributes.contains(faSymLink);
        if (entry.Attributes.contains(faDirectory)) {
            // Asked just once per folder: with recurse_symlinks_safe the call also marks the
            // folder as visited, so a second one would answer no.
            const bool enters = recursion.enters(entry);
            ++result.directories_processed;
            if (is_link)
                ++(enters ? result.links_processed : result.links_skipped);
            else if (!enters)
                ++result.directories_skipped;
            return enters ? EWalkThroughResponse{use_entry} : EWalkThroughResponse();
        }
        // One decision steers both the size and the count, so the two land on the same side. A
        // link goes by include_symlink, everything else by include_normal.
        const bool counts = file_opt.contains(is_link ? include_symlink : include_normal);
        (counts ? result.size_processed : result.size_skipped) += qint64(entry.Size);
        if (is_link)
            ++(counts ? result.links_processed : result.links_skipped);
        else
            ++(counts ? result.files_processed : result.files_skipped);
        return {use_entry};
    };
    walk_all_folders(
        directory, mask,
        {ninf_size, ninf_creationtime, ninf_lastaccesstime, ninf_lastwritetime, ninf_lastchangetime}, count);
    return result;
}

bool TDirectory::IsEmpty(QStringView directory)
{
    TPathInformation entry;
    // The first entry settles it, so the rest of the folder isn't read.
    return !TDirWalkthrough(directory, {}).next(entry);
}

bool TDirectory::Contains(QStringView directory, QStringView path)
{
    // With the "/" behind it, a last ".." is folded too.
    const auto as_folder = [](QStringView name) {
        return TPath::RemoveDirReferences(TPath::IncludeTrailingPathDelimiter(TPath::GetTarget(name)));
    };
    // The closing "/" keeps "/a/bc" out of "/a/b", as "/a/bc/" doesn't start with "/a/b/". A
    // folder contains itself, since both texts are then equal.
    return as_folder(path).startsWith(as_folder(directory));
}

int TDirectory::Recycle(const QStringList &paths)
{
    // Without this folder, Qt would move the files to the current one.
    if (!QDir().mkpath(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation)))
        return 0;
    // A path that can't be moved isn't counted and doesn't hold up the others.
    return int(std::ranges::count_if(paths, [](const QString &path) {
        return QFile::moveToTrash(TPath::path_text(TPath::native_path_or_none(path)));
    }));
}
