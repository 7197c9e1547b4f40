/*
 * Changes a download's record when a format, subtitles or a name are chosen. Where a format is
 * chosen through the context, `user_format` is written first and `prepare()` called next, and the
 * streams are read again only after that; whatever is needed of the old streams must be noted
 * before. Functions that get only a record or its progress don't call `prepare()`, so that is left
 * to their caller. A twin is another format that counts as like the chosen one, found among the
 * page's offers or the delivered films.
 */
#include "engine/item/item_choices.h"

#include "core/paths/valid_names.h"
#include "engine/item/title_records.h"
#include "engine/item/work_state.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"

#include <QRegularExpression>

#include <algorithm>
#include <functional>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

// The page without the first chosen stream that has not come; the same where all have.
Tydl_meta_information without_missing_stream(const ItemRecord &record)
{
    Tydl_meta_information page = record.information;
    for (const TStreamState &chosen : record.progress.streams) {
        // A stream has come once it has a file whose name doesn't end in ".part". The search stops
        // at the first that hasn't, so one call takes out one format id. If the page doesn't list
        // that id, the page stays the same, which callers read as nothing missing.
        const QString file = download_file(chosen);
        if (!file.isEmpty() && !file.endsWith(".part"_L1))
            continue;
        page.streams.removeIf(
            [&](const Tydl_stream_spec &stream) { return stream.format_id == chosen.stream_id; });
        break;
    }
    return page;
}

} // namespace

bool is_named_after(const QString &name, const QString &title)
{
    static const QRegularExpression number(uR"(^(\(\d+\))?$)"_s);
    // With the title "Film", both "Film" and "Film(2)" pass, but "Film 2" and "Film (2)" don't,
    // since only a bare number in parentheses may follow.
    return std::ranges::any_of(
        QStringList{title, TPath::MakeValidFileNameOnly(title)},
        [&](const QString &own) { return name.startsWith(own) && name.sliced(own.size()).contains(number); });
}

bool choose_format_of_page(ItemContext &context, const Tydl_meta_information *earlier)
{
    const Tydl_meta_information &page = context.record.information;
    TProgressBloc &progress = context.record.progress;
    QString &chosen = progress.user_format;
    // The ids of the earlier page may mean nothing on this one, so the streams they stood for are
    // looked up there and the nearest ones here are joined, as in "137+140".
    if (earlier && !chosen.isEmpty() && !page.is_playlist()) {
        QStringList ids;
        for (const Tydl_stream_spec &stream :
             nearest_streams(page, GetSelectedStreams(*earlier, chosen, tgc_remux)))
            ids += stream.format_id;
        chosen = ids.join(u'+');
    }
    // Asked only now, because the step above leaves nothing chosen when no stream comes near; the
    // preset then steps in as for a first page.
    const bool takes_preset = chosen.isEmpty();
    if (takes_preset)
        chosen = context.surroundings.preset_format;
    if ((!earlier || takes_preset) && !chosen.isEmpty() && !page.is_playlist())
        chosen = chosen_offer(page, chosen, progress.conversion.target_container).ids();
    // Noted before `prepare()`, which may put other streams into the record; the files at work are
    // still known by these ids.
    const QString streams_before = progress.stream_ids();
    const bool had_one = progress.streams.size() == 1;
    context.prepare();
    // Some formats are called after a rate that is measured anew. Only of several do the files have that
    // name.
    if (earlier && had_one && progress.streams.size() == 1 && progress.work_files.has_part_of(streams_before))
        progress.work_files.take_streams(progress.stream_ids());
    return takes_preset;
}

void forget_film(TProgressBloc &progress, const QString &name_from_page)
{
    // Must be given the name from the earlier page, as the new one wouldn't match and the old name
    // would pass for a typed one.
    if (is_named_after(progress.final_name, name_from_page)) // else the user has typed it
        progress.final_name.clear();
    progress.thumbnail_fqpath.clear();
    progress.deliveries.delivered.clear();
    if (progress.work_files.has_file())
        progress.work_files.forget();
}

QString twin_of_missing_format(const ItemRecord &record)
{
    const Tydl_meta_information rest = without_missing_stream(record);
    // The same number of streams means that nothing could be taken out, so there is nothing to
    // replace.
    if (rest.streams.size() == record.information.streams.size())
        return {};
    const etarget_container target = record.progress.conversion.target_container;
    const FormatOffer chosen = chosen_offer(record.information, record.progress.user_format, target);
    const QList<FormatOffer> offers = format_offers(rest, target);
    // The chosen format is judged on the full page, as the remaining one lacks a stream of it. The
    // first offer that is like it and stands no lower wins.
    const auto twin = std::ranges::find_if(offers, [&](const FormatOffer &offer) {
        return offer.is_like(chosen) && offer.standing() >= chosen.standing();
    });
    return twin == offers.end() ? QString() : twin->ids();
}

