/*
 * Checks that a film page on a video site is claimed by an extractor while a bare media address
 * isn't.
 */
#include "engine/repository/known_sites.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(KnownSites, AreThoseOfTheInstalledEngine)
{
    const KnownSites sites;
    EXPECT_TRUE(sites.probeUrlForExtractor(u"https://vimeo.com/123456"_s));
    EXPECT_FALSE(sites.probeUrlForExtractor(u"https://example.com/clip.mp4"_s));
}

} // namespace
