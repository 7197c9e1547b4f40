/*
 * Tests reading and writing whole files through TFile, and the Replacement that holds new content
 * back until it is complete. The byte reads answer std::nullopt on failure, so that an empty file
 * can be told from one that can't be read. A write has to put all of the new content in place or
 * leave the old file as it was, so several tests also list the folder to see that no partial file
 * remains.
 */
#include "core/files/file_content.h"
#include "core/files/replacement.h"
#include "tests/core/files/fixture.h"

#include <QBuffer>

#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

class FileContent : public Files {
protected:
    mode_t permissions(const QString &name) const
    {
        struct stat status = {};
        ::stat(QFile::encodeName(path(name)), &status);
        // The mask drops the bits for the file type and keeps the permissions with the set-ID and
        // sticky bits.
        return status.st_mode & 07777;
    }
};

} // namespace

TEST_F(FileContent, TextsAreReadInTheEncodingOfTheirMark)
{
    struct Case {
        QByteArray bytes;
        QStringConverter::Encoding encoding;
        bool with_bom;
    };
    const Case cases[] = {
        {"\xC3\xA9\r\n\nb"_ba, QStringConverter::Utf8, false},
        {"\xEF\xBB\xBF\xC3\xA9\r\n\nb"_ba, QStringConverter::Utf8, true},
        {"\xFF\xFE\xE9\0\r\0\n\0\n\0b\0"_ba, QStringConverter::Utf16LE, true},
        {"\xFE\xFF\0\xE9\0\r\0\n\0\n\0b"_ba, QStringConverter::Utf16BE, true},
    };
    for (const Case &c : cases) {
        EXPECT_TRUE(TFile::WriteTextFile(path(u"a"_s), u"é\r\n\nb", c.encoding, c.with_bom));
        EXPECT_EQ(content(path(u"a"_s)), c.bytes);
        EXPECT_EQ(TFile::ReadAllText(path(u"a"_s)), u"é\r\n\nb"_s);
        // Both kinds of line break end a line here, and the empty line between them is dropped,
        // while ReadAllText keeps the text as it is.
        EXPECT_EQ(TFile::ReadTextFile(path(u"a"_s)), (QStringList{u"é"_s, u"b"_s}));
        EXPECT_EQ(TFile::ProbeTextFile(path(u"a"_s), 3)->bom_length > 0, c.with_bom);
    }
    // A given encoding overrides the mark. The file still holds the last case, whose first three
    // bytes FE, FF and 00 are þ, ÿ and a null character in Latin-1.
    EXPECT_EQ(TFile::ReadAllText(path(u"a"_s), QStringConverter::Latin1, 3), u"þÿ\0"_s);
}

TEST_F(FileContent, LimitsCutOrRefuse)
{
    put(path(u"a"_s), "12345");
    EXPECT_EQ(TFile::ReadRawByteStringFile(path(u"a"_s)), "12345");
    // A limit cuts the text here, whereas ReadBytes refuses a file that is longer than its limit.
    EXPECT_EQ(TFile::ReadRawByteStringFile(path(u"a"_s), 3), "123");
    EXPECT_EQ(TFile::ReadBytes(path(u"a"_s), 5), "12345");
    EXPECT_EQ(TFile::ReadBytes(path(u"a"_s), 4), std::nullopt);
    put(path(u"a"_s), "");
    EXPECT_EQ(TFile::ReadBytes(path(u"a"_s), 1), "");
    // A limit of 0 refuses even an empty file.
    EXPECT_EQ(TFile::ReadBytes(path(u"a"_s), 0), std::nullopt);
}

TEST_F(FileContent, WhatCanNotBeReadIsNotAnEmptyFile)
{
    EXPECT_EQ(TFile::ReadRawByteStringFile(path(u"missing"_s)), std::nullopt);
    EXPECT_EQ(TFile::ReadRawByteStringFile(path()), std::nullopt); // a folder opens but can't be read
    EXPECT_EQ(TFile::ReadTextFile(path()), QStringList());
}

TEST_F(FileContent, AFileThatTellsNoSizeIsReadToItsEnd)
{
    // Files in /proc report a size of 0 though they have content, so the reader must go on until
    // nothing more comes, and the limit must be applied to the bytes that arrive.
    const auto text = TFile::ReadRawByteStringFile(u"/proc/self/smaps");
    ASSERT_TRUE(text);
    EXPECT_GT(text->size(), 10000);
    EXPECT_EQ(TFile::ReadBytes(u"/proc/self/smaps", 100), std::nullopt);
    EXPECT_TRUE(text->endsWith('\n'));
}

