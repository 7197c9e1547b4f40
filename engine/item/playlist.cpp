/*
 * Keeps the titles of a playlist, in order, and leads them through analysis, the opening of nested
 * lists, download and stop. take() matches fresh records with the present titles, and watch() ties
 * each title's signals to this object. Work waits in two queues: to_start_ is emptied by
 * start_titles(), which passes titles without an analysis on to to_analyse_, and feed_analyses()
 * takes from that as places come free. Changes call look_soon(), which feeds the queue once
 * control is back in the event loop and tells when all has settled. Long loops run in slices, so
 * titles may vanish between two steps and are held by QPointer.
 */
#include "engine/item/playlist.h"

#include "core/net/site.h"
#include "core/tasks/slices.h"
#include "core/tasks/worker.h"
#include "engine/item/video_downloader.h"

#include <QUrlQuery>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;

namespace {

// The entries of one extractor in one list are mostly alike.
std::pair<QString, QString> family(const Tydl_playlist_entry &entry)
{
    return {entry.ie_key, entry.listed_at};
}

bool is_list(const Tvideo_downloader &title) // that has not been read yet
{
    return title.entry() && title.entry()->kind == EntryKind::list;
}

bool is_stopped(const Tvideo_downloader &title)
{
    return title.state() == yst_info_failed && title.download_stop_reason() == ydsr_user_stopped;
}

} // namespace

// Titles whose id comes again are kept as objects and get the new entry. What remains in known
// after the loop is what the new reading lacks.
void Playlist::take(const QList<ItemRecordPtr> &records)
{
    read_lists_.clear();
    std::erase_if(readings_, [](const auto &reading) { return !reading.second->is_running(); });
    // This has to come before titles_ is emptied, as it is gathered from the titles.
    const QSet<QString> opened = opened_lists();
    const Titles old_titles = std::exchange(titles_, {});
    QHash<QString, Tvideo_downloader *> known;
    for (Tvideo_downloader *title : old_titles)
        known.insert(title->download_id(), title);
    for (const ItemRecordPtr &record : records) {
        Tydl_playlist_entry &entry = *record->entry;
        Tvideo_downloader *title = known.take(record->id);
        if (opened.contains(entry.url))
            entry.kind = EntryKind::list; // there may be more in it by now
        // At the first reading the marks stay as the records have them. Later, a list that grows
        // from three titles to four marks the fourth, and titles still marked stay so.
        if (!old_titles.isEmpty())
            entry.is_new = !title || (title->entry() && title->entry()->is_new);
        if (title)
            title->entry() = entry;
        titles_ += title ? title : make_title(record);
    }
    if (!old_titles.isEmpty())
        save_entries_soon(); // which of them are new
    for (Tvideo_downloader *title : old_titles) {
        if (!known.contains(title->download_id()))
            continue;
        // A missing title survives if the user wants it, if it has a recording, or if it came from
        // a nested list, whose titles the outer page doesn't name. The others are no longer in
        // titles_ when they are deleted, so forget() ignores them.
        if (title->user_wanted() || title->has_recording() ||
            (title->entry() && !title->entry()->listed_at.isEmpty())) {
            titles_ += title;
        } else {
            title->delete_item(true, false);
        }
    }
}

QSet<QString> Playlist::opened_lists() const
{
    QSet<QString> lists;
    for (const Tvideo_downloader *title : titles_)
        if (title->entry() && !title->entry()->listed_at.isEmpty()) // else it stands in the playlist itself
            lists += title->entry()->listed_at;
    return lists;
}

// Titles that ended before this call won't signal it again, so what they tell is learnt here.
void Playlist::look_for_lists()
{
    looks_for_lists_ = !context_.record.progress.is_stopped;
    for (const Tvideo_downloader *title : titles_)
        learn_from_end(*title);
    look_soon();
}

