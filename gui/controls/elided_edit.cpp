/*
 * Paints the text cut short while the field has no focus, and otherwise leaves painting and events
 * to QLineEdit. Both the painting and the hint with the whole text measure by text_place.
 */
#include "gui/controls/elided_edit.h"

#include "gui/controls/whole_text.h"

#include <QStyleOptionFrame>
#include <QStylePainter>

QRect ElidedEdit::text_place() const
{
    // Taken off as well so that the cut text stands where QLineEdit draws it, and doesn't jump
    // when focus comes.
    constexpr QMargins own_margins(2, 0, 2, 0); // of every QLineEdit
    QStyleOptionFrame option;
    initStyleOption(&option);
    return style()->subElementRect(QStyle::SE_LineEditContents, &option, this) - textMargins() - own_margins;
}

bool ElidedEdit::event(QEvent *event)
{
    return (!hasFocus() && tell_whole_text(*this, *event, text(), text_place().width())) ||
           QLineEdit::event(event);
}

void ElidedEdit::paintEvent(QPaintEvent *event)
{
    // An empty field goes to QLineEdit too, which draws the placeholder.
    if (hasFocus() || text().isEmpty())
        return QLineEdit::paintEvent(event);
    QStylePainter painter(this);
    QStyleOptionFrame option;
    initStyleOption(&option);
    painter.drawPrimitive(QStyle::PE_PanelLineEdit, option);
    const QRect place = text_place();
    painter.drawItemText(place, Qt::AlignVCenter | Qt::AlignLeft, palette(), isEnabled(),
                         fontMetrics().elidedText(text(), mode_, place.width()), QPalette::Text);
}
