/*
 * Paints one line of plain text, cut to the width of its contents, and offers the whole text
 * through tell_whole_text, which sees each event before QLabel does.
 */
#include "gui/controls/elided_label.h"

#include "gui/controls/label.h"
#include "gui/controls/whole_text.h"

#include <QPainter>
#include <QStyle>

ElidedLabel::ElidedLabel(const QString &role)
{
    setProperty("role", role);
    setTextFormat(Qt::PlainText);
    setAlignment(text_alignment);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

bool ElidedLabel::event(QEvent *event)
{
    return tell_whole_text(*this, *event, text(), contentsRect().width()) || QLabel::event(event);
}

void ElidedLabel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width());
    // The direction follows the text itself, not that of the interface, so a Latin title reads
    // properly in a right-to-left window.
    const auto direction = shown.isRightToLeft() ? Qt::TextForceRightToLeft : Qt::TextForceLeftToRight;
    style()->drawItemText(&painter, contentsRect(), int(alignment()) | direction, palette(), isEnabled(),
                          shown, foregroundRole());
}
