/*
 * Frames the log view with its tools, a note and the report bar, and decides which log is on
 * display. Each change of log goes through display, which also raises a counter, so that a file
 * read for an earlier request can be told apart and dropped. Showing the window attaches the
 * program's log and hiding it detaches whatever was there. Files are read on a worker, and the
 * callback puts the result on display.
 */
#include "gui/log/log_window.h"

#include "core/locale/translation.h"
#include "core/log/log_file.h"
#include "core/log/log_search.h"
#include "core/settings/fetchora_settings.h"
#include "core/tasks/worker.h"
#include "engine/item/video_downloader.h"
#include "gui/controls/bubble.h"
#include "gui/controls/dropped.h"
#include "gui/controls/layouts.h"
#include "gui/controls/note.h"
#include "gui/controls/switch.h"
#include "gui/controls/window_parts.h"
#include "gui/log/log_view.h"
#include "gui/log/report_bar.h"

#include <QDropEvent>
#include <QMimeData>

using namespace Qt::StringLiterals;

namespace {

QString dropped_file(const QDropEvent &drop)
{
    // Only the first of several is taken. Without one, or for a web link, the result is empty,
    // which the drop handlers take as nothing to load.
    return drop.mimeData()->urls().value(0).toLocalFile();
}

} // namespace

TLogVisForm::TLogVisForm(const TAppSettings &settings, QNetworkAccessManager &network,
                         const QUrl &report_service, const QString &log_file_name, QWidget *parent)
    : QDialog(parent),
      settings_(settings),
      tree_(new TZemLogTreeview),
      file_note_(new Note),
      report_bar_(new ReportBar(network, report_service, log_file_name))
{
    QBoxLayout *layout = frame_window(*this, translate(u"Log Viewer"_s), Frameless::Edges::resizable);
    layout->addLayout(make_tools());
    layout->addWidget(file_note_);
    layout->addWidget(tree_, 1);
    layout->addWidget(report_bar_);
    // Must come after the layouts are filled, as it finds only the buttons that are already below
    // the dialog. In a QDialog they would otherwise take Enter as their click.
    for (QPushButton *button : findChildren<QPushButton *>())
        button->setAutoDefault(false); // Enter belongs to the rows
    tree_->setFocus();
    setAcceptDrops(true);
    setMinimumSize(640, 360);
    resize(880, 560);
}

QLayout *TLogVisForm::make_tools()
{
    QPushButton *highlight = make_button(translate(u"Highlight error"_s));
    highlight->setToolTip(
        translate(u"If an error occured and is logged somewhere, clicking on this button will "
                  "select and highlight the error where it is."_s));
    connect(highlight, &QPushButton::clicked, this, [this, highlight] { highlight_error(*highlight); });

    auto *english = new Switch(translate(u"Display in English"_s));
    english->setChecked(true);
    // The switch says English, the model wants to know whether to translate, hence the negation.
    // The model starts untranslated, which agrees with the switch being on.
    connect(english, &Switch::toggled, this, [this](bool is_on) { tree_->log().set_translated(!is_on); });

    QPushButton *report = make_button(translate(u"Report"_s), {}, [this] { this->report(); });
    report->setToolTip(translate(u"Report bug to ZEM Software"_s));

    QPushButton *close = make_button(translate(u"CLOSE"_s), {}, [this] { accept(); });
    return in_row({highlight, space(8), english, free_room(), report, close}, 8);
}

void TLogVisForm::show_program_log()
{
    // An open window gets no showEvent from show, and may hold a file, so the log is set here as
    // well.
    display(program_log().log_group());
    // A minimized window would stay so through show and raise.
    setWindowState(windowState() & ~Qt::WindowMinimized);
    show();
    raise();
    activateWindow();
}

// The window should be visible before this is called, because showEvent puts the program's log in
// place of whatever was loaded.
void TLogVisForm::LoadLogFile(const QString &filename)
{
    // Clears the old log while the file is read, and raises the counter before the callback below
    // takes its copy.
    display(nullptr);
    const auto take = [this, filename, count = display_count_](const LoadedLog &log) {
        // If one file was asked for at count 4 and another at count 5, the first finds 5 here and
        // is dropped. Hiding the window in the meantime has the same effect.
        if (count != display_count_)
            return;
        // Comes before the note is filled, since display hides it.
        display(log.root);
        const auto tell = [&](Severity severity, const QString &text) {
            file_note_->tell(severity, translate_fmt(text, {filename}));
        };
        // A log that was read in part still has a root, so the damaged case must be tried before
        // the good one.
        if (log.root && !log.is_whole)
            tell(Severity::warning, translatable(u"%s is cut or damaged. This is only its beginning."_s));
        else if (log.root)
            tell(Severity::good, translatable(u"This is the log in %s"_s));
        else if (log.is_too_large)
            tell(Severity::error, translatable(u"%s is too large to be shown. A text editor may open it."_s));
        else
            tell(Severity::error, translatable(u"%s could not be read as a log."_s));
    };
    run_on_worker(
        this, [filename] { return LoadFromFile(filename); }, take);
}

void TLogVisForm::DoInvokeTechSupport(Tvideo_downloader *download)
{
    show_program_log();
    // Kept for later presses of the Report button too. The pointer becomes null when the download
    // is deleted, and the report then has no question.
    download_ = download;
    report();
}

void TLogVisForm::showEvent(QShowEvent *event)
{
    // Spontaneous events come from the window system, as when a minimized window is restored. They
    // must not replace a loaded file with the program's log.
    if (!event->spontaneous())
        display(program_log().log_group());
    QDialog::showEvent(event);
}

// A log that nobody sees isn't followed.
void TLogVisForm::hideEvent(QHideEvent *event)
{
    // A window that is only minimized keeps its log.
    if (!event->spontaneous())
        display(nullptr);
    QDialog::hideEvent(event);
}

void TLogVisForm::dragEnterEvent(QDragEnterEvent *event)
{
    accept_as_link(*event, !dropped_file(*event).isEmpty());
}

void TLogVisForm::dropEvent(QDropEvent *event)
{
    accept_as_link(*event, !dropped_file(*event).isEmpty());
    if (event->isAccepted())
        LoadLogFile(dropped_file(*event));
}

void TLogVisForm::display(const LogGroupPtr &log)
{
    ++display_count_;
    file_note_->hide();
    // Read each time, so a changed setting takes effect with the next log shown.
    tree_->set_animated(settings_.value(setting::gui_enable_anim));
    tree_->log().set_display_root(log);
}

void TLogVisForm::highlight_error(QWidget &button)
{
    // Null while a file is being read or after it failed; the bubble is shown then too. Otherwise
    // the search goes on from the selected event, so pressing again walks from error to error.
    const LogGroupPtr &log = tree_->log().display_root();
    if (const LogEventPtr error = log ? select_next(*log, tree_->selected_event(), log_error_kinds) : nullptr)
        tree_->select_event(error);
    else
        show_bubble(translate(u"No error was found after selected entry"_s), button);
}

void TLogVisForm::report()
{
    // The bar saves the program's own log, even while a file is on display.
    report_bar_->report(generate_report_question(download_));
}
