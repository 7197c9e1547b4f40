#pragma once

#include "core/time/time_stamp.h"

#include <QStringList>

#include <boost/describe.hpp>

#include <optional>

// The records here go to other programs, so the order and the sizes of their fields are fixed.

struct TRemoteParameter {
    QString key;
    QString value;

    bool operator==(const TRemoteParameter &) const = default;
};
BOOST_DESCRIBE_STRUCT(TRemoteParameter, (), (key, value))

struct TRemoteLogEntry {
    qint64 uid = 0;
    qint64 timestamp = 0;
    qint64 flags = 0;
    qint32 code = 0;
    qint32 tag = 0;
    QString text = {};
    QStringList values = {};

    bool operator==(const TRemoteLogEntry &) const = default;
};
BOOST_DESCRIBE_STRUCT(TRemoteLogEntry, (), (uid, timestamp, flags, code, tag, text, values))

// Ticks of THRTimeStamp, whose clock all programs share.
struct TRemoteChrono {
    qint64 start = 0;
    qint64 total = 0;
    quint32 running = 0;
    quint32 reserved = 0;

    bool operator==(const TRemoteChrono &) const = default;
};
BOOST_DESCRIBE_STRUCT(TRemoteChrono, (), (start, total, running, reserved))

enum class LongBool : quint32 { False = 0, True = 0xFFFFFFFF };
BOOST_DESCRIBE_ENUM(LongBool, False, True)

// The state of a long operation that one program runs and another one watches.
struct TRemoteOpRecord {
    QString uid;
    QString op_name;
    QString source;
    QString target;
    QStringList reports;
    QList<TRemoteParameter> parameters;
    qint64 tag = 0;
    quint32 error = 0;
    qint64 min_value = 0;
    qint64 cur_value = 0;
    qint64 max_value = 0;
    TRemoteChrono Chrono;
    LongBool user_cancelled = LongBool::False;
    bool pausable = false;
    bool cancelable = false;
    bool started = false;
    bool paused = false;
    bool completed = false;
    QList<TRemoteLogEntry> log;

    bool operator==(const TRemoteOpRecord &) const = default;

    // False when it changes nothing.
    bool start_op(qint64 min, qint64 max, THRTimeStamp now = THRTimeStamp::Now());
    bool stop_op(quint32 err_code, THRTimeStamp now = THRTimeStamp::Now()); // the first code counts
    bool pause();
    bool resume();
    bool user_cancel(); // the operation itself has to notice, and to stop

    QString Getparams(const QString &name) const; // empty without such a parameter
    void Setparams(const QString &name, const QString &value);
    bool Getparams_asbool(const QString &name) const;
    void Setparams_asbool(const QString &name, bool value);
    void SetParamlist(const QList<TRemoteParameter> &list);
    // Those whose keys begin so, without that beginning.
    QList<TRemoteParameter> GetParamList(const QString &key_prefix = {}) const;

    bool is_running() const { return started && !completed; }
    bool is_cancelled() const { return user_cancelled != LongBool::False; }
    bool have_progress() const { return min_value < max_value; }
    double cur_normalized() const; // from 0 to 1
    void set_cur_normalized(double share);
    qint64 get_progress_normalized(qint64 max_val) const; // from 0 to that
    THRTimeStamp Elapsed(THRTimeStamp now = THRTimeStamp::Now()) const;
    // Nothing until some progress was made.
    std::optional<THRTimeStamp> Remaining(THRTimeStamp now = THRTimeStamp::Now()) const;
    QString description() const; // "Copy: working 12.50%"
    QString report() const;      // all its lines

    QByteArray JSONencode() const;
    static std::optional<TRemoteOpRecord> JSONdecode(const QByteArray &text);
};
BOOST_DESCRIBE_STRUCT(TRemoteOpRecord, (),
                      (uid, op_name, source, target, reports, parameters, tag, error, min_value, cur_value,
                       max_value, Chrono, user_cancelled, pausable, cancelable, started, paused, completed,
                       log))

// How a parameter says yes or no.
QString flag_text(bool value);
