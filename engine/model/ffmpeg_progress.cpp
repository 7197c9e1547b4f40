/*
 * Reads the status lines of ffmpeg into a record and turns its values into seconds, bytes, kbit/s
 * and text. parse_ffmpeg_progress() cuts a line into names and values, and read_value() hands each
 * known one to the reader for its type. Numbers keep their printed units until a method converts
 * them. The percentage needs the duration of the media, which learn_duration() can take from an
 * earlier line, so that has to see the output first.
 */
#include "engine/model/ffmpeg_progress.h"

#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/time/time_stamp.h"

#include <QRegularExpression>
#include <QStringList>

#include <span>

using namespace Qt::StringLiterals;

namespace {

// Text that is no number leaves the value as it was, so "not told" stays distinct from 0.
void read_number(QStringView text, std::optional<int> &value)
{
    bool is_number = false;
    if (const int number = text.toInt(&is_number); is_number)
        value = number;
}

void read_number(QStringView text, std::optional<double> &value)
{
    bool is_number = false;
    if (const double number = text.toDouble(&is_number); is_number)
        value = number;
}

// "209.7kbits/s" is 209.7 and "kbits/s".
void read_measure(QStringView text, std::optional<double> &value, QString &unit)
{
    // Walks back from the end over letters and slashes. "N/A" consists of nothing else: the number
    // stays unset and the unit becomes "N/A".
    qsizetype end = text.size();
    while (end > 0 && (text[end - 1].isLetter() || text[end - 1] == u'/'))
        --end;
    read_number(text.first(end), value);
    unit = text.sliced(end).toString();
}

// A name that is not known here is passed over, and the reading of the line goes on.
void read_value(QStringView name, QStringView value, Tffmpeg_conversion_progress &progress)
{
    // Takes the "x" behind the speed, which nobody needs.
    QString factor;
    if (name == "frame"_L1)
        read_number(value, progress.frame);
    else if (name == "fps"_L1)
        read_number(value, progress.fps);
    else if (name == "q"_L1)
        read_number(value, progress.q);
    else if (name == "size"_L1)
        read_measure(value, progress.Lsize, progress.Lsize_unit);
    else if (name == "time"_L1)
        progress.time = value.toString();
    else if (name == "bitrate"_L1)
        read_measure(value, progress.bitrate, progress.bitrate_unit);
    else if (name == "speed"_L1)
        read_measure(value, progress.speed, factor); // "1.5x"
    else if (name == "dup"_L1)
        read_number(value, progress.dup);
    else if (name == "drop"_L1)
        read_number(value, progress.drop);
}

struct Unit {
    QLatin1StringView name;
    double factor;
};
// Powers of 1024, also for "kB": "1024kB" makes 1,048,576 bytes.
constexpr Unit size_units[] = {
    {"kB"_L1, 0x1p10}, {"KiB"_L1, 0x1p10}, {"MB"_L1, 0x1p20}, {"GB"_L1, 0x1p30}, {"TB"_L1, 0x1p40}};
// Factors to kbit/s, with eight bits to a byte: 2 mbytes/s are 16,000.
constexpr Unit rate_units[] = {{"kbits/s"_L1, 1},  {"mbits/s"_L1, 1e3},  {"gbits/s"_L1, 1e6},
                               {"kbytes/s"_L1, 8}, {"mbytes/s"_L1, 8e3}, {"gbytes/s"_L1, 8e6}};

// The comparison heeds capitals. A unit that is not in the table, or an empty one, gets the factor
// in "other".
double factor_of(const QString &unit, std::span<const Unit> units, double other)
{
    for (const Unit &known : units)
        if (unit == known.name)
            return known.factor;
    return other;
}

} // namespace

std::optional<double> Tffmpeg_conversion_progress::time_seconds() const
{
    // Before the first frame, ffmpeg may print a position far below zero.
    if (!time || time->startsWith(u'-'))
        return std::nullopt;
    // A position that can't be read gives no value instead of 0, so no percentage is made of it.
    const std::optional<THRTimeStamp> position = THRTimeStamp::Create(*time);
    return position ? std::optional(position->AsSeconds()) : std::nullopt;
}

qint64 Tffmpeg_conversion_progress::size_byte() const
{
    // Without a known unit the number counts as bytes; without a number the result is 0.
    return qRound64(Lsize.value_or(0) * factor_of(Lsize_unit, size_units, 1));
}

int Tffmpeg_conversion_progress::bitrate_kbps() const
{
    // Any other unit is taken for bits per second: 5000 of them give 5.
    return qRound(bitrate.value_or(0) * factor_of(bitrate_unit, rate_units, 0.001));
}

QString Tffmpeg_conversion_progress::progress_text() const
{
    // A value that is missing leaves no gap, as its part is not added at all.
    QStringList parts;
    if (frame)
        parts += translate_fmt(u"frame=%s"_s, {QString::number(*frame)});
    if (time)
        parts += translate_fmt(u"time=%s"_s, {*time});
    if (bitrate)
        parts += translate_fmt(u"bitrate=%.1f%s"_s, {*bitrate, bitrate_unit});
    if (speed)
        parts += translate_fmt(u"speed=%.2f"_s, {*speed});
    if (remaining_sec)
        parts += translate_fmt(u"Encoding time left=%s"_s,
                               {get_international().user_default().build_duration_string(*remaining_sec)});
    return parts.join("  "_L1);
}

Tffmpeg_conversion_progress parse_ffmpeg_progress(QStringView line, double duration)
{
    Tffmpeg_conversion_progress progress;
    // One of these has to be in the line, or other output with an equals sign would be read as
    // progress.
    if (!line.contains("frame="_L1) && !line.contains("time="_L1))
        return progress;
    // Runs of blanks become one, so that padding can't make empty pieces.
    const QStringList pieces = line.toString().simplified().split(u' ');
    if (pieces.size() < 2)
        return progress;
    // The line may have a log level in front, which has no equals sign and would end the loop at
    // once.
    qsizetype next = pieces.first() == "[info]"_L1 ? 1 : 0;
    while (next < pieces.size()) {
        const QStringView piece = pieces[next++];
        const qsizetype equals = piece.indexOf(u'=');
        // The first piece without a name and an equals sign ends the reading; what was read before
        // it stays.
        if (equals <= 0)
            break;
        QStringView value = piece.sliced(equals + 1);
        if (value.isEmpty()) { // padded with blanks
            if (next == pieces.size())
                break;
            // "frame=  100" comes as "frame=" and "100", so the value is the next piece, which is
            // used up here.
            value = pieces[next++];
        }
        read_value(piece.first(equals), value, progress);
    }
    // 30 seconds of 120 give 25. A position past the end stays at 100, and without a duration the
    // percentage is unset.
    if (const std::optional<double> position = progress.time_seconds(); position && duration > 0)
        progress.percent = qBound(0.0, *position * 100 / duration, 100.0);
    return progress;
}

void learn_duration(const QString &line, double &duration)
{
    // The comma has to follow the time, so "Duration: N/A," doesn't match.
    static const QRegularExpression told(uR"(\s*Duration: \s*(\d{2,4}:\d{2,3}:\d{2,3}(?:\.\d{2,4})?),)"_s);
    // The first duration found stays, also when further inputs tell theirs. "00:01:30.50" gives
    // 90.5; a time that can't be read leaves 0, and a later line may still fill it.
    if (const QRegularExpressionMatch match = told.match(line); match.hasMatch() && duration <= 0)
        duration = Tffmpeg_conversion_progress{.time = match.captured(1)}.time_seconds().value_or(0);
}
