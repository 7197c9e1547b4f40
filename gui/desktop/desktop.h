#pragma once

#include <QStringList>

// What the desktop does for us, with the programs that the user prefers. Nothing here waits for them.

// A file, a folder or an address that the program itself names.
void open_document(const QString &path_or_address);

// An address that stands in a text, and may come from a web page: anything but http and https is refused.
void open_web_address(const QString &address);

// Selects files or folders in the file manager.
void show_in_finder(const QStringList &paths);
