#include "engine/diagnosis/raw_log.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Line {
    elog_source source;
    const char *line;
    elog_level level;
    const char *text;
};

// Recorded from yt-dlp 2023.03.04 and ffmpeg 5.1.
constexpr Line lines[] = {
    {source_ydl, "[info] clip: Downloading 1 format(s): mp4\n", log_level_info,
     "[info] clip: Downloading 1 format(s): mp4"},
    {source_ydl, "WARNING: [generic] Falling back on generic information extractor", log_level_warning,
     "[generic] Falling back on generic information extractor"},
    {source_ydl,
     "ERROR: [generic] None: Unable to download webpage: timed out (caused by TimeoutError('timed out')); "
     "please report this issue on  https://github.com/yt-dlp/yt-dlp/issues?q= , filling out the template.",
     log_level_error,
     "[generic] None: Unable to download webpage: timed out (caused by TimeoutError('timed out'))"},
    {source_ydl, "WARNING: The info failed to download: ERROR: unable to download video data",
     log_level_error, "The info failed to download: ERROR: unable to download video data"},
    {source_ydl, "yt-dlp: error: no such option: --progress-delta", log_level_error,
     "no such option: --progress-delta"},
    {source_ydl, "yt_dlp.utils.ExtractorError: [generic] dash: Requested format is not available.",
     log_level_error, "yt_dlp.utils.ExtractorError: [generic] dash: Requested format is not available."},
    {source_ffmpeg, "[info]     title           : Trial and Error", log_level_info,
     "    title           : Trial and Error"},
    {source_ffmpeg, "[error] Error closing file /dev/full: No space left on device", log_level_error,
     "Error closing file /dev/full: No space left on device"},
    {source_ffmpeg, "[out#0/mp4 @ 0x558027158a40] [error] Error closing file: No space left on device",
     log_level_error, "[out#0/mp4 @ 0x558027158a40] Error closing file: No space left on device"},
    {source_ffmpeg, "[fatal] Unknown encoder 'libnope'", log_level_fatal, "Unknown encoder 'libnope'"},
    // A damaged spot in the media: ffmpeg goes on.
    {source_ffmpeg, "[h264 @ 0x556bb2c34ec0] [error] Reference 4 >= 3", log_level_warning,
     "[h264 @ 0x556bb2c34ec0] Reference 4 >= 3"},
    {source_ffmpeg, "[error] Error while decoding stream #0:1: Invalid data found when processing input",
     log_level_warning, "Error while decoding stream #0:1: Invalid data found when processing input"},
    {source_ffmpeg, "x265 [info]: Main profile, Level-2 (Main tier)", log_level_info,
     "x265 [info]: Main profile, Level-2 (Main tier)"},
};

TEST(ClassifyOutputLines, EachProgramMarksItsErrorsInItsOwnWay)
{
    for (const Line &line : lines) {
        const QList<TrawLogEntry> log =
            classify_output_lines({QString::fromUtf8(line.line)}, line.source, true, yst_downloading, 12);
        ASSERT_EQ(log.size(), 1) << line.line;
        EXPECT_EQ(log.first().level, line.level) << line.line;
        EXPECT_EQ(log.first().txt, QString::fromUtf8(line.text));
    }
    EXPECT_TRUE(
        classify_output_lines({{}, u" \r\n"_s, u"[error] "_s}, source_ffmpeg, true, yst_ready, 0).isEmpty());
}

TEST(RawLog, LinesHaveAFixedWidthForTheLevel)
{
    TrawLogEntry entry{.level = log_level_warning, .timestamp = 12, .txt = u"é"_s};
    EXPECT_EQ(rawlog_entry_text(entry), u"WARNING: é"_s);
    EXPECT_EQ(rawlog_entry_line(entry), "[12][WARNING] é");
    entry.level = log_level_unspecified;
    EXPECT_EQ(rawlog_entry_text(entry), u"-------: é"_s);
}

TEST(RawLog, TheFileTellsTheWholeStoryWithoutSecrets)
{
    const QList<TrawLogEntry> log = classify_output_lines(
        {u"[debug] Request: Cookie: session=abc"_s, u"ERROR: no"_s}, source_ydl, true, yst_downloading, 7);
    const QStringList command{u"yt-dlp"_s, u"--password"_s, u"abc"_s, u"--"_s, u"https://me:abc@site/"_s};
    EXPECT_EQ(rawlog_file(command, log), R"(command line:
yt-dlp
--password
********
--
https://********@site/
raw log:
[7][INFO]    [debug] Request: Cookie:********
[7][ERROR]   no
)");
}

TEST(RawLog, IsFilteredByLevelsAndOneSource)
{
    const QList<TrawLogEntry> all{{.level = log_level_info, .source = source_ydl, .txt = u"a"_s},
                                  {.level = log_level_error, .source = source_ydl, .txt = u"b"_s},
                                  {.level = log_level_error, .source = source_ffmpeg, .txt = u"c"_s}};
    const auto texts = [&](EnumSet<elog_level> levels, EnumSet<elog_source> sources) {
        std::string found;
        for (const TrawLogEntry &entry : filter_raw_log(all, levels, sources))
            found += entry.txt.toStdString();
        return found;
    };
    EXPECT_EQ(texts({}, {}), "abc");
    EXPECT_EQ(texts({}, {source_ydl}), "ab");
    EXPECT_EQ(texts({log_level_error}, {source_ydl}), "b");
    EXPECT_EQ(texts({log_level_error}, {}), "bc");
    EXPECT_EQ(texts({}, {source_ydl, source_ffmpeg}), "");
}

} // namespace
