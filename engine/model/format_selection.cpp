#include "engine/model/format_selection.h"

#include "core/types/enum_names.h"

#include <algorithm>
#include <climits>
#include <ranges>
#include <tuple>

using namespace Qt::StringLiterals;

namespace {

// Whether a codec suits a container, as far as the page tells. What has come is looked into.
bool suits(QStringView codec, QStringView taken)
{
    for (QStringView name : taken.tokenize(u' '))
        if (codec.startsWith(name, Qt::CaseInsensitive))
            return true;
    return taken.isEmpty();
}

struct Size {
    int width;
    int height;
};

// Without a default the compiler asks what a new value means.
constexpr Size largest(eTargetResolution preset)
{
    switch (preset) {
    case eTargetResolution::video_best:
        break;
    case eTargetResolution::video_fhd:
        return {1920, 1080};
    case eTargetResolution::video_hd:
        return {1280, 720};
    case eTargetResolution::video_sd:
        return {1024, 480};
    }
    return {INT_MAX, INT_MAX};
}

// The longer side belongs to the longer limit, as phones film upright. A single side is that of a label.
bool fits(const Tydl_stream_spec &video, Size limit)
{
    const bool is_upright = video.width > 0 && video.height > video.width;
    return (is_upright ? video.height : video.width) <= limit.width &&
           (is_upright ? video.width : video.height) <= limit.height;
}

bool has_size(const Tydl_stream_spec &video)
{
    return video.width > 0 || video.height > 0;
}

// What the site's own extractor thinks of a format, and of its language: less than of the film itself where
// it is in sign language, describes the picture, or is damaged. Without a word yt-dlp takes -1.
std::pair<int, int> standing(const Tydl_stream_spec &stream)
{
    return {stream.preference.isEmpty() ? -1 : stream.preference.toInt(),
            stream.language_preference == 0 ? -1 : stream.language_preference};
}

using Sounds = QList<const Tydl_stream_spec *>;

// Drops what is worse, unless there is nothing else.
template <class Offer>
bool drop(QList<Offer> &offers, const auto &is_worse)
{
    const bool has_others = !std::ranges::all_of(offers, is_worse);
    if (has_others)
        offers.removeIf(is_worse);
    return has_others;
}

bool is_audio_only(const Tydl_stream_spec &stream)
{
    return stream_has_audio(stream) && !stream_has_video(stream);
}

float audio_rate(const Tydl_stream_spec &stream)
{
    return std::max(stream.tbr, float(stream.abr));
}

// Only to such a video does yt-dlp add a sound: any other may have its own.
bool is_silent(const Tydl_stream_spec &video)
{
    return video.acodec == "none"_L1;
}

// How much the target holds as it is. The picture takes longest to encode.
int fitness(const FormatOffer &offer, etarget_container target)
{
    if (!offer.video)
        return 0;
    const TargetFormat format = target_format(target);
    const Tydl_stream_spec &sound = offer.sound ? *offer.sound : *offer.video;
    return 2 * int(suits(offer.video->vcodec, format.takes_video)) +
           int(is_silent(sound) || suits(sound.acodec, format.takes_sound));
}

// Only few players show the colours of the lowest.
int range_rank(const QString &range)
{
    return range == "DV"_L1 ? -1 : int(!range.isEmpty() && range != "SDR"_L1);
}

qint64 sound_score(const Tydl_stream_spec &stream)
{
    int rate = std::max({int(stream.tbr), stream.abr, stream.vbr});
    if (stream_has_video(stream)) {
        const bool is_known = stream.vbr > 0 && stream.tbr > 0;
        rate = std::max(int(is_known ? stream.tbr - float(stream.vbr) : stream.tbr / 16), stream.abr);
    }
    return (stream.asr + 1LL) * (rate + 1);
}

// What a user can tell apart, the better the greater: size, frame rate and colours of a video, or its place
// on the page where that knows no size; then how much sound there is, or whether a video has any.
using Quality = std::tuple<qint64, int, int, int, const Tydl_stream_spec *, qint64>;
Quality quality(const FormatOffer &offer)
{
    if (!offer.video)
        return {0, 0, 0, 0, nullptr, sound_score(*offer.sound)};
    const Tydl_stream_spec &video = *offer.video;
    return {qint64(std::max(video.width, 1)) * std::max(video.height, 1),
            video.width,
            qRound(video.fps),
            range_rank(video.dynamic_range),
            has_size(video) ? nullptr : offer.video,
            offer.sound || !is_silent(video)};
}

// That of the sound which yt-dlp would choose. The formats of a page come from the worst to the best.
QString own_language(const Tydl_meta_information &information)
{
    const Tydl_stream_spec *best = nullptr;
    for (const Tydl_stream_spec &stream : information.streams)
        if (stream_has_audio(stream) && (!best || stream.language_preference >= best->language_preference))
            best = &stream;
    return best ? stream_language(*best) : QString();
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

// Of those that belong to the film itself, the first whose bit rate is in proportion to the video's, else the
// best.
const Tydl_stream_spec *sound_for(const Tydl_stream_spec &video, Sounds sounds, etarget_container target)
{
    drop(sounds, [best = standing(*sounds.first())](const Tydl_stream_spec *sound) {
        return standing(*sound) != best;
    });
    drop(sounds, [format = target_format(target)](const Tydl_stream_spec *sound) { // it has to be encoded
        return !suits(sound->acodec, format.takes_sound);
    });
    const auto found = std::ranges::find_if(
        sounds, [&](const Tydl_stream_spec *sound) { return sound->tbr < video.tbr / 10; });
    return found == sounds.end() ? sounds.first() : *found;
}

// A video that doesn't tell the language of its own sound has that of the page.
QString language_of(const Tydl_stream_spec &stream, const QString &own)
{
    const QString language = stream_language(stream);
    return language.isEmpty() && !is_silent(stream) && stream_may_be_film(stream) ? own : language;
}

// Of a video, one for each language that it can have.
QList<FormatOffer> video_offers(const Tydl_meta_information &information, const Tydl_stream_spec &video,
                                etarget_container target, const QString &own)
{
    QList<FormatOffer> offers;
    for (const auto &[language, sounds] : list_compatible_audios(information, video))
        offers += {&video, sound_for(video, sounds, target), language};
    return offers.isEmpty() ? QList<FormatOffer>{{&video, nullptr, language_of(video, own)}} : offers;
}

FormatOffer offer_of(const Tydl_meta_information &information, const QList<Tydl_stream_spec> &streams)
{
    FormatOffer offer;
    for (const Tydl_stream_spec &stream : streams)
        (stream_may_be_film(stream) ? offer.video : offer.sound) = stream_spec(information, stream.format_id);
    if (const Tydl_stream_spec *heard = offer.sound ? offer.sound : offer.video)
        offer.language = language_of(*heard, own_language(information));
    return offer;
}

QList<Tydl_stream_spec> streams_of(const FormatOffer &offer)
{
    QList<Tydl_stream_spec> streams;
    for (const Tydl_stream_spec *stream : {offer.video, offer.sound})
        if (stream)
            streams += *stream;
    return streams;
}

// Of the same size, language and version, what the target holds as it is. The finer colours would be lost
// anyway.
FormatOffer easiest_twin(const FormatOffer &offer, const QList<FormatOffer> &offers, etarget_container target)
{
    const auto is_twin = [&](const FormatOffer &other) {
        return other.language == offer.language && other.video->width == offer.video->width &&
               other.video->height == offer.video->height &&
               qRound(other.video->fps) == qRound(offer.video->fps) && other.standing() >= offer.standing();
    };
    FormatOffer easiest = offer;
    for (const FormatOffer &other : offers)
        if (is_twin(other) && fitness(other, target) > fitness(easiest, target))
            easiest = other;
    return easiest;
}

// In that language, if there is a video in it.
StreamPreset best_of_size(QList<FormatOffer> offers, eTargetResolution preset, etarget_container target,
                          const QString &language)
{
    if (offers.isEmpty())
        return {};
    drop(offers, [&](const FormatOffer &offer) { return offer.language != language; });
    // Another version never takes the place of the film itself, whatever size that has, or tells.
    drop(offers, [best = std::ranges::max(offers | std::views::transform(&FormatOffer::standing))](
                     const FormatOffer &offer) { return offer.standing() < best; });
    drop(offers, [](const FormatOffer &offer) { return !has_size(*offer.video); });
    const bool has_fitting = drop(
        offers, [limit = largest(preset)](const FormatOffer &offer) { return !fits(*offer.video, limit); });
    const FormatOffer nearest = has_fitting ? offers.first() : offers.last();
    return {streams_of(easiest_twin(nearest, offers, target)), has_fitting};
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

QList<Tydl_stream_spec> GetSelectedStreams(const Tydl_meta_information &information, QStringView format_text,
                                           etarget_container target)
{
    if (information.streams.size() == 1)
        return information.streams;
    format_text = format_text.trimmed();
    if (format_text.isEmpty())
        format_text = QStringView(information.preset_format_id).trimmed();
    QList<Tydl_stream_spec> streams;
    if (const auto preset = enum_name_to_value<eTargetResolution>(format_text))
        streams = GetStreamPreset(information, *preset, target).streams;
    if (streams.isEmpty())
        streams = streams_by_id(information, format_text);

    const FormatOffer chosen = offer_of(information, streams);
    if (!target_format(target).has_picture() && chosen.video)
        if (const auto sound = GetBestAudioStream(information, chosen.language); !sound.format_id.isEmpty())
            return {sound};
    return streams;
}

QString FormatOffer::ids() const
{
    QStringList ids;
    for (const Tydl_stream_spec &stream : streams_of(*this))
        ids += stream.format_id;
    return ids.join(u'+');
}

int FormatOffer::standing() const
{
    return ::standing(video ? *video : *sound).first;
}

bool FormatOffer::is_like(const FormatOffer &other) const
{
    return language == other.language && quality(*this) == quality(other);
}

FormatOffer chosen_offer(const Tydl_meta_information &information, QStringView format_text,
                         etarget_container target)
{
    return offer_of(information, GetSelectedStreams(information, format_text, target));
}

QList<FormatOffer> format_offers(const Tydl_meta_information &information, etarget_container target)
{
    const QString own = own_language(information);
    const bool has_picture = target_format(target).has_picture();
    QList<FormatOffer> offers;
    for (const Tydl_stream_spec &stream : information.streams | std::views::reverse) {
        if (has_picture && stream_may_be_film(stream))
            offers += video_offers(information, stream, target, own);
        else if (!has_picture && stream_has_audio(stream))
            offers += {nullptr, &stream, language_of(stream, own)};
    }
    const auto worth = [target](const FormatOffer &offer) {
        return std::pair(offer.standing(), fitness(offer, target));
    };
    std::ranges::stable_sort(offers, [&](const FormatOffer &a, const FormatOffer &b) {
        return std::tuple(quality(b), b.language == own, a.language, worth(b)) <
               std::tuple(quality(a), a.language == own, b.language, worth(a));
    });
    const auto twins = std::ranges::unique(offers, &FormatOffer::is_like);
    offers.erase(twins.begin(), twins.end());
    return offers;
}

QList<Tydl_stream_spec> nearest_streams(const Tydl_meta_information &information,
                                        const QList<Tydl_stream_spec> &chosen)
{
    QList<Tydl_stream_spec> result;
    for (const Tydl_stream_spec &stream : chosen) {
        const auto distance = [&](const Tydl_stream_spec &other) {
            const bool are_heights_known = stream.height > 0 && other.height > 0;
            return std::tuple(are_heights_known ? std::abs(other.height - stream.height) : 0,
                              stream_language(other) != stream_language(stream),
                              standing(other) != standing(stream), other.format_id != stream.format_id,
                              std::abs(other.tbr - stream.tbr));
        };
        QList<Tydl_stream_spec> same_kind = information.streams;
        same_kind.removeIf([&](const Tydl_stream_spec &other) {
            return stream_has_video(other) != stream_has_video(stream) ||
                   stream_has_audio(other) != stream_has_audio(stream);
        });
        if (same_kind.isEmpty())
            return {};
        result += *std::ranges::min_element(same_kind, {}, distance);
    }
    return result;
}

StreamPreset GetStreamPreset(const Tydl_meta_information &information, eTargetResolution preset,
                             etarget_container target)
{
    if (information.streams.size() == 1) {
        const Tydl_stream_spec &stream = information.streams.first();
        return {information.streams, stream_has_audio(stream) || stream_has_video(stream)};
    }
    // The sound for a file without a picture is looked for later.
    const etarget_container holder = target_format(target).has_picture() ? target : tgc_remux;
    const QList<FormatOffer> offers = format_offers(information, holder);
    if (preset != eTargetResolution::video_best)
        return best_of_size(offers, preset, holder, own_language(information));
    const QList<Tydl_stream_spec> streams = streams_by_id(information, information.preset_format_id);
    const FormatOffer chosen = offer_of(information, streams);
    return {chosen.video ? streams_of(easiest_twin(chosen, offers, holder)) : streams, !streams.isEmpty()};
}

QString format_for_container(const Tydl_meta_information &information, const QString &format_text,
                             const QString &preset, etarget_container target)
{
    const FormatOffer chosen = chosen_offer(information, format_text, tgc_remux);
    const QList<FormatOffer> offers = format_offers(information, target);
    if (!target_format(target).has_picture() || offers.isEmpty())
        return format_text;
    if (chosen.video)
        return easiest_twin(chosen, offers, target).ids();
    const auto size = enum_name_to_value<eTargetResolution>(preset).value_or(eTargetResolution::video_best);
    return offer_of(information, best_of_size(offers, size, target, chosen.language).streams).ids();
}

Tydl_stream_spec GetBestAudioStream(const Tydl_meta_information &information, const QString &language)
{
    if (information.streams.size() == 1)
        return information.streams.first();
    QList<FormatOffer> sounds = format_offers(information, tgc_mp3);
    // The more that is true of it, the better.
    const auto best = std::ranges::max_element(sounds, {}, [&](const FormatOffer &offer) {
        return std::tuple(is_audio_only(*offer.sound), offer.language == language, standing(*offer.sound));
    });
    return best == sounds.end() ? Tydl_stream_spec() : *best->sound;
}

QList<Tydl_localized_streams> list_compatible_audios(const Tydl_meta_information &information,
                                                     const Tydl_stream_spec &video)
{
    if (!is_silent(video))
        return {};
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
        group->streams += &stream;
    }
    for (Tydl_localized_streams &language : languages) {
        std::ranges::reverse(language.streams); // of two with one rate, the page names the better one last
        std::ranges::stable_sort(language.streams, std::greater(), [](const Tydl_stream_spec *sound) {
            return std::pair(standing(*sound), audio_rate(*sound));
        });
    }
    return languages;
}
