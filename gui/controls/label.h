#pragma once

#include <QLabel>

// `role` picks the look in resources/theme.qss. Both show the text as it stands, whatever marks are in it.

// Where texts stand, those from right to left too: the program's windows don't turn round for them.
inline constexpr auto text_alignment = Qt::AlignLeft | Qt::AlignAbsolute | Qt::AlignVCenter;

// One line, as wide as its text.
QLabel *make_label(const QString &text, const QString &role = {});

// Takes the width that there is, and breaks the text into lines.
QLabel *make_paragraph(const QString &text, const QString &role = {});

// A tool tip that shows the text as it stands too.
QString plain_tool_tip(const QString &text);
