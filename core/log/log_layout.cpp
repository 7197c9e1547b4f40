/*
 * Keeps the settings by which a log's events become text, behind one mutex. Getters hand out
 * copies made under the lock, so no caller holds a reference to what another thread is changing.
 */
#include "core/log/log_layout.h"

#include <algorithm>

LogLayout::LogLayout()
{
    // Needs no lock: no other thread can know the object yet.
    for (int index = 0; index < check_value_count; ++index)
        symbols_[index] = check_symbol(ECheckValue(index));
}

const LogLayout &LogLayout::standard()
{
    // Never destroyed: the last objects of the program still log.
    static const auto &layout = *new LogLayout;
    return layout;
}

int LogLayout::group_indent() const
{
    const std::lock_guard lock(mutex_);
    return group_indent_;
}

void LogLayout::set_group_indent(int value)
{
    const std::lock_guard lock(mutex_);
    // 20 becomes 16, and -3 becomes 0.
    group_indent_ = std::clamp(value, 0, 16);
}

LogTimeFormats LogLayout::format_settings() const
{
    const std::lock_guard lock(mutex_);
    return formats_;
}

void LogLayout::set_format_settings(const LogTimeFormats &value)
{
    const std::lock_guard lock(mutex_);
    formats_ = value;
}

QString LogLayout::check_string(ECheckValue index) const
{
    const std::lock_guard lock(mutex_);
    return int(index) < check_value_count ? symbols_[int(index)] : QString();
}

void LogLayout::set_check_string(ECheckValue index, const QString &value)
{
    const std::lock_guard lock(mutex_);
    // A number past the table is dropped here, and check_string answers it with an empty text.
    if (int(index) < check_value_count)
        symbols_[int(index)] = value;
}
