/*
 * Checks that page texts taken again after one analysis stay readable, and are gone some time
 * after the next.
 */
#include "engine/item/received_page.h"
#include "tests/core/wait_for.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

TEST(ReceivedPage, IsReadUntilItIsOutOfDate)
{
    // So short that 50ms would be ample for the texts to run out, if the first analysis still
    // counted.
    ReceivedPage page(1ms);
    const ReceivedTexts texts{{u"https://x.org/film"_s, u"text/html"_s, "<video>"}};
    const auto runs_out = [&](std::chrono::milliseconds limit) {
        return wait_for([&] { return page.texts().isEmpty(); }, limit);
    };
    page.take(texts);
    page.begin_analysis();
    page.end_analysis();
    page.take(texts); // the browser has opened it once more
    EXPECT_FALSE(runs_out(50ms)) << "after the first analysis";
    page.begin_analysis();
    page.end_analysis();
    EXPECT_TRUE(runs_out(1min));
}

} // namespace
