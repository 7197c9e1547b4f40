/*
 * Makes a decoder that can only go forwards look like a device with free seeking. A read first
 * brings the decoder to pos() with go_to(), then produce() refills the buffer from the source and
 * calls decode() until the request is met or the state leaves decoding. decoded_ counts the bytes
 * made since the last start: a position below it means a restart, one above it means decoding and
 * throwing away.
 */
#include "core/archive/decoded_stream.h"

#include <algorithm>
#include <array>
#include <limits>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 piece_size = 32 << 10;

} // namespace

DecodedStream::DecodedStream(QIODevice *source)
    : source_(source), source_start_(source->pos()), buffer_(piece_size, Qt::Uninitialized)
{
    if (source->isReadable())
        open(ReadOnly | Unbuffered);
    else
        setErrorString(source->errorString());
}

qint64 DecodedStream::size() const
{
    // A 0 from measure() is kept as well, so a damaged stream isn't measured again.
    if (size_ < 0 && isOpen())
        size_ = const_cast<DecodedStream *>(this)->measure(); // no reader can tell that it moved
    return std::max<qint64>(size_, 0);
}

qint64 DecodedStream::measure()
{
    go_to(std::numeric_limits<qint64>::max());
    return state_ == State::ended ? decoded_ : 0;
}

void DecodedStream::fail(const QString &reason)
{
    state_ = State::failed;
    setErrorString(reason);
}

qint64 DecodedStream::readData(char *data, qint64 size)
{
    go_to(pos());
    const qint64 count = produce(data, size);
    // Bytes made before a failure are still delivered; the next read makes none and gives -1.
    return count == 0 && state_ == State::failed ? -1 : count;
}

void DecodedStream::go_to(qint64 position)
{
    if (state_ == State::unused || position < decoded_) {
        // The first start takes the source where it stands, so one that can't seek can still be
        // read forwards.
        if (state_ != State::unused && !source_->seek(source_start_))
            return fail(u"Can't go back in the compressed stream"_s);
        state_ = State::decoding;
        input_ = {};
        decoded_ = 0;
        if (!begin_decoding())
            return;
    }
    std::array<char, piece_size> skipped;
    while (decoded_ < position && state_ == State::decoding)
        produce(skipped.data(), std::min(piece_size, position - decoded_));
}

qint64 DecodedStream::produce(char *output, qint64 capacity)
{
    qint64 count = 0;
    while (count < capacity && state_ == State::decoding) {
        if (input_.isEmpty()) {
            // A read of 0 leaves input_ empty. Unless decode() then fills the output, it has to
            // end or fail, or this loop would never finish.
            const qint64 size = source_->read(buffer_.data(), buffer_.size());
            if (size < 0) {
                fail(source_->errorString());
                break;
            }
            input_ = {buffer_.constData(), size};
        }
        count += decode(input_, output + count, capacity - count);
    }
    decoded_ += count;
    return count;
}
