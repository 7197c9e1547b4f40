/*
 * Turns what a page, a download and the settings know into lists of entries, each with a value for
 * the download and texts for the user. Formats come from the offers for a target container; those
 * that would look the same are merged, but the chosen one always survives. Subtitles get a state
 * from the download's progress, and automatic captions are told apart by a prefix in their value.
 * Nothing is stored here: a caller whose data has changed asks for a new list.
 */
#include "gui/rows/choices.h"

#include "core/locale/amount_text.h"
#include "core/locale/international.h"
#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "core/settings/fetchora_settings.h"
#include "core/types/enum_names.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"

#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Stands before the language in the value of an automatic caption, as in "auto-en". The same
// prefix is used to look up its file, to see whether captions are wanted and to count them.
const auto automatic = u"auto-"_s;

QString language_text(const QString &code)
{
    if (code == "qaa"_L1)
        return translate(u"original language"_s);
    // Checked before the lookup, so "en-audio-description" is named for what it is and not for its
    // language.
    if (code == "qad"_L1 || code.endsWith("-audio-description"_L1))
        return translate(u"audio description"_s);
    const TLocaleItem *language = find_language(code);
    return language ? language->lang_usr() : translate(u"unspecified language"_s);
}

// In kbit/s.
int sound_rate(const Tydl_stream_spec &stream)
{
    // Either rate may be missing, so the larger one counts. The fraction is cut off: 129.6 and 128
    // give 129.
    return std::max(int(stream.tbr), stream.abr);
}

// Of which the page tells nothing else. Where it has no name either, yt-dlp just counts.
QString name_of(const Tydl_stream_spec &stream)
{
    if (!stream.format_note.isEmpty())
        return stream.format_note;
    const qint64 size = std::max(stream.filesize, stream.filesize_approx);
    bool is_number = false;
    stream.format_id.toInt(&is_number);
    // A bare number says nothing to the user, so a known size replaces it: "18" becomes its file
    // size, while "hls-audio" stays. Without a size the number has to do.
    return is_number && size > 0 ? file_size_text(size) : stream.format_id;
}

RowChoice sound_choice(const Tydl_stream_spec &stream)
{
    // Enough to recognize the codec: "mp4a.40.2" becomes "mp4a". The hint has it in full.
    const QString codec = stream.acodec.left(4);
    const int rate = sound_rate(stream);
    // With neither codec nor rate there is nothing to put in a hint, so the entry has only a name.
    if (codec.isEmpty() && rate == 0)
        return {stream.format_id, name_of(stream)};
    if (stream_has_video(stream))
        return {
            stream.format_id, translate_fmt(u"%s %d kbps (AV)"_s, {codec, rate}),
            translate_fmt(
                u"%s Audio with samplerate of %d Hz - %d kbps Total (contains also video to be discarded)"_s,
                {stream.acodec, stream.asr, rate})};
    return {
        stream.format_id, translate_fmt(u"%s %d kbps"_s, {codec, rate}),
        translate_fmt(u"%s Audio with samplerate of %d Hz - %d kbps"_s, {stream.acodec, stream.asr, rate})};
}

QString picture_text(const Tydl_stream_spec &video)
{
    if (video.width < 1 && video.height < 1)
        return name_of(video);
    if (video.width < 1) // nor has it told more than "1080p"
        return QString::number(video.height) + u'p';
    // A missing frame rate is left out instead of being shown as 0. Otherwise it is rounded: 1920,
    // 1080 and 29.97 give "1920x1080 @30fps".
    const bool has_rate = video.fps >= 0.001F;
    const QString size = has_rate ? translate_fmt(u"%dx%d @%.0ffps"_s, {video.width, video.height, video.fps})
                                  : translate_fmt(u"%dx%d"_s, {video.width, video.height});
    const QString &range = video.dynamic_range;
    // The ordinary range goes without saying; another one is added, as in "1920x1080 @60fps
    // HDR10".
    return range.isEmpty() || range == "SDR"_L1 ? size : join_texts({size, range}, u" "_s);
}

