#include "core/os/machine/cpu_tables.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto l1i = &CpuIdentity::L1InstructionCache;
constexpr auto l1d = &CpuIdentity::L1DataCache;
constexpr auto l2 = &CpuIdentity::L2Cache;
constexpr auto l3 = &CpuIdentity::L3Cache;

// The other bytes stand for what is no cache of data or code.
constexpr TCacheInfo cache_descriptors[] = {
    {0x06, l1i, {8, 32, 4}},      {0x08, l1i, {16, 32, 4}},     {0x09, l1i, {32, 64, 4}},
    {0x0A, l1d, {8, 32, 2}},      {0x0C, l1d, {16, 32, 4}},     {0x0D, l1d, {16, 64, 4}},
    {0x0E, l1d, {24, 64, 6}},     {0x1D, l2, {128, 64, 2}},     {0x21, l2, {256, 64, 8}},
    {0x22, l3, {512, 64, 4, 2}},  {0x23, l3, {1024, 64, 8, 2}}, {0x24, l2, {1024, 64, 16}},
    {0x25, l3, {2048, 64, 8, 2}}, {0x29, l3, {4096, 64, 8, 2}}, {0x2C, l1d, {32, 64, 8}},
    {0x30, l1i, {32, 64, 8}},     {0x39, l2, {128, 64, 4, 2}},  {0x3A, l2, {192, 64, 6, 2}},
    {0x3B, l2, {128, 64, 2, 2}},  {0x3C, l2, {256, 64, 4, 2}},  {0x3D, l2, {384, 64, 6, 2}},
    {0x3E, l2, {512, 64, 4, 2}},  {0x41, l2, {128, 32, 4}},     {0x42, l2, {256, 32, 4}},
    {0x43, l2, {512, 32, 4}},     {0x44, l2, {1024, 32, 4}},    {0x45, l2, {2048, 32, 4}},
    {0x46, l3, {4096, 64, 4}},    {0x47, l3, {8192, 64, 8}},    {0x48, l2, {3072, 64, 12}},
    {0x49, l2, {4096, 64, 16}},   {0x4A, l3, {6144, 64, 12}},   {0x4B, l3, {8192, 64, 16}},
    {0x4C, l3, {12288, 64, 12}},  {0x4D, l3, {16384, 64, 16}},  {0x4E, l2, {6144, 64, 24}},
    {0x60, l1d, {16, 64, 8}},     {0x66, l1d, {8, 64, 4}},      {0x67, l1d, {16, 64, 4}},
    {0x68, l1d, {32, 64, 4}},     {0x78, l2, {1024, 64, 4}},    {0x79, l2, {128, 64, 8, 2}},
    {0x7A, l2, {256, 64, 8, 2}},  {0x7B, l2, {512, 64, 8, 2}},  {0x7C, l2, {1024, 64, 8, 2}},
    {0x7D, l2, {2048, 64, 8}},    {0x7F, l2, {512, 64, 2}},     {0x80, l2, {512, 64, 8}},
    {0x82, l2, {256, 32, 8}},     {0x83, l2, {512, 32, 8}},     {0x84, l2, {1024, 32, 8}},
    {0x85, l2, {2048, 32, 8}},    {0x86, l2, {512, 64, 4}},     {0x87, l2, {1024, 64, 8}},
    {0xD0, l3, {512, 64, 4}},     {0xD1, l3, {1024, 64, 4}},    {0xD2, l3, {2048, 64, 4}},
    {0xD6, l3, {1024, 64, 8}},    {0xD7, l3, {2048, 64, 8}},    {0xD8, l3, {4096, 64, 8}},
    {0xDC, l3, {1536, 64, 12}},   {0xDD, l3, {3072, 64, 12}},   {0xDE, l3, {6144, 64, 12}},
    {0xE2, l3, {2048, 64, 16}},   {0xE3, l3, {4096, 64, 16}},   {0xE4, l3, {8192, 64, 16}},
    {0xEA, l3, {12288, 64, 24}},  {0xEB, l3, {18432, 64, 24}},  {0xEC, l3, {24576, 64, 24}},
};

