#pragma once

#include <QWidget>

#include <functional>

// The first widget of a type inside a window that is as wanted. It works for classes without Q_OBJECT too.
template <class Widget>
Widget *child(const QWidget &window, const std::function<bool(const Widget &)> &is_wanted = {})
{
    for (QWidget *candidate : window.findChildren<QWidget *>())
        if (auto *widget = dynamic_cast<Widget *>(candidate); widget && (!is_wanted || is_wanted(*widget)))
            return widget;
    return nullptr;
}

// The button with that caption, or that tool tip where it shows only an icon.
template <class Button>
Button *button(const QWidget &window, const QString &caption)
{
    return child<Button>(window, [&](const Button &candidate) {
        return candidate.text() == caption || candidate.toolTip() == caption;
    });
}
