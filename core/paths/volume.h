#pragma once

#include "core/paths/path_types.h"

#include <QString>

#include <boost/describe/enum.hpp>

#include <optional>

BOOST_DEFINE_FIXED_ENUM_CLASS(TFileSystemAttribute, quint8, CaseSensitive, CasePreserving, Local, Network,
                              Removable, SymLinks)
using TFileSystemAttributes = EnumSet<TFileSystemAttribute>;

// The volume that holds a path. The path need not exist yet: its nearest existing folder is asked.
namespace TPath {

struct VolumeStats {
    quint64 size = 0;
    quint64 free = 0; // what this user may still fill
};
std::optional<VolumeStats> GetVolumeStats(QStringView path);

quint32 GetVolumeSerialNumber(QStringView path); // 0 where there is none
QString GetVolumeName(QStringView path);

TFileSystemAttributes GetFsAttributes(QStringView path);
TFileSystemAttributes GetFsAttributes(TPathCharset charset);

} // namespace TPath
