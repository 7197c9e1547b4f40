/*
 * Keeps the state of a long operation and turns it into JSON and back. An operation goes from
 * started to completed and may be paused in between; a step that doesn't apply leaves the record
 * alone and returns false. Progress and times aren't stored as such but worked out on request from
 * the range of values and from the clock's ticks.
 */
#include "core/os/ipc/remote_op_record.h"

#include "core/locale/translation.h"
#include "core/text/ascii_json.h"
#include "core/types/plain_json.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace Qt::StringLiterals;

QString flag_text(bool value)
{
    return value ? u"-1"_s : u"0"_s;
}

bool TRemoteOpRecord::start_op(qint64 min, qint64 max, THRTimeStamp now)
{
    if (started)
        return false;
    started = true;
    user_cancelled = LongBool::False;
    error = 11; // no result yet
    min_value = cur_value = min;
    max_value = max;
    // The fields not named here become 0, so a total left from before doesn't count.
    Chrono = {.start = now.Ticks, .running = 1};
    return true;
}

bool TRemoteOpRecord::stop_op(quint32 err_code, THRTimeStamp now)
{
    if (completed)
        return false;
    // Has to come before running is cleared, because Elapsed gives zero for a clock that doesn't
    // run.
    Chrono.total = Elapsed(now).Ticks;
    Chrono.running = 0;
    // An operation can fail before it starts. It then counts as started too, so that start_op
    // refuses it afterwards.
    started = completed = true;
    error = err_code;
    return true;
}

bool TRemoteOpRecord::pause()
{
    if (!pausable || paused || completed)
        return false;
    paused = true;
    return true;
}

bool TRemoteOpRecord::resume()
{
    if (!pausable || !paused || completed)
        return false;
    paused = false;
    return true;
}

bool TRemoteOpRecord::user_cancel()
{
    if (!is_running())
        return false;
    user_cancelled = LongBool::True;
    // A performer that waits for the end of the pause can now go on and notice the cancel.
    paused = false;
    return true;
}

QString TRemoteOpRecord::Getparams(const QString &name) const
{
    const auto found = std::ranges::find(parameters, name, &TRemoteParameter::key);
    return found == parameters.end() ? QString() : found->value;
}

void TRemoteOpRecord::Setparams(const QString &name, const QString &value)
{
    const auto found = std::ranges::find(parameters, name, &TRemoteParameter::key);
    if (found == parameters.end())
        parameters.append({name, value});
    else
        found->value = value;
}

bool TRemoteOpRecord::Getparams_asbool(const QString &name) const
{
    const QString value = Getparams(name);
    // Text that isn't a number converts to 0, so "-1", "0.5" and "TRUE" mean yes, while "0", "yes"
    // and a missing parameter mean no.
    return value.toDouble() != 0 || value.compare("True"_L1, Qt::CaseInsensitive) == 0;
}

void TRemoteOpRecord::Setparams_asbool(const QString &name, bool value)
{
    Setparams(name, flag_text(value));
}

// Merges the list into the parameters: a known key gets the new value, a new one goes to the end,
// and keys that the list lacks stay.
void TRemoteOpRecord::SetParamlist(const QList<TRemoteParameter> &list)
{
    for (const auto &[key, value] : list)
        Setparams(key, value);
}

// With the prefix "copy." the key "copy.size" comes back as "size". An empty prefix gives the
// whole list.
QList<TRemoteParameter> TRemoteOpRecord::GetParamList(const QString &key_prefix) const
{
    QList<TRemoteParameter> list;
    for (const auto &[key, value] : parameters)
        if (key.startsWith(key_prefix))
            list.append({key.sliced(key_prefix.size()), value});
    return list;
}

double TRemoteOpRecord::cur_normalized() const
{
    if (!have_progress())
        return 0;
    // Converted before the subtraction, since the difference of two qint64 can overflow. From 100
    // to 300, a current value of 150 gives 50 / 200 = 0.25.
    const double length = double(max_value) - double(min_value);
    return std::clamp((double(cur_value) - double(min_value)) / length, 0.0, 1.0);
}

void TRemoteOpRecord::set_cur_normalized(double share)
{
    // The way back from a share to a value: from 100 to 300, a share of 0.25 gives 100 + 200 *
    // 0.25 = 150. A share above 1 ends at the maximum, one below 0 at the minimum.
    const long double length = static_cast<long double>(max_value) - min_value;
    cur_value = std::llrint(min_value + length * std::clamp(share, 0.0, 1.0));
}

