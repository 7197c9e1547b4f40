/*
 * Feeds manifests to a DashTrack and compares the playlist that it makes of one track. The helper
 * told wraps the periods into a manifest, sets the clock to a number of seconds after the start of
 * the stream and shortens the playlist to its sequence number, piece names and closing tags. A
 * track remembers what it has told before, so the order of calls within a test is part of the
 * test, and a new track begins with the newest three pieces of a live stream.
 */
#include "engine/streams/dash_track.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// The stream starts at the moment that told counts its seconds from, so these are also the age of
// the stream. Pieces stay in the window for 8 seconds.
const QByteArray live =
    R"(type="dynamic" availabilityStartTime="2020-01-01T00:00:00Z" timeShiftBufferDepth="PT8S")";

// Subtitles, which don't count, and the tracks "v" and "a".
QByteArray period(const QByteArray &rules, const QByteArray &attributes = {})
{
    // The attributes go into the period, the rules into the second set, where both tracks share
    // them. Track 0 is "v", track 1 is "a", and there is no track 2.
    return "<Period " + attributes +
           R"(><AdaptationSet mimeType="text/vtt"><Representation id="s"/></AdaptationSet><AdaptationSet>)" +
           rules +
           R"(<Representation id="v"/><Representation id="a" bandwidth="64"/></AdaptationSet></Period>)";
}

// The number of the first piece, the pieces, and the tags that are about them.
std::string told(DashTrack &track, const QByteArray &attributes, const QByteArray &periods, int seconds = 0)
{
    const QDateTime now = QDateTime::fromString(u"2020-01-01T00:00:00Z"_s, Qt::ISODate).addSecs(seconds);
    // The first two lines are skipped and the durations removed, so no test here notices a change
    // in them. Piece names are relative to the manifest, hence the common prefix can be cut off.
    QByteArrayList lines =
        track.playlist("<MPD " + attributes + '>' + periods + "</MPD>", QUrl(u"http://site/x/i.mpd?k"_s), now)
            .split('\n')
            .mid(2);
    lines.removeIf([](const QByteArray &line) { return line.startsWith("#EXTINF"); });
    return lines.join(' ')
        .replace("http://site/x/", "")
        .replace("#.mp4", "")
        .replace("#EXT-X-", "")
        .trimmed()
        .toStdString();
}

TEST(DashTrack, APieceOfATimelineKeepsItsNumberWhateverTheWindowDoes)
{
    DashTrack track(0);
    // Holds the track by reference, so each manifest meets what the earlier ones have left behind.
    const auto with = [&](const QByteArray &runs) {
        return told(
            track, live,
            period(R"(<SegmentTemplate timescale="10" media="$RepresentationID$$Time$"><SegmentTimeline>)" +
                   runs + "</SegmentTimeline></SegmentTemplate>"));
    };
    // The run gives 100, 120 and 140, and the last piece follows at 160. Only the newest three are
    // told at first.
    EXPECT_EQ(with(R"(<S t="100" d="20" r="2"/><S d="10"/>)"), "MEDIA-SEQUENCE:0 v120 v140 v160");
    // The end is now at 230, and 8 seconds are 80 units, so the window begins at 150. The piece at
    // 120 ends before that and leaves, which raises the sequence number to 1.
    EXPECT_EQ(with(R"(<S t="140" d="20"/><S d="10"/><S d="20" r="2"/>)"),
              "MEDIA-SEQUENCE:1 v140 v160 v170 v190 v210");
    EXPECT_EQ(with(R"(<S t="100" d="20" r="2"/>)"), "MEDIA-SEQUENCE:1 v140 v160 v170 v190 v210")
        << "from a cache";
    EXPECT_EQ(with("<S"), "MEDIA-SEQUENCE:1 v140 v160 v170 v190 v210") << "half written";
    // All five pieces from before are gone, so the number goes from 1 to 6 instead of starting
    // again.
    EXPECT_EQ(with(R"(<S t="900" d="20" r="1"/>)"), "MEDIA-SEQUENCE:6 v900 v920") << "after an outage";
    // The last piece begins at 940 + 20 * 2,000,000,000. The times need more than 32 bits, and the
    // two billion pieces can't all be made one by one.
    EXPECT_TRUE(with(R"(<S t="940" d="20" r="2000000000"/>)").ends_with(" v40000000940"));
}

TEST(DashTrack, NumberedPiecesFollowTheClockIntoTheNextPeriod)
{
    const auto numbered = [](const QByteArray &name) {
        return R"(<SegmentTemplate duration="2" startNumber="5" media=")" + name +
               R"($Bandwidth$-$Number%03d$"/>)";
    };
    const QByteArray both =
        period(numbered("one"), R"(start="PT10S")") + period(numbered("two"), R"(start="PT1M")");
    DashTrack track(1);
    // The first period is 49 seconds old, which makes 24 whole pieces of 2 seconds, numbered from
    // 5 to 28. At 64 seconds it has ended with number 29, and the next period has two pieces of
    // its own, again from 5. The window begins at 56, where piece 28 starts, so two pieces have
    // left.
    EXPECT_EQ(told(track, live, both, 59), "MEDIA-SEQUENCE:0 one64-026 one64-027 one64-028");
    EXPECT_EQ(told(track, live, both, 64), "MEDIA-SEQUENCE:2 one64-028 one64-029 two64-005 two64-006");
}

