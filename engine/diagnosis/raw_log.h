#pragma once

#include "engine/model/download_state.h"

#include <QList>
#include <QStringList>

// What yt-dlp and ffmpeg say while they work on a download, kept for people and for the diagnosis.

BOOST_DEFINE_FIXED_ENUM_CLASS(elog_level, quint8, log_level_unspecified, log_level_trace, log_level_debug,
                              log_level_verbose, log_level_info, log_level_warning, log_level_error,
                              log_level_fatal, log_level_panic)
using enum elog_level;

BOOST_DEFINE_FIXED_ENUM_CLASS(elog_source, quint8, source_ydl, source_ffmpeg)
using enum elog_source;

struct TrawLogEntry {
    elog_level level = log_level_unspecified;
    eydl_state state = yst_ready; // the phase of the job that said it
    elog_source source = source_ydl;
    qint64 timestamp = 0; // monotonic, nanoseconds
    QString txt = {};     // without secrets
    bool from_stderr = false;
    bool is_bug = false; // as yt-dlp takes it, and wants to be told of it
};

inline bool is_error(const TrawLogEntry &entry)
{
    return entry.level >= log_level_error;
}

// The lines that are no progress reports, as entries with their levels. Empty ones are left out.
QList<TrawLogEntry> classify_output_lines(const QStringList &lines, elog_source source, bool from_stderr,
                                          eydl_state state, qint64 timestamp);

// One source narrows the entries to it. No level stands for all, unless both sources are named.
QList<TrawLogEntry> filter_raw_log(QList<TrawLogEntry> raw_log, EnumSet<elog_level> levels,
                                   EnumSet<elog_source> sources);

QString rawlog_entry_text(const TrawLogEntry &entry);    // for people: "WARNING: ..."
QByteArray rawlog_entry_line(const TrawLogEntry &entry); // for the file: "[12][WARNING] ..."

// The content of a ".rawlog" file. Secrets in the command line are hidden.
QByteArray rawlog_file(const QStringList &command_line, const QList<TrawLogEntry> &raw_log);
