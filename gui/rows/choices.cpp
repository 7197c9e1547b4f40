#include "gui/rows/choices.h"

#include "core/locale/international.h"
#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "core/types/enum_names.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>
#include <map>

using namespace Qt::StringLiterals;

namespace {

const auto automatic = u"auto-"_s;

QString language_text(const QString &code)
{
    if (code == "qaa"_L1)
        return translate(u"original language"_s);
    if (code == "qad"_L1)
        return translate(u"audio description"_s);
    const TLocaleItem *language = find_language(code);
    return language ? language->lang_usr() : translate(u"unspecified language"_s);
}

// In kbit/s.
int sound_rate(const Tydl_stream_spec &stream)
{
    return std::max(int(stream.tbr), stream.abr);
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

qint64 video_score(const Tydl_stream_spec &stream)
{
    return (stream.width + 1LL) * (stream.height + 1) * qint64(stream.fps + 1);
}

RowChoice sound_choice(const Tydl_stream_spec &stream)
{
    const QString codec = stream.acodec.left(4);
    const int rate = sound_rate(stream);
    if (stream_has_video(stream))
        return {
            stream.format_id,
            translate_fmt(u"%s %d kbps (AV)"_s, {codec, rate}),
            translate_fmt(
                u"%s Audio with samplerate of %d Hz - %d kbps Total (contains also video to be discarded)"_s,
                {stream.acodec, stream.asr, rate}),
            {},
            stream_language(stream)};
    return {
        stream.format_id,
        translate_fmt(u"%s %d kbps"_s, {codec, rate}),
        translate_fmt(u"%s Audio with samplerate of %d Hz - %d kbps"_s, {stream.acodec, stream.asr, rate}),
        {},
        stream_language(stream)};
}

// The sound may be part of the video's own format.
RowChoice video_choice(const Tydl_stream_spec &video, const Tydl_stream_spec &audio, const QString &language)
{
    const bool has_rate = video.fps >= 0.001F;
    RowChoice choice{video.format_id,
                     has_rate ? translate_fmt(u"%dx%d @%.0ffps"_s, {video.width, video.height, video.fps})
                              : translate_fmt(u"%dx%d"_s, {video.width, video.height})};
    choice.language = stream_language(audio);
    if (audio.format_id != video.format_id)
        choice.value += u'+' + audio.format_id;
    const TVarRecArray sound{audio.acodec, audio.asr, language, sound_rate(audio)};
    choice.hint =
        has_rate
            ? translate_fmt(
                  u"%s Video with resolution of %dx%d @ %.0ffps - %.1f kbps, Audio %s %d Hz (%s) - %d kbps"_s,
                  TVarRecArray{video.vcodec, video.width, video.height, video.fps, video.tbr} + sound)
            : translate_fmt(u"%s Video with resolution of %dx%d - %.1f kbps, Audio %s %d Hz (%s) - %d kbps"_s,
                            TVarRecArray{video.vcodec, video.width, video.height, video.tbr} + sound);
    return choice;
}

// One for each language that the video can have.
RowChoices video_choices(const Tydl_meta_information &page, const Tydl_stream_spec &video)
{
    const QList<Tydl_localized_streams> languages = list_compatible_audios(page, video, true);
    if (stream_has_audio(video) || languages.isEmpty())
        return {video_choice(video, video, language_text(stream_language(video)))};
    RowChoices choices;
    for (const Tydl_localized_streams &group : languages) {
        const auto fits = [&](const Tydl_stream_spec &audio) { return audio.tbr < video.tbr / 10; };
        const auto audio = std::ranges::find_if(group.streams, fits);
        const QString language = language_text(group.locale_id);
        choices +=
            video_choice(video, audio == group.streams.end() ? group.streams.last() : *audio, language);
        if (languages.size() > 1)
            choices.last().text = compose([size = choices.last().text, language] {
                return retranslate(size) + u" · "_s + retranslate(language);
            });
    }
    return choices;
}

RowChoices setting_choices(const TAppSettings &settings, QLatin1StringView key, QString TOptionChoice::*title)
{
    RowChoices choices;
    for (const TOptionChoice &choice : settings.description(key).choices) {
        const TypeInfo &type = *choice.value.type();
        choices += {enum_value_to_name(type, type.ordinal(choice.value.data())), translate(choice.*title),
                    translate(choice.hint)};
    }
    return choices;
}

QString subtitle_hint(const QString &name, eydl_subtitle_state state, bool is_automatic)
{
    struct Hints {
        QStringView subtitle;
        QStringView automatic;
    };
    // In the order of the states.
    static constexpr Hints hints[] = {
        {translatable(u"%s subtitle (online)"), translatable(u"%s automatic caption (online)")},
        {translatable(u"%s subtitle (downloading ...)"),
         translatable(u"%s automatic caption (downloading ...)")},
        {translatable(u"%s subtitle (local)"), translatable(u"%s automatic caption (local)")},
        {translatable(u"%s subtitle (unavailable)"), translatable(u"%s automatic caption (unavailable)")},
    };
    const Hints &hint = hints[int(state)];
    return translate_fmt((is_automatic ? hint.automatic : hint.subtitle).toString(), {name});
}

eydl_subtitle_state shown_state(const TSubtitleFile *file, bool is_fetching)
{
    if (!file)
        return ysubs_online;
    if (is_fetching && file->download_res == 0 && !QFileInfo::exists(file->fq_path))
        return ysubs_downloading;
    return subtitle_state(*file);
}

// `prefix` is that of automatic captions.
RowChoice subtitle_choice(const QString &language, const QString &prefix, const TProgressBloc &progress,
                          bool is_fetching)
{
    const TLocaleItem *locale = find_language(language);
    QString text = locale ? u"%1 - %2"_s.arg(language, locale->lang_usr()) : language;
    if (language == "qsm"_L1)
        text = translate_fmt(u"%s - audio impaired"_s, {language});
    if (!prefix.isEmpty())
        text = translate_fmt(u"%s (ai)"_s, {text});

    const QString id = prefix + language;
    const eydl_subtitle_state state = shown_state(progress.subtitle_select(id), is_fetching);
    return {id, text, subtitle_hint(text, state, !prefix.isEmpty()), state, language};
}

void add_subtitles(RowChoices &choices, const QList<Tydl_subtitle> &subtitles, const QString &prefix,
                   const TProgressBloc &progress, bool is_fetching)
{
    QStringList languages;
    for (const Tydl_subtitle &subtitle : subtitles)
        languages += subtitle.lang.trimmed();
    languages.sort();
    languages.removeDuplicates();
    for (const QString &language : languages)
        if (!language.isEmpty() && language != "live_chat"_L1)
            choices += subtitle_choice(language, prefix, progress, is_fetching);
}

} // namespace

const TLocaleItem *find_language(const QString &code)
{
    using enum EIntlSearchCriteria;
    if (code.trimmed().isEmpty())
        return nullptr;
    return get_international().find(code.trimmed(),
                                    {sc_lang_code, sc_iso639_1, sc_iso639_2, sc_lang_eng, sc_youtube});
}

RowChoices format_choices(const Tydl_meta_information &page, bool is_sound)
{
    // Of two that are as good, the page names the better one last.
    std::map<qint64, const Tydl_stream_spec *, std::greater<>> streams;
    for (const Tydl_stream_spec &stream : page.streams)
        if (is_sound ? stream_has_audio(stream) : stream_has_video(stream))
            streams[is_sound ? sound_score(stream) : video_score(stream)] = &stream;
    RowChoices choices;
    for (const auto &[score, stream] : streams)
        choices += is_sound ? RowChoices{sound_choice(*stream)} : video_choices(page, *stream);
    return choices;
}

int chosen_format(const RowChoices &choices, const Tydl_meta_information &page, const QString &format)
{
    QStringList ids;
    for (const Tydl_stream_spec &stream : GetSelectedStreams(page, format))
        ids += stream.format_id;
    const auto index_of = [&](const auto &fits) {
        const auto found = std::ranges::find_if(choices, fits);
        return found == choices.end() ? -1 : int(found - choices.begin());
    };
    const int same = index_of([&](const RowChoice &choice) { return choice.value == ids.join(u'+'); });
    // Another sound for the same video will do, and so will the sound alone.
    return same >= 0 ? same : index_of([&](const RowChoice &choice) {
        return ids.contains(choice.value.section(u'+', 0, 0));
    });
}

RowChoices resolution_choices(const TAppSettings &settings)
{
    return setting_choices(settings, setting::target_resolution.name, &TOptionChoice::title);
}

RowChoices container_choices(const TAppSettings &settings)
{
    return setting_choices(settings, setting::conversion_profile.name, &TOptionChoice::short_title);
}

RowChoices subtitle_choices(const Tydl_meta_information &page, const TProgressBloc &progress,
                            bool with_automatic, bool is_fetching)
{
    RowChoices choices;
    add_subtitles(choices, page.subtitles, {}, progress, is_fetching);
    if (with_automatic || progress.subtitles_wanted.contains(automatic))
        add_subtitles(choices, page.automatic_captions, automatic, progress, is_fetching);
    return choices;
}

RowChoices subtitle_choices_of_playlists()
{
    RowChoices choices{{u"all"_s, translate_fmt(u"%s - all subs"_s, {u"all"_s}),
                        translate(u"include all available subtitles"_s)}};
    for (const TLocaleItem *locale : get_international().select_distinct_lang()) {
        const QString &code = locale->iso639_1_lang_code();
        choices += {code,
                    u"%1 - %2"_s.arg(code, locale->lang_usr()),
                    translate_fmt(u"include subtitles in %s, if available"_s, {locale->lang_usr()}),
                    {},
                    code};
    }
    return choices;
}

QString subtitle_picker_hint(const RowChoices &choices)
{
    if (!choices.isEmpty() && !choices.first().state)
        return translate(u"Select the subtitle languages to include, if available"_s);
    const int captions = int(std::ranges::count_if(
        choices, [](const RowChoice &choice) { return choice.value.startsWith(automatic); }));
    if (captions == 0)
        return translate_fmt(u"Select the subtitle(s) to include (%d available(s))"_s, {choices.size()});
    return translate_fmt(u"Select the subtitle(s) to include (%d available(s) - %d normal, %d automatic)"_s,
                         {choices.size(), choices.size() - captions, captions});
}
