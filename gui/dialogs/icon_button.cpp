#include "gui/dialogs/icon_button.h"

#include "gui/theme/icon.h"

QToolButton *icon_button(const QString &icon, const QString &text)
{
    auto *button = new QToolButton;
    button->setIcon(theme_icon(icon));
    button->setToolTip(text);
    button->setAccessibleName(text);
    button->setFocusPolicy(Qt::StrongFocus);
    return button;
}
