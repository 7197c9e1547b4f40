#include "engine/commands/ffmpeg_command.h"

#include "core/locale/international.h"
#include "core/paths/path_parts.h"
#include "engine/model/format_selection.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_tag = 1000; // the system refuses to start a program with a huge argument
constexpr std::chrono::seconds longest_kept_gap(120);

// Whatever an input refers to stays on its side: a page can't read files, a file can't call home.
QStringList web_input(const StreamSource &source, int number)
{
    QStringList options;
    if (source.dash_track >= 0)
        options << u"-headers"_s << u"%1: %2\r\n"_s.arg(QLatin1StringView(dash_input_field)).arg(number);
    return options << u"-protocol_whitelist"_s << u"http,tcp,crypto,data"_s << u"-i"_s << source.url;
}

QStringList file_input(const QString &path)
{
    return {u"-protocol_whitelist"_s, u"file"_s, u"-i"_s, path};
}

// The parts of a command line, which grow together.
struct Command {
    QStringList inputs = {};
    QStringList maps = {};
    QStringList options = {};
    int input_count = 0;

    // Gives the input's number.
    QString add_input(const QStringList &input)
    {
        inputs += input;
        return QString::number(input_count++);
    }
    void map(const QString &streams) { maps << u"-map"_s << streams; }

    QStringList arguments(const QString &output) const
    {
        // The error output gets the status lines, and each message with its level.
        return QStringList{u"-nostdin"_s, u"-y"_s, u"-hide_banner"_s, u"-loglevel"_s, u"level+info"_s} +
                   inputs + maps + options
               << output;
    }
};

QStringList video_arguments(const Tydl_meta_information &information, const TProgressBloc &progress,
                            const EngineAbilities &abilities)
{
    if (progress.conversion.target_container == tgc_remux)
        return {u"-c:v"_s, u"copy"_s};
    const QList<Tydl_stream_spec> streams = GetSelectedStreams(information, progress.user_format);
    const auto video = std::ranges::find_if(streams, stream_has_video);
    return progress.conversion.ffmpeg_videoparams(
        progress.video_codec(), video == streams.end() ? Tydl_stream_spec() : *video, abilities.encoders);
}

// The encoder for a sound that changes while it stays in a container that doesn't take the usual ones.
QString own_audio_encoder(const QString &extension, const QString &codec)
{
    constexpr std::pair<QStringView, QStringView> encoders[] = {
        {u".wav", u"pcm_s16le"}, {u".aiff", u"pcm_s16be"}, {u".ogg", u"libvorbis"}, {u".oga", u"libvorbis"},
        {u".ogv", u"libvorbis"}, {u".ac3", u"ac3"},        {u".wma", u"wmav2"},     {u".wmv", u"wmav2"},
        {u".asf", u"wmav2"},     {u".mpg", u"mp2"},        {u".mpeg", u"mp2"},      {u".vob", u"ac3"}};
    if (codec == "opus"_L1 || codec == "flac"_L1) // Ogg takes these too
        return {};
    for (const auto &[known, encoder] : encoders)
        if (extension == known)
            return encoder.toString();
    return {};
}

// loudnorm answers at 192 kHz. Mixed with a silent copy of the source, it has to come back to the source's
// rate, which most pages don't tell.
QStringList at_source_rate(QStringList arguments)
{
    const qsizetype filter = arguments.indexOf(u"-af"_s) + 1;
    if (filter > 0 && filter < arguments.size())
        arguments[filter] = u"aresample,asplit[rate][sound];[sound]aresample,%1,aresample[even];"
                            "[rate][even]amix=weights=0 1:normalize=0"_s.arg(arguments[filter]);
    return arguments;
}

