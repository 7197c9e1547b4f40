/*
 * Judges made-up readings of media files, so that no real file or program is needed. The first
 * test hands judge_media a reading, the first bytes and the progress, and compares the stop
 * reason; the second asks judge_conversion whether a made file still has the streams of its
 * source. The last one lets gravest_fault choose among several faults of one record, whose
 * progress is changed step by step, so its later lines rest on the earlier ones.
 */
#include "engine/item/media_check.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(MediaCheck, OnlyWhatWasChosenIsComplete)
{
    const MediaStream picture{.kind = u"video"_s, .width = 8};
    const MediaStream sound{.kind = u"audio"_s, .channels = 2};
    const MediaStream cover{.kind = u"video"_s, .width = 8, .is_cover = true};
    const MediaReading film{.container = u"mov"_s, .streams = {picture, sound}};
    const MediaReading silent{.container = u"mov"_s, .streams = {picture}};
    const MediaReading song{.container = u"mp3"_s, .streams = {cover, sound}};
    const MediaReading cut{.container = u"mov"_s, .breaks_off = true, .streams = {picture, sound}};
    const MediaReading preview{.container = u"mp3"_s, .breaks_off = true, .streams = {sound}};
    // Has the very same stream as the silent film, so that the container is all that can tell a
    // picture from a film.
    const MediaReading image{.container = u"png_pipe"_s, .streams = {picture}};
    // The length is given because the text begins with zero bytes, at the first of which
    // QByteArray would otherwise stop and stay empty.
    const QByteArray data("\0\0\0 ftypisom", 12);
    const TStreamState wants_both{{}, {.acodec = u"mp4a"_s, .vcodec = u"avc1"_s}};
    const TStreamState wants_sound{{}, {.acodec = u"mp3"_s, .vcodec = u"none"_s}};
    const TStreamState unknown;

    struct Case {
        const char *name;
        std::optional<MediaReading> reading;
        QByteArray start;
        TStreamState chosen;
        eydl_download_stop_reason reason;
    };
    // With a reading, the streams are held against the choice: the song's only video stream is a
    // cover, which is enough for wants_sound but ydsr_incomplete for wants_both. Without a reading
    // the first bytes decide: an ftyp head means a file that lacks its end, a page or JSON means
    // ydsr_auth_error, and anything else, such as "PK", is ydsr_no_av_content.
    const Case cases[] = {
        {"a film", film, data, wants_both, ydsr_ended_without_error},
        {"a song with a cover", song, data, wants_sound, ydsr_ended_without_error},
        {"a silent film of which the page said nothing", silent, data, unknown, ydsr_ended_without_error},
        {"no sound", silent, data, wants_both, ydsr_incomplete},
        {"a cover in place of the picture", song, data, wants_both, ydsr_incomplete},
        {"a picture in place of a film", image, data, unknown, ydsr_incomplete},
        {"no end", cut, data, wants_both, ydsr_incomplete},
        {"a preview with the head of the whole song", preview, data, wants_sound, ydsr_ended_without_error},
        {"no end, where the index is", std::nullopt, data, wants_both, ydsr_incomplete},
        {"no media", std::nullopt, "PK", wants_both, ydsr_no_av_content},
        {"a page", std::nullopt, "\n<!DOCTYPE html><title>Log in", wants_both, ydsr_auth_error},
        {"a refusal for programs", std::nullopt, R"({"error": "login"})", wants_both, ydsr_auth_error},
    };
    for (const Case &test : cases) {
        TProgressBloc progress;
        progress.streams = {test.chosen};
        EXPECT_EQ(judge_media(test.reading, test.start, progress).reason, test.reason) << test.name;
    }
    // The reading that was incomplete in the table passes once the working file is itself named as
    // an image, even with no first bytes to look at.
    TProgressBloc chosen_image;
    chosen_image.workfile_path = u"/work/1f.gif"_s;
    EXPECT_EQ(judge_media(image, {}, chosen_image).reason, ydsr_ended_without_error);
    TProgressBloc recording;
    recording.live_stream = true;
    EXPECT_EQ(judge_media(cut, data, recording).reason, ydsr_ended_without_error) << "it can't be had again";
}

TEST(MediaCheck, AConversionHasWhatItWasMadeOf)
{
    const MediaStream picture{.kind = u"video"_s, .codec = u"h264"_s};
    const MediaStream unknown{.kind = u"video"_s};
    const MediaStream sound{.kind = u"audio"_s, .codec = u"aac"_s};
    const auto is_good = [&](const std::optional<MediaReading> &made, bool is_music = false) {
        // The source always has picture and sound; a conversion to music may drop the picture, any
        // other may not. A video stream without a codec doesn't count as the picture.
        const StepResult result = judge_conversion(made, {.streams = {picture, sound}}, is_music);
        return result.event == ItemEvent::run_succeeded;
    };
    EXPECT_TRUE(is_good(MediaReading{.streams = {picture, sound}}));
    EXPECT_FALSE(is_good(MediaReading{.streams = {unknown, sound}}));
    EXPECT_FALSE(is_good(MediaReading{.streams = {picture}}));
    EXPECT_FALSE(is_good(std::nullopt));
    EXPECT_TRUE(is_good(MediaReading{.streams = {sound}}, true));
}

TEST(MediaCheck, OfWhatACompleteFileLacksTheGravestIsTold)
{
    const auto fault = [](double length, double told, const TProgressBloc &progress = {}) {
        ItemRecord record{.progress = progress};
        record.information.duration = told;
        // Starts from what the progress has already learned, so that the film's streams further
        // down stay in the reading when its length is set.
        MediaReading reading = progress.work_files.reading();
        reading.duration = length;
        record.progress.work_files.learn(reading);
        return gravest_fault(record);
    };
    using enum MediaFault;
    // Of 2700 seconds 2580 are missing here, but only 50 in the next line. 3 of 8 seconds lacks
    // more than half, yet just 5 seconds, and passes. A length of 0 on either side is unknown and
    // can't be compared.
    EXPECT_EQ(fault(120, 2700), shortened);
    EXPECT_EQ(fault(2650, 2700), none);
    EXPECT_EQ(fault(3, 8), none);
    EXPECT_EQ(fault(120, 0), none) << "the page doesn't tell";
    EXPECT_EQ(fault(0, 2700), none) << "the file doesn't";

    TProgressBloc with_gaps;
    // Lost pieces alone are enough: the page tells no length here.
    with_gaps.work_files.lose(2);
    EXPECT_EQ(fault(2700, 0, with_gaps), shortened);

    TProgressBloc film{.subtitles = {{.is_selected = true, .extension = u"ttml"_s}}};
    film.work_files.learn({.container = u"mp4"_s, .streams = {{.kind = u"video"_s, .codec = u"h264"_s}}});
    EXPECT_EQ(fault(2700, 2700, film), omits_subtitles);
    // From this origin the missing sound counts as well, and outranks the subtitles, which are
    // still selected and still missing. A shortened film outranks both.
    film.request.origin = request_origin_radar;
    EXPECT_EQ(fault(2700, 2700, film), silent);
    EXPECT_EQ(fault(120, 2700, film), shortened);
    film.live_stream = true; // which has no length to compare with
    EXPECT_EQ(fault(120, 2700, film), silent);
    // A lost stream is graver than the missing sound, and is told of a live stream too.
    film.work_files.lose_stream();
    EXPECT_EQ(fault(120, 2700, film), broke_off);
}

} // namespace
