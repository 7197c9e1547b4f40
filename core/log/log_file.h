#pragma once

#include "core/log/log_group.h"

// Whole logs as files. Only the user may read what is written.

enum class LogFormat { binary, json };
bool SaveToFile(const TLogGroup &log, const QString &target_path, LogFormat format);

struct LoadedLog {
    LogGroupPtr root = {};
    bool is_whole = true; // else it is cut or damaged, and holds what stands before that place
    bool is_too_large = false;
};

// A binary, JSON or text log of ours; no root for any other file, of which only the start is read.
LoadedLog LoadFromFile(const QString &filename);
LoadedLog LoadFromData(QByteArrayView content, const QString &name);

// A JSON list of the files that events up to this kind name. Gives the number of all events that name one,
// -1 where the list can't be written; without any there is no list.
int write_external_filelist(const TLogGroup &log, const QString &target_path, Tlog_kind kind);
