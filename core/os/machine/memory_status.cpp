/*
 * Turns the kernel's text tables about memory into bytes for the totals and pages for the counts.
 * get_memory_status only fetches the two texts and the page size; parse_memory_status does the
 * arithmetic on what it is given, so it works on any text.
 */
#include "core/os/machine/memory_status.h"

#include "core/files/file_content.h"

#include <QHash>

#include <unistd.h>

#include <cmath>

namespace {

// "MemTotal:  24682260 kB", "pgfault 107046229".
QHash<QByteArray, quint64> numbers_in(const QByteArray &text)
{
    QHash<QByteArray, quint64> numbers;
    for (const QByteArray &line : text.split('\n')) {
        // The colon stays part of the key, hence "MemTotal:" below, and the unit is dropped. An
        // empty line still gives one empty word, so first() has something to return.
        const QByteArrayList words = line.simplified().split(' ');
        numbers.insert(words.first(), words.value(1).toULongLong());
    }
    return numbers;
}

} // namespace

TMemoryInformation get_memory_status()
{
    const auto content = [](QStringView path) {
        return TFile::ReadRawByteStringFile(path).value_or(QByteArray());
    };
    return parse_memory_status(content(u"/proc/meminfo"), content(u"/proc/vmstat"),
                               quint64(::sysconf(_SC_PAGESIZE)));
}

TMemoryInformation parse_memory_status(const QByteArray &meminfo, const QByteArray &vmstat, quint64 page_size)
{
    const auto memory = numbers_in(meminfo);
    const auto events = numbers_in(vmstat);
    TMemoryInformation status;
    status.TotalPhys = memory["MemTotal:"] * 1024;
    // Without a total the load would be a division by zero. Text that could not be read ends here,
    // with page_size zero too.
    if (status.TotalPhys == 0)
        return status;
    status.AvailPhys = memory["MemAvailable:"] * 1024;
    // With 16000 in all and 4000 available, this is 100 - 25 = 75.
    status.MemoryLoad = int(std::lrint(100 - 100.0 * double(status.AvailPhys) / double(status.TotalPhys)));

    status.page_size = page_size;
    // The tables count in kB, so a page of 4096 bytes makes this 4. It divides below, so page_size
    // must be at least 1024.
    const quint64 page_in_kb = status.page_size / 1024;
    status.free_count = memory["MemFree:"] / page_in_kb;
    status.active_count = memory["Active:"] / page_in_kb;
    status.inactive_count = memory["Inactive:"] / page_in_kb;
    const quint64 pages = status.TotalPhys / status.page_size;
    // The three counts may add up to more than the total; qMin then gives 0 where the unsigned
    // subtraction would wrap around.
    status.wire_count = pages - qMin(pages, status.free_count + status.active_count + status.inactive_count);

    status.reactivations = events["pgactivate"];
    status.pageins = events["pgpgin"] / page_in_kb;
    status.pageouts = events["pgpgout"] / page_in_kb;
    status.faults = events["pgfault"];
    return status;
}

std::optional<quint64> TMemoryInformationData::TryAsNum() const
{
    const QString text = value_str.trimmed().toLower();
    // "16 MB" gives 16 << 20 = 16777216. A bare number is taken as it is, and another unit, such
    // as "gb", makes the conversion fail.
    const int shift = text.endsWith(u"kb") ? 10 : text.endsWith(u"mb") ? 20 : 0;
    bool is_number = false;
    const quint64 number = text.chopped(shift != 0 ? 2 : 0).toULongLong(&is_number);
    return is_number ? std::optional(number << shift) : std::nullopt;
}
