/*
 * Builds the arguments with which ffmpeg turns a finished download into its final format. A
 * Conversion collects them step by step: each step adds inputs, picks streams from them and names
 * the options for their places in the new file. The steps share the command, the name of the
 * film's input and a count of the streams added so far, so their order matters: the film comes
 * first, and the cover after the fonts. Other functions here tell beforehand whether a conversion
 * or a subtitle is possible and where the result goes.
 */
#include "engine/commands/convert_command.h"

#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/paths/path_parts.h"
#include "engine/commands/ffmpeg_arguments.h"
#include "engine/commands/sound_language.h"
#include "engine/model/sent_file.h"

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_tag = 1000; // the system refuses to start a program with a huge argument

// Empty where the new file can't hold it.
QString own_subtitle_codec(const QString &codec, const FileFormat &file)
{
    constexpr QLatin1StringView texts[] = {"subrip"_L1, "ass"_L1, "ssa"_L1, "webvtt"_L1};
    constexpr QLatin1StringView pictures[] = {"hdmv_pgs_subtitle"_L1, "dvd_subtitle"_L1, "dvb_subtitle"_L1};
    const bool is_text = std::ranges::count(texts, codec) > 0;
    const bool matroska_takes = is_text || std::ranges::count(pictures, codec) > 0;
    // Nothing needs converting where the codec is already the one the format uses, or where
    // Matroska takes it as it is.
    if (codec == file.subtitles || (file.is(u"matroska") && matroska_takes))
        return u"copy"_s;
    // A text can be converted into the format's own text codec, a picture can't and is left out.
    // mov_text stands apart from the list because Matroska doesn't take it unchanged.
    return is_text || codec == "mov_text"_L1 ? file.subtitles.toString() : QString();
}

// ffmpeg writes a MOV by a list of languages that has names of its own.
QString language_tag(const QString &code, const FileFormat &file)
{
    constexpr std::pair<QStringView, QStringView> mov_names[] = {
        {u"bod", u"tib"}, {u"cym", u"wel"}, {u"deu", u"ger"}, {u"ell", u"gre"}, {u"eus", u"baq"},
        {u"fao", u"fo "}, {u"fas", u"per"}, {u"fil", u"tgl"}, {u"fre", u"fra"}, {u"gle", u"iri"},
        {u"hrv", u"hr "}, {u"hye", u"arm"}, {u"isl", u"ice"}, {u"kat", u"geo"}, {u"mkd", u"mac"},
        {u"msa", u"may"}, {u"mya", u"bur"}, {u"nld", u"dut"}, {u"nob", u"nor"}, {u"pan", u"pa "},
        {u"sqi", u"alb"}, {u"srp", u"sr "}, {u"swe", u"sve"}, {u"zho", u"chi"}};
    // German, "deu", becomes "language=ger" in a MOV and stays "language=deu" elsewhere. A code
    // that isn't in the table passes unchanged.
    const auto *found = std::ranges::find(mov_names, code, &std::pair<QStringView, QStringView>::first);
    return u"language="_s +
           (file.is(u"mov") && found != std::end(mov_names) ? found->second.toString() : code);
}

// The tag has no room for a region, a script, or who has written it.
QStringList subtitle_names(const TSubtitleFile &subtitle, const FileFormat &file)
{
    // Gives names and values in turn, the form in which add() expects its options.
    const TInternational &languages = get_international();
    const TLocaleItem *locale = languages.find_lang(subtitle.lang_code, false);
    // The name is for people and follows the user's language, while the tag beside it holds a
    // code. A language that find_lang doesn't know is tagged with the subtitle's own code.
    const QString language = locale_name(subtitle.lang_code, languages.user_default());
    const QString name = subtitle.is_automatic ? translate_fmt(u"%s (automatic)"_s, {language}) : language;
    const bool has_title = file.is(u"matroska") || file.is(u"webm");
    return {u"-metadata:s:s"_s,
            language_tag(locale ? locale->iso639_2_lang_code() : subtitle.lang_code, file),
            u"-metadata:s:s"_s, (has_title ? u"title="_s : u"handler_name="_s) + name};
}

