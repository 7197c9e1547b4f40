#pragma once

#include <QStringList>

// Blanks part the arguments, but not between double quotes. An argument that stands in quotes loses them, and
// two quotes inside it are one. No argument is empty.
QStringList split_command_line(QStringView text);

// For people to read: an argument that needs it stands in double quotes.
QString join_command_line(const QStringList &args);
