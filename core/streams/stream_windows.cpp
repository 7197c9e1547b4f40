#include "core/streams/stream_windows.h"

#include <algorithm>
#include <cstring>

StreamWindow::StreamWindow(QIODevice *source) : source_(source)
{
    open((source->openMode() & ReadWrite) | Unbuffered);
}

template <class Pass>
qint64 StreamWindow::pass_runs(qint64 size, const Pass &pass)
{
    qint64 done = 0;
    while (done < size) {
        const Run run = run_at(pos() + done);
        qint64 count = std::min(run.size, size - done);
        if (count <= 0)
            break;
        const bool is_there = !run.source_position || source_->seek(*run.source_position);
        count = is_there ? pass(done, count, run.source_position.has_value()) : -1;
        if (count <= 0)
            return done > 0 ? done : count;
        done += count;
    }
    return done;
}

qint64 StreamWindow::readData(char *data, qint64 size)
{
    return pass_runs(size, [&](qint64 offset, qint64 count, bool in_source) {
        if (in_source)
            return source_->read(data + offset, count);
        std::memset(data + offset, 0, count);
        return count;
    });
}

qint64 StreamWindow::writeData(const char *data, qint64 size)
{
    return pass_runs(size, [&](qint64 offset, qint64 count, bool in_source) {
        return in_source ? source_->write(data + offset, count) : count;
    });
}

TsubStream::TsubStream(QIODevice *source, qint64 start, qint64 size)
    : StreamWindow(source),
      start_(std::min(start, source->size())),
      size_(size < 0 ? source->size() - start_ : std::min(size, source->size() - start_))
{
}

TFragmented_stream::TFragmented_stream(QIODevice *source, const QList<Tfile_fragment> &fragments,
                                       quint32 first_sector)
    : StreamWindow(source), fragments_(fragments), first_sector_(first_sector)
{
}

qint64 TFragmented_stream::size() const
{
    qint64 size = 0;
    for (const Tfile_fragment &fragment : fragments_)
        size += fragment.Len;
    return size;
}

StreamWindow::Run TFragmented_stream::run_at(qint64 position) const
{
    for (const Tfile_fragment &fragment : fragments_) {
        if (position < fragment.Len) {
            const qint64 start = (qint64(fragment.LBA) - first_sector_) * Tfile_fragment::sector_size;
            return {start + position, fragment.Len - position};
        }
        position -= fragment.Len;
    }
    return {};
}

TSkipped_zones_Stream::TSkipped_zones_Stream(QIODevice *source, const QList<TRange> &zones,
                                             qint64 magnet_size)
    : StreamWindow(source), zones_(normalise_ranges(zones, magnet_size))
{
}

StreamWindow::Run TSkipped_zones_Stream::run_at(qint64 position) const
{
    const qint64 left = size() - position;
    for (const TRange &zone : zones_) {
        if (zone.Before(position))
            return {position, std::min(left, zone.Start_Pos - position)};
        if (zone.Inside(position))
            return {std::nullopt, std::min(left, zone.End_Pos - position + 1)};
    }
    return {position, left};
}

THookedStream::THookedStream(QIODevice *source, Watcher after_read, Watcher before_write)
    : StreamWindow(source), after_read_(std::move(after_read)), before_write_(std::move(before_write))
{
}

qint64 THookedStream::readData(char *data, qint64 size)
{
    const qint64 count = StreamWindow::readData(data, size);
    after_read_(pos(), {data, std::max<qint64>(count, 0)});
    return count;
}

qint64 THookedStream::writeData(const char *data, qint64 size)
{
    before_write_(pos(), {data, size});
    return StreamWindow::writeData(data, size);
}
