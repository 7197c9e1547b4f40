#pragma once

#include "core/time/time_stamp.h"

#include <QStringList>

#include <boost/describe/class.hpp>

#include <optional>

struct TRemoteParameter {
    QString key;
    QString value;
};
BOOST_DESCRIBE_STRUCT(TRemoteParameter, (), (key, value))

// A long operation that one program runs and another one watches. The first keeps the record and sends it, as
// save_record_to_stream() writes it; the other one only reads.
struct TRemoteOpRecord {
    QString uid; // made by start_op
    QString op_name;
    QString source;
    QString target;
    QStringList reports;
    QList<TRemoteParameter> parameters;
    quint32 error = 0;
    qint64 min_value = 0;
    qint64 cur_value = 0;
    qint64 max_value = 0;
    qint64 start_ticks = 0; // of THRTimeStamp, whose clock all programs share
    bool user_cancelled = false;
    bool pausable = false;
    bool started = false;
    bool paused = false;
    bool completed = false;

    // False when it changes nothing.
    bool start_op(qint64 min, qint64 max, THRTimeStamp now = THRTimeStamp::Now());
    bool stop_op(quint32 err_code); // the first code counts
    bool pause();
    bool resume();
    bool user_cancel(); // the operation itself has to notice, and to stop

    QString Getparams(const QString &name) const; // empty without such a parameter
    void Setparams(const QString &name, const QString &value);

    bool is_running() const { return started && !completed; }
    double cur_normalized() const; // from 0 to 1
    THRTimeStamp Elapsed(THRTimeStamp now = THRTimeStamp::Now()) const;
    // Nothing until some progress was made.
    std::optional<THRTimeStamp> Remaining(THRTimeStamp now = THRTimeStamp::Now()) const;
    QString description() const; // "Copy: working 12.50%"
};
BOOST_DESCRIBE_STRUCT(TRemoteOpRecord, (),
                      (uid, op_name, source, target, reports, parameters, error, min_value, cur_value,
                       max_value, start_ticks, user_cancelled, pausable, started, paused, completed))
