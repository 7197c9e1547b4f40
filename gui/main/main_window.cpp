/*
 * Builds the main window and ties the address field, the modes, the list and the status line to
 * the repository. Typed, pasted or dropped text is searched for addresses, which go to
 * `downloads_`, while a timer brings the list, the speed and the buttons up to date twice a
 * second. The full window and the small bar use the same widgets: `set_compact` hides some and
 * moves others between two rows. Closing goes through `closeEvent`, which lets open dialogs ask
 * first, then fades the window out and tells the owner.
 */
#include "gui/main/main_window.h"

#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/paths/file_system.h"
#include "core/settings/setting_check.h"
#include "core/tasks/worker.h"
#include "core/text/addresses.h"
#include "gui/controls/bubble.h"
#include "gui/controls/dropped.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/label.h"
#include "gui/controls/layouts.h"
#include "gui/controls/ring.h"
#include "gui/desktop/desktop.h"
#include "gui/main/address_field.h"
#include "gui/main/corner_panel.h"
#include "gui/main/logo.h"
#include "gui/main/mode_explanation.h"
#include "gui/main/modes.h"
#include "gui/theme/frameless.h"
#include "gui/theme/icon.h"

#include <QContextMenuEvent>
#include <QDialog>
#include <QGuiApplication>
#include <QLabel>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QShortcut>
#include <QStackedWidget>
#include <QVariantAnimation>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Between the window's border and what it holds.
constexpr QMargins full_margins(18, 10, 2, 6);
constexpr QMargins compact_margins(10, 8, 2, 6);

constexpr int least_width_for_captions = 860; // of the modes, which leave the address its room

// Darkens the window while a modal dialog blocks it. The animated value is the opacity of black,
// from 0 to 128 of 255, so about half at most. It has no place in a layout; the window sets its
// geometry.
class Shade : public QWidget {
public:
    explicit Shade(QWidget *window) : QWidget(window)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents); // it may still be fading
        fade_.setStartValue(0);
        fade_.setEndValue(128);
        connect(&fade_, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
        // The signal comes at the end of either direction. Only after the way back, when nothing
        // is left to paint, is the widget hidden.
        connect(&fade_, &QVariantAnimation::finished, this,
                [this] { setVisible(fade_.direction() == QAbstractAnimation::Forward); });
        hide();
    }

    void dim(bool is_dim, bool is_animated)
    {
        raise();
        // When the shade is to go, a visible one stays until the fade has ended, and a hidden one
        // stays hidden.
        setVisible(is_dim || isVisible());
        // A fade that is still running just turns round and start() leaves it alone, so at 60 it
        // goes back from 60 without a jump.
        fade_.setDirection(is_dim ? QAbstractAnimation::Forward : QAbstractAnimation::Backward);
        fade_.start();
        // Jumps to the end of the run, which is time 0 when going backward. Reaching it stops the
        // animation and emits finished(), so the hiding works the same way without animation.
        if (!is_animated)
            fade_.setCurrentTime(is_dim ? fade_.duration() : 0);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter(this).fillRect(rect(), QColor(0, 0, 0, fade_.currentValue().toInt()));
    }

private:
    QVariantAnimation fade_;
};

// Text for the status line: empty when nothing runs, and just the count while no speed is known
// yet. The singular has texts of its own, as a translation can't be made from the plural.
QString work_text(int count, std::optional<double> speed)
{
    if (count == 0)
        return {};
    if (!speed)
        return count == 1 ? translate(u"1 download running"_s)
                          : translate_fmt(u"%d downloads running"_s, {count});
    const QString speed_text = get_international().user_default().build_speed_string(quint64(*speed), false);
    return count == 1 ? translate_fmt(u"1 download running · %s"_s, {speed_text})
                      : translate_fmt(u"%d downloads running · %s"_s, {count, speed_text});
}

} // namespace

