#include "core/os/ipc/remote_operation.h"

#include "core/locale/translation.h"

#include <QUuid>

#include <algorithm>

using namespace Qt::StringLiterals;

bool TRemoteOpRecord::start_op(qint64 min, qint64 max, THRTimeStamp now)
{
    if (started)
        return false;
    started = true;
    uid = QUuid::createUuid().toString();
    error = 11; // no result yet
    min_value = cur_value = min;
    max_value = max;
    start_ticks = now.Ticks;
    return true;
}

bool TRemoteOpRecord::stop_op(quint32 err_code)
{
    if (completed)
        return false;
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
    if (!paused || completed)
        return false;
    paused = false;
    return true;
}

bool TRemoteOpRecord::user_cancel()
{
    if (!is_running())
        return false;
    user_cancelled = true;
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

double TRemoteOpRecord::cur_normalized() const
{
    if (min_value >= max_value)
        return 0;
    const double length = double(max_value) - double(min_value);
    return std::clamp((double(cur_value) - double(min_value)) / length, 0.0, 1.0);
}

THRTimeStamp TRemoteOpRecord::Elapsed(THRTimeStamp now) const
{
    return is_running() ? now - THRTimeStamp{start_ticks} : THRTimeStamp{};
}

std::optional<THRTimeStamp> TRemoteOpRecord::Remaining(THRTimeStamp now) const
{
    const double done = cur_normalized();
    if (!is_running() || done == 0)
        return std::nullopt;
    return THRTimeStamp::InitSeconds(Elapsed(now).AsSeconds() * (1 - done) / done);
}

QString TRemoteOpRecord::description() const
{
    if (!started)
        return translate_fmt(u"%s waiting to start"_s, {op_name});
    if (completed)
        return translate_fmt(u"%s completed with error code %d"_s, {op_name, error});
    if (min_value >= max_value)
        return translate_fmt(u"%s in progress..."_s, {op_name});
    return translate_fmt(u"%s: working %.2f%%"_s, {op_name, cur_normalized() * 100});
}
