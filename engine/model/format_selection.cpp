#include "engine/model/format_selection.h"

#include "core/types/type_info.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct Size {
    int width;
    int height;
};

constexpr Size largest(eTargetResolution preset)
{
    switch (preset) {
    case eTargetResolution::video_fhd:
        return {1920, 1080};
    case eTargetResolution::video_hd:
        return {1280, 720};
    default:
        return {720, 480};
    }
}

bool is_audio_only(const Tydl_stream_spec &stream)
{
    return stream_has_audio(stream) && !stream_has_video(stream);
}

float audio_rate(const Tydl_stream_spec &stream)
{
    return std::max(stream.tbr, float(stream.abr));
}

QList<Tydl_stream_spec> streams_by_id(const Tydl_meta_information &information, QStringView format_ids)
{
    QList<Tydl_stream_spec> streams;
    for (QStringView id : format_ids.tokenize(u'+'))
        if (const Tydl_stream_spec *stream = stream_spec(information, id.trimmed()))
            streams += *stream;
    if (streams.isEmpty() && !information.streams.isEmpty())
        streams += information.streams.last();
    if (streams.size() == 2 && stream_has_audio(streams.first()) && stream_has_video(streams.last()))
        streams.swapItemsAt(0, 1);
    return streams;
}

// The first whose bit rate is in proportion to the video's, else the best of the first language.
const Tydl_stream_spec &sound_for(const Tydl_stream_spec &video, const QList<Tydl_localized_streams> &audios)
{
    for (const Tydl_localized_streams &language : audios)
        for (const Tydl_stream_spec &audio : language.streams)
            if (audio.tbr < video.tbr / 10)
                return audio;
    return audios.first().streams.first();
}

Tydl_stream_spec best_audio(const Tydl_meta_information &information,
                            bool (*is_candidate)(const Tydl_stream_spec &))
{
    Tydl_stream_spec best;
    for (const Tydl_stream_spec &stream : information.streams)
        if (is_candidate(stream) && (stream.asr >= best.asr || audio_rate(stream) > audio_rate(best)))
            best = stream;
    return best;
}

} // namespace

StreamCounts count_streams(const Tydl_meta_information &information)
{
    StreamCounts counts;
    for (const Tydl_stream_spec &stream : information.streams) {
        if (stream_has_audio_video(stream))
            ++counts.audio_video;
        else if (stream_has_video(stream))
            ++counts.video_only;
        else if (stream_has_audio(stream))
            ++counts.audio_only;
        else if (stream.format_id.startsWith("sb"_L1))
            ++counts.storyboards;
    }
    return counts;
}

const Tydl_stream_spec *stream_spec(const Tydl_meta_information &information, QStringView format_id)
{
    const auto found = std::ranges::find(information.streams, format_id, &Tydl_stream_spec::format_id);
    return found == information.streams.end() ? nullptr : &*found;
}

QList<Tydl_stream_spec> GetSelectedStreams(const Tydl_meta_information &information, QStringView format_text)
{
    if (information.streams.size() == 1)
        return information.streams;
    format_text = format_text.trimmed();
    if (format_text.isEmpty())
        format_text = QStringView(information.preset_format_id).trimmed();
    for (const EnumeratorInfo &preset : type_info<eTargetResolution>().enumerators)
        if (format_text == preset.name)
            return GetStreamPreset(information, eTargetResolution(preset.value)).streams;
    return streams_by_id(information, format_text);
}

StreamPreset GetStreamPreset(const Tydl_meta_information &information, eTargetResolution preset)
{
    if (information.streams.size() == 1) {
        const Tydl_stream_spec &stream = information.streams.first();
        return {information.streams, stream_has_audio(stream) || stream_has_video(stream)};
    }
    if (preset == eTargetResolution::video_best) {
        const QList<Tydl_stream_spec> streams = streams_by_id(information, information.preset_format_id);
        return {streams, !streams.isEmpty()};
    }

    const auto fits = [limit = largest(preset)](const Tydl_stream_spec &stream) {
        return stream.width <= limit.width && stream.height <= limit.height;
    };
    const auto score = [&](const Tydl_stream_spec &stream) {
        const double size =
            (stream.tbr + 1.0) * (stream.fps + 1.0) * (stream.width + 1.0) * (stream.height + 1.0);
        return fits(stream) ? size : -size; // the largest that fits, else the smallest that does not
    };
    QList<Tydl_stream_spec> videos;
    std::ranges::copy_if(information.streams, std::back_inserter(videos), stream_has_video);
    const auto best = std::ranges::max_element(videos, {}, score);
    if (best == videos.end())
        return {};

    StreamPreset result{{*best}, fits(*best)};
    if (const auto audios = list_compatible_audios(information, *best, true); !audios.isEmpty())
        result.streams += sound_for(*best, audios);
    return result;
}

Tydl_stream_spec GetBestAudioStream(const Tydl_meta_information &information)
{
    if (information.streams.size() == 1)
        return information.streams.first();
    const Tydl_stream_spec best = best_audio(information, is_audio_only);
    return best.acodec.isEmpty() ? best_audio(information, stream_has_audio) : best;
}

QList<Tydl_localized_streams> list_compatible_audios(const Tydl_meta_information &information,
                                                     const Tydl_stream_spec &video, bool sort)
{
    const bool is_dash = video.container.isEmpty() || video.container.endsWith("dash"_L1);
    const auto is_compatible = [&](const Tydl_stream_spec &audio) {
        return audio.container == video.container || (is_dash && audio.container.endsWith("dash"_L1)) ||
               (video.container.isEmpty() && audio.container.startsWith("m4a"_L1));
    };

    QList<Tydl_localized_streams> languages;
    for (const Tydl_stream_spec &stream : information.streams) {
        if (!is_audio_only(stream) || !is_compatible(stream))
            continue;
        const QString language = stream_language(stream);
        auto group = std::ranges::find(languages, language, &Tydl_localized_streams::locale_id);
        if (group == languages.end())
            group = languages.insert(languages.end(), {language, {}});
        group->streams += stream;
    }
    if (sort)
        for (Tydl_localized_streams &language : languages)
            std::ranges::stable_sort(language.streams, std::greater(), audio_rate);
    return languages;
}