// Some members are given others: `ring_` and `downloads_` need `list_`, and `modes_` needs
// `downloads_`. C++ initialises them in the order of their declaration in the class, so that order
// has to fit. Widgets made here without a parent get one when the layout takes them.
MainWindow::MainWindow(TAppSettings &settings, const Services &services, TDownloadRepo &repo,
                       TnotificationService &questions, const RowHost &rows, const MainWindowActions &actions)
    : settings_(settings),
      repo_(repo),
      questions_(questions),
      actions_(actions),
      side_bar_(new SideBar(services, actions.open_settings)),
      status_(new StatusLine),
      list_(new DownloadList(rows)),
      ring_(new Ring(list_)),
      downloads_(settings, repo, questions, *list_, *status_),
      address_(
          new AddressField([this](const QString &text) { return add_typed(text); }, actions.add_in_detail)),
      explanation_(make_paragraph({}, u"second"_s)),
      input_(new QStackedWidget),
      modes_(new Modes(settings, repo, downloads_)),
      shade_(new Shade(this)),
      shape_(*this, settings)
{
    new Frameless(this, Frameless::Edges::resizable);
    setWindowTitle(QGuiApplication::applicationDisplayName());
    setProperty("role", u"window"_s);
    setAttribute(Qt::WA_StyledBackground);
    setAcceptDrops(true);

    QToolButton *folder =
        icon_button(u"folder"_s, translate(u"Open Destination Folder"_s), [this] { show_folder(); });
    heading_ = make_heading();
    entry_ = in_row({modes_, {input_, 1}, folder, space(8)}, 10);
    // The order counts: show_mode() picks the address field as page 0 and the explanation as page
    // 1.
    input_->addWidget(address_);
    input_->addWidget(explanation_);
    explanation_->setIndent(6);

    content_ = in_column({heading_, entry_, {list_, 1}, make_foot()}, 10);
    content_->setContentsMargins(full_margins);
    lay_out(*this, in_row({side_bar_, {content_, 1}}, 0));
    // make_heading() and make_foot() have already added theirs. A new widget that the small bar
    // has no room for belongs in this list too.
    hidden_when_compact_ += {side_bar_, folder, list_};

    // Comes after the layout is in place, since the buttons must be children of the window to be
    // found. A button that is made later gets neither the status tip nor the focus policy.
    for (QAbstractButton *button : findChildren<QAbstractButton *>()) {
        button->setStatusTip(button->toolTip());
        button->setFocusPolicy(Qt::TabFocus); // a click leaves the focus in the address field
    }
    // A line edit with the focus claims this key for itself, so the shortcut serves when the focus
    // is elsewhere in the window.
    connect(new QShortcut(QKeySequence::Paste, this), &QShortcut::activated, address_,
            [this] { address_->paste(); });
    connect(new QShortcut(QKeySequence::Close, this), &QShortcut::activated, this, &QWidget::close);
    auto *quit = new QShortcut(QKeySequence::Quit, this);
    // Works from the program's other windows too. Quitting goes through close(), so closeEvent()
    // can still hold it up.
    quit->setContext(Qt::ApplicationShortcut);
    connect(quit, &QShortcut::activated, this, &QWidget::close);
    connect(new QShortcut(QKeySequence::Preferences, this), &QShortcut::activated, this,
            actions_.open_settings);

    refresh_.callOnTimeout(this, [this] {
        list_->refresh();
        show_work();
        show_what_can_be_removed();
    });
    refresh_.start(500ms);
    connect(modes_, &Modes::chosen, this, &MainWindow::show_mode);
}

void MainWindow::post_init_start()
{
    // Kept out of the constructor: by now `chosen` is connected to show_mode().
    modes_->start();
}

QBoxLayout *MainWindow::make_heading()
{
    // Hidden in the full window. In the small bar it also marks the place after which
    // set_compact() inserts the modes and the input.
    small_logo_ = new Logo(32);
    small_logo_->hide();
    QLabel *name = make_label(u"Fetchora"_s, u"heading"_s);
    QLabel *version = make_label(QStringLiteral(FETCHORA_VERSION), u"hint"_s);
    QToolButton *small =
        icon_button(u"widget"_s, translate(u"Small window"_s), [this] { set_compact(true); });
    QToolButton *minimise = icon_button(u"minimise"_s, translate(u"Minimize"_s), [this] { showMinimized(); });
    maximise_ =
        icon_button(u"maximise"_s, translate(u"Maximize Application Size"_s), [this] { toggle_maximised(); });
    QToolButton *close = icon_button(u"close"_s, translate(u"Close"_s), [this] { this->close(); });
    hidden_when_compact_ += {name, version, small}; // there the button that maximises leads back
    QBoxLayout *heading =
        in_row({small_logo_, name, version, free_room(), small, minimise, maximise_, close}, 8);
    heading->setContentsMargins(0, 0, 8, 0);
    return heading;
}