// Keeps references to the progress, the reading and the encoders, so these must outlive it. The
// reading has to belong to the film that add_media opens, because stream indexes are taken from
// it.
class Conversion {
public:
    Conversion(const TProgressBloc &progress, const MediaReading &reading, const QStringList &encoders,
               const QString &language)
        : progress_(progress), file_(progress.final_format()), encoders_(encoders), reading_(reading)
    {
        // With several sounds nobody can tell which of them the language belongs to, so it is kept
        // for a single one at most.
        if (std::ranges::count_if(reading_.streams, &MediaStream::is_sound) <= 1)
            language_ = language;
    }

    void add_media(const ConversionExtras &extras);
    void add_subtitles(const QList<TSubtitleFile> &subtitles);
    void add_own_subtitles();
    void add_cover(const QString &path);
    void add_metadata(const Tydl_meta_information &information, const QString &title);
    QStringList arguments() const;

private:
    // One more stream of its kind, which the options name: "-c:v", "copy".
    void add(const QString &input, int index, const QStringList &options);
    void add(const QString &input, const MediaStream &stream, const QStringList &options);
    void add_sounds(const QString &input, const MediaReading &reading);

    const TProgressBloc &progress_;
    const FileFormat &file_;
    const QStringList &encoders_;
    const MediaReading &reading_;
    QString language_; // of a sound whose file doesn't tell it
    FfmpegArguments command_;
    // The film's input as add_input named it; empty until add_media has run, and needed by the
    // steps that take more from the film.
    QString source_;
    std::map<QChar, int> counts_; // of the new file's streams, by kind
};

// The last letter of the first option tells the kind, and the count of that kind gives the place.
// A second sound from stream 2 of input 0, with "-c:a" and "copy", is mapped as "0:2" and gets
// "-c:a:1" and "copy". The options must therefore come in pairs and begin with one that ends in
// the kind's letter.
void Conversion::add(const QString &input, int index, const QStringList &options)
{
    command_.map(u"%1:%2"_s.arg(input).arg(index));
    const int place = counts_[options.first().back()]++;
    for (qsizetype option = 0; option < options.size(); option += 2)
        command_.options << u"%1:%2"_s.arg(options[option]).arg(place) << options[option + 1];
}

void Conversion::add(const QString &input, const MediaStream &stream, const QStringList &options)
{
    const bool is_told = !stream.language.isEmpty() && stream.language != "und"_L1;
    // Only a sound falls back on the language given to the constructor; pictures and subtitles
    // keep what their file says, even if that is nothing. "und" is the code for an undetermined
    // language.
    const QString language = is_told || !stream.is_sound() ? stream.language : language_;
    if (language.isEmpty())
        return add(input, stream.index, options);
    // The first letter of the kind is also ffmpeg's letter for it, so "subtitle" gives
    // "-metadata:s:s", to which the other add() appends the place.
    const QStringList tag{u"-metadata:s:"_s + stream.kind.front(), language_tag(language, file_)};
    add(input, stream.index, options + tag);
    if (file_.is(u"mp3")) // which has one for the whole file
        command_.options << u"-metadata"_s << tag.last();
}

void Conversion::add_sounds(const QString &input, const MediaReading &reading)
{
    const bool takes_one = progress_.conversion.drops_picture();
    // The loop needs a reference, as the chosen sound is recognised by its address; a copy would
    // never match.
    for (const MediaStream &stream : reading.streams)
        if (stream.is_sound() && (!takes_one || &stream == reading.sound()))
            add(input, stream, progress_.conversion.ffmpeg_audioparams(stream, file_));
}

