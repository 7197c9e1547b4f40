#include "core/os/machine/cpu_detection.h"

#include <QtEndian>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

constexpr CpuidWords intel(quint32 last_leaf)
{
    return {last_leaf, 0x756e6547, 0x6c65746e, 0x49656e69};
}

// As Intel's do, it answers a leaf that it lacks as its last one.
CpuIdentity identity_of(const QMap<quint32, CpuidWords> &leaves, const QList<CpuidWords> &caches = {})
{
    return read_cpu_identity([&](quint32 leaf, quint32 subleaf) {
        return leaf == 4 ? caches.value(subleaf) : leaves.value(leaf, leaves.value(leaves[0].eax));
    });
}

TEST(CpuIdentity, ANewProcessorTellsItsOwnName)
{
    const auto word = [](const char *text) { return qFromLittleEndian<quint32>(text); };
    const auto name = [&](const char *text) {
        return CpuidWords{word(text), word(text + 4), word(text + 8), word(text + 12)};
    };
    const CpuIdentity cpu = identity_of({{0, intel(1)},
                                         {1, {0x00050654}},
                                         {0x80000000, {0x80000004}},
                                         {0x80000001, {.edx = 1u << 29}},
                                         {0x80000002, name("Intel(R) Xeon(R)")},
                                         {0x80000003, name(" Gold 6130 CPU @")},
                                         {0x80000004, name(" 2.10GHz\0\0\0\0\0\0\0")}});
    EXPECT_EQ(cpu.BCpuName, u"Intel(R) Xeon(R) Gold 6130 CPU @ 2.10GHz"_s);
    EXPECT_EQ(cpu.Family, 6);
    EXPECT_EQ(cpu.Model, 85);
    EXPECT_TRUE(cpu.Is64Bits);
}

TEST(CpuIdentity, TheListOfCachesEndsAtTheFirstThatIsNone)
{
    const CpuidWords data{0x1c004121, 0x01c0003f, 63}, third{0x1c03c163, 0x03c0003f, 8191};
    const CpuIdentity cpu = identity_of({{0, intel(4)}, {1, {0x000506e3}}}, {data, third, {}, data});
    EXPECT_EQ(cpu.Model, 94);
    EXPECT_EQ(cpu.cores_per_package, 8);
    EXPECT_EQ(cpu.DeterministicCacheInfo.size(), 2);
    EXPECT_EQ(cpu.L1DataCache, (CpuCache{32, 64, 8, 64}));
    EXPECT_EQ(cpu.L3Cache.size_kb, 8192);
    EXPECT_EQ(identity_of({{0, intel(4)}}, QList<CpuidWords>(9, data)).DeterministicCacheInfo.size(), 8);
}

TEST(CpuIdentity, AMakersOwnLeavesAreReadToo)
{
    const CpuidWords via{1, 0x746e6543, 0x736c7561, 0x48727561};
    const CpuIdentity cpu = identity_of({{0, via}, {0xC0000000, {0xC0000001}}, {0xC0000001, {.edx = 0xdd}}});
    EXPECT_EQ(cpu.BManufacturer, u"Via"_s);
    EXPECT_EQ(cpu.BCpuName, u"Unknown"_s);
    EXPECT_EQ(cpu.leaves.value(0xC0000001).edx, 0xddu);
    EXPECT_EQ(identity_of({{0, {1, 'x'}}}).BManufacturer, u"Unknown"_s);
}

} // namespace
