#include "engine/programs/private_request.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(PageIn, TellsTheAddressThatWillBeAsked)
{
    const struct {
        QString text;
        QString address;
        QString host;
        QString elsewhere;
    } cases[] = {
        {u"https://site.com/film?id=1"_s, u"https://site.com/film?id=1"_s, u"site.com"_s,
         u"https://site.invalid/film?id=1"_s},
        {u"any:HTTPS://Site.com:443"_s, u"https://site.com"_s, u"Site.com"_s, u"any:HTTPS://site.invalid"_s},
        {u"http://site.com:8080#a"_s, u"http://site.com:8080#a"_s, u"site.com"_s, u"http://site.invalid#a"_s},
        {u"https://käse.de/"_s, u"https://xn--kse-qla.de/"_s, u"käse.de"_s, u"https://site.invalid/"_s},
    };
    for (const auto &[text, address, host, elsewhere] : cases) {
        const QJsonObject page = page_in(text);
        EXPECT_EQ(page["address"_L1], address);
        EXPECT_EQ(page["host"_L1], host);
        EXPECT_EQ(page["elsewhere"_L1], elsewhere);
    }
    for (const QString &unclear : {u"https://me:word@site.com/"_s, u"https://site.com\t.evil.example/"_s,
                                   u"https://site.com%2f.evil.example/"_s, u"https://site.com/a\nb"_s})
        EXPECT_EQ(page_in(unclear)["address"_L1], QString()) << unclear.toStdString();
    for (const QString &id : {u"known:7"_s, u"7"_s, u"ytsearch:https"_s, QString()})
        EXPECT_TRUE(page_in(id).isEmpty()) << id.toStdString();
}

} // namespace