// The offer must have a video.
RowChoice video_choice(const FormatOffer &offer)
{
    const Tydl_stream_spec &video = *offer.video;
    // Without a separate sound stream, the sound is that of the video stream itself.
    const Tydl_stream_spec &audio = offer.sound ? *offer.sound : video;
    // In the order of the last four placeholders, which both texts below share.
    const TVarRecArray sound{audio.acodec, audio.asr, language_text(offer.language), sound_rate(audio)};
    const QString hint =
        video.fps >= 0.001F
            ? translate_fmt(
                  u"%s Video with resolution of %dx%d @ %.0ffps - %.1f kbps, Audio %s %d Hz (%s) - %d kbps"_s,
                  TVarRecArray{video.vcodec, video.width, video.height, video.fps, video.tbr} + sound)
            : translate_fmt(u"%s Video with resolution of %dx%d - %.1f kbps, Audio %s %d Hz (%s) - %d kbps"_s,
                            TVarRecArray{video.vcodec, video.width, video.height, video.tbr} + sound);
    return {offer.ids(), picture_text(video), hint};
}

// An offer without video must have sound, as that is read without a check.
RowChoice format_choice(const FormatOffer &offer, bool tells_language)
{
    RowChoice choice = offer.video ? video_choice(offer) : sound_choice(*offer.sound);
    choice.language = offer.language;
    if (tells_language)
        choice.text = join_texts({choice.text, language_text(offer.language)}, u" · "_s);
    return choice;
}

// Its flag tells a language from its neighbours, too.
bool looks_like(const RowChoice &choice, const RowChoice &other)
{
    // Entries of the locale table are compared, not codes: two spellings of one language are
    // equal, and so are two codes that are both unknown.
    return choice.text == other.text && find_language(choice.language) == find_language(other.language);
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
    // The state is used as an index, so a new one needs its own pair of texts, at the same
    // position.
    static_assert(std::size(hints) == enum_size<eydl_subtitle_state>);
    const Hints &hint = hints[int(state)];
    return translate_fmt((is_automatic ? hint.automatic : hint.subtitle).toString(), {name});
}

eydl_subtitle_state shown_state(const TSubtitleFile *file, bool is_fetching)
{
    // The download has no record of this subtitle, so it exists only on the page.
    if (!file)
        return ysubs_online;
    // Under way is only what has neither a result nor a file yet. The others already show their
    // final state while the fetching goes on.
    if (is_fetching && file->download_res == 0 && !QFileInfo::exists(file->fq_path))
        return ysubs_downloading;
    return subtitle_state(*file);
}

// `prefix` is that of automatic captions.
RowChoice subtitle_choice(const QString &language, const QString &prefix, eydl_subtitle_state state)
{
    const TLocaleItem *locale = find_language(language);
    QString text = locale ? u"%1 - %2"_s.arg(language, locale->lang_usr()) : language;
    // This code gets a text of its own, whatever the lookup has found.
    if (language == "qsm"_L1)
        text = translate_fmt(u"%s - audio impaired"_s, {language});
    if (!prefix.isEmpty())
        text = translate_fmt(u"%s (ai)"_s, {text});

    // The value carries the prefix, the language doesn't: "auto-en" and "en". So a caption and a
    // subtitle of one language differ in value but share the language.
    return {prefix + language, text, subtitle_hint(text, state, !prefix.isEmpty()), state, language};
}

} // namespace

const TLocaleItem *find_language(const QString &code)
{
    using enum EIntlSearchCriteria;
    // Null stands for no language, so callers have to check the result.
    if (code.trimmed().isEmpty())
        return nullptr;
    return get_international().find(code.trimmed(),
                                    {sc_lang_code, sc_iso639_1, sc_iso639_2, sc_lang_eng, sc_youtube});
}

