/*
 * Keeps the record of one download: it turns the reports of yt-dlp into bytes over all streams,
 * converts the record to JSON and back, and decides whether ffmpeg still has work to do. A report
 * has to be in ydl_progress before compute_global_progress runs; that updates the streams and the
 * totals which global_progress_percent divides. Questions about the final file rest on the look
 * into the work file where there is one, else on what the page told.
 */
#include "engine/model/progress_bloc.h"

#include "core/crypto/cipher.h"
#include "core/paths/path_parts.h"
#include "core/paths/valid_names.h"
#include "core/time/day_number.h"
#include "core/types/plain_json.h"
#include "engine/model/credential.h"

#include <QJsonArray>
#include <QRegularExpression>

#include <algorithm>
#include <utility>

using namespace Qt::StringLiterals;

namespace {

// Headers that lose nothing in harmless_headers are stored as plain text. Others are enciphered
// whole; where there is no cipher or it fails, only the harmless ones are kept.
QString stored_headers(const QString &headers, const TextCipher &encrypt)
{
    if (harmless_headers(headers) == headers)
        return headers;
    if (const std::optional<QString> text = encrypt ? encrypt(headers) : std::nullopt)
        return *text;
    return harmless_headers(headers);
}

// The text itself tells whether it was enciphered, so plain headers come back without a cipher.
// Enciphered ones that can't be read give an empty text.
QString read_headers(const QString &stored, const TextCipher &decrypt)
{
    if (!TTwoFishCryptoEngine::can_decrypt(stored))
        return stored;
    return decrypt ? decrypt(stored).value_or(QString()) : QString();
}

// yt-dlp writes the stream 137 into "name.f137.mp4". Ids can be as short as "0", which many a name holds.
qsizetype current_stream(const QList<TStreamState> &streams, const QString &path)
{
    if (streams.size() == 1)
        return 0;
    const QString name = TPath::ExtractFileName(path);
    // The strict pattern is tried on all streams before the bare id. With the streams "0" and
    // "137", "Top 10.f137.mp4" gives the second; the bare "0" would have matched first.
    for (const auto &pattern : {u".f%1."_s, u"%1"_s})
        for (qsizetype index = 0; index < streams.size(); ++index)
            if (name.contains(pattern.arg(streams[index].stream_id)))
                return index;
    return -1;
}

QString extension_of(const QString &path)
{
    return TPath::ExtractExtension(path, TPath::Dot::Last).mid(1);
}

} // namespace

void TProgressBloc::start_run(const QDateTime &now)
{
    start_time = now;
    end_time = {};
    init_progress();
    live_iteration = 0;
}

void TProgressBloc::SetCompleted(bool success, const QDateTime &now)
{
    if (success)
        ydl_progress.status = u"finished"_s;
    else if (ydl_progress.status.isEmpty())
        ydl_progress.status = u"error"_s;
    end_time = now;
}

bool TProgressBloc::compute_global_progress()
{
    const TYdlProgressParser &report = ydl_progress;
    if (!report.is_valid || !report.is_download || !report.have_downloaded_bytes ||
        !(report.have_total_bytes || report.have_total_bytes_estimate))
        return false;
    const double total = report.have_total_bytes_estimate ? report.total_bytes_estimate : report.total_bytes;
    const qsizetype current = current_stream(streams, report.filename);
    ydl_progress.stream_index = int(current);
    if (streams.isEmpty()) {
        global_progress = double(report.downloaded_bytes);
        global_total = total;
        return true;
    }
    // The file fits none of the streams: the totals keep their last values, though stream_index is
    // already -1.
    if (current < 0)
        return false;

    TStreamState &stream = streams[current];
    stream.downloaded_size = report.downloaded_bytes;
    // A double beyond the range of qint64 has no defined conversion, hence the bound.
    stream.expected_size = qint64(qBound(0.0, total, 0x1p62));
    if (report.have_total_bytes && report.status == "downloading"_L1) // at the end it is what has come
        stream.served_size = stream.expected_size;
    stream.state = stream.downloaded_size < stream.expected_size ? yss_downloading : yss_downloaded;

    double downloaded = 0;
    double expected = 0;
    // Streams before the current one count with their full expected size. If the picture has 300
    // of 900 bytes and the size of the sound is unknown, the sound adds 90 and the result is 300
    // of 990.
    for (qsizetype index = 0; index < streams.size(); ++index) {
        TStreamState &part = streams[index];
        const bool is_to_come = index > current;
        // A size that nobody knows yet is taken for a tenth of the others: mostly it is the sound.
        expected +=
            is_to_come && part.expected_size <= 0 ? std::trunc(expected / 10) : double(part.expected_size);
        downloaded += double(index < current ? part.expected_size : part.downloaded_size);
        if (is_to_come && part.downloaded_size <= 0)
            part.state = yss_unavailable;
    }
    global_progress = downloaded;
    // Keeps the total from falling below what has come when an expected size was too low.
    global_total = std::max(downloaded, expected);
    return true;
}