// Tells whether there is anything to look into now. A title that is still stopping calls this
// again at its next change of state, once.
bool Playlist::read_on()
{
    for (Tvideo_downloader *title : titles_)
        if (is_stopped(*title))
            title->reset_error_state(false);
        else if (title->is_stopping()) // it ends only now
            connect(title, &Tvideo_downloader::OnYdlOperation, this, &Playlist::read_on,
                    Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    look_for_lists();
    return !to_look_into().isEmpty();
}

// No entry tells that it is a list, so the first of each family is looked into. The others are taken for the
// same, until one is a film; then the rest open once they are chosen, as a creator's films in parts do.
Playlist::Waiting Playlist::to_look_into() const
{
    Waiting found;
    QSet<std::pair<QString, QString>> families;
    for (Tvideo_downloader *title : titles_) {
        if (!looks_for_lists_ || !title->entry() || title->entry()->kind == EntryKind::film)
            continue;
        const auto own = family(*title->entry());
        // Known lists are all found, but of unknown ones only the first of a family. Of A, B and
        // C, alike and unknown, A is found alone; if it turns out a list, so do B and C and both
        // are found, and if a film, none is.
        if (title->state() == yst_ready && (is_list(*title) || !families.contains(own)))
            found += title;
        // A family counts as seen even if its first title isn't ready, so the others wait while
        // that one is being analysed.
        families += own;
    }
    return found;
}

// Whether a title is a list, so that its family is taken for the same.
void Playlist::learn(const Tvideo_downloader &title, EntryKind kind)
{
    const bool is_film = title.state() >= yst_info_avail; // else its page may be out of order
    const QSet<QString> opened = opened_lists();
    const auto is_guessed = [&](const Tydl_playlist_entry &entry) {
        return family(entry) == family(*title.entry()) &&
               (entry.kind == EntryKind::unknown || (is_film && !opened.contains(entry.url)));
    };
    for (Tvideo_downloader *other : titles_)
        if (other == &title || (other->entry() && is_guessed(*other->entry())))
            other->entry()->kind = kind;
    save_entries_soon();
}

// A stop by the user says nothing about the page, so such a title teaches nothing. One already
// known as a film is passed over, which spares its family another round at each later change of
// state.
void Playlist::learn_from_end(const Tvideo_downloader &title)
{
    const bool has_failed = title.state() == yst_info_failed || title.state() == yst_info_none;
    const bool has_ended = title.state() >= yst_info_avail || (has_failed && !is_stopped(title));
    if (has_ended && title.entry() && title.entry()->kind != EntryKind::film)
        learn(title, EntryKind::film);
}

qsizetype Playlist::unread_lists() const
{
    return std::ranges::count_if(titles_, [](const auto *title) { return is_list(*title); });
}

// While the playlist is open its new titles are in view, so none are counted.
qsizetype Playlist::new_titles() const
{
    return is_open_ ? 0 : std::ranges::count_if(titles_, &Tvideo_downloader::is_new);
}

void Playlist::set_open(bool value)
{
    // Only the change from open to closed goes on from here: that is when the titles shown stop
    // being new.
    if (!std::exchange(is_open_, value) || value)
        return;
    for (Tvideo_downloader *title : titles_) // the titles of lists are still to come
        if (title->entry() && !is_list(*title) && std::exchange(title->entry()->is_new, false))
            save_entries_soon();
}

// False means that the list was not opened and is still there. Otherwise its titles follow later
// from the worker, or it has been removed as empty or as a circle.
bool Playlist::open_list(Tvideo_downloader &list, const Tydl_meta_information &page)
{
    const TFullRequest &request = context_.record.progress.request;
    // The playlist's own two addresses belong to the circle as well: a list that leads back to the
    // playlist would otherwise be opened within itself without end.
    const QSet<QString> around = read_lists_ + QSet{request.url, context_.record.information.webpage_url};
    const bool is_circle = around.contains(list.url()) || around.contains(page.webpage_url);
    const bool is_empty = page.entries.isEmpty();
    // This comes before learn(), as a page that couldn't be read in full is no proof of an empty
    // list.
    if (is_empty && page.is_incomplete)
        return false;
    learn(list, EntryKind::list);
    if (is_empty || is_circle) {
        // The last title stays, for its removal would empty the playlist and emit emptied().
        const bool has_others = titles_.size() > 1;
        if (has_others)
            list.delete_item(true, false);
        return has_others;
    }
    read_lists_ += {list.url(), page.webpage_url};
    context_.record.information.is_incomplete |= page.is_incomplete;
    run_on_worker(
        this,
        [storage = context_.storage, playlist = context_.record, entry = *list.entry(), page,
         in_use = entries()] { return storage.nested_titles(playlist, entry, page, in_use); },
        [this, opened = QPointer(&list)](const QList<ItemRecordPtr> &records) {
            if (opened)
                add_titles(*opened, records);
        },
        &context_.surroundings.document_worker);
    return true;
}

// They are as wanted as the list was.
void Playlist::add_titles(Tvideo_downloader &list, const QList<ItemRecordPtr> &records)
{
    // The list marks the place and goes last: with A, L, B and the new x and y, the order becomes
    // A, x, L, B, then A, x, y, L, B, and then L is deleted. Titles that the playlist had when
    // this began are skipped.
    run_in_slices(&list, [this, &list, left = records, known = ids()]() mutable {
        if (left.isEmpty()) {
            list.delete_item(true, false);
            return false;
        }
        const ItemRecordPtr record = left.takeFirst();
        if (known.contains(record->id))
            return true;
        record->progress.user_wanted |= list.user_wanted();
        record->entry->is_new = list.entry()->is_new;
        Tvideo_downloader *title = make_title(record);
        titles_.insert(titles_.indexOf(&list), title);
        if (title->user_wanted())
            title->save(); // or it would be forgotten with the list
        if (title->user_wanted() && !title->has_arrived() && owner_.state() == yst_downloading)
            start_title(*title);
        return true;
    });
}

Tvideo_downloader *Playlist::make_title(const ItemRecordPtr &record)
{
    return watch(new Tvideo_downloader(context_.surroundings, record, &owner_));
}

// All connections have this object as receiver, so that replace() can cut them with one call.
Tvideo_downloader *Playlist::watch(Tvideo_downloader *title)
{
    connect(title, &Tvideo_downloader::removed, this, [this, title] { forget(title); });
    connect(title, &Tvideo_downloader::OnYdlUserWantedChange, this, &Playlist::look_soon);
    connect(title, &Tvideo_downloader::OnYdlProgress, this, [this, title] {
        // A title that awaits something frees its place among the analyses, so another may get its
        // turn.
        if (title->awaited() != Awaited::nothing) // others needn't
            look_soon();
    });
    connect(title, &Tvideo_downloader::OnYdlOperation, this, [this, title](eydl_state state) {
        learn_from_end(*title);
        if (state > yst_info_avail && in_temporary_state(state))
            emit title_started();
        else
            look_soon();
    });
    return title;
}

// Titles listed at the same address share one reading, and the playlist's own titles go under an
// empty address. A reading that can't tell of this title is replaced by one made from the present
// entries.
void Playlist::ask_list(const Tvideo_downloader &title, const ListReading::Take &take)
{
    const bool is_title = title.entry().has_value();
    const QString listed_at = is_title ? title.entry()->listed_at : title.request().page;
    std::unique_ptr<ListReading> &reading = readings_[listed_at];
    if (!reading || !reading->can_tell(title.download_id())) {
        if (reading)
            reading.release()->deleteLater(); // it may be telling others
        QList<Tydl_playlist_entry> titles = entries();
        titles.removeIf([&](const Tydl_playlist_entry &entry) { return entry.listed_at != listed_at; });
        // A title without an entry isn't part of a list here, so the reading is told of it alone.
        if (!is_title)
            titles = {{.download_id = title.download_id(), .url = title.url()}};
        reading = std::make_unique<ListReading>(
            context_, listed_at.isEmpty() ? context_.record.progress.request.url : listed_at, titles);
    }
    reading->ask(title.download_id(), [this, take, is_title](const ListAnswer &answer) {
        // The answer is taken before the entries are saved, as taking it may change them.
        take(answer);
        if (is_title)
            save_entries_soon(); // it may have taken new addresses
    });
}

void Playlist::delete_titles(bool delete_workfiles, bool delete_final)
{
    // The list is emptied first, so that the titles' removed() finds nothing in forget() and
    // emptied() isn't emitted.
    for (Tvideo_downloader *title : std::exchange(titles_, {}))
        title->delete_item(delete_workfiles, delete_final);
}

// Without another title the place is closed up. The old one is disconnected first, so its later
// removal doesn't reach forget(). False means that it isn't in this playlist.
bool Playlist::replace(Tvideo_downloader &title, Tvideo_downloader *other)
{
    const qsizetype index = titles_.indexOf(&title);
    if (index < 0)
        return false;
    title.disconnect(this);
    to_start_.removeAll(&title);
    to_analyse_.removeAll(&title);
    if (other)
        titles_[index] = watch(other);
    else
        titles_.removeAt(index);
    look_soon();
    return true;
}

void Playlist::forget(Tvideo_downloader *title)
{
    if (!titles_.removeOne(title))
        return;
    if (titles_.isEmpty())
        return emit emptied();
    save_entries_soon();
    look_soon();
}

// The file holds the whole list, and often many titles go at once.
void Playlist::save_entries_soon()
{
    if (std::exchange(are_entries_due_, true))
        return;
    // Calls until the timer fires end in one save, and the entries are gathered only then, so it
    // has the changes made after the first call too.
    QTimer::singleShot(0, this, [this] {
        are_entries_due_ = false;
        if (context_.is_removed)
            return;
        context_.surroundings.document_worker.start(
            [storage = context_.storage, record = context_.record, entries = entries()] {
                storage.save_metainfo_playlist(record, entries);
            });
    });
}

QSet<QString> Playlist::ids() const
{
    QSet<QString> ids;
    for (const Tvideo_downloader *title : titles_)
        ids += title->download_id();
    return ids;
}

QList<Tydl_playlist_entry> Playlist::entries() const
{
    QList<Tydl_playlist_entry> entries;
    // A title without an entry gives an empty one, so that the positions stay those of titles_.
    for (const Tvideo_downloader *title : titles_)
        entries += title->entry().value_or(Tydl_playlist_entry());
    return entries;
}

Playlist::Titles Playlist::wanted(bool is_wanted) const
{
    Titles titles = titles_;
    titles.removeIf([=](const Tvideo_downloader *title) { return title->user_wanted() != is_wanted; });
    return titles;
}

// With nothing chosen, everything counts as still to come. Titles in error don't count, or one
// that can't be had would keep this true for good.
bool Playlist::is_to_come() const
{
    const Titles chosen = wanted();
    return chosen.isEmpty() || std::ranges::any_of(chosen, [](const Tvideo_downloader *title) {
               return title->is_to_come() && !in_error_state(title->state()); // which may never come
           });
}

Left Playlist::left() const
{
    QList<Left> titles;
    for (const Tvideo_downloader *title : wanted())
        titles += title->left();
    return what_is_left(titles);
}

// Tries the values of the address in their order, whatever their names: in "?v=abc&list=xyz", abc
// is looked for among the ids before xyz. An empty value never matches, and -1 means that none
// did.
qsizetype Playlist::find_entry_index(const QString &url) const
{
    for (const auto &[name, value] : QUrlQuery(QUrl(url)).queryItems(QUrl::FullyDecoded)) {
        const auto found = std::ranges::find_if(titles_, [&id = value](const Tvideo_downloader *title) {
            return title->entry() && title->entry()->id == id;
        });
        if (!value.isEmpty() && found != titles_.end())
            return found - titles_.begin();
    }
    return -1;
}

// A finished title counts as 1 whatever percentage it shows. With three chosen, one done, one at
// 50 percent and one not begun, the progress is 1.5 of 3. Work under way goes before "finished".
void Playlist::add_progress(TProgressBloc &progress) const
{
    const Titles chosen = wanted();
    bool is_at_work = !to_analyse_.isEmpty();
    progress.global_total = double(chosen.size());
    progress.global_progress = 0;
    for (const Tvideo_downloader *title : chosen) {
        is_at_work |= in_temporary_state(title->state());
        progress.global_progress += title->state() == yst_done ? 1 : title->percent() / 100;
    }
    const bool is_finished = !chosen.isEmpty() && progress.global_progress >= progress.global_total;
    progress.ydl_progress.status = is_at_work ? u"downloading"_s : is_finished ? u"finished"_s : u"idle"_s;
}

// While some are still to come, another choice is for those, and so is a start.
void Playlist::hand_on_choices(const TProgressBloc &before)
{
    Titles takers = titles_;
    if (is_to_come())
        takers.removeIf(std::not_fn(&Tvideo_downloader::is_to_come));
    // Several rounds may overlap, so they are counted, and the last to end starts what start() had
    // to leave waiting.
    ++handing_on_;
    run_in_slices(
        this, [=, this, left = QList<QPointer<Tvideo_downloader>>(takers.begin(), takers.end())]() mutable {
            if (left.isEmpty()) {
                if (--handing_on_ == 0 && !to_start_.isEmpty())
                    start_titles();
                return false;
            }
            if (const QPointer<Tvideo_downloader> title = left.takeFirst())
                title->take_choices(context_.record.progress, before);
            return true;
        });
}

void Playlist::hand_on_working_folder()
{
    for_each_in_slices(this, titles_, [this](Tvideo_downloader &title) {
        title.set_working_folder(context_.storage.working_folder);
    });
}

void Playlist::analyse(Tvideo_downloader &title)
{
    to_analyse_ += &title;
    look_soon();
}

// Enough that the queue never runs dry. A title that waits for its site leaves its place to those of others.
void Playlist::feed_analyses()
{
    constexpr int usual_limit = 4;
    const int limit = context_.surroundings.info_queue.running_max();
    // Twice what the queue runs at once: a limit of 3 gives 6 places, and no limit gives 8. The
    // same number bounds the whole, each site, and each host that titles are waiting for.
    const int places = 2 * (limit > 0 ? limit : usual_limit);
    int taken = 0;
    QHash<QString, int> taken_at_site;
    QHash<QString, int> awaiting_server;
    const auto take_place = [&](const Tvideo_downloader &title) {
        const QUrl url(title.url());
        const bool awaits_server = title.awaited() == Awaited::network || title.awaited() == Awaited::rival;
        taken += title.awaited() == Awaited::nothing;
        ++(awaits_server ? awaiting_server[url.host()] : taken_at_site[site_of(url)]);
    };
    for (const Tvideo_downloader *title : titles_)
        if (title->in_info_queue())
            take_place(*title);

    // Titles that are gone, no longer wanted or already in analysis drop out, so a stale request
    // doesn't take a place.
    to_analyse_.removeIf([](const QPointer<Tvideo_downloader> &title) {
        return !title || !title->user_wanted() || title->state() >= yst_info_queue;
    });
    // The sum is a list of its own, so titles can be removed from to_analyse_ during the loop.
    // Those that might be lists come first; what finds no place stays for the next look.
    for (const QPointer<Tvideo_downloader> &title : to_look_into() + to_analyse_) {
        if (taken >= places)
            return;
        const QUrl url = title ? title->url() : QString();
        if (!title || awaiting_server.value(url.host()) >= places ||
            taken_at_site.value(site_of(url)) >= places)
            continue;
        // It leaves the queue even if the analysis doesn't start, and so isn't tried again at
        // every look.
        to_analyse_.removeOne(title);
        if (title->start_get_infos(false))
            take_place(*title);
    }
}

void Playlist::start(bool tries_failed)
{
    Titles chosen = wanted();
    if (!tries_failed)
        chosen.removeIf([](const Tvideo_downloader *title) { return in_error_state(title->state()); });
    to_start_ = {chosen.begin(), chosen.end()};
    // start_title() puts back those that still need an analysis.
    to_analyse_.clear();
    if (handing_on_ == 0) // else some don't know yet what is wanted of them
        start_titles();
}

void Playlist::start_titles()
{
    // Both conditions are settled before the first title starts, as each start would change them.
    // With two of five chosen titles to come, those two start and the other three stay as they
    // are.
    run_in_slices(this, [this, are_some_to_come = is_to_come(), is_all_done = left() <= Left::away] {
        if (to_start_.isEmpty()) {
            look_soon();
            return false;
        }
        const QPointer<Tvideo_downloader> title = to_start_.takeFirst();
        if (title && are_some_to_come && !title->is_to_come())
            title->stay_as_it_is();
        else if (title && !title->has_arrived())
            start_title(*title);
        else if (title && is_all_done) // so the user misses one, and may have deleted it just now
            title->look_for_file([this, title] {
                if (title && title->left() == Left::away)
                    start_title(*title);
            });
        return true;
    });
}

// The error is cleared first, as the state read below decides whether the title needs an analysis
// or can go straight to its download.
void Playlist::start_title(Tvideo_downloader &title)
{
    if (title.state() == yst_engine_error || title.state() == yst_access_error)
        title.reset_error_state(false, false);
    title.set_working_folder(context_.storage.working_folder); // its turn for that may not have come
    if (title.state() < yst_info_queue)
        analyse(title);
    else
        title.start_download();
}

void Playlist::forget_waiting()
{
    to_start_.clear();
    to_analyse_.clear();
    // Unchosen titles aren't looked into either until look_for_lists() allows it again.
    looks_for_lists_ = false;
    for (const auto &[address, reading] : readings_)
        reading->stop();
    look_soon();
}

// Tells at once whether anything was at work; done comes later, once, with the gravest of the
// results, even if nothing had to be stopped.
bool Playlist::stop(std::chrono::milliseconds kill_timeout, const Tvideo_downloader::Stopped &done)
{
    struct Results {
        // The round itself counts as one, so done can't come before every title has been asked.
        // With two at work it goes from 1 to 3, and the third result brings it to 0.
        int open = 1;
        eydl_stop_result gravest = ysr_nothing_to_stop;
    };
    const auto results = std::make_shared<Results>();
    const auto take = [results, done](eydl_stop_result result) {
        results->gravest = std::max(results->gravest, result);
        if (--results->open == 0)
            done(results->gravest);
    };
    // This has to be known before forget_waiting() clears the queues.
    const bool was_at_work = !to_start_.isEmpty() || !to_analyse_.isEmpty() ||
                             std::ranges::any_of(titles_, in_temporary_state, &Tvideo_downloader::state);
    forget_waiting();
    // From the last on: those that wait go before those that run, whose place they would take.
    QList<QPointer<Tvideo_downloader>> left(titles_.begin(), titles_.end());
    run_in_slices(this, [this, left, results, take, kill_timeout]() mutable {
        if (left.isEmpty()) {
            look_soon();
            take(ysr_nothing_to_stop);
            return false;
        }
        const QPointer<Tvideo_downloader> title = left.takeLast();
        if (title && in_temporary_state(title->state())) {
            ++results->open;
            title->stop_async(kill_timeout, take);
        }
        return true;
    });
    return was_at_work;
}

// Later, as a title passes through states of rest between its steps.
void Playlist::look_soon()
{
    if (std::exchange(is_look_due_, true))
        return;
    QTimer::singleShot(0, this, [this] {
        // Cleared before the work, so that a change during it asks for another look.
        is_look_due_ = false;
        feed_analyses();
        // Checked after feeding, which may have started something. Only chosen titles count, so
        // one that is merely looked into doesn't hold this up.
        if (to_start_.isEmpty() && to_analyse_.isEmpty() &&
            std::ranges::none_of(wanted(), in_temporary_state, &Tvideo_downloader::state))
            emit settled();
    });
}
