#pragma once

#include <QIODevice>

// The content of a compressed stream, which begins where that one stands now. A seek costs nothing until the
// next read, which decodes up to there, and from the start again if that lies behind.
//
// Damaged or cut data ends with a read of -1, and errorString() tells why. Checksums stand behind what they
// cover, so what was read is known to be right only after a read of 0.
//
// The source must stay open; make this stream its parent to hand it over.
class DecodedStream : public QIODevice {
public:
    qint64 size() const override; // learned once; 0 for a damaged stream

protected:
    explicit DecodedStream(QIODevice *source); // open if the source is

    virtual bool begin_decoding() = 0;
    // Takes some of the input and gives the number of bytes it made, perhaps none. Calls end() or fail() when
    // it is over. An empty input means that there is no more.
    virtual qint64 decode(QByteArrayView &input, char *output, qint64 capacity) = 0;
    // By default it decodes everything.
    virtual qint64 measure();

    void end() { state_ = State::ended; }
    void fail(const QString &reason);
    bool has_failed() const { return state_ == State::failed; }
    bool is_skipping() const { return decoded_ < pos(); }

    qint64 readData(char *data, qint64 size) override;
    qint64 writeData(const char *, qint64) override { return -1; }

    QIODevice *const source_;
    const qint64 source_start_;

private:
    enum class State { unused, decoding, ended, failed };

    void go_to(qint64 position);
    qint64 produce(char *output, qint64 capacity);

    State state_ = State::unused;
    QByteArray buffer_;
    QByteArrayView input_; // what is left of the buffer
    qint64 decoded_ = 0;
    mutable qint64 size_ = -1;
};