QJsonObject TProgressBloc::json_write(const TextCipher &encrypt) const
{
    // The record, tried and request share one flat object, so their field names must not clash.
    // What needs a cipher, another name or a conversion is added by hand, and json_read has to
    // match it.
    QJsonObject json = fields_as_json(*this);
    write_fields(json, tried);
    write_fields(json, request);
    json["work_files"_L1] = work_files.json_write();
    json["user_url"_L1] = request.url;
    json["request_headers"_L1] = stored_headers(request.headers, encrypt);
    json["page_headers"_L1] = stored_headers(request.page_headers, encrypt);
    json["page_title"_L1] = request.title;
    write_credential(json, request.credential);
    json["anonymous"_L1] = request.is_anonymous;
    json["start_time"_L1] = to_day_number(start_time);
    json["timestamp"_L1] = to_day_number(end_time);
    ydl_progress.json_write(json);
    conversion.json_write(json);
    QJsonArray states;
    for (const TStreamState &stream : streams)
        states += stream.json_write();
    json["streams"_L1] = states;
    return json;
}

void TProgressBloc::json_read(const QJsonObject &json, const TextCipher &decrypt, bool with_report)
{
    // The plain fields have to come first: steps below filter or replace what was read here, such
    // as tried.extra_params and refusing_page.
    read_fields(json, *this);
    read_fields(json, tried);
    read_fields(json, request);
    const QJsonObject files = json["work_files"_L1].toObject();
    work_files.json_read(files);
    if (!json.contains("deliveries"_L1)) // older files have both in one
        read_fields(files, deliveries);
    // A parameter can make yt-dlp run any program.
    tried.extra_params.removeIf([](const QString &parameter) { return parameter != antibot_parameter; });

    request.url = json["user_url"_L1].toString();
    request.headers = read_headers(json["request_headers"_L1].toString(), decrypt);
    request.page_headers = read_headers(json["page_headers"_L1].toString(), decrypt);
    if (json["from_radar"_L1].toBool()) // older files know no more of its origin
        request.origin = request_origin_radar;
    if (refusing_page.isEmpty()) // older files have all that were asked
        refusing_page = json["login_pages"_L1].toArray().last().toString();
    request.title = json["page_title"_L1].toString();
    request.credential = read_credential(json);
    if (!request.credential.friendly_name.isEmpty()) // an older version's copy of one in the settings
        request.credential = {};
    request.is_anonymous = json["anonymous"_L1].toBool();
    start_time = from_day_number(json["start_time"_L1].toDouble());
    end_time = from_day_number(json["timestamp"_L1].toDouble());
    if (with_report)
        ydl_progress.json_read(json);
    conversion.json_read(json);
    // Appends, so streams that were there before would stay in front.
    for (const auto &state : json["streams"_L1].toArray())
        streams.emplace_back().json_read(state.toObject());
}

// Ids stand in list order, and delivered_file compares the text: the same streams in another order
// count as different.
QString TProgressBloc::stream_ids() const
{
    QStringList ids;
    for (const TStreamState &stream : streams)
        ids += stream.stream_id;
    return ids.join(u'+');
}

// Path and streams both have to match, and are_outdated rules out even a match. The pointer leads
// into deliveries.delivered and holds only until that list changes.
const DeliveredFile *TProgressBloc::delivered_file() const
{
    const auto found = std::ranges::find_if(deliveries.delivered, [&](const DeliveredFile &file) {
        return file.path == final_fqpath && file.streams == stream_ids();
    });
    return found == deliveries.delivered.end() || deliveries.are_outdated ? nullptr : &*found;
}

