#pragma once

#include "core/types/type_info.h"

// A value of any described type, together with its description. Copies share the value until one of them
// is changed.
class TValue {
public:
    TValue() = default;

    template <class T>
    requires(!std::is_same_v<std::remove_cvref_t<T>, TValue>) explicit TValue(const T &value)
        : TValue(type_info<T>(), &value)
    {
    }

    // A copy of what stands at `data`, which must be of that type; null gives the type's empty value.
    TValue(const TypeInfo &type, const void *data) : type_(&type), data_(type.create(data)) {}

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

private:
    const TypeInfo *type_ = nullptr;
    std::shared_ptr<void> data_;
};
