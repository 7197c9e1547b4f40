#include "engine/item/item_choices.h"

#include "core/paths/new_names.h"
#include "core/paths/path_parts.h"
#include "engine/item/title_records.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;
using TPath::Dot;

bool choose_format_of_page(ItemContext &context, const Tydl_meta_information *earlier)
{
    const Tydl_meta_information &page = context.record.information;
    TProgressBloc &progress = context.record.progress;
    QString &chosen = progress.user_format;
    if (earlier && !chosen.isEmpty() && !page.is_playlist()) {
        QStringList ids;
        for (const Tydl_stream_spec &stream :
             nearest_streams(page, GetSelectedStreams(*earlier, chosen, tgc_remux)))
            ids += stream.format_id;
        chosen = ids.join(u'+');
    }
    const bool takes_preset = chosen.isEmpty();
    if (takes_preset)
        chosen = context.surroundings.preset_format;
    if ((!earlier || takes_preset) && !chosen.isEmpty() && !page.is_playlist())
        chosen = chosen_offer(page, chosen, progress.conversion.target_container).ids();
    context.prepare();
    return takes_preset;
}

bool replace_missing_format(ItemContext &context)
{
    TProgressBloc &progress = context.record.progress;
    const Tydl_meta_information &page = context.record.information;
    const etarget_container target = progress.conversion.target_container;
    const auto missing = std::ranges::find_if(progress.streams, [](const TStreamState &stream) {
        const QString file = download_file(stream);
        return file.isEmpty() || file.endsWith(".part"_L1);
    });
    if (missing == progress.streams.end())
        return false;
    Tydl_meta_information rest = page;
    rest.streams.removeIf(
        [&](const Tydl_stream_spec &stream) { return stream.format_id == missing->stream_id; });
    const FormatOffer chosen = chosen_offer(page, progress.user_format, target);
    const QList<FormatOffer> offers = format_offers(rest, target);
    const auto twin =
        std::ranges::find_if(offers, [&](const FormatOffer &offer) { return offer.is_like(chosen); });
    if (twin == offers.end())
        return false;
    progress.user_format = twin->ids();
    context.record.information = rest; // until the page is read anew
    const bool comes_with_others = progress.streams.size() > 1;
    context.prepare();
    if (comes_with_others && progress.streams.size() > 1) // in files that their formats name
        progress.work_files.take_streams(progress.stream_ids());
    return true;
}

void choose_subtitles(ItemContext &context)
{
    TProgressBloc &progress = context.record.progress;
    progress.subtitles = context.storage.subtitles(context.record, progress.subtitles_wanted);
}

QString fetched_languages(const TProgressBloc &progress)
{
    QStringList languages;
    for (const TSubtitleFile &subtitle : subtitle_list_available(progress, false))
        languages += (subtitle.is_automatic ? u"auto-"_s : QString()) + subtitle.lang_code;
    return languages.join(u' ');
}

void name_recording(ItemRecord &record, const QDateTime &now)
{
    // Another row of that title has made avoid_taken_path() add a number.
    static const QRegularExpression time(uR"( \d{4}-\d\d-\d\d \d\d[:：]\d\d([:：]\d\d)?(?=(\(\d+\))?$))"_s);
    static const QRegularExpression number(uR"(^(\(\d+\))?$)"_s);
    TProgressBloc &progress = record.progress;
    const QString channel = title_name(record).remove(time);
    const QString row = QString(progress.final_name).remove(time);
    const bool is_next = !progress.deliveries.delivered.isEmpty();
    const bool is_typed = !row.startsWith(channel) || !row.sliced(channel.size()).contains(number);
    if (!progress.live_stream || (is_typed && !is_next)) // the name is for one recording
        return;
    const QString name = row + now.toString(u" yyyy-MM-dd hh:mm"_s);
    progress.final_name =
        is_next && progress.final_name.startsWith(name) ? name + now.toString(u":ss"_s) : name;
}

void choose_final_path(TProgressBloc &progress, const QString &path)
{
    progress.final_fqpath = path;
    progress.final_name = TPath::ExtractFileNameNoExtension(path, Dot::Last);
}

bool avoid_taken_path(TProgressBloc &progress, const std::function<bool(const QString &path)> &is_taken)
{
    if (have_final_file(progress) || !is_taken(progress.final_fqpath))
        return false;
    choose_final_path(progress, TPath::next_free_name(progress.final_fqpath, is_taken));
    return true;
}