QBoxLayout *MainWindow::make_foot()
{
    sweep_ = icon_button(u"broom"_s, translate(u"Remove all finished downloads"_s),
                         [this] { repo_.cleanup_download_list(false); });
    clear_ = icon_button(u"trash"_s, translate(u"Remove all downloads"_s), [this] { ask_purge(); });
    connect(&repo_, &TDownloadRepo::OnMediaMetaInformation, this, &MainWindow::show_what_can_be_removed);
    // Sets the first state, so both buttons must exist by now. With an empty list both start
    // disabled.
    show_what_can_be_removed();

    auto *corner = new CornerPanel(settings_, {make_sort_button(), sweep_, clear_});
    hidden_when_compact_ += corner;

    QBoxLayout *foot = in_row({{status_, 1}, corner});
    foot->setContentsMargins(0, 0, 8, 0);
    return foot;
}

void MainWindow::show_folder()
{
    // The path is read once and copied into both functions, so the folder that was looked for is
    // also the one that is opened or named in the message, even if the setting changes meanwhile.
    const QString path = folder_meant(settings_.value(setting::target_folder));
    const auto take = [this, path](bool is_there) {
        if (is_there)
            return open_document(path);
        status_->show_message(translate_fmt(u"\"%s\" isn't there. Is its drive plugged in?"_s, {path}),
                              StatusLine::Kind::error);
    };
    // Looking for a folder can take long when its drive is asleep or on a network, so it isn't
    // done on the main thread.
    run_on_worker(
        this, [path] { return TPath::DirExists(path); }, take);
}

void MainWindow::ask_purge()
{
    // One unsaved recording in the list is enough for the stronger warning. It is looked up when
    // the question is asked; the removal later works on the list as it is then.
    const bool loses_recording = std::ranges::any_of(repo_.getlist(), &Tvideo_downloader::keeps_recording);
    questions_.PushNotification({
        .uid = u"purge_all"_s,
        .title = translate(u"Purge All Downloads"_s),
        .body = loses_recording
                    ? translate(u"Remove all downloads from the list? A recording that is not saved yet "
                                "will be deleted, and can't be made again. "
                                "Files that have arrived stay where they are."_s)
                    : translate(u"Remove all downloads from the list, also those that are not finished? "
                                "Files that have arrived stay where they are."_s),
        .dialog_buttons = {standard_button(answer::No), standard_button(answer::Yes)},
        .completed =
            [this](const TAnswer &given) {
                if (given.modal_result == answer::Yes)
                    repo_.cleanup_download_list(true);
            },
    });
}

QToolButton *MainWindow::make_sort_button()
{
    auto *menu = new QMenu(this);
    const std::pair<ListKey, QString> keys[] = {{ListKey::url, translate(u"Sort By Url"_s)},
                                                {ListKey::name, translate(u"Sort By Filename"_s)},
                                                {ListKey::date, translate(u"Sort By Date"_s)}};
    for (const auto &[key, caption] : keys)
        menu->addAction(caption)->setData(int(key));
    // Another choice of the same entry turns the order round; its icon tells which it is.
    connect(menu, &QMenu::triggered, this,
            [this, menu, descending = false, last = (QAction *)nullptr](QAction *action) mutable {
                // Choosing Date three times gives ascending, descending, ascending; choosing Name
                // after that starts with ascending again. `last` is null at first, so the first
                // choice is ascending too.
                descending = action == last && !descending;
                for (QAction *other : menu->actions())
                    other->setIcon({});
                action->setIcon(theme_icon(descending ? u"arrow-down"_s : u"arrow-up"_s));
                last = action;
                list_->sort(ListKey(action->data().toInt()), descending);
            });
    return menu_button(u"sort"_s, translate(u"Sort downloads list"_s), menu);
}

bool MainWindow::add_addresses(const QString &text)
{
    // The result tells whether there was any address, not whether a download came of it.
    const QStringList addresses = typed_urls(text);
    downloads_.analyse_urls(addresses);
    return !addresses.isEmpty();
}

