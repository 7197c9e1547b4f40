/*
 * Converts text to and from the encoding of posted web forms and joins names with values. Only the
 * values pass through a converter in form_body; the names are written unchanged.
 */
#include "core/text/url_form.h"

#include "core/text/primitives/digits.h"

QByteArray url_form_encode(QStringView text)
{
    static constexpr QByteArrayView kept =
        "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_.";
    QByteArray encoded;
    // Works on UTF-8 bytes, so "é" becomes "%c3%a9".
    for (const char byte : text.toUtf8()) {
        if (kept.contains(byte))
            encoded += byte;
        else if (byte == ' ')
            encoded += '+';
        else
            encoded += '%' + QByteArray(1, byte).toHex();
    }
    return encoded;
}

QString url_form_decode(QByteArrayView bytes)
{
    QByteArray decoded;
    decoded.reserve(bytes.size());
    for (qsizetype at = 0; at < bytes.size(); ++at) {
        // Both digits must lie inside the input; the "%" of a final "%4" is copied as it stands.
        const bool escaped = bytes[at] == '%' && at + 2 < bytes.size();
        const auto code = read_digits<quint8>(escaped ? bytes.sliced(at + 1, 2) : QByteArrayView(), 16);
        if (code.count == 2) {
            decoded += char(code.value);
            // The loop itself steps over the "%". A "+" that came from "%2B" is therefore not
            // taken for a blank.
            at += 2;
        } else {
            decoded += bytes[at] == '+' ? ' ' : bytes[at];
        }
    }
    // Converted only at the end, as one character may be spread over several escapes.
    return QString::fromUtf8(decoded);
}

QByteArray form_body(const TUTF8NameValueList &fields, const TValueStringConvertProc &convert)
{
    QByteArrayList pairs;
    for (const TUTF8NameValue &field : fields)
        pairs += field.name + '=' + convert(field.value);
    return pairs.join('&');
}

QByteArray form_lines(const TUTF8NameValueList &fields)
{
    QByteArray lines;
    for (const TUTF8NameValue &field : fields)
        lines += field.name + '=' + field.value.toUtf8() + '\n';
    return lines;
}
