/*
 * Makes one-second clips with ffmpeg in many containers and codecs, converts them with the
 * commands that the engine builds, and compares what ffprobe finds with what a table foretells.
 * The first test makes and plays the clips on several threads, then converts them on several
 * threads too, where the clips are shared and merely read. The other tests go through subtitles
 * with a cover, texts that point to other files, tags, and loudness. A fixture gives each test a
 * temporary folder for its inputs and results, and ffmpeg and ffprobe must be in the path.
 */
#include "core/types/enum_names.h"
#include "engine/commands/convert_command.h"
#include "tests/files.h"
#include "tests/print.h"

#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QtConcurrent>

#include <gtest/gtest.h>

// What sites deliver, made by ffmpeg on the spot, into every container that one can choose.

using namespace Qt::StringLiterals;

namespace {

// Asks for an integrated loudness of -16 LUFS, which EvenLoudnessAndKeepTheRate measures again in
// the result. expected_streams() takes it that sound which passes this filter can't be copied.
const auto loudnorm = u"-af loudnorm=I=-16:TP=-1.5:LRA=11"_s;

struct Source {
    const char *file;
    // They follow four inputs: 0 is the picture, 1 the sound, 2 the cover and 3 the subtitle.
    // "-map 1 -map 2" is thus a song with a cover. make() splits them at each space and knows no
    // quotes, so a value may not contain one.
    const char *arguments; // of the clip's picture, its sound, a cover and a subtitle
    // The streams of the new file, of which a "*" marks those that were encoded.
    const char *in_mkv;
    // Serves MOV as well, after the changes that expected_streams() makes to it.
    const char *in_mp4;
};
// The codecs stand in the order of streams(): video, audio, subtitle, cover. "mpeg4 *aac" for
// film.avi means that MP4 takes the picture as it is, while the MP3 sound becomes AAC. A codec
// alone doesn't decide: the h264 of plain.mp4 is copied into MKV, that of pyramid.avi is encoded.
// File names must differ, because the clips are made at the same time in one folder.
constexpr Source sources[] = {
    {"plain.mp4", "-c:v libx264 -c:a aac", "h264 aac", "h264 aac"},
    {"hevc.mp4", "-c:v libx265 -c:a aac", "hevc aac", "hevc aac"},
    {"av1.mp4", "-c:v libsvtav1 -pix_fmt yuv420p -c:a libopus", "av1 opus", "*hevc *aac"},
    {"vp9.webm", "-c:v libvpx-vp9 -c:a libopus", "vp9 opus", "*hevc *aac"},
    {"odd.webm", "-c:v libvpx -pix_fmt yuv420p -vf scale=65:63 -c:a libvorbis", "vp8 vorbis", "*hevc *aac"},
    {"colours.mp4", "-c:v libx264 -pix_fmt yuv444p -c:a aac", "h264 aac", "*hevc aac"},
    {"ten_bits.mkv", "-c:v libx264 -pix_fmt yuv420p10le -c:a flac", "h264 flac", "*hevc *aac"},
    {"film.mpg", "-c:v mpeg2video -bf 2 -c:a mp2", "mpeg2video mp2", "*hevc *aac"},
    {"film.avi", "-c:v mpeg4 -bf 2 -c:a libmp3lame", "mpeg4 mp3", "mpeg4 *aac"},
    {"pyramid.avi", "-c:v libx264 -c:a libmp3lame", "*h264 mp3", "*hevc *aac"},
    {"xvid.avi", "-c:v libxvid -bf 2 -c:a ac3", "*h264 ac3", "*hevc *aac"},
    {"film.flv", "-c:v flv -c:a libmp3lame -ar 44100", "flv1 mp3", "*hevc *aac"},
    {"flash.flv", "-c:v flv -c:a adpcm_swf -ar 22050", "flv1 *aac", "*hevc *aac"},
    {"film.ts", "-c:v libx264 -c:a aac", "h264 aac", "h264 aac"},
    {"television.ts", "-c:v mpeg2video -c:a ac3 -ac 6", "mpeg2video ac3", "*hevc *aac"},
    {"film.wmv", "-c:v wmv2 -c:a wmav2", "wmv2 wmav2", "*hevc *aac"},
    {"film.ogv", "-c:v libtheora -c:a libvorbis", "theora vorbis", "*hevc *aac"},
    {"phone.3gp", "-c:v h263 -s 176x144 -c:a aac", "h263 aac", "*hevc aac"},
    {"camera.mov", "-c:v mjpeg -c:a pcm_s16le", "mjpeg pcm_s16le", "*hevc *aac"},
    {"screen.mov", "-c:v qtrle -c:a aac", "*h264 aac", "*hevc aac"},
    {"palette.mov", "-c:v smc -c:a aac", "*h264 aac", "*hevc aac"},
    {"raw.avi", "-c:v rawvideo -pix_fmt bgr24 -c:a libmp3lame", "*h264 mp3", "*hevc *aac"},
    {"screen.flv", "-map 0:v -c:v flashsv2", "*h264", "*hevc"},
    {"broadcast.mpg", "-c:v libx264 -c:a mp2", "*h264 mp2", "*hevc *aac"},
    {"simple.mpg", "-c:v libx264 -bf 1 -c:a mp2", "*h264 mp2", "*hevc *aac"},
    {"modern.wmv", "-c:v libx264 -c:a wmav2", "*h264 wmav2", "*hevc *aac"},
    {"loop.gif", "-map 0:v -vf scale=65:63", "*h264", "*hevc"},
    {"tiny.webm", "-map 0:v -c:v libvpx -s 15x15", "vp8", "*h264"},
    {"silent.mp4", "-map 0:v -c:v libx264", "h264", "h264"},
    {"five_one.mkv", "-c:v libx264 -c:a ac3 -ac 6", "h264 ac3", "h264 *aac"},
    {"two.mkv", "-map 0 -map 1 -map 1 -metadata:s:1 language=deu -c:v libx264 -c:a:0 aac -c:a:1 libmp3lame",
     "h264 aac mp3", "h264 aac *aac"},
    {"uneven.webm", "-vf select=not(mod(n\\,3))+lt(n\\,9) -fps_mode vfr -c:v libvpx -c:a libopus", "vp8 opus",
     "*hevc *aac"},
    {"titles.mkv", "-map 0 -map 1 -map 3 -c:v libx264 -c:a aac -c:s ass", "h264 aac ass",
     "h264 aac *mov_text"},
    {"titles.mp4", "-map 0 -map 1 -map 3 -c:v libx264 -c:a aac -c:s mov_text", "h264 aac *subrip",
     "h264 aac mov_text"},
    {"cover.m4a", "-map 1 -map 2 -c:a aac -c:v mjpeg -disposition:v attached_pic", "aac", "aac mjpeg"},
    {"cover.mp3", "-map 1 -map 2 -c:a libmp3lame -c:v mjpeg -disposition:v attached_pic", "mp3",
     "*aac mjpeg"},
    {"song.opus", "-map 1 -c:a libopus", "opus", "*aac"},
    {"song.ogg", "-map 1 -c:a libvorbis", "vorbis", "*aac"},
    {"song.flac", "-map 1 -c:a flac -ar 96000 -ac 6", "flac", "*aac"},
    {"song.wav", "-map 1", "pcm_s16le", "*aac"},
    {"song.aac", "-map 1", "aac", "aac"},
    {"song.wma", "-map 1 -c:a wmav2", "wmav2", "*aac"},
};

struct Output {
    bool success = false;
    QByteArray text = {};
    QString messages = {};
};
Output run(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    // Waits without a limit, as the default of 30 seconds could cut off a slow encoder.
    process.waitForFinished(-1);
    // An exit code means nothing after a crash, so the exit status counts too. Standard error is
    // kept apart from the output, because ffprobe's JSON must stay readable and streams() searches
    // ffmpeg's messages.
    return {process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0,
            process.readAllStandardOutput(), QString::fromUtf8(process.readAllStandardError())};
}

// A file, played to its end.
struct Playing {
    MediaReading reading = {};
    // Counts decoded pictures, even those without a time, so that convert() can tell whether some
    // were lost or doubled.
    int pictures = 0;
    // Empty if all went well. Messages of ffprobe come first, then pictures out of order, and
    // make() adds those of ffmpeg if it failed.
    QString faults = {};
};
Playing play(const QString &path)
{
    // Showing the frames makes ffprobe decode the whole file, which brings out damage that the
    // headers don't tell of.
    QStringList arguments = QStringList{u"-show_frames"_s} + probe_arguments(path);
    // With "quiet" ffprobe would keep its complaints to itself and `faults` would miss them.
    const Output output = run(u"ffprobe"_s, arguments.replaceInStrings(u"quiet"_s, u"error"_s));
    Playing playing{.reading = parse_probe(output.text).value_or(MediaReading()), .faults = output.messages};
    // Lies below zero so that a first picture at 0 isn't late.
    double last = -1;
    for (const auto &frame : QJsonDocument::fromJson(output.text)["frames"_L1].toArray()) {
        // The frames of the sound are in the same list. A missing index becomes -1, for which
        // value() gives a default stream instead of reading outside the list.
        if (!playing.reading.streams.value(frame["stream_index"_L1].toInt(-1)).is_picture())
            continue;
        ++playing.pictures;
        const QJsonValue time = frame["best_effort_timestamp_time"_L1]; // AVI has none for the last ones
        if (time.isUndefined())
            continue;
        // Two pictures at the same time are a fault as well, since the times have to rise.
        if (time.toString().toDouble() <= last)
            playing.faults += u" picture %1 comes late"_s.arg(playing.pictures);
        // Moves on after a late picture too, so that one step back is told once: the times 0, 2,
        // 1, 1.5 give a fault for the third picture and none for the fourth.
        last = time.toString().toDouble();
    }
    return playing;
}

// "h264 *aac", with the covers at the end.
QString streams(const MediaReading &reading, const QString &messages)
{
    // ffmpeg tells what it does with a stream in lines such as "Stream #0:1 -> #0:1 (copy)" or
    // "Stream #0:1 -> #0:1 (opus (native) -> aac (native))". The group catches "copy" in the first
    // and stays empty in the second.
    static const QRegularExpression work(uR"(Stream #\d+:\d+ -> #0:\d+ \((copy)?)"_s);
    auto next = work.globalMatch(messages);
    QStringList codecs;
    for (const QLatin1StringView kind : {"video"_L1, "audio"_L1, "subtitle"_L1, "cover"_L1})
        for (const MediaStream &stream : reading.streams)
            if ((stream.is_cover ? u"cover"_s : stream.kind) == kind) {
                // Lines and streams are paired by their order alone, so the new file must have its
                // streams in the order of the kinds above. Without messages there is no line to
                // take and nothing gets a star, which is how the codecs of a clip itself are read.
                const bool is_encoded = next.hasNext() && next.next().capturedView(1).isEmpty();
                codecs += (is_encoded ? u"*"_s : QString()) + stream.codec;
            }
    return codecs.join(u' ');
}

struct Conversion {
    const Source *source;
    // Points into the list of clips, which must neither change nor go away before the last
    // conversion has ended.
    const Playing *before;
    etarget_container target;
    bool evens_loudness;
};

// Foretells the answer of streams() for the new file, or the obstacle if there can be none. It
// begins with the clip's own codecs, which is what remains for a remux, and replaces them for the
// other targets.
QString expected_streams(const Conversion &wanted)
{
    QString own = streams(wanted.before->reading, {});
    QStringList codecs = own.split(u' ');
    if (wanted.target == tgc_mkv)
        codecs = QString::fromUtf8(wanted.source->in_mkv).split(u' ');
    if (wanted.target == tgc_mp4 || wanted.target == tgc_mov)
        codecs = QString::fromUtf8(wanted.source->in_mp4).split(u' ');
    if (wanted.target == tgc_mov) { // which has no place for a cover
        // The star matters: vp9.webm gets "*h264 *aac" from "*hevc *aac", but the copied picture
        // of hevc.mp4 stays "hevc".
        codecs.replaceInStrings(u"*hevc"_s, u"*h264"_s);
        // Takes away whole words, so a cover goes while a film's encoded picture stays.
        codecs.removeAll(u"mjpeg"_s);
    }
    if (wanted.target == tgc_mp3) {
        const MediaStream *sound = wanted.before->reading.sound();
        // convert() compares this sentence with that of conversion_obstacle(), so the two must
        // agree to the letter.
        if (!sound)
            return u"This video has no sound."_s;
        codecs = {sound->codec == "mp3"_L1 ? u"mp3"_s : u"*mp3"_s};
        // A cover comes last and after a space. This holds for "mp3 mjpeg" of cover.mp3, but not
        // for "mjpeg pcm_s16le" of camera.mov, where MJPEG is the film itself.
        if (own.endsWith(" mjpeg"_L1))
            codecs += u"mjpeg"_s;
    }
    // Must name each sound codec that can stand here without a star. The anchors leave out words
    // that have one already, so "h264 aac *aac" becomes "h264 *aac *aac" and no word gets two.
    static const QRegularExpression sound(
        u"^(aac|ac3|adpcm_swf|flac|mp2|mp3|opus|pcm_s16le|vorbis|wmav2)$"_s);
    // A filter needs decoded sound, so what was a copy is now encoded, mostly to the same codec.
    // The sound of flash.flv is the exception: its remux is foretold as "flv1 *aac".
    if (wanted.evens_loudness)
        codecs.replaceInStrings(sound, u"*\\1"_s).replaceInStrings(u"*adpcm_swf"_s, u"*aac"_s);
    return codecs.join(u' ');
}

class Conversions : public testing::Test {
protected:
    Conversions()
    {
        // The line is shown from 0.1 to 0.9 s, inside the second that a clip lasts.
        put(folder_.filePath(u"fr.srt"_s), "1\n00:00:00,100 --> 00:00:00,900\nBonjour\n");
        run(u"ffmpeg"_s, u"-v error -f lavfi -i testsrc2=size=96x64 -frames:v 1"_s.split(u' ')
                             << folder_.filePath(u"cover.png"_s));
    }

