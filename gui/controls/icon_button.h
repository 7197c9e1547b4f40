#pragma once

#include <QToolButton>

#include <functional>

class QMenu;

// A button that shows an icon of resources/icons alone; the text is for tool tips and screen readers.
QToolButton *icon_button(const QString &icon, const QString &text, const std::function<void()> &click = {});

// One that opens a menu when it is pressed.
QToolButton *menu_button(const QString &icon, const QString &text, QMenu *menu);

// For a button that opens a menu. While that is open the button hears nothing of the pointer, and would look
// afterwards as if the pointer were still there.
void leave_with_menu(QWidget *button, const QMenu *menu);