qint64 TRemoteOpRecord::get_progress_normalized(qint64 max_val) const
{
    return std::llrint(static_cast<long double>(max_val) * cur_normalized());
}

THRTimeStamp TRemoteOpRecord::Elapsed(THRTimeStamp now) const
{
    return Chrono.running ? THRTimeStamp{Chrono.total} + (now - THRTimeStamp{Chrono.start}) : THRTimeStamp{};
}

std::optional<THRTimeStamp> TRemoteOpRecord::Remaining(THRTimeStamp now) const
{
    // Assumes that the rest goes as fast as what is done: 10 seconds for a share of 0.25 leave 10
    // * 0.75 / 0.25 = 30 seconds. A share of 0 would divide by zero, hence no answer then.
    const double done = cur_normalized();
    if (!Chrono.running || done == 0)
        return std::nullopt;
    return THRTimeStamp::InitSeconds(Elapsed(now).AsSeconds() * (1 - done) / done);
}

QString TRemoteOpRecord::description() const
{
    if (!started)
        return translate_fmt(u"%s waiting to start"_s, {op_name});
    if (completed)
        return translate_fmt(u"%s completed with error code %d"_s, {op_name, error});
    if (!have_progress())
        return translate_fmt(u"%s in progress..."_s, {op_name});
    return translate_fmt(u"%s: working %.2f%%"_s, {op_name, cur_normalized() * 100});
}

QString TRemoteOpRecord::report() const
{
    // Strips blanks and control characters, line ends among them, from both ends of a report, so
    // that each one ends in exactly one line break. Those in its middle stay.
    static const QRegularExpression margins(uR"(\A[\x00- ]+|[\x00- ]+\z)"_s);
    QString text;
    for (QString line : reports)
        text += line.remove(margins) + "\r\n"_L1;
    return text;
}

QByteArray TRemoteOpRecord::JSONencode() const
{
    QJsonObject json = fields_as_json(*this);
    // Keys and values take turns in one flat array: a=1 and b=2 become ["a","1","b","2"].
    QStringList pairs;
    for (const auto &[key, value] : parameters)
        pairs << key << value;
    json["parameters"_L1] = QJsonArray::fromStringList(pairs);
    // The chrono goes out as the raw 24 bytes of its struct, in the byte order of the machine,
    // which makes 48 hexadecimal digits. Any change to TRemoteChrono changes this format.
    const QByteArray chrono(reinterpret_cast<const char *>(&Chrono), sizeof(Chrono));
    json.remove("Chrono"_L1);
    json["chrono"_L1] = QString::fromLatin1(chrono.toHex().toUpper());
    json["user_cancelled"_L1] = is_cancelled();
    return ascii_json(json);
}

std::optional<TRemoteOpRecord> TRemoteOpRecord::JSONdecode(const QByteArray &text)
{
    const QJsonDocument json = QJsonDocument::fromJson(text);
    if (!json.isObject())
        return std::nullopt;
    TRemoteOpRecord record;
    read_fields(json.object(), record);
    // The pairs below are to be the only parameters, whatever read_fields has put there.
    record.parameters.clear();
    const QStringList pairs = json["parameters"_L1].toVariant().toStringList();
    // A key at the end without a value is dropped.
    for (qsizetype at = 0; at + 1 < pairs.size(); at += 2)
        record.parameters.append({pairs[at], pairs[at + 1]});
    // Takes whole bytes from the beginning, 24 at most, so the copy below can't run past the
    // struct: "0A1" gives the single byte 0A. What is lacking is filled up with zeros, and a
    // missing text gives a chrono of zeros.
    static const QRegularExpression whole_bytes(u"^([[:xdigit:]]{2}){0,24}"_s);
    const QByteArray chrono =
        QByteArray::fromHex(whole_bytes.match(json["chrono"_L1].toString()).captured().toLatin1());
    std::memcpy(static_cast<void *>(&record.Chrono),
                chrono.leftJustified(sizeof(TRemoteChrono), 0).constData(), sizeof(TRemoteChrono));
    record.user_cancelled = json["user_cancelled"_L1].toBool() ? LongBool::True : LongBool::False;
    return record;
}
