/*
 * Checks the way from path text to the bytes a system call gets, and back. Expand makes text
 * absolute, native_path encodes it or throws, and native_path_or_none answers with an empty result
 * where native_path would throw. path_text goes the other way and must lose nothing, even from
 * bytes that are not UTF-8.
 */
#include "core/paths/known_folders.h"
#include "core/paths/native_path.h"
#include "core/paths/path_exception.h"
#include "tests/print.h"

#include <QDir>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace TPath;
using testing::ThrowsMessage;

TEST(Expand, MakesAbsolute)
{
    EXPECT_EQ(Expand(u"/a//b/../c"), u"/a/c");
    EXPECT_EQ(Expand(u"a/./b"), QDir::currentPath() + u"/a/b"_s);
    EXPECT_EQ(Expand(u"~/a"), GetSpecialFolderName(Tknown_folder::KF_USER_ROOT) + u"/a"_s);
    EXPECT_EQ(Expand(u"~"), GetSpecialFolderName(Tknown_folder::KF_USER_ROOT));
    EXPECT_EQ(Expand(u"~root/a"), u"/root/a");
    // Empty text stays empty; it does not turn into the current folder.
    EXPECT_EQ(Expand(u""), u"");
    EXPECT_THAT([] { Expand(u"~nobody_here/x"); },
                ThrowsMessage<EPathException>("Unknown username \"nobody_here\""));
}

TEST(NativePath, RefusesWhatNoSystemCallTakes)
{
    EXPECT_EQ(native_path(u'/' + QString(4094, u'a')).size(), 4095);
    // The limit counts bytes: 2049 characters make 1 + 2 * 2048 = 4097 bytes.
    EXPECT_THAT([] { native_path(u'/' + QString(2048, u'é')); },
                ThrowsMessage<EPathTooLongException>("Passed path is too long (must be < 4096)."));
    // The literal keeps its embedded zero. A system call would stop reading there and open
    // /etc/passwd.
    EXPECT_THROW(native_path(u"/etc/passwd\0.mp4"_s), EPathException);
    EXPECT_EQ(native_path_or_none(u"/etc/passwd\0.mp4"_s), "");
    EXPECT_EQ(native_path_or_none(u"~nobody_here"), "");
}

TEST(PathText, LeadsBackToTheSameBytes)
{
    const QByteArray names[] = {
        "/日本語 😀",     "/\xFF\xFE", "/caf\xE9.mp4",
        "/\xE3\x81",     // half a character
        "/😀\x90",        // a stray byte after a pair of surrogates
        "/\xED\xB2\x80", // a surrogate, which UTF-8 doesn't have
        "/\xC0\xAF",     // "/", too long
    };
    for (const QByteArray &name : names)
        EXPECT_EQ(native_path(path_text(name)), name);
    // The literal is split because a hex escape would swallow the "a" after it. The mark, the
    // letter and the stray byte give one unit each.
    EXPECT_EQ(path_text("\xEF\xBB\xBF"
                        "a\xFF")
                  .size(),
              3); // a byte order mark is part of the name
}