RowChoices format_choices(const Tydl_meta_information &page, const QString &format, etarget_container target)
{
    const FormatOffer chosen = chosen_offer(page, format, target);
    const QList<FormatOffer> offers = format_offers(page, target);
    // A language is worth telling only where the offers differ in it. With no offers the lambda
    // isn't called, so first() is never reached on an empty list.
    const bool has_languages = std::ranges::any_of(
        offers, [&](const FormatOffer &offer) { return offer.language != offers.first().language; });
    RowChoices choices;
    for (const FormatOffer &offer : offers) {
        const bool is_chosen = offer.is_like(chosen);
        // The offer like the chosen one is replaced by the chosen one itself. Its ids then become
        // the value of the entry, which is what chosen_format() searches for.
        const RowChoice choice = format_choice(is_chosen ? chosen : offer, has_languages);
        const auto twin =
            std::ranges::find_if(choices, [&](const RowChoice &other) { return looks_like(choice, other); });
        // Of entries that look the same, the first one stays, as the offers come in order of
        // preference. The chosen one takes over the place of its twin instead of being dropped, so
        // the order is kept.
        if (twin == choices.end())
            choices += choice;
        else if (is_chosen)
            *twin = choice;
    }
    return choices;
}

int chosen_format(const RowChoices &choices, const Tydl_meta_information &page, const QString &format,
                  etarget_container target)
{
    // This finds the entry only if page, format and target are those that the list was made from.
    const auto found =
        std::ranges::find(choices, chosen_offer(page, format, target).ids(), &RowChoice::value);
    return found == choices.end() ? -1 : int(found - choices.begin());
}

RowChoices resolution_choices(const TAppSettings &settings)
{
    RowChoices choices;
    // The value is the resolution's name, by which a playlist's format and the preset are found in
    // the list.
    for (const TOptionChoice &choice : settings.description(setting::target_resolution.name).choices)
        choices += {enum_value_to_name(*choice.value.get<eTargetResolution>()), translate(choice.title),
                    translate(choice.hint)};
    return choices;
}

RowChoices container_choices(const TAppSettings &settings)
{
    RowChoices choices;
    // The settings list conversion profiles, but a download takes a container, so each profile is
    // translated into the name of its container.
    for (const TOptionChoice &choice : settings.description(setting::conversion_profile.name).choices)
        choices += {enum_value_to_name(container_for(*choice.value.get<EConversionProfile>())),
                    translate(choice.short_title), translate(choice.hint)};
    return choices;
}

RowChoices subtitle_choices(const Tydl_meta_information &page, const TProgressBloc &progress,
                            bool with_automatic, bool is_fetching)
{
    RowChoices choices;
    const auto add = [&](const QList<Tydl_subtitle> &subtitles, const QString &prefix) {
        QStringList languages;
        // Trimmed before they are compared, so that " en" and "en" become one entry. The order is
        // that of the codes, not of the names shown.
        for (const Tydl_subtitle &subtitle : subtitles)
            languages += subtitle.lang.trimmed();
        languages.sort();
        languages.removeDuplicates();
        for (const QString &language : languages)
            if (!language.isEmpty())
                choices += subtitle_choice(
                    language, prefix, shown_state(progress.subtitle_select(prefix + language), is_fetching));
    };
    add(page.subtitles, {});
    // Where the prefix is among the wanted subtitles, captions are listed even with the setting
    // off. Otherwise what is already chosen would have no entry.
    if (with_automatic || progress.subtitles_wanted.contains(automatic))
        add(page.automatic_captions, automatic);
    return choices;
}

RowChoices subtitle_choices_of_playlists()
{
    // These entries get no state, as they aren't tied to what one page has. subtitle_picker_hint()
    // recognizes them by that.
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
    // The first entry speaks for the whole list, since a list has states throughout or not at all.
    // An empty list goes on and is told as 0 available.
    if (!choices.isEmpty() && !choices.first().state)
        return translate(u"Select the subtitle languages to include, if available"_s);
    const int captions = int(std::ranges::count_if(
        choices, [](const RowChoice &choice) { return choice.value.startsWith(automatic); }));
    if (captions == 0)
        return translate_fmt(u"Select the subtitle(s) to include (%d available(s))"_s, {choices.size()});
    // With 5 entries, 2 of them captions, this tells 5 available, 3 normal and 2 automatic.
    return translate_fmt(u"Select the subtitle(s) to include (%d available(s) - %d normal, %d automatic)"_s,
                         {choices.size(), choices.size() - captions, captions});
}
