#include "engine/commands/ffmpeg_command.h"
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

Tydl_meta_information live_page()
{
    Tydl_meta_information page = recorded_information("hls.json");
    page.is_live = true;
    return page;
}

bool is_direct(const Tydl_meta_information &page, const TProgressBloc &progress = {})
{
    const LiveCheck live = check_live(page, progress);
    EXPECT_TRUE(live.is_live);
    return live.direct_ffmpeg;
}

TEST(CheckLive, OnlyAPublicWebStreamGoesToFfmpegDirectly)
{
    EXPECT_FALSE(check_live(recorded_information("hls.json"), {}).is_live);
    EXPECT_TRUE(is_direct(live_page()));

    Tydl_meta_information page = live_page();
    page.extractor = u"youtube"_s;
    EXPECT_FALSE(is_direct(page));
    for (const QString &address : {u"wss://site/live"_s, u"file:///etc/passwd"_s, u"-i"_s}) {
        page = live_page();
        page.streams.first().url = address;
        EXPECT_FALSE(is_direct(page)) << address.toStdString();
    }
}

TEST(CheckLive, SecretsStayOffTheCommandLine)
{
    TProgressBloc progress;
    progress.request.headers = u"Cookie:a=b\r\n"_s;
    EXPECT_FALSE(is_direct(live_page(), progress));
    progress.request = {.credential = {.credential_type = ECredentialType::ct_username_password}};
    EXPECT_FALSE(is_direct(live_page(), progress));

    Tydl_meta_information page = live_page();
    page.streams.first().http_headers = uR"({"Authorization": "Basic abc"})"_s;
    EXPECT_FALSE(is_direct(page));
}

TEST(RecordArguments, PassOnTheHeadersOfThePage)
{
    Tydl_meta_information page = live_page();
    page.streams.first().http_headers = uR"({"Referer": "http://site/", "User-Agent": "Me"})"_s;
    TProgressBloc progress;
    progress.workfile_path = u"/temp/id.mkv"_s;
    const QStringList arguments = record_arguments(page, progress);
    const qsizetype input = arguments.indexOf(u"-headers"_s);
    EXPECT_EQ(arguments.mid(input, 6),
              (QStringList{u"-headers"_s, u"Referer: http://site/\r\nUser-Agent: Me\r\n"_s,
                           u"-protocol_whitelist"_s, u"http,https,httpproxy,tcp,tls,crypto,data"_s, u"-i"_s,
                           page.streams.first().url}));
    EXPECT_EQ(arguments.last(), u"/temp/id.mkv"_s);
}

} // namespace
