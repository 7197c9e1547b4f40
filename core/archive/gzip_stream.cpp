/*
 * Unpacks gzip data with zlib, member after member, as the base class asks for it. The end of a
 * member isn't yet the end of the stream: behind_member_ is set, and the next decode() sees from
 * its input whether the file is over, a filling zero is to be skipped or another member begins.
 */
#include "core/archive/gzip_stream.h"

#include "core/files/file_stream.h"

#include <algorithm>
#include <limits>

using namespace Qt::StringLiterals;

TGzipStream::TGzipStream(QStringView path) : DecodedStream(new TZemFileStream(path))
{
    // The file can become a child only once the base is built; from then on it is deleted with
    // this stream.
    source_->setParent(this);
}

TGzipStream::~TGzipStream()
{
    inflateEnd(&decoder_);
}

bool TGzipStream::begin_decoding()
{
    constexpr int gzip_only = 16;
    // Frees the state of an earlier pass, as a seek backwards starts anew. On the zeroed decoder_
    // of the first pass it has no effect.
    inflateEnd(&decoder_);
    behind_member_ = false;
    const int result = inflateInit2(&decoder_, MAX_WBITS + gzip_only);
    if (result != Z_OK)
        fail("gzip: "_L1 + QLatin1StringView(zError(result)));
    return result == Z_OK;
}

qint64 TGzipStream::decode(QByteArrayView &input, char *output, qint64 capacity)
{
    if (behind_member_) {
        if (input.isEmpty()) {
            end();
            return 0;
        }
        if (input.front() == '\0') { // whoever writes in blocks fills the last one
            input = input.sliced(1);
            return 0;
        }
        inflateReset(&decoder_);
    }
    const uInt room = uInt(std::min<qint64>(capacity, std::numeric_limits<uInt>::max()));
    decoder_.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(input.data()));
    decoder_.avail_in = uInt(input.size());
    decoder_.next_out = reinterpret_cast<Bytef *>(output);
    decoder_.avail_out = room;
    const int result = inflate(&decoder_, Z_NO_FLUSH);
    input = input.last(decoder_.avail_in);

    behind_member_ = result == Z_STREAM_END;
    // Without input inflate() can't progress, so the file stopped within a member. An empty file
    // ends here too.
    if (result == Z_BUF_ERROR)
        fail(u"gzip: unexpected end of file"_s);
    else if (result != Z_OK && result != Z_STREAM_END)
        fail("gzip: "_L1 + QLatin1StringView(decoder_.msg ? decoder_.msg : zError(result)));
    return room - decoder_.avail_out;
}
