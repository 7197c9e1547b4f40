#pragma once

#include <QString>

// A file where the programs of one user meet. Its folder is closed to everybody else and goes with the
// session; the path is empty where there is no such folder.
QString runtime_path(const QString &file_name);

// A file name for an object of any name: 16 hexadecimal digits.
QString object_name(const QString &name);
