#include "core/os/machine/console_text.h"
#include "core/os/machine/cpu_info.h"
#include "core/os/machine/exe_version.h"
#include "core/os/machine/machine_id.h"
#include "core/os/machine/memory_status.h"
#include "core/os/machine/registry_path.h"
#include "core/os/machine/system_information.h"
#include "tests/files.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QFile>
#include <QSysInfo>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// As /proc/cpuinfo has them: two packages of two cores, the first of which runs two threads.
constexpr char two_packages[] = R"(processor	: 0
model name	: Some CPU  @ 2.00GHz
physical id	: 0
core id		: 0
flags		: fpu cmov mmx fxsr sse sse2 pni ssse3 fma aes avx512f avx512cd

processor	: 1
physical id	: 0
core id		: 0

processor	: 2
physical id	: 0
core id		: 1

processor	: 3
physical id	: 1
core id		: 0

processor	: 4
physical id	: 1
core id		: 1
)";

TEST(CpuInfo, CoresAndInstructionSetsAreReadFromTheKernelsDescription)
{
    TCpuInfo cpu = parse_cpu_info(two_packages);
    EXPECT_EQ(cpu.brand_name, u"Some CPU  @ 2.00GHz"_s);
    EXPECT_EQ(cpu.LogicalCore, 5);
    EXPECT_EQ(cpu.PhysicalCore, 4);
    EXPECT_EQ(cpu.instruction_set_text(), u"MMX,sse,sse2,sse3,ssse3 (slow),aes,Fma3,avx512[f,cd]"_s);

    cpu.flags = {"sse2", "sse4_2", "ssse3"};
    cpu.hints = CpuFeature::slow_sse2;
    EXPECT_EQ(cpu.instruction_set_text(), u"sse2 (slow),ssse3,sse42"_s);
    EXPECT_EQ(cpu.GetCpuPerformances(u"|"_s),
              "MMX is faster than SSE2 (Athlon 64)|L1 Data cache line size: 0"_L1);
    EXPECT_EQ(parse_cpu_info({}).instruction_set_text(), QString());
}

TEST(MemoryStatus, CountsWhatTheKernelTells)
{
    const TMemoryInformation memory = parse_memory_status(
        "MemTotal:      4000 kB\nMemFree:    400 kB\nMemAvailable:    1000 kB\nActive:  2000 kB\n"
        "Inactive:       800 kB\n",
        "pgpgin 16\npgpgout 8\npgactivate 5\npgfault 7\n", 4096);
    EXPECT_EQ(memory.TotalPhys, 4'096'000u);
    EXPECT_EQ(memory.AvailPhys, 1'024'000u);
    EXPECT_EQ(memory.MemoryLoad, 75);
    EXPECT_EQ(memory.wire_count, 200u);
    EXPECT_EQ(memory.pageins, 4u);
    EXPECT_EQ(memory.faults, 7u);
    EXPECT_EQ(parse_memory_status({}, {}, 4096).wire_count, 0u);
    EXPECT_GT(get_memory_status().TotalPhys, 0u);
}

TEST(MachineId, DoesNotShowTheSystemsOwn)
{
    EXPECT_EQ(machine_id_hash(u"A"), 0u);
    EXPECT_EQ(machine_id_hash(u"AB"), 0x41u);
    EXPECT_EQ(machine_id_hash(u"ABC"), 0x862u);
    if (const QByteArray id = QSysInfo::machineUniqueId(); !id.isEmpty()) {
        EXPECT_NE(get_machine_id(), 0u);
        EXPECT_NE(get_machine_id(), machine_id_hash(QString::fromLatin1(id)));
    }
}

TEST(ExeVersion, TheProgramKnowsItsOwnFile)
{
    const TExeVersion &program = get_exe_version();
    EXPECT_EQ(program.path, QFile::symLinkTarget(u"/proc/self/exe"_s));
    EXPECT_EQ(program.version, QStringLiteral(FETCHORA_VERSION));

    QFile file(program.path);
    QCryptographicHash sha1(QCryptographicHash::Sha1);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly) && sha1.addData(&file));
    EXPECT_EQ(program.hash_bytes, sha1.result());
}

