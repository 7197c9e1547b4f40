/*
 * Publishes bytes as a file in the runtime folder, with a header of fixed size in front of the
 * data. The publisher holds one lock as long as its object lives, and readers accept the block
 * only while that lock is held. A second lock, held for a single write, puts writers in order. A
 * publisher has to open before it writes, while reading and changing by others need just the name.
 */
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

// Written to the file byte by byte, so order and sizes are part of the format: four fields of 4
// bytes, a tag of 16 and four fields of 8 make 64, without padding.
struct Header {
    std::array<char, 4> version = signature;
    qint32 creator_pid = 0;
    qint32 modif_pid = 0;
    qint32 reserved = 0;
    QUuid tag = {};
    double creation_time = 0; // a day number
    double modification_time = 0;
    quint64 max_total_size = 0;
    quint64 data_size = 0;
};
static_assert(sizeof(Header) == 64);

// The prefixes here and in the next two functions give the block and its two locks different files
// for the same name.
QString block_path(const QString &name)
{
    return runtime_path(object_name(u"sharedmem_"_s + name));
}

QString lock_name(const QString &name)
{
    return object_name(u"mutex_"_s + name);
}

QString writers_lock_name(const QString &name)
{
    return object_name(u"writer_"_s + name);
}

struct Block {
    Header header;
    QByteArray data;
};

std::optional<Block> read_block(const QString &name)
{
    if (!ProcessLock::is_taken(lock_name(name)))
        return std::nullopt;
    const auto block = TFile::ReadRawByteStringFile(block_path(name));
    Header header;
    if (!block || block->size() < qsizetype(sizeof(header)))
        return std::nullopt;
    std::memcpy(&header, block->constData(), sizeof(header));
    const QByteArray data = block->sliced(sizeof(header));
    // Refuses another format, and a file whose length doesn't fit its header.
    if (header.version != signature || header.data_size != quint64(data.size()))
        return std::nullopt;
    // The successor of a killed program holds the lock a moment before it removes that one's block.
    if (::kill(header.creator_pid, 0) != 0 && errno == ESRCH)
        return std::nullopt;
    return Block{header, data};
}

// A new file takes the place of the old one, so there is never half a state to be seen, and no reader waits.
int write_block(const QString &name, Header header, QByteArrayView data)
{
    header.data_size = quint64(data.size());
    // The limit includes the header and comes from the publisher, so it binds change_data as well.
    // A block that is refused leaves the last one in place.
    if (header.data_size + sizeof(header) > header.max_total_size)
        return EFBIG;
    header.modif_pid = ::getpid();
    header.modification_time = to_day_number(QDateTime::currentDateTime());

    Replacement block(block_path(name), 0600);
    block.write({reinterpret_cast<const char *>(&header), sizeof(header)});
    block.write(data);
    return block.commit(Replacement::Until::Renamed);
}

} // namespace

// The limit is rounded up to a multiple of 4096 with the header included: a maximum of 100 gives
// 4096, which has room for 4032 bytes of data.
TSharedMemory::TSharedMemory(const QString &name, qint64 maximum_size, QUuid tag)
    : name_(name.isEmpty() ? QUuid::createUuid().toString().toUpper() : name),
      total_size_(align_up(maximum_size + qint64(sizeof(Header)), 4096)),
      tag_(tag)
{
}

TSharedMemory::~TSharedMemory()
{
    // Without the lock the file may belong to another publisher. The lock itself goes after this
    // body, so no successor can have written a block yet.
    if (lock_.is_held())
        QFile::remove(block_path(name_));
}

int TSharedMemory::open()
{
    // The lock comes first; otherwise the removal below could hit the block of a living publisher.
    if (const int error = lock_.take(lock_name(name_)))
        return error;
    creation_time_ = to_day_number(QDateTime::currentDateTime());
    QFile::remove(block_path(name_)); // of a program that was killed
    return 0;
}

int TSharedMemory::write_data(QByteArrayView data)
{
    if (!lock_.is_held())
        return EPERM;
    // Let go at the end of the function, on each way out. Readers don't take this lock.
    ProcessLock writing;
    if (const int error = writing.wait_for(writers_lock_name(name_)))
        return error;
    const Header header{.creator_pid = ::getpid(),
                        .tag = tag_,
                        .creation_time = creation_time_,
                        .max_total_size = quint64(total_size_)};
    return write_block(name_, header, data);
}

std::optional<TSharedMemory::Content> TSharedMemory::read_data(const QString &name)
{
    const std::optional<Block> block = read_block(name);
    if (!block)
        return std::nullopt;
    return Content{block->header.creator_pid, block->header.modif_pid, block->header.tag, block->data};
}

// The change must not write to the same block itself, for it would wait forever for the lock that
// is held here.
int TSharedMemory::change_data(const QString &name, const std::function<void(QByteArray &data)> &change)
{
    ProcessLock writing;
    if (const int error = writing.wait_for(writers_lock_name(name)))
        return error;
    // Read only once the lock is held, or a write by another program in between would be lost.
    std::optional<Block> block = read_block(name);
    if (!block)
        return ENOENT;
    change(block->data);
    // The old header goes along, so creator, tag, creation time and limit stay, while write_block
    // renews the size, the last writer and the time of the change.
    return write_block(name, block->header, block->data);
}
