#include "core/text/hex.h"

#include "core/text/primitives/digits.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

std::optional<QByteArray> hex_decode(QStringView text, QByteArray *so_far)
{
    static const QRegularExpression blanks(u"[ \\t\\r\\n]"_s);
    const QByteArray digits = text.toString().remove(blanks).toLatin1();
    const auto is_other = [](char unit) { return digit_value(unit) >= 16; };
    const qsizetype count = std::ranges::find_if(digits, is_other) - digits.begin();
    const QByteArray bytes = QByteArray::fromHex(digits.first(count - count % 2));
    if (so_far)
        *so_far = bytes;
    if (count < digits.size() || count == 1)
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
