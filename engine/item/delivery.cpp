/*
 * Brings a finished download to its place and keeps track of it there, through later looks and
 * renamings. start() hands a placement to move(), which works on the target worker and ends in
 * take_end(); that may move again, to a free or newly wanted name, before it records the delivery
 * and emits ended. look_again() and rename() wait in a queue and run one at a time, with their
 * disk work on the same worker, and take the results into the record in callbacks.
 */
#include "engine/item/delivery.h"

#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "engine/commands/convert_command.h"
#include "engine/item/work_state.h"
#include "engine/model/item_files.h"

#include <QFileInfo>
#include <QFutureWatcher>
#include <QtConcurrent>

using namespace Qt::StringLiterals;

namespace {

// Takes errno values. ECANCELED also comes from move(), if the delivery was cancelled before its
// copy began.
eydl_download_stop_reason reason_of(int error)
{
    switch (error) {
    case ECANCELED:
        return ydsr_user_stopped;
    case EEXIST:
        return ydsr_obstruction_error;
    case ENOSPC:
    case EDQUOT:
        return ydsr_disk_full;
    default:
        return ydsr_io_error;
    }
}

QString languages_of(const QList<Tydl_subtitle> &subtitles)
{
    QStringList languages;
    for (const Tydl_subtitle &subtitle : subtitles)
        languages += subtitle.lang;
    return for_log(languages.join(u' '));
}

// So that whoever misses one sees why.
void log_subtitles(const ItemContext &context)
{
    const TProgressBloc &progress = context.record.progress;
    if (progress.subtitles_wanted.isEmpty())
        return;
    const Tydl_meta_information &page = context.record.information;
    context.log().AddLog(LK_INFO, u"Subtitles wanted: \"%s\"; on the page: \"%s\", automatic: \"%s\""_s,
                         for_log(progress.subtitles_wanted), languages_of(page.subtitles),
                         languages_of(page.automatic_captions));
    for (const TSubtitleFile &subtitle : progress.subtitles)
        if (subtitle.is_selected && !can_embed(subtitle, progress))
            context.log().AddLog(LK_WARNING,
                                 subtitle.is_empty
                                     ? u"The subtitle \"%s\" (%s) has no line."_s
                                     : u"The subtitle \"%s\" (%s) can't be put into this file."_s,
                                 for_log(subtitle.lang_code), for_log(subtitle.extension));
}

// The user may have given it that name already, with signs for which we write others.
std::optional<DeliveredFile> find_called(const QString &path, const DeliveredFile &known)
{
    const QDir folder(QFileInfo(path).path());
    for (const QString &name : folder.entryList(QDir::Files)) {
        // Writes the file's name the way we would; if that gives the wanted path, both names mean
        // the same. is_same_file() has to agree as well.
        if (path_with_name(path, QFileInfo(name).completeBaseName()) != path)
            continue;
        if (const DeliveredFile found = look_at({.path = folder.filePath(name)}); is_same_file(known, found))
            return found;
    }
    return std::nullopt;
}

} // namespace

void Delivery::start()
{
    TProgressBloc &progress = context_.record.progress;
    // Taken out at once, so a place the user has chosen holds for this one try, and the next goes
    // to final_fqpath again.
    const Place place = std::exchange(place_, {});
    is_users_try_ = !place.path.isEmpty();
    const Placement placement{.source = file_to_deliver(progress),
                              .target = is_users_try_ ? place.path : progress.final_fqpath,
                              .item_id = context_.record.id,
                              .replaced = place.replaced};
    progress.deliveries.moving_size = QFileInfo(placement.source).size();
    // A new flag for each delivery, shared with the worker so that it lasts as long as either
    // needs it. Further moves from take_end() keep it, so a cancel holds for them too.
    goes_on_ = std::make_shared<std::atomic_bool>(true);
    move(placement);
}

