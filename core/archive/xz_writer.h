#pragma once

#include <QIODevice>
#include <QThread>

#include <lzma.h>

struct XzOptions {
    quint32 threads = QThread::idealThreadCount(); // 0 counts as 1
    quint32 preset = 6;
    quint64 block_size = 0; // 0 is liblzma's choice
    quint32 timeout = 0;    // in milliseconds, of one step of the encoder
    // In bytes, or below 0 in percent of the machine's memory; 0 is none. To stay within it the encoder takes
    // fewer threads, then smaller blocks.
    double mem_limit = 0;
};

// Compresses into another stream, which must stay open. A seek forward leaves zeros; there is no way back.
// After a failure nothing more is written, and errorString() tells why.
class TXZStreamWriter : public QIODevice {
public:
    // Stays closed if liblzma refuses the options.
    explicit TXZStreamWriter(QIODevice *destination, const XzOptions &options = {});
    ~TXZStreamWriter() override;

    // Writes the rest and closes. So do close() and the destructor, but they can't tell whether all is there.
    [[nodiscard]] bool finish();
    void close() override;

    qint64 size() const override { return qint64(encoder_.total_in); }
    quint32 threads() const { return options_.threads; }
    quint64 block_size() const { return options_.block_size; }

protected:
    qint64 readData(char *, qint64) override { return -1; }
    qint64 writeData(const char *data, qint64 size) override;

private:
    void encode(QByteArrayView input, lzma_action action);
    void fail(const QString &step, lzma_ret result);

    QIODevice *const destination_;
    lzma_mt options_ = {};
    lzma_stream encoder_ = LZMA_STREAM_INIT;
    QString error_;
};
