#include "radar/analysis/known_sites.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(KnownSites, AreThoseOfTheInstalledEngine)
{
    const KnownSites sites;
    for (const char *known :
         {"https://vimeo.com/123456", "https://youtu.be/abcdefghijk",
          "https://www.youtube.com/watch?v=abcdefghijk", "https://WWW.DailyMotion.com/video/x5kesuj",
          "https://vk.com/video-1_2", "https://a.org/Mediasite/Play/0123456789abcdef0123456789abcdef"})
        EXPECT_TRUE(sites.probeUrlForExtractor(QLatin1StringView(known))) << known;
    for (const char *other :
         {"https://example.com/clip.mp4", "https://example.com/vimeo.com/123456", "a", ""})
        EXPECT_FALSE(sites.probeUrlForExtractor(QLatin1StringView(other))) << other;
}

} // namespace
