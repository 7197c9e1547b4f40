#include "core/text/base64.h"

#include <algorithm>
#include <array>

namespace {

constexpr qint8 blank = -1;
constexpr qint8 no_digit = -2;

constexpr std::array<qint8, 256> digits = [] {
    std::array<qint8, 256> values{};
    values.fill(no_digit);
    for (const char unit : {'\t', '\n', '\r', ' '})
        values[uchar(unit)] = blank;
    qint8 value = 0;
    for (const char unit :
         std::string_view("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"))
        values[uchar(unit)] = value++;
    values['-'] = values['+'];
    values['_'] = values['/'];
    return values;
}();

struct Decoded {
    QByteArray bytes;
    qsizetype end; // behind the unit that ended the last group
};

Decoded decode(QByteArrayView text)
{
    QByteArray bytes(text.size() * 3 / 4, Qt::Uninitialized);
    char *out = bytes.data();
    quint32 group = 0;
    int filled = 0;
    qsizetype at = 0;
    while (at < text.size()) {
        const qint8 digit = digits[uchar(text[at++])];
        if (digit == blank || (digit == no_digit && filled == 0))
            continue;
        if (digit == no_digit)
            break;
        group = group << 6 | quint32(digit);
        if (++filled == 4) {
            *out++ = char(group >> 16);
            *out++ = char(group >> 8);
            *out++ = char(group);
            filled = 0;
        }
    }
    if (filled == 2)
        *out++ = char(group >> 4);
    if (filled == 3) {
        *out++ = char(group >> 10);
        *out++ = char(group >> 2);
    }
    bytes.truncate(out - bytes.constData());
    return {bytes, at};
}

bool ends_with_one_of(QByteArrayView ends, qsizetype end, QByteArrayView text)
{
    return end == text.size() || ends.contains(text[end]);
}

} // namespace

std::optional<QByteArray> base64_decode(QByteArrayView text, QByteArray *so_far)
{
    text = text.trimmed();
    const Decoded decoded = decode(text);
    if (so_far)
        *so_far = decoded.bytes;
    if (!ends_with_one_of(QByteArrayView("=-\0", 3), decoded.end, text))
        return std::nullopt;
    return decoded.bytes;
}

std::optional<QByteArray> base64_decode(QStringView text, QByteArray *so_far)
{
    return base64_decode(text.toLatin1(), so_far);
}

std::optional<QByteArray> base64_decode_at(QStringView text, qsizetype offset, qsizetype length)
{
    const QByteArray rest = text.mid(offset).toLatin1();
    qsizetype end = 0; // behind the digits of these bytes, as what follows may look like more of them
    for (qsizetype missing = (length * 4 + 2) / 3; missing > 0 && end < rest.size(); ++end)
        missing -= digits[uchar(rest[end])] >= 0;
    while (end < rest.size() && rest[end] == '=')
        ++end;
    const QByteArray bytes = decode(rest.first(end)).bytes;
    if (bytes.size() != length || !ends_with_one_of(QByteArrayView("\t\n\r -\0", 6), end, rest))
        return std::nullopt;
    return bytes;
}

bool base64_decode_into(QStringView text, std::span<char> bytes)
{
    const qsizetype room = qsizetype(bytes.size());
    const QByteArray found = decode(text.left((room * 8 + 5) / 6).toLatin1()).bytes;
    std::ranges::copy(found.left(room), bytes.begin());
    return found.size() == room;
}
