#pragma once

#include "core/types/enum_set.h"

#include <QString>

#include <boost/describe/enum.hpp>
#include <sys/types.h>

// faNormal is a regular file. faSymLink stands beside what the link leads to, where that is known.
BOOST_DEFINE_FIXED_ENUM_CLASS(TFileAttribute, quint8, faNormal, faDirectory, faSymLink, faHidden, faReadOnly,
                              faOwnerRead, faOwnerWrite, faOwnerExecute, faGroupRead, faGroupWrite,
                              faGroupExecute, faOthersRead, faOthersWrite, faOthersExecute, faNamedPipe,
                              faCharacterDevice, faBlockDevice, faSocket, faWhiteout, faUserIDExecution,
                              faGroupIDExecution, faStickyBit, faUnknown)
using TFileAttributes = EnumSet<TFileAttribute>;

namespace TFileAttributeHelper {

// From a mode as stat gives it; the name tells whether the file is hidden.
TFileAttributes platform_set(mode_t mode, QByteArrayView name = {});
mode_t platform_get(TFileAttributes attributes);

// The nine permission bits alone, as a number and as text: "644".
mode_t posix_mod(TFileAttributes attributes);
QString posix_mod_str(TFileAttributes attributes);
void set_posix_mod(TFileAttributes &attributes, mode_t mode); // all else stays

// "file,normal,644"
QString as_string(TFileAttributes attributes);

} // namespace TFileAttributeHelper
