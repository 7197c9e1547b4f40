/*
 * Holds how one stream's download stands: filled at first from the stream's description, later
 * from stored JSON, where the extension is written by hand under a key of its own.
 */
#include "engine/model/stream_state.h"

#include "core/types/plain_json.h"

using namespace Qt::StringLiterals;

TStreamState::TStreamState(const QString &base_path, const Tydl_stream_spec &stream)
    : stream_id(stream.format_id),
      short_description(stream._format),
      ext(stream.ext),
      local_basepath(base_path),
      expected_size(stream.filesize ? stream.filesize : stream.filesize_approx),
      have_video(stream_has_video(stream)),
      have_audio(stream_has_audio(stream))
{
}

QJsonObject TStreamState::json_write() const
{
    QJsonObject json;
    write_fields(json, *this);
    json["extension"_L1] = ext;
    return json;
}

void TStreamState::json_read(const QJsonObject &json)
{
    read_fields(json, *this);
    ext = json["extension"_L1].toString();
    // After read_fields, as the stored count is among the described fields.
    downloaded_size = 0;
}
