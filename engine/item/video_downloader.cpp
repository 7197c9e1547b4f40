/*
 * Leads one download, or a playlist with its titles, from its address to the delivered file. Calls
 * from outside and signals of the parts become events for happen(), which asks next_step() for the
 * new state, wish and action, and carries them out. The parts report their end to take_result(),
 * which calls happen() again. A playlist is of the same class and holds its titles in playlist_;
 * they reach it through owner(). record_ is the state they share and save() stores it, and once
 * the item is removed happen() accepts nothing more.
 */
#include "engine/item/video_downloader.h"

#include "core/files/file_operations.h"
#include "core/locale/translation.h"
#include "core/paths/environment.h"
#include "core/paths/new_names.h"
#include "core/paths/path_join.h"
#include "core/paths/path_parts.h"
#include "core/tasks/worker.h"
#include "engine/item/item_choices.h"
#include "engine/item/item_moves.h"
#include "engine/item/item_names.h"
#include "engine/item/placement.h"
#include "engine/item/title_records.h"
#include "engine/item/work_state.h"
#include "engine/model/format_selection.h"
#include "engine/model/item_files.h"
#include "engine/sameness/medium.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>
#include <functional>
#include <utility>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Makes an edit for choose(). It returns false where the value was the same already, and then
// choose() does nothing further. The value is copied, so the edit may outlive the caller's.
template <class Value>
auto replacing(Value TProgressBloc::*choice, const Value &value)
{
    return [=](TProgressBloc &choices) { return !(std::exchange(choices.*choice, value) == value); };
}

bool is_refusal(eydl_download_stop_reason reason)
{
    return may_want_login(reason) || wants_login(reason);
}

} // namespace

Tvideo_downloader::Tvideo_downloader(ItemSurroundings &surroundings, const ItemRecordPtr &record,
                                     QObject *parent)
    : StoredItem(surroundings, record, parent)
{
    // Asked anew each time, as a title can be taken out of its list or put into another.
    context_.playlist = [this] { return owner() ? &owner()->record_ : nullptr; };
    if (owner()) // a title is read together with its playlist
        context_.storage = owner()->context_.storage;
    connect_parts();
    // The titles move out of the record into playlist_, which holds them from now on.
    playlist_.take(std::exchange(record_.titles, {}));
    stop_reason_ = record_.progress.refusal;
    // A stop before anything was read leaves no other trace than is_stopped, so the reason is made
    // up from it. A stored refusal goes before.
    if (record_.progress.is_stopped && !record_.has_information() && stop_reason_ == ydsr_not_started)
        stop_reason_ = ydsr_user_stopped;
}

void Tvideo_downloader::connect_parts()
{
    using Item = Tvideo_downloader;
    connect(&runner_, &ItemRunner::started, this, [this] {
        happen(ItemEvent::run_started, {});
        if (state() == yst_downloading) // not every download was analysed just now
            side_files_.fetch_missing();
    });
    connect(&runner_, &ItemRunner::interrupted, this, &Item::take_result);
    connect(&runner_, &ItemRunner::list_needed, this, [this](const ListReading::Take &take) {
        // A title asks through its playlist, and an item without an entry is itself the list. An
        // entry without an owner has nobody to ask and fails below.
        Tvideo_downloader *asked = owner() ? owner() : !entry() ? this : nullptr;
        if (asked)
            asked->playlist_.ask_list(*this, take);
        else // it was taken out of its list
            take({.result = {ItemEvent::run_failed, ydsr_removed_content}});
    });
    connect(&page_, &PageFetch::page_arrived, this, &Item::take_page);
    // A list is of use only to the playlist that the title stands in. Without one, or if it does
    // not accept the list, the page is refused.
    connect(&page_, &PageFetch::list_arrived, this, [this](const Tydl_meta_information &list) {
        if (!owner() || !owner()->playlist_.open_list(*this, list))
            page_.refuse();
    });
    connect(&page_, &PageFetch::ended, this, &Item::take_result);
    connect(&runner_, &ItemRunner::progressed, this, &Item::OnYdlProgress);
    connect(&runner_, &ItemRunner::stopping, this, &Item::OnYdlProgress);
    connect(&media_, &MediaWork::ended, this, &Item::take_result);
    connect(&conversion_, &MediaConversion::ended, this, &Item::take_result);
    connect(&side_files_, &SideFiles::picture_received, this, &Item::OnYdlThumbnailReceived);
    connect(&side_files_, &SideFiles::subtitle_received, this, &Item::OnYdlSubtitleReceived);
    connect(&side_files_, &SideFiles::subtitles_started, this, &Item::OnYdlSubtitlesStart);
    connect(&side_files_, &SideFiles::subtitles_done, this, &Item::OnYdlSubtitlesDone);
    connect(&delivery_, &Delivery::progressed, this, &Item::delivery_progressed);
    connect(&delivery_, &Delivery::progressed, this, &Item::OnYdlProgress);
    // The result is taken first, so whoever hears delivery_ended finds the item in its new state.
    connect(&delivery_, &Delivery::ended, this, [this](const StepResult &result, int error) {
        take_result(result);
        emit delivery_ended(error);
    });
    connect(&playlist_, &Playlist::title_started, this, [this] { happen(ItemEvent::title_started, {}); });
    connect(&playlist_, &Playlist::settled, this, [this] { happen(ItemEvent::titles_settled); });
    // A playlist whose last title has gone is deleted with its working files, but no delivered
    // file is touched.
    connect(&playlist_, &Playlist::emptied, this, [this] { delete_item(true, false); });
}

// What it is, and where it stands.

TProgressBloc Tvideo_downloader::progress() const
{
    // Works on a copy: the sums of the titles are for the caller and don't get into the stored
    // record.
    TProgressBloc progress = record_.progress;
    if (is_playlist())
        playlist_.add_progress(progress);
    return progress;
}