void Conversion::add_media(const ConversionExtras &extras)
{
    // Where a file names the order of its pictures alone, ffmpeg can mostly tell the times from that. Else it
    // needs their rate, or loses some.
    QStringList times{u"-fflags"_s, u"+genpts"_s};
    for (const MediaStream &stream : reading_.streams)
        if (stream.lacks_times) // an older reading has no rate
            times = stream.rate.isEmpty() ? QStringList() : QStringList{u"-r"_s, stream.rate};
    // Options for reading count for the input that follows them, so they go along with the file. A
    // separate film replaces the work file by the same condition as in source_reading, which keeps
    // the file and its reading together.
    source_ = command_.add_input(
        times + sent_file_input(extras.film.isEmpty() ? progress_.workfile_path : extras.film));
    for (const MediaStream &stream : reading_.streams)
        if (stream.is_picture() && !progress_.conversion.drops_picture())
            add(source_, stream, progress_.conversion.ffmpeg_videoparams(stream, file_, encoders_));
    // A separate sound file replaces the film's own sounds, and its own reading supplies the
    // stream indexes.
    if (extras.sound.isEmpty())
        add_sounds(source_, reading_);
    else
        add_sounds(command_.add_input(sent_file_input(extras.sound)), extras.sound_reading);
}

// Each subtitle file becomes an input of its own, from which stream 0 is taken. These come before
// the subtitles of the film and so get the lower places.
void Conversion::add_subtitles(const QList<TSubtitleFile> &subtitles)
{
    for (const TSubtitleFile &subtitle : subtitles)
        if (can_embed(subtitle, progress_))
            add(command_.add_input(sent_file_input(subtitle.fq_path)), 0,
                QStringList{u"-c:s"_s, file_.subtitles.toString()} + subtitle_names(subtitle, file_));
}

void Conversion::add_own_subtitles()
{
    // Where the container remains the same, its subtitles fit as they are, including codecs that
    // own_subtitle_codec doesn't know.
    const bool stays = progress_.conversion.target_container == tgc_remux && reading_.is_in(file_.muxer);
    for (const MediaStream &stream : reading_.streams) {
        // Counted under "t", which add_cover reads to number its own attachment.
        if (stream.kind == "attachment"_L1 && file_.is(u"matroska")) // a font for them
            add(source_, stream.index, {u"-c:t"_s, u"copy"_s});
        if (stream.kind != "subtitle"_L1)
            continue;
        const QString codec = stays ? u"copy"_s : own_subtitle_codec(stream.codec, file_);
        if (!codec.isEmpty())
            add(source_, stream, {u"-c:s"_s, codec});
    }
}

void Conversion::add_cover(const QString &path)
{
    const auto own = std::ranges::find_if(reading_.streams, [](const MediaStream &stream) {
        return stream.is_cover && (stream.codec == "png"_L1 || stream.codec == "mjpeg"_L1);
    });
    // A cover given by path goes before the one in the film, which is used only if there is no
    // path.
    if (!file_.has_cover || (path.isEmpty() && own == reading_.streams.end()))
        return;
    if (!file_.is(u"matroska")) {
        // Here the cover is a picture stream marked as attached. After a film with one picture it
        // gets "-c:v:1" and "-disposition:v:1", so the film has to be added before it.
        const QStringList options{u"-c:v"_s, u"copy"_s, u"-disposition:v"_s, u"attached_pic"_s};
        if (path.isEmpty())
            add(source_, own->index, options);
        else
            add(command_.add_input(sent_file_input(path)), 0, options);
    } else if (!path.isEmpty()) {
        // Attached files follow the mapped ones, so the number is that of the fonts taken over:
        // after two of them, 0 and 1, the cover is "-metadata:s:t:2".
        const QString tag = u"-metadata:s:t:%1"_s.arg(counts_[u't']);
        const bool is_png = path.endsWith(".png"_L1);
        // Matroska wants a type and a name with each attachment. A path without the ending .png is
        // declared a JPEG.
        command_.options << u"-attach"_s << path << tag
                         << (is_png ? u"mimetype=image/png"_s : u"mimetype=image/jpeg"_s) << tag
                         << (is_png ? u"filename=cover.png"_s : u"filename=cover.jpg"_s);
    }
}

