#pragma once

#include "core/log/check_value.h"

#include <array>
#include <mutex>

// As the header of a text log names them: "m" is the month and "n" the minute.
struct LogTimeFormats {
    QString short_date = QStringLiteral("dd mmm");
    QString long_date = QStringLiteral("yyyy-mm-dd");
    QString short_time = QStringLiteral("hh:nn:ss");
    QString long_time = QStringLiteral("hh:nn:ss.zzz");
};

// How the events of one log become text. Any thread may read and change it.
class LogLayout {
public:
    LogLayout();
    static const LogLayout &standard(); // for events that are in no log

    int group_indent() const;
    void set_group_indent(int value); // held between 0 and 16

    LogTimeFormats format_settings() const;
    void set_format_settings(const LogTimeFormats &value);

    // Numbers without a symbol have the empty one, and keep it.
    QString check_string(ECheckValue index) const;
    void set_check_string(ECheckValue index, const QString &value);

private:
    mutable std::mutex mutex_;
    int group_indent_ = 4;
    LogTimeFormats formats_;
    std::array<QString, check_value_count> symbols_;
};
