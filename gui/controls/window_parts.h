#pragma once

#include "gui/controls/label.h"
#include "gui/theme/frameless.h"

#include <QLineEdit>
#include <QPushButton>

#include <functional>

class QBoxLayout;
class QDialog;
class QScrollArea;

// What windows are made of.

// Gives a window its frame, its heading, maybe with a picture, and a button that closes it. What it shows
// goes into the layout.
QBoxLayout *frame_window(QDialog &window, const QString &heading, Frameless::Edges edges,
                         QWidget *picture = nullptr);
QBoxLayout *frame_window(QDialog &window, QLabel *heading, Frameless::Edges edges,
                         QWidget *picture = nullptr);

QPushButton *make_button(const QString &caption, const QString &role = {},
                         const std::function<void()> &click = {});

// A text to read and to copy. It can be longer than its place.
QLineEdit *make_value(const QString &text, const QString &name);

// A control below its name.
void add_field(QBoxLayout &layout, const QString &name, QWidget *control);

// A card below its title, if it has one.
QWidget *make_group(const QString &title, QLayout *content);

// Qt scrolls to what the Tab key comes to only if the focus was in the area before.
void scroll_to_focus(QScrollArea &area);

// Shows a widget that may be too high for its place, so that it can be scrolled.
void scroll_down(QScrollArea &area, QWidget *content);

// The same in an area of its own. The content needs a layout.
QWidget *make_scrolled(QWidget *content);
