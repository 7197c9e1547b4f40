/*
 * Joins the list of titles with a switch for all of them, a progress text and a grip for the
 * height, and lays a strip of buttons over one title at a time. Pointer, current row and focus all
 * lead to show_actions(), which replaces the strip. A button takes the strip away, runs its action
 * and queues refresh(), which brings model, list, grip and switch up to date. While choose_all()
 * works through the titles in slices, is_choosing_ keeps the switch disabled.
 */
#include "gui/rows/title_panel.h"

#include "core/locale/translation.h"
#include "core/tasks/slices.h"
#include "engine/item/video_downloader.h"
#include "gui/controls/height_grip.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/label.h"
#include "gui/controls/layouts.h"
#include "gui/controls/switch.h"
#include "gui/rows/row_help.h"
#include "gui/rows/title_list.h"

#include <QApplication>

using namespace Qt::StringLiterals;

namespace {

constexpr int least_titles = 2; // the list can be dragged down to room for these,
constexpr int most_titles = 10; // and opens with room for no more than these

} // namespace

TitlePanel::TitlePanel(Tvideo_downloader &playlist, const RowHost &host, const RowViews &views)
    : playlist_(playlist),
      host_(host),
      model_(playlist, host, views),
      all_(new Switch(translate(u"Select all"_s))),
      header_(make_label({}, u"second"_s)),
      list_(new TitleList(model_)),
      grip_(new HeightGrip(list_, list_->height_for(least_titles)))
{
    QBoxLayout *header = in_row({all_, free_room(), header_});
    lay_out(*this, in_column({header, list_, grip_}, 4), {10, 2, 10, 2});
    // The height includes the frame, whose width may depend on a style that is applied only when
    // the list is polished.
    list_->ensurePolished();
    list_->setFixedHeight(list_->height_for(std::min(model_.rowCount(), most_titles)));

    connect(all_, &Switch::clicked, this, &TitlePanel::choose_all);
    connect(list_, &QListView::entered, this, &TitlePanel::show_actions);
    list_->viewport()->installEventFilter(this);
    connect(qApp, &QApplication::focusChanged, this, &TitlePanel::follow_keys);
    connect(list_->selectionModel(), &QItemSelectionModel::currentChanged, this, &TitlePanel::show_actions);
    connect(&model_, &QAbstractItemModel::rowsRemoved, this, [this] { // what is below has moved up
        // The pointer itself has not moved, so the list sends no entered signal for the title that
        // is now below it.
        const QWidget &titles = *list_->viewport();
        show_actions(titles.underMouse() ? list_->indexAt(titles.mapFromGlobal(QCursor::pos()))
                                         : QModelIndex());
        follow_keys();
    });
    refresh();
}

bool TitlePanel::eventFilter(QObject *, QEvent *event)
{
    // The list tells which title the pointer enters, but not that it has left them all. The event
    // itself goes on to the viewport.
    if (event->type() == QEvent::Leave)
        follow_keys();
    return false;
}

// Without the pointer, the title that the keys act on has the buttons.
void TitlePanel::follow_keys()
{
    if (list_->viewport()
            ->underMouse()) // a click that brings the window to the front may be meant for a button
        return;
    if (list_->hasFocus())
        show_actions(list_->currentIndex());
    else if (!list_->isAncestorOf(QApplication::focusWidget())) // else it is in a button, or in a new name
        show_actions({});
}

void TitlePanel::refresh()
{
    // Asked before the model changes: the list jumps to new titles only if there were none before,
    // so later refreshes don't pull the user away from another place.
    const bool had_news = model_.first_new().isValid();
    model_.refresh();
    // The model announces rows that come and go, but not a new state or progress, so the visible
    // rows are painted again.
    list_->viewport()->update();
    grip_->set_most(list_->height_for(model_.rowCount()));
    all_->setEnabled(!is_choosing_);
    // During a choice the count changes with each title, so the switch stays as the user has set
    // it.
    if (!is_choosing_)
        all_->setChecked(playlist_.wanted_count() == playlist_.entry_count());
    if (!had_news)
        show_news();
}