QStringList audio_arguments(const TProgressBloc &progress)
{
    const TConvertBloc &conversion = progress.conversion;
    const QString codec = progress.audio_codec();
    if (conversion.target_container == tgc_mp3)
        return conversion.ffmpeg_audioparams(codec, u"mp3"_s);
    if (conversion.target_container == tgc_remux && !conversion.audio_loudness.isEmpty()) {
        const QString extension = TPath::ExtractExtension(postprocess_path(progress), TPath::Dot::Last);
        if (const QString encoder = own_audio_encoder(extension, codec); !encoder.isEmpty())
            return QStringList{u"-c:a"_s, encoder} +
                   conversion.audio_loudness.split(u' ', Qt::SkipEmptyParts);
    }
    // yt-dlp calls AAC "mp4a".
    if (conversion.audio_format == "aac"_L1 && conversion.audio_loudness.isEmpty() && mp4_takes_audio(codec))
        return {u"-c:a"_s, u"copy"_s};
    return conversion.ffmpeg_audioparams(codec);
}

void add_cover(Command &command, const QString &cover, const QString &muxer)
{
    if (cover.isEmpty())
        return;
    if (muxer == "matroska"_L1) {
        command.options << u"-attach"_s << cover << u"-metadata:s:t"_s << u"mimetype=image/png"_s
                        << u"-metadata:s:t"_s << u"filename=cover.png"_s;
    } else if (QStringList{u"mp4"_s, u"ipod"_s, u"mp3"_s}.contains(muxer)) {
        command.map(command.add_input(file_input(cover)));
        command.options << u"-c:v:0"_s << u"copy"_s << u"-tag:v:0"_s << u"0"_s << u"-disposition:v:0"_s
                        << u"attached_pic"_s;
    }
}

// Empty where the container takes none.
QString subtitle_codec(const QString &muxer)
{
    if (muxer == "matroska"_L1)
        return u"srt"_s;
    if (muxer == "webm"_L1)
        return u"webvtt"_s;
    return muxer == "mp4"_L1 || muxer == "mov"_L1 ? u"mov_text"_s : QString();
}

// Files name a language by three letters.
QString language_tag(const QString &lang_code)
{
    const TLocaleItem *locale = get_international().find_lang(lang_code, false);
    return locale ? locale->iso639_2_lang_code() : lang_code;
}

void add_subtitles(Command &command, const ConversionExtras &extras, const TProgressBloc &progress)
{
    const QString codec = subtitle_codec(progress.getConversionFormat());
    int index = 0;
    for (const TSubtitleFile &subtitle : extras.subtitles) {
        if (!can_embed(subtitle, progress))
            continue;
        command.map(command.add_input(file_input(subtitle.fq_path)));
        command.options << u"-c:s:%1"_s.arg(index) << codec << u"-metadata:s:s:%1"_s.arg(index)
                        << u"language="_s + language_tag(subtitle.lang_code);
        ++index;
    }
}

QStringList metadata(const Tydl_meta_information &information)
{
    const auto first_of = [](std::initializer_list<QString> texts) {
        const auto *found = std::ranges::find_if_not(texts, &QString::isEmpty);
        return found == texts.end() ? QString() : *found;
    };
    const std::pair<QString, QString> tags[] = {
        {u"title"_s, first_of({information.track, information.fulltitle, information.title})},
        {u"artist"_s, first_of({information.artist, information.creator, information.uploader})},
        {u"album"_s, information.album},
        {u"date"_s, first_of({information.release_date, information.upload_date})},
    };
    QStringList arguments;
    for (const auto &[name, value] : tags)
        if (!value.isEmpty())
            arguments << u"-metadata"_s << name + u'=' + value.left(longest_tag).remove(u'\0');
    return arguments;
}

} // namespace

QStringList record_arguments(const QList<StreamSource> &inputs, const TProgressBloc &progress)
{
    Command command;
    for (const StreamSource &input : inputs) {
        QStringList options;
        if (input.has_clock_of_first) // it is opened later, and may begin with a later piece
            options << u"-isync"_s << u"0"_s;
        command.map(command.add_input(options + web_input(input, command.input_count)));
    }
    command.options = {u"-dn"_s, u"-c"_s, u"copy"_s, u"-f"_s, u"matroska"_s}; // which takes no data tracks
    command.options << u"-flush_packets"_s << u"1"_s; // what it holds back is lost in a kill
    // The gap of an outage stays: closed for each input by itself, it would bring them out of step.
    if (std::ranges::any_of(inputs, &StreamSource::has_clock_of_first))
        command.options << u"-dts_delta_threshold"_s << QString::number(longest_kept_gap.count());
    return command.arguments(progress.workfile_path);
}

