/*
 * Checks that an address pattern matches from the first character of an address, and that a
 * pattern which does not compile, like the unclosed group here, leaves the others working.
 */
#include "radar/analysis/known_sites.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(KnownSites, APatternHoldsFromTheStartOfAnAddress)
{
    const KnownSites sites({uR"(https?://(?:films|clips)\.org/(?P<id>\d+))"_s, u"(only for Python"_s});
    for (const char *known : {"https://films.org/1", "https://clips.org/2"})
        EXPECT_TRUE(sites.probeUrlForExtractor(QLatin1StringView(known))) << known;
    for (const char *other : {"https://a.org/films.org/1", "https://a.org/https://films.org/1", "a", ""})
        EXPECT_FALSE(sites.probeUrlForExtractor(QLatin1StringView(other))) << other;
}

} // namespace
