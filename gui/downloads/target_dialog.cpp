#include "gui/downloads/target_dialog.h"

#include "core/locale/translation.h"
#include "core/paths/file_system.h"
#include "core/paths/new_names.h"
#include "core/paths/path_parts.h"
#include "gui/controls/choice_list.h"
#include "gui/controls/file_dialog.h"
#include "gui/controls/note.h"
#include "gui/controls/window_parts.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QProgressBar>
#include <QtConcurrent>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto glow_interval = 6s;
constexpr quint32 coral = 0xFFFF7F50;

QString quoted_name(const QString &path)
{
    return u'"' + TPath::ExtractFileName(path) + u'"';
}

} // namespace

TFrmTargetFileChoice::TFrmTargetFileChoice(Tvideo_downloader &item, const TargetProblem &problem,
                                           QWidget *parent)
    : QDialog(parent),
      item_(item),
      problem_(problem),
      choices_(new ChoiceList),
      progress_(new QProgressBar),
      failure_(new Note),
      goes_on_(std::make_shared<std::atomic_bool>(true))
{
    const QString &target = problem_.target;
    const bool is_taken = TPath::FileExists(target);
    const QString heading = is_taken ? u"Target file already exist"_s : u"Target file can't be written"_s;
    QBoxLayout *layout = frame_window(*this, translate(heading), Frameless::Edges::fixed);
    setWindowTitle(translate(u"Target file choice"_s));
    layout->addWidget(make_value(target, translate(u"Final path:"_s)));

    choices_->add(translate(u"Save as given name"_s),
                  translate_fmt(u"Save to the default target path with the file name %s"_s,
                                {quoted_name(is_taken ? TPath::SuggestNewFileName(target) : target)}),
                  [this] { move_to(problem_.target, &place_beside); });
    choices_->add(translate(u"Overwrite target"_s),
                  translate_fmt(u"Overwrite the already existing file %s"_s, {quoted_name(target)}),
                  [this] { move_to(problem_.target, &place_over); });
    choices_->add(
        translate(u"Let me choose the target folder and name"_s),
        translate(u"Open the file save dialog so you can manually choose target folder and file name"_s),
        [this] { choose_file(); });
    choices_->add(translate(u"Give up"_s), translate(u"Stop trying"_s), [this] { reject(); });
    layout->addWidget(choices_);
    choices_->setFocus();

    layout->addWidget(failure_);
    progress_->setTextVisible(false);
    progress_->hide();
    layout->addWidget(progress_);

    connect(&move_, &QFutureWatcherBase::progressValueChanged, this, [this](int percent) {
        progress_->setValue(percent);
        progress_->show();
    });
    connect(&move_, &QFutureWatcherBase::finished, this, &TFrmTargetFileChoice::take_result);
    connect(&item, &Tvideo_downloader::removed, this, [this] {
        move_.disconnect(this);
        done(answer::Ignore);
    });
    glow_.callOnTimeout(&item, [&item] { item.glow(coral); });
    glow_.start(glow_interval);
}

TFrmTargetFileChoice::~TFrmTargetFileChoice()
{
    *goes_on_ = false;
}

void TFrmTargetFileChoice::choose_file()
{
    const QString extension = TPath::ExtractExtension(problem_.target, TPath::Dot::Last);
    QFileDialog *dialog = file_dialog(this, translate(u"Let me choose the target folder and name"_s));
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix(extension);
    dialog->setNameFilters(
        {u"Matroska Video (*.mkv)"_s, u"Mp4 Video (*.mp4)"_s, u"Apple Video (*.mov)"_s, u"Any (*)"_s});
    dialog->selectNameFilter(u"Any (*)"_s);
    dialog->selectFile(TPath::SuggestNewFileName(problem_.target));
    connect(dialog, &QFileDialog::fileSelected, this, [this, extension](const QString &path) {
        // What follows a dot in a name that was typed is no extension.
        const bool has_one = path.endsWith(extension, Qt::CaseInsensitive);
        move_to(has_one ? path : path + extension, &place_over);
    });
    dialog->open();
}

void TFrmTargetFileChoice::move_to(const QString &target, Place place)
{
    choices_->setEnabled(false);
    failure_->tell({}, {});
    move_.setFuture(QtConcurrent::run(
        [source = problem_.source, target, place, goes_on = goes_on_](QPromise<Placement> &promise) {
            promise.setProgressRange(0, 100);
            promise.addResult(place(source, target, [&](qint64 copied, qint64 total) {
                promise.setProgressValue(int(100 * copied / qMax(total, 1)));
                return goes_on->load();
            }));
        }));
}

void TFrmTargetFileChoice::take_result()
{
    const Placement result = move_.result();
    if (result.error == 0) {
        item_.write_final_path(result.path);
        return accept();
    }
    if (!*goes_on_)
        return QDialog::reject();
    progress_->hide();
    choices_->setEnabled(true);
    failure_->tell(Severity::error, placement_problem(result.error, result.path));
}

void TFrmTargetFileChoice::reject()
{
    *goes_on_ = false;
    if (!move_.isRunning())
        QDialog::reject();
}

void ask_target(TnotificationService &questions, Tvideo_downloader &item, const TargetProblem &problem)
{
    questions.PushNotification({
        .uid = u"fi"_s,
        // By the time that it is asked, the file may have found its place.
        .dialog = [item = QPointer(&item), problem](QWidget *parent) -> QDialog * {
            const bool is_open = item && TPath::FileExists(problem.source);
            return is_open ? new TFrmTargetFileChoice(*item, problem, parent) : nullptr;
        },
        .completed =
            [item = QPointer(&item)](const TAnswer &given) {
                if (item && given.modal_result == answer::Cancel)
                    item->give_up_target();
            },
        .is_modal = false,
    });
}