bool MainWindow::add_typed(const QString &text)
{
    // The result goes back to the address field, whose button empties the field only on true. A
    // bubble from an earlier failure is taken away on success.
    if (add_addresses(text)) {
        hide_bubble(*address_);
        return true;
    }
    const QString help =
        translate(u"Enter the address of a page with a video, as https://video.example/film"_s);
    // The small bar has no room for a bubble, but its status line stays in sight.
    if (shape_.is_compact())
        status_->show_message(help, StatusLine::Kind::warning);
    else
        show_bubble(help, *address_);
    return false;
}

void MainWindow::show_mode(EGUIDownloadModeState mode)
{
    input_->setCurrentIndex(mode == EGUIDownloadModeState::Manual ? 0 : 1);
    const ModeExplanation explanation = explain_mode(mode, QGuiApplication::platformName());
    explanation_->setText(explanation.text);
    explanation_->setToolTip(explanation.text);
    // An empty value takes back the look of a warning that an earlier mode may have left.
    set_style_property(*explanation_, "state", explanation.is_warning ? u"warning"_s : QString());
    // The page with the focus may just have been hidden, so the focus is placed anew after the
    // switch.
    place_focus();
    list_->set_empty_text(modes_->first_step());
}

// A small bar that only takes addresses.
void MainWindow::set_compact(bool compact)
{
    for (QWidget *widget : hidden_when_compact_)
        widget->setVisible(!compact);
    small_logo_->setVisible(compact);
    // In the small bar the captions are left out at any width; in the full window, below 860.
    modes_->set_compact(compact || width() < least_width_for_captions);
    // Inserting a widget takes it out of the layout that held it, so it needn't be removed first.
    // In the heading the modes go to index 1, behind the logo, and the input to 2; in the entry
    // row they go to 0 and 1, before the folder button.
    QBoxLayout *place = compact ? heading_ : entry_;
    const int first = compact ? heading_->indexOf(small_logo_) + 1 : 0;
    place->insertWidget(first, modes_);
    place->insertWidget(first + 1, input_, 1);
    content_->setContentsMargins(compact ? compact_margins : full_margins);
    content_->setSpacing(compact ? 3 : 10);

    const QString tip =
        compact ? translate(u"Back to the full window"_s) : translate(u"Maximize Application Size"_s);
    // The same button maximises the full window and leads back from the small bar, so its texts
    // change with the state. The status tip was copied once in the constructor and has to be set
    // here as well.
    maximise_->setToolTip(tip);
    maximise_->setStatusTip(tip);
    maximise_->setAccessibleName(tip);
    status_->show_hint({}); // of the button that was pressed
    shape_.set_compact(compact);
    // Has to come after the widgets were shown or hidden, because it goes by what is hidden.
    place_focus();
}

// Never on a button, which the next key would press.
void MainWindow::place_focus()
{
    // isHidden() tells whether the widget itself was hidden, and so works before the window is
    // shown, when isVisible() would be false for everything. The stack hides the page that isn't
    // current, so this also covers the other modes.
    if (!address_->isHidden())
        address_->setFocus(Qt::ShortcutFocusReason); // what is typed next replaces the last address
    else if (!list_->isHidden())
        list_->setFocus();
    else
        setFocus();
}

void MainWindow::toggle_maximised()
{
    // In the small bar the button and a double click lead back to the full window and don't
    // maximise it.
    if (shape_.is_compact())
        set_compact(false);
    else
        shape_.toggle_maximised();
}

void MainWindow::show_work()
{
    const auto now = std::chrono::steady_clock::now();
    // The meters of downloads that still run move from the old map to the new one; those of the
    // others vanish with `former`. A download that is new gets a fresh meter from take().
    auto former = std::exchange(speeds_, {});
    std::optional<double> speed;
    for (const Tvideo_downloader *item : repo_.list_with_states({yst_downloading})) {
        if (item->is_playlist())
            continue; // its titles are in the list too
        SpeedMeter &meter = speeds_[item] = former.take(item);
        // A meter without a result yet adds nothing. With 100, none and 50 the sum is 150; if none
        // has a result, `speed` stays empty and only the count is shown.
        if (const auto own = meter.speed(item->progress().ydl_progress, now))
            speed = speed.value_or(0) + *own;
    }

    // The meters are counted, not the items, so a playlist with three running titles counts as 3.
    status_->set_work(work_text(int(speeds_.size()), speed));
}

