#pragma once

#include <QStringList>

// "${RED}error${DEFAULT} done" with the terminal's codes for the colours; "${RED_BG}" is a red background.
// From a marker that names no colour on, the text stays as it is.
QString console_colored(QStringView text);

// To the standard output, at once.
void console_writeln_colored(QStringView text);

// Answers the first of "-v", "--version" and, for a program with a product id, "-vp" and "--zempid" behind
// the program's own path. False where nothing is asked.
bool stdout_version(const QStringList &arguments, const QString &version, const QString &product_id = {});
