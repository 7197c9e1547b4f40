/*
 * Checks the record of one download through its life: progress is added up over the streams, a run
 * begins and ends, the record goes to JSON and back, and the working file tells whether it must be
 * converted. A line of output goes through ydl_progress.parse first, and compute_global_progress
 * then carries it over to the streams and totals. Writing and reading take a TextCipher for what
 * must not stand in clear, and this may fail by returning nothing.
 */
#include "core/crypto/cipher.h"
#include "engine/model/format_selection.h"
#include "engine/model/progress_bloc.h"
#include "tests/engine/model/recorded.h"
#include "tests/print.h"

#include <QJsonArray>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// The lambdas below can use the engine without a capture because it lives at namespace scope. Both
// directions share it, so what one enciphers the other can read.
const TTwoFishCryptoEngine cipher("password", "salt", "vector");
const TextCipher encrypt = [](const QString &text) { return cipher.encrypt(text); };
const TextCipher decrypt = [](const QString &text) { return cipher.decrypt(text); };
// Plays the cipher that fails, in either direction.
const TextCipher no_cipher = [](const QString &) { return std::nullopt; };

const QDateTime noon(QDate(2026, 3, 29), QTime(12, 0)); // the day on which summer time begins in Europe

QString text_of(const QJsonObject &json)
{
    return QString::fromUtf8(QJsonDocument(json).toJson());
}

TProgressBloc read(const QJsonObject &json, const TextCipher &by = decrypt, bool with_report = true)
{
    TProgressBloc progress;
    progress.json_read(json, by, with_report);
    return progress;
}

TStreamState stream(const QString &id, qint64 expected_size)
{
    TStreamState state;
    state.stream_id = id;
    state.expected_size = expected_size;
    return state;
}

TEST(Progress, FollowsARecordedDownloadToItsEnd)
{
    TProgressBloc progress;
    for (const Tydl_stream_spec &wanted :
         GetSelectedStreams(recorded_information("dash.json"), u"1+3", tgc_remux))
        progress.streams += TStreamState({}, wanted);

    QStringList steps;
    for (const QString &line : QString::fromUtf8(recorded("dash_download.txt")).split(u'\n'))
        if (progress.ydl_progress.parse(line) && progress.compute_global_progress())
            steps += u"%1:%2%"_s.arg(progress.ydl_progress.stream_index)
                         .arg(qRound(global_progress_percent(progress)));
    // The figure may fall. 91% fits a second stream that still counts as a tenth of the first,
    // 149535 / (149535 + 14953.5); once more is known of its size, the next step is 87%.
    EXPECT_THAT(steps, ElementsAre(u"0:23%"_s, u"0:31%"_s, u"0:78%"_s, u"0:91%"_s, u"1:87%"_s, u"1:93%"_s,
                                   u"1:100%"_s));
    EXPECT_EQ(progress.global_total, 149535 + 51081);
    EXPECT_EQ(progress.streams.first().state, yss_downloaded);
}

TEST(Progress, AddsUpItsStreams)
{
    TProgressBloc progress;
    progress.streams = {stream(u"1"_s, 1000), stream(u"2"_s, 0), stream(u"3"_s, 0)};
    // The f2 in the file name leads to the stream with the id 2, of which 500 of 2000 bytes are
    // there.
    progress.ydl_progress.parse(u"DLP|downloading|/1.2/a1.f2.mp4|x|generic|500|2000|NA|1|1|1|NA|NA");
    EXPECT_TRUE(progress.compute_global_progress());
    EXPECT_EQ(progress.ydl_progress.stream_index, 1);
    // The streams before the current one count as complete: 1000 + 500.
    EXPECT_EQ(progress.global_progress, 1500);
    // 1000 + 2000 are known, and the stream of unknown size adds a tenth of that, 300.
    EXPECT_EQ(progress.global_total, 3300) << "the third counts as a tenth";
    EXPECT_EQ(progress.streams[1].state, yss_downloading);

    // What tells nothing changes nothing.
    for (QStringView line :
         {u"DLP|downloading|/b.mp4|x|generic|9|9|NA|1|1|1|NA|NA",
          u"DLP|finished|a.f2.mp4|NA|generic|NA|9|NA|NA|NA|NA|NA|NA", u"PPP|started|a.f2.mp4|NA|Merger"}) {
        // The first line names a file without the id of a stream, and the last one tells of
        // merging, not of downloading. The 1500 must survive them, or the display would jump.
        progress.ydl_progress.parse(line);
        EXPECT_FALSE(progress.compute_global_progress());
        EXPECT_EQ(progress.global_progress, 1500);
    }
}

