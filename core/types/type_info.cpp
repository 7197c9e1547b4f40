/*
 * Reads and writes plain values through untyped pointers, guided by the size and signedness in
 * their description, and finds descriptions by name. The integer methods take the first bytes as
 * the low ones, so they need a little-endian machine and a size of at most 8.
 */
#include "core/types/type_info.h"

#include <algorithm>

qint64 TypeInfo::ordinal(const void *data) const
{
    quint64 bits = 0;
    std::memcpy(&bits, data, size);
    const int unused = 64 - 8 * int(size);
    // Shifting up and back spreads the sign bit: the single byte 0xFE becomes -2, or 254 when
    // unsigned.
    return is_signed ? qint64(bits << unused) >> unused : qint64(bits);
}

bool TypeInfo::set_ordinal(void *data, qint64 value) const
{
    // Only the bytes that would be stored are compared, so 255 matches an enumerator of -1 in a
    // one-byte type.
    const auto has_low_bytes = [&](const EnumeratorInfo &known) {
        return std::memcmp(&known.value, &value, size) == 0;
    };
    if (kind == TTypeKind::tkEnumeration && std::ranges::none_of(enumerators, has_low_bytes))
        return false;
    std::memcpy(data, &value, size);
    return true;
}

long double TypeInfo::real(const void *data) const
{
    if (size == sizeof(float))
        return *static_cast<const float *>(data);
    if (size == sizeof(double))
        return *static_cast<const double *>(data);
    return *static_cast<const long double *>(data);
}

void TypeInfo::set_real(void *data, long double value) const
{
    if (size == sizeof(float))
        *static_cast<float *>(data) = float(value);
    else if (size == sizeof(double))
        *static_cast<double *>(data) = double(value);
    else
        *static_cast<long double *>(data) = value;
}

const TypeInfo *find_type_by_name(QByteArrayView name)
{
    // Comparing names describes nothing yet; info() describes the type that is found, if that has
    // not happened before.
    for (const auto *type = type_info_detail::KnownType::last; type; type = type->previous)
        if (name == type->name)
            return &type->info();
    return nullptr;
}
