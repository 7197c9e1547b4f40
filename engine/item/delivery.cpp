#include "engine/item/delivery.h"

#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "engine/commands/convert_command.h"
#include "engine/item/item_choices.h"
#include "engine/item/work_state.h"
#include "engine/model/item_files.h"

#include <QFileInfo>
#include <QFutureWatcher>
#include <QtConcurrent>

using namespace Qt::StringLiterals;

namespace {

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

void log_omitted_subtitles(const ItemContext &context)
{
    const TProgressBloc &progress = context.record.progress;
    for (const TSubtitleFile &subtitle : progress.subtitles)
        if (subtitle.is_selected && !can_embed(subtitle, progress))
            context.log().AddLog(LK_WARNING,
                                 subtitle.is_empty
                                     ? u"The subtitle \"%s\" (%s) has no line."_s
                                     : u"The subtitle \"%s\" (%s) can't be put into this file."_s,
                                 for_log(subtitle.lang_code), for_log(subtitle.extension));
}

} // namespace

void Delivery::start()
{
    TProgressBloc &progress = context_.record.progress;
    const Place place = std::exchange(place_, {});
    is_users_try_ = !place.path.isEmpty();
    const Placement placement{.source = file_to_deliver(progress),
                              .target = is_users_try_ ? place.path : progress.final_fqpath,
                              .item_id = context_.record.id,
                              .replaced = place.replaced};
    progress.deliveries.moving_size = QFileInfo(placement.source).size();
    goes_on_ = std::make_shared<std::atomic_bool>(true);
    move(placement);
}

void Delivery::move(const Placement &placement)
{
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
    move->setFuture(QtConcurrent::run(&worker, [placement, goes_on = goes_on_](QPromise<Result> &promise) {
        promise.setProgressRange(0, 100);
        const auto report = [&](qint64 copied, qint64 total) {
            promise.setProgressValue(int(100 * copied / qMax(total, 1)));
            return goes_on->load();
        };
        // It may have waited for other copies, and a download that was added again use that name by now.
        const int error = goes_on->load() ? place_file(placement, report) : ECANCELED;
        promise.addResult(error == 0
                              ? Result()
                              : Result{error, free_path(placement.target), standing_file(placement.target)});
    }));
}

void Delivery::cancel()
{
    if (goes_on_)
        *goes_on_ = false;
}

void Delivery::take_end(const QString &target, const Result &result)
{
    TProgressBloc &progress = context_.record.progress;
    copied_percent_.reset();
    // Nobody has named what radar finds, and a site that is one page has one title for all its films.
    if (result.error == EEXIST && arrived_at_.isEmpty() && !is_users_try_ &&
        progress.request.origin == request_origin_radar) {
        choose_final_path(progress, result.free_path);
        return move({file_to_deliver(progress), result.free_path, context_.record.id});
    }
    if (result.error == 0)
        arrived_at_ = target;
    if (arrived_at_.isEmpty()) {
        last_ = result;
        progress.deliveries.moving_to.clear();
        context_.save();
        const ItemError problem{translatable(u"The file \"%s\" can't be written: %s"_s),
                                {target, qt_error_string(result.error)}};
        context_.log().AddLog(LK_WARNING, problem.english());
        context_.surroundings.delivery_failed();
        emit ended({ItemEvent::run_failed, reason_of(result.error), problem}, result.error);
    } else {
        // The user may have changed the name in the meantime.
        const QString &wanted = progress.final_fqpath;
        if (result.error == 0 && !is_users_try_ && wanted != target &&
            QFileInfo(wanted).path() == QFileInfo(target).path())
            return move({target, wanted, context_.record.id});
        note_delivery(progress, std::exchange(arrived_at_, {}));
        context_.save();
        log_omitted_subtitles(context_);
        context_.log().AddLog(LK_INFO, u"Success: Final file path \"%s\""_s, progress.final_fqpath);
        emit ended({}, 0);
    }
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
        const auto look = [files = context_.record.progress.deliveries.delivered]() mutable {
            for (DeliveredFile &file : files)
                file.size = file_size(file.path);
            return files;
        };
        const auto take = [this, done](const QList<DeliveredFile> &files) {
            TProgressBloc &progress = context_.record.progress;
            for (const DeliveredFile &file : files)
                progress.deliveries.take_size(file.path, file.size);
            if (context_.record.state == yst_done)
                progress.global_progress = progress.global_total = double(final_file_size(progress));
            done();
            end_turn();
        };
        run_on_worker(this, look, take, &context_.surroundings.target_worker);
    });
}

void Delivery::rename(const QString &name, const std::function<void(int error)> &done)
{
    in_turn([this, name, done] {
        const QString path = context_.record.progress.final_fqpath;
        const Placement placement{
            .source = path, .target = path_with_name(path, name), .item_id = context_.record.id};
        Deliveries &deliveries = context_.record.progress.deliveries;
        deliveries.moving_size = final_file_size(context_.record.progress);
        deliveries.moving_to = placement.target;
        context_.save();
        const auto take = [this, placement, done](int error) {
            TProgressBloc &progress = context_.record.progress;
            progress.deliveries.moving_to.clear();
            if (error == 0)
                note_renaming(progress, placement.source, placement.target);
            context_.save();
            done(error);
            end_turn();
        };
        run_on_worker(
            this,
            [placement] {
                if (placement.source == placement.target)
                    return 0;
                // One that the user has deleted is no obstacle, but one whose drive is away comes back.
                if (!file_size(placement.source))
                    return QFileInfo(QFileInfo(placement.source).path()).isDir() ? 0 : ENOENT;
                return place_file(placement);
            },
            take, &context_.surroundings.target_worker);
    });
}

// What was asked for in the meantime finds the file where the last has left it.
void Delivery::in_turn(const std::function<void()> &work)
{
    waiting_ += work;
    if (waiting_.size() == 1)
        work();
}

void Delivery::end_turn()
{
    waiting_.removeFirst();
    if (!waiting_.isEmpty())
        std::function(waiting_.first())();
}
