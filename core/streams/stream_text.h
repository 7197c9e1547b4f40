#pragma once

#include "core/streams/stream_io.h"

#include <QStringList>

// Texts and byte strings in the layouts that stored files use.

// Length as a signed EBML integer, bytes; texts in UTF-8. This is the form of the binary log.
void write_ebml_rbs(QIODevice &stream, QByteArrayView bytes);
QByteArray read_ebml_rbs(QIODevice &stream);
void write_ebml_str(QIODevice &stream, QStringView text);
QString read_ebml_str(QIODevice &stream);

// Length in 4 bytes, little-endian, bytes; texts in UTF-8.
void write_rbs(QIODevice &stream, QByteArrayView bytes);
QByteArray read_rbs(QIODevice &stream);
void write_str(QIODevice &stream, QStringView text);
QString read_str(QIODevice &stream);

// The number of texts, then each of them, in one of the two forms above.
void write_string_array(QIODevice &stream, const QStringList &texts, bool ebml_size);
QStringList read_string_array(QIODevice &stream, bool ebml_size);

// UTF-16 little-endian without a length; the reader says how many code units it wants.
void write_as_string(QIODevice &stream, QStringView text);
QString read_as_string(QIODevice &stream, quint64 code_units);

// The number of code units in 4 bytes, little-endian, UTF-16.
void write_string(QIODevice &stream, QStringView text);
QString read_string(QIODevice &stream);

// A byte that tells the encoding, the length as an unsigned EBML integer, the text.
inline constexpr quint8 utf8_text = 1;
inline constexpr quint8 utf16_text = 2;
void string_write(QIODevice &stream, QStringView text, bool in_utf8);
QString string_read(QIODevice &stream);
QString string_read(QIODevice &stream, quint8 kind); // where that byte has been read

// Appends what stands in front of the next zero byte, which is passed over. False when the stream ended
// first; a later call goes on with the same string.
bool read_zbstring(QIODevice &stream, QByteArray &bytes);

// A line with its ending: CR, LF or both in either order. A zero byte ends it too and is not kept.
QByteArray read_line(QIODevice &stream);
