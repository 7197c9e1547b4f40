/*
 * Asks where a finished file should go when its target is taken or can't be written, and stays
 * open until a try succeeds or the user stops. Each choice that moves the file ends in move_to,
 * which starts the delivery, and take_result receives the outcome by signal: it closes the window
 * or opens the choices again with the reason. moving_to_ is filled only while a try of this window
 * runs, and both closing and results depend on it. way_ remembers a choice that can be used for
 * other waiting files too.
 */
#include "gui/downloads/target_dialog.h"

#include "core/locale/translation.h"
#include "core/paths/path_parts.h"
#include "core/tasks/while_alive.h"
#include "core/tasks/worker.h"
#include "engine/item/placement.h"
#include "gui/controls/choice_list.h"
#include "gui/controls/file_dialog.h"
#include "gui/controls/note.h"
#include "gui/controls/switch.h"
#include "gui/controls/window_parts.h"
#include "gui/questions/answer.h"

#include <QBoxLayout>
#include <QFileDialog>
#include <QProgressBar>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto glow_interval = 6s;
constexpr quint32 coral = 0xFFFF7F50;

QString quoted_name(const QString &path)
{
    return u'"' + TPath::ExtractFileName(path) + u'"';
}

// Whether the same place may take the file later.
bool may_pass(int error)
{
    // A file too large or a name not accepted would fail again at the same place, so no retry is
    // offered for these. EEXIST passes as well, since a free name in the same folder solves it.
    return error != EFBIG && error != ENAMETOOLONG && error != EINVAL;
}

} // namespace

// Looks for the error in a table and fills the target into the text found there. A code that is in
// no row gets a general text with the system's own words.
QString placement_problem(int error, const QString &target)
{
    struct Problem {
        QList<int> errors;
        QString text;
    };
    // The table is built once, at the first call, so the texts are translated below at each use.
    // No code stands in two rows, so their order doesn't matter.
    static const Problem problems[] = {
        {{EEXIST},
         translatable(
             u"The target \"%s\" already exists and was left as it is.\nChoose another name, or that very file to overwrite it."_s)},
        {{ENODEV, ENXIO, ENOENT, ENOTCONN, ESTALE}, // with ENOENT, its folder has gone too
         translatable(
             u"The drive of the target \"%s\" is no longer present.\nIf this is a removable (USB) drive, you can plug it in now.\nYou can also try to change the target folder to an existing one."_s)},
        {{ENOSPC, EDQUOT},
         translatable(
             u"There is not enough space left to write the target \"%s\".\nPlease make sure that your drive has enough free space left.\nYou can also try to change the target to another drive."_s)},
        {{EIO},
         translatable(
             u"The drive of the target \"%s\" has failed.\nIf it was unplugged, you can plug it in again now.\nYou can also try to change the target to another drive."_s)},
        {{EROFS},
         translatable(
             u"The drive of the target \"%s\" can only be read.\nIt may be write-protected or damaged.\nYou can also try to change the target to another drive."_s)},
        {{EFBIG},
         translatable(
             u"The file is too large for the drive of the target \"%s\".\nA drive formatted as FAT32 takes no file of 4 GB or more.\nPlease change the target to another drive."_s)},
        {{ENAMETOOLONG, EINVAL},
         translatable(
             u"The drive of the target \"%s\" doesn't take this name.\nIt is too long, or has a character that this drive doesn't know.\nPlease choose another name."_s)},
        {{ENOTDIR},
         translatable(
             u"There is a file in the place of the folder of the target \"%s\".\nPlease move or rename that file and retry.\nYou can also try to change the target folder."_s)},
        {{EBUSY, ETXTBSY, EWOULDBLOCK},
         translatable(
             u"The target \"%s\" is in use by another software.\nPlease close the application that is using this file and retry.\nYou can also try to change the target folder and file name."_s)},
        {{EACCES, EPERM},
         translatable(
             u"Fetchora may not write the target \"%s\".\nIf its drive was unplugged, you can plug it in now.\nYou can also try to change the target folder to a writable one."_s)},
    };
    for (const auto &[errors, text] : problems)
        if (errors.contains(error))
            return translate_fmt(text, {target});
    return translate_fmt(
        u"The target \"%s\" can't be written: %s.\nYou can also try to change the target folder and file name."_s,
        {target, qt_error_string(error)});
}