TEST(Progress, AnExactSizeIsEnough)
{
    TProgressBloc progress;
    // The record has no streams at all here, so the percentage comes from the line alone: 1000 of
    // 4000.
    progress.ydl_progress.parse(u"DLP|downloading|a.mp4|x|generic|1000|4000|NA|1|1|1|NA|NA");
    EXPECT_TRUE(progress.compute_global_progress());
    EXPECT_EQ(global_progress_percent(progress), 25);
}

TProgressBloc full_record()
{
    TProgressBloc progress;
    // The password is enciphered already while it is in memory, whereas the headers are held in
    // clear and become a matter for the cipher on writing. The second number in received is the
    // largest of 64 bits, more than a double can hold exactly.
    progress.request = {.url = u"https://example.com/watch?v=1"_s,
                        .headers = u"Referer:https://example.com/\r\n"_s,
                        .credential = {.credential_type = ECredentialType::ct_username_password,
                                       .username = u"jo"_s,
                                       .password = *encrypt(u"opensesame"_s)},
                        .origin = request_origin_clipboard,
                        .playlist_index = 3,
                        .received = {1, ~quint64(0)},
                        .is_from_home = true,
                        .leads_home = true};
    progress.tried.extra_params = {QString(antibot_parameter)};
    progress.final_name = u"Trial & Error"_s;
    progress.start_time = noon;
    progress.end_time = noon.addMSecs(1500);
    progress.user_wanted = true;
    progress.ydl_progress.parse(u"DLP|downloading|a.mp4|x|generic|1000|4000|NA|1|1|1|NA|NA");
    progress.streams = {stream(u"137"_s, 4000)};
    progress.streams.first().ext = u"mp4"_s;
    progress.conversion.set_target(tgc_mkv);
    progress.creatorPID = 42;
    return progress;
}

TEST(ProgressFile, GivesTheRecordBack)
{
    const QJsonObject json = full_record().json_write(encrypt);
    EXPECT_EQ(json["user_url"_L1], u"https://example.com/watch?v=1"_s);
    EXPECT_EQ(json["origin"_L1], u"request_origin_clipboard"_s);
    EXPECT_EQ(json["credential_type"_L1], u"username_password"_s);
    // Days since the end of 1899, with the time as a fraction. Noon must give .5 on this day too,
    // although in Europe only 11 hours have passed since midnight.
    EXPECT_EQ(json["start_time"_L1].toDouble(), 46110.5);

    const TProgressBloc progress = read(json);
    // Writing again compares the stored members without naming them. A member that is never
    // written would escape this, which is why single values are checked as well.
    EXPECT_EQ(progress.json_write(encrypt), json);
    EXPECT_EQ(progress.end_time, noon.addMSecs(1500));
    EXPECT_EQ(progress.request.build_url_hash(), full_record().request.build_url_hash());
    // Without the report, the last line of the downloader is not restored, though the file
    // contains it.
    EXPECT_FALSE(read(json, decrypt, false).ydl_progress.is_valid);

    QJsonObject older = json; // which copied the login of the settings
    older["friendly_name"_L1] = u"mine"_s;
    // The member friendly_name marks such a file, and its login then no longer counts as the
    // request's own.
    EXPECT_FALSE(read(older).request.has_own_credential());
}

