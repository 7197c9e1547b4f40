#pragma once

#include <QToolButton>

// A button that shows an icon of resources/icons alone; the text is for tool tips and screen readers.
QToolButton *icon_button(const QString &icon, const QString &text);
