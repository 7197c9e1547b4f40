#pragma once

#include "core/time/timeout.h"

#include <ctime>

// Timeouts in the form that ppoll() and its like take.
namespace Ttimespec_helper {

constexpr timespec FromMilliseconds(quint32 milliseconds)
{
    if (milliseconds == THRTimeout::Infinite)
        return {-1, -1};
    return {milliseconds / 1000, milliseconds % 1000 * 1'000'000L};
}

constexpr quint32 AsTimeout(const timespec &time)
{
    if (time.tv_sec < 0 || time.tv_sec > 4294966)
        return THRTimeout::Infinite;
    return quint32(time.tv_sec * 1000 + time.tv_nsec / 1'000'000);
}

// Null, which waits for ever, when the time is infinite.
constexpr const timespec *AsPtimespec(const timespec &time)
{
    return AsTimeout(time) == THRTimeout::Infinite ? nullptr : &time;
}

} // namespace Ttimespec_helper
