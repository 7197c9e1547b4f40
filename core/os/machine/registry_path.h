#pragma once

#include <QString>

// The place of a value in a registry like that of Windows. This system has none to look into.
struct RegistryPath {
    quint64 root_key = 0; // 0 where the path names none
    QString key;
    QString value_name; // empty for the key's default value

    bool operator==(const RegistryPath &) const = default;
};

// "HKCU\Software\Name\Value"; a path that ends in a backslash is all key.
RegistryPath split_registry_path(QStringView path);
