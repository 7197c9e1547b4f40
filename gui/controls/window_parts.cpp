/*
 * Puts together dialogs and their pieces. frame_window() installs a column with the heading row on
 * top and returns it, so that the caller can add the content below. The scrolling helpers build on
 * each other: make_scrolled() creates an area and calls scroll_down(), which calls
 * scroll_to_focus().
 */
#include "gui/controls/window_parts.h"

#include "core/locale/translation.h"
#include "gui/controls/elided_edit.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"

#include <QApplication>
#include <QDialog>
#include <QEvent>
#include <QScreen>
#include <QScrollArea>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr int width_of_question = 410;

// No layout asks how long the prompt in an empty field is, and a translation's may be longer than ours.
class RoomForPrompts : public QObject {
public:
    // The window is the parent and so deletes this object; window_ needs no other care.
    explicit RoomForPrompts(QWidget &window) : QObject(&window), window_(window)
    {
        window.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Show)
            widen();
        else if (event->type() == QEvent::LanguageChange)
            QTimer::singleShot(0, this, &RoomForPrompts::widen); // once the fields have their places
        // The window still handles the event itself.
        return false;
    }

private:
    // Widens the window by what the worst field lacks, at most to the width of the screen. A field
    // 200 wide without text margins has room for 176; a prompt of 230 lacks 54, so a window of 500
    // becomes 554. It never narrows the window, as lacking starts at 0.
    void widen()
    {
        constexpr int padding = 24;
        int lacking = 0;
        for (const QLineEdit *edit : window_.findChildren<QLineEdit *>()) {
            if (!edit->isVisible() || edit->placeholderText().isEmpty())
                continue;
            const int room = (edit->rect() - edit->textMargins()).width() - padding;
            lacking = qMax(lacking, edit->fontMetrics().horizontalAdvance(edit->placeholderText()) - room);
        }
        if (lacking > 0)
            window_.resize(qMin(window_.width() + lacking, window_.screen()->availableSize().width()),
                           window_.height());
    }

    QWidget &window_;
};

} // namespace

QBoxLayout *frame_window(QDialog &window, const QString &heading, Frameless::Edges edges, QWidget *picture)
{
    window.setWindowTitle(heading);
    return frame_window(window, make_paragraph(heading, u"heading"_s), edges, picture);
}

// With a label of the caller's own, the window title is left to the caller.
QBoxLayout *frame_window(QDialog &window, QLabel *heading, Frameless::Edges edges, QWidget *picture)
{
    new Frameless(&window, edges);
    new RoomForPrompts(window);

    // Ends the dialog with the result Rejected, as the Escape key does.
    QToolButton *close = icon_button(u"close"_s, translate(u"Close"_s), [&window] { window.reject(); });
    // The heading takes the free width; the button stays at the top when the heading runs over
    // several lines.
    QBoxLayout *top = in_row({{heading, 1}, {close, 0, Qt::AlignTop}}, 14);
    if (picture)
        top->insertWidget(0, picture);

    QBoxLayout *layout = in_column({top}, 12);
    lay_out(window, layout, {24, 18, 24, 20});
    if (edges == Frameless::Edges::fixed) {
        // A paragraph asks for no width, so without the strut a window of fixed size could become
        // very narrow. With the side margins it is at least 410 + 48 = 458 wide.
        layout->addStrut(width_of_question);
        layout->setSizeConstraint(QLayout::SetFixedSize); // as high as what it shows
    }
    return layout;
}

QPushButton *make_button(const QString &caption, const QString &role, const std::function<void()> &click)
{
    auto *button = new QPushButton(caption);
    button->setProperty("role", role);
    if (click)
        QObject::connect(button, &QPushButton::clicked, button, click);
    return button;
}

QLineEdit *make_value(const QString &text, const QString &name)
{
    auto *value = new ElidedEdit(Qt::ElideMiddle); // a path keeps its file name
    value->setText(text);
    value->setProperty("role", u"value"_s);
    value->setReadOnly(true);
    // setText() leaves the cursor at the end, where a long text would show its tail.
    value->setCursorPosition(0);
    value->setTextMargins(-3, 0, 0, 0); // in line with the texts around it
    value->setAccessibleName(name);
    return value;
}

void add_field(QBoxLayout &layout, const QString &name, QWidget *control)
{
    QLabel *label = make_paragraph(name, u"second"_s);
    // Lets screen readers name the control after the label.
    label->setBuddy(control);
    layout.addLayout(in_column({label, control}, 4));
}

QWidget *make_group(const QString &title, QLayout *content)
{
    auto *card = new QFrame;
    card->setProperty("role", u"card"_s);
    lay_out(*card, content, {16, 12, 16, 12});

    QBoxLayout *group = in_column({card}, 6);
    // Goes in above the card. Without a title there is no label, and so no gap of 6 either.
    if (!title.isEmpty())
        group->insertWidget(0, make_paragraph(title, u"group"_s));
    return as_widget(group);
}

void scroll_to_focus(QScrollArea &area)
{
    QObject::connect(qApp, &QApplication::focusChanged, &area, [&area](QWidget *before, QWidget *focus) {
        // True only when the focus comes from elsewhere in the same window. Coming back from
        // another window doesn't scroll, and a null focus has no ancestor, so it isn't
        // dereferenced below.
        const bool enters = before && before->window() == area.window() && !area.isAncestorOf(before) &&
                            area.isAncestorOf(focus);
        // A widget that is even partly in sight doesn't move the area.
        if (enters && focus->visibleRegion().isEmpty())
            area.ensureWidgetVisible(focus);
    });
}

void scroll_down(QScrollArea &area, QWidget *content)
{
    scroll_to_focus(area);
    content->setProperty("role", u"list"_s);
    // The area takes ownership of the content.
    area.setWidget(content);
    // The content follows the width of the area, so it needs scrolling only in height.
    area.setWidgetResizable(true);
    area.setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Else the Tab key would stop at the area itself, too.
    area.setFocusPolicy(Qt::NoFocus);
}

QWidget *make_scrolled(QWidget *content)
{
    content->layout()->setContentsMargins(0, 0, 0, 0);
    auto *area = new QScrollArea;
    scroll_down(*area, content);
    return area;
}
