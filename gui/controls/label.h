#pragma once

#include <QLabel>

// `role` picks the look in resources/theme.qss. Both show the text as it stands, whatever marks are in it.

// One line, as wide as its text.
QLabel *make_label(const QString &text, const QString &role = {});

// Takes the width that there is, and breaks the text into lines.
QLabel *make_paragraph(const QString &text, const QString &role = {});

// A tool tip that shows the text as it stands too.
QString plain_tool_tip(const QString &text);
