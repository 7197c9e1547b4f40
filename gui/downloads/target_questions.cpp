/*
 * Queues a question for a finished file without a place, and lets one answer serve the files that
 * waited with it. ask() counts the file and hands over two callbacks. The first opens a window
 * when the file's turn comes, or settles the matter without one. The second lowers the count and
 * stores the answer, so both counters rely on its running once per question, window or not.
 */
#include "gui/downloads/target_questions.h"

#include "core/paths/file_system.h"

using namespace Qt::StringLiterals;

namespace {

// Where it fails, the next question comes.
void carry_out(Tvideo_downloader &item, const TargetProblem &problem, TargetWay way)
{
    if (way == TargetWay::give_up)
        return item.give_up_target();
    if (way == TargetWay::free_name)
        return item.suggest_new_name([&item] { item.start_finish(); });
    item.start_finish(problem.standing);
}

} // namespace

void TargetQuestions::ask(Tvideo_downloader &item, const TargetProblem &problem)
{
    // Only an open window is told here that others wait; make_window() tells a later one.
    if (++waiting_count_ > 1 && window_)
        window_->offer_all();
    questions_.PushNotification({
        .uid = u"fi"_s,
        // By the time that it is asked, the file may have found its place.
        .dialog = [this, item = QPointer(&item), problem](QWidget *parent) -> QDialog * {
            const bool is_open = item && TPath::FileExists(problem.source);
            return is_open ? make_window(*item, problem, parent) : nullptr;
        },
        .completed =
            [this, item = QPointer(&item)](const TAnswer &given) {
                // Must drop before take_way() copies it: with three waiting, an answer for all
                // covers the two that remain.
                --waiting_count_;
                take_way(std::exchange(window_, nullptr));
                if (item && given.modal_result == answer::Cancel)
                    item->give_up_target();
            },
        .is_modal = false,
    });
}

void TargetQuestions::take_way(const TFrmTargetFileChoice *answered)
{
    if (answered) {
        way_for_all_ = answered->way_for_all();
        covered_count_ = waiting_count_;
    } else if (covered_count_ > 0) {
        // A question that ended without a window uses up its place, so that files which came after
        // the answer are asked about again.
        --covered_count_;
    }
}

QDialog *TargetQuestions::make_window(Tvideo_downloader &item, const TargetProblem &problem, QWidget *parent)
{
    if (item.final_path() != problem.target) { // by now, and nobody knows whether that place is free
        item.start_finish();
        return nullptr;
    }
    if (way_for_all_ && covered_count_ > 0) {
        carry_out(item, problem, *way_for_all_);
        return nullptr;
    }
    window_ = new TFrmTargetFileChoice(item, problem, parent);
    if (waiting_count_ > 1)
        window_->offer_all();
    return window_;
}
