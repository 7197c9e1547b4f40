#pragma once

#include "core/log/log_event.h"

#include <QVariantMap>

// More ways to fill an event before it is logged.

// In place of its texts: each line that isn't blank, without its indentation.
void setTextRemoveIndent(TLogEvent &event, const QString &text);
// A line for each key. Of lists and maps only the size is told.
void add_dictionary(TLogEvent &event, const QVariantMap &dictionary);

// What a processor reports of a fault. Two are compared by their codes.
struct TExceptionRecord {
    quint32 code = 0;
    quint32 flags = 0;
    quintptr address = 0;
    quint32 parameter_count = 0;

    bool operator==(const TExceptionRecord &other) const { return code == other.code; }
    auto operator<=>(const TExceptionRecord &other) const { return code <=> other.code; }
};
QString exception_record_text(const TExceptionRecord &record);
