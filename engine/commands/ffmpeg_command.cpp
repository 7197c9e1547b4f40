#include "engine/commands/ffmpeg_command.h"

#include "core/paths/path_parts.h"
#include "engine/commands/ffmpeg_arguments.h"
#include "engine/commands/sound_language.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr std::chrono::seconds longest_kept_gap(120);

// Whatever an input refers to stays on its side: a page can't read files, a file can't call home.
QStringList web_input(const StreamSource &source, int number)
{
    QStringList options;
    if (source.dash_track >= 0)
        options << u"-headers"_s << u"%1: %2\r\n"_s.arg(QLatin1StringView(dash_input_field)).arg(number);
    return options << u"-protocol_whitelist"_s << u"http,tcp,crypto,data"_s << u"-i"_s << source.url;
}

// Of a video without sound no page tells any.
QStringList language_of_sound(const QList<StreamSource> &inputs)
{
    const auto sound = std::ranges::find_if_not(inputs, &QString::isEmpty, &StreamSource::language);
    return sound == inputs.end() ? QStringList() : language_options(sound->language);
}

} // namespace

QStringList record_arguments(const QList<StreamSource> &inputs, const TProgressBloc &progress)
{
    FfmpegArguments command;
    for (const StreamSource &input : inputs) {
        QStringList options;
        if (input.has_clock_of_first) // it is opened later, and may begin with a later piece
            options << u"-isync"_s << u"0"_s;
        command.map(command.add_input(options + web_input(input, command.input_count)));
    }
    command.options = {u"-dn"_s, u"-c"_s, u"copy"_s, u"-f"_s, u"matroska"_s}; // which takes no data tracks
    command.options << u"-flush_packets"_s << u"1"_s; // what it holds back is lost in a kill
    command.options += language_of_sound(inputs);
    // A longer gap is closed, in each input by itself: that would bring them out of step. Within one, picture
    // and sound get out of step where a gap is just as long, and 10 seconds, as ffmpeg has it, is one lost
    // piece.
    const bool is_apart = std::ranges::any_of(inputs, &StreamSource::has_clock_of_first);
    command.options << u"-dts_delta_threshold"_s
                    << (is_apart ? QString::number(longest_kept_gap.count()) : u"10.3"_s);
    return command.arguments(progress.workfile_path);
}

QStringList copy_arguments(const QList<StreamSource> &inputs, const TProgressBloc &progress)
{
    // After a seek among pieces of MP4 ffmpeg reads rubbish, so there it has to read its way to the section.
    const bool seeks = std::ranges::none_of(inputs, &StreamSource::is_in_pieces);
    FfmpegArguments command;
    for (const StreamSource &input : inputs) {
        // By itself it looks at 5 MB, and leaves out a sound that it has not met there.
        QStringList options = QStringList{u"-probesize"_s, u"100M"_s} + input.options;
        if (seeks)
            options += input.section;
        const QString number = command.add_input(options + web_input(input, command.input_count));
        if (inputs.size() > 1) // of a single one, which may list many qualities, ffmpeg takes the best
            command.map(number);
    }
    command.options = QStringList{u"-dn"_s, u"-sn"_s, u"-c"_s, u"copy"_s} + language_of_sound(inputs);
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
