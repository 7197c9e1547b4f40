#pragma once

#include <QSize>

class QApplication;

// Makes all windows smaller than they are designed. Qt can only make them larger: it never draws on less than
// one pixel of the screen for each of its own.
void shrink_windows(QApplication &application, qreal scale);

// For sizes that a widget draws by or sets later on; others follow by themselves.
int scaled(int size);
QSize scaled(const QSize &size);