TEST(ExeVersion, TheVersionFileGivesBackEveryField)
{
    const QTemporaryDir folder;
    const TExeVersion program{.product_id = 70,
                              .path = folder.filePath(u"é"_s),
                              .version = u"6.0.1"_s,
                              .hash_bytes = QByteArray("\x01\xab"),
                              .target = ETargetPlatform::targetplatform_mac64arm,
                              .file_size = 1ll << 40,
                              .fileset = {u"a"_s, u"b"_s},
                              .vendor = u"v"_s,
                              .affiliate_id = u"i"_s,
                              .affiliate_ts = 0xFFFFFFFF};
    ASSERT_TRUE(SaveExeVersionInfoToFile(program));
    EXPECT_EQ(LoadExeVersionInfoFromFile(program.path + ".version_info.json"_L1), program);
    EXPECT_EQ(LoadExeVersionInfoFromFile(program.path), program);
    EXPECT_EQ(LoadExeVersionInfoFromFile(folder.filePath(u"other"_s)), std::nullopt);

    qputenv("VERSIONS", QFile::encodeName(folder.path()));
    ASSERT_TRUE(SaveExeVersionInfoToFile(program, u"%VERSIONS%/new/v.json"_s));
    EXPECT_EQ(LoadExeVersionInfoFromFile(u"%VERSIONS%/new/v.json"_s), program);
    EXPECT_TRUE(content(folder.filePath(u"new/v.json"_s)).toLower().contains("\\u00e9"));
}

TEST(ConsoleText, NamesBecomeColoursUpToTheFirstUnknownOne)
{
    const std::pair<QString, QString> cases[] = {
        {u"${RED}error${DEFAULT} done"_s, u"\x1b[91;49merror\x1b[0m done"_s},
        {u"a${ yellow_bg }x"_s, u"\x1b[0ma\x1b[39;103mx\x1b[0m"_s},
        {u"${PINK}${BLUE_BG}a${DEFAULT_BG}b${"_s, u"\x1b[95;104ma\x1b[95;49mb${\x1b[0m"_s},
        {u"${NOPE}x${RED}${"_s, u"${NOPE}x${RED}${"_s},
    };
    for (const auto &[text, colored] : cases)
        EXPECT_EQ(console_colored(text), colored) << qPrintable(text);
    EXPECT_TRUE(parse_console_markup(u"${RED}x").is_understood);
    EXPECT_FALSE(parse_console_markup(u"${RED}x${RED").is_understood);
}

TEST(SystemInformation, IsFilled)
{
    const TSystemInformation system = ReadSystemInformation();
    EXPECT_FALSE(system.KernelVer.isEmpty());
    EXPECT_TRUE(system.TotalRam.endsWith("MB."_L1));
}

TEST(ConsoleText, TheFirstQuestionThatHasAnAnswerCounts)
{
    const QStringList arguments{u"-v"_s, u"--zempid"_s, u"--version"_s};
    testing::internal::CaptureStdout();
    EXPECT_TRUE(stdout_version(arguments, u"6.1"_s, u"70"_s));
    EXPECT_TRUE(stdout_version(arguments, u"6.1"_s));
    EXPECT_FALSE(stdout_version(arguments.first(2), u"6.1"_s));
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "70\n6.1\n");
}

TEST(RegistryPath, FallsIntoRootKeyAndValueName)
{
    const std::pair<QStringView, RegistryPath> cases[] = {
        {uR"(\HKEY_LOCAL_MACHINE\Software\X\)", {0xFFFFFFFF80000002, uR"(Software\X\)"_s, {}}},
        {uR"(hkcu\Name)", {0xFFFFFFFF80000001, {}, u"Name"_s}},
        {uR"(Software\X\Name)", {0, uR"(Software\X)"_s, u"Name"_s}},
        {u"HKDD", {0xFFFFFFFF80000006, {}, {}}},
    };
    for (const auto &[path, parts] : cases)
        EXPECT_EQ(split_registry_path(path), parts) << qPrintable(path.toString());
}

TEST(MemoryFigure, CountsInItsUnit)
{
    EXPECT_EQ((TMemoryInformationData{{}, u" 16 MB"_s}.TryAsNum()), 16777216u);
    EXPECT_EQ((TMemoryInformationData{{}, u"512kb"_s}.TryAsNum()), 524288u);
    EXPECT_EQ((TMemoryInformationData{{}, u"x"_s}.TryAsNum()), std::nullopt);
}

} // namespace
