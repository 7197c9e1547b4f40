#include "gui/rows/title_edit.h"

#include "core/locale/translation.h"

#include <QKeyEvent>

using namespace Qt::StringLiterals;

TitleEdit::TitleEdit(const std::function<void(const QString &)> &rename) : ElidedEdit(Qt::ElideRight)
{
    setProperty("role", u"title"_s);
    setAcceptDrops(false); // an address that is dropped here is no name
    setAccessibleName(translate(u"File name"_s));
    connect(this, &QLineEdit::returnPressed, this, &QWidget::clearFocus);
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

void TitleEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Escape)
        return QLineEdit::keyPressEvent(event);
    setText(title_);
    clearFocus();
}