TFrmTargetFileChoice::TFrmTargetFileChoice(Tvideo_downloader &item, const TargetProblem &problem,
                                           QWidget *parent)
    : QDialog(parent),
      item_(item),
      problem_(problem),
      choices_(new ChoiceList),
      progress_(new QProgressBar),
      failure_(new Note),
      for_all_(new Switch(translate(u"Do the same with all other files that wait"_s)))
{
    const QString &target = problem_.target;
    // EEXIST is the one error where something stands at the target. It decides the heading, the
    // name of the first choice and whether overwriting is offered.
    const bool is_taken = problem.error_code == EEXIST;
    const QString heading =
        translate(is_taken ? u"Target file already exist"_s : u"Target file can't be written"_s);
    QBoxLayout *layout = frame_window(*this, heading, Frameless::Edges::fixed);
    setWindowTitle(translate(u"Target file choice"_s));
    layout->addWidget(make_value(target, translate(u"Final path:"_s)));

    if (may_pass(problem.error_code))
        choices_->add(is_taken ? translate(u"Save as given name"_s) : translate(u"Retry"_s),
                      translate_fmt(u"Save to the default target path with the file name %s"_s,
                                    {quoted_name(problem.free_path)}),
                      [this] { take_way(TargetWay::free_name); });
    if (is_taken)
        choices_->add(translate(u"Overwrite target"_s),
                      translate_fmt(u"Overwrite the already existing file %s"_s, {quoted_name(target)}),
                      [this] { take_way(TargetWay::overwrite); });
    choices_->add(
        translate(u"Let me choose the target folder and name"_s),
        translate(u"Open the file save dialog so you can manually choose target folder and file name"_s),
        [this] { choose_file(); });
    choices_->add(translate(u"Give up"_s), translate(u"Stop trying"_s),
                  [this] { take_way(TargetWay::give_up); });
    layout->addWidget(choices_);
    // Hidden until offer_all is called, and unless it is checked way_for_all returns nothing.
    for_all_->hide();
    layout->addWidget(for_all_);
    choices_->setFocus();

    layout->addWidget(failure_);
    // For a taken name the heading already says what is wrong.
    if (problem.error_code != EEXIST)
        failure_->tell(Severity::error, placement_problem(problem.error_code, target));
    progress_->setTextVisible(false);
    progress_->hide();
    layout->addWidget(progress_);

    // The bar appears with the first report, so a move that makes none never shows it.
    connect(&item, &Tvideo_downloader::delivery_progressed, this, [this](int percent) {
        progress_->setValue(percent);
        progress_->show();
    });
    connect(&item, &Tvideo_downloader::delivery_ended, this, &TFrmTargetFileChoice::take_result);
    connect(&item, &Tvideo_downloader::removed, this, [this] {
        // The connections are cut first, so that no later signal of the item reaches a window that
        // is closing. Ignore sets this end apart from an accepted or rejected one.
        item_.disconnect(this);
        done(answer::Ignore);
    });
    // The item is the context of this connection, so the timer can't call into it once it is
    // destroyed.
    glow_.callOnTimeout(&item, [&item] { item.glow(coral); });
    glow_.start(glow_interval);
}

void TFrmTargetFileChoice::offer_all()
{
    for_all_->show();
}

std::optional<TargetWay> TFrmTargetFileChoice::way_for_all() const
{
    // There is also no way to pass on if the user picked a file or the last try failed, since both
    // clear way_.
    return for_all_->isChecked() ? way_ : std::nullopt;
}

void TFrmTargetFileChoice::take_way(TargetWay way)
{
    way_ = way;
    // No move can be running here, as the choices are shut during one, so reject() closes the
    // window at once.
    if (way == TargetWay::give_up)
        return reject();
    // The file the question was about goes along, so that the delivery can tell it from another
    // one that has come to stand there since.
    if (way == TargetWay::overwrite)
        return move_to(problem_.target, problem_.standing);
    // The path is read from the item only in the callback, after the new name has been set. The
    // choices are shut while that is awaited.
    choices_->setEnabled(false);
    item_.suggest_new_name(while_alive(this, [this] { move_to(item_.final_path()); }));
}

