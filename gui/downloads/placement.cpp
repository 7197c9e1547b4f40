/*
 * Moves a finished file to its target, either under a free name or over what stands there, and
 * puts a system error into words for the user. Both ways first make sure of the target's folder
 * and then rename, and both return the error, 0 for success, with the path that was tried. The
 * error is read from errno directly after the call that failed, so no other call may be put
 * between them.
 */
#include "gui/downloads/placement.h"

#include "core/files/file_operations.h"
#include "core/files/open.h"
#include "core/locale/translation.h"
#include "core/paths/file_system.h"
#include "core/paths/new_names.h"

#include <cerrno>

using namespace Qt::StringLiterals;

Placement place_beside(const QString &source, const QString &wanted, const TCopyProgressCallback &progress)
{
    if (!TPath::ForceFilePath(wanted))
        return {errno, wanted};
    // An empty file holds the name meanwhile, so that nobody else's is replaced.
    QString path = wanted;
    // Creating the file both tests the name and takes it, in one step. Only EEXIST leads to
    // another name. Any other error would come back for each new name too, so it ends the loop.
    while (!TFile::Open(path, {.access = EFileAccess::write_access, .mode = EFileOpenMode::fom_create_new})) {
        if (errno != EEXIST)
            return {errno, path};
        path = TPath::SuggestNewFileName(path);
    }
    // The move replaces the empty file made above. If it fails, that file has to go, or it would
    // stay behind under the name. The error is already stored by then, so deleting can't change
    // it.
    const int error = TFile::Rename_err(source, path, progress);
    if (error != 0)
        TFile::Delete(path, 0);
    return {error, path};
}

Placement place_over(const QString &source, const QString &target, const TCopyProgressCallback &progress)
{
    if (!TPath::ForceFilePath(target))
        return {errno, target};
    return {TFile::Rename_err(source, target, progress), target};
}

QString placement_problem(int error, const QString &target)
{
    switch (error) {
    case ENODEV:
    case ENXIO:
        return translate_fmt(
            u"The drive of the target \"%s\" is no longer present.\nIf this is a removable (USB) drive, you can plug it in now.\nYou can also try to change the target folder to an existing one."_s,
            {target});
    case ENOSPC:
    case EDQUOT:
        return translate_fmt(
            u"There is not enough space left to write the target \"%s\".\nPlease make sure that your drive has enough free space left.\nYou can also try to change the target to another drive."_s,
            {target});
    case EBUSY:
    case ETXTBSY:
    case EWOULDBLOCK:
        return translate_fmt(
            u"The target \"%s\" is in use by another software.\nPlease close the application that is using this file and retry.\nYou can also try to change the target folder and file name."_s,
            {target});
    // Whatever isn't listed above ends here, EACCES among it.
    default:
        return translate_fmt(
            u"Access is denied to target \"%s\".\nCheck your antivirus or security solution as it may prevent write access.\nYou can also try to change the target folder to a writable one."_s,
            {target});
    }
}
