#pragma once

#include "core/archive/decoded_stream.h"

#include <zlib.h>

// The content of a gzip file, of all its members. Its size is known only by decoding it once.
class TGzipStream : public DecodedStream {
public:
    explicit TGzipStream(QStringView path); // stays closed if the file can't be opened
    ~TGzipStream() override;

protected:
    bool begin_decoding() override;
    qint64 decode(QByteArrayView &input, char *output, qint64 capacity) override;

private:
    z_stream decoder_ = {};
    bool behind_member_ = false;
};