void Delivery::move(const Placement &placement)
{
    // Saved before the work begins, so the record names the target even if the program ends in the
    // middle.
    context_.record.progress.deliveries.moving_to = placement.target;
    context_.save();
    QThreadPool &worker = context_.surroundings.target_worker;
    auto *move = new QFutureWatcher<Result>(this);
    connect(move, &QFutureWatcherBase::progressValueChanged, this, [this](int percent) {
        if (percent == 0) // also told of a move that copies nothing
            return;
        copied_percent_ = percent;
        emit progressed(percent);
    });
    connect(move, &QFutureWatcherBase::finished, this, [this, move, target = placement.target] {
        move->deleteLater();
        take_end(target, move->result());
    });
    // The worker gets copies and doesn't touch the record. What take_end() has to know of the disk
    // is looked up here too, since that runs in the thread of this object.
    move->setFuture(QtConcurrent::run(&worker, [placement, goes_on = goes_on_](QPromise<Result> &promise) {
        promise.setProgressRange(0, 100);
        const auto report = [&](qint64 copied, qint64 total) {
            // The lower bound of 1 avoids a division by zero for an empty file. The return value
            // carries a cancel into the running copy.
            promise.setProgressValue(int(100 * copied / qMax(total, 1)));
            return goes_on->load();
        };
        // It may have waited for other copies, and a download that was added again use that name by now.
        const int error = goes_on->load() ? place_file(placement, report) : ECANCELED;
        promise.addResult(Result{error, error == 0 ? QString() : free_path(placement.target),
                                 standing_file(placement.target), look_at({.path = placement.target})});
    }));
}

void Delivery::cancel()
{
    // Sets the flag alone. The end still comes through take_end(), and a copy that was complete by
    // then counts as delivered.
    if (goes_on_)
        *goes_on_ = false;
}

void Delivery::take_end(const QString &target, const Result &result)
{
    TProgressBloc &progress = context_.record.progress;
    copied_percent_.reset();
    // arrived_ is set once a move has succeeded, so this is for the first arrival only. A place
    // the user has chosen isn't swapped for another.
    if (result.error == EEXIST && !arrived_ && !is_users_try_) {
        // The name of a film that was deleted may have gone to that of another download.
        const bool is_lost =
            progress.delivered_file() && !context_.surroundings.is_own(context_.record.id, result.arrived);
        // Nobody has named what radar finds, and a site that is one page has one title for all its films.
        const bool is_free = progress.request.origin == request_origin_radar;
        if (is_lost)
            note_renaming(progress, target, result.free_path);
        else if (is_free)
            choose_final_path(progress, result.free_path);
        // Should that name be taken by then as well, the next end comes through here again.
        if (is_lost || is_free)
            return move({file_to_deliver(progress), result.free_path, context_.record.id});
    }
    // If a later move fails, arrived_ keeps the earlier place, and the delivery is recorded there.
    if (result.error == 0)
        arrived_ = result.arrived;
    if (!arrived_) {
        last_ = result;
        progress.deliveries.moving_to.clear();
        context_.save();
        const ItemError problem{translatable(u"The file \"%s\" can't be written: %s"_s),
                                {target, qt_error_string(result.error)}};
        context_.log().AddLog(LK_WARNING, problem.english());
        emit ended({ItemEvent::run_failed, reason_of(result.error), problem}, result.error);
    } else {
        // The user may have changed the name in the meantime.
        const QString &wanted = progress.final_fqpath;
        // Within the same folder the new name takes one more move, from where the file lies now. A
        // changed folder isn't followed here.
        if (result.error == 0 && !is_users_try_ && wanted != target &&
            QFileInfo(wanted).path() == QFileInfo(target).path())
            return move({target, wanted, context_.record.id});
        note_delivery(progress, *std::exchange(arrived_, {}));
        context_.save();
        context_.surroundings.file_placed(context_.record.id, progress.final_fqpath);
        log_subtitles(context_);
        context_.log().AddLog(LK_INFO, u"Success: Final file path \"%s\""_s, progress.final_fqpath);
        emit ended({}, 0);
    }
    // Comes after the signals, so problem() is still empty for a slot that ended calls directly.
    is_users_try_ = false;
}

std::optional<TargetProblem> Delivery::problem() const
{
    const TProgressBloc &progress = context_.record.progress;
    if (is_users_try_)
        return std::nullopt;
    return TargetProblem{file_to_deliver(progress), progress.final_fqpath, last_.error, last_.free_path,
                         last_.standing};
}

void Delivery::look_again(const std::function<void()> &done)
{
    in_turn([this, done] {
        look([this, done] {
            done();
            end_turn();
        });
    });
}

void Delivery::look(const std::function<void()> &done)
{
    // A copy for the worker. The list it finds has the same order and length, so both can be
    // paired by index.
    const QList<DeliveredFile> known = context_.record.progress.deliveries.delivered;
    const auto look = [known] {
        QList<DeliveredFile> found;
        for (const DeliveredFile &file : known)
            found += look_at(file);
        return found;
    };
    const auto take = [this, known, done](const QList<DeliveredFile> &found) {
        for (qsizetype index = 0; index < known.size(); ++index)
            take_look(known[index], found[index]);
        TProgressBloc &progress = context_.record.progress;
        if (context_.record.state == yst_done)
            progress.global_progress = progress.global_total = double(final_file_size(progress));
        done();
    };
    run_on_worker(this, look, take, &context_.surroundings.target_worker);
}

