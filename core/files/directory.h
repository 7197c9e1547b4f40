#pragma once

#include "core/files/file_op_result.h"

#include <QStringList>

#include <functional>

// Folders and all that is in them.
namespace TDirectory {

// The paths of what a folder holds, each folder right before its own content. Masks are for names; folders
// are entered whatever their name.
QStringList Walkthrough(QStringView directory, QStringView mask, EWalkThroughParsingOptions dir_opt,
                        EWalkThroughParsingOptions file_opt, EWalkThroughRecurseOptions recurse = {});
QStringList GetFiles(QStringView directory, QStringView mask = u"*", bool recurse = false);

// Called for an entry of `directory`. It answers use_entry to go on with the entry, which for a folder means
// to enter it, and break_parsing to end the walk.
using TWalkThroughCb =
    std::function<EWalkThroughResponse(const QString &directory, int depth, const TPathInformation &entry)>;
// Calls `before` for each entry that fits the mask, and `after` when a used folder is done with. The number
// of used entries, or -1 when the last answer held signal_failure. Without `before`, all entries are used,
// `after` hears of each, and no link is followed.
int Walkthrough(QStringView directory, QStringView mask, ENodeInfos infos, const TWalkThroughCb &before,
                const TWalkThroughCb &after = {});

TFileOpResult Size(QStringView directory, QStringView mask, EWalkThroughParsingOptions file_opt,
                   EWalkThroughRecurseOptions recurse);
bool IsEmpty(QStringView directory);                    // or not readable
bool Contains(QStringView directory, QStringView path); // or the same

struct DeleteOptions {
    bool force_delete = false;    // files too, not only links and empty folders
    bool sub_directories = false; // with their content
    bool clean_parent = false;    // then the folders above, as far as that left them empty
    TWalkThroughCb ask = {};      // keeps what it doesn't use; the folder itself comes first
};
// Never follows a link. ENOTDIR for anything but a folder.
TFileOpResult Delete(QStringView directory, const DeleteOptions &options);
bool DelTree(QStringView directory);

int Recycle(const QStringList &paths); // how many went to the trash

} // namespace TDirectory
