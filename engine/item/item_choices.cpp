#include "engine/item/item_choices.h"

#include "core/paths/environment.h"
#include "core/paths/file_system.h"
#include "core/paths/new_names.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "engine/item/work_state.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"

#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;
using TPath::Dot;

QString format_ids(const Tydl_meta_information &page, const QString &format_text)
{
    QStringList ids;
    for (const Tydl_stream_spec &stream : GetSelectedStreams(page, format_text))
        ids += stream.format_id;
    return ids.size() > 2 ? QString() : ids.join(u'+');
}

bool choose_format_of_page(ItemContext &context, bool is_first_page)
{
    const Tydl_meta_information &page = context.record.information;
    QString &chosen = context.record.progress.user_format;
    const bool takes_preset = chosen.isEmpty();
    if (takes_preset)
        chosen = context.surroundings.preset_format;
    if ((is_first_page || takes_preset) && !chosen.isEmpty() && !page.is_playlist())
        chosen = format_ids(page, chosen);
    context.prepare();
    return takes_preset;
}

void take_playlist_choices(ItemContext &context, const TProgressBloc &playlist)
{
    ItemRecord &record = context.record;
    TProgressBloc &progress = record.progress;
    const QString languages = progress.subtitles_wanted;
    hand_choices(playlist, progress);
    if (record.has_information() && !progress.user_format.isEmpty())
        progress.user_format = format_ids(record.information, progress.user_format);
    if (progress.subtitles_wanted != languages)
        progress.subtitles = context.storage.subtitles(record, progress.subtitles_wanted);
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

bool choose_final_name(ItemContext &context, const QString &name)
{
    TProgressBloc &progress = context.record.progress;
    const bool is_name = std::ranges::any_of(name, [](QChar sign) { return sign != u' ' && sign != u'.'; });
    if (name == progress.final_name || !is_name)
        return false;
    progress.final_name = name;
    const QString old_path = progress.final_fqpath;
    const QString folder = TPath::ExtractDirectory(old_path);
    const QString extension = TPath::ExtractExtension(old_path, Dot::Last);
    if (!folder.isEmpty())
        progress.final_fqpath = TPath::media_file_path(folder, name, extension.mid(1));
    const bool is_at_rest = context.record.state == yst_info_avail || context.record.state == yst_done;
    if (is_at_rest && progress.final_fqpath != old_path && QFileInfo(progress.final_fqpath).isFile())
        note_final_file(progress);
    return true;
}

bool choose_target_folder(ItemContext &context, const QString &folder)
{
    ItemRecord &record = context.record;
    const QString path = TPath::IncludeTrailingPathDelimiter(TPath::ResolveEnvVarReferences(folder, true));
    if (std::exchange(record.progress.final_folder, path) == path)
        return false;
    if (record.has_information())
        record.progress.final_fqpath =
            compute_final_path(record.progress, context.storage.place(record, context.playlist_title()));
    return true;
}

void choose_final_path(TProgressBloc &progress, const QString &path)
{
    progress.final_fqpath = path;
    progress.final_name = TPath::ExtractFileNameNoExtension(path, Dot::Last);
}

void avoid_taken_path(TProgressBloc &progress, const std::function<bool(const QString &path)> &is_taken)
{
    if (have_final_file(progress) || !is_taken(progress.final_fqpath))
        return;
    QString path = TPath::SuggestNewFileName(progress.final_fqpath);
    while (is_taken(path) || TPath::PathExists(path))
        path = TPath::SuggestNewFileName(path, true);
    choose_final_path(progress, path);
}
