#include "core/net/site.h"

#include <QUrl>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(Site, EndsBelowTheDomainUnderWhichAnybodyGetsAName)
{
    const struct {
        QString host;
        QString site;
    } cases[] = {
        {u"www.kino.co.uk"_s, u"kino.co.uk"_s},
        {u"co.uk"_s, u"co.uk"_s},
        {u"a.evil.s3.amazonaws.com"_s, u"evil.s3.amazonaws.com"_s},
        {u"victim.s3.amazonaws.com"_s, u"victim.s3.amazonaws.com"_s},
        {u"s3.amazonaws.com"_s, u"s3.amazonaws.com"_s},
        {u"console.amazonaws.com"_s, u"amazonaws.com"_s},
        {u"www.site.test."_s, u"site.test."_s},
        {u"192.168.1.5"_s, u"192.168.1.5"_s},
        {u"nas"_s, u"nas"_s},
    };
    for (const auto &[host, site] : cases)
        EXPECT_EQ(site_of(QUrl(u"https://"_s + host + u"/a"_s)), site) << host.toStdString();
}

} // namespace
