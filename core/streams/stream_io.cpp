/*
 * Moves binary data whole or raises EReadError or EWriteError. Both forms of check_read and
 * check_write repeat the device's partial transfers until the requested size is reached. The EBML
 * functions go through them, so a number cut off by the end of the stream is refused like other
 * data. A failed call does not put the position back: what was transferred until then stays read
 * or written.
 */
#include "core/streams/stream_io.h"

#include "core/streams/ebml.h"

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

std::string failure(const char *what, const QIODevice &stream, qint64 expected, qint64 got)
{
    return u"%1 error at offset %2. Expected size %3, got %4"_s.arg(QLatin1StringView(what))
        .arg(stream.pos())
        .arg(expected)
        .arg(got)
        .toStdString();
}

std::string failed_check(const char *what, const QIODevice &stream, const QString &detail)
{
    // Taken first, since the calls that build the text may change errno.
    const int error = errno;
    QString text = QString::asprintf("%s error at position %lld(0x%08llX)", what, stream.pos(), stream.pos());
    if (!detail.isEmpty())
        text += " - "_L1 + detail;
    if (error != 0)
        text += QString::asprintf(" syserror: 0x%08X [%s]", error, qUtf8Printable(qt_error_string(error)));
    return text.toStdString();
}

// The first byte tells the length of the whole code, so it is read alone and the rest after it.
// For a code of one byte the second read asks for 0 bytes and returns at once.
EbmlCode read_ebml_code(QIODevice &stream)
{
    EbmlCode code(1);
    check_read(stream, code.data(), 1);
    code.resize(ebml_length(code[0]));
    check_read(stream, code.data() + 1, code.size() - 1);
    return code;
}

void write_ebml_code(QIODevice &stream, const EbmlCode &code)
{
    // An empty code stands for a number that could not be encoded. Raising before the write leaves
    // the stream untouched.
    if (code.isEmpty())
        throw EWriteError("a number is too large for the stream");
    check_write(stream, code);
}

} // namespace

void check_read(QIODevice &stream, void *data, qint64 size)
{
    for (qint64 done = 0; done < size;) {
        const qint64 count = stream.read(static_cast<char *>(data) + done, size - done);
        // Zero counts as a failure too; otherwise the loop would never end at the end of a stream.
        if (count <= 0)
            throw EReadError(failure("Read", stream, size, done));
        done += count;
    }
}

QByteArray check_read(QIODevice &stream, quint64 size)
{
    // Memory grows by at most 1 MiB ahead of the data. A size of 2500000 is read as 1048576,
    // 1048576 and 402848 bytes; if the stream ends within the first piece, the other two are never
    // allocated.
    constexpr quint64 piece = 1 << 20;
    QByteArray bytes;
    while (quint64(bytes.size()) < size) {
        const qsizetype done = bytes.size();
        const auto count = qsizetype(std::min(piece, size - done));
        bytes.resize(done + count);
        check_read(stream, bytes.data() + done, count);
    }
    return bytes;
}

void check_write(QIODevice &stream, QByteArrayView bytes)
{
    for (qsizetype done = 0; done < bytes.size();) {
        const qint64 count = stream.write(bytes.data() + done, bytes.size() - done);
        if (count <= 0)
            throw EWriteError(failure("Write", stream, bytes.size(), done) + " - " +
                              stream.errorString().toStdString());
        // A device may accept only part of the bytes; the next round offers the rest.
        done += count;
    }
}

void rcheck(const QIODevice &stream, bool ok, const QString &detail)
{
    if (!ok)
        throw EReadError(failed_check("Read", stream, detail));
}

void wcheck(const QIODevice &stream, bool ok, const QString &detail)
{
    if (!ok)
        throw EWriteError(failed_check("Write", stream, detail));
}

quint64 read_ebml(QIODevice &stream)
{
    return ebml_decode(read_ebml_code(stream));
}

qint64 read_ebml_signed(QIODevice &stream)
{
    return ebml_decode_signed(read_ebml_code(stream));
}

void write_ebml(QIODevice &stream, quint64 value)
{
    write_ebml_code(stream, ebml_encode(value));
}

void write_ebml_signed(QIODevice &stream, qint64 value)
{
    write_ebml_code(stream, ebml_encode_signed(value));
}
