#include "core/os/machine/binary.h"
#include "tests/core/process/fixture.h"

#include <QFuture>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum EBinaryCheckResult;

namespace {

bool find(TBinary &binary)
{
    std::optional<bool> found;
    binary.which([&found](bool available) { found = available; });
    EXPECT_TRUE(wait_for([&] { return found.has_value(); }, std::chrono::minutes(1)));
    return found.value_or(false);
}

QString first_line(const QStringList &command)
{
    const auto run = new_runapp_from_args(command);
    EXPECT_TRUE(run_to_end(*run));
    return QString::fromUtf8(run->stdout_rec()).section(u'\n', 0, 0);
}

TEST(Binary, TheEnginesAreFoundWithTheVersionsThatTheyPrint)
{
    TBinary engine(u"ydl"_s);
    engine.add_alt_binary(u"yt-dlp"_s);
    engine.set_version_cmdline(u"--version"_s);
    engine.add_search(Tknown_folder::KF_SEARCH_PATH);
    ASSERT_TRUE(find(engine));
    EXPECT_EQ(engine.version(), first_line({u"yt-dlp"_s, u"--version"_s}));

    TBinary converter(u"ffmpeg"_s);
    converter.set_version_capture(u"^ffmpeg version (\\S+)"_s, 1);
    converter.add_search(Tknown_folder::KF_SEARCH_PATH);
    ASSERT_TRUE(find(converter));
    EXPECT_EQ(converter.version(), first_line({u"ffmpeg"_s, u"-version"_s}).section(u' ', 2, 2));
}

// Programs of our own on a PATH of our own.
class BinarySearch : public testing::Test {
protected:
    BinarySearch() { qputenv("PATH", QFile::encodeName(folder_.path()) + ':' + path_); }
    ~BinarySearch() override { qputenv("PATH", path_); }

    void write(const QString &name, const QByteArray &script)
    {
        write_program(folder_.filePath(name), script);
    }

    QTemporaryDir folder_;
    const QByteArray path_ = qgetenv("PATH");
};

TEST_F(BinarySearch, TheFirstProgramThatAnswersWithAFittingVersionWins)
{
    write(u"failing"_s, "echo 2.5; exit 1");
    write(u"old"_s, "echo version 1.9-beta, of 1999 >&2");
    write(u"new"_s, "echo 3.1");
    write(u"fitting"_s, "echo 2.0.1");
    write(u"unasked"_s, "echo 2.2");
    TBinary binary(u"missing"_s);
    for (const auto &name : {u"failing"_s, u"old"_s, u"new"_s, u"fitting"_s, u"unasked"_s})
        binary.add_alt_binary(name);
    binary.set_version_bounds(u"2.0"_s, u"3.0"_s);
    EXPECT_FALSE(find(binary)); // nowhere to look
    binary.add_search(Tknown_folder::KF_SEARCH_PATH);
    EXPECT_TRUE(find(binary));
    EXPECT_EQ(binary.fq_path(), folder_.filePath(u"fitting"_s));
    EXPECT_EQ(binary.version(), u"2.0.1");
    EXPECT_EQ(binary.found_binaries()[0].check_result, bcr_cant_run);
    EXPECT_EQ(binary.found_binaries()[1].check_result, bcr_found_too_old);
    EXPECT_EQ(binary.found_binaries()[2].check_result, bcr_found_too_new);
    EXPECT_EQ(binary.found_binaries()[4].check_result, bcr_untested);

    ASSERT_TRUE(QFile::remove(binary.fq_path()));
    EXPECT_TRUE(find(binary));
    EXPECT_EQ(binary.version(), u"2.2");
}

TEST_F(BinarySearch, APlaceBeforePathWins)
{
    const QString engine_folder = u".Fetchora6/engine"_s;
    ASSERT_TRUE(QDir(folder_.path()).mkpath(engine_folder));
    write(u"tool"_s, "echo 1.0");
    write(engine_folder + u"/tool"_s, "echo 2.0");
    const QByteArray home = qgetenv("HOME");
    qputenv("HOME", QFile::encodeName(folder_.path()));
    TBinary binary(u"tool"_s);
    binary.add_search(Tknown_folder::KF_USER_ROOT, {engine_folder});
    binary.add_search(Tknown_folder::KF_SEARCH_PATH);
    EXPECT_TRUE(find(binary));
    EXPECT_EQ(binary.version(), u"2.0");
    EXPECT_FALSE(binary.is_running());
    qputenv("HOME", home);
}

TEST_F(BinarySearch, TheCurrentFolderIsNotSearched)
{
    write(u"planted"_s, "echo 1.0");
    const QString before = QDir::currentPath();
    ASSERT_TRUE(QDir::setCurrent(folder_.path()));
    qputenv("PATH", ":.:" + path_);
    TBinary binary(u"planted"_s);
    binary.add_search(Tknown_folder::KF_SEARCH_PATH);
    EXPECT_FALSE(find(binary));
    QDir::setCurrent(before);
}

TEST_F(BinarySearch, AProgramThatIsNotAskedIsKnownByItsTimeAndHash)
{
    write(u"mute"_s, "exit 1");
    QFile file(folder_.filePath(u"mute"_s));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    file.setFileTime(QDateTime({2024, 3, 9}, {10, 15}), QFile::FileModificationTime);
    TBinary binary(u"mute"_s);
    binary.set_version_cmdline({});
    binary.add_search(Tknown_folder::KF_SEARCH_PATH);
    EXPECT_EQ(binary.SHA1hash().result(), QString());
    EXPECT_TRUE(find(binary));
    EXPECT_EQ(binary.version(), u"2024.03.09.615");
    EXPECT_EQ(binary.SHA1hash().result(), first_line({u"sha1sum"_s, binary.fq_path()}).first(40));
}

} // namespace
