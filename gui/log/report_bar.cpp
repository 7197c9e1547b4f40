/*
 * Takes a report from saving to the end of the report tool and shows each stage in one bar. report
 * saves the files on a worker, start_tool hands their arguments to a starter, and the starter's
 * signals come back through take_state. Everything visible is worked out anew in show_state from
 * the starter, the files and the flags, so a change of any of these has to be followed by a call
 * of it. is_under_way allows one report at a time.
 */
#include "gui/log/report_bar.h"

#include "core/locale/translation.h"
#include "core/tasks/worker.h"
#include "gui/controls/elided_label.h"
#include "gui/controls/layouts.h"
#include "gui/controls/window_parts.h"
#include "gui/desktop/desktop.h"

#include <QEvent>
#include <QProgressBar>

using namespace Qt::StringLiterals;
using enum EStarterState;

namespace {

constexpr int product_id = 70;
// The bytes of a download are polled at this pace, as the states alone don't tell of them.
constexpr std::chrono::milliseconds progress_interval(100);

// The defaults stand for a stage that can't be interrupted: a disabled button and an empty bar.
struct StateView {
    QString status;
    QString button;
    bool is_enabled = false;
    int percent = 0;
};

// The order matters: a total of 0, an unknown size, must be caught before the division, which
// would also follow a position of 0 with no total. At 300 of 1200 bytes the view shows 25 percent;
// once all have come, cancelling is no longer offered.
StateView download_view(const TaskProgress &progress)
{
    const QString cancel = translate(u"CANCEL DOWNLOAD"_s);
    if (progress.position == 0)
        return {translate(u"Downloading ZEM Report tool"_s), cancel, true};
    if (progress.total == 0)
        return {translate(u"Downloading ZEM Report tool ..."_s), cancel, true};
    if (progress.position >= progress.total)
        return {translate(u"ZEM Report tool downloaded"_s), translate(u"Please wait..."_s), false, 100};
    const double percent = 100.0 * progress.position / progress.total;
    return {translate_fmt(u"Downloading ZEM Report tool: %.0f%%"_s, {percent}), cancel, true,
            qRound(percent)};
}

StateView view_of(const TZemRepStarter *starter, bool is_cancelled, bool has_service)
{
    const QString wait = translate(u"Please wait..."_s);
    const QString hide = translate(u"Hide"_s);
    // No starter means that the files are still being saved.
    switch (starter ? starter->state() : starter_state_ready) {
    case starter_state_ready:
        return {translate(u"Saving the report"_s), wait};
    case starter_state_finding_local:
        return {translate(u"Searching for ZEM Report tool locally"_s), wait};
    case starter_state_querying_update:
        return {translate(u"Searching for ZEM Report tool online"_s), wait};
    case starter_state_downloading_update:
        return download_view(starter->progress());
    case starter_state_running_binary:
        return {translate(u"Running ZEM Report tool"_s), translate(u"Running..."_s), false, 100};
    case starter_state_run_done:
        return {translate(u"ZEM Report tool has been closed."_s), hide, true, 100};
    case starter_state_failure:
        // Reached only with a starter, as the null case counts as ready, so local_path can be
        // asked below.
        break;
    }
    // Tried first, because a download that the user cancelled would otherwise be told as a fault
    // or a missing service.
    if (is_cancelled)
        return {translate(u"ZEM Report tool download cancelled"_s), hide, true};
    if (!has_service && starter->local_path().isEmpty())
        return {translate(u"This copy has no report service. Please hand the files on yourself."_s), hide,
                true};
    return {translate(u"ZEM Report tool can't start. See log for details"_s), hide, true};
}

} // namespace

