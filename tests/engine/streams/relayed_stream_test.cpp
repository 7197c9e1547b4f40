/*
 * Checks how long a live stream that is passed on waits for its server, and whether it still knows
 * its station after redirections.
 */
#include "engine/streams/relayed_stream.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

TEST(RelayedStream, WaitsLongForAServerThatIsAwayButNotForOneThatBreaksOff)
{
    const QUrl piece(u"http://site/1.ts"_s);
    RelayedStream stream(RelayedStream::Kind::live, {{u"http://site/live.m3u8"_s}}, {});
    EXPECT_LT(stream.patience(piece, RelayedStream::nobody), 1min) << "there may never have been one";
    // One success proves that the server exists, which turns less than a minute of patience into
    // more than ten.
    stream.take_success(piece, false);
    EXPECT_GT(stream.patience(piece, RelayedStream::nobody), 10min);
    EXPECT_LE(stream.patience(piece, 0), 1min);
    // After the end there is nothing left to wait for.
    stream.take_end();
    EXPECT_EQ(stream.patience(piece, RelayedStream::nobody), 0s);
}

TEST(RelayedStream, KnowsAStationBehindTwoRedirections)
{
    const QUrl station(u"http://site/radio"_s);
    const QUrl first(u"http://site/now"_s);
    const QUrl second(u"http://cdn/1"_s);
    RelayedStream stream(RelayedStream::Kind::live, {{station.toString()}}, {});
    stream.take_redirect(station, first);
    // Starts from where the first redirection led, so the station is known only if the chain is
    // followed back.
    stream.take_redirect(first, second);
    EXPECT_TRUE(stream.may_be_endless(second));
}

} // namespace
