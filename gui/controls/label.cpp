/*
 * Makes labels and tool tips that show markup as plain characters. make_paragraph() is
 * make_label() with line breaks and a width left to the layout.
 */
#include "gui/controls/label.h"

#include "core/locale/retranslation.h"

#include <QTextDocument>

QLabel *make_label(const QString &text, const QString &role)
{
    auto *label = new QLabel(text);
    label->setProperty("role", role);
    label->setTextFormat(Qt::PlainText);
    label->setAlignment(text_alignment);
    return label;
}

QLabel *make_paragraph(const QString &text, const QString &role)
{
    QLabel *label = make_label(text, role);
    label->setWordWrap(true);
    // A long word is cut rather than widening the window.
    QSizePolicy policy = label->sizePolicy();
    // With this policy the layout disregards the width that the label asks for.
    policy.setHorizontalPolicy(QSizePolicy::Ignored);
    label->setSizePolicy(policy);
    label->setMinimumWidth(1);
    return label;
}

QString plain_tool_tip(const QString &text)
{
    // Qt would take text that looks like HTML for rich text, so it is escaped. An empty text stays
    // empty, since the markup around it would bring up a blank tool tip.
    return derive(
        text, [](const QString &plain) { return plain.isEmpty() ? plain : Qt::convertFromPlainText(plain); });
}