// Called by the timer and by a signal of the repository. The context menu also reads the state of
// `clear_` to learn whether the list has entries.
void MainWindow::show_what_can_be_removed()
{
    const QList<Tvideo_downloader *> &items = repo_.getlist();
    clear_->setEnabled(!items.isEmpty());
    sweep_->setEnabled(std::ranges::any_of(items, &Tvideo_downloader::is_over));
}

void MainWindow::offer_drop(bool is_offered)
{
    ring_->raise();
    ring_->setVisible(is_offered);
    status_->show_hint(is_offered ? translate(u"Drop the address here to add it."_s) : QString());
}

bool MainWindow::event(QEvent *event)
{
    switch (event->type()) {
    // Qt sends this event when the pointer comes to a widget with a status tip, and an empty tip
    // when it leaves. Returning true ends its way here.
    case QEvent::StatusTip:
        status_->show_hint(static_cast<QStatusTipEvent *>(event)->tip());
        return true;
    case QEvent::Resize:
        // No layout looks after the shade, so it has to follow the window's size here.
        shade_->setGeometry(rect());
        modes_->set_compact(shape_.is_compact() || width() < least_width_for_captions);
        break;
    // Qt sends these when a modal dialog begins and ends to block the window. The cast is needed
    // because Shade is known only in this file.
    case QEvent::WindowBlocked:
    case QEvent::WindowUnblocked:
        static_cast<Shade *>(shade_)->dim(event->type() == QEvent::WindowBlocked,
                                          settings_.value(setting::gui_enable_anim));
        break;
    default:
        break;
    }
    return QWidget::event(event);
}

// Windows about a download ask first where something in them isn't saved. If the answer closes them, we go
// on.
void MainWindow::closeEvent(QCloseEvent *event)
{
    for (QDialog *window : findChildren<QDialog *>(Qt::FindDirectChildrenOnly)) {
        // Passes over hidden dialogs, those that don't delete themselves on closing, and those
        // that close without objection. One whose close() returns false is still asking something.
        if (!window->isVisible() || !window->testAttribute(Qt::WA_DeleteOnClose) || window->close())
            continue;
        // Once no question is open, a dialog that is gone or hidden means that closing may go on:
        // close() starts this method again, which then comes to the next dialog. If it is still
        // visible, the user chose to stay. QPointer is needed because the dialog may have been
        // deleted by then.
        questions_.call_when_none_active([this, asking = QPointer(window)] {
            if (!asking || !asking->isVisible())
                close();
        });
        return event->ignore();
    }
    // As long as this gives false, the window stays open and `closed` isn't called.
    if (!shape_.fade_out())
        return event->ignore();
    if (actions_.closed)
        actions_.closed();
}

void MainWindow::dragEnterEvent(QDragEnterEvent *event)
{
    // The ring shows only if the drag was accepted, so other content gives no false promise.
    accept_as_link(*event, may_be_address(*event->mimeData()));
    offer_drop(event->isAccepted());
}

void MainWindow::dragLeaveEvent(QDragLeaveEvent *)
{
    offer_drop(false);
}

void MainWindow::dropEvent(QDropEvent *event)
{
    accept_as_link(*event, may_be_address(*event->mimeData()));
    // Qt sends no leave event after a drop, so the ring has to be hidden here.
    offer_drop(false);
    // The text comes through a callback, which can be called after this method has returned; so it
    // uses nothing of the event.
    read_addresses(*event->mimeData(), this, [this](const QString &text) {
        if (!add_addresses(text))
            status_->show_message(translate(u"No address was found in it."_s), StatusLine::Kind::warning);
    });
}

void MainWindow::contextMenuEvent(QContextMenuEvent *event)
{
    auto *menu = new QMenu(this);
    // popup() returns at once, so the menu can't be a local object and deletes itself when it
    // closes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(translate(u"Stop All"_s), [this] { downloads_.stop_all(); });
    menu->addAction(translate(u"Resume all"_s), [this] { downloads_.resume_all(); });
    for (QAction *action : menu->actions())
        action->setEnabled(clear_->isEnabled()); // there is something in the list
    menu->popup(event->globalPos());
}

void MainWindow::mouseDoubleClickEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton)
        toggle_maximised();
}
