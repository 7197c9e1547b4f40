#include "gui/rows/title_edit.h"

#include "core/locale/translation.h"

#include <QKeyEvent>
#include <QStyleOptionFrame>
#include <QStylePainter>

using namespace Qt::StringLiterals;

TitleEdit::TitleEdit(const std::function<void(const QString &)> &rename)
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

void TitleEdit::paintEvent(QPaintEvent *event)
{
    if (hasFocus())
        return QLineEdit::paintEvent(event);
    QStylePainter painter(this);
    QStyleOptionFrame option;
    initStyleOption(&option);
    painter.drawPrimitive(QStyle::PE_PanelLineEdit, option);
    const QRect place =
        style()->subElementRect(QStyle::SE_LineEditContents, &option, this).adjusted(2, 0, -2, 0);
    const QString shown = fontMetrics().elidedText(text(), Qt::ElideRight, place.width());
    painter.drawItemText(place, Qt::AlignVCenter | Qt::AlignLeft, palette(), isEnabled(), shown,
                         QPalette::Text);
}

void TitleEdit::keyPressEvent(QKeyEvent *event)
{
    if (event->key() != Qt::Key_Escape)
        return QLineEdit::keyPressEvent(event);
    setText(title_);
    clearFocus();
}
