/*
 * Turns what an item knows of itself into titled groups of names and values, ready to be shown. A
 * playlist gets groups of its own through general_facts, while detail_facts tells of the chosen
 * streams, the subtitles and the extraction. The values pass through fact(), which writes a dash
 * for an empty one, so the helpers return an empty string for what isn't known. Nothing is kept
 * between calls: each call reads the item anew, and the lists can be compared with those of an
 * earlier call.
 */
#include "gui/downloads/media_facts.h"

#include "core/locale/amount_text.h"
#include "core/locale/translation.h"
#include "core/paths/path_parts.h"
#include "core/text/addresses.h"
#include "engine/item/item_names.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

using Kind = MediaFact::Kind;

MediaFact fact(const QString &name, const QString &value, Kind kind = Kind::line)
{
    // The kind is dropped along with the missing value, so a dash is a plain line and never passes
    // for a link or a file.
    if (value.isEmpty())
        return {name, u"-"_s};
    // Only web addresses go through without_login, so a link built without this kind would be
    // shown as it came.
    return {name, kind == Kind::web_address ? without_login(value) : value, kind};
}

// "20240131" as yt-dlp has it.
QString date_text(const QString &date)
{
    // "20240131" becomes "2024/01/31". Text of another length is passed on as it is, so an empty
    // date stays empty and ends as a dash.
    return date.size() == 8 ? date.first(4) + u'/' + date.sliced(4, 2) + u'/' + date.sliced(6) : date;
}

QString size_text(qint64 bytes)
{
    // Zero and negative sizes count as unknown. The divisor is 1048576, so 5242880 bytes give 5.
    return bytes < 1 ? QString() : translate_fmt(u"%f Mo"_s, {double(bytes) / (1 << 20)});
}

QString audio_bitrate(const Tydl_stream_spec &audio)
{
    // The audio rate comes first, if it is at least 1. The total rate stands in for it only where
    // the stream isn't audio and video in one, as it would count the video too. With abr 0 and tbr
    // 128, an audio stream gives 128.0.
    if (audio.abr >= 1)
        return translate_fmt(u"%d Kpbs"_s, {audio.abr});
    if (audio.tbr > 0 && !stream_has_audio_video(audio))
        return translate_fmt(u"%.1f Kpbs"_s, {audio.tbr});
    return {};
}

// A playlist is no file. Its titles arrive in a folder.
QString playlist_folder(const Tvideo_downloader &item)
{
    // The first title that has a path decides, and the others aren't looked at. From
    // "/v/List/a.mkv" comes "/v/List". Until a title has one, the playlist's own path is used.
    for (const Tvideo_downloader *title : item.list_children())
        if (!title->final_path().isEmpty())
            return QFileInfo(title->final_path()).path();
    return item.final_path();
}

QList<MediaFacts> playlist_facts(const Tvideo_downloader &item)
{
    const Tydl_meta_information &page = item.metainfo();
    // The sum covers the titles that list_wanted(true) returns, not all children, so it fits the
    // first number of the item count below.
    double duration = 0;
    for (const Tvideo_downloader *title : item.list_wanted(true))
        duration += title->metainfo().duration;
    // With 3 wanted titles out of 10 entries the count reads "3/10".
    return {
        {translate(u"OUTPUT"_s),
         {fact(translate(u"Number of items"_s), u"%1/%2"_s.arg(item.wanted_count()).arg(item.entry_count())),
          fact(translate(u"Playlist duration:"_s), clock_time(duration))}},
        {translate(u"SOURCE"_s),
         {fact(translate(u"Original Title"_s), page.title),
          fact(translate(u"Link:"_s), page.webpage_url, Kind::web_address),
          fact(translate(u"Uploader:"_s), page.uploader),
          fact(translate(u"Upload Date:"_s), date_text(page.upload_date)),
          fact(translate(u"Licence:"_s), page.license)}},
        {translate(u"STORAGE"_s), {fact(translate(u"Final path:"_s), playlist_folder(item), Kind::file)}},
    };
}

} // namespace

QString shown_title(const Tvideo_downloader &item)
{
    const QString name = item.title();
    // A name equal to the one made from the page's title is not the user's own, so the title
    // itself can be shown in its place.
    if (const Tydl_meta_information &page = item.metainfo();
        !page.title.isEmpty() && name == name_from_page(page))
        return page.title;
    // The same test for the title in the playlist. It is put in an otherwise empty record because
    // name_from_page takes a whole one. Without an entry it stays empty, and the item's name is
    // returned.
    Tydl_meta_information listed;
    listed.title = item.entry() ? item.entry()->title : QString();
    return !listed.title.isEmpty() && name == name_from_page(listed) ? listed.title : name;
}