    // Writes one file, named by its row, and changes nothing in the fixture, so several threads
    // may call it for different rows.
    Playing make(const Source &source) const
    {
        // The order of the inputs gives them the numbers that the table uses in "-map".
        QStringList arguments =
            u"-v error -f lavfi -i testsrc2=size=96x64:duration=1 -f lavfi -i sine=duration=1"_s.split(u' ');
        arguments << u"-i"_s << folder_.filePath(u"cover.png"_s) << u"-i"_s << folder_.filePath(u"fr.srt"_s);
        const QString own = QString::fromUtf8(source.arguments);
        // Left to itself, ffmpeg would pick streams from all four inputs, and a subtitle could
        // slip into a plain film. A row that chooses for itself must therefore begin with "-map".
        if (!own.startsWith("-map"_L1))
            arguments << u"-map"_s << u"0"_s << u"-map"_s << u"1"_s;
        const QString path = folder_.filePath(QString::fromUtf8(source.file));
        const Output made = run(u"ffmpeg"_s, arguments + own.split(u' ') << path);
        // Comes before the look at `made`, because play() starts with faults of its own, to which
        // ffmpeg's messages are added.
        Playing playing = play(path);
        if (!made.success)
            playing.faults += made.messages;
        return playing;
    }

    // What is wrong with the file; mostly nothing.
    QString convert(const Conversion &wanted) const
    {
        const QFileInfo source(folder_.filePath(QString::fromUtf8(wanted.source->file)));
        // Target and loudness are part of the name, so that conversions of one clip that run at
        // the same time don't share a work file or a result.
        const QString place =
            source.filePath() + u".%1%2"_s.arg(int(wanted.target)).arg(wanted.evens_loudness);
        // A remux stays in the clip's own container, for which the target has no extension to
        // offer.
        const QString extension =
            wanted.target == tgc_remux ? source.suffix() : possible_extensions(wanted.target).first();
        TProgressBloc progress{.final_fqpath = u"clip."_s + extension,
                               .workfile_path = place + u'.' + source.suffix()};
        // The clip was read once in make(), and that reading serves for all its targets.
        progress.work_files.learn(wanted.before->reading);
        progress.conversion.set_target(wanted.target);
        if (wanted.evens_loudness)
            progress.conversion.audio_loudness = loudnorm;

        const QString expected = expected_streams(wanted);
        // An obstacle is right if it is the one foretold, as for silent.mp4 to MP3. Another one is
        // returned as the fault, since it can't equal a list of codecs.
        if (const QString obstacle = conversion_obstacle(progress, {}); !obstacle.isEmpty())
            return obstacle == expected ? QString() : obstacle;
        // If there is nothing to do, the clip itself is the result. That suits "h264 aac", but not
        // "h264 *aac", which calls for an encoder.
        if (!progress.postprocess_required(false))
            return expected.contains(u'*') ? u"it isn't converted"_s : QString();
        // Gives this conversion a work file under its own name without a copy of the clip, and has
        // to be there before ffmpeg starts.
        QFile::link(source.filePath(), progress.workfile_path);
        const Output made =
            run(u"ffmpeg"_s, convert_arguments({}, progress, {}, {.encoders = {u"libx265"_s}}));
        // ffmpeg can meet errors and still end with 0, so its messages are searched too.
        if (!made.success || made.messages.contains("[error] "_L1)) // x265 has an "[error]:" without /sys
            return made.messages;

        const Playing after = play(postprocess_path(progress));
        const QString found = streams(after.reading, made.messages);
        QString faults = after.faults;
        if (found != expected)
            faults += u" has %1, not %2"_s.arg(found, expected);
        // Frames and sound packets seldom end at exactly one second: 1.15 s passes, 1.25 s
        // doesn't.
        if (std::abs(after.reading.duration - 1) > 0.2)
            faults += u" lasts %1 s"_s.arg(after.reading.duration);
        // An MP3 leaves the film behind, so its count says nothing. Elsewhere each picture must
        // arrive: uneven.webm keeps pictures 0 to 8 and then every third, 15 of 25, and filling
        // its gaps up to a steady rate would give more.
        if (wanted.target != tgc_mp3 && after.pictures != wanted.before->pictures)
            faults += u" has %1 pictures of %2"_s.arg(after.pictures).arg(wanted.before->pictures);
        const MediaStream *picture = after.reading.picture();
        // Ten bits survive in HEVC alone: ten_bits.mkv stays yuv420p10le in MP4, but becomes
        // yuv420p in MOV, where H.264 is expected.
        const bool keeps_ten_bits = source.baseName() == "ten_bits"_L1 && expected.startsWith("*hevc"_L1);
        const QLatin1StringView colours = keeps_ten_bits ? "yuv420p10le"_L1 : "yuv420p"_L1;
        // A copied picture keeps its format and size, so this is for encoded ones. The star may
        // also be that of a song, "*aac", which is why `picture` can be null. In 4:2:0 a colour
        // sample covers two by two pixels, so the 65x63 of odd.webm must become even.
        if (picture && expected.startsWith(u'*') &&
            (picture->pixel_format != colours || picture->width % 2 != 0 || picture->height % 2 != 0))
            faults += u" is %1"_s.arg(picture->pixel_format);
        return faults;
    }

