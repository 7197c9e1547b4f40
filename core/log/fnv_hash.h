#pragma once

#include <QStringView>

// FNV-1a of 32 bits, which names things in stored logs. It goes on from `hash`.

inline constexpr quint32 fnv_start = 0x811C9DC5;

template <class Number>
constexpr quint32 fnv1a_number(Number number, quint32 hash)
{
    for (std::size_t byte = 0; byte < sizeof number; ++byte)
        hash = (hash ^ quint8(number >> 8 * byte)) * 0x01000193;
    return hash;
}

constexpr quint32 fnv1a(QStringView text, quint32 hash = fnv_start)
{
    for (qsizetype i = 0; i < text.size(); ++i)
        hash = fnv1a_number(text.utf16()[i], hash);
    return hash;
}
