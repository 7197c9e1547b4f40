#pragma once

#include "core/types/type_info.h"

#include <optional>

// A value of any described type, together with its description. Copies share the value until one of them
// is changed.
class TValue {
public:
    TValue() = default;

    template <class T>
    requires(!std::is_same_v<std::remove_cvref_t<T>, TValue> &&
             !std::is_array_v<T>) explicit TValue(const T &value)
        : TValue(type_info<T>(), &value)
    {
    }

    // A copy of what stands at `data`, which must be of that type; null gives the type's empty value.
    TValue(const TypeInfo &type, const void *data) : type_(&type), data_(type.create(data)) {}

    // An array of that type with these items, which must be of its element type.
    static TValue array(const TypeInfo &type, const QList<TValue> &items);

    bool is_empty() const { return !type_; }
    const TypeInfo *type() const { return type_; }
    TTypeKind kind() const { return type_ ? type_->kind : TTypeKind::tkUnknown; }

    // The value itself, where it is exactly of this type.
    template <class T>
    const T *get() const
    {
        return type_ == &type_info<T>() ? static_cast<const T *>(data_.get()) : nullptr;
    }

    const void *data() const { return data_.get(); }
    void *data()
    {
        if (data_.use_count() > 1)
            data_ = type_->create(data_.get());
        return data_.get();
    }

    bool is_array() const { return type_ && type_->is_array(); }
    qsizetype length() const { return is_array() ? type_->length(data()) : 0; }
    TValue item(qsizetype index) const { return {*type_->element, type_->const_item(data(), index)}; }

private:
    const TypeInfo *type_ = nullptr;
    std::shared_ptr<void> data_;
};

// For people and for comparing, not to be read back: 5, #2[@tkUString:"a","b"], ("x=1","y=z",), or with the
// type @tkInteger:5.
QString tvalue_to_text(const TValue &value, bool with_type = false);

// Compared by the kind of `a`: the text 12 equals the number 12, unless the kinds are to agree as well. An
// empty value equals nothing.
bool tvalue_equals(const TValue &a, const TValue &b, bool strict_kind);

// Makes it the empty value of a kind; tkUnknown leaves it as it is. False where that depends on the type, as
// for arrays and records.
bool tvalue_default_for_kind(TTypeKind kind, TValue &value);

// The bytes of a value that lies in one piece; empty for texts, lists and what contains them.
QByteArray tvalue_to_bytes(const TValue &value);
// The same bytes as one number, where there are 1, 2, 4 or 8 of them.
std::optional<quint64> tvalue_ordinal_bits(const TValue &value);
bool tvalue_set_ordinal_bits(TValue &value, quint64 bits);