TEST(ProgressFile, HoldsNoSecretInClear)
{
    TProgressBloc progress = full_record();
    // The lower-case authorization shows that the names of secret headers are recognised whatever
    // their case.
    progress.request.headers =
        u"Referer:https://example.com/\r\nCookie:id=%1\r\nauthorization:Bearer opensesame\r\n"_s.arg(
            QString(100, u'x'));
    progress.request.credential.password = u"opensesame"_s; // nobody enciphered it
    const QJsonObject json = progress.json_write(encrypt);
    EXPECT_THAT(text_of(json).toStdString(), Not(testing::AnyOf(HasSubstr("opensesame"), HasSubstr("id=x"))));
    EXPECT_EQ(read(json).request.headers, progress.request.headers);
    // If deciphering fails, the headers are lost as a whole, even the Referer.
    EXPECT_EQ(read(json, no_cipher).request.headers, QString());

    // If enciphering fails, the secret headers are left out rather than written in clear, and only
    // the Referer remains.
    EXPECT_EQ(read(progress.json_write(no_cipher)).request.headers, u"Referer:https://example.com/\r\n"_s);
}

TEST(ProgressFile, BringsBackNoForeignParameters)
{
    QJsonObject json = full_record().json_write(encrypt);
    // The option --exec would make yt-dlp run a command, so a file may not bring it back. Of the
    // three, only the parameter known to the program is accepted.
    json["extra_params"_L1] = QJsonArray{u"--exec"_s, QString(antibot_parameter), u"rm -r ~"_s};
    EXPECT_THAT(read(json).tried.extra_params, ElementsAre(QString(antibot_parameter)));
}

TEST(ProgressFile, MayBeOldOrDamaged)
{
    // The origin can also be given by the member from_radar. A name that is not known falls back
    // to the user as origin.
    EXPECT_EQ(read({{u"from_radar"_s, true}}).request.origin, request_origin_radar);
    EXPECT_TRUE(read({{u"asks_for_basic"_s, true}}).tried.asks_for_basic);
    EXPECT_EQ(read({{u"origin"_s, u"nonsense"_s}}).request.origin, request_origin_user);
    // A date out of range becomes an invalid one, and a text in place of the streams or a null
    // name does no harm to the rest, which keeps its defaults.
    const TProgressBloc odd = read({{u"start_time"_s, 1e300}, {u"streams"_s, u"x"_s}, {u"final_name"_s, {}}});
    EXPECT_FALSE(odd.start_time.isValid());
    EXPECT_EQ(odd.conversion.audio_format, u"copy"_s);
}

TEST(Progress, ARunBeginsAndEnds)
{
    TProgressBloc progress = full_record();
    // Before start_run this call leaves the status as it is; the same call after it sets an error.
    progress.SetCompleted(false, noon);
    EXPECT_EQ(progress.ydl_progress.status, u"downloading"_s);
    progress.start_run(noon);
    EXPECT_EQ(progress.final_name, u"Trial & Error"_s);
    progress.SetCompleted(false, noon);
    EXPECT_EQ(progress.ydl_progress.status, u"error"_s);
    // A later result replaces the earlier one, so the error does not stick.
    progress.SetCompleted(true, noon);
    EXPECT_EQ(progress.ydl_progress.status, u"finished"_s);
    EXPECT_EQ(progress.end_time, noon);
}

