#pragma once

#include <QStringList>

// The index of the first item that equals the text, or -1. The empty text is never found. Ignoring case means
// that of the ASCII letters.
qsizetype string_index_in_array(QStringView text, const QStringList &list,
                                Qt::CaseSensitivity case_sensitivity = Qt::CaseSensitive);
bool string_in_array(QStringView text, const QStringList &list,
                     Qt::CaseSensitivity case_sensitivity = Qt::CaseSensitive);

// The index of the first name that is this one or, unless `exact`, contains it, in any case; or -1.
qsizetype index_of_name(QStringView name, const QStringList &names, bool exact);