bool Tvideo_downloader::busy() const
{
    // Finishing does not count as busy, but pictures and subtitles on their way do, even if the
    // download itself is at rest.
    return (in_temporary_state(state()) && state() != yst_finishing) || side_files_.busy();
}

Left Tvideo_downloader::left() const
{
    return is_playlist() ? playlist_.left() : what_is_left(record_);
}

bool Tvideo_downloader::is_to_come() const
{
    // If something was delivered once and nothing is wished any more, it is not to come, even
    // though the file has gone.
    return !has_arrived() && (record_.progress.deliveries.delivered.isEmpty() || wish() != Wish::rest);
}

bool Tvideo_downloader::is_over() const
{
    // A playlist is not over while it has new titles that nobody has chosen yet.
    return has_arrived() && std::ranges::none_of(list_children(), &Tvideo_downloader::is_new);
}

bool Tvideo_downloader::is_new() const
{
    return entry() && entry()->is_new && entry()->kind != EntryKind::list && !user_wanted();
}

bool Tvideo_downloader::keeps_recording() const
{
    return has_recording() || std::ranges::any_of(playlist_.titles(), &Tvideo_downloader::has_recording);
}

bool Tvideo_downloader::lacks_login() const
{
    return in_error_state(state()) && is_refusal(stop_reason_);
}

bool Tvideo_downloader::wants_login() const
{
    return in_error_state(state()) && ::wants_login(stop_reason_);
}

QList<TrawLogEntry> Tvideo_downloader::raw_log(EnumSet<elog_level> levels, EnumSet<elog_source> sources) const
{
    return filter_raw_log(raw_log(), levels, sources);
}

std::optional<TrawLogEntry> Tvideo_downloader::raw_log_entry(qsizetype index) const
{
    return index >= 0 && index < raw_log().size() ? std::optional(raw_log()[index]) : std::nullopt;
}

// Its titles.

QString Tvideo_downloader::login_page() const
{
    const QList<Tvideo_downloader *> titles = list_wanted(true);
    const auto refused = std::ranges::find_if(titles, &Tvideo_downloader::wants_login);
    // The item's own refusal goes first, then that of the first wanted title that asks for a
    // login. The call on the title goes on in the same way into nested playlists.
    return lacks_login() || refused == titles.end() ? StoredItem::login_page() : (*refused)->login_page();
}

QList<Tvideo_downloader *> Tvideo_downloader::list_states(eydl_states states) const
{
    QList<Tvideo_downloader *> titles = list_children();
    titles.removeIf([states](const Tvideo_downloader *title) { return !states.contains(title->state()); });
    return titles;
}

QList<Tvideo_downloader *> Tvideo_downloader::list_children(bool with_metainfo) const
{
    QList<Tvideo_downloader *> titles = playlist_.titles();
    // Relies on the order of the states: those before yst_info_avail have not been read yet.
    if (with_metainfo)
        titles.removeIf([](const Tvideo_downloader *title) { return title->state() < yst_info_avail; });
    return titles;
}

qsizetype Tvideo_downloader::finished_count() const
{
    return std::ranges::count(playlist_.titles(), yst_done, &Tvideo_downloader::state);
}

qsizetype Tvideo_downloader::failed_count() const
{
    // A title that the user has stopped is in an error state too, but is not counted as failed.
    return std::ranges::count_if(list_wanted(true), [](const Tvideo_downloader *title) {
        return in_error_state(title->state()) && title->download_stop_reason() != ydsr_user_stopped;
    });
}

qsizetype Tvideo_downloader::find_entry_index(const QString &url) const
{
    return playlist_.find_entry_index(url.isEmpty() ? this->url() : url);
}

std::unique_ptr<Tvideo_downloader>
Tvideo_downloader::replace_playlist_entry(Tvideo_downloader &title, std::unique_ptr<Tvideo_downloader> other)
{
    // If `title` is not in this list, nothing changes, and `other` is deleted together with its
    // pointer.
    if (!playlist_.replace(title, other.get()))
        return nullptr;
    if (other) {
        // The newcomer takes over the entry, and so the place in the list. From setParent() on it
        // belongs to this item.
        other->record_.entry = title.entry();
        other.release()->setParent(this);
    }
    // The old title has lost its parent before removed() is heard, and whoever gets the result
    // owns it.
    title.setParent(nullptr);
    emit title.removed();
    return std::unique_ptr<Tvideo_downloader>(&title);
}

std::unique_ptr<Tvideo_downloader>
Tvideo_downloader::pull_me_from_owner(std::unique_ptr<Tvideo_downloader> other)
{
    return owner() ? owner()->replace_playlist_entry(*this, std::move(other)) : nullptr;
}

bool Tvideo_downloader::delete_children(Tvideo_downloader &title, bool permanent)
{
    // It leaves the list before it is deleted, so the entries that are saved are those without it.
    if (!playlist_.replace(title, nullptr))
        return false;
    if (permanent)
        playlist_.save_entries_soon();
    title.delete_item(permanent, false);
    return true;
}

// Its steps.

ItemFacts Tvideo_downloader::facts(bool forced) const
{
    const TProgressBloc &progress = record_.progress;
    // Being chosen is not enough: a title counts as wanted only while its playlist is downloading.
    const bool is_wanted_title = owner() && user_wanted() && owner()->state() == yst_downloading;
    return {
        .forced = forced,
        .has_information = record_.has_information(),
        .is_fresh =
            record_.has_information() && !metainfo().maybe_obsolete(QDateTime::currentSecsSinceEpoch()),
        .is_live = progress.live_stream,
        .is_playlist = is_playlist(),
        .has_wanted_titles = wanted_count() > 0,
        .left = left(),
        .has_workfile = !obtain_temp(progress).isEmpty(),
        .has_recording = holds_recording(progress),
        .needs_conversion = needs_postprocess(),
        .is_converted = !converted_file(progress).isEmpty(),
        .is_wanted_title = is_wanted_title,
    };
}

