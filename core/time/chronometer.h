#pragma once

#include "core/time/time_stamp.h"

// A stopwatch that can be stopped and started again. Logs store its three fields.
struct THRChrono {
    THRTimeStamp start_time; // of the run that goes on
    THRTimeStamp total_time; // of the runs that ended
    bool running = false;

    void start(THRTimeStamp now = THRTimeStamp::Now()); // changes nothing while it runs
    void restart(THRTimeStamp now = THRTimeStamp::Now()) { *this = {now, {}, true}; }
    THRTimeStamp stop(THRTimeStamp now = THRTimeStamp::Now()); // the new total; 0 when it did not run
    // Adds the run that ends to the other's total too.
    void stop(THRChrono &other, THRTimeStamp now = THRTimeStamp::Now());
    THRTimeStamp Elapsed(THRTimeStamp now = THRTimeStamp::Now()) const;

    // How long the task still takes, and when it ends, at the speed it had so far; Max() when unknown.
    THRTimeStamp Remaining(double completion_percent, THRTimeStamp now = THRTimeStamp::Now()) const;
    THRTimeStamp ETA(double completion_percent, THRTimeStamp now = THRTimeStamp::Now()) const;
};
