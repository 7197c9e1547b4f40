#include "engine/commands/ydl_command.h"

#include "core/paths/path_parts.h"
#include "engine/commands/sound_language.h"
#include "engine/model/format_selection.h"
#include "engine/model/sent_file.h"

#include <QJsonObject>
#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct LoginParameter {
    ECredentialType type;
    QLatin1StringView name;
    QString TCredential::*value;
};
using enum ECredentialType;
constexpr LoginParameter login_parameter_table[] = {
    {ct_videopass, "videopassword"_L1, &TCredential::videopass},
    {ct_username_password, "username"_L1, &TCredential::username},
    {ct_username_password, "password"_L1, &TCredential::password},
    {ct_client_certificate, "client_certificate"_L1, &TCredential::client_cert_pem},
    {ct_client_certificate, "client_certificate_key"_L1, &TCredential::client_cert_pk},
    {ct_client_certificate, "client_certificate_password"_L1, &TCredential::client_cert_pw},
    {ct_twofactor, "twofactor"_L1, &TCredential::twofactor},
    {ct_ap_mso, "ap_mso"_L1, &TCredential::ap_mso},
    {ct_ap_mso, "ap_username"_L1, &TCredential::ap_username},
    {ct_ap_mso, "ap_password"_L1, &TCredential::ap_password},
    {ct_netrc, "netrc_location"_L1, &TCredential::netrc_location},
    {ct_netrc, "netrc_cmd"_L1, &TCredential::netrc_command},
};

QStringList cookie_arguments(const TCredential &credential)
{
    if (!credential.cookies_file.isEmpty())
        return {u"--cookies="_s + credential.cookies_file};
    const QString &browser = credential.cookies_browser;
    if (credential.credential_type != ct_cookies_from_browser || browser.isEmpty())
        return {};
    const QString &folder = credential.browser_data_dir;
    return {u"--cookies-from-browser="_s + browser + (folder.isEmpty() ? folder : u':' + folder)};
}

QStringList header_arguments(const YdlRequest &ydl)
{
    QStringList lines = header_lines(harmless_headers(ydl.request.headers));
    if (!ydl.referer.isEmpty())
        lines += u"Referer:"_s + ydl.referer;
    if (!ydl.user_agent.isEmpty())
        lines += u"User-Agent:"_s + ydl.user_agent;
    for (QString &line : lines)
        line.prepend("--add-headers="_L1);
    return lines;
}

QStringList no_handover_arguments(const EngineAbilities &abilities)
{
    // No option keeps it from ffmpeg, but no program can be started with a null byte among its arguments.
    QStringList arguments{u"--downloader-args=ffmpeg_i:\0"_s};
    if (abilities.ydl_knows(u"--break-match-filters"_s)) // these go to rtmpdump or to a player
        arguments += u"--break-match-filters=protocol!~=?'rtmp|rtsp|mms'"_s;
    return arguments;
}

// The file is read as a shell reads its words.
QString quoted(QString argument)
{
    return u'\'' + argument.replace(u'\'', uR"('"'"')"_s) + u'\'';
}

QStringList common_arguments(const YdlRequest &ydl)
{
    QStringList arguments{u"--ignore-config"_s};
    if (!ydl.private_config.isEmpty())
        arguments << u"--config-locations"_s << ydl.private_config;
    return arguments + ydl.extra_params;
}

// Any address, even one that looks like an option. A secret one stands in the private file.
QStringList address(const TFullRequest &request)
{
    return has_secret_address(request) ? QStringList() : QStringList{u"--"_s, request.url};
}

// A plain id could be one of yt-dlp's words for formats, like "mp4". Some are numbers, which may mean another
// format by now.
QString format_by_id(const Tydl_stream_spec &stream)
{
    static const QRegularExpression special(uR"((["\\]))"_s);
    const QString format =
        uR"(b*[format_id="%1"])"_s.arg(QString(stream.format_id).replace(special, uR"(\\1)"_s));
    return stream.height > 0 ? format + u"[height=%1]"_s.arg(stream.height) : format;
}

// What is taken where the page no longer has the chosen ones: the nearest height. If yt-dlp sorted by it, all
// would get other numbers.
QString other_formats(const Tydl_stream_spec &chosen)
{
    if (!stream_has_video(chosen) && stream_has_audio(chosen))
        return u"/ba/b"_s;
    return chosen.height > 0 ? u"/bv*[height<=?%1]+ba/b[height<=?%1]/wv*+ba/w"_s.arg(chosen.height)
                             : u"/bv*+ba/b"_s;
}

