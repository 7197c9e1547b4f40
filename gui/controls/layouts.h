#pragma once

#include <QBoxLayout>
#include <QWidget>

#include <functional>
#include <initializer_list>

// Rows and columns, written down as they are seen:
//
//     lay_out(*this, in_column({heading, {list, 1}, in_row({free_room(), cancel, ok})}, 8));

// A widget or another layout, and the share of the free room that it gets.
struct LayoutPart {
    LayoutPart(QWidget *widget, int share = 0, Qt::Alignment alignment = {});
    LayoutPart(QLayout *layout, int share = 0);
    explicit LayoutPart(const std::function<void(QBoxLayout &)> &add_part) : add_to(add_part) {}

    std::function<void(QBoxLayout &)> add_to;
};
LayoutPart free_room();     // all that the others leave
LayoutPart space(int size); // beside the spacing

// Without a spacing it is that of the layout around it, or else the style's.
QBoxLayout *in_row(std::initializer_list<LayoutPart> parts, int spacing = -1);
QBoxLayout *in_column(std::initializer_list<LayoutPart> parts, int spacing = -1);

void lay_out(QWidget &widget, QLayout *content, const QMargins &margins = {});
QWidget *as_widget(QLayout *content, const QMargins &margins = {}); // a new one
