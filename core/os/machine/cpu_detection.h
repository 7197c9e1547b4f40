#pragma once

#include "core/os/machine/cpu_identity.h"

#include <functional>

// Of the processor that answers so; by default of this one.
using Cpuid = std::function<CpuidWords(quint32 leaf, quint32 subleaf)>;
CpuIdentity read_cpu_identity(const Cpuid &cpuid = {});