void TitlePanel::show_news()
{
    const QModelIndex first = model_.first_new();
    if (!first.isValid())
        return;
    list_->selectionModel()->setCurrentIndex(first, QItemSelectionModel::NoUpdate); // for the keyboard
    list_->scrollTo(first, QListView::PositionAtTop);
    // The change of the current row has put the buttons on it, even if the focus is elsewhere.
    // This takes them away again in that case.
    follow_keys();
}

// Each choice takes a moment, and there may be thousands.
void TitlePanel::choose_all(bool wanted)
{
    // Collected once, with guarded pointers, as a title may be deleted between two slices. It is
    // then skipped but still counted.
    QList<QPointer<Tvideo_downloader>> titles;
    for (Tvideo_downloader *title : playlist_.list_wanted(!wanted))
        titles += title;
    if (!wanted)
        std::ranges::reverse(titles); // so that none starts in place of one that is stopped
    const QString text = wanted ? translatable(u"please wait, Selecting item #%d/%d ..."_s)
                                : translatable(u"please wait, deselecting/stopping item #%d/%d ..."_s);
    is_choosing_ = true;
    refresh();
    // The panel is guarded too: if it is closed, the choice goes on and only the display is left
    // out. Three titles take four calls: the first three show 1/3 to 3/3, and the fourth clears
    // the text and enables the switch again.
    run_in_slices(&playlist_, [panel = QPointer(this), wanted, titles, text, index = 0]() mutable {
        const bool is_done = index == titles.size();
        if (panel)
            panel->header_->setText(is_done ? QString() : translate_fmt(text, {index + 1, titles.size()}));
        if (panel && is_done) {
            panel->is_choosing_ = false;
            panel->refresh();
        }
        if (is_done)
            return false;
        if (Tvideo_downloader *title = titles[index++])
            title->set_user_wanted(wanted);
        return true;
    });
}

void TitlePanel::show_actions(const QModelIndex &index)
{
    if (actions_)
        std::exchange(actions_, nullptr)->deleteLater(); // a click on it may have brought us here
    Tvideo_downloader *title = model_.title(index);
    if (!title)
        return;
    const RowView view = model_.view(index);
    actions_ = new QWidget(list_->viewport());
    // The strip is the context of this connection, so replacing the strip also ends it.
    connect(title, &Tvideo_downloader::removed, actions_, [this] { show_actions({}); });
    QBoxLayout *layout = in_row({free_room()}, 0);
    lay_out(*actions_, layout);
    QList<HelpAction> actions = help_actions(*title, host_, view.help);
    // A persistent index still names the right row if titles above it come or go while the button
    // is shown.
    if (!view.is_error)
        actions += {{}, translate(u"Rename"_s), u"edit"_s, [this, row = QPersistentModelIndex(index)] {
                        list_->edit(row);
                    }};
    if (view.can_remove)
        actions += {{}, translate(u"Remove from the playlist"_s), u"close"_s, [this, title] {
                        host_.remove(*title);
                    }};
    QWidget *before = list_;
    for (const HelpAction &action : actions) {
        QToolButton *button = icon_button(action.icon, action.caption, [this, action] {
            list_->setFocus(); // the keys go on there
            // Giving the list the focus can bring the strip back through follow_keys(), so it is
            // removed after that and before the action.
            show_actions({});
            action.act();
            // The title may be gone.
            QMetaObject::invokeMethod(this, &TitlePanel::refresh, Qt::QueuedConnection);
        });
        layout->addWidget(button);
        // Each button becomes the predecessor of the next, so the Tab key goes from the list
        // through the buttons in their order.
        QWidget::setTabOrder(std::exchange(before, button), button);
    }
    const QRect place = list_->visualRect(index);
    // The strip fills at least the room that the state area leaves free. If it needs 130 pixels in
    // a row of 600, it begins at 470 and covers 34 of the state.
    const int width = std::max(TitleList::actions_width, actions_->sizeHint().width());
    actions_->setGeometry(place.adjusted(place.width() - width, 0, 0, 0));
    actions_->show();
}
