/*
 * Builds tool buttons that carry a theme icon and no caption, and clears the hover look of a
 * button once its menu closes. menu_button() gets its button from icon_button() and passes it on
 * to leave_with_menu().
 */
#include "gui/controls/icon_button.h"

#include "gui/theme/icon.h"

#include <QCoreApplication>
#include <QMenu>

QToolButton *icon_button(const QString &icon, const QString &text, const std::function<void()> &click)
{
    auto *button = new QToolButton;
    button->setIcon(theme_icon(icon));
    button->setToolTip(text);
    button->setAccessibleName(text);
    button->setFocusPolicy(Qt::StrongFocus);
    // An empty function would throw when clicked, and menu_button() passes none.
    if (click)
        QObject::connect(button, &QToolButton::clicked, button, click);
    return button;
}

QToolButton *menu_button(const QString &icon, const QString &text, QMenu *menu)
{
    QToolButton *button = icon_button(icon, text);
    button->setMenu(menu);
    button->setPopupMode(QToolButton::InstantPopup);
    leave_with_menu(button, menu);
    return button;
}

void leave_with_menu(QWidget *button, const QMenu *menu)
{
    // The button is the context of the connection, so the lambda can't run after the button is
    // gone.
    QObject::connect(menu, &QMenu::aboutToHide, button, [button] {
        QEvent leave(QEvent::Leave);
        QCoreApplication::sendEvent(button, &leave);
        button->update();
    });
}