TEST(Progress, TheWorkingFileItselfTellsWhetherItHasToBeConverted)
{
    const QString mp4 = u"mov,mp4,m4a,3gp,3g2,mj2"_s;
    // The three flags say whether converting is needed as such, with subtitles to embed, and with
    // the loudness filter. Subtitles matter only if there is a picture, the filter only if there
    // is sound. A fitting container is not enough for mp4, since vp9 or opus still force a
    // conversion, and mp3 is converted even from mp3.
    const struct {
        etarget_container container;
        QString is_in;
        QStringList codecs; // of its picture and its sound
        bool alone;
        bool with_subtitles;
        bool with_even_loudness;
    } cases[] = {
        {tgc_remux, u"matroska,webm"_s, {u"vp9"_s, u"opus"_s}, false, true, true},
        {tgc_remux, u"ogg"_s, {{}, u"opus"_s}, false, false, true},
        {tgc_remux, u"gif"_s, {u"gif"_s, {}}, false, true, false},
        {tgc_mkv, u"matroska,webm"_s, {u"vp9"_s, u"opus"_s}, false, true, true},
        {tgc_mkv, mp4, {u"h264"_s, u"aac"_s}, true, true, true},
        {tgc_mp4, mp4, {u"h264"_s, u"aac"_s}, false, true, true},
        {tgc_mp4, mp4, {u"vp9"_s, u"aac"_s}, true, true, true},
        {tgc_mp4, mp4, {u"h264"_s, u"opus"_s}, true, true, true},
        {tgc_mp4, u"mpegts"_s, {u"h264"_s, u"aac"_s}, true, true, true},
        {tgc_mov, mp4, {{}, u"aac"_s}, false, false, true},
        {tgc_mp3, u"mp3"_s, {{}, u"mp3"_s}, true, true, true},
    };
    for (const auto &[container, is_in, codecs, alone, with_subtitles, with_even_loudness] : cases) {
        TProgressBloc progress{.final_fqpath = u"/target/a.mp4"_s};
        progress.conversion.set_target(container);
        MediaReading reading{
            .container = is_in,
            .streams = {{.kind = u"video"_s, .codec = codecs[0]}, {.kind = u"audio"_s, .codec = codecs[1]}}};
        // An empty codec in the table means that the file has no such stream.
        reading.streams.removeIf([](const MediaStream &stream) { return stream.codec.isEmpty(); });
        // The reading has to be in the record before the questions, because the answers depend on
        // it.
        progress.work_files.learn(reading);
        EXPECT_EQ(progress.postprocess_required(false), alone) << is_in.toStdString() << int(container);
        EXPECT_EQ(progress.postprocess_required(true), with_subtitles)
            << is_in.toStdString() << int(container);
        // Set only now, since the filter would change the two answers above.
        progress.conversion.audio_loudness = u"-af loudnorm"_s;
        EXPECT_EQ(progress.postprocess_required(false), with_even_loudness)
            << is_in.toStdString() << int(container);
    }
}

TEST(Progress, NamesTheFinalFileAndItsMuxer)
{
    TProgressBloc progress;
    progress.final_name = u" .. Trial: Error. "_s;
    // Blanks and dots at both ends are removed, and the colon, which some file systems forbid,
    // becomes its full-width twin. The number limits the length, with 0 for no limit of its own.
    EXPECT_EQ(progress.build_final_filename(0), u"Trial\uFF1A Error"_s);
    EXPECT_EQ(progress.build_final_filename(5), u"Trial"_s);

    const auto muxer = [&](const QString &path, etarget_container container) {
        progress.final_fqpath = path;
        progress.conversion.target_container = container;
        return progress.getConversionFormat();
    };
    // With tgc_remux the last extension of the path decides, and without one the name is empty. A
    // definite target overrules the extension: a.webm is written as matroska for tgc_mkv.
    EXPECT_EQ(muxer(u"~/a.b.webm"_s, tgc_remux), u"webm"_s);
    EXPECT_EQ(muxer(u"~/a.mkv"_s, tgc_remux), u"matroska"_s);
    EXPECT_EQ(muxer(u"~/a.m4a"_s, tgc_remux), u"mp4"_s);
    EXPECT_EQ(muxer(u"~/a"_s, tgc_remux), QString());
    EXPECT_EQ(muxer(u"~/a.webm"_s, tgc_mkv), u"matroska"_s);
    EXPECT_EQ(muxer(u"~/a.mov"_s, tgc_mov), u"mov"_s);
}

TEST(Progress, TellsSubtitlesApartByTheirAddress)
{
    TProgressBloc progress;
    EXPECT_TRUE(progress.subtitle_add({.is_selected = true, .sub_url = u"a"_s, .lang_code = u"en"_s}));
    EXPECT_TRUE(progress.subtitle_add({.sub_url = u"b"_s, .lang_code = u"fr"_s}));
    EXPECT_FALSE(progress.subtitle_add({.is_selected = true, .sub_url = u"b"_s, .lang_code = u"de"_s}));
    EXPECT_EQ(progress.subtitles.size(), 2);
    // The refused call still had an effect: the entry with the address b took over the new
    // language, so German finds it and fr finds nothing.
    EXPECT_EQ(progress.subtitle_select(u"German"), progress.subtitle_find(u"b"_s));
    EXPECT_EQ(progress.subtitle_select(u"fr"), nullptr);
    // Tells whether anything was selected, so a second call in a row says no.
    EXPECT_TRUE(progress.clear_subtitle_selection());
    EXPECT_FALSE(progress.clear_subtitle_selection());
}

} // namespace
