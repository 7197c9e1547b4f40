/*
 * Checks how a Unix mode and a file name become a set of attributes, how the set becomes a mode
 * again, and how it is shown as text.
 */
#include "core/paths/file_attributes.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace TFileAttributeHelper;
using enum TFileAttribute;

TEST(FileAttributes, ComeFromTheMode)
{
    EXPECT_EQ(platform_set(0100644, "a"),
              (TFileAttributes{faNormal, faOwnerRead, faOwnerWrite, faGroupRead, faOthersRead}));
    // The special bits have to survive as well: 0041777 is a folder with the sticky bit, 0106755 a
    // file with setuid and setgid.
    for (mode_t mode : {0100644u, 0041777u, 0106755u, 0140000u, 0010600u, 0120777u})
        EXPECT_EQ(platform_get(platform_set(mode)), mode);
    EXPECT_EQ(platform_set(0), TFileAttributes{faUnknown});
}

TEST(FileAttributes, ADotHides)
{
    EXPECT_TRUE(platform_set(0040755, ".cache").contains(faHidden));
    // Two dots at the start don't hide a name, so "..x" stays visible just like "..".
    for (const char *name : {"..", ".", "..x", "x", ""})
        EXPECT_FALSE(platform_set(0040755, name).contains(faHidden)) << name;
}

TEST(FileAttributes, AreShown)
{
    EXPECT_EQ(as_string(platform_set(0100644)), u"file,normal,644");
    EXPECT_EQ(as_string(platform_set(0040755)), u"directory,pure,755");
    EXPECT_EQ(as_string(platform_set(0120000, ".l")), u"hidden,symlink,000");
}

TEST(FileAttributes, NewPermissionsLeaveAllElse)
{
    TFileAttributes attributes = platform_set(0104646, ".a");
    // Only the last nine bits are taken over: 646 becomes 750, the sticky bit in 01750 is ignored,
    // and the setuid bit, the kind and the hidden mark remain.
    set_posix_mod(attributes, 01750);
    EXPECT_EQ(attributes, platform_set(0104750, ".a"));
}
