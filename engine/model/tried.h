#pragma once

#include <QStringList>

#include <boost/describe/class.hpp>

// What was tried for a download that fails.
struct Tried {
    // What the site wants, as has turned out. Each later run has it.
    QStringList extra_params = {}; // for yt-dlp
    bool asks_for_basic = false;   // the login, as HTTP itself has it
};
BOOST_DESCRIBE_STRUCT(Tried, (), (extra_params, asks_for_basic)) // what is stored
