/*
 * Shows a source stream through windows that map their own positions to it. A read or write on a
 * window enters pass_runs, which asks the subclass's run_at for the next stretch, seeks the source
 * there and lets read_run or the source's write move the bytes, until the size is reached or the
 * runs end. A subclass thus mainly supplies a mapping and a size. The source's position is shared
 * and changes with each such transfer, so nothing here relies on where it was left.
 */
#include "core/streams/stream_windows.h"

#include <QBuffer>
#include <QFileDevice>

#include <algorithm>

bool SetSize(QIODevice &stream, qint64 size)
{
    if (size < 0)
        return false;
    // Windows are found with dynamic_cast because they carry no Q_OBJECT, which qobject_cast
    // needs. By default a window passes the request to its source, so nested windows lead down to
    // the file or buffer.
    if (auto *window = dynamic_cast<StreamWindow *>(&stream))
        return window->resize(size);
    if (auto *file = qobject_cast<QFileDevice *>(&stream))
        return file->resize(size);
    auto *buffer = qobject_cast<QBuffer *>(&stream);
    if (!buffer || !buffer->isWritable())
        return false;
    buffer->buffer().resize(size, '\0');
    // The array was changed behind the device's back, so the position is brought inside it: 100
    // becomes 40 after shrinking to 40.
    return buffer->seek(std::min(buffer->pos(), size));
}

StreamWindow::StreamWindow(QIODevice *source) : source_(source)
{
    // The source must be open already, since its read and write modes are taken over here.
    // Unbuffered keeps QIODevice from reading ahead, which would leave stale bytes when another
    // user of the source writes.
    open((source->openMode() & ReadWrite) | Unbuffered);
}

// Splits a transfer at the borders of runs. With fragments of 3000 and 1000 bytes, 1500 bytes from
// position 2000 pass as 1000 and then 500. pos() stands still until QIODevice gets the result,
// hence the added `done`.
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
        // What has already passed is reported as a short transfer; the error shows only if nothing
        // has.
        if (count <= 0)
            return done > 0 ? done : count;
        done += count;
    }
    return done;
}

qint64 StreamWindow::readData(char *data, qint64 size)
{
    return pass_runs(size, [&](qint64 offset, qint64 count, bool in_source) {
        return read_run(pos() + offset, {data + offset, size_t(count)}, in_source);
    });
}

qint64 StreamWindow::read_run(qint64, std::span<char> bytes, bool)
{
    return source_->read(bytes.data(), bytes.size());
}

bool StreamWindow::seek_within(qint64 position)
{
    return QIODevice::seek(std::clamp<qint64>(position, 0, size()));
}

qint64 StreamWindow::writeData(const char *data, qint64 size)
{
    return pass_runs(size, [&](qint64 offset, qint64 count, bool in_source) {
        // Bytes for a run outside the source are dropped but counted as written, so a caller that
        // insists on the full size gets across the gap.
        return in_source ? source_->write(data + offset, count) : count;
    });
}

// Start and size are cut to the source: of 1000 bytes, start 900 with size 300 shows 100, and
// start 1200 shows none. `size_` is computed from `start_`, so that must stay declared first.
TsubStream::TsubStream(QIODevice *source, qint64 start, qint64 size)
    : StreamWindow(source),
      start_(std::min(start, source->size())),
      size_(size < 0 ? source->size() - start_ : std::min(size, source->size() - start_))
{
}

bool TsubStream::resize(qint64 size)
{
    size_ = std::max(size, source_->size() - start_);
    return true;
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

bool TFragmented_stream::resize(qint64 size)
{
    const qint64 growth = size - this->size();
    // With fragments of 3000 and 1000 bytes, a new size of 3500 cuts the first to 2500, while 900
    // would need -100 and is refused.
    if (fragments_.isEmpty() || fragments_.first().Len + growth < 0)
        return false;
    fragments_.first().Len += growth;
    // Seeking to the current position pulls it back if it now lies past the end.
    return seek(pos());
}

StreamWindow::Run TFragmented_stream::run_at(qint64 position) const
{
    for (const Tfile_fragment &fragment : fragments_) {
        if (position < fragment.Len) {
            // Widened before the arithmetic, so neither the difference nor the product wraps at 32
            // bits. LBA 120 in an image that begins with sector 100 starts twenty sectors in.
            const qint64 start = (qint64(fragment.LBA) - first_sector_) * Tfile_fragment::sector_size;
            return {start + position, fragment.Len - position};
        }
        position -= fragment.Len;
    }
    // Past the last fragment the empty run ends the transfer.
    return {};
}

TSkipped_zones_Stream::TSkipped_zones_Stream(QIODevice *source, const QList<TRange> &zones,
                                             qint64 magnet_size)
    : StreamWindow(source), magnet_size_(magnet_size)
{
    AddZones(zones);
    set_fill('\0');
}

void TSkipped_zones_Stream::AddZones(const QList<TRange> &zones)
{
    // Old and new zones are normalised together, because run_at needs them in ascending order.
    zones_ = normalise_ranges(zones_ + zones, magnet_size_);
}

void TSkipped_zones_Stream::set_fill(char value)
{
    fill_ = [value](qint64, std::span<char> bytes) { std::ranges::fill(bytes, value); };
}

qint64 TSkipped_zones_Stream::read_run(qint64 position, std::span<char> bytes, bool in_source)
{
    // An error counts as no bytes. If the source gives 60 of 100, the filler gets the last 40 with
    // their own position, and the run is reported as complete.
    const qint64 count = in_source ? std::max<qint64>(source_->read(bytes.data(), bytes.size()), 0) : 0;
    if (count < std::ssize(bytes))
        fill_(position + count, bytes.subspan(count));
    return bytes.size();
}

StreamWindow::Run TSkipped_zones_Stream::run_at(qint64 position) const
{
    const qint64 left = size() - position;
    for (const TRange &zone : zones_) {
        if (zone.Before(position))
            return {position, std::min(left, zone.Start_Pos - position)};
        // End_Pos belongs to the zone, hence the 1. With a zone from 100 to 199, position 50 gives
        // 50 bytes of the source, 150 gives 50 hidden ones, and 200 leads on to the next zone or
        // the rest.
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
    // pos() is still where the read began. The watcher is called after an empty or failed read
    // too, with no bytes.
    if (after_read_)
        after_read_(pos(), {data, std::max<qint64>(count, 0)});
    return count;
}

qint64 THookedStream::writeData(const char *data, qint64 size)
{
    // The watcher sees all bytes offered, even if fewer are then written; a caller that repeats
    // the rest shows it again.
    if (before_write_)
        before_write_(pos(), {data, size});
    return StreamWindow::writeData(data, size);
}
