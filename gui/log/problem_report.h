#pragma once

#include "core/log/log_group.h"

class Tvideo_downloader;

// What a user hands on when something went wrong. It holds no secrets.

// A page that describes a failed download; empty for any other, and for none.
QString generate_report_question(const Tvideo_downloader *download);

struct SavedReport {
    QStringList files;
    QStringList arguments; // that tell the report tool of them
};
// Writes the log, the list of the files that it names and the question, if there is one, beside the text log.
// What can't be written is left out. Any thread may do it.
SavedReport save_report(const TLogGroup &log, const QString &log_file_name, const QString &question);
