#include "engine/model/ydl_progress.h"
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

TEST(YdlReport, ReadsADownload)
{
    TYdlProgressParser report;
    ASSERT_TRUE(report.parse(u"DLP|downloading|/a.mp4|/a.mp4.part|generic|1024|NA|4096|1.5|3|2048.5|NA|NA"));
    EXPECT_TRUE(report.is_valid && report.is_download);
    EXPECT_EQ(report.status, u"downloading"_s);
    EXPECT_EQ(report.tmpfilename, u"/a.mp4.part"_s);
    EXPECT_EQ(report.processor, u"generic"_s);
    EXPECT_EQ(report.downloaded_bytes, 1024);
    EXPECT_FALSE(report.have_total_bytes);
    EXPECT_EQ(report.total_bytes_estimate, 4096);
    EXPECT_EQ(report.speed, 2048.5);
    EXPECT_FALSE(report.have_fragment_info);
    EXPECT_EQ(report.fragment_index, -1);
    EXPECT_EQ(report.fragment_count, 0);
}

TEST(YdlReport, LeavesAloneWhatItDoesNotCarry)
{
    TYdlProgressParser report;
    report.parse(u"DLP|downloading|a|b|generic|1024|4096|NA|1.5|3|2048.5|1|4");
    for (QStringView other : {u"DLP|finished|a|b|generic|9|9|9|9|9|9|1", u"dlp|finished|a|b",
                              u"[download] 9%", u"DLP|finished|a|b|c|generic|9|9|9|9|9|9|1|4", u""}) {
        EXPECT_FALSE(report.parse(other));
        EXPECT_FALSE(report.is_valid);
    }
    EXPECT_EQ(report.downloaded_bytes, 1024);

    ASSERT_TRUE(report.parse(u"PPP|started|NA|NA|Merger"));
    EXPECT_FALSE(report.is_download);
    EXPECT_EQ(report.processor, u"Merger"_s);
    EXPECT_EQ(report.downloaded_bytes, 1024);

    ASSERT_TRUE(report.parse(u"DLP|finished|a|NA|generic|NA|452447|NA|NA|NA|nan|NA|NA"));
    EXPECT_FALSE(report.have_downloaded_bytes || report.have_speed);
    EXPECT_EQ(report.downloaded_bytes, 1024);
}

TEST(YdlReport, IsStoredWithWhatItCarried)
{
    const auto stored = [](const TYdlProgressParser &report) {
        QJsonObject json;
        report.json_write(json);
        return json;
    };
    TYdlProgressParser report;
    EXPECT_TRUE(stored(report).isEmpty());
    report.parse(u"DLP|downloading|a|b|generic|1024|NA|4096|1.5|NA|2048.5|0|4");
    report.stream_index = 1;
    const QJsonObject json = stored(report);
    EXPECT_FALSE(json.contains("pg_eta"_L1));

    TYdlProgressParser read;
    read.json_read(json);
    EXPECT_EQ(stored(read), json);
    EXPECT_TRUE(read.have_fragment_info && !read.have_eta);
    EXPECT_EQ(read.downloaded_bytes, 1024);
}

TEST(YdlReport, StandsApartFromWhatFollowsOnItsLine)
{
    QStringList reports;
    for (const QString &line : QString::fromUtf8(recorded("dash_download.txt")).split(u'\n'))
        for (const QString &part : split_reports(line))
            if (part.startsWith("PPP"_L1) || part.startsWith("Deleting"_L1) || part.startsWith("[Merger]"_L1))
                reports += part.section(u' ', 0, 1);
    EXPECT_THAT(reports,
                ElementsAre(u"PPP|started|NA|NA|Merger"_s, u"[Merger] Merging"_s,
                            u"PPP|finished|NA|NA|Merger"_s, u"Deleting original"_s, u"Deleting original"_s,
                            u"PPP|started|NA|NA|MoveFiles"_s, u"PPP|finished|NA|NA|MoveFiles"_s));
    EXPECT_THAT(split_reports(u"PPP|finished|NA|NA|MoveFilesDLP|downloading|a"),
                ElementsAre(u"PPP|finished|NA|NA|MoveFiles"_s, u"DLP|downloading|a"_s));
    EXPECT_THAT(split_reports(u""), ElementsAre());
}

} // namespace
