/*
 * Tells whether a path still leads to the open file, by device and inode number together; a failed
 * call means no.
 */
#include "core/files/descriptor.h"

#include <sys/stat.h>

bool Descriptor::is_at(const char *path) const
{
    struct stat here = {};
    struct stat there = {};
    return ::fstat(number_, &here) == 0 && ::stat(path, &there) == 0 && here.st_dev == there.st_dev &&
           here.st_ino == there.st_ino;
}