// True only if the event was accepted and has not ended in an error state. `facts` may be empty
// where the step needs none of them; the wish is filled in here in any case.
bool Tvideo_downloader::happen(ItemEvent event, ItemFacts facts)
{
    if (context_.is_removed)
        return false;
    facts.wish = wish();
    // Reason and wish are set before the state: enter() decides by the reason what refusal is
    // stored, and those who hear its signals find both up to date.
    const ItemStep step = next_step(state(), event, facts);
    if (step.reason)
        stop_reason_ = *step.reason;
    take_wish(step.wish);
    enter(step.state);
    if (!context_.is_removed && state() == step.state) // who heard of it may have stopped it
        carry_out(step.action);
    return step.accepted && !in_error_state(state());
}

void Tvideo_downloader::take_wish(Wish wish)
{
    // A change is saved at once. Between two wishes other than Wish::file the switch for starting
    // by itself does not move, so nobody is told.
    const Wish before = std::exchange(record_.progress.wish, wish);
    if (wish == before)
        return;
    save(); // the next start asks for it
    if (wish == Wish::file || before == Wish::file)
        emit OnYdlAutostartChange(autostart());
}

void Tvideo_downloader::enter(eydl_state state)
{
    // Entering the same state again tells nobody and leaves the error and the refusal as they are.
    if (std::exchange(record_.state, state) == state)
        return;
    // state() has to be the new one already, because lacks_login() looks at it. Only a refusal
    // while reading the information is stored, for the constructor to put back; any other change
    // of state clears it.
    record_.progress.refusal = in_info(state) && lacks_login() ? stop_reason_ : ydsr_not_started;
    if (in_temporary_state(state))
        error_ = {};
    if (in_info_queue())
        record_.progress.is_stopped = false;
    // The signals come last, as a receiver may stop or delete the item. happen() checks for both
    // afterwards.
    emit OnYdlProgress();
    emit OnYdlOperation(state);
}

void Tvideo_downloader::carry_out(ItemAction action)
{
    switch (action) {
    case ItemAction::none:
        return;
    case ItemAction::fetch_information:
        return runner_.with_engines([this] { page_.start(); });
    case ItemAction::await_analysis:
        // A title is queued by its playlist; an item that stands alone asks for its own analysis
        // through another event.
        return owner() ? owner()->playlist_.analyse(*this) : void(start_get_infos());
    case ItemAction::start_titles:
        return playlist_.start(true);
    case ItemAction::go_on_with_titles:
        return playlist_.start(false);
    case ItemAction::ask_redownload:
        return download_again();
    case ItemAction::download:
        return runner_.with_engines([this] { media_.download(); });
    case ItemAction::convert:
        return runner_.with_engines([this] { convert(); });
    case ItemAction::finish:
        return delivery_.start();
    case ItemAction::ask_target:
        return ask_target();
    case ItemAction::miss_workfile:
        error_ = {translatable(u"Can't find the workfile \"%s\" in path"_s),
                  {record_.progress.workfile_path}};
        return log().AddLog(LK_ERROR, error_.english());
    }
}

void Tvideo_downloader::take_result(const StepResult &result)
{
    // Emptied after every result, so a later refusal can't be blamed on a page that was asked for
    // earlier.
    const QString asked = std::exchange(record_.progress.asked_page, {});
    if (is_refusal(result.reason) && !asked.isEmpty())
        record_.progress.refusing_page = asked;
    const bool is_success = result.event == ItemEvent::run_succeeded;
    // Has to be read before happen(), which leaves the queue.
    const bool was_analysis = in_info_queue();
    // New addresses may work no better than the old.
    record_.progress.tried.end_step(is_success && !(was_analysis && autostart()));
    // Set before happen(), so that those who are told can show it. enter() clears it again where
    // another step follows.
    error_ = result.error;
    // The facts are gathered after the run has written its results into the record, and the reason
    // of the failure is added to them.
    ItemFacts now = facts();
    now.failure = result.reason;
    happen(result.event, now);
    save();
    // The next step is left to a second event, so it begins only when the result is saved and has
    // been heard of. A receiver may have deleted the item meanwhile.
    if (is_success && !context_.is_removed) {
        if (was_analysis)
            side_files_.fetch_missing();
        happen(ItemEvent::everyone_told);
    }
    // Where the second event has already begun another step, the state is not at rest and the
    // runner does not leave the site.
    if (in_stable_state(state()))
        runner_.leave_site();
}

void Tvideo_downloader::take_page(const PageDocument &page)
{
    // Has to be read before the record gets the new information.
    const bool is_first = !record_.has_information();
    // Compares with the information of the earlier page, and uses the name made from it, so it
    // must come before the exchange below.
    if (is_of_other_film(record_, page.information))
        forget_film(record_.progress, title_name(record_));
    const Tydl_meta_information earlier = std::exchange(record_.information, page.information);
    context_.is_from_cache = false;
    playlist_.take(page.titles); // by which it is known from the film that plays there
    // Only the first page identifies an item, and not where a recording exists already. A receiver
    // may delete the item, hence the check that follows.
    if (is_first && !has_recording())
        emit identified();
    if (context_.is_removed)
        return;

    // Gets the earlier page for comparison, or nothing at the first reading. Only if the preset
    // was taken are the choices handed to the titles.
    const bool takes_preset = choose_format_of_page(context_, is_first ? nullptr : &earlier);
    avoid_taken_path(); // of a playlist it names the folder
    playlist_.look_for_lists();
    if (takes_preset)
        playlist_.hand_on_choices();
}

