#pragma once

#include "core/streams/file_fragments.h"
#include "core/streams/ranges.h"

#include <QIODevice>

#include <functional>
#include <limits>
#include <optional>
#include <span>

// Of a file, a buffer or a window. False for any other stream.
bool SetSize(QIODevice &stream, qint64 size);

// Streams that show another one in part or in another order. They position it before every transfer, so
// several may share it. It must stay open as long as they are used; make a window its parent to hand it over.
class StreamWindow : public QIODevice {
public:
    virtual bool resize(qint64 size) { return SetSize(*source_, size); }

protected:
    // What comes next from a position on: a piece of the source, or bytes that it does not hold.
    struct Run {
        std::optional<qint64> source_position;
        qint64 size = 0;
    };

    explicit StreamWindow(QIODevice *source);

    virtual Run run_at(qint64 position) const = 0;
    // The source stands at the run, if it holds it.
    virtual qint64 read_run(qint64 position, std::span<char> bytes, bool in_source);
    bool seek_within(qint64 position); // no further than the start or the end

    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;

    QIODevice *const source_;

private:
    template <class Pass>
    qint64 pass_runs(qint64 size, const Pass &pass);
};

// One part of the source, as if it were all: a member of an archive.
class TsubStream : public StreamWindow {
public:
    // Without a size, up to the end.
    TsubStream(QIODevice *source, qint64 start, qint64 size = -1);

    qint64 size() const override { return size_; }
    bool seek(qint64 position) override { return seek_within(position); }
    bool resize(qint64 size) override; // it reaches at least to the end of the source from then on

protected:
    Run run_at(qint64 position) const override { return {start_ + position, size_ - position}; }

private:
    const qint64 start_;
    qint64 size_;
};

// A file put together from its fragments on a disc whose image begins with the sector `first_sector`.
class TFragmented_stream : public StreamWindow {
public:
    TFragmented_stream(QIODevice *source, const QList<Tfile_fragment> &fragments, quint32 first_sector);

    qint64 size() const override;
    bool seek(qint64 position) override { return seek_within(position); }
    bool resize(qint64 size) override; // the first fragment takes up the difference

protected:
    Run run_at(qint64 position) const override;

private:
    QList<Tfile_fragment> fragments_;
    const quint32 first_sector_;
};

// The source with zones that are neither read nor written. What they hide reads as fill, and so does what the
// source fails to give.
class TSkipped_zones_Stream : public StreamWindow {
public:
    using Filler = std::function<void(qint64 position, std::span<char> bytes)>;

    TSkipped_zones_Stream(QIODevice *source, const QList<TRange> &zones, qint64 magnet_size = 0);

    qint64 size() const override { return source_->size(); }

    const QList<TRange> &zones() const { return zones_; } // in order, and merged
    void AddZones(const QList<TRange> &zones);
    void ClearZones() { zones_.clear(); }
    // Zones that lie at most this far apart become one, from the next AddZones on.
    qint64 magnet_size() const { return magnet_size_; }
    void set_magnet_size(qint64 size) { magnet_size_ = size; }

    // Zeros at first.
    void set_fill(char value);
    void set_fill(const Filler &filler) { fill_ = filler; }

protected:
    Run run_at(qint64 position) const override;
    qint64 read_run(qint64 position, std::span<char> bytes, bool in_source) override;

private:
    QList<TRange> zones_;
    qint64 magnet_size_;
    Filler fill_;
};

// The source as it is, with somebody who watches what passes.
class THookedStream : public StreamWindow {
public:
    using Watcher = std::function<void(qint64 position, QByteArrayView bytes)>;

    THookedStream(QIODevice *source, Watcher after_read, Watcher before_write);

    qint64 size() const override { return source_->size(); }

protected:
    Run run_at(qint64 position) const override { return {position, std::numeric_limits<qint64>::max()}; }
    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    const Watcher after_read_;
    const Watcher before_write_;
};

// A stream counted in the sectors of a disc.
class TSectorStream {
public:
    explicit TSectorStream(QIODevice *source) : source_(source) {}

    qint64 size() const { return source_->size() / sector_size; }
    bool seek(qint64 sector) { return source_->seek(sector * sector_size); }
    bool resize(qint64 sectors) { return SetSize(*source_, sectors * sector_size); }
    qint64 pos() const { return source_->pos() / sector_size; }
    // Whole sectors; -1 after an error.
    qint64 read(char *data, qint64 sectors) { return in_sectors(source_->read(data, sectors * sector_size)); }
    qint64 write(const char *data, qint64 sectors)
    {
        return in_sectors(source_->write(data, sectors * sector_size));
    }

private:
    static constexpr qint64 sector_size = Tfile_fragment::sector_size;

    static qint64 in_sectors(qint64 bytes) { return bytes < 0 ? -1 : bytes / sector_size; }

    QIODevice *const source_;
};
