/*
 * Turns the number of an answer into its English caption, through two tables that follow the two
 * runs of numbers in the enum, one from Ok and one from Update.
 */
#include "gui/questions/answer.h"

#include "core/locale/translation.h"

#include <span>

namespace {

// The position stands for the number, so a missing or swapped entry would give answers the wrong
// captions.
constexpr const char *first_captions[] = {
    translatable("Ok"),        translatable("Cancel"),    translatable("Abort"),    translatable("Retry"),
    translatable("Ignore"),    translatable("Yes"),       translatable("No"),       translatable("Close"),
    translatable("Help"),      translatable("Try again"), translatable("Continue"), translatable("All"),
    translatable("No to all"), translatable("Yes to all")};
constexpr const char *later_captions[] = {
    translatable("Update"),    translatable("Allow"),    translatable("Deny"),    translatable("Accept"),
    translatable("Reject"),    translatable("Download"), translatable("Upload"),  translatable("Install"),
    translatable("Uninstall"), translatable("Keep"),     translatable("Remove"),  translatable("Delete"),
    translatable("Rename"),    translatable("Copy"),     translatable("Move"),    translatable("Duplicate"),
    translatable("Link"),      translatable("Clone"),    translatable("Comment"), translatable("Feedback"),
    translatable("Open log")};

} // namespace

QString answer::caption(int answer)
{
    const bool is_later = answer >= Update;
    const std::span<const char *const> captions =
        is_later ? std::span<const char *const>(later_captions) : first_captions;
    // Allow is 33, so 33 - 32 picks entry 1 of the later table. None gives -1, and 20 gives 19,
    // past the 14 first captions: both end as an empty string.
    const int index = answer - (is_later ? Update : Ok);
    return index >= 0 && index < int(captions.size()) ? QString::fromLatin1(captions[index]) : QString();
}
