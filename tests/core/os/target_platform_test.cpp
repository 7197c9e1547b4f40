/*
 * Checks how target platforms are turned into names, systems and architectures and back, including
 * short names and input that fits no platform.
 */
#include "core/os/machine/target_platform.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace ETargetPlatformHelper;
using enum ETargetPlatform;

namespace {

TEST(TargetPlatform, IsReadBackFromItsNameAndItsSystem)
{
    // The loop relies on consecutive enum values, so a platform added between these two is tested
    // as well.
    for (int number = int(targetplatform_win64); number <= int(targetplatform_independant); ++number) {
        const auto target = ETargetPlatform(number);
        EXPECT_EQ(FromString(ToString(target)), target);
        // This one has no system of its own, so there is nothing to read it back from.
        if (target != targetplatform_independant) {
            EXPECT_EQ(FromTOSVersion(ToTOSVersion(target).value()), target);
        }
    }
}

TEST(TargetPlatform, ReadsShortNames)
{
    // Upper and lower case are the same, and a short name stands for the 64-bit platform. Parts
    // and extensions of a name don't count: "64" and "macos" are both unknown.
    const std::pair<QString, ETargetPlatform> cases[] = {
        {u"MAC"_s, targetplatform_mac64},
        {u"win"_s, targetplatform_win64},
        {u"current"_s, Current},
        {u"macos"_s, targetplatform_unknown},
        {QString(), targetplatform_unknown},
        {u"64"_s, targetplatform_unknown},
    };
    for (const auto &[text, target] : cases)
        EXPECT_EQ(FromString(text), target) << qPrintable(text);
    EXPECT_EQ(ToString(targetplatform_unknown), QString());
    // This holds only where the tests are built for 64-bit Intel Linux.
    EXPECT_EQ(FriendlyString(Current), u"Linux (Intel 64 bits)"_s);
    EXPECT_EQ(FromTOSVersion({EPlatform::winrt, EArchitecture::arm32}), targetplatform_unknown);
}

TEST(TargetPlatform, WithoutASystemOfItsOwnIsTheRunningOne)
{
    EXPECT_EQ(OSPlatform(targetplatform_win32), EPlatform::windows);
    EXPECT_EQ(OSArch(targetplatform_ios64), EArchitecture::arm64);
    EXPECT_EQ(OSPlatform(targetplatform_independant), OSPlatform(Current));
}

} // namespace
