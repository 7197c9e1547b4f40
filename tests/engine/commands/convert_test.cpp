/*
 * Runs the engine's commands with a real ffmpeg and reads the codecs, languages and sample rates
 * of the results back with ffprobe. The clips for the table of conversions are made once, before
 * its first case, and its cases share them. The loudness test makes its own tones, and the last
 * test looks at the arguments alone, without starting a program.
 */
#include "engine/commands/ffmpeg_command.h"
#include "tests/print.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

QString run(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished(-1);
    // Fails the test but lets it go on, so that the comparison afterwards still shows what came
    // out.
    EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardError().toStdString();
    return QString::fromUtf8(process.readAllStandardOutput());
}

// "vp8 opus subrip:eng"
QString streams(const QString &path)
{
    const QString lines =
        run(u"ffprobe"_s, {u"-v"_s, u"error"_s, u"-of"_s, u"csv=p=0:s=\\:"_s, u"-show_entries"_s,
                           u"stream=codec_name:stream_tags=language"_s, path});
    // Each stream has a line with its codec and, after a colon, its language. "und" stands for an
    // undetermined one and is dropped, so "h264:und" and "mov_text:por" become "h264
    // mov_text:por".
    return lines.trimmed().remove(u":und"_s).replace(u'\n', u' ');
}

struct Conversion {
    const char *source;
    etarget_container container;
    const char *extension;
    const char *result;
    // Becomes the progress's video_type, which is given apart from the file: nothing here reads
    // the clip's streams for the engine beforehand.
    const char *video_codec = "?";
    const char *loudness = "";
};
// GoogleTest finds this by its name and the type's namespace, and shows a failed case as
// "clip.webm to .mp4" instead of its bytes.
void PrintTo(const Conversion &conversion, std::ostream *out)
{
    *out << conversion.source << " to " << conversion.extension;
}

class Convert : public testing::TestWithParam<Conversion> {
protected:
    // The order counts: the subtitle is an input of all three commands, even of the one that makes
    // the cover, so it must be written first.
    static void SetUpTestSuite()
    {
        const QStringList media{
            u"-v"_s, u"error"_s, u"-f"_s, u"lavfi"_s,           u"-i"_s, u"testsrc2=size=64x48:duration=1"_s,
            u"-f"_s, u"lavfi"_s, u"-i"_s, u"sine=duration=1"_s, u"-i"_s, file("fr.srt")};
        QFile subtitle(file("fr.srt"));
        // Ends the setup here if it fails, as the commands below would have no subtitle to read.
        ASSERT_TRUE(subtitle.open(QIODevice::WriteOnly));
        subtitle.write("1\n00:00:00,100 --> 00:00:00,900\nBonjour\n");
        // Until then the text may still be in the buffer, and ffmpeg would find an empty file.
        subtitle.close();
        run(u"ffmpeg"_s, media + QStringList{u"-map"_s, u"0"_s, u"-frames:v"_s, u"1"_s, file("cover.png")});
        run(u"ffmpeg"_s, media + QStringList{u"-map"_s, u"0"_s, u"-map"_s, u"1"_s, u"-c:v"_s, u"libvpx"_s,
                                             file("clip.webm")});
        // Has a French subtitle of its own, which shows what becomes of it: the MKV keeps it after
        // the added one, while the MP4 has just the added one.
        run(u"ffmpeg"_s, media + QStringList{u"-map"_s, u"0"_s, u"-map"_s, u"1"_s, u"-map"_s, u"2"_s,
                                             u"-c:a"_s, u"aac"_s, u"-c:s"_s, u"srt"_s, u"-metadata:s:s:0"_s,
                                             u"language=fra"_s, file("clip.mkv")});
    }

    static QString file(const char *name)
    {
        // Static, because the setup of the suite has no object to keep it in. It is made at the
        // first call and removed when the program ends.
        static const QTemporaryDir folder;
        return folder.filePath(QString::fromUtf8(name));
    }
};

TEST_P(Convert, MakesAFileThatItsContainerTakes)
{
    const Conversion &wanted = GetParam();
    TProgressBloc progress{.final_fqpath = u"/target/My clip"_s + QString::fromUtf8(wanted.extension),
                           .video_type = QString::fromUtf8(wanted.video_codec),
                           .workfile_path = file(wanted.source)};
    progress.conversion.set_target(wanted.container);
    progress.conversion.audio_loudness = QString::fromUtf8(wanted.loudness);
    // The region is lost on the way: "pt-BR" is read back as "por".
    const TSubtitleFile subtitle{.expiration_ts = 1, .fq_path = file("fr.srt"), .lang_code = u"pt-BR"_s};
    const EngineAbilities abilities{.encoders = {u"libx264"_s, u"libx265"_s}};

    run(u"ffmpeg"_s, convert_arguments({}, progress, {{subtitle}, file("cover.png")}, abilities));
    EXPECT_EQ(streams(postprocess_path(progress)), QString::fromUtf8(wanted.result));
}

