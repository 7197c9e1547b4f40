/*
 * Fills the two reports on the machine from Qt, the processor and memory modules, the locale
 * tables and the texts that the kernel shows under /sys/class/dmi/id. Everything is turned into
 * text here, and a source that can't be read leaves its text empty instead of failing the report.
 */
#include "core/os/machine/system_information.h"

#include "core/files/file_content.h"
#include "core/locale/amount_text.h"
#include "core/locale/international.h"
#include "core/os/machine/cpu_info.h"
#include "core/os/machine/memory_status.h"

#include <QSettings>
#include <QSysInfo>

using namespace Qt::StringLiterals;

namespace {

// What the maker of the machine wrote into it.
QString maker_text(const QString &name)
{
    // The kernel ends these texts with a line feed, which trimmed() removes.
    const auto text = TFile::ReadRawByteStringFile("/sys/class/dmi/id/"_L1 + name);
    return QString::fromUtf8(text.value_or(QByteArray())).trimmed();
}

// What a user has who chose none.
QString system_locale()
{
    // The file has NAME=value lines and no sections, so the INI reader finds LANG without a group.
    const QString code = QSettings(u"/etc/default/locale"_s, QSettings::IniFormat).value("LANG").toString();
    // "fr_BE.UTF-8" is looked up as "fr_BE". Without a LANG entry nothing is looked up, and the
    // result is empty.
    const TLocaleItem *locale =
        code.isEmpty() ? nullptr : get_international().find_lang(code.section(u'.', 0, 0), false);
    return locale ? locale->display_eng() : QString();
}

} // namespace

TSystemInformation ReadSystemInformation()
{
    const TCpuInfo &cpu = global_cpu_info();
    // Designated initializers have to keep the order in which TSystemInformation declares its
    // members.
    return {.KernelVer = QSysInfo::kernelVersion(),
            .OsVer = QSysInfo::prettyProductName(),
            .SysType = u"%1 Bit"_s.arg(QSysInfo::WordSize),
            .CpuName = cpu.brand_name,
            .CpuInstructionSet = cpu.instruction_set_text(),
            .CpuPerformances = cpu.GetCpuPerformances(u" | "_s),
            .TotalRam = size_in_mb_text(qint64(get_memory_status().TotalPhys)),
            .OemManufacturer = maker_text(u"sys_vendor"_s),
            .OemModel = maker_text(u"product_name"_s),
            .CompName = QSysInfo::machineHostName(),
            .SystemLocale = system_locale(),
            .UserLocale = get_international().user_default().display_eng()};
}

TMotherBoardInformation ReadMoboInformation()
{
    // Filled by position: if the members changed places in the header, the texts would end up in
    // the wrong ones and still compile.
    return {maker_text(u"board_vendor"_s), maker_text(u"board_name"_s), maker_text(u"board_version"_s),
            maker_text(u"board_serial"_s)};
}
