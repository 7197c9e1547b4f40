// What a download does as a playlist.

#include "core/tasks/slices.h"
#include "engine/item/video_downloader.h"

#include <QUrlQuery>

#include <algorithm>

using namespace Qt::StringLiterals;

// Titles that are there already stay, and so do those that the user wanted and the page no longer names.
void Tvideo_downloader::take_titles(const QList<ItemRecordPtr> &records,
                                    const QList<Tydl_playlist_entry> &old_entries)
{
    // The index of a title in titles_ is also that of its entry in record_.information.entries. So
    // titles_ is emptied and filled anew in the order of the records.
    const QList<Tvideo_downloader *> old_titles = std::exchange(titles_, {});
    QHash<QString, Tvideo_downloader *> known;
    for (Tvideo_downloader *title : old_titles)
        known.insert(title->download_id(), title);
    for (const ItemRecordPtr &record : records) {
        // take() removes each match, so what is left in known afterwards is what no record names.
        // Of two records with the same id, the second finds null and gets a new object.
        Tvideo_downloader *title = known.take(record->id);
        titles_ += title ? title : new Tvideo_downloader(surroundings_, record, this);
    }
    for (qsizetype index = 0; index < old_titles.size(); ++index) {
        Tvideo_downloader *title = old_titles[index];
        if (!known.contains(title->download_id()))
            continue;
        if (title->user_wanted()) {
            titles_ += title;
            // Title and old entry are appended together, which keeps both lists in step.
            record_.information.entries += old_entries[index];
            save_entries_soon();
        } else {
            // The title is not in titles_ any more, so forget_title would find no index for it and
            // leave the entries alone.
            title->delete_item(true, false);
        }
    }
}

const Tydl_playlist_entry &Tvideo_downloader::entry_of(Tvideo_downloader &title) const
{
    // The title has to be in titles_: for a stranger, indexOf gives -1, which at() doesn't allow.
    return record_.information.entries.at(titles_.indexOf(&title));
}

void Tvideo_downloader::forget_title(Tvideo_downloader *title)
{
    const qsizetype index = titles_.indexOf(title);
    if (index < 0)
        return;
    titles_.removeAt(index);
    record_.information.entries.removeAt(index);
    if (titles_.isEmpty())
        delete_item(true, false);
    else
        save_entries_soon();
}

// The file holds the whole list, and often many titles go at once.
void Tvideo_downloader::save_entries_soon()
{
    // The first call sets the flag and the timer; further ones before it fires change nothing.
    // Removing 50 titles in one go leads to one write.
    if (std::exchange(are_entries_due_, true))
        return;
    QTimer::singleShot(0, this, [this] {
        are_entries_due_ = false;
        // The worker gets copies taken when the timer fires, so they hold all changes made since
        // the first call.
        surroundings_.document_worker.start(
            [storage = storage_, record = record_] { storage.save_entries(record); });
    });
}

bool Tvideo_downloader::start_titles()
{
    const QList<Tvideo_downloader *> wanted = list_wanted(true);
    if (wanted.isEmpty())
        return false;
    titles_to_start_ = {wanted.begin(), wanted.end()};
    // This has to come before any look_at_titles, which does nothing in another state.
    enter(yst_downloading);
    run_in_slices(this, [this] {
        // Each call handles one title, and true asks for the next. The look at the end is needed
        // when no title could be started, since the playlist would otherwise stay in
        // yst_downloading.
        if (titles_to_start_.isEmpty()) {
            look_at_titles();
            return false;
        }
        const QPointer<Tvideo_downloader> title = titles_to_start_.takeFirst();
        if (title && title->state() != yst_done && !title->start_download())
            title->start_get_infos();
        return true;
    });
    return true;
}

bool Tvideo_downloader::stop_titles(std::chrono::milliseconds kill_timeout,
                                    const std::function<void(eydl_stop_result)> &done)
{
    struct Results {
        // The count starts at 1 for the loop itself, so done can't be called before all titles
        // were visited. With two titles at work it rises to 3, and done follows the third take.
        int open = 1;
        eydl_stop_result gravest = ysr_nothing_to_stop;
    };
    const auto results = std::make_shared<Results>();
    const auto take = [results, done](eydl_stop_result result) {
        results->gravest = std::max(results->gravest, result);
        if (--results->open == 0)
            done(results->gravest);
    };
    // An unfinished start_titles finds the list empty at its next slice and ends.
    titles_to_start_.clear();
    // From the last on: those that wait go before those that run, whose place they would take.
    run_in_slices(
        this, [=, this, left = QList<QPointer<Tvideo_downloader>>(titles_.begin(), titles_.end())]() mutable {
            if (left.isEmpty()) {
                look_at_titles();
                take(ysr_nothing_to_stop);
                return false;
            }
            const QPointer<Tvideo_downloader> title = left.takeLast();
            if (title && in_temporary_state(title->state())) {
                // Counted before the call, in case take is called while stop_async still runs.
                ++results->open;
                title->stop_async(kill_timeout, take);
            }
            return true;
        });
    return true;
}

// When no title is at work any more, the playlist has come to rest too.
void Tvideo_downloader::look_at_titles()
{
    if (state() != yst_downloading || std::exchange(is_look_due_, true))
        return;
    QTimer::singleShot(0, this, [this] {
        is_look_due_ = false;
        const QList<Tvideo_downloader *> wanted = list_wanted(true);
        // Titles still to be started mean that the loop in start_titles goes on, and it looks
        // again at its end.
        if (!titles_to_start_.isEmpty() ||
            std::ranges::any_of(wanted, in_temporary_state, &Tvideo_downloader::state))
            return;
        const auto is_done = [](const Tvideo_downloader *title) { return title->state() == yst_done; };
        // With two of three wanted titles done, has_final_file is false. Where none is wanted any
        // more, all_of gives true.
        happen(ItemEvent::titles_settled, {.has_final_file = std::ranges::all_of(wanted, is_done)});
    });
}

QList<Tvideo_downloader *> Tvideo_downloader::list_children(bool with_metainfo) const
{
    QList<Tvideo_downloader *> titles = titles_;
    // This relies on the order of the state's enumerators: those before yst_info_avail count as
    // having no information yet.
    if (with_metainfo)
        titles.removeIf([](const Tvideo_downloader *title) { return title->state() < yst_info_avail; });
    return titles;
}

QList<Tvideo_downloader *> Tvideo_downloader::list_wanted(bool wanted) const
{
    QList<Tvideo_downloader *> titles = titles_;
    titles.removeIf([wanted](const Tvideo_downloader *title) { return title->user_wanted() != wanted; });
    return titles;
}

qsizetype Tvideo_downloader::finished_count() const
{
    return std::ranges::count(titles_, yst_done, &Tvideo_downloader::state);
}

qsizetype Tvideo_downloader::find_entry_index(const QString &url) const
{
    const QUrlQuery query(QUrl(url.isEmpty() ? this->url() : url));
    // The name of a parameter doesn't matter, only whether its value is the id of an entry; the
    // first match in the query wins. For "?v=abc&list=xyz" and an entry "abc" at place 4, the
    // result is 4.
    for (const auto &[name, value] : query.queryItems(QUrl::FullyDecoded)) {
        const auto &entries = metainfo().entries;
        const auto found = std::ranges::find(entries, value, &Tydl_playlist_entry::id);
        if (!value.isEmpty() && found != entries.end())
            return found - entries.begin();
    }
    return -1;
}
