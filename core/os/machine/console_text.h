#pragma once

#include <QString>

// "${RED}error${DEFAULT} done" with the terminal's codes for the colours; "${RED_BG}" is a red background.
// What names no colour stays as it is.
QString console_colored(QStringView text);

// To the standard output, at once.
void console_writeln_colored(QStringView text);