QStringList format_arguments(const QList<Tydl_stream_spec> &streams, bool only_these = false)
{
    if (streams.isEmpty())
        return {};
    QStringList ids;
    for (const Tydl_stream_spec &stream : streams)
        ids += format_by_id(stream);
    return {u"-f"_s, ids.join(u'+') + (only_these ? QString() : other_formats(streams.first()))};
}

// A short outage is waited out. A piece that stays away ends the run, but no recording, which can't wait.
QStringList outage_arguments(const YdlDownload &download, const Tydl_meta_information &information,
                             const TProgressBloc &progress)
{
    if (information.is_live)
        return {};
    QStringList arguments{u"--no-skip-unavailable-fragments"_s, u"--keep-fragments"_s}; // see stream_pieces.h
    arguments << (reconnects(information, progress) ? u"--retries=4"_s : u"--retries=0"_s);
    // 15 seconds, and as many in the download's second run.
    arguments << u"--fragment-retries=4"_s << u"--retry-sleep=http:exp=1:8"_s
              << u"--retry-sleep=fragment:exp=1:8"_s;
    if (download.limit_rate.isEmpty()) // each connection would get the whole rate
        arguments << u"--concurrent-fragments=4"_s;
    return arguments;
}

// What yt-dlp has ffmpeg join or repair. Each of its steps has options of its own.
QStringList input_arguments()
{
    QStringList arguments;
    for (const auto &step : {u"Merger"_s, u"FixupStretched"_s, u"FixupM4a"_s, u"FixupM3u8"_s,
                             u"FixupTimestamp"_s, u"FixupDuration"_s, u"FixupDuplicateMoov"_s})
        arguments << u"--postprocessor-args"_s << step + "+ffmpeg_i:"_L1 + sent_file_options().join(u' ');
    // By a list of ours: see manifests.py.
    return arguments << u"--postprocessor-args"_s
                     << "PostProcess+ffmpeg_i:"_L1 + sent_file_options().join(u' ') + ",concat"_L1;
}

// Where yt-dlp has ffmpeg write the file.
QStringList language_arguments(const QString &language)
{
    QStringList arguments;
    if (!language.isEmpty())
        for (const auto &step : {u"Merger"_s, u"FixupM3u8"_s})
            arguments << u"--postprocessor-args"_s
                      << step + "+ffmpeg_o:"_L1 + language_options(language).join(u' ');
    return arguments;
}

// The addresses of pieces may run out half-way, so each run asks for new ones. But of a page with several
// media it would get any.
bool can_use_document(const TFullRequest &request, const Tydl_meta_information &information,
                      const QList<Tydl_stream_spec> &streams)
{
    return request.playlist_index > 0 ||
           (!information.is_live && std::ranges::all_of(streams, is_plain_file));
}

// In yt-dlp's order of preference. Streams that don't fit into the first need mkv; but of an HLS sound that
// is apart yt-dlp never knows whether it fits, and MP4 holds all that comes in such pieces.
QString containers(const QString &wanted, const QList<Tydl_stream_spec> &streams)
{
    const bool fits = std::ranges::all_of(streams, [](const Tydl_stream_spec &stream) {
        return stream.ext == "mp4"_L1 && stream.protocol.startsWith("m3u8"_L1);
    });
    return wanted == "mkv"_L1 || (wanted == "mp4"_L1 && fits) ? wanted : wanted + "/mkv"_L1;
}

} // namespace

QList<Tydl_stream_spec> wanted_streams(const Tydl_meta_information &information,
                                       const TProgressBloc &progress)
{
    return GetSelectedStreams(information, progress.user_format, progress.conversion.target_container);
}

QJsonObject login_parameters(const TCredential &credential)
{
    QJsonObject parameters;
    for (const auto &[type, name, value] : login_parameter_table)
        if (const QString &text = credential.*value; type == credential.credential_type && !text.isEmpty())
            parameters[name] = text;
    if (credential.credential_type == ct_netrc)
        parameters["usenetrc"_L1] = true;
    return parameters;
}

QByteArray private_config(const YdlRequest &ydl, const EngineAbilities &abilities)
{
    QStringList arguments = cookie_arguments(ydl.request.credential) + header_arguments(ydl);
    if (ydl.handover == Handover::forbidden)
        arguments += no_handover_arguments(abilities);
    if (has_secret_address(ydl.request))
        arguments += ydl.request.url;
    if (arguments.isEmpty())
        return {};
    QString text = u"# coding: utf-8\n"_s;
    for (const QString &argument : arguments)
        text += quoted(argument) + u'\n';
    return text.toUtf8();
}

