/*
 * Splits the text of a registry path into root key, key and value name, without looking into a
 * registry.
 */
#include "core/os/machine/registry_path.h"

using namespace Qt::StringLiterals;

namespace {

// The predefined keys of Windows are numbered in sequence from here, so the order of root_names
// matters: HKLM, at index 2, becomes 0xFFFFFFFF80000002.
constexpr quint64 first_root_key = 0xFFFF'FFFF'8000'0000;
constexpr QLatin1StringView root_names[][2] = {
    {"HKCR"_L1, "HKEY_CLASSES_ROOT"_L1},     {"HKCU"_L1, "HKEY_CURRENT_USER"_L1},
    {"HKLM"_L1, "HKEY_LOCAL_MACHINE"_L1},    {"HKUS"_L1, "HKEY_USERS"_L1},
    {"HKPD"_L1, "HKEY_PERFORMANCE_DATA"_L1}, {"HKCC"_L1, "HKEY_CURRENT_CONFIG"_L1},
    {"HKDD"_L1, "HKEY_DYN_DATA"_L1},
};

quint64 take_root_key(QStringView &path)
{
    for (quint64 index = 0; index < std::size(root_names); ++index) {
        for (const QLatin1StringView name : root_names[index]) {
            if (path.startsWith(name, Qt::CaseInsensitive)) {
                // Also drops the backslash after the name. For a bare "HKCU" the position lies
                // past the end, and mid() gives an empty view.
                path = path.mid(name.size() + 1);
                return first_root_key + index;
            }
        }
    }
    return 0;
}

} // namespace

RegistryPath split_registry_path(QStringView path)
{
    path = path.sliced(path.startsWith(u'\\'));
    const quint64 root_key = take_root_key(path);
    if (path.endsWith(u'\\'))
        return {root_key, path.toString(), {}};
    const qsizetype last = path.lastIndexOf(u'\\');
    // "Software\Name\Value" gives the key "Software\Name" and the name "Value". Without a
    // backslash, last is -1: the key is empty and the whole text is the value name.
    return {root_key, path.first(qMax(last, 0)).toString(), path.sliced(last + 1).toString()};
}
