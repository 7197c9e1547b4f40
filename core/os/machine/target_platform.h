#pragma once

#include <QString>

#include <boost/describe/enum.hpp>

#include <optional>

// The names are sent to the services.
BOOST_DEFINE_ENUM_CLASS(EPlatform, windows, macos, ios, android, winrt, linux)

BOOST_DEFINE_ENUM_CLASS(EArchitecture, intel_x86, intel_x64, arm32, arm64)

struct TOSVersion {
    EPlatform platform;
    EArchitecture architecture;

    bool operator==(const TOSVersion &) const = default;
};

// What a program file is made for. The numbers and names are sent and stored.
BOOST_DEFINE_ENUM_CLASS(ETargetPlatform, targetplatform_unknown, targetplatform_win64, targetplatform_mac64,
                        targetplatform_linux64, targetplatform_android64, targetplatform_ios64,
                        targetplatform_win64arm, targetplatform_mac64arm, targetplatform_linux64arm,
                        targetplatform_win32, targetplatform_independant)

namespace ETargetPlatformHelper {

constexpr ETargetPlatform Current = ETargetPlatform::targetplatform_linux64;

ETargetPlatform FromTOSVersion(TOSVersion system);              // unknown where there is none
std::optional<TOSVersion> ToTOSVersion(ETargetPlatform target); // nothing for unknown and independent
// Those of the running system for unknown and independent.
EPlatform OSPlatform(ETargetPlatform target);
EArchitecture OSArch(ETargetPlatform target);

QString ToString(ETargetPlatform target);       // "linux64"; empty for unknown
QString FriendlyString(ETargetPlatform target); // "Linux (Intel 64 bits)"
// In any case. The 64 may be missing, and "current" is the running one.
ETargetPlatform FromString(const QString &text);

} // namespace ETargetPlatformHelper