QString Tvideo_downloader::untaken(const QString &path) const
{
    const auto is_others = [this](const QString &place) {
        // Asks only what other downloads in the program have claimed, not the disk. The item's own
        // present path counts as known below, so it is not offered as the next free name.
        return context_.surroundings.is_taken(place, *this);
    };
    const auto is_known = [&](const QString &place) { return place == final_path() || is_others(place); };
    return is_others(path) ? TPath::next_free_name(path, is_known) : path;
}

void Tvideo_downloader::avoid_taken_path()
{
    const QString free = untaken(final_path());
    // What was delivered already keeps its path, and where no other download claims the path there
    // is nothing to avoid.
    if (free == final_path() || record_.progress.delivered_file())
        return;
    choose_final_path(record_.progress, free);
    suggest_new_name();
}

// Another download may have the name that is free on the disk, and the next number may be that of a file
// which is in no list any more.
void Tvideo_downloader::suggest_new_name(const std::function<void()> &done)
{
    // Goes round until disk and list agree: the worker finds a name that is free on the disk,
    // untaken() passes over those of other downloads, and if that has changed the name, the disk
    // is asked again. The path is kept to notice a change made meanwhile.
    const auto take = [this, path = final_path(), done](const QString &free) {
        if (final_path() != path) // the user has given it another name meanwhile
            return done();
        choose_final_path(record_.progress, untaken(free));
        save();
        if (final_path() == free)
            done();
        else
            suggest_new_name(done);
    };
    // The target may be a slow drive, so the disk is asked on its worker and not here.
    run_on_worker(
        this, [path = final_path()] { return free_path(path); }, take, &context_.surroundings.target_worker);
}

// What belongs into the file is waited for.
void Tvideo_downloader::convert()
{
    side_files_.fetch_missing();
    // Wrapped, because the waiting below may last until after a stop, and then the conversion must
    // not begin.
    const auto convert = runner_.unless_stopped([this] { conversion_.start(thumbnail_path()); });
    const auto start = runner_.unless_stopped([this, convert] {
        if (obtain_temp(record_.progress).isEmpty()) // so it is made of a delivered film
            delivery_.look_again(convert);
        else
            convert();
    });
    // Waits twice: first for the files that were already on their way, then for whatever taking
    // the cover leaves to be done.
    side_files_.when_idle([this, start] {
        if (record_.progress.final_format().is(u"matroska")) // which takes a cover only from a file
            side_files_.take_own_cover();
        side_files_.when_idle(start);
    });
}

// Looks for the file first. There is no need for a question where the user has deleted it, nor where it was
// missed and is back.
void Tvideo_downloader::download_again()
{
    // A second request is dropped while the first still looks; otherwise the user could be asked
    // twice.
    if (std::exchange(is_looking_, true))
        return;
    // What was believed before looking is kept, as the search itself changes what left() says.
    // Only a file that was there and still is leads to the question.
    look_for_file([this, was_there = left() == Left::nothing] {
        is_looking_ = false;
        if (left() == Left::nothing)
            return was_there ? ask_redownload() : void();
        take_wish(Wish::held);
        happen(ItemEvent::download_wanted);
    });
}

void Tvideo_downloader::ask_redownload()
{
    // The answer may come much later, so the item is held by a pointer that turns null when it is
    // deleted.
    const auto answer = [item = QPointer(this)](bool yes) {
        if (!yes || !item)
            return;
        // Marks the delivered files as outdated before the event; otherwise the forced download
        // would find its work done.
        item->record_.progress.deliveries.are_outdated = true;
        // The facts are gathered after that mark, so that they reflect it.
        item->happen(ItemEvent::download_wanted, item->facts(true));
    };
    if (context_.surroundings.ask_redownload)
        context_.surroundings.ask_redownload(*this, answer);
    else
        answer(true);
}

void Tvideo_downloader::ask_target()
{
    std::optional<TargetProblem> problem = delivery_.problem();
    if (!problem || !context_.surroundings.ask_target)
        return;
    // The free path that was suggested may be claimed by another download, so it is checked
    // against the list too.
    problem->free_path = untaken(problem->free_path);
    context_.surroundings.ask_target(*this, *problem);
}

bool Tvideo_downloader::start_get_infos(bool forced)
{
    return happen(ItemEvent::information_wanted, facts(forced));
}

bool Tvideo_downloader::start_download()
{
    // Also true if the item waits in the queue already and the event itself changes nothing.
    return happen(ItemEvent::download_wanted) || in_download_queue();
}

bool Tvideo_downloader::start_postprocess()
{
    return happen(ItemEvent::conversion_wanted);
}

bool Tvideo_downloader::start_finish(const std::optional<StandingFile> &overwrite_existing)
{
    return deliver_to({}, overwrite_existing);
}

bool Tvideo_downloader::deliver_to(const QString &path, const std::optional<StandingFile> &replaced)
{
    // During a delivery a second request counts as fulfilled only if it names no other path. In
    // any other running step it is refused.
    if (in_temporary_state(state()))
        return state() == yst_finishing && path.isEmpty();
    // The aim holds for this one event: the delivery takes it when happen() starts it, and
    // clearing it keeps a later finish from going to the same path or replacing the same file.
    delivery_.aim_at({path, replaced});
    happen(ItemEvent::finish_wanted);
    delivery_.aim_at({});
    return state() == yst_finishing || state() == yst_done;
}

void Tvideo_downloader::give_up_target()
{
    if (in_temporary_state(state()) || state() == yst_done) // it has gone on since the question
        return;
    error_ = {u"File error occured while post-processing/finishing the download."_s};
    happen(ItemEvent::target_given_up);
}

