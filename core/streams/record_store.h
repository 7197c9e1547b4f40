#pragma once

#include "core/streams/stream_io.h"
#include "core/types/type_info.h"

// Described records, and lists of them, as self-checking binary blocks: how the program and its helpers hand
// data to each other. A block fits the type it was made from, or with field names also a type that has gained
// fields since.

enum class ERTTISaveOption {
    rso_utf8_strings,    // else UTF-16
    rso_use_field_names, // else a signature of the type's shape; on loading, the block itself tells
    rso_strict_mode,     // on loading, every stored count and size must be the type's
    rso_add_hash         // an MD5 digest, against damage; it proves no sender
};
BOOST_DESCRIBE_ENUM(ERTTISaveOption, rso_utf8_strings, rso_use_field_names, rso_strict_mode, rso_add_hash)
using ERTTISaveOptions = EnumSet<ERTTISaveOption>;

class ERecordSaverError : public EWriteError {
public:
    using EWriteError::EWriteError;
};

class ERecordLoaderError : public EReadError {
public:
    using EReadError::EReadError;
};

// Stores some fields in a form of its own. Records that lie in one piece are stored whole, without asking it.
class ICustomTypeStorage {
public:
    virtual ~ICustomTypeStorage() = default;
    virtual bool handles(const FieldInfo &field) const = 0;
    virtual void save(QIODevice &stream, const TypeInfo &type, const void *record, const FieldInfo &field,
                      bool utf8) const = 0;
    virtual void load(QIODevice &stream, const TypeInfo &type, void *record,
                      const FieldInfo &field) const = 0;
};
using CustomStorages = QList<const ICustomTypeStorage *>; // the first that handles a field gets it

void save_record_to_stream(const TypeInfo &type, const void *instance, QIODevice &stream,
                           ERTTISaveOptions options, const CustomStorages &storages = {});
void load_record_from_stream(const TypeInfo &type, void *instance, QIODevice &stream,
                             ERTTISaveOptions options, const CustomStorages &storages = {});

template <class T>
void save_record_to_stream(const T &instance, QIODevice &stream, ERTTISaveOptions options,
                           const CustomStorages &storages = {})
{
    save_record_to_stream(type_info<T>(), &instance, stream, options, storages);
}

// Raises ERecordLoaderError for a block of another type, and EReadError for one that ends too early.
template <class T>
T load_record_from_stream(QIODevice &stream, ERTTISaveOptions options, const CustomStorages &storages = {})
{
    T instance{};
    load_record_from_stream(type_info<T>(), &instance, stream, options, storages);
    return instance;
}
