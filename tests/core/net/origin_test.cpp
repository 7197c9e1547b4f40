#include "core/net/origin.h"

#include <QUrl>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(Origin, IsReadInOneWayOrNotAtAll)
{
    const struct {
        QString address;
        Origin origin; // without a host where others may read another one
    } cases[] = {
        {u"https://Site.test"_s, {u"https"_s, u"site.test"_s, 443}},
        {u"HTTP://site.test:/a b?c"_s, {u"http"_s, u"site.test"_s, 80}},
        {u"https://site.test:8443/https://other.test"_s, {u"https"_s, u"site.test"_s, 8443}},
        {u"http://[::1]:80/"_s, {u"http"_s, u"[::1]"_s, 80}},
        {u"https://münchen.test/"_s, {u"https"_s, u"xn--mnchen-3ya.test"_s, 443}},
        {u"https://site.test./"_s, {u"https"_s, u"site.test."_s, 443}},
        {u"https://site.test\n.evil.test/a"_s, {}},
        {u"https://site.test/\n"_s, {}},
        {u"https://site.test@evil.test/"_s, {}},
        {u"https://evil.test:x@site.test/"_s, {}},
        {u"https://site.test\\.evil.test/"_s, {}},
        {u"https://site%2Etest/"_s, {}},
        {u"https://site.test .evil.test/"_s, {}},
        {u" https://site.test/"_s, {}},
        {u"https:///site.test/"_s, {}},
        {u"rtmp://site.test/"_s, {}},
    };
    for (const auto &[address, origin] : cases)
        EXPECT_EQ(origin_of(address).value_or(Origin()), origin) << address.toStdString();
    EXPECT_EQ(origin_of(QUrl(u"https://me:secret@site.test/"_s)), (Origin{u"https"_s, u"site.test"_s, 443}));
}

TEST(Origin, OfAServerHasASafeSide)
{
    const auto is_same = [](const QString &asked, const QString &known) {
        return is_same_server(origin_of(asked), origin_of(known));
    };
    EXPECT_TRUE(is_same(u"https://a.test/x"_s, u"https://a.test:443"_s));
    EXPECT_TRUE(is_same(u"https://a.test/"_s, u"http://a.test/"_s));
    EXPECT_FALSE(is_same(u"http://a.test/"_s, u"https://a.test/"_s));
    EXPECT_FALSE(is_same(u"https://a.test/"_s, u"http://a.test:8080/"_s));
    EXPECT_FALSE(is_same(u"https://a.test:8443/"_s, u"https://a.test/"_s));
    EXPECT_FALSE(is_same(u"https://b.a.test/"_s, u"https://a.test/"_s));
    EXPECT_FALSE(is_same(u"a"_s, u"b"_s)) << "neither is a server";
}

} // namespace
