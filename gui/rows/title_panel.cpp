#include "gui/rows/title_panel.h"

#include "core/locale/translation.h"
#include "core/tasks/slices.h"
#include "engine/item/video_downloader.h"
#include "gui/controls/height_grip.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/switch.h"
#include "gui/rows/row_help.h"
#include "gui/theme/icon.h"
#include "gui/theme/scale.h"

#include <QBoxLayout>
#include <QLabel>
#include <QListView>
#include <QPainter>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;

namespace {

constexpr int most_titles = 10; // the panel opens with room for these

int title_height()
{
    return scaled(30);
}

int actions_width() // at the right end of a title
{
    return scaled(90);
}

void draw_text(QPainter &painter, const QRect &room, const QString &text, QPalette::ColorRole color)
{
    painter.setPen(theme_color(color));
    painter.drawText(room, Qt::AlignVCenter | Qt::AlignLeft,
                     painter.fontMetrics().elidedText(text, Qt::ElideRight, room.width()));
}

class TitleDelegate : public QStyledItemDelegate {
public:
    TitleDelegate(const TitleModel &model, QObject *parent) : QStyledItemDelegate(parent), model_(model) {}

    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        return {100, title_height()};
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &given, const QModelIndex &index) const override
    {
        QStyleOptionViewItem option = given;
        initStyleOption(&option, index);
        const QStyle &style = *option.widget->style();
        const RowView view = model_.view(index);
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        style.drawPrimitive(QStyle::PE_PanelItemViewItem, &option, painter, option.widget);

        const QRect tick =
            style.subElementRect(QStyle::SE_ItemViewItemCheckIndicator, &option, option.widget);
        const bool is_wanted = option.checkState == Qt::Checked;
        painter->setPen(is_wanted ? QPen(Qt::NoPen) : QPen(theme_color(ThemeRole::faint), 1));
        painter->setBrush(is_wanted ? theme_color(ThemeRole::accent) : QColor(Qt::transparent));
        painter->drawRoundedRect(QRectF(tick).adjusted(0.5, 0.5, -0.5, -0.5), 4, 4);
        if (is_wanted)
            theme_icon(u"check"_s, ThemeRole::on_accent).paint(painter, tick);

        const QRect room =
            option.rect.adjusted(tick.right() + 10 - option.rect.left(), 0, -actions_width(), 0);
        const int status_width =
            std::min(painter->fontMetrics().horizontalAdvance(view.status) + 1, room.width() / 2);
        draw_text(*painter, room.adjusted(room.width() - status_width, 0, 0, 0), view.status,
                  view.is_error ? ThemeRole::error : ThemeRole::soft);
        draw_text(*painter, room.adjusted(0, 0, -status_width - 12, 0), option.text, ThemeRole::text);
        if (view.percent > 0) {
            const QRectF line(room.left(), room.bottom() - 2, room.width() * view.percent / 100, 2);
            painter->fillRect(line, theme_color(view.is_converting ? ThemeRole::convert : ThemeRole::accent));
        }
        painter->restore();
    }

private:
    const TitleModel &model_;
};

} // namespace

TitlePanel::TitlePanel(Tvideo_downloader &playlist, const RowHost &host, RowViews &views)
    : playlist_(playlist),
      host_(host),
      model_(playlist, views),
      all_(new Switch(translate(u"Select all"_s))),
      header_(new QLabel),
      list_(new QListView)
{
    list_->setModel(&model_);
    list_->setItemDelegate(new TitleDelegate(model_, list_));
    list_->setUniformItemSizes(true);
    list_->setMouseTracking(true);
    list_->selectionModel()->setCurrentIndex(model_.index(0),
                                             QItemSelectionModel::NoUpdate); // for the keyboard
    list_->setAccessibleName(translate(u"Titles of the playlist"_s));
    all_->setChecked(playlist.wanted_count() == playlist.entry_count());
    header_->setProperty("role", u"second"_s);

    auto *header = new QHBoxLayout;
    header->addWidget(all_);
    header->addStretch();
    header->addWidget(header_);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(12, 0, 12, 0);
    layout->setSpacing(4);
    layout->addLayout(header);
    layout->addWidget(list_);
    layout->addWidget(new HeightGrip(list_));
    list_->setFixedHeight(std::min(model_.rowCount(), most_titles) * title_height() +
                          2 * list_->frameWidth());

    connect(all_, &Switch::clicked, this, &TitlePanel::choose_all);
    connect(list_, &QListView::entered, this, &TitlePanel::show_actions);
    connect(list_->selectionModel(), &QItemSelectionModel::currentChanged, this, &TitlePanel::show_actions);
}

void TitlePanel::refresh()
{
    model_.refresh();
    list_->viewport()->update();
}

// Each choice takes a moment, and there may be thousands.
void TitlePanel::choose_all(bool wanted)
{
    QList<QPointer<Tvideo_downloader>> titles;
    for (Tvideo_downloader *title : playlist_.list_wanted(!wanted))
        titles += title;
    if (!wanted)
        std::ranges::reverse(titles); // so that none starts in place of one that is stopped
    const QString text = wanted ? u"please wait, Selecting item #%d/%d ..."_s
                                : u"please wait, deselecting/stopping item #%d/%d ..."_s;
    all_->setEnabled(false);
    run_in_slices(&playlist_, [panel = QPointer(this), wanted, titles, text, index = 0]() mutable {
        const bool is_done = index == titles.size();
        if (panel) {
            panel->header_->setText(is_done ? QString() : translate_fmt(text, {index + 1, titles.size()}));
            panel->all_->setEnabled(is_done);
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
    connect(title, &Tvideo_downloader::removed, actions_, [this] { show_actions({}); });
    auto *layout = new QHBoxLayout(actions_);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addStretch();
    QList<HelpAction> actions = help_actions(*title, host_, view.help);
    if (view.can_remove)
        actions += {{}, translate(u"Remove from the playlist"_s), u"close"_s, [title] {
                        title->delete_item(true, false);
                    }};
    for (const HelpAction &action : actions) {
        QToolButton *button = icon_button(action.icon, action.caption);
        connect(button, &QToolButton::clicked, this, [this, action] {
            show_actions({});
            action.act();
        });
        layout->addWidget(button);
    }
    const QRect place = list_->visualRect(index);
    actions_->setGeometry(place.adjusted(place.width() - actions_width(), 0, 0, 0));
    actions_->show();
}