TEST_F(FileContent, SamplesAreSpreadOverTheWholeStream)
{
    QBuffer stream;
    stream.setData("0123456789");
    stream.open(QIODevice::ReadOnly);
    // Three pieces of 2 bytes start at 0, 4 and 8: the last possible start is 10 - 2 = 8, and the
    // others divide the way there evenly. A single piece comes from the front.
    EXPECT_EQ(TFile::read_sample(stream, 2, 3), "014589");
    EXPECT_EQ(TFile::read_sample(stream, 2, 1), "01");
    stream.seek(0);
    EXPECT_EQ(TFile::read_sample(stream, 5, 2), "0123456789");
}

TEST_F(FileContent, WritingReplacesContentAndKeepsPermissions)
{
    // The old text is longer than the new one, so any remainder of it would show.
    put(path(u"a"_s), "a longer text");
    ::chmod(QFile::encodeName(path(u"a"_s)), 0640);
    EXPECT_TRUE(TFile::WriteBytes(path(u"a"_s), "short"));
    EXPECT_EQ(content(path(u"a"_s)), "short");
    EXPECT_EQ(permissions(u"a"_s), 0640u);

    // A mode that is given wins over the 0640 the file had.
    EXPECT_TRUE(TFile::WriteBytes(path(u"a"_s), "secret", 0600));
    EXPECT_EQ(permissions(u"a"_s), 0600u);

    EXPECT_TRUE(TFile::WriteBytes(path(u"new/folder/a"_s), "new"));
    EXPECT_EQ(content(path(u"new/folder/a"_s)), "new");
}

TEST_F(FileContent, WritingThroughALinkKeepsTheLink)
{
    put(path(u"real"_s), "old");
    ASSERT_TRUE(QFile::link(u"real"_s, path(u"link"_s)));
    ASSERT_TRUE(QFile::link(u"missing"_s, path(u"dangling"_s)));
    EXPECT_TRUE(TFile::WriteBytes(path(u"link"_s), "new"));
    // chain leads through dangling to a file that does not exist yet; the write must create that
    // file and leave both links in place.
    ASSERT_TRUE(QFile::link(u"dangling"_s, path(u"chain"_s)));
    EXPECT_TRUE(TFile::WriteBytes(path(u"chain"_s), "new"));
    EXPECT_EQ(content(path(u"real"_s)), "new");
    EXPECT_EQ(content(path(u"missing"_s)), "new");
    EXPECT_TRUE(QFileInfo(path(u"dangling"_s)).isSymLink());
    EXPECT_EQ(names_in(path()), (QStringList{u"chain"_s, u"dangling"_s, u"link"_s, u"missing"_s, u"real"_s}));
}

TEST_F(FileContent, AFullDiskLeavesTheOldFile)
{
    put(path(u"a"_s), "old");
    QBuffer source;
    source.setData(QByteArray(5000, 'x'));
    source.open(QIODevice::ReadOnly);
    {
        const FullDisk disk(1000);
        EXPECT_FALSE(TFile::WriteBytes(path(u"a"_s), source.data()));
        EXPECT_FALSE(TFile::WriteStream(path(u"a"_s), source));
    }
    EXPECT_EQ(content(path(u"a"_s)), "old");
    EXPECT_EQ(names_in(path()), QStringList{u"a"_s});

    // WriteStream copies from the current position, so 5000 - 4990 = 10 bytes are written.
    source.seek(4990);
    EXPECT_TRUE(TFile::WriteStream(path(u"a"_s), source));
    EXPECT_EQ(content(path(u"a"_s)), "xxxxxxxxxx");
}

TEST_F(FileContent, AReadOnlyFileIsNotWrittenOver)
{
    put(path(u"a"_s), "old");
    ASSERT_TRUE(QFile::setPermissions(path(u"a"_s), QFile::Permissions(0x4444)));
    // Everyone may write in the folder, as the new file b confirms, so the refusal for a comes
    // from its own permissions. These do not hold back the superuser, hence AsNobody.
    ASSERT_TRUE(QFile::setPermissions(path(), QFile::Permissions(0x7777)));
    const AsNobody nobody;
    EXPECT_TRUE(TFile::WriteBytes(path(u"b"_s), "new"));
    EXPECT_FALSE(TFile::WriteBytes(path(u"a"_s), "new"));
    EXPECT_EQ(content(path(u"a"_s)), "old");
}

TEST_F(FileContent, TheOldVersionStandsUntilTheNewOneIsWhole)
{
    put(path(u"a"_s), "old");
    {
        // Leaving the scope with the replacement unfinished must discard the half and its
        // temporary file.
        Replacement file(path(u"a"_s));
        file.write("half");
        EXPECT_EQ(content(path(u"a"_s)), "old");
    }
    EXPECT_EQ(names_in(path()), QStringList{u"a"_s});
    EXPECT_EQ(content(path(u"a"_s)), "old");
}
