/*
 * Checks how download states are grouped and named, and how the list of TV providers that yt-dlp
 * prints is parsed and sorted.
 */
#include "engine/model/download_state.h"
#include "engine/model/target_container.h"
#include "engine/model/tv_providers.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

// Runs the predicate over all states from 0 to yst_done and lists the numbers that pass, each
// followed by a space. One string then shows both missing and surplus states.
QString states_that(bool (*predicate)(eydl_state))
{
    QString all;
    for (int state = 0; state <= int(yst_done); ++state)
        if (predicate(eydl_state(state)))
            all += u"%1 "_s.arg(state);
    return all;
}

// The groups overlap: 11 is an error and part of the download, 13 is queued, temporary and part of
// postprocessing. States 0 and 12 are in no group. The numbers are written out, so inserting a
// state shifts them.
TEST(DownloadState, IsGroupedByWhatItMeans)
{
    EXPECT_EQ(states_that(in_error_state), u"1 2 3 4 11 16 "_s);
    EXPECT_EQ(states_that(in_queue_state), u"5 8 13 "_s);
    EXPECT_EQ(states_that(in_temporary_state), u"5 6 8 9 13 14 18 "_s);
    EXPECT_EQ(states_that(in_info), u"3 4 5 6 7 "_s);
    EXPECT_EQ(states_that(in_download), u"8 9 10 11 "_s);
    EXPECT_EQ(states_that(in_postprocess), u"13 14 15 16 17 "_s);
    EXPECT_EQ(states_that(in_finish), u"18 19 "_s);
}

TEST(DownloadState, HasANameForLogs)
{
    EXPECT_EQ(ydl_state_name(yst_info_fetching), u"info fetch"_s);
    EXPECT_EQ(ydl_state_name(yst_done), u"done"_s);
    // yst_done is 19, so 20 is the first number without a name.
    EXPECT_EQ(ydl_state_name(eydl_state(20)), u"unknown ydl state (20)"_s);
}

TEST(TvProviders, AreReadFromWhatYtDlpPrints)
{
    const QString output = u"Supported TV Providers:\n"
                           "mso               mso name\n"
                           "DTV               DIRECTV\n"
                           "ATT               AT&T U-verse\n"
                           "mso030            Cable America\n"
                           "odd\n"_s;
    // The two heading lines and "odd", which has no second column, give no provider.
    const auto ids = [&](EMSOSortStyle style) {
        QStringList all;
        for (const TMSO &provider : parse_mso_list(output, style))
            all += provider.mso_id;
        return all;
    };
    EXPECT_THAT(ids(EMSOSortStyle::sort_none), ElementsAre(u"DTV"_s, u"ATT"_s, u"mso030"_s));
    EXPECT_THAT(ids(EMSOSortStyle::sort_by_name), ElementsAre(u"ATT"_s, u"mso030"_s, u"DTV"_s));
    EXPECT_THAT(ids(EMSOSortStyle::sort_by_id), ElementsAre(u"ATT"_s, u"DTV"_s, u"mso030"_s));
    // Only the first gap separates the columns, so a name keeps its own spaces.
    EXPECT_EQ(parse_mso_list(output, EMSOSortStyle::sort_none)[1].mso_name, u"AT&T U-verse"_s);
}

} // namespace