// What the file says of itself stays, and the page tells the rest.
void Conversion::add_metadata(const Tydl_meta_information &information, const QString &title)
{
    // Takes the first text that isn't empty: without an artist the creator, without both the
    // uploader. If none is left, the result is empty and the loop at the end skips the tag.
    const auto first_of = [](std::initializer_list<QString> texts) {
        const auto *found = std::ranges::find_if_not(texts, &QString::isEmpty);
        return found == texts.end() ? QString() : *found;
    };
    const MediaTags &own = reading_.tags;
    // Some programs write the file's name there, which is the id where a page is nothing but that file.
    const bool has_title = !own.title.isEmpty() && own.title != information.id;
    // The name of a tag, whether the file already has it, and what the page offers for it.
    const std::tuple<QString, bool, QString> tags[] = {
        {u"title"_s, has_title, title},
        {u"artist"_s, !own.artist.isEmpty(),
         first_of({information.artist, information.creator, information.uploader})},
        {u"album"_s, !own.album.isEmpty(), information.album},
        {u"date"_s, !own.date.isEmpty(), first_of({information.release_date, information.upload_date})},
    };
    // The "s" here stands for stream, not for subtitle: "0:s:0" means the tags of the first stream
    // of input 0.
    if (reading_.is_in(u"ogg")) // which has them at its sound, where most others don't look
        command_.options << u"-map_metadata"_s << source_ + ":s:0"_L1;
    // An empty value makes ffmpeg leave the tag out.
    for (const auto &name : {u"major_brand="_s, u"minor_version="_s, u"compatible_brands="_s})
        command_.options << u"-metadata"_s << name; // which an MP4 says of itself alone
    // A null character would end the argument early, as programs receive their arguments as
    // null-terminated strings.
    for (const auto &[name, is_told, value] : tags)
        if (!is_told && !value.isEmpty())
            command_.options << u"-metadata"_s << name + u'=' + value.left(longest_tag).remove(u'\0');
}

QStringList Conversion::arguments() const
{
    // Works on a copy, so a second call doesn't add the format twice.
    FfmpegArguments command = command_;
    // Without a muxer ffmpeg chooses the format by the extension of the output path, which is that
    // of the final file.
    if (!file_.muxer.isEmpty())
        command.options << u"-f"_s << file_.muxer.toString();
    return command.arguments(postprocess_path(progress_));
}

} // namespace

// The postfix keeps the output apart from the work file even where both have the same extension,
// since ffmpeg can't write to the file it is reading.
QString postprocess_path(const TProgressBloc &progress)
{
    using enum TPath::Dot;
    return TPath::ChangeExtension(TPath::PostfixFileName(progress.workfile_path, u"_postprocess", Last),
                                  TPath::ExtractExtension(progress.final_fqpath, Last), Last);
}

// A single input that ffmpeg can't open would end the whole conversion, so doubtful files are kept
// out beforehand. A format without a subtitle codec takes none.
bool can_embed(const TSubtitleFile &subtitle, const TProgressBloc &progress)
{
    return !subtitle.is_empty && subtitle.is_readable() && !progress.final_format().subtitles.isEmpty();
}

// The result refers to what belongs to the progress or the extras, so both must live as long as it
// is used.
const MediaReading &source_reading(const TProgressBloc &progress, const ConversionExtras &extras)
{
    return extras.film.isEmpty() ? progress.work_files.reading() : extras.film_reading;
}

QString conversion_obstacle(const TProgressBloc &progress, const ConversionExtras &extras)
{
    // Looks where add_media will take the sound from: the separate file if there is one, else the
    // film. An empty result means that nothing stands in the way.
    const MediaReading &reading =
        extras.sound.isEmpty() ? source_reading(progress, extras) : extras.sound_reading;
    if (progress.conversion.drops_picture() && !reading.sound())
        return translatable(u"This video has no sound."_s);
    return {};
}

QStringList convert_arguments(const Tydl_meta_information &information, const TProgressBloc &progress,
                              const ConversionExtras &extras, const EngineAbilities &abilities)
{
    Conversion conversion(progress, source_reading(progress, extras), abilities.encoders,
                          chosen_language(information, progress));
    // The film goes first because it sets the input that later steps refer to, and the cover
    // follows the film's own subtitles because their fonts decide its number.
    conversion.add_media(extras);
    conversion.add_subtitles(extras.subtitles);
    conversion.add_own_subtitles();
    conversion.add_cover(extras.cover);
    conversion.add_metadata(information, extras.title);
    return conversion.arguments();
}
