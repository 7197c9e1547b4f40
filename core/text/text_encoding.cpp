/*
 * Guesses an encoding from the byte order mark or, without one, from the bytes themselves. The
 * order of the tests counts: plain ASCII is valid UTF-8 too and has to be told apart first.
 */
#include "core/text/text_encoding.h"

#include <algorithm>

namespace {

bool is_binary(char byte)
{
    const auto code = uchar(byte);
    return code == 0x7F || (code < 0x20 && byte != '\t' && byte != '\n' && byte != '\r');
}

bool is_ascii(char byte)
{
    return uchar(byte) < 0x80;
}

} // namespace

DetectedEncoding detect_text_encoding(QByteArrayView bytes)
{
    if (bytes.startsWith("\xEF\xBB\xBF"))
        return {TTextEncoding::tf_utf8, 3};
    if (bytes.startsWith("\xFE\xFF"))
        return {TTextEncoding::tf_utf16be, 2};
    if (bytes.startsWith("\xFF\xFE"))
        return {TTextEncoding::tf_utf16le, 2};

    // ASCII characters in UTF-16 without a mark have zero bytes and so end up here.
    if (std::ranges::any_of(bytes, is_binary))
        return {TTextEncoding::tf_binary, 0};
    if (std::ranges::all_of(bytes, is_ascii))
        return {TTextEncoding::tf_ansi_nointl, 0};
    return {bytes.isValidUtf8() ? TTextEncoding::tf_utf8 : TTextEncoding::tf_ansi_intl, 0};
}
