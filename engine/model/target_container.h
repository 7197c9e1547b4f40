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

enum class EConversionProfile : quint8; // what the user chooses from
etarget_container container_for(EConversionProfile profile);

// What a download in that container holds.
struct TargetFormat {
    QStringView extensions;       // without dots; the first is that of a converted file
    QStringView video = u"copy";  // the codec for a picture that it doesn't take; empty where it has none
    QStringView sound = u"copy";  // likewise for a sound
    QStringView takes_video = {}; // how the names of the codecs begin that it takes; empty for all
    QStringView takes_sound = {};

    bool has_picture() const { return !video.isEmpty(); }
};
TargetFormat target_format(etarget_container container);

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
