#pragma once

#include "core/log/log_event.h"

#include <QSet>

// A text whose placeholders tell of one event: {time}, {type}, {text} and 32 more. With use_width, values are
// padded to the width of their column.
QString preprocess(const TLogEvent &event, QStringView format, bool use_width,
                   QStringView line_separator = u"\n");

struct LogStyle {
    QStringView header;   // in front of each event
    int group_indent = 0; // how far a group's events stand to the right of it
    bool translated = false;
};
inline constexpr LogStyle text_log_style{u"{time} {type}", 4};

QString print_line(const TLogEvent &event, const LogStyle &style = text_log_style);
// With all that stands in it, but without what is among `printed`, which it adds to.
QString print(const TLogEvent &event, const LogStyle &style = text_log_style,
              QSet<quint32> *printed = nullptr);
// The same, but only the events of one category.
QString print_category(const TLogEvent &event, const QString &category,
                       const LogStyle &style = text_log_style);
