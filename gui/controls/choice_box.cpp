/*
 * Widens the list to its entries before it opens, and paints the closed box itself so that a long
 * choice can be cut to the room that the style leaves.
 */
#include "gui/controls/choice_box.h"

#include <QAbstractItemView>
#include <QStylePainter>

void ChoiceBox::showPopup()
{
    constexpr int frame_and_scroll_bar = 26;
    view()->setMinimumWidth(view()->sizeHintForColumn(0) + frame_and_scroll_bar);
    QComboBox::showPopup();
}

void ChoiceBox::paintEvent(QPaintEvent *event)
{
    if (isEditable())
        return QComboBox::paintEvent(event);
    constexpr int icon_gap = 8;
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    int room =
        style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField, this).width();
    // The label draws the icon in the same field, so the text gets what is left.
    if (!option.currentIcon.isNull())
        room -= iconSize().width() + icon_gap;
    // Without a choice the placeholder is shown, and cut like one.
    if (currentIndex() < 0)
        option.currentText = placeholderText();
    option.currentText = fontMetrics().elidedText(option.currentText, Qt::ElideRight, room);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}