    // Constant, since make() and convert() use it from several threads. Its files go away with the
    // fixture, at the end of each test.
    const QTemporaryDir folder_;
};

TEST_F(Conversions, GiveAFileThatPlaysOrAReason)
{
    // The results keep the order of the table, so clips[index] belongs to sources[index]. It waits
    // for the last clip, after which the list no longer changes and can be pointed into.
    const QList<Playing> clips = QtConcurrent::blockingMapped<QList<Playing>>(
        std::begin(sources), std::end(sources), [this](const Source &source) { return make(source); });
    QList<Conversion> conversions;
    for (qsizetype index = 0; index < clips.size(); ++index) {
        EXPECT_EQ(clips[index].faults.toStdString(), "") << sources[index].file;
        for (const auto &target : type_info<etarget_container>().enumerators)
            for (const bool evens_loudness : {false, true})
                conversions +=
                    {&sources[index], &clips[index], etarget_container(target.value), evens_loudness};
    }
    // The threads return their faults as text, and the expectations follow here on the test's own
    // thread, in a steady order.
    const QStringList faults = QtConcurrent::blockingMapped(
        conversions, [this](const Conversion &conversion) { return convert(conversion); });
    for (qsizetype index = 0; index < faults.size(); ++index)
        EXPECT_EQ(faults[index].toStdString(), "")
            << conversions[index].source->file << " to "
            << QString(enum_value_to_name(conversions[index].target)).toStdString()
            << (conversions[index].evens_loudness ? ", evened" : "");
}

// "eng French (Canada)"
QStringList names_of_subtitles(const QString &path)
{
    const QString probe = u"-v error -select_streams s -of json -show_entries stream_tags"_s;
    QStringList names;
    for (const auto &stream :
         QJsonDocument::fromJson(run(u"ffprobe"_s, probe.split(u' ') << path).text)["streams"_L1].toArray()) {
        // Matroska keeps a track's name as its title, MP4 and MOV as the name of its handler,
        // which is taken if there is no title.
        const QJsonObject tags = stream["tags"_L1].toObject();
        const QString title = tags["title"_L1].toString(tags["handler_name"_L1].toString());
        names += tags["language"_L1].toString() + u' ' + title;
    }
    return names;
}

TEST_F(Conversions, AddSubtitlesWithTheirLanguagesAndACover)
{
    // Its columns of expected streams stay null, so it may be given to make() but not to
    // convert().
    const Source source{"clip.mkv", "-c:v libvpx -c:a libopus", {}, {}};
    TProgressBloc progress{.workfile_path = folder_.filePath(u"clip.mkv"_s)};
    progress.work_files.learn(make(source).reading);
    ConversionExtras extras{.cover = folder_.filePath(u"cover.png"_s)};
    // One file serves for all the languages, as the test looks at the tags and not at the text.
    for (const QString &language : {u"en-US"_s, u"en-GB"_s, u"de"_s, u"nl"_s, u"zh-Hans"_s, u"zh-Hant"_s})
        extras.subtitles +=
            {.fq_path = folder_.filePath(u"fr.srt"_s), .lang_code = language, .extension = u"srt"_s};
    // The fourth is "nl", hence "Dutch (automatic)" among the names.
    extras.subtitles[3].is_automatic = true;
    extras.subtitles += {.extension = u"json3"_s}; // which nobody can read

    const QStringList names{
        u"eng English (United States)"_s, u"eng English (United Kingdom)"_s, u"deu German"_s,
        u"nld Dutch (automatic)"_s,       u"zho Chinese (Simplified)"_s,     u"zho Chinese (Traditional)"_s};
    // WebM and MOV end up without the cover, and the subtitles take the codec of each container.
    const std::tuple<etarget_container, QString, QString> cases[] = {
        {tgc_remux, u"mkv"_s, u"vp8 opus subrip png"_s},
        {tgc_remux, u"webm"_s, u"vp8 opus webvtt"_s},
        {tgc_mp4, u"mp4"_s, u"hevc aac mov_text png"_s},
        {tgc_mov, u"mov"_s, u"h264 aac mov_text"_s},
    };
    for (const auto &[container, extension, result] : cases) {
        progress.final_fqpath = u"a."_s + extension;
        progress.conversion.set_target(container);
        const Output made = run(u"ffmpeg"_s, convert_arguments({}, progress, extras, {}));
        EXPECT_TRUE(made.success) << made.messages.toStdString();
        const QString file = postprocess_path(progress);
        QStringList codecs = streams(play(file).reading, {}).split(u' ');
        // The six subtitles share a codec, so the list shrinks to one word for each: "vp8 opus
        // subrip png".
        codecs.removeDuplicates();
        EXPECT_EQ(codecs.join(u' '), result);
        QStringList expected = names;
        // The same languages under their other three-letter codes, such as "ger" for "deu".
        if (container == tgc_mov) // reads them back as it writes them
            expected.replaceInStrings(u"deu"_s, u"ger"_s)
                .replaceInStrings(u"nld"_s, u"dut"_s)
                .replaceInStrings(u"zho"_s, u"chi"_s);
        EXPECT_EQ(names_of_subtitles(file), expected) << extension.toStdString();
    }
}

TEST_F(Conversions, TakeNoFileThatNamesOthers)
{
    // The texts below name "plain.mp4", so it must remain the first row of the table.
    make(sources[0]); // the user's own film, "plain.mp4"
    // An HLS playlist, a list for ffmpeg's concat demuxer and a DASH manifest, each leading to the
    // film beside it.
    const QByteArray texts[] = {
        "#EXTM3U\n#EXT-X-TARGETDURATION:1\n#EXTINF:1,\nplain.mp4\n#EXT-X-ENDLIST\n",
        "ffconcat version 1.0\nfile plain.mp4\n",
        R"(<MPD profiles="urn:mpeg:dash:profile:isoff-main:2011" type="static" mediaPresentationDuration="PT1S">
            <Period><AdaptationSet contentType="video"><Representation id="0"><BaseURL>plain.mp4</BaseURL>
            </Representation></AdaptationSet></Period></MPD>)",
    };
    for (const QByteArray &text : texts) {
        const QString sent = folder_.filePath(u"sent.m3u8"_s);
        put(sent, text);
        const QStringList look = probe_arguments(sent);
        // Drops the whitelist and what comes after it, then adds the path again. This reading must
        // succeed, as it proves that the text does lead to the film; otherwise the refusal below
        // could come from a mere mistake in the text. It needs "-protocol_whitelist" to be among
        // the arguments.
        const QStringList careless = look.first(look.indexOf(u"-protocol_whitelist"_s)) << sent;
        EXPECT_TRUE(parse_probe(run(u"ffprobe"_s, careless).text)) << text.data();
        EXPECT_FALSE(parse_probe(run(u"ffprobe"_s, look).text)) << text.data();
    }
}

