#include "core/os/machine/cpu_detection.h"

#include <cpuid.h>

#include <algorithm>

using namespace Qt::StringLiterals;
using enum TCpuType;

namespace {

constexpr quint32 extended = 0x8000'0000;

constexpr quint32 own_leaves_of_via = 0xC000'0000;

QString manufacturer(TCpuType type)
{
    return type == CpuTypeIntel ? u"Intel"_s
           : type == CpuTypeAmd ? u"AMD"_s
           : type == CpuTypeVia ? u"Via"_s
                                : u"Unknown"_s;
}

// Unlike cpu_cpuid() it also reaches the leaves of a single maker.
CpuidWords unchecked_cpuid(quint32 leaf, quint32 subleaf)
{
    CpuidWords words;
    __cpuid_count(leaf, subleaf, words.eax, words.ebx, words.ecx, words.edx);
    return words;
}

int bits(quint32 word, int first, int last)
{
    return int(word >> first & ((1u << (last - first + 1)) - 1));
}

QString text_of(const QList<quint32> &words)
{
    const QByteArray bytes(reinterpret_cast<const char *>(words.constData()), words.size() * 4);
    return QString::fromLatin1(bytes.constData()).trimmed();
}

// The first leaf of a range names its last. Where there is no such range, the answer is that of another leaf.
void read_range(CpuIdentity &cpu, const Cpuid &cpuid, quint32 first)
{
    const quint32 count = cpuid(first, 0).eax - first;
    for (quint32 step = 0; count <= 0xFFFF && step <= std::min(count, 8u); ++step)
        cpu.leaves.insert(first + step, cpuid(first + step, 0));
}

void read_signature(CpuIdentity &cpu)
{
    const CpuidWords basic = cpu.leaves.value(1);
    const CpuModel model = cpu_model(cpu.leaves.value(0), basic.eax);
    cpu.CpuType = model.type;
    cpu.Family = model.family;
    cpu.Model = model.model;
    cpu.PType = bits(basic.eax, 12, 13);
    cpu.Stepping = bits(basic.eax, 0, 3);
    cpu.BrandID = bits(basic.ebx, 0, 7);
    cpu.FlushLineSize = bits(basic.ebx, 8, 15);
    cpu.APICID = bits(basic.ebx, 24, 31);
    cpu.HyperThreadingTechnology = bits(basic.edx, 28, 28);
    if (cpu.HyperThreadingTechnology)
        cpu.threads_per_package = std::max(1, bits(basic.ebx, 16, 23));

    cpu.HasExtendedInfo = cpu.leaves.contains(extended + 1);
    cpu.Is64Bits = bits(cpu.leaves.value(extended + 1).edx, 29, 29);
    cpu.DEPCapable = bits(cpu.leaves.value(extended + 1).edx, 20, 20);
    const CpuidWords sizes = cpu.leaves.value(extended + 8);
    cpu.PhysicalAddressBits = bits(sizes.eax, 0, 7);
    cpu.VirtualAddressBits = bits(sizes.eax, 8, 15);
    if (cpu.CpuType == CpuTypeAmd)
        cpu.cores_per_package = bits(sizes.ecx, 0, 7) + 1;
}

void read_extended_caches(CpuIdentity &cpu)
{
    const auto first_level = [](quint32 word) {
        return CpuCache{bits(word, 24, 31), bits(word, 0, 7), bits(word, 16, 23)};
    };
    cpu.L1DataCache = first_level(cpu.leaves.value(extended + 5).ecx);
    cpu.L1InstructionCache = first_level(cpu.leaves.value(extended + 5).edx);
    const CpuidWords outer = cpu.leaves.value(extended + 6);
    cpu.L2Cache = {bits(outer.ecx, 16, 31), bits(outer.ecx, 0, 7), bits(outer.ecx, 12, 15)};
    cpu.L3Cache = {bits(outer.edx, 18, 31) * 512, bits(outer.edx, 0, 7), bits(outer.edx, 12, 15)};
}

void read_deterministic_caches(CpuIdentity &cpu, const Cpuid &cpuid)
{
    enum { no_cache, data_cache };
    cpu.cores_per_package = bits(cpu.leaves.value(4).eax, 26, 31) + 1;
    for (quint32 subleaf = 0; subleaf < 8; ++subleaf) {
        const CpuidWords words = cpuid(4, subleaf);
        const int type = bits(words.eax, 0, 4), level = bits(words.eax, 5, 7);
        if (type == no_cache)
            return;
        cpu.DeterministicCacheInfo.append(words);
        const int line = bits(words.ebx, 0, 11) + 1, ways = bits(words.ebx, 22, 31) + 1;
        const quint64 sets = quint64(words.ecx) + 1;
        const quint64 bytes = sets * ways * (bits(words.ebx, 12, 21) + 1) * line;
        const CpuCache cache{int(bytes / 1024), line, ways, int(sets)};
        if (level == 1)
            (type == data_cache ? cpu.L1DataCache : cpu.L1InstructionCache) = cache;
        else if (level == 2 || level == 3)
            (level == 2 ? cpu.L2Cache : cpu.L3Cache) = cache;
    }
}

QString own_name(const CpuIdentity &cpu)
{
    QList<quint32> words;
    for (const quint32 step : {2, 3, 4}) {
        const CpuidWords part = cpu.leaves.value(extended + step);
        words += {part.eax, part.ebx, part.ecx, part.edx};
    }
    return text_of(words);
}

} // namespace

CpuIdentity read_cpu_identity(const Cpuid &cpuid)
{
    if (!cpuid)
        return read_cpu_identity(unchecked_cpuid);
    CpuIdentity cpu;
    read_range(cpu, cpuid, 0);
    read_range(cpu, cpuid, extended);
    const CpuidWords first = cpu.leaves.value(0);
    cpu.BVendorIDString = text_of({first.ebx, first.edx, first.ecx});
    read_signature(cpu);
    cpu.BManufacturer = manufacturer(cpu.CpuType);
    if (cpu.CpuType == CpuTypeVia)
        read_range(cpu, cpuid, own_leaves_of_via);

    read_extended_caches(cpu);
    if (cpu.CpuType == CpuTypeIntel && cpu.leaves.contains(4))
        read_deterministic_caches(cpu, cpuid);

    cpu.BCpuName = own_name(cpu);
    if (cpu.BCpuName.isEmpty())
        cpu.BCpuName = u"Unknown"_s;
    return cpu;
}
