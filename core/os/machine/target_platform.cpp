/*
 * Translates target platforms to and from their names and their pairs of platform and
 * architecture, all through one table in which a row's index is the enum's number. Going from a
 * target to its facts indexes the table; going back searches it from the top, so the first fitting
 * row wins.
 */
#include "core/os/machine/target_platform.h"

#include "core/types/enum_names.h"

#include <algorithm>
#include <iterator>

using namespace Qt::StringLiterals;
using enum EArchitecture;
using enum EPlatform;
using enum ETargetPlatform;

namespace {

struct Target {
    QLatin1StringView name;
    QLatin1StringView friendly_name;
    // Empty for unknown and for "independant", which stand for no single system.
    std::optional<TOSVersion> system;
};

// In the order of ETargetPlatform.
constexpr Target targets[] = {
    {},
    {"win64"_L1, "Microsoft Windows (Intel 64 bits)"_L1, {{windows, intel_x64}}},
    {"mac64"_L1, "Apple Macintosh (Intel 64 bits)"_L1, {{macos, intel_x64}}},
    {"linux64"_L1, "Linux (Intel 64 bits)"_L1, {{linux, intel_x64}}},
    {"android64"_L1, "Android (ARM 64 bits)"_L1, {{android, arm64}}},
    {"ios64"_L1, "Apple iOS (ARM 64 bits)"_L1, {{ios, arm64}}},
    {"win64arm"_L1, "Microsoft Windows (ARM 64 bits)"_L1, {{windows, arm64}}},
    {"mac64arm"_L1, "Apple Macintosh (ARM 64 bits)"_L1, {{macos, arm64}}},
    {"linux64arm"_L1, "Linux (ARM 64 bits)"_L1, {{linux, arm64}}},
    {"win32"_L1, "Microsoft Windows (Intel 32 bits)"_L1, {{windows, intel_x86}}},
    {"independant"_L1, "OS Platform / Architecture Independant"_L1, {}},
};
// Stops the build when an enumerator is added without a row. It checks the count only, so the
// order remains up to whoever edits the table.
static_assert(std::size(targets) == enum_size<ETargetPlatform>);

// The first target that fits.
template <class Fits>
ETargetPlatform find_target(Fits fits)
{
    // The distance from the start is the enum's number: a match at index 3 is
    // targetplatform_linux64.
    const auto found = std::ranges::find_if(targets, fits);
    return found == std::end(targets) ? targetplatform_unknown : ETargetPlatform(found - std::begin(targets));
}

} // namespace

ETargetPlatform ETargetPlatformHelper::FromTOSVersion(TOSVersion system)
{
    // An empty optional equals no system, so rows without one are passed over. A pair that no row
    // has, such as linux with arm32, gives unknown.
    return find_target([&](const Target &target) { return target.system == system; });
}

std::optional<TOSVersion> ETargetPlatformHelper::ToTOSVersion(ETargetPlatform target)
{
    // The index is not checked, so the target must be one of the enumerators.
    return targets[int(target)].system;
}

EPlatform ETargetPlatformHelper::OSPlatform(ETargetPlatform target)
{
    // The fallback is dereferenced even when it isn't needed, so Current must have a system.
    return ToTOSVersion(target).value_or(*ToTOSVersion(Current)).platform;
}

EArchitecture ETargetPlatformHelper::OSArch(ETargetPlatform target)
{
    return ToTOSVersion(target).value_or(*ToTOSVersion(Current)).architecture;
}

QString ETargetPlatformHelper::ToString(ETargetPlatform target)
{
    return targets[int(target)].name;
}

QString ETargetPlatformHelper::FriendlyString(ETargetPlatform target)
{
    return targets[int(target)].friendly_name;
}

ETargetPlatform ETargetPlatformHelper::FromString(const QString &text)
{
    const QString name = text.toLower();
    if (name == "current"_L1)
        return Current;
    // "linux" finds "linux64" by the added digits, while "win32" fits its own row as it is. Empty
    // text equals the empty name of the first row and so gives unknown.
    return find_target(
        [&](const Target &target) { return target.name == name || target.name == name + "64"_L1; });
}
