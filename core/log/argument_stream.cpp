/*
 * Writes one log argument to a stream and reads it back. Both directions look up the form of a
 * value in one table by its kind, so writing and reading agree without a length or type beside the
 * value. The reader has to start right at an argument's kind byte.
 */
#include "core/log/argument_stream.h"

#include "core/streams/stream_text.h"

#include <cstring>
#include <iterator>

namespace {

enum class Form { nothing, ebml, byte, word, quad, extended, bytes, text };

// Indexed by the number of the kind, so the order is part of the stored form: kind 3 is an
// extended number, kind 9 a word. A new kind goes at the end.
constexpr Form forms[] = {
    Form::ebml,  Form::byte, Form::byte, Form::extended, Form::bytes, Form::quad,
    Form::bytes, Form::quad, Form::quad, Form::word,     Form::text,  Form::bytes,
    Form::quad,  Form::text, Form::quad, Form::text,     Form::quad,  Form::text,
};

Form form_of(TVarRecKind kind)
{
    // A kind byte from a stream can be as high as 255, so what lies beyond the 18 entries must not
    // reach the table.
    return std::size_t(kind) < std::size(forms) ? forms[std::size_t(kind)] : Form::nothing;
}

void write_extended(QIODevice &stream, long double value)
{
    char bytes[sizeof value] = {};
    std::memcpy(bytes, &value, 10); // what follows is padding, which may hold anything
    check_write(stream, {bytes, sizeof bytes});
}

} // namespace

void varrec_write(QIODevice &stream, const TVarRec &argument)
{
    write_little(stream, quint8(argument.kind));
    // std::get throws where the type held doesn't fit the kind; the kind byte is already written
    // by then.
    const auto number = [&] { return std::get<qint64>(argument.value); };
    switch (form_of(argument.kind)) {
    case Form::nothing:
        return;
    case Form::ebml:
        return write_ebml_signed(stream, number());
    case Form::byte:
        return write_little(stream, quint8(number()));
    case Form::word:
        return write_little(stream, quint16(number()));
    case Form::quad:
        return write_little(stream, number());
    case Form::extended:
        return write_extended(stream, std::get<long double>(argument.value));
    case Form::bytes:
        return write_ebml_rbs(stream, std::get<QByteArray>(argument.value));
    case Form::text:
        return write_ebml_str(stream, std::get<QString>(argument.value));
    }
}

TVarRec varrec_read(QIODevice &stream)
{
    TVarRec argument;
    argument.kind = TVarRecKind(read_little<quint8>(stream));
    switch (form_of(argument.kind)) {
    case Form::nothing:
        break;
    case Form::ebml:
        argument.value = read_ebml_signed(stream);
        break;
    case Form::byte:
        // Read without a sign: a byte written from -1 comes back as 255.
        argument.value = qint64(read_little<quint8>(stream));
        break;
    case Form::word:
        argument.value = qint64(read_little<quint16>(stream));
        break;
    case Form::quad:
        argument.value = read_little<qint64>(stream);
        break;
    case Form::extended:
        check_read(stream, &argument.value.emplace<long double>(), sizeof(long double));
        break;
    case Form::bytes:
        argument.value = read_ebml_rbs(stream);
        break;
    case Form::text:
        argument.value = read_ebml_str(stream);
        break;
    }
    return argument;
}
