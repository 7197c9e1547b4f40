#pragma once

#include "core/types/enum_set.h"

#include <QByteArray>
#include <QList>
#include <QMetaType>
#include <QString>

#include <boost/describe.hpp>
#include <boost/mp11.hpp>

#include <array>
#include <cstring>
#include <memory>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

// What the program knows about its own types while it runs. One line at an enumeration or a record,
// BOOST_DEFINE_ENUM_CLASS or BOOST_DESCRIBE_STRUCT, is all that a type has to say: names, JSON, settings
// and stored records are made from it.

// The numbers stand in stored files.
enum class TTypeKind : quint8 {
    tkUnknown, // a C array: bytes that mean nothing here
    tkInteger, // up to 32 bits
    tkChar,
    tkEnumeration, // Boolean too
    tkFloat,
    tkString,
    tkSet,
    tkClass, // a pointer to a QObject
    tkMethod,
    tkWChar,   // QChar
    tkLString, // QByteArray
    tkWString,
    tkVariant, // QVariant
    tkArray,   // std::array
    tkRecord,
    tkInterface,
    tkInt64,
    tkDynArray, // QList
    tkUString,  // QString
    tkClassRef,
    tkPointer, // any other pointer
    tkProcedure,
    tkMRecord
};
BOOST_DESCRIBE_ENUM(TTypeKind, tkUnknown, tkInteger, tkChar, tkEnumeration, tkFloat, tkString, tkSet, tkClass,
                    tkMethod, tkWChar, tkLString, tkWString, tkVariant, tkArray, tkRecord, tkInterface,
                    tkInt64, tkDynArray, tkUString, tkClassRef, tkPointer, tkProcedure, tkMRecord)

class QVariant;
struct TypeInfo;

struct FieldInfo {
    QLatin1StringView name;
    const TypeInfo *type;
    qsizetype offset;

    void *in(void *record) const { return static_cast<std::byte *>(record) + offset; }
    const void *in(const void *record) const { return static_cast<const std::byte *>(record) + offset; }
};

struct EnumeratorInfo {
    QLatin1StringView name;
    qint64 value;
};

struct TypeInfo {
    TTypeKind kind = TTypeKind::tkUnknown;
    QByteArray name; // with its namespaces; records are known by it in stored files
    qsizetype size = 0;
    bool is_signed = false;
    bool is_managed = false; // owns memory outside itself, so its bytes alone are no copy of it
    std::shared_ptr<void> (*create)(const void *from) = nullptr; // a copy, or the empty value for null
    void (*assign)(void *to, const void *from) = nullptr;

    std::vector<EnumeratorInfo> enumerators; // of an enumeration, in order of declaration
    std::vector<FieldInfo> fields;           // of a record, in order of declaration

    const TypeInfo *element = nullptr;                       // of an array or a set
    qsizetype (*length)(const void *array) = nullptr;        // of an array
    void (*resize)(void *array, qsizetype length) = nullptr; // of a QList
    void *(*item)(void *array, qsizetype index) = nullptr;   // of an array
    const void *(*const_item)(const void *array, qsizetype index) = nullptr;
    const QObject *(*object)(const void *pointer) = nullptr; // of a class

    bool is_address() const { return kind == TTypeKind::tkClass || kind == TTypeKind::tkPointer; }
    bool is_record() const { return kind == TTypeKind::tkRecord || kind == TTypeKind::tkMRecord; }
    bool is_array() const { return kind == TTypeKind::tkArray || kind == TTypeKind::tkDynArray; }
    bool is_ordinal() const
    {
        return kind == TTypeKind::tkInteger || kind == TTypeKind::tkInt64 || kind == TTypeKind::tkEnumeration;
    }

    // The value of an ordinal, or the bits of a set or an address.
    qint64 ordinal(const void *data) const;
    // Keeps the low bytes that the type has room for. An enumeration refuses a value without a name.
    bool set_ordinal(void *data, qint64 value) const;

    // The value of a float of any size.
    long double real(const void *data) const;
    void set_real(void *data, long double value) const;
};

template <class T>
const TypeInfo &type_info();

// Any type that type_info is asked for somewhere in the program, by TypeInfo::name; null for all others.
const TypeInfo *find_type_by_name(QByteArrayView name);

namespace type_info_detail {

// The types chain themselves up before `main`. None is described until it is asked for.
struct KnownType {
    static inline constinit const KnownType *last = nullptr;

    KnownType(QMetaType type, const TypeInfo &(*describe)()) : name(type.name()), info(describe)
    {
        last = this;
    }

