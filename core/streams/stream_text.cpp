/*
 * Stores texts and byte strings on top of the checked transfers of stream_io. The UTF-8 functions
 * convert and hand over to the byte-string ones, while the UTF-16 ones count code units and pass
 * them on unconverted. string_write puts a kind byte in front, by which string_read picks the
 * decoder. read_zbstring and read_line have no length to go by: they take single bytes up to an
 * ending and raise no error when the stream ends.
 */
#include "core/streams/stream_text.h"

void write_ebml_rbs(QIODevice &stream, QByteArrayView bytes)
{
    write_ebml_signed(stream, bytes.size());
    check_write(stream, bytes);
}

QByteArray read_ebml_rbs(QIODevice &stream)
{
    return check_read(stream, read_ebml(stream));
}

void write_ebml_str(QIODevice &stream, QStringView text)
{
    write_ebml_rbs(stream, text.toUtf8());
}

QString read_ebml_str(QIODevice &stream)
{
    return QString::fromUtf8(read_ebml_rbs(stream));
}

void write_rbs(QIODevice &stream, QByteArrayView bytes)
{
    write_little(stream, quint32(bytes.size()));
    check_write(stream, bytes);
}

QByteArray read_rbs(QIODevice &stream)
{
    return check_read(stream, read_little<quint32>(stream));
}

void write_str(QIODevice &stream, QStringView text)
{
    // The stored length counts UTF-8 bytes, not code units: "é" is one code unit but gets the
    // length 2.
    write_rbs(stream, text.toUtf8());
}

QString read_str(QIODevice &stream)
{
    return QString::fromUtf8(read_rbs(stream));
}

void write_string_array(QIODevice &stream, const QStringList &texts, bool ebml_size)
{
    if (ebml_size)
        write_ebml_signed(stream, texts.size());
    else
        write_little(stream, quint32(texts.size()));
    for (const QString &text : texts)
        ebml_size ? write_ebml_str(stream, text) : write_str(stream, text);
}

QStringList read_string_array(QIODevice &stream, bool ebml_size)
{
    QStringList texts;
    // The count is read once, as the loop starts. No memory is reserved for it: the list grows
    // with the texts that arrive, and a count larger than the stream can serve ends in EReadError.
    for (quint64 left = ebml_size ? read_ebml(stream) : read_little<quint32>(stream); left > 0; --left)
        texts += ebml_size ? read_ebml_str(stream) : read_str(stream);
    return texts;
}

void write_as_string(QIODevice &stream, QStringView text)
{
    // Two bytes for each code unit and no terminator, so a reader must learn the number of units
    // elsewhere, as read_string does from the 4 bytes in front.
    check_write(stream, {reinterpret_cast<const char *>(text.utf16()), text.size() * 2});
}

QString read_as_string(QIODevice &stream, quint64 code_units)
{
    const QByteArray bytes = check_read(stream, code_units * 2);
    return QString(reinterpret_cast<const QChar *>(bytes.data()), bytes.size() / 2);
}

void write_string(QIODevice &stream, QStringView text)
{
    write_little(stream, quint32(text.size()));
    write_as_string(stream, text);
}

QString read_string(QIODevice &stream)
{
    return read_as_string(stream, read_little<quint32>(stream));
}

void string_write(QIODevice &stream, QStringView text, bool in_utf8)
{
    if (in_utf8) {
        // Converted before the length is written, because the length counts encoded bytes here but
        // code units in the other branch. "é" gives kind 1, length 2 and two bytes, or kind 2,
        // length 1 and again two bytes.
        const QByteArray bytes = text.toUtf8();
        write_little(stream, utf8_text);
        write_ebml(stream, bytes.size());
        check_write(stream, bytes);
    } else {
        write_little(stream, utf16_text);
        write_ebml(stream, text.size());
        write_as_string(stream, text);
    }
}

QString string_read(QIODevice &stream)
{
    return string_read(stream, read_little<quint8>(stream));
}

QString string_read(QIODevice &stream, quint8 kind)
{
    if (kind == utf8_text)
        return read_ebml_str(stream);
    if (kind == utf16_text)
        return read_as_string(stream, read_ebml(stream));
    // Without a known kind the meaning of the length is unknown too, so nothing more is read.
    throw EReadError("Unexpected data encountered while trying to read a string");
}

bool read_zbstring(QIODevice &stream, QByteArray &bytes)
{
    char byte;
    while (stream.getChar(&byte)) {
        if (byte == 0)
            return true;
        // The caller's bytes are not cleared first, which is what lets a later call go on. From
        // "ab", zero, "cd" the first call appends "ab" and returns true; the next appends "cd" and
        // returns false.
        bytes += byte;
    }
    return false;
}

QByteArray read_line(QIODevice &stream)
{
    QByteArray line;
    char byte;
    while (stream.getChar(&byte) && byte != 0) {
        line += byte;
        if (byte != '\n' && byte != '\r')
            continue;
        char next;
        if (stream.getChar(&next)) {
            // Only the other one of the pair belongs to this ending. In "a\r\nb" both go to the
            // first line; in "a\n\nb" the second "\n" is put back and becomes an empty line of its
            // own.
            if (next != byte && (next == '\n' || next == '\r'))
                line += next;
            else
                stream.ungetChar(next);
        }
        break;
    }
    // Empty at the end of the stream, but also when a zero byte came first, so emptiness alone
    // doesn't prove the end.
    return line;
}
