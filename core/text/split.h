#pragma once

#include <QString>

// Without the blanks and control characters at its ends.
QStringView trim_text(QStringView text);

// What stands between two such quotes, where a doubled one is one. A text without them stays as it is.
QString unquoted(QStringView text, QChar quote);

struct SplitText {
    QString left;  // trimmed
    QString right; // the whole text where the separator does not occur
    bool found;
};

// Splits at the first separator. Dequoting trims the right side and takes off the double quotes around it; a
// doubled quote inside them becomes one.
SplitText split_at_char(QStringView text, QChar separator, bool dequote = false);
