/*
 * Gathers the machine's identifier, host name, kernel version and platform into an ordered list of
 * pairs, with the numbers already turned into text.
 */
#include "core/os/machine/machine_facts.h"

#include "core/os/machine/machine_id.h"
#include "core/os/machine/target_platform.h"
#include "core/types/enum_names.h"

#include <QSysInfo>
#include <QVersionNumber>

using namespace Qt::StringLiterals;

QList<std::pair<QString, QString>> machine_facts()
{
    // Takes the leading numbers and leaves the suffix: "6.8.0-45-generic" gives 6, 8 and 0.
    const QVersionNumber kernel = QVersionNumber::fromString(QSysInfo::kernelVersion());
    // value() would throw for a target without a system, so Current has to be one that has it.
    const TOSVersion system = ETargetPlatformHelper::ToTOSVersion(ETargetPlatformHelper::Current).value();
    // The identifier is padded to 16 hexadecimal digits: 0x2A becomes "000000000000002A".
    return {{u"PlatformID"_s, u"Linux"_s},
            {u"ComputerUID"_s, u"%1"_s.arg(get_machine_id(), 16, 16, QChar(u'0')).toUpper()},
            {u"ComputerName"_s, QSysInfo::machineHostName()},
            {u"os_major"_s, QString::number(kernel.majorVersion())},
            {u"os_minor"_s, QString::number(kernel.minorVersion())},
            {u"os_build"_s, QString::number(kernel.microVersion())},
            {u"os_sp_major"_s, u"0"_s},
            {u"os_sp_minor"_s, u"0"_s},
            {u"os_name"_s, QSysInfo::prettyProductName()},
            {u"os_arch"_s, enum_value_to_name(system.architecture)},
            {u"os_platform"_s, enum_value_to_name(system.platform)}};
}
