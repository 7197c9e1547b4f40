/*
 * Works out where a member's content lies in its archive, and keeps entries in order with an index
 * by path. The index holds positions in items_, which stay right as long as entries are only
 * appended.
 */
#include "core/archive/tar_entry.h"

#include "core/streams/align_up.h"
#include "core/streams/stream_windows.h"

QByteArray TTarBallItem::file_name() const
{
    // Searching from the last byte but one passes over a closing slash.
    return archive_path.sliced(archive_path.lastIndexOf('/', -2) + 1);
}

qint64 TTarBallItem::padded_size() const
{
    return is_directory() ? 0 : align_up(size, tar_block_size);
}

std::unique_ptr<QIODevice> TTarBallItem::CreateReadStream(QIODevice &archive) const
{
    auto window = std::make_unique<TsubStream>(&archive, data_start(), size);
    window->open(QIODevice::ReadOnly | QIODevice::Unbuffered);
    return window;
}

TTarBallItem *TTarBallDict::Add(const TTarBallItem &entry)
{
    if (indexes_.contains(entry.archive_path))
        return nullptr;
    // Before the entry is appended, count() is the position it will get.
    indexes_.insert(entry.archive_path, count());
    data_size_ += entry.size;
    return &items_.emplace_back(entry);
}

TTarBallItem *TTarBallDict::Find(const QByteArray &archive_path)
{
    const int index = indexes_.value(archive_path, -1);
    return index < 0 ? nullptr : &items_[index];
}
