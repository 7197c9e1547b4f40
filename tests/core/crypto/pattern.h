#pragma once

#include <QByteArray>

// The message that the expected values of these tests are made of.
inline QByteArray pattern(int length)
{
    QByteArray bytes;
    for (int index = 0; index < length; ++index)
        bytes += char(index * 7 + 3);
    return bytes;
}
