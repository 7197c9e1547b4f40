#pragma once

#include "engine/model/stream_spec.h"

#include <boost/describe/enum.hpp>

// How far the download of a stream has come. The names stand in stored files.
BOOST_DEFINE_FIXED_ENUM_CLASS(eydl_stream_state, quint8, yss_unavailable, yss_downloading, yss_downloaded)
using enum eydl_stream_state;

// One of the streams that a download is made of.
struct TStreamState {
    QString stream_id = {};
    QString short_description = {};
    QString ext = {};
    eydl_stream_state state = yss_unavailable;
    QString local_basepath = {}; // the folder and the item's id
    qint64 downloaded_size = 0;  // yt-dlp tells it anew after a restart
    qint64 expected_size = 0;
    qint64 served_size = 0; // of a plain file, as the server told it last
    quint32 remaining_sec = 0;
    bool have_video = false;
    bool have_audio = false;

    TStreamState() = default;
    TStreamState(const QString &base_path, const Tydl_stream_spec &stream);

    bool have_video_only() const { return have_video && !have_audio; }
    bool have_audio_only() const { return have_audio && !have_video; }

    QJsonObject json_write() const;
    void json_read(const QJsonObject &json);
};
BOOST_DESCRIBE_STRUCT(TStreamState, (),
                      (stream_id, short_description, state, local_basepath, downloaded_size, expected_size,
                       served_size, remaining_sec, have_video, have_audio))
