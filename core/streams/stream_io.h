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

// Numbers of any width, the least (little) or most (big) significant byte first.

template <class T>
T read_little(QIODevice &stream)
{
    T value;
    check_read(stream, &value, sizeof value);
    return qFromLittleEndian(value);
}

template <class T>
T read_big(QIODevice &stream)
{
    T value;
    check_read(stream, &value, sizeof value);
    return qFromBigEndian(value);
}

template <class T>
void write_little(QIODevice &stream, T value)
{
    value = qToLittleEndian(value);
    check_write(stream, {reinterpret_cast<const char *>(&value), sizeof value});
}

template <class T>
void write_big(QIODevice &stream, T value)
{
    value = qToBigEndian(value);
    check_write(stream, {reinterpret_cast<const char *>(&value), sizeof value});
}

// Numbers of varying length; see core/streams/ebml.h.

quint64 read_ebml(QIODevice &stream);
qint64 read_ebml_signed(QIODevice &stream);
void write_ebml(QIODevice &stream, quint64 value);
void write_ebml_signed(QIODevice &stream, qint64 value);
