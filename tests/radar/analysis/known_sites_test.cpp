#include "radar/analysis/known_sites.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(KnownSites, APatternIsFoundByAnyOfItsCluesOrWithoutOne)
{
    const KnownSites sites(
        {QJsonArray{uR"(https?://(?:films|clips)\.org/(?P<id>\d+))"_s, QJsonArray{u"clip"_s, u"film"_s}},
         QJsonArray{uR"(https?://[^/]+/v\d$)"_s, QJsonArray()},
         QJsonArray{u"(only for Python"_s, QJsonArray()}});
    for (const char *known : {"https://films.org/1", "https://clips.org/2", "https://a.org/v1"})
        EXPECT_TRUE(sites.probeUrlForExtractor(QLatin1StringView(known))) << known;
    for (const char *other : {"https://a.org/films.org/1", "https://a.org/https://films.org/1", "a", ""})
        EXPECT_FALSE(sites.probeUrlForExtractor(QLatin1StringView(other))) << other;
}

} // namespace
