/*
 * Turns a state into its English text, with the state's number as the index into a table.
 */
#include "engine/model/download_state.h"

#include "core/types/enum_names.h"

#include <iterator>

using namespace Qt::StringLiterals;

namespace {

// In the order of the enum, which counts from 0 without gaps: yst_info_avail is 7 and gives "info
// avail".
constexpr const char *names[] = {
    "ready",
    "engine error",
    "access error",
    "info failed",
    "info none",
    "info queue",
    "info fetch",
    "info avail",
    "download queue",
    "downloading",
    "download stopped",
    "download failed",
    "download success",
    "postprocess queue",
    "postprocessing",
    "postprocess stopped",
    "postprocess failed",
    "postprocess success",
    "finishing",
    "done",
};
// A state without a name stops the build; two names in the wrong order don't.
static_assert(std::size(names) == enum_size<eydl_state>);

} // namespace

QString ydl_state_name(eydl_state state)
{
    const auto index = std::size_t(state);
    // A number outside the enum, such as 20, is printed instead of read past the end.
    return index < std::size(names) ? QString::fromLatin1(names[index])
                                    : u"unknown ydl state (%1)"_s.arg(index);
}
