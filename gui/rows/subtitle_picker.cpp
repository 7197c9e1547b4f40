#include "gui/rows/subtitle_picker.h"

#include "core/locale/translation.h"
#include "gui/theme/icon.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QStylePainter>
#include <QStyledItemDelegate>
#include <QTextDocument>

using namespace Qt::StringLiterals;

namespace {

constexpr int value_role = Qt::UserRole;
constexpr int state_role = Qt::UserRole + 1;

QIcon state_icon(eydl_subtitle_state state)
{
    switch (state) {
    case ysubs_online:
        break;
    case ysubs_downloading:
        return theme_icon(u"download"_s, ThemeRole::accent);
    case ysubs_available:
        return theme_icon(u"save"_s, ThemeRole::accent);
    case ysubs_unavailable:
        return theme_icon(u"error"_s, ThemeRole::error);
    }
    return theme_icon(u"globe"_s, ThemeRole::faint);
}

// Draws the state of a subtitle at the right end of its entry.
class StateDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        return QStyledItemDelegate::sizeHint(option, index) + QSize(2 * option.fontMetrics.height(), 0);
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        const QVariant state = index.data(state_role);
        const int side = option.fontMetrics.height();
        const QPoint corner(option.rect.right() - side * 3 / 2, option.rect.center().y() - side / 2 + 1);
        if (state.isValid())
            state_icon(eydl_subtitle_state(state.toInt())).paint(painter, {corner, QSize(side, side)});
    }
};

} // namespace

SubtitlePicker::SubtitlePicker(const std::function<void(const QString &)> &changed)
    : changed_(changed), entries_(new QStandardItemModel(this))
{
    setModel(entries_);
    setItemDelegate(new StateDelegate(this));
    view()->installEventFilter(this);
    view()->viewport()->installEventFilter(this);
}

void SubtitlePicker::show_choices(const RowChoices &choices, const QString &languages)
{
    entries_->setRowCount(int(choices.size()));
    for (int row = 0; const RowChoice &choice : choices) {
        auto *entry = new QStandardItem(choice.text);
        entry->setData(choice.value, value_role);
        if (choice.state)
            entry->setData(int(*choice.state), state_role);
        entry->setToolTip(Qt::convertFromPlainText(choice.hint));
        entry->setEnabled(choice.is_offered());
        const bool is_chosen = choice.is_offered() && is_subtitle_chosen(choice, languages);
        entry->setCheckState(is_chosen ? Qt::Checked : Qt::Unchecked);
        entries_->setItem(row++, entry);
    }
    setToolTip(subtitle_picker_hint(choices));
    view()->setMinimumWidth(view()->sizeHintForColumn(0) + 2 * fontMetrics().height());
    update();
}

void SubtitlePicker::toggle(int index)
{
    QStandardItem *entry = entries_->item(index);
    if (!entry || !entry->isEnabled())
        return;
    entry->setCheckState(entry->checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked);
    update();
    QStringList languages;
    for (const QStandardItem *language : chosen())
        languages += language->data(value_role).toString();
    changed_(languages.join(u' '));
}

QList<const QStandardItem *> SubtitlePicker::chosen() const
{
    QList<const QStandardItem *> chosen;
    for (int row = 0; row < entries_->rowCount(); ++row)
        if (const QStandardItem *entry = entries_->item(row); entry && entry->checkState() == Qt::Checked)
            chosen += entry;
    return chosen;
}

QString SubtitlePicker::summary() const
{
    const QList<const QStandardItem *> entries = chosen();
    if (entries.isEmpty())
        return translate(u"No subtitles"_s);
    return entries.size() == 1 ? entries.first()->text() : translate_fmt(u"%d subtitles"_s, {entries.size()});
}

// The same whatever is ticked, so that an open list doesn't lose its box.
QSize SubtitlePicker::sizeHint() const
{
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const QSize text = fontMetrics().size(0, translate(u"No subtitles"_s) + u"MM"_s);
    return {style()->sizeFromContents(QStyle::CT_ComboBox, &option, text, this).width(),
            QComboBox::sizeHint().height()};
}

bool SubtitlePicker::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == view()->viewport() && event->type() == QEvent::MouseButtonRelease)
        return true; // would close the list
    if (watched == view()->viewport() &&
        (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick)) {
        toggle(view()->indexAt(static_cast<QMouseEvent *>(event)->position().toPoint()).row());
        return true;
    }
    if (watched == view() && event->type() == QEvent::KeyPress &&
        static_cast<QKeyEvent *>(event)->key() == Qt::Key_Space) {
        toggle(view()->currentIndex().row());
        return true;
    }
    return QComboBox::eventFilter(watched, event);
}

void SubtitlePicker::paintEvent(QPaintEvent *)
{
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const QRect room =
        style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this);
    option.currentText = fontMetrics().elidedText(summary(), Qt::ElideRight, room.width());
    option.currentIcon = {};
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}

// There is no one choice to step from to the next.
void SubtitlePicker::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)
        showPopup();
    else
        QComboBox::keyPressEvent(event);
}

void SubtitlePicker::wheelEvent(QWheelEvent *event)
{
    event->ignore();
}
