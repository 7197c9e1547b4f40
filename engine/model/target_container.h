#pragma once

#include <QStringList>

#include <boost/describe/enum.hpp>

// The container that a download is to end in. The names stand in stored files.
enum class etarget_container : quint8 {
    tgc_remux, // whatever suits the streams as they are
    tgc_mp4,
    tgc_mkv,
    tgc_mov,
    tgc_mp3
};
BOOST_DESCRIBE_ENUM(etarget_container, tgc_remux, tgc_mp4, tgc_mkv, tgc_mov, tgc_mp3)
using enum etarget_container;

// The extensions that a file in that container may have, without a dot.
QStringList possible_extensions(etarget_container container);
