#pragma once

#include "gui/theme/theme.h"

#include <QTimer>
#include <QWidget>

class ElidedLabel;
class QLabel;

// The line at the lower edge: what has just happened, what the control under the pointer does, or else what
// the program is at.
class StatusLine : public QWidget {
public:
    StatusLine();

    enum class Kind : quint8 { info, warning, error };
    void show_message(const QString &text, Kind kind = Kind::info); // for some seconds; none ends the last
    void show_hint(const QString &text);                            // until there is an empty one
    void set_work(const QString &text);

private:
    void refresh();

    QLabel *const icon_;
    ElidedLabel *const text_;
    QString message_;
    Kind kind_ = Kind::info;
    QTimer message_time_;
    QString hint_;
    QString work_;
};