bool Tvideo_downloader::stop_async(std::chrono::milliseconds kill_timeout, const Stopped &done)
{
    // Only an item without an owner that was not read yet, or a playlist, is marked as stopped.
    // read_on() goes on from that mark, and resume() leaves such an item alone after a restart.
    const bool may_read_on = !owner() && (!record_.has_information() || is_playlist());
    if (std::exchange(record_.progress.is_stopped, may_read_on) != may_read_on)
        save();
    return cut_off(kill_timeout, done);
}

bool Tvideo_downloader::cut_off(std::chrono::milliseconds kill_timeout, const Stopped &done)
{
    const auto tell = [done](eydl_stop_result result) {
        if (done)
            done(result);
    };
    // The wish is held before anything stops, so the result of the stopped run can't lead straight
    // to the next step.
    take_wish(held(wish()));
    // Once it is read, a playlist has no run of its own; what has to be stopped are its titles.
    if (is_playlist() && !in_info_queue())
        return playlist_.stop(kill_timeout, tell);
    // Nothing can be stopped here, but the caller is told all the same, so code that waits for the
    // answer goes on. A delivery is not cut off by this; close() cancels it.
    if (runner_.is_stopping() || in_stable_state(state()) || state() == yst_finishing) {
        tell(ysr_already_stopping);
        return false;
    }
    runner_.stop(kill_timeout, tell);
    return true;
}

void Tvideo_downloader::close()
{
    if (is_playlist() && !in_info_queue())
        return playlist_.forget_waiting();
    // A recording gets up to 15 s to end by itself, because what it has recorded can't be fetched
    // again. Other runs are stopped without waiting, and a delivery is cancelled.
    if (has_recording()) {
        if (state() == yst_downloading)
            cut_off(15s);
    } else if (state() == yst_finishing) {
        delivery_.cancel();
    } else if (in_temporary_state(state())) {
        cut_off(0s);
    }
}

void Tvideo_downloader::resume()
{
    // Recordings are taken up wherever they stand. Otherwise only an item of its own that was
    // never read and not stopped is restored; titles follow their playlist.
    if (has_recording() || (state() == yst_ready && !owner() && !record_.progress.is_stopped))
        happen(ItemEvent::restored);
    for (Tvideo_downloader *title : list_children())
        title->resume();
    playlist_.look_for_lists();
}

void Tvideo_downloader::look_for_file(const std::function<void()> &done)
{
    // Where nothing was ever delivered, `done` is called before this returns; otherwise it comes
    // later, after the disk was looked at.
    if (record_.progress.deliveries.delivered.isEmpty())
        return done();
    delivery_.look_again([this, done] {
        const TProgressBloc &progress = record_.progress;
        // A live stream can't be fetched again as it was, and an outdated file is to be replaced,
        // so neither goes back to the file made before.
        const bool wants_another = progress.live_stream || progress.deliveries.are_outdated;
        if (in_stable_state(state()) && !wants_another && left() != Left::nothing)
            return_to_made_file(record_.progress);
        // Read before the event, which may change the wish.
        const bool was_wanted = wish() != Wish::rest;
        happen(ItemEvent::file_looked_for);
        if (was_wanted && has_arrived()) // what has come of it meanwhile is of no use
            cleanup_workfiles();
        done();
    });
}

bool Tvideo_downloader::reset_error_state(bool restart, bool remove_subs)
{
    if (!in_error_state(state()))
        return false;
    ++record_.progress.tried.restarts;
    // The addresses may be those of a session that has run out.
    const bool has_old_session = restart && state() == yst_download_failed && may_want_login(stop_reason_);
    // Clears the note that the browser's cookies were tried, and the cookies themselves, from the
    // title up through all lists around it, so the next try may use them afresh.
    for (Tvideo_downloader *asked = this; asked; asked = asked->owner()) { // its list has asked for it
        asked->record_.progress.tried.browser = false;
        asked->context_.options.browser_cookies.clear();
    }
    context_.options.list_cookies.clear();
    error_ = {};
    // Subtitles that could not be had are given up by asking only for the languages that were
    // fetched.
    if (remove_subs && lacks_subtitles())
        set_subtitle_languages(fetched_languages(record_.progress));
    take_present_folders();
    ItemFacts now = facts(restart);
    // Information from a session that was refused does not count as fresh, however new it is, so
    // the page is read again and not just the download repeated.
    now.is_fresh &= !has_old_session;
    return happen(ItemEvent::error_forgotten, now);
}

// The user may have seen something change, or has mended it: a login, the disk, the page.
bool Tvideo_downloader::try_again()
{
    const bool has_failed = in_error_state(state());
    bool are_titles_tried = false;
    // Titles that lack a login are tried in any case, other failed ones only if the list itself
    // has not failed and starts by itself. Each call is made, whatever the earlier ones returned.
    for (Tvideo_downloader *title : list_wanted(true))
        if (title->lacks_login() || (!has_failed && autostart() && in_error_state(title->state())))
            are_titles_tried |= title->try_again();
    if (!has_failed) // a playlist may lack titles, and a site may show its members more
        return are_titles_tried || ((is_playlist() || state() <= yst_info_avail) && start_get_infos(true));
    if (state() == yst_engine_error) // one may have been installed meanwhile
        context_.surroundings.engines.find_engines(true);
    // A title was under way with its playlist, which may have ended without it.
    const bool goes_on = autostart() || (owner() && user_wanted() && owner()->wish() != Wish::rest);
    const bool was_under_way = state() == yst_postprocess_failed || stop_reason_ == ydsr_disk_full;
    // Without a restart the error is only forgotten and the item waits. It restarts where nothing
    // was fetched yet, where a full disk or a conversion broke it off, where a login was lacking,
    // or where it is to go on by itself.
    const bool has_not_begun = in_info(state()) || state() == yst_access_error || state() == yst_engine_error;
    const bool restart = has_not_begun || was_under_way || goes_on || lacks_login();
    // Whoever asks again for a page that shows another film by now wants that one.
    record_.progress.deliveries.are_outdated |= in_info(state()) && stop_reason_ == ydsr_removed_content;
    const bool is_accepted = reset_error_state(restart, state() == yst_postprocess_failed);
    // Comes after the reset, which needs the error state to do anything. What has arrived by now
    // must not be started again.
    set_autostart(goes_on && !has_arrived());
    return is_accepted;
}