void TFrmTargetFileChoice::choose_file()
{
    way_.reset(); // that place is for this file alone
    // The default suffix is the target's own extension, as the choice of a name doesn't convert
    // the file.
    const QString extension = TPath::ExtractExtension(problem_.target, TPath::Dot::Last);
    QFileDialog *dialog = file_dialog(this, translate(u"Let me choose the target folder and name"_s));
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix(extension);
    const QString any = translate(u"Any (*)"_s);
    dialog->setNameFilters({translate(u"Matroska Video (*.mkv)"_s), translate(u"Mp4 Video (*.mp4)"_s),
                            translate(u"Apple Video (*.mov)"_s), any});
    dialog->selectNameFilter(any);
    dialog->selectFile(problem_.free_path);
    connect(dialog, &QFileDialog::fileSelected, this, &TFrmTargetFileChoice::take_file);
    // This returns at once, and the chosen path comes later through fileSelected. The test below
    // has to follow it, because Qt sets that attribute while showing a dialog that the platform
    // draws itself.
    dialog->open();
    if (dialog->testAttribute(Qt::WA_DontShowOnScreen)) // Plasma's has given the name another extension
        dialog->selectFile(problem_.free_path);
}

void TFrmTargetFileChoice::take_file(const QString &path)
{
    // What follows a dot in a name that was typed is no extension. The file dialog has asked about the
    // file of that name, and about no other.
    const QString extension = TPath::ExtractExtension(problem_.target, TPath::Dot::Last);
    // For a target ending in ".mkv", a typed "Part 2.5" becomes "Part 2.5.mkv", while "b.MKV" is
    // kept. The lengthened name goes on without a file to replace, as nobody agreed to overwrite
    // one. If the target has no extension, any path passes this test.
    if (!path.endsWith(extension, Qt::CaseInsensitive))
        return move_to(path + extension);
    // Looking at the file may take time on a slow drive, so a worker does it. What it finds is the
    // file the user agreed to replace, or nothing if the name is free.
    choices_->setEnabled(false);
    run_on_worker(
        this, [path] { return standing_file(path); },
        [this, path](const std::optional<StandingFile> &asked_about) { move_to(path, asked_about); });
}

void TFrmTargetFileChoice::move_to(const QString &target, const std::optional<StandingFile> &replaced)
{
    choices_->setEnabled(false);
    failure_->tell({}, {});
    // Set before the delivery starts, so that a result is known as this window's own, however soon
    // it comes.
    moving_to_ = target;
    if (!item_.deliver_to(target, replaced) || item_.state() == yst_done)
        done(answer::Ignore); // it has gone on since the question
}

void TFrmTargetFileChoice::take_result(int error)
{
    // Emptied before anything else, so that closing the window works normally again after a failed
    // try.
    const QString target = std::exchange(moving_to_, {});
    // Success closes the window even if the try was started elsewhere, as the file is in its place
    // and there is nothing left to ask.
    if (error == 0)
        return accept();
    if (target.isEmpty()) // not this window's try
        return;
    way_.reset(); // what has failed here is nothing for the others
    // A cancelled try comes from closing the window, so the closing is completed here. The base
    // version is called because nothing is left to cancel.
    if (error == ECANCELED)
        return QDialog::reject();
    progress_->hide();
    choices_->setEnabled(true);
    choices_->setFocus(); // it had gone on to the button that gives up
    failure_->tell(Severity::error, placement_problem(error, target));
    // If the user now chooses to overwrite, it must be for the file that stands there at present.
    // It is looked up again, since the one remembered from the first question no longer fits.
    if (error == EEXIST && target == problem_.target) // another file than before, which the text names
        run_on_worker(
            this, [target] { return standing_file(target); },
            [this](const std::optional<StandingFile> &standing) { problem_.standing = standing; });
}

void TFrmTargetFileChoice::reject()
{
    // During a move the window stays open and only asks for the delivery to stop. take_result then
    // closes it, as rejected if the stop came in time or as accepted if the file had already
    // arrived.
    if (moving_to_.isEmpty())
        QDialog::reject();
    else
        item_.cancel_delivery();
}
