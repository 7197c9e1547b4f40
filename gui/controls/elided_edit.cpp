#include "gui/controls/elided_edit.h"

#include <QStyleOptionFrame>
#include <QStylePainter>

void ElidedEdit::paintEvent(QPaintEvent *event)
{
    if (hasFocus() || text().isEmpty())
        return QLineEdit::paintEvent(event);
    QStylePainter painter(this);
    QStyleOptionFrame option;
    initStyleOption(&option);
    painter.drawPrimitive(QStyle::PE_PanelLineEdit, option);
    constexpr QMargins own_margins(2, 0, 2, 0); // of every QLineEdit
    const QRect place =
        style()->subElementRect(QStyle::SE_LineEditContents, &option, this) - textMargins() - own_margins;
    painter.drawItemText(place, Qt::AlignVCenter | Qt::AlignLeft, palette(), isEnabled(),
                         fontMetrics().elidedText(text(), mode_, place.width()), QPalette::Text);
}
