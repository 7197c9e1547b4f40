#pragma once

#include <QByteArray>
#include <QByteArrayView>
#include <QString>

#include <optional>

// Hexadecimal digits are written by QByteArray::toHex.

// Takes blanks and line breaks anywhere, and drops a last digit that has no partner. Nothing when there is
// anything else in the text, or one digit alone; `so_far` receives the bytes in either case.
std::optional<QByteArray> hex_decode(QStringView text, QByteArray *so_far = nullptr);

// Bytes as the source code of an array: "  (", lines of "$0A, $FF", "  );". The brace form is that of C.
QString hex_array_dump(QByteArrayView data, int per_line = 16, bool brace_form = false);
QString bytes_to_array_source(const QString &name, QByteArrayView data);