ReportBar::ReportBar(QNetworkAccessManager &network, const QUrl &service, const QString &log_file_name)
    : network_(network),
      service_(service),
      log_file_name_(log_file_name),
      status_(make_paragraph({})),
      place_(new ElidedLabel(u"second"_s)),
      progress_(new QProgressBar),
      show_files_(make_button(translate(u"Show files"_s), {}, [this] { show_in_finder(files_); })),
      cancel_(make_button({}, {}, [this] { cancel_or_hide(); }))
{
    setProperty("role", u"card"_s);
    progress_->setTextVisible(false);

    QBoxLayout *texts = in_column({status_, place_, progress_}, 4);
    lay_out(*this, in_row({{texts, 1}, show_files_, cancel_}, 8), {16, 10, 12, 10});

    progress_timer_.setInterval(progress_interval);
    connect(&progress_timer_, &QTimer::timeout, this, &ReportBar::show_state);
    // It appears with the first report.
    hide();
}

void ReportBar::report(const QString &question)
{
    // A second request during a report is dropped. Past this point the old starter is done or has
    // failed, and can be deleted.
    if (is_under_way())
        return;
    // Null from here until start_tool, which view_of shows as saving.
    delete std::exchange(starter_, nullptr);
    files_.clear();
    is_cancelled_ = false;
    // Covers the time in which there is no starter to ask.
    is_saving_ = true;
    show_state();
    show();
    // The question and the name are copied, so the worker doesn't touch the bar's members.
    run_on_worker(
        this,
        [question, name = log_file_name_] { return save_report(*program_log().log_group(), name, question); },
        [this](const SavedReport &report) { start_tool(report); });
}

void ReportBar::changeEvent(QEvent *event)
{
    // view_of translates on each call, so this brings the status into the new language.
    if (event->type() == QEvent::LanguageChange)
        show_state();
    QFrame::changeEvent(event);
}

bool ReportBar::is_under_way() const
{
    // Relies on the order in EStarterState: whatever comes before starter_state_run_done counts as
    // under way. A new state must be placed accordingly.
    return is_saving_ || (starter_ && starter_->state() < starter_state_run_done);
}

void ReportBar::start_tool(const SavedReport &report)
{
    is_saving_ = false;
    files_ = report.files;
    // Started even if some files could not be written; the arguments name only those that were.
    starter_ = new TZemRepStarter(network_, service_, product_id, report.arguments, this);
    // Connected before start, so that no state is missed.
    connect(starter_, &TZemRepStarter::OnZEMReportStarterStateChange, this, &ReportBar::take_state);
    starter_->set_min_version(u"3"_s);
    starter_->start();
}

void ReportBar::take_state(EStarterState state)
{
    // Only a download changes between two signals, so the timer runs for that state alone.
    if (state == starter_state_downloading_update)
        progress_timer_.start();
    else
        progress_timer_.stop();
    show_state();
    // Without a service the tool can't be fetched, so the folder is opened for the user.
    if (state == starter_state_failure && service_.isEmpty()) // the user hands them on
        show_in_finder(files_);
}

void ReportBar::show_state()
{
    const StateView view = view_of(starter_, is_cancelled_, !service_.isEmpty());
    status_->setText(view.status);
    cancel_->setText(view.button);
    cancel_->setEnabled(view.is_enabled);
    progress_->setValue(view.percent);
    progress_->setVisible(is_under_way());

    // While saving, the list is still empty, but this text stays hidden until the end. The first
    // file is enough, as all are written to one folder.
    place_->setText(files_.isEmpty()
                        ? translate(u"The report could not be saved."_s)
                        : translate_fmt(u"The report is saved in %s"_s, {QFileInfo(files_.first()).path()}));
    place_->setVisible(!is_under_way());
    show_files_->setVisible(!is_under_way() && !files_.isEmpty());
}

void ReportBar::cancel_or_hide()
{
    // The same button reads Hide once the report has ended.
    if (!is_under_way())
        return hide();
    // There is no starter during saving, but the button is disabled then; a view that enabled it
    // earlier would lead to a null pointer here. The flag is set only when cancel returns, so the
    // state is shown once more with it.
    is_cancelled_ = starter_->cancel();
    show_state();
}
