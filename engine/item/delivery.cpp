#include "engine/item/delivery.h"

#include "core/locale/translation.h"
#include "engine/commands/convert_command.h"
#include "engine/item/placement.h"
#include "engine/item/work_state.h"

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
            context.log().AddLog(LK_WARNING, u"The subtitle \"%s\" (%s) can't be put into this file."_s,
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
                              .overwrite = place.overwrite};
    progress.work_files.moving_to = placement.target;
    progress.work_files.moving_size = QFileInfo(placement.source).size();
    context_.save();

    goes_on_ = std::make_shared<std::atomic_bool>(true);
    auto *move = new QFutureWatcher<int>(this);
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
    move->setFuture(QtConcurrent::run([placement, goes_on = goes_on_](QPromise<int> &promise) {
        promise.setProgressRange(0, 100);
        const auto report = [&](qint64 copied, qint64 total) {
            promise.setProgressValue(int(100 * copied / qMax(total, 1)));
            return goes_on->load();
        };
        // It may have waited for other copies, and a download that was added again use that name by now.
        promise.addResult(goes_on->load() ? place_file(placement, report) : ECANCELED);
    }));
}

void Delivery::cancel()
{
    if (goes_on_)
        *goes_on_ = false;
}

void Delivery::take_end(const QString &target, int error)
{
    TProgressBloc &progress = context_.record.progress;
    copied_percent_.reset();
    if (error != 0) {
        error_ = error;
        progress.work_files.moving_to.clear();
        context_.save();
        const ItemError problem{translatable(u"The file \"%s\" can't be written: %s"_s),
                                {target, qt_error_string(error)}};
        context_.log().AddLog(LK_WARNING, problem.english());
        emit ended({ItemEvent::run_failed, reason_of(error), problem}, error);
    } else {
        // The user may have changed the name in the meantime.
        const QString &wanted = progress.final_fqpath;
        const bool is_renamed = !is_users_try_ && wanted != target &&
                                QFileInfo(wanted).path() == QFileInfo(target).path() &&
                                place_file({target, wanted, context_.record.id}) == 0;
        note_delivery(progress, is_renamed ? QString(wanted) : target);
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
    return TargetProblem{file_to_deliver(progress), progress.final_fqpath, error_};
}
