#pragma once

#include <QDeadlineTimer>
#include <QStringList>

#include <boost/describe/class.hpp>

#include <optional>

// A list that was read a moment ago has nothing new to tell.
inline constexpr std::chrono::minutes list_is_new{1};

// What was tried for a download that fails. `choose_retry` finds a way in it that is left.
struct Tried {
    // What the site wants, as has turned out. Each later run has it.
    QStringList extra_params = {}; // for yt-dlp
    bool asks_for_basic = false;   // the login, as HTTP itself has it

    // Since the download last worked.
    int restarts = 0;              // the jobs that the user or we began anew
    QDeadlineTimer list_rest = {}; // before its list is read once more

    // In the present step: whatever comes after that may try all of it again.
    int runs = 0;                             // the last ones, all alike
    int idle_runs = 0;                        // those that brought nothing new of the media
    int waits = 0;                            // for other downloads from that site
    std::optional<QDeadlineTimer> limit = {}; // of requests: its end is awaited, but not for ever
    bool page = false;                        // is asked in place of its document
    bool list = false;                        // was asked for a newer address
    bool browser = false;                     // was asked for its cookies

    void end_step(bool has_worked)
    {
        *this = {extra_params, asks_for_basic, has_worked ? 0 : restarts, list_rest};
    }
};
BOOST_DESCRIBE_STRUCT(Tried, (), (extra_params, asks_for_basic)) // what is stored