    const char *name;
    const TypeInfo &(*info)();
    const KnownType *previous = last;
};

template <class T>
inline const KnownType known_type(QMetaType::fromType<T>(), type_info<T>);

template <class T>
void assign(void *to, const void *from)
{
    if constexpr (std::is_array_v<T>)
        std::memcpy(to, from, sizeof(T));
    else
        *static_cast<T *>(to) = *static_cast<const T *>(from);
}

template <class T>
void describe_array(TypeInfo &info)
{
    info.element = &type_info<typename T::value_type>();
    info.length = [](const void *array) { return qsizetype(static_cast<const T *>(array)->size()); };
    info.item = [](void *array, qsizetype index) -> void * { return &(*static_cast<T *>(array))[index]; };
    info.const_item = [](const void *array, qsizetype index) -> const void * {
        return &(*static_cast<const T *>(array))[index];
    };
}

template <class T>
void describe_record(TypeInfo &info)
{
    static_assert(boost::describe::has_describe_members<T>::value,
                  "describe the record with BOOST_DESCRIBE_STRUCT, or use a type that type_info knows");
    const T sample{};
    using Members = boost::describe::describe_members<T, boost::describe::mod_public>;
    boost::mp11::mp_for_each<Members>([&](auto member) {
        const auto &field = sample.*member.pointer;
        const TypeInfo &type = type_info<std::remove_cvref_t<decltype(field)>>();
        const auto offset =
            reinterpret_cast<const std::byte *>(&field) - reinterpret_cast<const std::byte *>(&sample);
        info.fields.push_back({QLatin1StringView(member.name), &type, offset});
    });
}

// The compiler writes a value without a name as a number: "(Color)7".
template <auto value>
consteval bool has_name()
{
    constexpr std::string_view text = __PRETTY_FUNCTION__;
    return text[text.rfind("value = ") + 8] != '(';
}

// A new enumerator is easily forgotten in BOOST_DESCRIBE_ENUM.
template <class E>
consteval bool is_described_whole()
{
    using Described = boost::describe::describe_enumerators<E>;
    const auto count = []<std::size_t... values>(std::index_sequence<values...>)
    {
        return (has_name<E(values)>() + ...);
    };
    return std::size_t(count(std::make_index_sequence<64>())) <= boost::mp11::mp_size<Described>::value;
}

template <class T>
TypeInfo describe()
{
    static_cast<void>(&known_type<T>); // for find_type_by_name

    TypeInfo info;
    info.name = QMetaType::fromType<T>().name();
    info.size = sizeof(T);
    info.is_signed = std::is_signed_v<T>;
    info.is_managed = !std::is_trivially_copyable_v<T>;
    info.assign = assign<T>;
    info.create = [](const void *from) -> std::shared_ptr<void> {
        const auto value = std::make_shared<T>();
        if (from)
            assign<T>(value.get(), from);
        return value;
    };
    if constexpr (std::is_array_v<T>) {
        static_assert(std::is_trivially_copyable_v<T>, "use std::array or QList");
    } else if constexpr (std::is_same_v<T, bool>) {
        info.kind = TTypeKind::tkEnumeration;
        info.enumerators = {{QLatin1StringView("False"), 0}, {QLatin1StringView("True"), 1}};
    } else if constexpr (std::is_enum_v<T>) {
        static_assert(is_described_whole<T>(), "BOOST_DESCRIBE_ENUM lacks an enumerator");
        info.kind = TTypeKind::tkEnumeration;
        info.is_signed = std::is_signed_v<std::underlying_type_t<T>>;
        boost::mp11::mp_for_each<boost::describe::describe_enumerators<T>>([&](auto enumerator) {
            info.enumerators.push_back({QLatin1StringView(enumerator.name), qint64(enumerator.value)});
        });
    } else if constexpr (std::is_integral_v<T>) {
        info.kind = sizeof(T) == 8 ? TTypeKind::tkInt64 : TTypeKind::tkInteger;
    } else if constexpr (std::is_floating_point_v<T>) {
        info.kind = TTypeKind::tkFloat;
    } else if constexpr (std::is_same_v<T, QString>) {
        info.kind = TTypeKind::tkUString;
    } else if constexpr (std::is_same_v<T, QByteArray>) {
        info.kind = TTypeKind::tkLString;
    } else if constexpr (std::is_same_v<T, QChar>) {
        info.kind = TTypeKind::tkWChar;
    } else if constexpr (std::is_same_v<T, QVariant>) {
        info.kind = TTypeKind::tkVariant;
    } else if constexpr (std::is_pointer_v<T> && std::is_convertible_v<T, const QObject *>) {
        info.kind = TTypeKind::tkClass;
        info.object = [](const void *pointer) -> const QObject * { return *static_cast<const T *>(pointer); };
    } else if constexpr (std::is_pointer_v<T>) {
        info.kind = TTypeKind::tkPointer;
    } else if constexpr (boost::mp11::mp_similar<T, EnumSet<TTypeKind>>::value) { // any EnumSet
        info.kind = TTypeKind::tkSet;
        info.element = &type_info<typename T::value_type>();
    } else if constexpr (boost::mp11::mp_similar<T, QList<void>>::value) { // any QList
        info.kind = TTypeKind::tkDynArray;
        describe_array<T>(info);
        // Given a value, since QList leaves new records without one where they have no initialisers.
        info.resize = [](void *array, qsizetype length) {
            static_cast<T *>(array)->resize(length, typename T::value_type());
        };
    } else if constexpr (requires { std::tuple_size<T>::value; }) { // a std::array
        info.kind = TTypeKind::tkArray;
        describe_array<T>(info);
    } else {
        info.kind = TTypeKind::tkRecord;
        describe_record<T>(info);
    }
    return info;
}

} // namespace type_info_detail

// The one description of a type; it lives as long as the program.
template <class T>
const TypeInfo &type_info()
{
    static const TypeInfo info = type_info_detail::describe<T>();
    return info;
}
