/*
 * Translates between the mode bits of the system and a set of attributes, and writes such a set as
 * text. Two tables pair attributes with bits, one for file types and one for permissions, and the
 * conversions in both directions walk through them. The functions for the nine plain permission
 * bits mask the same data with permission_bits.
 */
#include "core/paths/file_attributes.h"

#include <QStringList>

#include <dirent.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

using enum TFileAttribute;

struct AttributeBits {
    TFileAttribute attribute;
    mode_t bits;
};

// These are codes, not single flags: S_IFBLK contains the bits of both S_IFDIR and S_IFCHR. They
// must be compared as a whole under S_IFMT. The order matters to platform_get, which takes the
// first match.
constexpr AttributeBits types[] = {
    {faNamedPipe, S_IFIFO}, {faCharacterDevice, S_IFCHR}, {faDirectory, S_IFDIR}, {faBlockDevice, S_IFBLK},
    {faNormal, S_IFREG},    {faSymLink, S_IFLNK},         {faSocket, S_IFSOCK},
};

// Leaves out the last three rows of the table below: set-user-ID, set-group-ID and sticky.
constexpr mode_t permission_bits = 0777;
constexpr AttributeBits permissions[] = {
    {faOwnerRead, S_IRUSR},       {faOwnerWrite, S_IWUSR},       {faOwnerExecute, S_IXUSR},
    {faGroupRead, S_IRGRP},       {faGroupWrite, S_IWGRP},       {faGroupExecute, S_IXGRP},
    {faOthersRead, S_IROTH},      {faOthersWrite, S_IWOTH},      {faOthersExecute, S_IXOTH},
    {faUserIDExecution, S_ISUID}, {faGroupIDExecution, S_ISGID}, {faStickyBit, S_ISVTX},
};

// "." and ".." are no hidden files, and neither is "..x".
bool is_hidden(QByteArrayView name)
{
    // The size is tested first, so that name[1] exists; an empty name is not hidden.
    return name.size() > 1 && name[0] == '.' && name[1] != '.';
}

} // namespace

TFileAttributes TFileAttributeHelper::platform_set(mode_t mode, QByteArrayView name)
{
    TFileAttributes attributes;
    for (const auto &[type, bits] : types)
        if ((mode & S_IFMT) == bits)
            attributes.insert(type);
    if (attributes.empty())
        attributes.insert(faUnknown);
    if (is_hidden(name))
        attributes.insert(faHidden);
    for (const auto &[permission, bit] : permissions)
        if (mode & bit)
            attributes.insert(permission);
    return attributes;
}

// Hidden, read-only and unknown have no bit in a mode and are dropped.
mode_t TFileAttributeHelper::platform_get(TFileAttributes attributes)
{
    mode_t mode = 0;
    for (const auto &[permission, bit] : permissions)
        if (attributes.contains(permission))
            mode |= bit;
    // A mode holds one type only. A set with both faDirectory and faSymLink becomes a directory,
    // which stands earlier in the table.
    for (const auto &[type, bits] : types)
        if (attributes.contains(type))
            return mode | bits;
    return attributes.contains(faWhiteout) ? mode | DTTOIF(DT_WHT) : mode;
}

mode_t TFileAttributeHelper::posix_mod(TFileAttributes attributes)
{
    return platform_get(attributes) & permission_bits;
}

void TFileAttributeHelper::set_posix_mod(TFileAttributes &attributes, mode_t mode)
{
    for (const auto &[permission, bit] : permissions) {
        // For the three special bits both conditions are false, so they are neither set nor
        // cleared.
        if (bit & permission_bits & mode)
            attributes.insert(permission);
        else if (bit & permission_bits)
            attributes.remove(permission);
    }
}

QString TFileAttributeHelper::posix_mod_str(TFileAttributes attributes)
{
    // Octal, padded to three digits: a mode of 4 gives "004".
    return u"%1"_s.arg(int(posix_mod(attributes)), 3, 8, QChar(u'0'));
}

QString TFileAttributeHelper::as_string(TFileAttributes attributes)
{
    // The order here is the order in the text. faNormal has two rows on purpose of the format, as
    // a regular file yields both "file" and "normal".
    static constexpr struct {
        TFileAttribute attribute;
        QLatin1StringView word;
    } words[] = {
        {faUnknown, "invalid"_L1},
        {faNormal, "file"_L1},
        {faDirectory, "directory"_L1},
        {faNormal, "normal"_L1},
        {faHidden, "hidden"_L1},
        {faReadOnly, "readonly"_L1},
        {faSymLink, "symlink"_L1},
        {faNamedPipe, "named_pipe"_L1},
        {faCharacterDevice, "char_device"_L1},
        {faBlockDevice, "block_device"_L1},
        {faSocket, "socket"_L1},
        {faWhiteout, "whiteout"_L1},
    };
    QStringList found;
    for (const auto &[attribute, word] : words) {
        if (!attributes.contains(attribute))
            continue;
        found += QString(word);
        // A hidden folder with mode 755 that was not reached as a link reads
        // "directory,pure,hidden,755".
        if (attribute == faDirectory && !attributes.contains(faSymLink))
            found += u"pure"_s;
    }
    found += posix_mod_str(attributes);
    return found.join(u',');
}
