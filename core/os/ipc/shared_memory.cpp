#include "core/os/ipc/shared_memory.h"

#include "core/files/file_content.h"
#include "core/files/replacement.h"
#include "core/os/ipc/runtime_path.h"
#include "core/streams/align_up.h"
#include "core/time/day_number.h"

#include <QFile>

#include <unistd.h>

#include <array>
#include <cerrno>
#include <csignal>
#include <cstring>

using namespace Qt::StringLiterals;

namespace {

constexpr std::array signature{'Z', 'S', 'M', '2'};

struct Header {
    std::array<char, 4> version = signature;
    qint32 creator_pid = 0;
    qint32 modif_pid = 0;
    qint32 reserved = 0;
    std::array<quint8, 16> tag = {}; // room for a GUID
    double creation_time = 0;        // a day number
    double modification_time = 0;
    quint64 max_total_size = 0;
    quint64 data_size = 0;
};
static_assert(sizeof(Header) == 64);

QString block_path(const QString &name)
{
    return runtime_path(object_name(u"sharedmem_"_s + name));
}

QString lock_name(const QString &name)
{
    return object_name(u"mutex_"_s + name);
}

} // namespace

TSharedMemory::TSharedMemory(const QString &name, qint64 maximum_size)
    : name_(name), total_size_(align_up(maximum_size + qint64(sizeof(Header)), 4096))
{
}

TSharedMemory::~TSharedMemory()
{
    if (lock_.is_held())
        QFile::remove(block_path(name_));
}

int TSharedMemory::open()
{
    if (const int error = lock_.take(lock_name(name_)))
        return error;
    creation_time_ = to_day_number(QDateTime::currentDateTime());
    QFile::remove(block_path(name_)); // of a program that was killed
    return 0;
}

// A new file takes the place of the old one, so there is never half a state to be seen, and nobody waits.
int TSharedMemory::write_data(QByteArrayView data)
{
    if (!lock_.is_held())
        return EPERM;
    Header header;
    if (data.size() > total_size_ - qint64(sizeof(header)))
        return EFBIG;
    header.creator_pid = header.modif_pid = ::getpid();
    header.creation_time = creation_time_;
    header.modification_time = to_day_number(QDateTime::currentDateTime());
    header.max_total_size = quint64(total_size_);
    header.data_size = quint64(data.size());

    Replacement block(block_path(name_), 0600);
    block.write({reinterpret_cast<const char *>(&header), sizeof(header)});
    block.write(data);
    return block.commit(Replacement::Until::Renamed);
}

std::optional<TSharedMemory::Content> TSharedMemory::read_data(const QString &name)
{
    if (!ProcessLock::is_taken(lock_name(name)))
        return std::nullopt;
    const auto block = TFile::ReadRawByteStringFile(block_path(name));
    Header header;
    if (!block || block->size() < qsizetype(sizeof(header)))
        return std::nullopt;
    std::memcpy(&header, block->constData(), sizeof(header));
    const QByteArray data = block->sliced(sizeof(header));
    if (header.version != signature || header.data_size != quint64(data.size()))
        return std::nullopt;
    // The successor of a killed program holds the lock a moment before it removes that one's block.
    if (::kill(header.creator_pid, 0) != 0 && errno == ESRCH)
        return std::nullopt;
    return Content{header.creator_pid, data};
}
