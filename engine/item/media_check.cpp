#include "engine/item/media_check.h"

#include "core/locale/translation.h"
#include "engine/item/work_state.h"
#include "engine/model/first_bytes.h"

#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

StepResult failure(eydl_download_stop_reason reason, const QString &text)
{
    return {ItemEvent::run_failed, reason, {text}};
}

// A site that wants no foreign links may send one in place of the film.
bool is_mere_image(const MediaReading &reading, const TProgressBloc &progress)
{
    static const QStringList images{u"gif"_s, u"jpg"_s, u"jpeg"_s, u"png"_s, u"webp"_s};
    return reading.is_image() && !images.contains(QFileInfo(progress.workfile_path).suffix());
}

// A site may give no more than a preview.
bool is_shortened(double length, double told)
{
    constexpr double worth_telling = 10; // seconds: pages round, and count what is around the film
    return length > 0 && length < std::min(told * 0.9, told - worth_telling);
}

} // namespace

StepResult web_page_failure()
{
    return failure(ydsr_auth_error,
                   translatable(u"The site has sent a web page in place of the media. Mostly that means "
                                "that it wants a login, or that a session has run out."_s));
}

StepResult no_media_failure()
{
    return failure(ydsr_no_av_content, translatable(u"What the site has sent is no video or audio."_s));
}

bool breaks_off(const std::optional<MediaReading> &reading, const QByteArray &start,
                const TProgressBloc &progress)
{
    if (progress.live_stream) // it can't be had again
        return false;
    if (!reading)
        return is_mp4(start);
    // Whoever cuts a piece out of another file may leave the length of that in its head, as with music.
    const bool has_own_length = reading->is_in(u"mov") || reading->is_in(u"matroska") ||
                                reading->is_in(u"flac") || reading->is_in(u"tta");
    return has_own_length && reading->breaks_off;
}

StepResult judge_media(const std::optional<MediaReading> &reading, const QByteArray &start,
                       const TProgressBloc &progress)
{
    if (is_web_page(start))
        return web_page_failure();
    if (breaks_off(reading, start, progress))
        return failure(ydsr_incomplete, translatable(u"The file breaks off before its end."_s));
    if (!reading || (!reading->picture() && !reading->sound()))
        return no_media_failure();
    if (progress.live_stream)
        return {};
    if (is_mere_image(*reading, progress))
        return failure(ydsr_incomplete, translatable(u"The site has sent a picture in place of the film."_s));
    const auto is_chosen = [&](bool TStreamState::*has_it) {
        return std::ranges::any_of(progress.streams, has_it);
    };
    if (is_chosen(&TStreamState::have_video) && !reading->picture())
        return failure(ydsr_incomplete, translatable(u"The file has no picture, though one was chosen."_s));
    if (is_chosen(&TStreamState::have_audio) && !reading->sound())
        return failure(ydsr_incomplete, translatable(u"The file has no sound, though one was chosen."_s));
    return {};
}

StepResult judge_conversion(const std::optional<MediaReading> &made, const MediaReading &source,
                            bool is_music)
{
    const auto lacks = [&](bool (MediaStream::*is_kind)() const) {
        return std::ranges::any_of(source.streams, is_kind) &&
               (!made || std::ranges::none_of(made->streams, is_kind));
    };
    if (!made || lacks(&MediaStream::is_sound) || (!is_music && lacks(&MediaStream::is_picture)))
        return failure(ydsr_generic_error, translatable(u"The converted file can't be played."_s));
    return {};
}

double missing_end(const MediaReading &reading, const QByteArray &start, const ItemRecord &record)
{
    // Whoever cuts a piece out of another file may leave the head as it was.
    const bool is_all = reading.size == record.progress.streams.value(0).served_size;
    if (is_all || record.information.duration > 0)
        return 0;
    const double told = std::max(reading.told_duration, told_length(start));
    return falls_short(reading.duration, told) ? told - reading.duration : 0;
}

MediaFault gravest_fault(const ItemRecord &record)
{
    const TProgressBloc &progress = record.progress;
    const MediaReading &reading = progress.work_files.reading();
    if (progress.work_files.broke_off())
        return MediaFault::broke_off;
    const bool has_gaps = progress.work_files.lost() > 0;
    if (!progress.live_stream && (has_gaps || is_shortened(reading.duration, record.information.duration)))
        return MediaFault::shortened;
    if (progress.request.origin == request_origin_radar && reading.picture() && !reading.sound() &&
        !reading.is_image())
        return MediaFault::silent;
    return has_unfit_subtitles(progress) ? MediaFault::omits_subtitles : MediaFault::none;
}
