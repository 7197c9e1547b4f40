/*
 * Sorts the output of yt-dlp and ffmpeg into log entries with a level, then filters and prints
 * them. A line is trimmed, read by the rules of its program and stored without its secrets; if no
 * text is left, it is dropped. One table, indexed by the number of the level, serves both the
 * reading of ffmpeg's level names and the printing, so its order matters to both.
 */
#include "engine/diagnosis/raw_log.h"

#include "core/log/secrets.h"
#include "core/types/enum_names.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct Level {
    const char *text;
    const char *tag;
    QLatin1StringView ffmpeg_name = {};
};
// In the order of the enumeration.
constexpr Level levels[] = {
    {"-------: ", "[-----]   "},
    {"TRACE  : ", "[TRACE]   ", "trace"_L1},
    {"DEBUG  : ", "[DEBUG]   ", "debug"_L1},
    {"VERBOSE: ", "[VERBOSE] ", "verbose"_L1},
    {"INFO   : ", "[INFO]    ", "info"_L1},
    {"WARNING: ", "[WARNING] ", "warning"_L1},
    {"ERROR  : ", "[ERROR]   ", "error"_L1},
    {"FATAL  : ", "[FATAL]   ", "fatal"_L1},
    {"PANIC  : ", "[PANIC]   ", "panic"_L1},
};
// Catches a new level without a row here, but not rows in the wrong order.
static_assert(std::size(levels) == enum_size<elog_level>);

struct Message {
    elog_level level = log_level_info;
    QString text = {};
    bool is_bug = false;
};

// Cuts off the request to report an issue first, and takes a line that got shorter by it for a
// bug. Then the start decides: "ERROR: x" becomes an error with the text "x", while "ValueError:
// x" is matched by looking ahead, with a length of 0, and so keeps its name.
Message ydl_message(const QString &line)
{
    // Its complaint about a command line is one, too, and an exception that it did not expect. Where it gives
    // up a file or a piece, a carriage return parts "ERROR:" from the message.
    static const QRegularExpression error(
        uR"(^(?:ERROR:(?: |$)|[\w.-]+: error: |)"
        uR"((?=[\w.]+(?:Error|Exception): |\[download\] Got error: (?!.* Retrying ))))"_s);
    static const QRegularExpression bug_report(u";? *please report this issue on  .*"_s);
    const QString text = QString(line).remove(bug_report);
    const bool is_bug = text.size() < line.size();
    // A lone "ERROR:" leaves an empty text, which classify_output_lines drops.
    if (const QRegularExpressionMatch match = error.match(text); match.hasMatch())
        return {log_level_error, text.sliced(match.capturedLength()), is_bug};

    constexpr auto warning = "WARNING: "_L1;
    if (!text.startsWith(warning))
        return {log_level_info, text, is_bug};
    // yt-dlp may go on after such a warning, but it is kept as an error so that the diagnosis,
    // which looks at errors first, sees it.
    const bool tells_error = text.contains("ERROR"_L1) || text.contains("HTTP Error"_L1);
    return {tells_error ? log_level_error : log_level_warning, text.sliced(warning.size()), is_bug};
}

// "[hls @ 0x5572fd5ea780] [info] Opening ..."
Message ffmpeg_message(const QString &line)
{
    static const QRegularExpression tagged(uR"(^((?:\[[^\]]+ @ 0x\w+\] )*)\[(\w+)\] ?(.*))"_s,
                                           QRegularExpression::DotMatchesEverythingOption);
    const QRegularExpressionMatch match = tagged.match(line);
    // Without a match the name is empty and finds the first row, which has no name either. So the
    // match itself has to be tested, too.
    const auto *known = std::ranges::find(levels, match.captured(2), &Level::ffmpeg_name);
    if (!match.hasMatch() || known == std::end(levels))
        return {log_level_info, line};

    // One of its parts may find fault with the media, and ffmpeg goes on. Where it can't, it says so itself,
    // and ffmpeg 7 in the name of the output.
    const QString text = match.captured(1) + match.captured(3);
    const bool is_of_part = !match.captured(1).isEmpty() && !text.startsWith("[out#"_L1);
    const bool goes_on = is_of_part || text.startsWith("Error while decoding"_L1);
    const auto level = elog_level(known - levels);
    // The index of the row is the level: "[hls @ 0x5] [error] x" finds 6 and is lowered to 5, a
    // warning, while "[out#0 @ 0x5] [error] x" stays at 6. Levels below a warning remain as they
    // are.
    return {goes_on ? std::min(level, log_level_warning) : level, text};
}

} // namespace

QList<TrawLogEntry> classify_output_lines(const QStringList &lines, elog_source source, bool from_stderr,
                                          eydl_state state, qint64 timestamp)
{
    QList<TrawLogEntry> entries;
    for (const QString &line : lines) {
        const QString trimmed = line.trimmed();
        const auto [level, text, is_bug] =
            source == source_ffmpeg ? ffmpeg_message(trimmed) : ydl_message(trimmed);
        if (!text.isEmpty())
            entries += TrawLogEntry{.level = level,
                                    .state = state,
                                    .source = source,
                                    .timestamp = timestamp,
                                    .txt = without_secrets(text),
                                    .from_stderr = from_stderr,
                                    .is_bug = is_bug};
    }
    return entries;
}

// Works on its own copy of the list. With both sources named and no level, nothing passes, and the
// result is empty.
QList<TrawLogEntry> filter_raw_log(QList<TrawLogEntry> raw_log, EnumSet<elog_level> levels,
                                   EnumSet<elog_source> sources)
{
    const bool names_both = sources.contains(source_ydl) && sources.contains(source_ffmpeg);
    const bool takes_any_level = levels == EnumSet<elog_level>() && !names_both;
    const bool takes_any_source = sources == EnumSet<elog_source>();
    raw_log.removeIf([&](const TrawLogEntry &entry) {
        return !(takes_any_level || levels.contains(entry.level)) ||
               !(takes_any_source || sources.contains(entry.source));
    });
    return raw_log;
}

QString rawlog_entry_text(const TrawLogEntry &entry)
{
    return QLatin1StringView(levels[int(entry.level)].text) + entry.txt;
}

// Has no line end; rawlog_file adds it.
QByteArray rawlog_entry_line(const TrawLogEntry &entry)
{
    return '[' + QByteArray::number(entry.timestamp) + ']' + levels[int(entry.level)].tag +
           entry.txt.toUtf8();
}

QByteArray rawlog_file(const QStringList &command_line, const QList<TrawLogEntry> &raw_log)
{
    // The arguments stand one a line. Secrets are taken out here for them alone, since
    // classify_output_lines has done it for its entries.
    QByteArray text = "command line:\n" + without_secrets(command_line.join(u'\n')).toUtf8() + "\nraw log:\n";
    for (const TrawLogEntry &entry : raw_log)
        text += rawlog_entry_line(entry) + '\n';
    return text;
}
