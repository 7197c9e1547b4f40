/*
 * Tells the size, serial number, label and traits of the volume that holds a path. Each query by
 * path first climbs to the nearest part that exists, then asks statvfs or QStorageInfo about that.
 * The traits of a charset come from fixed answers, without a look at any disk.
 */
#include "core/paths/volume.h"

#include "core/paths/native_path.h"

#include <QStorageInfo>

#include <sys/statvfs.h>
#include <unistd.h>

namespace {

using enum TFileSystemAttribute;

// The path itself, or the nearest folder above it that exists.
QByteArray existing_part(QStringView path)
{
    QByteArray part = TPath::native_path_or_none(path);
    // For a missing "/a/b" this tries "/a" and then "/". The minimum of 1 keeps the root's slash,
    // where the loop ends. An empty path stays empty, and statvfs then fails on it. A link whose
    // target is missing counts as missing too.
    while (part.size() > 1 && ::access(part, F_OK) != 0)
        part.truncate(qMax(part.lastIndexOf('/'), 1));
    return part;
}

std::optional<struct statvfs> statistics(QStringView path)
{
    struct statvfs volume;
    return ::statvfs(existing_part(path), &volume) == 0 ? std::optional(volume) : std::nullopt;
}

// Every other type is taken for a disk of Linux's own.
constexpr struct {
    QByteArrayView type;
    TFileSystemAttributes attributes;
} file_systems[] = {
    {"vfat", {CasePreserving, Local}},
    {"exfat", {CasePreserving, Local}},
    {"cifs", {CasePreserving, Network}},
    {"smb3", {CasePreserving, Network}},
    {"nfs", {CaseSensitive, CasePreserving, Network, SymLinks}},
    {"nfs4", {CaseSensitive, CasePreserving, Network, SymLinks}},
    {"fuse.sshfs", {CaseSensitive, CasePreserving, Network, SymLinks}},
    {"iso9660", {CaseSensitive, CasePreserving, Removable, SymLinks}},
    {"udf", {CaseSensitive, CasePreserving, Removable, SymLinks}},
};

} // namespace

std::optional<TPath::VolumeStats> TPath::GetVolumeStats(QStringView path)
{
    const auto volume = statistics(path);
    if (!volume)
        return std::nullopt;
    // Blocks are counted in units of f_frsize: 1000 blocks of 4096 bytes are 4,096,000 bytes.
    // f_bavail leaves out what is reserved for root.
    return VolumeStats{volume->f_blocks * volume->f_frsize, volume->f_bavail * volume->f_frsize};
}

quint32 TPath::GetVolumeSerialNumber(QStringView path)
{
    const auto volume = statistics(path);
    // Only the lower 32 bits are kept where f_fsid is wider.
    return volume ? quint32(volume->f_fsid) : 0;
}

QString TPath::GetVolumeName(QStringView path)
{
    return QStorageInfo(path_text(existing_part(path))).name();
}

TFileSystemAttributes TPath::GetFsAttributes(QStringView path)
{
    const QByteArray found = QStorageInfo(path_text(existing_part(path))).fileSystemType();
    // The whole type has to match: another "fuse." type than sshfs gets the answer for local
    // disks.
    for (const auto &[type, attributes] : file_systems)
        if (found == type)
            return attributes;
    return {CaseSensitive, CasePreserving, Local, SymLinks};
}

TFileSystemAttributes TPath::GetFsAttributes(TPathCharset charset)
{
    switch (charset) {
    case TPathCharset::pcsFileSystem:
        // The charset alone says nothing of the volume; the overload that takes a path does.
        return {};
    case TPathCharset::pcsDOS:
        return {Local};
    case TPathCharset::pcsISO9960_1:
    case TPathCharset::pcsISO9960_2:
        return {Removable};
    case TPathCharset::pcsJOLIET:
        return {CasePreserving, Removable};
    }
    return {};
}