bool Tvideo_downloader::go_on_now()
{
    // read_on() is asked only if the runner had nothing to go on with. In the loop below every
    // title is asked.
    bool goes_on = runner_.go_on_now() || read_on();
    for (Tvideo_downloader *title : list_children())
        goes_on |= title->go_on_now();
    return goes_on;
}

// A failure is for try_again().
bool Tvideo_downloader::read_on()
{
    if (!record_.progress.is_stopped)
        return false;
    // A stop has turned the wish for the file into a held one; that goes on as far as the file,
    // while any other only reads the information.
    if (state() == yst_ready)
        return happen(wish() == Wish::held ? ItemEvent::autostart_wanted : ItemEvent::information_wanted);
    if (!is_playlist() || in_error_state(state()))
        return false;
    // The list's state does not change here, so the mark has to be cleared by hand; otherwise
    // enter() does that.
    record_.progress.is_stopped = false;
    save();
    return playlist_.read_on();
}

// The user may have mended the settings.
void Tvideo_downloader::take_present_folders()
{
    const QString &working_folder = context_.surroundings.storage.working_folder;
    follow_target_folder();
    // A title moves only if its playlist could move or is there already, so the two don't end up
    // in different folders.
    if (!owner() || owner()->set_working_folder(working_folder))
        set_working_folder(working_folder);
}

// What the user chooses.

void Tvideo_downloader::set_autostart(bool value)
{
    if (value == autostart())
        return;
    // Switching off is a stop: it holds the wish and ends what is running.
    if (!value)
        return void(stop_async());
    // First lets a stopped list be read further, since the event alone does not take its mark
    // away.
    read_on();
    happen(ItemEvent::autostart_wanted);
}

void Tvideo_downloader::set_user_wanted(bool value)
{
    if (std::exchange(record_.progress.user_wanted, value) == value)
        return;
    save();
    // What has arrived may have been deleted since, so it is looked for first. Something new joins
    // the running playlist, and an unwanted title that is under way is stopped.
    if (value && has_arrived())
        want_again();
    else if (value)
        join_playlist();
    else if (in_temporary_state(state()))
        stop_async();
    emit OnYdlUserWantedChange(value);
}

// A title has no switch of its own, so this is how its user gets back what was deleted.
void Tvideo_downloader::want_again()
{
    look_for_file([this] {
        // Only a file that has gone is wanted again; one that is still there needs nothing.
        if (!has_arrived() || left() != Left::away)
            return;
        take_wish(Wish::held);
        happen(ItemEvent::file_looked_for);
        join_playlist();
    });
}

void Tvideo_downloader::join_playlist()
{
    const TProgressBloc *playlist = owner() ? &owner()->record_.progress : nullptr;
    const TitleStart start = playlist ? playlist->title_start : TitleStart::by_hand;
    const bool starts = start == TitleStart::as_in_settings ? context_.surroundings.starts_titles
                                                            : start == TitleStart::by_itself;
    // Without a playlist the start is by_hand, so `starts` is false and neither the pointer nor
    // the owner is used.
    if (starts && !playlist->is_stopped)
        owner()->happen(ItemEvent::title_joined, {}); // its facts would take a look at all titles
    happen(ItemEvent::title_wanted);
}

bool Tvideo_downloader::choose(const std::function<bool(TProgressBloc &choices)> &edit, bool is_stored)
{
    TProgressBloc &progress = record_.progress;
    // A copy of everything before the edit: the comparisons below and the titles need to know what
    // has changed, not only what holds now.
    const TProgressBloc before = progress;
    if (!edit(progress))
        return false;
    // Refills the list of subtitles from the languages, so a caller that fetches afterwards finds
    // the new ones in the record.
    if (progress.subtitles_wanted != before.subtitles_wanted)
        choose_subtitles(context_);
    // The mark asks for the same film once more. With another format or conversion it no longer
    // applies.
    if (progress.user_format != before.user_format || progress.conversion != before.conversion)
        progress.deliveries.are_outdated = false;
    if (record_.has_information() && in_stable_state(state())) // else it is for the next download
        context_.prepare();
    // Compared after prepare(), so the streams are those that the new choice has led to. Only
    // other streams or another container make another plan, not a new name or folder.
    const bool has_other_plan = progress.stream_ids() != before.stream_ids() ||
                                progress.conversion.target_container != before.conversion.target_container;
    if (has_other_plan)
        return_to_made_file(progress);
    if (is_stored)
        save();
    playlist_.hand_on_choices(before);
    // Gathered after the titles have taken the choices, as the facts of a playlist depend on them.
    ItemFacts now = facts();
    now.has_other_plan = has_other_plan;
    happen(ItemEvent::choices_changed, now);
    return true;
}

