/*
 * Checks that output cut at arbitrary places is put together into whole lines, with an unfinished
 * line held back as the rest.
 */
#include "core/os/process/line_splitter.h"

#include <gtest/gtest.h>

namespace {

TEST(LineSplitter, LinesKeepTheirEndsHoweverTheOutputIsCut)
{
    // A pair in either order is one end. If the cut falls between "\r" and "\n", the line has
    // already been given out, so the late "\n" is dropped and makes no empty line.
    const struct {
        QByteArrayList pieces;
        QByteArrayList lines;
        QByteArray rest;
    } cases[] = {
        {{"one\ntwo\r\nthree"}, {"one\n", "two\r\n"}, "three"},
        {{"10%\r20%\r"}, {"10%\r", "20%\r"}, ""},
        {{"\n\n\r\r"}, {"\n", "\n\r", "\r"}, ""},
        {{"cut ", "in ", "three\n"}, {"cut in three\n"}, ""},
        {{"a pair\r", "\nis one end\n"}, {"a pair\r", "is one end\n"}, ""},
        {{"two\n", "\nends\n"}, {"two\n", "\n", "ends\n"}, ""},
        {{"", "nothing", ""}, {}, "nothing"},
    };
    for (const auto &[pieces, lines, rest] : cases) {
        LineSplitter splitter;
        QByteArrayList found;
        for (const QByteArray &piece : pieces)
            found += splitter.add(piece);
        EXPECT_EQ(found, lines);
        EXPECT_EQ(splitter.take_rest(), rest);
    }
}

} // namespace
