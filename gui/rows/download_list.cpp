#include "gui/rows/download_list.h"

#include "engine/item/video_downloader.h"
#include "gui/controls/window_parts.h"
#include "gui/rows/download_row.h"

#include <QAbstractButton>
#include <QApplication>
#include <QEvent>
#include <QLabel>
#include <QScrollBar>

#include <algorithm>
#include <functional>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr int gap = 8;
constexpr int bar_width = 12; // the scroll bar's, which doesn't make the rows narrower when it comes
constexpr int reserve = 200;  // rows that are about to come into sight

constexpr quint32 glow_error = 0xFFFF0000; // all other glows say that something is there already

// The button of a row that stands below, or above, that of another one; or else the one beside it.
QWidget *button_in_line(const DownloadRow &row, const QWidget &button)
{
    QList<QAbstractButton *> buttons = row.findChildren<QAbstractButton *>(Qt::FindDirectChildrenOnly);
    buttons.removeIf(
        [&](const QAbstractButton *one) { return !one->isVisibleTo(&row) || !one->isEnabled(); });
    return *std::ranges::min_element(buttons, {}, [&](const QAbstractButton *one) {
        return std::abs(one->geometry().center().x() - button.geometry().center().x());
    });
}

// Puts the controls of a row behind another control, as one reads them, whenever they were made. Gives the
// last one.
QWidget *order_focus(QWidget *before, const DownloadRow &row)
{
    QWidgetList controls = row.findChildren<QWidget *>();
    // Not what a drop-down list opens, nor its field: Qt tears the chain when a control is put behind a
    // part of itself.
    controls.removeIf([&](const QWidget *control) {
        return !(control->focusPolicy() & Qt::TabFocus) || control->window() != row.window() ||
               control->focusProxy();
    });
    std::ranges::stable_sort(controls, {}, [&](const QWidget *control) {
        const QPoint place = control->mapTo(&row, control->rect().center());
        return std::pair(place.y() / DownloadRow::line_height(), place.x());
    });
    for (QWidget *control : controls) {
        QWidget::setTabOrder(before, control);
        before = control;
    }
    return before;
}

} // namespace

DownloadList::DownloadList(const RowHost &host) : host_(host), empty_(new QLabel(this))
{
    setWidget(new QWidget);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::ClickFocus); // its rows are what Tab looks for
    verticalScrollBar()->setSingleStep(DownloadRow::line_height() / 2);
    widget()->setProperty("role", u"list"_s);
    empty_->setAlignment(Qt::AlignCenter);
    empty_->setProperty("state", u"soft"_s);

    scroll_to_focus(*this);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &DownloadList::place_rows);
    place_soon_.setSingleShot(true);
    place_soon_.callOnTimeout(this, &DownloadList::show_news);
}

void DownloadList::add(Tvideo_downloader &item)
{
    rows_ += {&item, DownloadRow::line_height()};
    is_sorted_ = false;
    place_soon_.start(0ms);
    connect(&item, &Tvideo_downloader::OnYdlOperation, this, [this, &item] { refresh_row(item); });
    connect(&item, &Tvideo_downloader::OnYdlAutostartChange, this, [this, &item] { refresh_row(item); });
    connect(&item, &Tvideo_downloader::Glow, this, [this, &item](quint32 argb) { glow(item, argb); });
    connect(&item, &Tvideo_downloader::removed, this, [this, &item] { remove(item); });
}

void DownloadList::remove(const Tvideo_downloader &item)
{
    const auto row = find(item);
    DownloadRow *widget = row->widget;
    const qsizetype place = row - rows_.begin();
    rows_.erase(row);
    glows_.remove(&item);
    if (to_show_ == &item)
        to_show_ = nullptr;
    place_soon_.start(0ms);
    if (!widget)
        return;
    if (const QWidget *focus = window()->focusWidget(); widget->isAncestorOf(focus))
        hand_on_focus(*focus, rows_.value(std::min(place, rows_.size() - 1)).widget);
    widget->hide();
    widget->deleteLater(); // it may be what asked for this
}

// To the same button of the row that takes the place, for the next key. But what is typed now is no other
// title, and who works with the mouse doesn't expect a key to press anything.
void DownloadList::hand_on_focus(const QWidget &focus, const DownloadRow *row)
{
    const bool is_for_keys = qobject_cast<const QAbstractButton *>(&focus) && !focus.underMouse();
    (is_for_keys && row ? button_in_line(*row, focus) : this)->setFocus();
}

QList<DownloadList::Row>::iterator DownloadList::find(const Tvideo_downloader &item)
{
    return std::ranges::find(rows_, &item, &Row::item);
}

void DownloadList::refresh_row(const Tvideo_downloader &item)
{
    if (const auto row = find(item); row != rows_.end() && row->widget)
        row->widget->refresh();
}

