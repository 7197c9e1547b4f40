/*
 * Decides whether a live stream can go to ffmpeg, and describes as StreamSource what ffmpeg is to
 * fetch. check_live() comes first: where it sets direct_ffmpeg, live_sources() can build the list
 * from the page's information, else read_sources() builds it from the JSON that yt-dlp prints.
 * Both collect the manifest addresses in a second list, in step with the sources, and pass the two
 * through with_clocks().
 */
#include "engine/commands/stream_source.h"

#include "core/log/secrets.h"
#include "engine/commands/sound_language.h"
#include "engine/commands/ydl_command.h"
#include "engine/model/credential.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr auto dash = "http_dash_segments"_L1;

// Both must fit: the scheme of the address and yt-dlp's name for the protocol, which may be empty.
bool is_of_the_web(const QString &address, const QString &protocol)
{
    constexpr QLatin1StringView protocols[] = {""_L1,     "http"_L1,        "https"_L1,
                                               "m3u8"_L1, "m3u8_native"_L1, dash};
    const QString scheme = QUrl(address).scheme();
    return (scheme == "http"_L1 || scheme == "https"_L1) && std::ranges::count(protocols, protocol) > 0;
}

bool is_for_ffmpeg(const Tydl_stream_spec &stream)
{
    return is_of_the_web(stream.url, stream.protocol) && stream.format_note != "folder_mode"_L1 &&
           stream.format_note != "ydl_override"_L1;
}

QString lines_of(const QJsonObject &headers)
{
    QString text;
    for (auto header = headers.begin(); header != headers.end(); ++header)
        text += header.key() + ": "_L1 + header.value().toString() + "\r\n"_L1;
    return text;
}

QString headers_of(const Tydl_stream_spec &stream)
{
    return lines_of(QJsonDocument::fromJson(stream.http_headers.toUtf8()).object());
}

// Times are in seconds: a start of 10 and an end of 25.5 give "-ss 10.000 -t 15.500". A missing
// key reads as 0, so a page without a section gives no options.
QStringList section_options(const QJsonObject &page)
{
    const auto seconds = [](double time) { return QString::number(time, 'f', 3); };
    QStringList options;
    const double start = page["section_start"_L1].toDouble();
    if (start > 0)
        options << u"-ss"_s << seconds(start);
    if (const double end = page["section_end"_L1].toDouble(); end > start)
        options << u"-t"_s << seconds(end - start);
    return options;
}

// The first source never gets the mark, as it is what the others are compared with; empty manifest
// addresses don't count as equal.
QList<StreamSource> with_clocks(QList<StreamSource> sources, const QStringList &manifests)
{
    for (qsizetype index = 1; index < sources.size(); ++index)
        sources[index].has_clock_of_first =
            !manifests[index].isEmpty() && manifests[index] == manifests.first();
    return sources;
}

} // namespace

LiveCheck check_live(const Tydl_meta_information &information, const TProgressBloc &progress,
                     const TCredential &credential)
{
    const QList<Tydl_stream_spec> streams = wanted_streams(information, progress);
    // Without a stream to record, even a live page counts as not live.
    if (!information.is_live || streams.isEmpty())
        return {};
    // One stream that ffmpeg can't take leaves them all to yt-dlp.
    if (!std::ranges::all_of(streams, is_for_ffmpeg))
        return {.is_live = true};
    // The document keeps no secrets, and no numbers of tracks.
    const bool has_secrets = have_auth(credential) || has_secret(progress.request.headers);
    const bool tells_all = std::ranges::none_of(streams, [](const Tydl_stream_spec &stream) {
        return stream.protocol == dash || has_secret(headers_of(stream));
    });
    return {.is_live = true,
            .by_ffmpeg = true,
            .direct_ffmpeg = tells_all && !has_secrets && information.extractor != "youtube"_L1};
}

QList<StreamSource> live_sources(const Tydl_meta_information &information, const TProgressBloc &progress)
{
    QList<StreamSource> sources;
    QStringList manifests;
    for (const Tydl_stream_spec &stream : wanted_streams(information, progress)) {
        sources += {stream.url, headers_of(stream), file_language(stream_language(stream))};
        manifests += stream.manifest_url;
    }
    return with_clocks(sources, manifests);
}

QList<StreamSource> read_sources(const QByteArray &document)
{
    const QJsonObject page = QJsonDocument::fromJson(document).object();
    QList<StreamSource> sources;
    QStringList manifests;
    // Without "requested_formats" the page itself is the single format. A document that can't be
    // parsed comes through here too, with an empty address, and so ends as an empty list.
    for (const QJsonValue format : page["requested_formats"_L1].toArray(QJsonArray{page})) {
        StreamSource source{format["url"_L1].toString(), lines_of(format["http_headers"_L1].toObject()),
                            file_language(format["language"_L1].toString())};
        const QString protocol = format["protocol"_L1].toString();
        if (!is_of_the_web(source.url, protocol))
            return {};
        // Elsewhere it stays -1, by which web_input() knows to send no number.
        if (protocol == dash)
            source.dash_track = format["manifest_stream_number"_L1].toInt();
        source.is_in_pieces = protocol == dash || protocol.startsWith("m3u8"_L1);
        // Each source gets the same section, so copy_arguments() can take it from the first.
        source.section = section_options(page);
        source.options = format["downloader_options"_L1]["ffmpeg_args"_L1].toVariant().toStringList();
        sources += source;
        manifests += format["manifest_url"_L1].toString();
    }
    return with_clocks(sources, manifests);
}
