/*
 * Checks which live streams are handed to ffmpeg directly and how their addresses are read from
 * the JSON document. The pages come from one recorded document, changed in a single respect at a
 * time, so that a refusal has one cause.
 */
#include "engine/commands/ffmpeg_command.h"
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// The recorded page isn't live, as the first test confirms, so the flag is set here.
Tydl_meta_information live_page()
{
    Tydl_meta_information page = recorded_information("hls.json");
    page.is_live = true;
    return page;
}

// Expects the page to count as live in any case, so a false answer is about the way to record it
// and not about its being live.
bool is_direct(const Tydl_meta_information &page, const TProgressBloc &progress = {})
{
    const LiveCheck live = check_live(page, progress, progress.request.credential);
    EXPECT_TRUE(live.is_live);
    return live.direct_ffmpeg;
}

TEST(CheckLive, OnlyAPublicWebStreamGoesToFfmpegDirectly)
{
    EXPECT_FALSE(check_live(recorded_information("hls.json"), {}, {}).is_live);
    EXPECT_TRUE(is_direct(live_page()));

    Tydl_meta_information page = live_page();
    page.extractor = u"youtube"_s;
    EXPECT_FALSE(is_direct(page));
    for (const QString &address : {u"wss://site/live"_s, u"file:///etc/passwd"_s, u"-i"_s}) {
        // Starts afresh, since the extractor set above would already rule out the direct way and
        // hide the effect of the address.
        page = live_page();
        page.streams.first().url = address;
        EXPECT_FALSE(is_direct(page)) << address.toStdString();
    }
}

TEST(CheckLive, YtDlpIsAskedForWhatTheDocumentDoesNotKeep)
{
    TProgressBloc progress;
    progress.request.headers = u"Cookie:a=b\r\n"_s;
    EXPECT_FALSE(is_direct(live_page(), progress));
    // Replaces the whole request, so the header from before is gone and the credential is tested
    // alone.
    progress.request = {.credential = {.credential_type = ECredentialType::ct_username_password}};
    EXPECT_FALSE(is_direct(live_page(), progress));

    Tydl_meta_information page = live_page();
    page.streams.first().http_headers = uR"({"Authorization": "Basic abc"})"_s;
    EXPECT_FALSE(is_direct(page));
}

TEST(StreamSources, AreReadWithTheirHeadersAndTracksButNeverFromFiles)
{
    // The outer address is left out once there are requested formats: the result has two sources,
    // not three.
    const QList<StreamSource> two = read_sources(R"({"url": "http://unused/", "requested_formats": [
        {"url": "https://site/a.mpd", "protocol": "http_dash_segments", "manifest_stream_number": 3},
        {"url": "http://site/b.m3u8", "http_headers": {"Referer": "http://site/"}}]})");
    // Stops here if the number is wrong, as the lines below reach into the list.
    ASSERT_EQ(two.size(), 2);
    EXPECT_EQ(two[1].headers, u"Referer: http://site/\r\n"_s);
    EXPECT_EQ(two[0].dash_track, 3);
    // Stands for a source without a number in a manifest, as 0 could be a real one.
    EXPECT_EQ(two[1].dash_track, -1);
    EXPECT_FALSE(two[1].has_clock_of_first);

    EXPECT_TRUE(read_sources(R"({"url": "file:///etc/passwd"})").isEmpty());
    EXPECT_TRUE(read_sources(R"({"url": "http://site/a.f4m", "protocol": "f4m"})").isEmpty());
    EXPECT_TRUE(read_sources({}).isEmpty());
}

} // namespace
