#pragma once

#include "core/streams/file_fragments.h"
#include "core/streams/ranges.h"

#include <QIODevice>

#include <functional>
#include <limits>
#include <optional>

// Streams that show another one in part or in another order. They position it before every transfer, so
// several may share it. It must stay open as long as they are used; make a window its parent to hand it over.
class StreamWindow : public QIODevice {
protected:
    // What comes next from a position on: a piece of the source, or bytes that it does not hold.
    struct Run {
        std::optional<qint64> source_position;
        qint64 size = 0;
    };

    explicit StreamWindow(QIODevice *source);

    virtual Run run_at(qint64 position) const = 0;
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

protected:
    Run run_at(qint64 position) const override { return {start_ + position, size_ - position}; }

private:
    const qint64 start_;
    const qint64 size_;
};

// A file put together from its fragments on a disc whose image begins with the sector `first_sector`.
class TFragmented_stream : public StreamWindow {
public:
    TFragmented_stream(QIODevice *source, const QList<Tfile_fragment> &fragments, quint32 first_sector);

    qint64 size() const override;

protected:
    Run run_at(qint64 position) const override;

private:
    const QList<Tfile_fragment> fragments_;
    const quint32 first_sector_;
};

// The source with zones that read as zeros and are never written.
class TSkipped_zones_Stream : public StreamWindow {
public:
    TSkipped_zones_Stream(QIODevice *source, const QList<TRange> &zones, qint64 magnet_size = 0);

    qint64 size() const override { return source_->size(); }

protected:
    Run run_at(qint64 position) const override;

private:
    const QList<TRange> zones_;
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
    qint64 read(char *data, qint64 sectors)
    {
        return source_->read(data, sectors * sector_size) / sector_size;
    }
    qint64 write(const char *data, qint64 sectors)
    {
        return source_->write(data, sectors * sector_size) / sector_size;
    }

private:
    static constexpr qint64 sector_size = Tfile_fragment::sector_size;

    QIODevice *const source_;
};