// The reading counts only if the work file, where there is one, belongs to the streams now chosen.
// Else the page's codecs decide: with just an audio codec there is no picture; with neither known,
// one is assumed.
bool TProgressBloc::has_picture() const
{
    const MediaReading &reading = work_files.reading();
    const bool is_of_others = work_files.has_file() && !work_files.has_file_of(stream_ids());
    return reading.is_known() && !is_of_others ? reading.picture() != nullptr
                                               : !video_type.isEmpty() || audio_type.isEmpty();
}

bool TProgressBloc::postprocess_required(bool has_subtitles) const
{
    const MediaReading &reading = work_files.reading();
    const bool evens_loudness =
        !conversion.audio_loudness.isEmpty() && (reading.sound() || !reading.is_known());
    if (conversion.drops_picture() || evens_loudness || (has_subtitles && has_picture()) ||
        work_files.is_cut())
        return true;
    if (conversion.target_container == tgc_remux) {
        const bool may_be_music =
            live_stream && !reading.is_known() && video_type.isEmpty(); // at the program's end
        return may_be_music || own_extension() != extension_of(workfile_path);
    }
    const FileFormat &target = final_format();
    // The right container alone isn't enough: each picture or sound has to be one that the target
    // keeps. Streams of other kinds, such as data, are no reason to convert.
    return !reading.is_in(target.muxer) ||
           !std::ranges::all_of(reading.streams, [&](const MediaStream &stream) {
               return !(stream.is_picture() || stream.is_sound()) || conversion.keeps(stream, target);
           });
}

QString TProgressBloc::build_final_filename(qsizetype max_length) const
{
    // Dots and spaces go from both ends only: " .A. b. " becomes "A. b".
    static const QRegularExpression outer(u"^[ .]+|[ .]+$"_s);
    return TPath::MakeValidFileNameOnly(QString(final_name).remove(outer), max_length);
}

// All is recorded in Matroska, which nobody takes for music.
QString TProgressBloc::own_extension() const
{
    const QString music = live_stream ? music_extension(work_files.reading()) : QString();
    return music.isEmpty() ? extension_of(workfile_path) : music;
}

const FileFormat &TProgressBloc::final_format() const
{
    // For tgc_remux the extension in final_fqpath decides, so that path has to be set before.
    // Otherwise the first possible extension counts, and there has to be at least one.
    const bool keeps_container = conversion.target_container == tgc_remux;
    return file_format(keeps_container ? extension_of(final_fqpath)
                                       : possible_extensions(conversion.target_container).first());
}

QString TProgressBloc::getConversionFormat() const
{
    return final_format().muxer.toString();
}

// A known address keeps its place in the list, but all else is overwritten, is_selected too.
bool TProgressBloc::subtitle_add(const TSubtitleFile &subtitle)
{
    const auto known = std::ranges::find(subtitles, subtitle.sub_url, &TSubtitleFile::sub_url);
    if (known == subtitles.end()) {
        subtitles += subtitle;
        return true;
    }
    *known = subtitle;
    return false;
}

const TSubtitleFile *TProgressBloc::subtitle_find(const QString &sub_url) const
{
    const auto found = std::ranges::find(subtitles, sub_url, &TSubtitleFile::sub_url);
    return found == subtitles.end() ? nullptr : &*found;
}

// The first match in list order wins. The pointer holds only until subtitles changes.
const TSubtitleFile *TProgressBloc::subtitle_select(QStringView language_id) const
{
    const auto found = std::ranges::find_if(
        subtitles, [&](const TSubtitleFile &subtitle) { return subtitle.match_id(language_id, true); });
    return found == subtitles.end() ? nullptr : &*found;
}

bool TProgressBloc::clear_subtitle_selection()
{
    bool had_selection = false;
    for (TSubtitleFile &subtitle : subtitles)
        had_selection |= std::exchange(subtitle.is_selected, false);
    return had_selection;
}

// An unknown total gives 0, and 300 of 990 about 30.3. The cap matters where no streams are known:
// there more bytes can come than the total that was reported.
float global_progress_percent(const TProgressBloc &progress)
{
    if (progress.global_progress <= 0 || progress.global_total <= 0)
        return 0;
    return float(std::min(progress.global_progress * 100 / progress.global_total, 100.0));
}
