/*
 * Stores the settings of a video stream as JSON and estimates how many bytes a video or audio
 * stream will take.
 */
#include "engine/model/encoder_output.h"

#include "core/types/plain_json.h"

using namespace Qt::StringLiterals;

namespace {

qint64 encoded_size(const TFFconv_ratecontrol &rate_control, double duration, double source_duration)
{
    // No more can be encoded than the source has; 0 means that its length is unknown, and sets no
    // limit.
    if (source_duration > 0)
        duration = std::min(duration, source_duration);
    // 60 seconds at 1000 kbit/s are 7,500,000 bytes.
    return qRound64(duration * rate_control.estimate_current_bitrate() * 1000 / 8);
}

} // namespace

void TFFconv_video_output::LoadFromJson(const QJsonObject &json)
{
    read_fields(json, *this);
    // A fresh object, so that nothing of the former settings outlives the loading.
    rate_control = {};
    rate_control.LoadFromJson(json["rate_control"_L1].toObject());
}

QJsonObject TFFconv_video_output::SaveToJson() const
{
    QJsonObject json = fields_as_json(*this);
    json["rate_control"_L1] = rate_control.SaveToJson();
    return json;
}

qint64 TFFconv_video_output::estimate_raw_datasize(double duration) const
{
    // A copied stream keeps its size, whatever duration is asked for.
    return video_codec == evideo_codec::copy ? source_datasize
                                             : encoded_size(rate_control, duration, source_duration);
}

qint64 TFFconv_audio_output::estimate_raw_datasize(double duration) const
{
    return encoded_size(rate_control, duration, source_duration);
}