QStringList copy_arguments(const QList<StreamSource> &inputs, const TProgressBloc &progress)
{
    // After a seek among pieces of MP4 ffmpeg reads rubbish, so there it has to read its way to the section.
    const bool seeks = std::ranges::none_of(inputs, &StreamSource::is_in_pieces);
    Command command;
    for (const StreamSource &input : inputs) {
        // By itself it looks at 5 MB, and leaves out a sound that it has not met there.
        QStringList options = QStringList{u"-probesize"_s, u"100M"_s} + input.options;
        if (seeks)
            options += input.section;
        const QString number = command.add_input(options + web_input(input, command.input_count));
        if (inputs.size() > 1) // of a single one, which may list many qualities, ffmpeg takes the best
            command.map(number);
    }
    command.options = {u"-dn"_s, u"-sn"_s, u"-c"_s, u"copy"_s};
    if (!seeks)
        command.options += inputs.first().section;
    const QString target = copy_path(progress);
    if (target.endsWith(".m4a"_L1)) // its own muxer takes little but AAC
        command.options << u"-f"_s << u"mp4"_s;
    else if (target.endsWith(".weba"_L1)) // no muxer knows that name
        command.options << u"-f"_s << u"webm"_s;
    return command.arguments(target);
}

QString copy_path(const TProgressBloc &progress)
{
    using enum TPath::Dot;
    const QString extension = TPath::ExtractExtension(progress.workfile_path, Last);
    const bool is_known = extension != ".unknown_video"_L1;
    return TPath::ChangeExtension(progress.workfile_path, ".copy"_L1 + (is_known ? extension : u".mkv"_s),
                                  Last);
}

QStringList subtitle_arguments(const StreamSource &input, const QString &target)
{
    return web_input(input, 0) << u"-f"_s << u"webvtt"_s << target;
}

QString postprocess_path(const TProgressBloc &progress)
{
    using enum TPath::Dot;
    return TPath::ChangeExtension(TPath::PostfixFileName(progress.workfile_path, u"_postprocess", Last),
                                  TPath::ExtractExtension(progress.final_fqpath, Last), Last);
}

bool can_embed(const TSubtitleFile &subtitle, const TProgressBloc &progress)
{
    return subtitle.extension != "ttml"_L1 && !subtitle_codec(progress.getConversionFormat()).isEmpty();
}

QStringList convert_arguments(const Tydl_meta_information &information, const TProgressBloc &progress,
                              const ConversionExtras &extras, const EngineAbilities &abilities)
{
    using enum TPath::Dot;
    const QString &workfile = progress.workfile_path;
    const QString target = postprocess_path(progress);
    const QString muxer = progress.getConversionFormat();
    const bool has_video = progress.conversion.target_container != tgc_mp3;
    // Another container may not take the working file's own subtitles as they are.
    const bool keeps_subtitles =
        TPath::ExtractExtension(target, Last) == TPath::ExtractExtension(workfile, Last);

    Command command;
    const QString source = command.add_input(file_input(workfile));
    if (has_video)
        command.options += video_arguments(information, progress, abilities);
    command.options += at_source_rate(audio_arguments(progress));
    if (keeps_subtitles)
        command.options << u"-c:s"_s << u"copy"_s;

    // The number of an output stream is only known for those that come first of their kind.
    add_cover(command, extras.cover, muxer);
    if (has_video)
        command.map(source + ":V?"_L1); // pictures that move
    command.map((extras.sound.isEmpty() ? source : command.add_input(file_input(extras.sound))) + ":a?"_L1);
    add_subtitles(command, extras, progress);
    if (keeps_subtitles)
        command.map(source + ":s?"_L1);

    command.options += metadata(information);
    if (muxer == "matroska"_L1) // the others are told by the extension
        command.options << u"-f"_s << muxer;
    return command.arguments(target);
}
