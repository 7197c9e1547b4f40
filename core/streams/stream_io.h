#pragma once

#include <QByteArray>
#include <QIODevice>
#include <QtEndian>

#include <stdexcept>

// Binary data on any QIODevice. What can't be read or written whole raises one of these errors, so that the
// reader of a format needs one place that refuses a damaged file.
//
// Lengths in a file are claims: a reader takes memory only for bytes that arrive.

class EReadError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

class EWriteError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

void check_read(QIODevice &stream, void *data, qint64 size);
QByteArray check_read(QIODevice &stream, quint64 size);
void check_write(QIODevice &stream, QByteArrayView bytes);

// Unless `ok`, these raise the error with the stream's position, the detail and what errno says.
void rcheck(const QIODevice &stream, bool ok, const QString &detail = {});
void wcheck(const QIODevice &stream, bool ok, const QString &detail = {});

// Numbers of any width, the least (little) or most (big) significant byte first. They may be stored in fewer
// bytes than their type has: read_big<quint32, 3> reads 24 bits.

template <class T, int size = sizeof(T)>
T read_little(QIODevice &stream)
{
    T value{};
    check_read(stream, &value, size);
    return qFromLittleEndian(value);
}

template <class T, int size = sizeof(T)>
T read_big(QIODevice &stream)
{
    T value{};
    check_read(stream, reinterpret_cast<char *>(&value + 1) - size, size);
    return qFromBigEndian(value);
}

template <class T, int size = sizeof(T)>
void write_little(QIODevice &stream, T value)
{
    value = qToLittleEndian(value);
    check_write(stream, {reinterpret_cast<const char *>(&value), size});
}

template <class T, int size = sizeof(T)>
void write_big(QIODevice &stream, T value)
{
    value = qToBigEndian(value);
    check_write(stream, {reinterpret_cast<const char *>(&value + 1) - size, size});
}

// Numbers of varying length; see core/streams/ebml.h.

quint64 read_ebml(QIODevice &stream);
qint64 read_ebml_signed(QIODevice &stream);
void write_ebml(QIODevice &stream, quint64 value);
void write_ebml_signed(QIODevice &stream, qint64 value);
