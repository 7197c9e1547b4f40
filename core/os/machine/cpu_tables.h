#pragma once

#include "core/os/machine/cpu_identity.h"

#include <span>

// What old processors don't tell, and has to be looked up.

// The cache that a byte of Intel's leaf 2 stands for.
struct TCacheInfo {
    quint8 D;
    CpuCache CpuIdentity::*Family;
    CpuCache cache;
};
std::span<const TCacheInfo> intel_cache_descriptors();

// For a processor without a name of its own; may be empty.
QString fallback_cpu_name(const CpuIdentity &cpu);
