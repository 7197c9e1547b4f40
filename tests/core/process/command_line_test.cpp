/*
 * Checks how a command line is split into arguments and joined again, where quotes inside a word
 * are kept.
 */
#include "core/os/process/command_line.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(CommandLine, OnlyAnArgumentThatStandsInQuotesLosesThem)
{
    const std::pair<QString, QStringList> cases[] = {
        {u" word\t\"a b\" \"\" "_s, {u"word"_s, u"a b"_s}},
        {uR"("a""b" "a"b"c")"_s, {u"a\"b"_s, u"abc"_s}},
        {uR"(--to="a b" "open end)"_s, {u"--to=\"a b\""_s, u"\"open end"_s}},
    };
    for (const auto &[text, args] : cases)
        EXPECT_EQ(split_command_line(text), args);
    // The star is quoted although it holds no space, and an empty argument becomes a pair of
    // quotes, or it would vanish.
    EXPECT_EQ(join_command_line({u"word"_s, u"a b"_s, u"a\"b"_s, u"*"_s, {}}),
              uR"(word "a b" "a\"b" "*" "")"_s);
}
