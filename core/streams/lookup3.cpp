/*
 * Hashes a byte string to 32 bits, taking it in blocks of 12 bytes as three little-endian words,
 * so the result does not depend on the platform's byte order.
 */
#include "core/streams/lookup3.h"

#include <QtEndian>

#include <bit>
#include <cstring>

using std::rotl;

quint32 hashlittle(QByteArrayView key, quint32 initial)
{
    quint32 a = 0xdeadbeef + quint32(key.size()) + initial;
    quint32 b = a;
    quint32 c = a;
    const auto add = [&](const char *block) {
        a += qFromLittleEndian<quint32>(block);
        b += qFromLittleEndian<quint32>(block + 4);
        c += qFromLittleEndian<quint32>(block + 8);
    };

    // Runs while more than 12 bytes are left, so a key of 24 mixes 12 here and leaves 12 for the
    // final rounds; only an empty key ends up with none.
    for (; key.size() > 12; key = key.sliced(12)) {
        add(key.data());
        a = (a - c) ^ rotl(c, 4), c += b;
        b = (b - a) ^ rotl(a, 6), a += c;
        c = (c - b) ^ rotl(b, 8), b += a;
        a = (a - c) ^ rotl(c, 16), c += b;
        b = (b - a) ^ rotl(a, 19), a += c;
        c = (c - b) ^ rotl(b, 4), b += a;
    }
    if (key.isEmpty())
        return c;

    char last[12] = {};
    std::memcpy(last, key.data(), key.size());
    add(last);
    c = (c ^ b) - rotl(b, 14);
    a = (a ^ c) - rotl(c, 11);
    b = (b ^ a) - rotl(a, 25);
    c = (c ^ b) - rotl(b, 16);
    a = (a ^ c) - rotl(c, 4);
    b = (b ^ a) - rotl(a, 14);
    return (c ^ b) - rotl(b, 24);
}