void DownloadList::refresh()
{
    QList<const Tvideo_downloader *> items;
    for (const Row &row : rows_)
        items += row.item;
    views_.measure(items);
    for (const Row &row : rows_)
        if (row.widget)
            row.widget->refresh();
    // A page has told its title since, or the user has changed one.
    if (order_ && !std::ranges::is_sorted(rows_, std::bind_front(&DownloadList::is_before, this))) {
        is_sorted_ = false;
        place_soon_.start(0ms);
    }
}

void DownloadList::show_item(const Tvideo_downloader &item)
{
    to_show_ = &item;
    place_soon_.start(0ms);
}

// Hundreds may have come together, or be asked for again.
void DownloadList::show_news()
{
    place_rows();
    if (const Tvideo_downloader *item = std::exchange(to_show_, nullptr)) {
        int top = 0;
        for (auto row = rows_.begin(); row->item != item; ++row)
            top += row->height + gap;
        ensureVisible(0, top + DownloadRow::line_height() / 2, 0, DownloadRow::line_height() / 2 + gap);
    }
    const auto glows = std::exchange(glows_, {});
    for (const Row &row : rows_)
        if (row.widget && glows.contains(row.item))
            row.widget->glow(glows.value(row.item));
}

void DownloadList::glow(const Tvideo_downloader &item, quint32 argb)
{
    glows_[&item] = argb == glow_error ? u"error"_s : u"warning"_s;
    show_item(item);
}

void DownloadList::sort(ListKey key, bool descending)
{
    order_ = {key, descending};
    is_sorted_ = false;
    place_rows();
}

bool DownloadList::is_before(const Row &a, const Row &b) const
{
    const Tvideo_downloader &first = order_->descending ? *b.item : *a.item;
    const Tvideo_downloader &second = order_->descending ? *a.item : *b.item;
    switch (order_->key) {
    case ListKey::url:
        return collator_.compare(first.url(), second.url()) < 0;
    case ListKey::name:
        return collator_.compare(first.title(), second.title()) < 0;
    case ListKey::date:
        return first.metainfo().creation_timestamp < second.metainfo().creation_timestamp;
    }
    return false;
}

void DownloadList::sort_rows()
{
    if (!std::exchange(is_sorted_, true) && order_)
        std::ranges::stable_sort(rows_, std::bind_front(&DownloadList::is_before, this));
}

void DownloadList::place_rows()
{
    sort_rows();
    const int width = this->width() - bar_width;
    const int sight_top = verticalScrollBar()->value() - reserve;
    const int sight_bottom = verticalScrollBar()->value() + viewport()->height() + reserve;
    int top = 0;
    QRect grown;
    for (Row &row : rows_) {
        const bool had_widget = row.widget;
        const bool is_near = top + row.height > sight_top && top < sight_bottom;
        if (is_near && !row.widget) {
            row.widget = new DownloadRow(*row.item, host_, views_);
            row.widget->setParent(widget());
            row.widget->show();
        } else if (!is_near && row.widget && !row.widget->is_in_use()) {
            delete std::exchange(row.widget, nullptr);
        }
        if (row.widget) {
            const int before = std::exchange(row.height, row.widget->sizeHint().height());
            row.widget->setGeometry(0, top, width, row.height);
            if (had_widget && row.height > before && row.widget->is_in_use())
                grown = row.widget->geometry();
        }
        top += row.height + gap;
    }
    widget()->resize(width, top);
    empty_->setVisible(rows_.isEmpty());
    QWidget *last = this;
    for (const Row &row : rows_)
        if (row.widget)
            last = order_focus(last, *row.widget);

    // What the user opens comes into sight, as far as its row's head stays there.
    QScrollBar &bar = *verticalScrollBar();
    if (grown.isValid())
        bar.setValue(
            std::min(grown.top(), std::max(bar.value(), grown.bottom() + gap - viewport()->height())));
}

void DownloadList::set_empty_text(const QString &text)
{
    empty_->setText(text);
}

// Not only the keys ask for this, but also a control with the focus that vanishes, as the switch of a
// download that has ended. The user may have scrolled elsewhere by then.
bool DownloadList::focusNextPrevChild(bool next)
{
    const QWidget *from = QApplication::focusWidget();
    return from && !from->isVisible() ? QWidget::focusNextPrevChild(next)
                                      : QScrollArea::focusNextPrevChild(next);
}

void DownloadList::resizeEvent(QResizeEvent *event)
{
    QScrollArea::resizeEvent(event);
    empty_->setGeometry(rect());
    place_rows();
}

bool DownloadList::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == widget() && event->type() == QEvent::LayoutRequest)
        place_soon_.start(0ms); // a row has become higher or lower
    return QScrollArea::eventFilter(watched, event);
}
