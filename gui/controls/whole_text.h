#pragma once

#include <QWidget>

// Answers a widget's QEvent::ToolTip with its text where that is shortened to its room; false otherwise.
bool tell_whole_text(QWidget &widget, const QEvent &event, const QString &text, int room);
