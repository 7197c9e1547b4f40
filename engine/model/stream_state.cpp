#include "engine/model/stream_state.h"

#include "engine/model/plain_json.h"

#include <QFile>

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

std::optional<QString> TStreamState::download_file_exist() const
{
    const QString half = u"%1.f%2.%3"_s.arg(local_basepath, stream_id, ext);
    const QString whole = local_basepath + u'.' + ext;
    for (const QString &path : QStringList{half + ".part"_L1, whole + ".part"_L1, half, whole})
        if (QFile::exists(path))
            return path;
    return std::nullopt;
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
    downloaded_size = 0;
}
