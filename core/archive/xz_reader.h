#pragma once

#include "core/archive/decoded_stream.h"

#include <lzma.h>

// The content of xz data, of all its streams. The size comes from their indexes, without decoding.
class TXZStreamReader : public DecodedStream {
public:
    explicit TXZStreamReader(QIODevice *source) : DecodedStream(source) {}
    ~TXZStreamReader() override;

protected:
    bool begin_decoding() override;
    qint64 decode(QByteArrayView &input, char *output, qint64 capacity) override;
    qint64 measure() override;

    lzma_ret last_result_ = LZMA_OK;

private:
    qint64 read_indexes();
    qint64 unknown_size(const QString &step, lzma_ret result);

    lzma_stream decoder_ = LZMA_STREAM_INIT;
};

class TXZFileReaderStream : public TXZStreamReader {
public:
    explicit TXZFileReaderStream(QStringView path); // stays closed if the file can't be opened

    // 0x1000 and liblzma's last result, or else the system's number.
    int GetLastError() const;
};
