/*
 * Tallies file operations by kind, as done or skipped, and keeps the span of the timestamps it is
 * given. An error of 0 means done; any other value counts as skipped and is remembered.
 */
#include "core/files/file_op_result.h"

#include <algorithm>

void TFileOpResult::Period::add(const QDateTime &time)
{
    if (!time.isValid())
        return;
    // The first valid time becomes both the oldest and the newest.
    oldest = oldest.isValid() ? std::min(oldest, time) : time;
    newest = newest.isValid() ? std::max(newest, time) : time;
}

void TFileOpResult::count(int error, int &processed, int &skipped)
{
    ++(error == 0 ? processed : skipped);
    // A later success doesn't clear the code, so one failure keeps successful() false.
    if (error != 0)
        error_code = error;
}

bool TFileOpResult::successful() const
{
    return error_code == 0 && files_skipped == 0 && directories_skipped == 0 && links_skipped == 0;
}

void TFileOpResult::DirProc(int error)
{
    count(error, directories_processed, directories_skipped);
}

void TFileOpResult::LnkProc(int error)
{
    count(error, links_processed, links_skipped);
}

void TFileOpResult::FilProc(int error, qint64 size)
{
    count(error, files_processed, files_skipped);
    (error == 0 ? size_processed : size_skipped) += size;
}

void TFileOpResult::DateProc(const TPathInformation &entry)
{
    CreationTime.add(entry.CreationTime);
    LastAccessTime.add(entry.LastAccessTime);
    LastWriteTime.add(entry.LastWriteTime);
    LastChangeTime.add(entry.LastChangeTime);
}
