#pragma once

#include "core/log/text_log_file.h"

// The text log of one run of the program, made first in `main` and gone last. It also takes in what Qt and
// the rooms below report with qWarning.
class LogSession {
public:
    // "Fetchora6.log" becomes Fetchora6.20261215.013535.123.log in the user's folder for logs. Without a name
    // it takes the program's.
    explicit LogSession(const QString &name, QStringConverter::Encoding encoding = QStringConverter::Utf8);
    ~LogSession();
    Q_DISABLE_COPY_MOVE(LogSession)

    const QString &file_name() const { return file_name_; }

private:
    const QString file_name_;
    const TextLogFile file_;
};