// Thousands of titles that nobody has touched need no file: they take their playlist's choices.
void Tvideo_downloader::take_choices(const TProgressBloc &playlist, const TProgressBloc &before)
{
    // A title that is being fetched keeps the plan it runs by. One that only waits for its
    // analysis has no plan yet and takes the choices.
    if (in_temporary_state(state()) && !in_info_queue())
        return;
    const auto take = [&](TProgressBloc &choices) {
        const etarget_container container = choices.conversion.target_container;
        hand_choices(playlist, choices, before);
        // Music keeps the film that it is the sound of.
        const etarget_container holder =
            choices.conversion.drops_picture() ? tgc_remux : choices.conversion.target_container;
        // Without a page there are no offers to choose from, and an empty format needs no
        // translation.
        if (!record_.has_information() || choices.user_format.isEmpty())
            return true;
        // A new format of the playlist is turned into the ids that this title's page offers. If
        // only the container is another, the title's own format is kept and fitted to it.
        if (playlist.user_format != before.user_format)
            choices.user_format = chosen_offer(metainfo(), choices.user_format, holder).ids();
        else if (choices.conversion.target_container != container)
            choices.user_format =
                format_for_container(metainfo(), choices.user_format, playlist.user_format, holder);
        return true;
    };
    // Only a title that has a file already is saved, though `take` always reports a change.
    choose(take, context_.storage.is_saved(record_.id));
}

void Tvideo_downloader::stay_as_it_is()
{
    if (!has_arrived())
        choose([](TProgressBloc &choices) {
            choose_last_file(choices);
            return true;
        });
}

bool Tvideo_downloader::select_download_ids(const QString &format_text, bool auto_start_download)
{
    // A playlist has no offers of its own, so its text is kept as typed. For a single item nothing
    // is done if the page offers nothing that fits.
    const QString chosen =
        is_playlist() ? format_text : chosen_offer(metainfo(), format_text, target_container()).ids();
    if (chosen.isEmpty())
        return false;
    const bool is_changed = chosen != record_.progress.user_format;
    // Called at once or after the stop; by then the item may have been deleted.
    const auto choose = [item = QPointer(this), chosen, is_changed, auto_start_download](eydl_stop_result) {
        if (item)
            item->choose(replacing(&TProgressBloc::user_format, chosen));
        if (item && auto_start_download)
            item->start_download();
    };
    // A running download has to end before its format changes, or its pieces would belong to the
    // old plan. It gets 30 s. The result tells whether the format is another, not whether the
    // download has started.
    if (is_changed && auto_start_download && in_temporary_state(state()))
        stop_async(30s, choose);
    else
        choose(ysr_nothing_to_stop);
    return is_changed;
}

void Tvideo_downloader::set_target_container(etarget_container value)
{
    if (!in_stable_state(state()))
        return;
    choose([&](TProgressBloc &choices) {
        if (!choices.conversion.set_target(value))
            return false;
        // The format has to fit the new container, so it is chosen anew from the offers. For a
        // playlist each title does this in take_choices().
        if (!is_playlist())
            choices.user_format = format_for_container(metainfo(), choices.user_format,
                                                       context_.surroundings.preset_format, value);
        return true;
    });
}

void Tvideo_downloader::set_audio_normalize(bool value)
{
    // For ffmpeg's loudnorm filter: -16 LUFS on the whole, peaks up to -1.5 dBTP and a loudness
    // range of 11 LU.
    set_conversion(&TConvertBloc::audio_loudness, value ? u"-af loudnorm=I=-16:TP=-1.5:LRA=11"_s : QString());
}

void Tvideo_downloader::set_conversion(TConvertBloc value)
{
    // The container is not changed this way, because the format would have to follow it;
    // set_target_container() does both.
    value.target_container = target_container();
    value.audio_quality = std::clamp(value.audio_quality, -1.0F, 640.0F);
    choose(replacing(&TProgressBloc::conversion, value));
}

void Tvideo_downloader::set_subtitle_languages(const QString &value)
{
    // Fetches only if the languages are others than before; by then choose() has made the list
    // anew.
    if (choose(replacing(&TProgressBloc::subtitles_wanted, value)))
        side_files_.fetch_subtitles(QList(record_.progress.subtitles));
}

int Tvideo_downloader::start_download_subs(const QString &languages)
{
    return side_files_.fetch_subtitles(context_.storage.subtitles(record_, languages));
}

void Tvideo_downloader::set_final_name(const QString &typed, const std::function<void(int error)> &done)
{
    // Whoever types the file's own ending means it.
    const QString ending = TPath::ExtractExtension(final_path(), TPath::Dot::Last);
    // Upper and lower case don't matter here. Any other ending that is typed stays part of the
    // name.
    const bool has_ending = !ending.isEmpty() && typed.endsWith(ending, Qt::CaseInsensitive);
    const QString value = has_ending ? typed.chopped(ending.size()) : typed;
    // Also true for an empty text. Such a name is not taken, but `done` still hears 0.
    const bool is_empty = std::ranges::all_of(value, [](QChar sign) { return sign == u' ' || sign == u'.'; });
    const auto take = [this, value, is_empty, done](int error) {
        if (error == 0 && !is_empty)
            take_name(value);
        if (done)
            done(error);
    };
    // Where a file exists, it is renamed on the disk first, and the record takes the name only if
    // that has worked. Without one, the name is taken at once.
    const bool has_file = has_arrived() ? record_.progress.delivered_file() != nullptr
                                        : in_stable_state(state()) && have_final_file(record_.progress);
    if (!is_empty && has_file)
        delivery_.rename(value, take);
    else
        take(0);
}

void Tvideo_downloader::take_name(const QString &value)
{
    choose([&](TProgressBloc &choices) {
        if (std::exchange(choices.final_name, value) == value)
            return false;
        // A run keeps its plan, but the file isn't there yet.
        if (in_temporary_state(state()) && !choices.final_fqpath.isEmpty())
            choices.final_fqpath = path_with_name(choices.final_fqpath, value);
        return true;
    });
}

