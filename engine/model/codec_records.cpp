#include "engine/model/codec_records.h"

#include "core/locale/translation.h"
#include "core/types/enum_names.h"
#include "core/types/plain_json.h"

using namespace Qt::StringLiterals;

bool Tffmpeg_log::LoadFromJson(const QJsonObject &json)
{
    read_fields(json, *this);
    codec_context = json["context"_L1].toString();
    codec_address = json["address"_L1].toString();
    return !message.isEmpty();
}

QJsonObject Tffmpeg_log::SaveToJson() const
{
    QJsonObject json = fields_as_json(*this);
    json["context"_L1] = codec_context;
    json["address"_L1] = codec_address;
    return json;
}

void TFFmpegCodecTestItem::LoadFromJson(const QJsonObject &json)
{
    *this = {};
    read_fields(json, *this);
    if (codec_type != ecodec_type::video)
        video_resolution = video_framerate = QString();
    if (codec_type != ecodec_type::audio)
        audio_samplerate = audio_channels = QString();
}

QJsonObject TFFmpegCodecTestItem::SaveToJson() const
{
    QJsonObject json = fields_as_json(*this);
    const QString own = enum_value_to_name(codec_type);
    for (const auto key :
         {"video_resolution"_L1, "video_framerate"_L1, "audio_samplerate"_L1, "audio_channels"_L1})
        if (!key.startsWith(own))
            json.remove(key);
    return json;
}

QString TFFmpegCodecTestItem::description() const
{
    const QString flavor = enum_value_to_name(hw_flavor);
    if (codec_type == ecodec_type::video)
        return translate_fmt(u"Testing Video %s %s, %s fps (%s %s), please wait..."_s,
                             {format_name, video_resolution, video_framerate, codec_name, flavor});
    if (codec_type == ecodec_type::audio)
        return translate_fmt(u"Testing Audio %s %s Hz, %s ch. (%s %s), please wait..."_s,
                             {format_name, audio_samplerate, audio_channels, codec_name, flavor});
    return {};
}
