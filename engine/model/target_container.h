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

// What ffmpeg makes of a file.
struct FileFormat {
    QStringView extensions = {}; // without dots: "mkv mka"
    QStringView muxer = {};
    QStringView sound = {};     // the codec for one that it doesn't take
    QStringView subtitles = {}; // the codec of all; empty where it takes none
    bool has_cover = false;

    bool is(QStringView name) const { return muxer == name; }
};
// By its extension. One without a muxer is left to ffmpeg.
const FileFormat &file_format(QStringView extension);
