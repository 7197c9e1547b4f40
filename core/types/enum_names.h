#pragma once

#include "core/types/type_info.h"

#include <QStringList>

#include <optional>

// Enumeration values and sets by the names they have in the code. type_info<E>().enumerators lists them.

// Empty for a value without a name.
QLatin1StringView enum_value_to_name(const TypeInfo &enumeration, qint64 value);
// The case of ASCII letters makes no difference.
std::optional<qint64> enum_name_to_value(const TypeInfo &enumeration, QStringView name);

template <class E>
QLatin1StringView enum_value_to_name(E value)
{
    return enum_value_to_name(type_info<E>(), qint64(value));
}

template <class E>
std::optional<E> enum_name_to_value(QStringView name)
{
    const std::optional<qint64> value = enum_name_to_value(type_info<E>(), name);
    return value ? std::optional(E(*value)) : std::nullopt;
}

// How many values it has. A table says by this that none is missing:
// static_assert(std::size(names) == enum_size<eydl_state>)
template <class E>
constexpr std::size_t enum_size = boost::mp11::mp_size<boost::describe::describe_enumerators<E>>::value;

// In the order of the enumeration.
QStringList set_member_names(const TypeInfo &enumeration, quint64 members);
// Adds the members that the text names, "[lk_warning,lk_error]" or "warning error": a part of a name will do.
// False when a part fits no name; the others are added all the same.
bool text_to_set(const TypeInfo &enumeration, quint64 &members, QStringView text);

template <class E>
QString set_to_text(EnumSet<E> set, bool no_brackets = false)
{
    const QString names = set_member_names(type_info<E>(), set.bits()).join(u',');
    return no_brackets ? names : u'[' + names + u']';
}

template <class E>
bool text_to_set(EnumSet<E> &set, QStringView text)
{
    quint64 members = set.bits();
    const bool all_known = text_to_set(type_info<E>(), members, text);
    set = EnumSet<E>::from_bits(typename EnumSet<E>::Bits(members));
    return all_known;
}