// "title artist album"
QString tags_of(const QString &path)
{
    const std::optional<MediaReading> reading = parse_probe(run(u"ffprobe"_s, probe_arguments(path)).text);
    const MediaTags tags = reading.value_or(MediaReading()).tags;
    return QStringList{tags.title, tags.artist, tags.album}.join(u' ');
}

TEST_F(Conversions, KeepWhatAFileSaysOfItselfAndAddWhatThePageDoes)
{
    Tydl_meta_information page;
    page.id = u"long7"_s; // after its address
    page.uploader = u"Radio"_s;
    page.album = u"Talks"_s;
    // What the file says wins, and the page fills the gaps: "Jazz" and "Ann" stay and "Talks" is
    // added. In the second case the title is just the page's id, which counts as none, so
    // "Episode" replaces it while "Live" stays.
    const std::pair<QString, QString> cases[] = {
        {u"-metadata title=Jazz -metadata artist=Ann"_s, u"Jazz Ann Talks"_s},
        {u"-metadata title=long7 -metadata album=Live"_s, u"Episode Radio Live"_s},
        {u"-map_metadata -1"_s, u"Episode Radio Talks"_s},
    };
    for (const QString &source : {u"mp3"_s, u"ogg"_s, u"opus"_s, u"m4a"_s, u"flac"_s, u"mka"_s}) {
        for (const auto &[own, expected] : cases) {
            TProgressBloc progress{.workfile_path = folder_.filePath(u"talk."_s + source)};
            // The three cases write to the same path, and without -y ffmpeg would ask before it
            // replaces the file.
            run(u"ffmpeg"_s, u"-y -v error -f lavfi -i sine=d=1 %1"_s.arg(own).split(u' ')
                                 << progress.workfile_path);
            progress.work_files.learn(play(progress.workfile_path).reading);
            for (const etarget_container target : {tgc_mp3, tgc_mp4, tgc_mkv, tgc_mov, tgc_remux}) {
                progress.conversion.set_target(target);
                progress.final_fqpath =
                    u"a."_s + (target == tgc_remux ? source : possible_extensions(target).first());
                run(u"ffmpeg"_s, convert_arguments(page, progress, {.title = u"Episode"_s}, {}));
                EXPECT_EQ(tags_of(postprocess_path(progress)), expected)
                    << source.toStdString() << " to " << progress.final_fqpath.toStdString();
            }
        }
    }
}