QList<MediaFacts> general_facts(const Tvideo_downloader &item)
{
    if (item.is_playlist())
        return playlist_facts(item);
    const Tydl_meta_information &page = item.metainfo();
    const QString path = item.final_path();
    // The format is the extension of the final path without its dot: "clip.mkv" gives "mkv". A
    // path without an extension gives an empty string, and so a dash.
    return {
        {translate(u"SOURCE"_s),
         {fact(translate(u"Title:"_s), page.fulltitle.isEmpty() ? page.title : page.fulltitle),
          fact(translate(u"Link:"_s), item.url(), Kind::web_address),
          fact(translate(u"Uploader:"_s), page.uploader),
          fact(translate(u"Upload Date:"_s), date_text(page.upload_date)),
          fact(translate(u"Duration:"_s), clock_time(page.duration)),
          fact(translate(u"Size:"_s), size_text(item.media_size())),
          fact(translate(u"Format:"_s), TPath::ExtractExtension(path, TPath::Dot::Last).mid(1)),
          fact(translate(u"Licence:"_s), page.license),
          fact(translate(u"Description:"_s), page.description, Kind::long_text)}},
        {translate(u"STORAGE"_s), {fact(translate(u"Final path:"_s), path, Kind::file)}},
    };
}

QList<MediaFacts> detail_facts(const Tvideo_downloader &item)
{
    const TProgressBloc progress = item.progress();
    const std::optional<Tydl_stream_spec> chosen_video = item.selected_video_stream();
    const std::optional<Tydl_stream_spec> chosen_audio = item.selected_audio_stream();
    // Where no stream is chosen, an empty record takes its place, so the fields below can be read
    // without a test at each.
    const Tydl_stream_spec video = chosen_video.value_or(Tydl_stream_spec());
    const Tydl_stream_spec audio = chosen_audio.value_or(Tydl_stream_spec());
    // This one needs the test, since numbers put into a text never leave it empty and the dash
    // would not appear. A chosen stream of 1920 by 1080 gives "1920x1080 (Width: 1920, Height:
    // 1080)".
    const QString resolution = chosen_video
                                   ? translate_fmt(u"%dx%d (Width: %d, Height: %d)"_s,
                                                   {video.width, video.height, video.width, video.height})
                                   : QString();
    // Rates are turned into text only when they hold something. A bare number would show 0 instead
    // of the dash.
    QList<MediaFacts> groups = {
        {translate(u"VIDEO"_s),
         {fact(translate(u"Format:"_s), video._format), fact(translate(u"Codec:"_s), video.vcodec),
          fact(translate(u"Resolution:"_s), resolution),
          fact(translate(u"Bitrate:"_s), video.vbr < 1 ? QString() : QString::number(video.vbr)),
          fact(translate(u"Frame rate:"_s), video.fps > 0 ? QString::number(video.fps) : QString())}},
        {translate(u"AUDIO"_s),
         {fact(translate(u"Format:"_s), audio._format), fact(translate(u"Codec:"_s), audio.acodec),
          fact(translate(u"Bitrate:"_s), audio_bitrate(audio))}},
    };
    // Each subtitle file has a group of its own, counted from 0. The number of groups therefore
    // varies: two subtitles make five groups with video, audio and extraction.
    for (qsizetype i = 0; i < progress.subtitles.size(); ++i) {
        const TSubtitleFile &subtitle = progress.subtitles[i];
        groups += {translate_fmt(u"SUBTITLE #%d"_s, {i}),
                   {fact(translate(u"Codec:"_s), subtitle.extension),
                    fact(translate(u"Language:"_s), subtitle.lang_code),
                    fact(translate(u"Automatic:"_s),
                         subtitle.is_automatic ? translate(u"YES"_s) : translate(u"NO"_s))}};
    }
    groups += {translate(u"EXTRACTION"_s),
               {fact(translate(u"Extractor name:"_s), item.metainfo().extractor),
                fact(translate(u"Temporary file:"_s), progress.workfile_path),
                fact(translate(u"Stream(s):"_s), item.format())}};
    return groups;
}
