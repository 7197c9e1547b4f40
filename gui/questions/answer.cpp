#include "gui/questions/answer.h"

#include <span>

namespace {

constexpr const char *first_captions[] = {"Ok",       "Cancel", "Abort",     "Retry",     "Ignore",
                                          "Yes",      "No",     "Close",     "Help",      "Try again",
                                          "Continue", "All",    "No to all", "Yes to all"};
constexpr const char *later_captions[] = {
    "Update",  "Allow",     "Deny", "Accept", "Reject",  "Download", "Upload",
    "Install", "Uninstall", "Keep", "Remove", "Delete",  "Rename",   "Copy",
    "Move",    "Duplicate", "Link", "Clone",  "Comment", "Feedback", "Open log"};

} // namespace

QString answer::caption(int answer)
{
    const bool is_later = answer >= Update;
    const std::span<const char *const> captions =
        is_later ? std::span<const char *const>(later_captions) : first_captions;
    const int index = answer - (is_later ? Update : Ok);
    return index >= 0 && index < int(captions.size()) ? QString::fromLatin1(captions[index]) : QString();
}
