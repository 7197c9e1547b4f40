#include "engine/item/item_moves.h"

#include "core/files/file_operations.h"
#include "core/paths/file_system.h"
#include "engine/item/item_choices.h"
#include "engine/item/page_summary.h"
#include "engine/item/title_records.h"
#include "engine/model/item_files.h"

namespace {

void work_out_paths(ItemContext &context)
{
    if (context.record.has_information())
        context.prepare();
    choose_subtitles(context);
}

// The old folder may be gone, and the page's document with it.
void bring_document(ItemContext &context, const ItemStorage &old, const QList<Tydl_playlist_entry> &entries)
{
    ItemRecord &record = context.record;
    const ItemStorage &storage = context.storage;
    if (!record.has_information() || TFile::Copy(old.info_path(record.id), storage.info_path(record.id)))
        return;
    if (record.information.is_playlist()) { // without one, its titles would come back as single downloads
        storage.save_document(record, summarise(record.information, {}));
        storage.save_metainfo_playlist(record, entries);
    } else if (record.information.is_short) { // so it is analysed anew
        record.information.creation_timestamp = 0;
    }
}

} // namespace

bool change_working_folder(ItemContext &context, const QString &folder,
                           const QList<Tydl_playlist_entry> &entries)
{
    ItemRecord &record = context.record;
    const bool may_lose_files = context.surroundings.trash.holds(record.id);
    if (may_lose_files || !list_temp_file(record.progress).isEmpty() || !TPath::ForceDirectories(folder))
        return false;
    const ItemStorage old = context.storage;
    context.storage.working_folder = folder;
    record.progress.thumbnail_fqpath.clear();
    // Thousands of titles that nobody has touched have no files, and need none.
    const bool has_files = !record.entry || record.progress.user_wanted || old.is_saved(record.id);
    if (context.is_listed() && has_files) {
        bring_document(context, old, entries);
        context.surroundings.trash.add(old.working_folder, {record.id});
    }
    work_out_paths(context);
    if (has_files)
        context.save();
    return true;
}

bool change_headers(ItemContext &context, const QString &headers)
{
    ItemRecord &record = context.record;
    TFullRequest request = record.progress.request;
    request.headers = headers;
    // By its id the playlist finds the title again.
    const QString id = record.entry ? record.id : request.build_url_hash();
    if (id != record.id) {
        const ItemTrash &trash = context.surroundings.trash;
        const bool may_lose_files = trash.holds(record.id) || trash.holds(id);
        if (context.is_listed() && (may_lose_files || !context.storage.rename_files(record.id, id)))
            return false;
        record.progress.thumbnail_fqpath.replace(record.id, id);
        record.id = id;
    }
    record.progress.request = request;
    work_out_paths(context);
    context.save();
    return true;
}

ItemRecord record_of_address(const ItemContext &context, const QString &url)
{
    const TProgressBloc &chosen = context.record.progress;
    TFullRequest request = chosen.request;
    request.move_to(url);
    request.playlist_index = 0;
    request.named_subtitles.clear();
    request.page.clear();
    request.page_headers.clear();
    request.ways.clear();
    request.programme = 0;
    request.playlist.clear();
    ItemRecord record = std::move(*context.storage.open(request, context.surroundings.is_in_use));
    if (!record.has_information()) {
        hand_choices(chosen, record.progress);
        record.progress.prefer_playlist = chosen.prefer_playlist;
    }
    return record;
}
