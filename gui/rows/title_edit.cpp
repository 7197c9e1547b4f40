#include "gui/rows/title_edit.h"

#include "core/locale/translation.h"

#include <QCoreApplication>
#include <QKeyEvent>

using namespace Qt::StringLiterals;

TitleEdit::TitleEdit(const std::function<void(const QString &)> &rename) : ElidedEdit(Qt::ElideRight)
{
    setProperty("role", u"title"_s);
    setAcceptDrops(false); // an address that is dropped here is no name
    setAccessibleName(translate(u"File name"_s));
    connect(this, &QLineEdit::returnPressed, this, [this] { focusNextChild(); }); // the keys go on from here
    connect(this, &QLineEdit::editingFinished, this, [this, rename] {
        if (text() != title_)
            rename(text());
    });
}

void TitleEdit::show_title(const QString &title)
{
    if (hasFocus())
        return;
    title_ = title;
    if (title != text())
        setText(title);
}

void TitleEdit::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    QCoreApplication::instance()->installEventFilter(this);
}

void TitleEdit::focusOutEvent(QFocusEvent *event)
{
    QCoreApplication::instance()->removeEventFilter(this);
    QLineEdit::focusOutEvent(event);
}

// A click elsewhere ends it, also on something that takes no focus: what is pasted then is no name.
bool TitleEdit::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress && watched->isWidgetType() && watched != this)
        clearFocus();
    return false;
}

void TitleEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Escape)
        return QLineEdit::keyPressEvent(event);
    setText(title_);
    focusNextChild();
}
