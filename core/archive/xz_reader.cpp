/*
 * Decodes xz data piece by piece for DecodedStream and finds the full size from the indexes.
 * decode() and measure() share one source, so measure() puts its position back. The size comes
 * from a second decoder that reads only headers, footers and indexes, jumping about in the source.
 * A size that can't be found is reported as 0 with an error text, and decoding can still go on.
 */
#include "core/archive/xz_reader.h"

#include "core/archive/lzma_result.h"
#include "core/files/file_stream.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

// An index claims its number of blocks before it shows them. This holds some millions.
constexpr quint64 index_memory = 64 << 20;

const uint8_t *bytes(QByteArrayView view)
{
    return reinterpret_cast<const uint8_t *>(view.data());
}

QString decoder_error(const QString &step, lzma_ret result)
{
    return u"decoder: %1 (%2)"_s.arg(step, lzma_ret_helper::message(result));
}

} // namespace

TXZStreamReader::~TXZStreamReader()
{
    lzma_end(&decoder_);
}

bool TXZStreamReader::begin_decoding()
{
    // No memory limit, and streams that follow one another are read as one.
    last_result_ = lzma_stream_decoder(&decoder_, UINT64_MAX, LZMA_CONCATENATED);
    if (last_result_ != LZMA_OK)
        fail(u"lzma internal error"_s);
    return last_result_ == LZMA_OK;
}

qint64 TXZStreamReader::decode(QByteArrayView &input, char *output, qint64 capacity)
{
    decoder_.next_in = bytes(input);
    decoder_.avail_in = input.size();
    decoder_.next_out = reinterpret_cast<uint8_t *>(output);
    decoder_.avail_out = capacity;
    // Empty input means that the source has ended. With joined streams liblzma reports the end
    // only after LZMA_FINISH, and data cut short shows up as an error here.
    last_result_ = lzma_code(&decoder_, input.isEmpty() ? LZMA_FINISH : LZMA_RUN);
    // Keeps what wasn't used: if 200 of 8192 bytes are left, the view shrinks to those 200.
    input = input.last(decoder_.avail_in);

    if (last_result_ == LZMA_STREAM_END)
        end();
    else if (last_result_ != LZMA_OK)
        fail(decoder_error(is_skipping() ? u"skip error"_s : u"read error"_s, last_result_));
    return capacity - decoder_.avail_out;
}

qint64 TXZStreamReader::measure()
{
    if (source_->isSequential())
        return unknown_size(u"Unable to read the stream footer"_s, LZMA_BUF_ERROR);
    const qint64 position = source_->pos();
    const qint64 size = read_indexes();
    source_->seek(position);
    return size;
}

qint64 TXZStreamReader::read_indexes()
{
    const qint64 compressed_size = source_->size() - source_start_;
    if (compressed_size < LZMA_STREAM_HEADER_SIZE)
        return unknown_size(u"Unable to read the stream footer"_s, LZMA_BUF_ERROR);

    lzma_stream walker = LZMA_STREAM_INIT;
    lzma_index *index = nullptr;
    const auto release = qScopeGuard([&] {
        lzma_end(&walker);
        lzma_index_end(index, nullptr);
    });
    lzma_ret result = lzma_file_info_decoder(&walker, &index, index_memory, compressed_size);
    for (qint64 position = 0; result == LZMA_OK || result == LZMA_SEEK_NEEDED;) {
        const QByteArray piece = source_->seek(source_start_ + position) ? source_->read(8192) : QByteArray();
        if (piece.isEmpty())
            return unknown_size(u"Unable to read the stream index"_s, LZMA_BUF_ERROR);
        walker.next_in = bytes(piece);
        walker.avail_in = piece.size();
        result = lzma_code(&walker, LZMA_RUN);
        // A seek request names the next place itself. Otherwise reading goes on behind the bytes
        // used: from 0, a fully used piece leads to 8192.
        position = result == LZMA_SEEK_NEEDED ? walker.seek_pos : position + piece.size() - walker.avail_in;
    }
    if (result == LZMA_STREAM_END)
        return lzma_index_uncompressed_size(index);

    // The size is lost already; this only decides which of two messages fits. The padding keeps
    // the footer decoder within the buffer when the read is short.
    source_->seek(source_->size() - LZMA_STREAM_HEADER_SIZE);
    const QByteArray footer = source_->read(LZMA_STREAM_HEADER_SIZE).leftJustified(LZMA_STREAM_HEADER_SIZE);
    lzma_stream_flags flags;
    const bool has_footer = lzma_stream_footer_decode(&flags, bytes(footer)) == LZMA_OK;
    return unknown_size(has_footer ? u"Corrupt stream index"_s : u"Corrupt stream footer"_s, result);
}

// What lies before the damage can still be read.
qint64 TXZStreamReader::unknown_size(const QString &step, lzma_ret result)
{
    last_result_ = result;
    // An earlier failure of the decoding keeps its text.
    if (!has_failed())
        setErrorString(decoder_error(step, result));
    return 0;
}

TXZFileReaderStream::TXZFileReaderStream(QStringView path) : TXZStreamReader(new TZemFileStream(path))
{
    // The source can only get its owner now, since it is created before this object's base.
    source_->setParent(this);
}

int TXZFileReaderStream::GetLastError() const
{
    // LZMA_DATA_ERROR, which is 9, becomes 0x1009.
    return last_result_ != LZMA_OK ? 0x1000 + last_result_
                                   : static_cast<TZemFileStream *>(source_)->GetLastError();
}