constexpr auto loudnorm = "-af loudnorm=I=-16:TP=-1.5:LRA=11";
// Each result lists the streams in the order of the file, with the added subtitle and cover. MP3
// takes the cover but no subtitle, WebM and MOV the subtitle but no cover. The remuxed WebM still
// has Opus after its loudness was evened, so the codec is kept even when the sound is encoded
// anew.
INSTANTIATE_TEST_SUITE_P(
    Containers, Convert,
    testing::Values(Conversion{"clip.webm", tgc_mp4, ".mp4", "hevc aac mov_text:por png", "vp8"},
                    Conversion{"clip.webm", tgc_mov, ".mov", "h264 aac mov_text:por", "vp8"},
                    Conversion{"clip.webm", tgc_mp3, ".mp3", "mp3 png", "vp8", loudnorm},
                    Conversion{"clip.webm", tgc_remux, ".webm", "vp8 opus webvtt:por", "?", loudnorm},
                    Conversion{"clip.mkv", tgc_remux, ".mkv", "h264 aac subrip:por subrip:fra png"},
                    Conversion{"clip.mkv", tgc_mp4, ".mp4", "h264 aac mov_text:por png", "avc1.64"}));

// The filter may raise the rate to 192 kHz, so 44,100 in the result shows that it was set back.
// Opus has 48,000, at which it is always decoded.
TEST(Loudness, KeepsWhatTheContainerTakesAndTheRate)
{
    const QTemporaryDir folder;
    const std::pair<QString, QString> cases[] = {
        {u"wav"_s, u"pcm_s16le,44100"_s}, {u"ogg"_s, u"vorbis,44100"_s}, {u"flac"_s, u"flac,44100"_s},
        {u"m4a"_s, u"aac,44100"_s},       {u"mp3"_s, u"mp3,44100"_s},    {u"opus"_s, u"opus,48000"_s}};
    Tydl_meta_information page;
    // Here the long title comes from the page, with no extras to replace it.
    page.title = QString(200'000, u'x'); // more than an argument can hold
    for (const auto &[extension, result] : cases) {
        TProgressBloc progress{.final_fqpath = u"/target/Tone."_s + extension,
                               .workfile_path = folder.filePath(u"tone."_s + extension)};
        progress.conversion.audio_loudness = QString::fromUtf8(loudnorm);
        run(u"ffmpeg"_s, u"-v error -f lavfi -i sine=d=4:r=44100"_s.split(u' ') << progress.workfile_path);
        run(u"ffmpeg"_s, convert_arguments(page, progress, {}, {}));

        const QString made = postprocess_path(progress);
        const QString probe = u"-v error -of csv=p=0 -show_entries stream=codec_name,sample_rate"_s;
        EXPECT_EQ(run(u"ffprobe"_s, probe.split(u' ') << made).trimmed(), result);
        const QString measure = u"-af ebur128=metadata=1,ametadata=print:lavfi.r128.I:file=- -f null -"_s;
        // The filter prints its measurements to standard output, which is what run() returns. The
        // last one covers the whole tone.
        const QString values = run(u"ffmpeg"_s, QStringList{u"-i"_s, made} + measure.split(u' '));
        EXPECT_NEAR(values.section(u'=', -1).toDouble(), -16, 1) << extension.toStdString();
    }
}

// Its address may want the request's headers.
TEST(ConvertArguments, TakeASubtitleFromItsFile)
{
    // The name has two dots, and the last one counts: the result is named after the work file,
    // "id", and ends in "mp4".
    const TProgressBloc progress{.final_fqpath = u"/target/My.clip.mp4"_s,
                                 .workfile_path = u"/temp/id.webm"_s};
    // Has both an address and a file, so that the list of inputs shows which of them was taken.
    const TSubtitleFile subtitle{.sub_url = u"https://site/fr.vtt"_s, .fq_path = u"/temp/id.fr.vtt"_s};
    TSubtitleFile unreadable = subtitle;
    // Differs from the first in its extension alone, so it must be this that keeps it from being
    // an input.
    unreadable.extension = u"ttml"_s;
    const QStringList arguments = convert_arguments({}, progress, {{subtitle, unreadable}}, {});
    EXPECT_EQ(arguments.last(), u"/temp/id_postprocess.mp4"_s);
    QStringList inputs;
    for (qsizetype index = 0; index < arguments.size(); ++index)
        if (arguments[index] == "-i"_L1)
            inputs += arguments[index + 1];
    EXPECT_EQ(inputs, (QStringList{u"/temp/id.webm"_s, u"/temp/id.fr.vtt"_s}));
}

} // namespace
