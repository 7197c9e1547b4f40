/*
 * Builds box layouts from lists of parts. Each LayoutPart holds a function that adds it to a
 * QBoxLayout, so widgets, layouts, stretches and gaps all go through the loop of make_layout() in
 * the order written. The widgets get their parent only when lay_out() or as_widget() installs the
 * finished layout.
 */
#include "gui/controls/layouts.h"

#include <QCoreApplication>
#include <QEvent>

namespace {

QBoxLayout *make_layout(QBoxLayout::Direction direction, std::initializer_list<LayoutPart> parts, int spacing)
{
    auto *layout = new QBoxLayout(direction);
    layout->setSpacing(spacing);
    for (const LayoutPart &part : parts)
        part.add_to(*layout);
    return layout;
}

} // namespace

// The lambda copies its arguments, because it runs later, in make_layout().
LayoutPart::LayoutPart(QWidget *widget, int share, Qt::Alignment alignment)
    : add_to([=](QBoxLayout &to) { to.addWidget(widget, share, alignment); })
{
}

LayoutPart::LayoutPart(QLayout *layout, int share)
    : add_to([=](QBoxLayout &to) { to.addLayout(layout, share); })
{
}

LayoutPart free_room()
{
    // The stretch has the factor 0, so parts with a share above 0 get the room before it.
    return LayoutPart([](QBoxLayout &to) { to.addStretch(); });
}

LayoutPart space(int size)
{
    return LayoutPart([size](QBoxLayout &to) { to.addSpacing(size); });
}

QBoxLayout *in_row(std::initializer_list<LayoutPart> parts, int spacing)
{
    return make_layout(QBoxLayout::LeftToRight, parts, spacing);
}

QBoxLayout *in_column(std::initializer_list<LayoutPart> parts, int spacing)
{
    return make_layout(QBoxLayout::TopToBottom, parts, spacing);
}

void lay_out(QWidget &widget, QLayout *content, const QMargins &margins)
{
    content->setContentsMargins(margins);
    // The widget must not have a layout yet: setLayout() refuses a second one.
    widget.setLayout(content);
    // As a layout does that is made for its widget. Else its next change would reach the window a moment
    // later.
    QCoreApplication::postEvent(&widget, new QEvent(QEvent::LayoutRequest));
}

QWidget *as_widget(QLayout *content, const QMargins &margins)
{
    auto *widget = new QWidget;
    lay_out(*widget, content, margins);
    return widget;
}