void take_twin_of_missing_format(ItemContext &context)
{
    TProgressBloc &progress = context.record.progress;
    // Must come before the page loses the stream: afterwards nothing more could be taken out, and
    // the twin would always be empty. Call this only where there is a twin, or the chosen format
    // is emptied.
    progress.user_format = twin_of_missing_format(context.record);
    context.record.information = without_missing_stream(context.record); // until the page is read anew
    const bool comes_with_others = progress.streams.size() > 1;
    context.prepare();
    if (comes_with_others && progress.streams.size() > 1) // in files that their formats name
        progress.work_files.take_streams(progress.stream_ids());
}

bool take_delivered_twin(ItemContext &context)
{
    const Tydl_meta_information &page = context.record.information;
    TProgressBloc &progress = context.record.progress;
    const FormatOffer chosen = chosen_offer(page, progress.user_format, progress.conversion.target_container);
    const QString format = progress.user_format;
    // Goes through a copy of the list, since `prepare()` works on the record that holds it.
    for (const DeliveredFile &film : QList(progress.deliveries.delivered)) {
        const FormatOffer twin = chosen_offer(page, film.streams, tgc_remux);
        // Passes over the format that is chosen already, films whose streams this page no longer
        // offers as they were, and those of another quality.
        if (twin.ids() == chosen.ids() || twin.ids() != film.streams || !twin.is_like(chosen))
            continue;
        progress.user_format = film.streams;
        context.prepare();
        if (!films_at_hand(context.record).isEmpty())
            return true;
    }
    // The last try may have left its format in the record. It is put back, and the record is
    // prepared again only if a try had changed it.
    if (std::exchange(progress.user_format, format) != format)
        context.prepare();
    return false;
}

void choose_subtitles(ItemContext &context)
{
    TProgressBloc &progress = context.record.progress;
    progress.subtitles = context.storage.subtitles(context.record, progress.subtitles_wanted);
}

void include_automatic_captions(ItemContext &context)
{
    if (!context.surroundings.automatic_subtitles)
        return;
    QString &wanted = context.record.progress.subtitles_wanted;
    const QString with_captions = with_automatic_captions(context.record.information, wanted);
    if (wanted == with_captions)
        return;
    wanted = with_captions;
    choose_subtitles(context);
    context.save();
}

QString fetched_languages(const TProgressBloc &progress)
{
    QStringList languages;
    for (const TSubtitleFile &subtitle : subtitle_list_available(progress, false))
        languages += subtitle.id();
    return languages.join(u' ');
}

QString time_of_recording(const QString &name)
{
    // The wide colon is accepted beside the plain one, so "News 2026-05-01 20：15(1)" gives "
    // 2026-05-01 20：15" with its leading space. A time that anything but such a number follows
    // doesn't count.
    static const QRegularExpression time(uR"( \d{4}-\d\d-\d\d \d\d[:：]\d\d([:：]\d\d)?(?=(\(\d+\))?$))"_s);
    return time.match(name).captured();
}

void name_recording(ItemRecord &record, const QDateTime &now)
{
    const auto without_time = [](QString name) { return name.remove(time_of_recording(name)); };
    TProgressBloc &progress = record.progress;
    const QString channel = without_time(title_name(record));
    const QString row = without_time(progress.final_name);
    // After a first recording at 20:15, one at 21:30 turns "News 2026-05-01 20:15" into "News
    // 2026-05-01 21:30". A typed "My show" stays for the first recording and gets a time from the
    // second on.
    const bool is_next = !progress.deliveries.delivered.isEmpty();
    const bool is_typed = !is_named_after(row, channel);
    if (!progress.live_stream || (is_typed && !is_next)) // the name is for one recording
        return;
    const QString name = row + now.toString(u" yyyy-MM-dd hh:mm"_s);
    // A second recording within the same minute would get the name of the one before, so the
    // seconds are added, as in "News 2026-05-01 20:15:42".
    progress.final_name =
        is_next && progress.final_name.startsWith(name) ? name + now.toString(u":ss"_s) : name;
}

void return_to_made_file(TProgressBloc &progress)
{
    const QList<DeliveredFile> &files = progress.deliveries.delivered;
    // Searched from the end, so of several files that fit, the one listed last wins. If none fits,
    // the path stays.
    const auto last = std::find_if(files.rbegin(), files.rend(), [&](const DeliveredFile &file) {
        return file.is_there && is_as_chosen(file, progress);
    });
    if (last != files.rend())
        choose_final_path(progress, last->path);
}

void choose_last_file(TProgressBloc &progress)
{
    const QList<DeliveredFile> &files = progress.deliveries.delivered;
    const auto last = std::find_if(files.rbegin(), files.rend(), std::mem_fn(&DeliveredFile::is_there));
    // Needs at least one delivered file. If none is there any more, the last one listed still
    // tells how it was made.
    const DeliveredFile file = last == files.rend() ? files.last() : *last;
    progress.user_format = file.streams;
    progress.subtitles_wanted = file.subtitles;
    progress.conversion = file.conversion;
}