void Delivery::take_look(const DeliveredFile &known, const DeliveredFile &found)
{
    TProgressBloc &progress = context_.record.progress;
    QList<DeliveredFile> &files = progress.deliveries.delivered;
    // Searched by path again, as the list may have changed during the look; other marks mean that
    // the answer is about a former file.
    const auto file = std::ranges::find(files, known.path, &DeliveredFile::path);
    if (file == files.end() || file->marks != known.marks) // another has come meanwhile
        return;
    // People edit tags. But what was missed and is on its way once more is back only if this is that.
    const bool may_be_edited = known.is_there || progress.wish == Wish::rest;
    // Unchanged marks suffice. Otherwise the sample must match, unless edits are allowed for, and
    // is_own() has to agree.
    const bool is_own =
        known.marks == found.marks || ((may_be_edited || known.sample == found.sample) &&
                                       context_.surroundings.is_own(context_.record.id, found));
    // On a miss the old marks stay, by which the file can be recognised when it comes back.
    if (found.is_there && is_own)
        *file = found;
    else
        file->is_there = false;
    // A change of is_there alone isn't saved; the next look finds it out anew.
    if (file->marks != known.marks || file->sample != known.sample)
        context_.save_soon();
}

void Delivery::rename(const QString &name, const std::function<void(int error)> &done)
{
    // Looks first, because move_to_name() chooses its way by is_there. That method also ends the
    // turn, on each of its paths.
    in_turn([=, this] { look([=, this] { move_to_name(name, done); }); });
}

void Delivery::move_to_name(const QString &name, const std::function<void(int error)> &done)
{
    TProgressBloc &progress = context_.record.progress;
    const DeliveredFile *file = progress.delivered_file();
    if (!file) { // another was chosen meanwhile
        done(0);
        return end_turn();
    }
    const Placement placement{
        .source = file->path, .target = path_with_name(file->path, name), .item_id = context_.record.id};
    progress.deliveries.moving_size = final_file_size(progress);
    progress.deliveries.moving_to = placement.target;
    context_.save();
    using Renamed = std::pair<int, std::optional<DeliveredFile>>; // an error, and what had that name already
    const auto move = [placement, known = *file]() -> Renamed {
        const bool is_new = placement.source != placement.target;
        if (known.is_there)
            return {is_new ? place_file(placement) : 0, {}};
        // One that the user has deleted is no obstacle, but one whose drive is away comes back.
        const QDir folder(QFileInfo(placement.source).path());
        if (!folder.exists())
            return {is_new ? ENOENT : 0, {}};
        const std::optional<DeliveredFile> found = find_called(placement.target, known);
        // Nothing is moved here: without the file only the record gets the new name, unless
        // something else stands in its place.
        return {is_new && !found && standing_file(placement.target) ? EEXIST : 0, found};
    };
    const auto take = [this, placement, done, &progress](const Renamed &renamed) {
        const auto &[moved, found] = renamed;
        // Asked here rather than on the worker, as the answer depends on the list of downloads.
        const bool is_others = found && !context_.surroundings.is_own(context_.record.id, *found);
        const int error = is_others ? EEXIST : moved;
        // The name the user gave wins over ours, since that is where the file lies.
        const QString place = found ? found->path : placement.target;
        progress.deliveries.moving_to.clear();
        if (error == 0)
            note_renaming(progress, placement.source, place);
        context_.save();
        if (error == 0)
            context_.surroundings.file_placed(context_.record.id, place);
        look([this, error, done] {
            done(error);
            end_turn();
        });
    };
    run_on_worker(this, move, take, &context_.surroundings.target_worker);
}

// What was asked for in the meantime finds the file where the last has left it. And whose a file is can be
// told only once all downloads are in the list.
void Delivery::in_turn(const std::function<void()> &work)
{
    waiting_ += work;
    go_on();
}

void Delivery::go_on()
{
    // While the list is loading the work stays in waiting_, until a later call of go_on() finds it
    // loaded.
    if (is_at_work_ || waiting_.isEmpty() || context_.surroundings.is_loading)
        return;
    // Set before the call, as the work may end its turn at once; it has left the queue by then, so
    // end_turn() goes on with the next.
    is_at_work_ = true;
    waiting_.takeFirst()();
}

void Delivery::end_turn()
{
    // Each piece of work has to come here once when it is done, or the queue stands still.
    is_at_work_ = false;
    go_on();
}
