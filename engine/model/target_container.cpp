/*
 * Turns the user's conversion profile into a container, the container into the extensions and
 * codecs of the result, and a file's extension into what ffmpeg needs to write it. All of it is
 * lookup in constant tables without any state, so the views and references handed out stay valid
 * for the whole run.
 */
#include "engine/model/target_container.h"

#include "core/settings/fetchora_settings.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr FileFormat unknown_format;
// In the order of FileFormat's fields. Extensions are parted by one space, as file_format splits
// them there; each should stand in one row, since the first match wins.
constexpr FileFormat formats[] = {
    {u"mkv mka unknown_video", u"matroska", u"aac", u"srt", true},
    {u"webm weba", u"webm", u"opus", u"webvtt"},
    {u"mp4 m4a m4b m4v f4v", u"mp4", u"aac", u"mov_text", true},
    {u"mov", u"mov", u"aac", u"mov_text"},
    {u"3gp", u"3gp", u"aac", u"mov_text"},
    {u"mp3", u"mp3", u"mp3", {}, true},
    {u"flac", u"flac", u"flac", {}, true},
    {u"ogg oga ogv", u"ogg", u"vorbis"},
    {u"opus", u"opus", u"opus"},
    {u"wav", u"wav", u"pcm_s16le"},
    {u"aiff", u"aiff", u"pcm_s16be"},
    {u"aac", u"adts", u"aac"},
    {u"ac3", u"ac3", u"ac3"},
    {u"wma wmv asf", u"asf", u"wmav2"},
    {u"avi", u"avi", u"mp3"},
    {u"flv", u"flv", u"aac"},
    {u"ts m2ts mts", u"mpegts", u"aac"},
    {u"mpg mpeg", u"mpeg", u"mp2"},
    {u"vob", u"vob", u"ac3"},
};

} // namespace

// Without a default, here and below, the compiler asks what a new value means.
etarget_container container_for(EConversionProfile profile)
{
    switch (profile) {
    case EConversionProfile::copy:
        break;
    case EConversionProfile::mp4:
        return tgc_mp4;
    case EConversionProfile::mkv:
        return tgc_mkv;
    case EConversionProfile::mov:
        return tgc_mov;
    case EConversionProfile::mp3:
        return tgc_mp3;
    }
    // A plain copy ends here, and so would a value outside the enumeration.
    return tgc_remux;
}

TargetFormat target_format(etarget_container container)
{
    constexpr QStringView mp4_video = u"avc mp4 h264 x264 hevc hvc1 hev1 h265";
    constexpr QStringView mp4_sound = u"mp4 m4a aac";
    switch (container) {
    case tgc_remux:
        return {u"mkv webm mp4 mov"};
    case tgc_mp4:
        return {u"mp4", u"hevc", u"aac", mp4_video, mp4_sound};
    case tgc_mkv:
        break;
    case tgc_mov:
        return {u"mov", u"h264", u"aac", mp4_video, mp4_sound};
    case tgc_mp3:
        // The empty video codec makes has_picture false.
        return {u"mp3", {}, u"mp3"};
    }
    // For Matroska; the defaults copy both picture and sound and accept every codec.
    return {u"mkv webm"};
}

QStringList possible_extensions(etarget_container container)
{
    return target_format(container).extensions.toString().split(u' ');
}

// Whole names are compared, with case and without a dot: "mka" finds the first row, ".mka" and
// "MKA" get the format without a muxer.
const FileFormat &file_format(QStringView extension)
{
    const auto *found = std::ranges::find_if(
        formats, [&](const FileFormat &format) { return format.extensions.split(u' ').contains(extension); });
    return found == std::end(formats) ? unknown_format : *found;
}
