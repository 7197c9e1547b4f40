/*
 * Checks the rules for path text: permitted characters and lengths, comparison of names, wildcard
 * matching and quoting for command lines. The Check functions throw with a message that names the
 * culprit, while the Has and Is functions answer with a bool.
 */
#include "core/paths/path_exception.h"
#include "core/paths/path_rules.h"
#include "tests/print.h"

#include <gmock/gmock.h>

#include <clocale>

using namespace Qt::StringLiterals;
using namespace TPath;
using testing::ThrowsMessage;

TEST(PathRules, NameTheFirstCharacterThatDoesNotFit)
{
    // The flag permits the wildcards * and ?. A colon passes in a path but not in a file name, as
    // shown below.
    EXPECT_NO_THROW(CheckPath(u"a:/b*c", true));
    EXPECT_THAT(
        [] { CheckPath(u"a*b", false); },
        ThrowsMessage<std::invalid_argument>("Invalid characters \"*\" (#42) in the path at position 1"));
    // The tab appears by its code only, since a control character can't be shown; positions count
    // from zero.
    EXPECT_THAT([] { CheckPath(u"ab\t", true); },
                ThrowsMessage<std::invalid_argument>("Invalid characters (#9) in the path at position 2"));
    EXPECT_THAT([] { CheckFileName(u"a:b", true); },
                ThrowsMessage<std::invalid_argument>(
                    "Invalid characters \":\" (#58) in the file name at position 1"));
    EXPECT_TRUE(HasValidFileNameChars(u"", false));
    EXPECT_FALSE(HasValidFileNameChars(u"a/b", true));
    EXPECT_TRUE(HasValidPathChars(u"a/b?", true));
    EXPECT_FALSE(HasValidPathChars(u"a/b?", false));
}

TEST(PathRules, LengthCountsInBytes)
{
    // 2048 characters of two bytes make 4096, the largest length accepted here.
    EXPECT_TRUE(IsPathLengthValid(QString(2048, u'é')));
    EXPECT_THAT([] { CheckPathLength(QString(4097, u'a')); },
                ThrowsMessage<EPathException>("Path is too long (actual 4097, max 4096)"));
}

TEST(PathRules, NamesDifferByCase)
{
    EXPECT_FALSE(SameName(u"A", u"a"));
    // Only the last extension counts, so .tar.gz equals .gz.
    EXPECT_TRUE(SameExtension(u"/x/a.tar.gz", u"b.gz"));
    EXPECT_LT(CompareExtension(u"a.avi", u"a.mp4"), 0);
}

TEST(IsMatching, SeesCharactersNotBytes)
{
    // Matching depends on the locale: in the plain C locale "?" would stand for one of the three
    // bytes of 日.
    ASSERT_TRUE(std::setlocale(LC_CTYPE, "C.UTF-8")); // as QCoreApplication does
    EXPECT_TRUE(is_matching(u"abcXYZ.mp4", u"a?c*.mp4"));
    EXPECT_FALSE(is_matching(u"abcXYZ.mkv", u"a?c*.mp4"));
    EXPECT_TRUE(is_matching(u"日.mp4", u"?.mp[0-9]"));
    // The asterisk runs across slashes and also takes a leading dot.
    EXPECT_TRUE(is_matching(u"/a/b/.c", u"/a*"));
}

TEST(CommandTexts, AreQuoted)
{
    EXPECT_EQ(QuoteParameter(u"a \"b\""), u"\"a \"\"b\"\"\"");
    // Text that is already quoted is not quoted again.
    EXPECT_EQ(QuoteParameter(u"\"a b\""), u"\"a b\"");
    EXPECT_EQ(QuoteParameter(u""), u"\"\"");
    EXPECT_EQ(AsCommandLine(u"/a b c"), u"/a\\ b\\ c");
}
