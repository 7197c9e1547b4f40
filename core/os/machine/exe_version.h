#pragma once

#include "core/os/machine/target_platform.h"

#include <QByteArray>
#include <QStringList>

#include <boost/describe/class.hpp>

#include <optional>

inline constexpr int fetchora_product_id = 70; // by which the services know it

// A program as the settings file and the services know it.
struct TExeVersion {
    int product_id = 0;
    QString path;
    QString version;
    QByteArray hash_bytes; // SHA-1 of the file
    ETargetPlatform target = ETargetPlatformHelper::Current;

    // Known only of programs that come with a version file.
    qint64 file_size = 0; // of all its files
    QStringList fileset;
    QString vendor;
    QString affiliate_id;
    quint32 affiliate_ts = 0;

    bool operator==(const TExeVersion &) const = default;
};
// The hash and the target have forms of their own in the version file.
BOOST_DESCRIBE_STRUCT(TExeVersion, (),
                      (product_id, path, version, file_size, fileset, vendor, affiliate_id, affiliate_ts))

// The running program. The first call reads its whole file.
const TExeVersion &get_exe_version();

// Another program, whose version is the time of its file. Nothing when that can't be read.
std::optional<TExeVersion> get_exe_version(int product_id, const QString &path,
                                           ETargetPlatform target = ETargetPlatformHelper::Current);

// The version file of a program stands beside it, as PATH.version_info.json. A path that is given may hold
// "~" and %NAME%.
bool SaveExeVersionInfoToFile(const TExeVersion &program, const QString &file_path = {});
std::optional<TExeVersion> LoadExeVersionInfoFromFile(const QString &file_path); // or that of this program
