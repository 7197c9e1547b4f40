#pragma once

#include "core/streams/record_store.h"

// What saving and loading a record agree on.
namespace record_format {

inline constexpr QByteArrayView magic = "RECH";
inline constexpr quint8 with_signature = 1;
inline constexpr quint8 with_names = 2;
inline constexpr quint8 managed_elements = 0x80; // beside an array's kind of element
inline constexpr quint8 custom_payload = 0x80;   // beside a field's kind

// The shape of a type: records whose signatures agree can read each other's blocks.
quint32 signature(const TypeInfo &record);
// The record itself, or that of a list.
const TypeInfo &stored_record(const TypeInfo &type);
// Bytes without a description reach to the next field.
qsizetype stored_size(const TypeInfo &record, const FieldInfo &field);
const ICustomTypeStorage *storage_for(const FieldInfo &field, const CustomStorages &storages);

quint8 element_code(const TypeInfo &array);
bool is_storable(const TypeInfo &element);

// For error messages.
std::string array_name(const TypeInfo &array);
std::string not_storable(const TypeInfo &array);

} // namespace record_format