TEST(DashTrack, OfThousandsOfPeriodsOnlyTheNewestPiecesAreMade)
{
    QByteArray periods;
    // Each period is ended by the next after one second and holds five pieces of a fifth of a
    // second. The last has no end, so a second later it has reached number 10.
    for (int start = 0; start < 3000; ++start)
        periods += period(R"(<SegmentTemplate duration="1" timescale="5" media="$Number$"/>)",
                          "start=\"PT" + QByteArray::number(start) + "S\"");
    DashTrack track(0);
    EXPECT_EQ(told(track, live, periods, 3000), "MEDIA-SEQUENCE:0 3 4 5");
    EXPECT_EQ(told(track, live, periods, 3001), "MEDIA-SEQUENCE:0 3 4 5 6 7 8 9 10");
}

TEST(DashTrack, TheManifestMayTellTheTimeWhereTheServerDoesNot)
{
    const auto clock = [](const QByteArray &value) {
        return R"(<UTCTiming schemeIdUri="urn:mpeg:dash:utc:direct:2014" value=")" + value + R"("/>)" +
               period(R"(<SegmentTemplate duration="2" media="$Number$"/>)");
    };
    DashTrack track(0);
    // The clock given by told is still at 0, so the 30 pieces of 2 seconds come from the minute
    // that the manifest tells.
    EXPECT_EQ(told(track, live, clock("2020-01-01T00:01:00Z")), "MEDIA-SEQUENCE:0 28 29 30");
    EXPECT_EQ(told(track, live, clock("2020-01-01T00:01:00Z"), 64), "MEDIA-SEQUENCE:1 29 30 31 32")
        << "it was written a while ago";
}

TEST(DashTrack, AServerForTheTimeKnowsItBest)
{
    // The value lists two addresses with a space between them, and the first is the one to ask.
    const QByteArray periods =
        R"(<UTCTiming schemeIdUri="urn:mpeg:dash:utc:http-iso:2014" value="/now t/o"/>)" +
        period(R"(<SegmentTemplate duration="2" media="$Number$"/>)");
    const QByteArray manifest = "<MPD>" + periods + "</MPD>";
    const QUrl url(u"http://site/x/i.mpd"_s);
    const QDateTime begin = QDateTime::fromString(u"2020-01-01T00:00:00Z"_s, Qt::ISODate);
    DashTrack track(0), unanswered(0);
    EXPECT_EQ(track.clock_to_ask(manifest, url), QUrl(u"http://site/now"_s));
    // At 61 seconds 30 pieces are complete, and the 20 seconds of the local clock no longer count.
    track.take_clock(begin.addSecs(61));
    EXPECT_EQ(told(track, live, periods, 20), "MEDIA-SEQUENCE:0 28 29 30");
    // An empty time means that no answer came, so the local clock remains: 20 seconds make 10
    // pieces.
    unanswered.take_clock({});
    EXPECT_EQ(told(unanswered, live, periods, 20), "MEDIA-SEQUENCE:0 8 9 10");
    EXPECT_TRUE(track.clock_to_ask(manifest, url).isEmpty()) << "once is enough";
}

TEST(DashTrack, OneThatIsOverIsToldWhole)
{
    DashTrack listed(0), numbered(0), absent(2);
    const QByteArray over = R"(mediaPresentationDuration="PT3.5S")";
    // Ranges include both ends, so 0-9 becomes 10 bytes from 0, and 10-29 becomes 20 bytes from
    // 10.
    EXPECT_EQ(told(listed, over,
                   period(R"(<BaseURL>b/all</BaseURL><SegmentList duration="2"><Initialization range="0-9"/>)"
                          R"(<SegmentURL mediaRange="10-29"/></SegmentList>)")),
              R"(MEDIA-SEQUENCE:0 MAP:URI="b/all",BYTERANGE="10@0" BYTERANGE:20@10 b/all ENDLIST)");
    const QByteArray four = period(R"(<SegmentTemplate duration="1" media="$Number$"/>)");
    // The fourth piece is needed for the last half second. No window applies, so all are told from
    // the first on.
    EXPECT_EQ(told(numbered, over, four), "MEDIA-SEQUENCE:0 1 2 3 4 ENDLIST");
    EXPECT_EQ(told(absent, over, four), "MEDIA-SEQUENCE:0 ENDLIST");
    DashTrack long_film(0), endless(0);
    const std::string ten_hours = told(long_film, R"(mediaPresentationDuration="PT10H")",
                                       period(R"(<SegmentTemplate duration="2" media="$Number$"/>)"));
    EXPECT_TRUE(ten_hours.starts_with("MEDIA-SEQUENCE:0 1 2 3 ")) << ten_hours.substr(0, 50);
    EXPECT_TRUE(ten_hours.ends_with(" 17999 18000 ENDLIST"));
    // 18,000 pieces with a name of a million characters each would take 18 gigabytes, so none may
    // be told at all.
    const QByteArray long_name(1'000'000, 'x');
    const std::string nothing =
        told(endless, R"(mediaPresentationDuration="PT10H")",
             period(R"(<SegmentTemplate duration="2" media="$Number$)" + long_name + R"("/>)"));
    EXPECT_LT(nothing.size(), 50) << "it would fill the memory";
}

} // namespace
