#include "core/log/startup_report.h"

#include "core/log/log.h"
#include "core/log/secrets.h"
#include "core/os/machine/cpu_info.h"
#include "core/os/machine/memory_status.h"
#include "core/os/machine/program_path.h"

#include <QCoreApplication>
#include <QLocale>

using namespace Qt::StringLiterals;

namespace {

constexpr quint64 megabyte = 1024 * 1024;
constexpr quint64 gigabyte = 1024 * megabyte;

} // namespace

QString size_text(quint64 bytes)
{
    return bytes >= megabyte ? u"%1 Mb."_s.arg(bytes / megabyte)
                             : u"%1 Mb."_s.arg(QLocale().toString(double(bytes) / megabyte, 'g', 2));
}

TLogEvent commandline_event(const QStringList &arguments, const QString &hide_if_contains)
{
    TLogEvent event(LK_INFO, u"Command line: %d parameter(s)"_s, arguments.size() - 1);
    for (qsizetype i = 0; i < arguments.size(); ++i) {
        // Secrets are looked for here: the option that announces one may be among the hidden.
        const bool is_secret =
            i > 0 && has_secret(arguments[i - 1] + u"\nvalue"_s) && !has_secret(arguments[i - 1]);
        if (is_secret ||
            (!hide_if_contains.isEmpty() && arguments[i].contains(hide_if_contains, Qt::CaseInsensitive)))
            event.AddLogText(u"Arg #%.2d: ********"_s, i);
        else
            event.AddLogText(u"Arg #%.2d: \"%s\""_s, i, arguments[i]);
    }
    return event;
}

TLogEvent program_event()
{
    TLogEvent event(LK_INFO, u"file name : %s"_s, program_path());
    event.AddLogText(u"file version : %s"_s, QStringLiteral(FETCHORA_VERSION));
    event.AddLogText(u"User language   : %s"_s, QLocale::languageToString(QLocale().language()));
    event.AddLogText(u"System language : %s"_s, QLocale::languageToString(QLocale::system().language()));
    return event;
}

TLogEvent cpu_event(const TCpuInfo &cpu)
{
    const QString brand = cpu.brand_name.trimmed();
    TLogEvent event;
    event.kind = LK_INFO;
    if (cpu.PhysicalCore == 1 && cpu.LogicalCore > 1)
        event.AddLogText(u"Processor %s with %d logical core(s)"_s, brand, cpu.LogicalCore);
    else
        event.AddLogText(u"Processor %s with %d/%d core(s) CPU"_s, brand, cpu.LogicalCore, cpu.PhysicalCore);
    event.AddLogText(u"Supported instruction set: %s"_s, cpu.instruction_set_text());
    return event;
}

TLogEvent memory_event(const TMemoryInformation &memory)
{
    TLogEvent event(LK_INFO, u"Total Physical Memory : %s"_s, size_text(memory.TotalPhys));
    if (memory.TotalPhys < 2 * gigabyte)
        event.texts[0].checked = ECheckValue::cv_thumb_down;
    else if (memory.TotalPhys > 8 * gigabyte)
        event.texts[0].checked = ECheckValue::cv_thumb_up;
    event.AddLogText(u"Available Physical Memory : %s"_s, size_text(memory.AvailPhys));
    event.AddLogText(u"Memory Load  : %d%%"_s, memory.MemoryLoad);
    event.AddLogText(u"page size (bytes): %d"_s, memory.page_size);

    const auto add_pages = [&](const QString &format, quint64 count) {
        event.AddLogText(format, count, size_text(count * memory.page_size));
    };
    add_pages(u"# Free pages : %d (%s)"_s, memory.free_count);
    add_pages(u"# Active pages : %d (%s)"_s, memory.active_count);
    add_pages(u"# Inactive pages : %d (%s)"_s, memory.inactive_count);
    add_pages(u"# wired down pages : %d (%s)"_s, memory.wire_count);
    event.AddLogText(u"# reactivated pages : %d"_s, memory.reactivations);
    event.AddLogText(u"# pageins : %d"_s, memory.pageins);
    event.AddLogText(u"# pageouts : %d"_s, memory.pageouts);
    event.AddLogText(u"# pagefaults : %d"_s, memory.faults);
    return event;
}

void log_startup_information()
{
    const ObjectLog log(u"startup"_s, u"Startup information"_s);
    log.AddLog(commandline_event(QCoreApplication::arguments()));
    log.AddLog(program_event());
    log.AddLog(memory_event(get_memory_status()));
    log.AddLog(cpu_event(global_cpu_info()));
}
