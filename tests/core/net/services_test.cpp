#include "core/net/services.h"
#include "tests/print.h"

#include <QTemporaryFile>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

Services read(const QByteArray &json)
{
    QTemporaryFile file;
    file.open();
    file.write(json);
    file.close();
    return read_services(file.fileName());
}

TEST(Services, OnlySafeAddressesAreOn)
{
    const Services services = read(R"({"update": "https://a.example/base/", "report": "http://a.example",
        "translations": "http://127.0.0.1:81/", "flags": "http://127.0.0.1.a.example", "translation_key": "{K}",
        "pages": {"support": "file:///bin/sh", "forum": "https://a.example/forum"}})");
    EXPECT_EQ(service_url(services.update, u"/check"_s).toString(), u"https://a.example/base/check"_s);
    EXPECT_EQ(service_url(services.translations, u"list"_s).toString(), u"http://127.0.0.1:81/list"_s);
    EXPECT_TRUE(service_url(services.report, u"tool"_s).isEmpty());
    EXPECT_TRUE(services.flags.isEmpty());
    EXPECT_TRUE(services.support_page.isEmpty());
    EXPECT_EQ(services.forum_page.toString(), u"https://a.example/forum"_s);
    EXPECT_EQ(services.translation_key, u"{K}"_s);
}

TEST(Services, AMissingOrDamagedFileTurnsThemOff)
{
    EXPECT_TRUE(read_services(u"/nowhere/services.json"_s).update.isEmpty());
    EXPECT_TRUE(read(R"({"update": "https://a.example")").update.isEmpty());
}

} // namespace