QString intel_486_name(int model)
{
    const QMap<int, QString> names{{1, u"Intel 486DX"_s},
                                   {2, u"Intel 486SX"_s},
                                   {3, u"Intel DX2"_s},
                                   {5, u"Intel SX2"_s},
                                   {7, u"Write-Back Enhanced Intel DX2"_s},
                                   {8, u"Intel DX4"_s}};
    return names.value(model, u"Intel 486"_s) + " Processor"_L1;
}

QString intel_p6_name(const CpuIdentity &cpu)
{
    const int cache = cpu.L2Cache.size_kb;
    const auto xeon = cache == 1024 || cache == 2048 ? " Xeon"_L1 : ""_L1;
    switch (cpu.Model) {
    case 1:
        return u"Pentium Pro"_s;
    case 3:
        return u"Pentium II"_s;
    case 5:
        return cache == 0 ? u"Celeron"_s : u"Pentium II"_s + xeon;
    case 6:
        return cache == 0 || cache == 128 ? u"Celeron"_s : u"Pentium II"_s;
    case 7:
        return u"Pentium III"_s + xeon;
    case 8:
        return cpu.BrandID == 1 ? u"Celeron"_s : cpu.BrandID == 3 ? u"Pentium III Xeon"_s : u"Pentium III"_s;
    case 10:
        return u"Pentium III Xeon"_s;
    case 11:
        return u"Pentium III"_s;
    default:
        return u"P6 (Model %1)"_s.arg(cpu.Model);
    }
}

QString intel_name(const CpuIdentity &cpu)
{
    switch (cpu.Family) {
    case 4:
        return intel_486_name(cpu.Model);
    case 5:
        return u"Pentium"_s;
    case 6:
        return intel_p6_name(cpu);
    case 15:
        return cpu.BrandID == 1 ? u"Celeron"_s : cpu.BrandID == 14 ? u"Xeon"_s : u"Pentium 4"_s;
    default:
        return u"P%1"_s.arg(cpu.Family);
    }
}

QString amd_name(int family, int model)
{
    const QString k5 = u"AMD-K5"_s, k6 = u"AMD-K6®"_s;
    const QString athlon = u"AMD Athlon™"_s, xp = athlon + " XP"_L1, duron = u"AMD Duron™"_s;
    const QMap<int, QString> fifth{{0, k5}, {1, k5}, {2, k5},           {3, k5},
                                   {6, k6}, {7, k6}, {8, k6 + "-2"_L1}, {9, k6 + "-III"_L1}};
    const QMap<int, QString> sixth{{1, athlon}, {2, athlon}, {3, duron}, {4, athlon},
                                   {6, xp},     {7, duron},  {8, xp},    {10, xp}};
    if (family == 5 || family == 6)
        return u"%1 (Model %2)"_s.arg((family == 5 ? fifth : sixth).value(model, u"AMD"_s)).arg(model);
    return family == 4 ? u"Am486(R) or Am5x86"_s : family == 8 ? QString() : u"Unknown AMD Chip"_s;
}

QString cyrix_name(int family, int model)
{
    if (family == 5)
        return model == 2 ? u"Cyrix 6x86"_s : model == 4 ? u"Cyrix GXm"_s : QString();
    return family == 4 ? u"Cyrix MediaGX"_s : family == 6 ? u"6x86MX"_s : u"%1x86"_s.arg(family);
}

} // namespace

std::span<const TCacheInfo> intel_cache_descriptors()
{
    return cache_descriptors;
}

QString fallback_cpu_name(const CpuIdentity &cpu)
{
    switch (cpu.CpuType) {
    case TCpuType::CpuTypeIntel:
        return intel_name(cpu);
    case TCpuType::CpuTypeAmd:
        return amd_name(cpu.Family, cpu.Model);
    case TCpuType::CpuTypeCyrix:
        return cyrix_name(cpu.Family, cpu.Model);
    case TCpuType::CpuTypeVia:
        return u"C3"_s;
    case TCpuType::CpuTypeTransmeta:
        return u"Crusoe"_s;
    default:
        return u"Unknown"_s;
    }
}