QStringList script_arguments(const EngineAbilities &abilities)
{
    QStringList arguments;
    if (!abilities.script_runner.isEmpty() && abilities.ydl_knows(u"--js-runtimes"_s))
        arguments += "--js-runtimes=quickjs:"_L1 + abilities.script_runner;
    // What finds the solution there comes from yt-dlp's own project, which has built in what it must hash to.
    if (abilities.ydl_knows(u"--remote-components"_s))
        arguments += u"--remote-components=ejs:github"_s;
    return arguments;
}

bool tells_of_handover(QStringView message)
{
    return message.endsWith("embedded null byte"_L1) || message.contains("does not pass filter"_L1);
}

bool is_plain_file(const Tydl_stream_spec &stream)
{
    return stream.protocol == "http"_L1 || stream.protocol == "https"_L1;
}

bool reconnects(const Tydl_meta_information &information, const TProgressBloc &progress)
{
    const QList<Tydl_stream_spec> streams = wanted_streams(information, progress);
    return !streams.isEmpty() && std::ranges::none_of(streams, is_plain_file);
}

bool tells_of_missing_format(QStringView message)
{
    return message.contains("Requested format is not available"_L1);
}

QStringList info_arguments(const YdlRequest &ydl, eMetainfoType type)
{
    QStringList arguments = common_arguments(ydl);
    // The entries of a playlist are asked for one by one, when they are wanted.
    arguments << u"--dump-single-json"_s << u"--flat-playlist"_s
              << (type == metainfo_playlist ? u"--yes-playlist"_s : u"--no-playlist"_s);
    if (type == metainfo_autosub_infos)
        arguments << u"--write-auto-subs"_s;
    return arguments + address(ydl.request);
}

QStringList download_arguments(const YdlRequest &ydl, const YdlDownload &download,
                               const Tydl_meta_information &information, const TProgressBloc &progress,
                               const EngineAbilities &abilities)
{
    const QList<Tydl_stream_spec> streams = wanted_streams(information, progress);
    const QString &workfile = progress.workfile_path;
    const QString extension = TPath::ExtractExtension(workfile, TPath::Dot::Last);

    // After a stream that fails, yt-dlp would fetch the next one.
    QStringList arguments =
        common_arguments(ydl) + QStringList{u"--no-playlist"_s} + format_arguments(streams, download.goes_on);
    arguments << u"--abort-on-error"_s << u"--no-mtime"_s << u"--newline"_s << u"-o"_s
              << workfile.chopped(extension.size()).replace(u'%', u"%%"_s) + ".%(ext)s"_L1;
    if (!download.ffmpeg.isEmpty())
        arguments << u"--ffmpeg-location"_s << download.ffmpeg;
    if (streams.size() > 1)
        arguments << u"--merge-output-format"_s << containers(extension.mid(1), streams);
    if (!download.limit_rate.isEmpty())
        arguments << u"--limit-rate"_s << download.limit_rate;
    if (extension == ".unknown_video"_L1) // a current yt-dlp refuses to write what ends like "get.php"
        arguments << u"--replace-in-metadata"_s << u"video:ext"_s << u".+"_s << extension.mid(1);
    // Unasked, yt-dlp doesn't repack what an earlier run has left unpacked.
    arguments << u"--fixup=force"_s;
    arguments += input_arguments();
    arguments += language_arguments(chosen_language(information, progress));
    if (!download.name_file.isEmpty())
        arguments << u"--print-to-file"_s << u"after_move:filepath"_s << download.name_file;
    arguments += outage_arguments(download, information, progress);
    // By itself yt-dlp takes one stream after the other, and the first of a recording never ends. What it has
    // ffmpeg write may be MPEG-TS, whatever the name.
    if (information.is_live && streams.size() > 1)
        arguments << u"--downloader=ffmpeg"_s << u"--downloader-args=ffmpeg_o:-f matroska"_s;
    arguments += ydl_progress_template(abilities.ydl_knows(u"--progress-delta"_s));
    if (!download.info_json.isEmpty() && can_use_document(ydl.request, information, streams))
        return arguments << u"--load-info-json"_s << download.info_json;
    return arguments + address(ydl.request);
}

QStringList source_arguments(const YdlRequest &ydl, const QString &info_json,
                             const Tydl_meta_information &information, const TProgressBloc &progress)
{
    return common_arguments(ydl) + QStringList{u"--no-playlist"_s} +
           format_arguments(wanted_streams(information, progress)) + QStringList{u"--dump-json"_s} +
           (info_json.isEmpty() ? address(ydl.request) : QStringList{u"--load-info-json"_s, info_json});
}

QStringList mso_list_arguments()
{
    return {u"--ignore-config"_s, u"--ap-list-mso"_s};
}
