#pragma once

#include "engine/model/media_reading.h"
#include "engine/model/target_container.h"

#include <QJsonObject>
#include <QStringList>

// Stored by name. They stand for families of encoders that other systems have; here software encodes.
BOOST_DEFINE_FIXED_ENUM_CLASS(evideocodec_flavor, quint8, videocodec_software, videocodec_nvidia_nvenc,
                              videocodec_amd_amf, videocodec_microsoft_mediafoundation,
                              videocodec_intel_quicksync)

// What ffmpeg is to make of a finished download.
struct TConvertBloc {
    etarget_container target_container = tgc_remux;
    QString audio_format = QStringLiteral("copy"); // "aac", "mp3", "flac", "opus"
    float audio_quality = 5;                       // 0 (best) to 9; above 10 kbit/s; below 0 ffmpeg decides
    QString audio_loudness = {};                   // arguments for ffmpeg that even out the loudness
    QString video_format = QStringLiteral("copy"); // "h264", "hevc", "mov"; empty for sound alone
    float video_quality = 50;
    evideocodec_flavor video_codec_flavor = evideocodec_flavor::videocodec_microsoft_mediafoundation;
    QString subtitle_lang_preset = QStringLiteral("all"); // only stored: nobody reads it

    // Takes over the formats that suit the container. False where it is the container already.
    bool set_target(etarget_container container);
    bool drops_picture() const { return !target_format(target_container).has_picture(); }

    // As the member "conversion" of an object.
    void json_write(QJsonObject &json) const;
    void json_read(const QJsonObject &json);

    // Whether a file of that format gets the stream as it is.
    bool keeps(const MediaStream &stream, const FileFormat &file) const;
    // The arguments for ffmpeg about one stream.
    QStringList ffmpeg_audioparams(const MediaStream &sound, const FileFormat &file) const;
    // Takes one of the encoders that ffmpeg has. Throws std::invalid_argument for an unknown video_format.
    QStringList ffmpeg_videoparams(const MediaStream &picture, const FileFormat &file,
                                   const QStringList &encoders) const;

    bool operator==(const TConvertBloc &) const = default;

private:
    QString sound_format() const;
};
BOOST_DESCRIBE_STRUCT(TConvertBloc, (),
                      (target_container, audio_format, audio_quality, audio_loudness, video_format,
                       video_quality, video_codec_flavor, subtitle_lang_preset))

// The names of the encoders in what ffmpeg prints for -encoders.
QStringList parse_encoders(const QString &output);
