/*
 * A framed line edit with two buttons, which passes what was entered to the callbacks of its
 * owner. The button and the Return key both call `add` with the trimmed text, but leave the field
 * in different states. An event filter on the line edit catches the paste key and the middle
 * button, and sends both through `paste`, which replaces the whole text instead of inserting at
 * the cursor.
 */
#include "gui/main/address_field.h"

#include "core/locale/translation.h"
#include "core/text/addresses.h"
#include "gui/controls/edit_menu.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"
#include "gui/controls/window_parts.h"
#include "gui/theme/icon.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QLineEdit>

#include <limits>

using namespace Qt::StringLiterals;

AddressField::AddressField(const std::function<bool(const QString &)> &add,
                           const std::function<void()> &add_in_detail)
    : edit_(new QLineEdit)
{
    setProperty("role", u"field"_s);
    edit_->setProperty("role", u"bare"_s);
    edit_->setPlaceholderText(translate(u"[Enter a media url]"_s));
    edit_->setAccessibleName(translate(u"Address of a page"_s));
    edit_->setMaxLength(std::numeric_limits<int>::max()); // many addresses may be pasted at once
    edit_->setAcceptDrops(false);                         // the window adds what is dropped
    edit_->installEventFilter(this);
    give_edit_menu(*edit_);
    // setFocus() on this frame thus reaches the line edit, and callers needn't know of it.
    setFocusProxy(edit_);

    QToolButton *detail = icon_button(u"sliders"_s, translate(u"Add a download in detail"_s), add_in_detail);
    // `add` tells whether it found an address. If not, the text stays, so that it can be
    // corrected.
    QPushButton *button = make_button(translate(u"Add"_s), u"primary"_s, [this, add] {
        if (add(edit_->text().trimmed()))
            edit_->clear();
    });
    button->setIcon(theme_icon(u"add"_s, ThemeRole::on_accent));
    lay_out(*this, in_row({{edit_, 1}, detail, button}, 6), {16, 3, 4, 3});

    // `add` gets the text before without_login() changes it, so a login still reaches the
    // download. The selection lets the next typed text replace the old one.
    connect(edit_, &QLineEdit::returnPressed, this, [this, add] {
        add(edit_->text().trimmed());
        edit_->setText(without_login(edit_->text())); // it stays in sight
        edit_->selectAll();
    });
}

void AddressField::paste(QClipboard::Mode from)
{
    // An empty clipboard leaves the present text as it is; the field still gets the focus.
    if (const QString text = QGuiApplication::clipboard()->text(from); !text.isEmpty()) {
        edit_->selectAll(); // unlike another text, this can be undone
        edit_->insert(text);
    }
    edit_->setFocus();
}

bool AddressField::eventFilter(QObject *, QEvent *event)
{
    // Shows the focus of the inner edit on the frame around it. The event isn't held back: it
    // falls through to the `return false` below.
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        set_style_property(*this, "state", event->type() == QEvent::FocusIn ? u"focus"_s : QString());
    // QLineEdit would insert the selected text itself when the middle button is released.
    // Returning true prevents that, or the text would arrive twice.
    if (event->type() == QEvent::MouseButtonRelease &&
        static_cast<QMouseEvent *>(event)->button() == Qt::MiddleButton) {
        paste(QClipboard::Selection);
        return true;
    }
    if (event->type() != QEvent::KeyPress || !static_cast<QKeyEvent *>(event)->matches(QKeySequence::Paste))
        return false;
    paste();
    return true;
}
