#include "core/os/machine/cpu_info.h"

#include "core/files/file_content.h"
#include "core/os/machine/cpu_detection.h"
#include "core/text/primitives/cpu_features.h"

#include <QSet>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

struct InstructionSet {
    const char *flag;
    QLatin1StringView name;
};

constexpr InstructionSet instruction_sets[] = {
    {"mmx", "MMX"_L1},      {"mmxext", "ExMMX"_L1}, {"3dnow", "3DNow!"_L1}, {"3dnowext", "Ex3DNow"_L1},
    {"sse", "sse"_L1},      {"sse2", "sse2"_L1},    {"pni", "sse3"_L1},     {"ssse3", "ssse3"_L1},
    {"sse4_1", "sse41"_L1}, {"sse4_2", "sse42"_L1}, {"sse4a", "sse4A"_L1},  {"avx", "avx"_L1},
    {"avx2", "avx2"_L1},    {"bmi1", "bmi1"_L1},    {"bmi2", "bmi2"_L1},    {"aes", "aes"_L1},
    {"tbm", "tbm"_L1},      {"xop", "xop"_L1},      {"fma", "Fma3"_L1},     {"fma4", "Fma4"_L1},
};

constexpr InstructionSet avx512_sets[] = {
    {"avx512f", "f"_L1},   {"avx512dq", "dq"_L1}, {"avx512ifma", "fma"_L1},
    {"avx512pf", "pf"_L1}, {"avx512er", "er"_L1}, {"avx512cd", "cd"_L1},
    {"avx512bw", "bw"_L1}, {"avx512vl", "vl"_L1}, {"avx512vbmi", "vbmi"_L1},
};

bool is_slow(const TCpuInfo &cpu, QLatin1StringView set)
{
    if (set == "sse2"_L1)
        return cpu.hints & CpuFeature::slow_sse2;
    return set == "ssse3"_L1 && !cpu.flags.contains("sse4_2");
}

} // namespace

const TCpuInfo &global_cpu_info()
{
    static const TCpuInfo cpu = [] {
        TCpuInfo info = parse_cpu_info(TFile::ReadRawByteStringFile(u"/proc/cpuinfo").value_or(QByteArray()));
        static_cast<CpuIdentity &>(info) = read_cpu_identity();
        info.hints = cpu_features();
        if (info.LogicalCore == 0) { // the kernel has told nothing
            info.brand_name = info.BCpuName;
            info.LogicalCore = info.threads_per_package;
            info.PhysicalCore = info.cores_per_package;
        }
        return info;
    }();
    return cpu;
}

TCpuInfo parse_cpu_info(const QByteArray &text)
{
    TCpuInfo cpu;
    QByteArray package;
    QSet<QByteArray> cores;
    for (const QByteArray &line : text.split('\n')) {
        const qsizetype colon = line.indexOf(':');
        const QByteArray key = line.left(colon).trimmed();
        const QByteArray value = line.mid(colon + 1).trimmed();
        if (key == "processor")
            ++cpu.LogicalCore;
        else if (key == "model name")
            cpu.brand_name = QString::fromLatin1(value);
        else if (key == "flags")
            cpu.flags = value.split(' ');
        else if (key == "physical id")
            package = value;
        else if (key == "core id")
            cores.insert(package + '/' + value);
    }
    cpu.PhysicalCore = std::max(1, int(cores.size())); // a virtual machine may tell none
    return cpu;
}

QString TCpuInfo::instruction_set_text() const
{
    QStringList names;
    for (const auto &[flag, name] : instruction_sets)
        if (flags.contains(flag))
            names.append(is_slow(*this, name) ? name + " (slow)"_L1 : name);
    QStringList avx512;
    for (const auto &[flag, name] : avx512_sets)
        if (flags.contains(flag))
            avx512.append(name);
    if (!avx512.isEmpty())
        names.append("avx512["_L1 + avx512.join(u',') + u']');
    return names.join(u',');
}

QString TCpuInfo::GetCpuPerformances(const QString &separator) const
{
    const bool ssse3 = flags.contains("ssse3"), sse4a = flags.contains("sse4a");
    const auto hint = [this](quint64 feature) { return (hints & feature) != 0; };
    const std::pair<bool, QLatin1StringView> texts[] = {
        {flags.contains("fxsr"), "FXSTORE/FXSAVE instructions are supported"_L1},
        {hint(CpuFeature::LZCNT), "LZCNT instruction is supported"_L1},
        {flags.contains("misalignsse"), "misaligned SSE is supported"_L1},
        {hint(CpuFeature::slow_sse2), "MMX is faster than SSE2 (Athlon 64)"_L1},
        {hint(CpuFeature::fast_sse2), "SSE2 is faster than MMX (Core2 and Phenom)"_L1},
        {(ssse3 || sse4a) && !flags.contains("sse4_2"), "SSSE3 or SSE4A is slower than SSE2"_L1},
        {hint(CpuFeature::slow_pshufb), "PSHUFB instruction is slow (Atom)"_L1},
        {hint(CpuFeature::slow_ctz), "bit scan instructions (BSR/BSF) are slow"_L1},
        {hint(CpuFeature::slow_shuffle), "PSHUFW instruction is slow"_L1},
        {hint(CpuFeature::slow_palignr), "PALIGNR instruction is slow"_L1},
        {hint(CpuFeature::unaligned_is_faster), "read unaligned is faster than read aligned + shift"_L1},
        {hint(CpuFeature::store256bits_is_faster),
         "read/write ymm register is faster than read 2 xmm registers"_L1},
        {flags.contains("sse4_1") || sse4a, "PSHUFB/PSHUFW instructions are fast"_L1},
    };
    QString performances;
    for (const auto &[applies, text] : texts)
        if (applies)
            performances += text + separator;
    return performances + u"L1 Data cache line size: %1"_s.arg(L1DataCache.line_size);
}
