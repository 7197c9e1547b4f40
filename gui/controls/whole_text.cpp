/*
 * Shows a text as a tool tip if it is wider than its room and the widget has no tool tip of its
 * own.
 */
#include "gui/controls/whole_text.h"

#include <QHelpEvent>
#include <QTextDocument>
#include <QToolTip>

bool tell_whole_text(QWidget &widget, const QEvent &event, const QString &text, int room)
{
    if (event.type() != QEvent::ToolTip || !widget.toolTip().isEmpty() ||
        widget.fontMetrics().horizontalAdvance(text) <= room)
        return false;
    // The cast relies on the check of the type above. The text is escaped so that markup in it
    // shows literally.
    QToolTip::showText(static_cast<const QHelpEvent &>(event).globalPos(),
                       Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal), &widget);
    return true;
}