// Once its page was read, the request keeps the title by which that is known again.
void Tvideo_downloader::take_title(const QString &title, const QString &former, bool renames_file)
{
    TProgressBloc &progress = record_.progress;
    // A name is replaced only if it still comes from the page or from the former title. One that
    // the user has typed matches neither and stays, as does a title from a known site. For
    // recordings the time is kept behind the new title.
    const QString name = progress.final_name;
    const QString time = progress.live_stream ? time_of_recording(name) : QString();
    if (!record_.has_information())
        progress.request.title = title;
    else if (is_known_site(metainfo().extractor_key) || is_named_after(name, title + time) ||
             !(is_named_after(name, name_from_page(metainfo())) || is_named_after(name, former + time)))
        return;
    else if (!progress.delivered_file())
        take_name(title + time);
    else if (renames_file)
        set_final_name(title + time);
}

void Tvideo_downloader::set_target_folder(const QString &value)
{
    // The usual folder is stored as an empty choice, in whatever spelling it was given.
    const QString folder = TPath::ResolveEnvVarReferences(value, true);
    const bool is_usual = QDir::cleanPath(folder) == QDir::cleanPath(context_.storage.target_folder);
    choose(replacing(&TProgressBloc::final_folder,
                     is_usual ? QString() : TPath::IncludeTrailingPathDelimiter(folder)));
}

bool Tvideo_downloader::write_final_path(const QString &path)
{
    const QFileInfo file(path);
    if (!file.isFile())
        return false;
    // Path and marks are noted together: by the marks delete_item() sees later whether it is still
    // the same file.
    choose_final_path(record_.progress, path);
    note_final_file(record_.progress, {.marks = marks_of(file)});
    save();
    happen(ItemEvent::final_file_named);
    return true;
}

// How its page is asked for, and where its files are.

bool Tvideo_downloader::set_working_folder(const QString &value)
{
    const QString folder = QDir::cleanPath(value.trimmed());
    // The texts are compared first; QDir then also finds two spellings of one folder. Being there
    // already counts as success.
    if (folder == working_folder() || QDir(folder) == QDir(working_folder()))
        return true;
    // Once a playlist is read, its files are with its titles, so it need not be at rest itself.
    const bool is_left_to_titles = is_playlist() && !in_info_queue();
    // A picture or a subtitle on its way would arrive in the old one.
    const bool is_at_rest =
        is_left_to_titles || (guard_parameter(u"working folder"_s) && !queued() && !side_files_.busy());
    if (!is_at_rest || !change_working_folder(context_, folder, playlist_.entries()))
        return false;
    playlist_.hand_on_working_folder();
    return true;
}

bool Tvideo_downloader::update_url(const QString &value)
{
    if ((state() != yst_ready && !in_error_state(state())) || keeps_recording())
        return false;
    ItemRecord record = record_of_address(context_, value);
    // The record is made first, because its id tells whether the address means another download at
    // all. If not, nothing changes.
    if (record.id == record_.id)
        return true;
    // Only an item with a parent stands in the list: there the id must not occur twice, and the
    // working files under the old one are thrown away.
    if (parent()) {
        if (context_.surroundings.is_listed(record.id))
            return false;
        context_.surroundings.trash.add(working_folder(), {record_.id});
        log().AddLog(LK_INFO, u"Disk hash %s"_s, record.id);
    }
    playlist_.delete_titles(parent() != nullptr, false);
    // The state goes over to the new record, so the event below starts from where the item stands.
    record.state = state();
    const QString old_id = std::exchange(record_, std::move(record)).id;
    playlist_.take(std::exchange(record_.titles, {}));
    // Told only after the record and its titles have been replaced, so that receivers find the new
    // id in place.
    emit id_changed(old_id);
    error_ = {};
    save();
    return happen(record_.id.isEmpty() ? ItemEvent::address_missing : ItemEvent::opened);
}

bool Tvideo_downloader::update_headers(const QString &value)
{
    const QString old_id = record_.id;
    // A picture or a subtitle on its way would arrive under the old id.
    const bool is_at_rest = in_stable_state(state()) && !side_files_.busy();
    // change_headers() comes last in the condition, since it changes the record; a refusal before
    // it leaves all as it was. The id may depend on the headers, hence the comparison after it.
    if (!is_at_rest || entry_count() > 0 || !change_headers(context_, value))
        return false;
    if (record_.id != old_id)
        emit id_changed(old_id);
    happen(ItemEvent::request_changed);
    return true;
}

void Tvideo_downloader::delete_item(bool delete_workfiles, bool delete_final)
{
    // Set before anything is stopped, so the events that this causes are refused by happen(). A
    // second call does nothing.
    if (std::exchange(context_.is_removed, true))
        return;
    runner_.drop();
    delivery_.cancel();
    playlist_.delete_titles(delete_workfiles, delete_final);
    if (delete_workfiles && parent())
        context_.surroundings.trash.add(working_folder(), {record_.id});
    // Any other file of that name is someone else's.
    if (delete_final && have_final_file(record_.progress))
        context_.surroundings.target_worker.start([file = *record_.progress.delivered_file()] {
            // The worker has a copy of the file's record, as the item may be gone when it runs.
            // Where the marks differ, the file stays.
            if (marks_of(QFileInfo(file.path)) == file.marks && !TFile::Delete(file.path, 200))
                log_event(LK_WARNING, u"Can't delete \"%s\"."_s, file.path);
        });
    emit removed();
    // Not deleted at once: the call may come from a signal of one of its own parts, such as the
    // emptied playlist, which still has to return.
    deleteLater();
}

void Tvideo_downloader::glow(quint32 argb)
{
    emit Glow(argb);
    // Passed on upwards, so that nested playlists glow with their title.
    if (owner())
        owner()->glow(argb);
}
