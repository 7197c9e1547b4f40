#include "core/text/hex.h"

using namespace Qt::StringLiterals;

std::optional<QByteArray> hex_decode(QStringView text, QByteArray *so_far)
{
    QByteArray bytes;
    bytes.reserve(text.size() / 2);
    int first = -1;
    bool is_hex = true;
    for (const QChar unit : text) {
        if (u" \t\r\n"_s.contains(unit))
            continue;
        const int digit = hex_digit(unit.unicode());
        is_hex = digit >= 0;
        if (!is_hex)
            break;
        if (first < 0) {
            first = digit;
        } else {
            bytes += char(first << 4 | digit);
            first = -1;
        }
    }
    if (so_far)
        *so_far = bytes;
    if (!is_hex || (first >= 0 && bytes.isEmpty()))
        return std::nullopt;
    return bytes;
}

QString hex_array_dump(QByteArrayView data, int per_line, bool brace_form)
{
    if (per_line < 1)
        per_line = 16;
    const QString line_break = u"\r\n    "_s;
    const QString prefix = brace_form ? u"0x"_s : u"$"_s;
    QString text = (brace_form ? u"  {"_s : u"  ("_s) + line_break;
    for (qsizetype at = 0; at < data.size(); ++at) {
        if (at > 0)
            text += u',' + (at % per_line == 0 ? line_break : u" "_s);
        text += prefix + u"%1"_s.arg(uchar(data[at]), 2, 16, QChar(u'0')).toUpper();
    }
    return text + (brace_form ? u"\r\n  };"_s : u"\r\n  );"_s);
}

QString bytes_to_array_source(const QString &name, QByteArrayView data)
{
    return name + u": Array[0..%1-1] of byte = "_s.arg(data.size()) + hex_array_dump(data);
}