TEST_F(Conversions, EvenLoudnessAndKeepTheRate)
{
    // loudnorm can put out 192 kHz, so the rate of the source has to be set again. Opus is always
    // decoded at 48 kHz, whatever went in.
    const std::pair<QString, QString> cases[] = {
        {u"wav"_s, u"pcm_s16le,44100"_s}, {u"ogg"_s, u"vorbis,44100"_s}, {u"flac"_s, u"flac,44100"_s},
        {u"m4a"_s, u"aac,44100"_s},       {u"mp3"_s, u"mp3,44100"_s},    {u"opus"_s, u"opus,48000"_s}};
    // Linux takes at most 131,072 bytes in one argument, so ffmpeg wouldn't even start if this
    // title were passed as one.
    const ConversionExtras extras{.title = QString(200'000, u'x')}; // more than an argument can hold
    for (const auto &[extension, result] : cases) {
        TProgressBloc progress{.final_fqpath = u"/target/Tone."_s + extension,
                               .workfile_path = folder_.filePath(u"tone."_s + extension)};
        progress.conversion.audio_loudness = loudnorm;
        run(u"ffmpeg"_s, u"-v error -f lavfi -i sine=d=4:r=44100"_s.split(u' ') << progress.workfile_path);
        progress.work_files.learn(play(progress.workfile_path).reading);
        run(u"ffmpeg"_s, convert_arguments({}, progress, extras, {}));

        const QString made = postprocess_path(progress);
        const MediaStream sound = play(made).reading.streams.value(0);
        EXPECT_EQ(u"%1,%2"_s.arg(sound.codec).arg(sound.sample_rate), result);
        // Prints the loudness so far to standard output, again and again while the file plays, and
        // throws the sound away.
        const QString measure = u"-af ebur128=metadata=1,ametadata=print:lavfi.r128.I:file=- -f null -"_s;
        const QString values =
            QString::fromUtf8(run(u"ffmpeg"_s, QStringList{u"-i"_s, made} + measure.split(u' ')).text);
        // The last value is the one for the whole file. It stands after the last "=" and may lie
        // between -17 and -15.
        EXPECT_NEAR(values.section(u'=', -1).toDouble(), -16, 1) << extension.toStdString();
    }
}

} // namespace
