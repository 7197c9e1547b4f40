/*
 * Asks yt-dlp for progress lines with fields parted by "|" and reads them back.
 * ydl_progress_template() sets the order of the fields and parse() relies on it by position, so
 * the two must change together. split_reports() first separates reports that share a line, since
 * parse() wants exactly one. The JSON functions store the last valid report and restore it.
 */
#include "engine/model/ydl_progress.h"

#include <QRegularExpression>

#include <cmath>
#include <concepts>

using namespace Qt::StringLiterals;

namespace {

// yt-dlp writes NA for what it does not know.
void read_number(QStringView text, qint64 &value, bool &is_given)
{
    // With NA only the flag changes: the value of an earlier report stays, so readers have to look
    // at the flag first.
    if (const qint64 number = text.toLongLong(&is_given); is_given)
        value = number;
}

template <std::floating_point T>
void read_number(QStringView text, T &value, bool &is_given)
{
    const double number = text.toDouble(&is_given);
    // Qt reads "inf" and "nan" as numbers too, but JSON has no form for them, so they count as not
    // given.
    is_given = is_given && std::isfinite(number);
    if (is_given)
        value = T(number);
}

int whole_number(QStringView text, int otherwise)
{
    bool is_number = false;
    const int number = text.toInt(&is_number);
    return is_number ? number : otherwise;
}

// The numbers that are stored only where the last report had them.
template <class Parser, class Visit>
void for_each_number(Parser &parser, Visit visit)
{
    // json_write() and json_read() both walk this list, which keeps their keys and flags in step.
    // The visitor has to be generic, as the values are of type qint64, double and float.
    visit("pg_downloaded_bytes"_L1, parser.downloaded_bytes, parser.have_downloaded_bytes);
    visit("pg_total_bytes"_L1, parser.total_bytes, parser.have_total_bytes);
    visit("pg_total_bytes_estimate"_L1, parser.total_bytes_estimate, parser.have_total_bytes_estimate);
    visit("pg_elapsed"_L1, parser.elapsed, parser.have_elapsed);
    visit("pg_eta"_L1, parser.eta, parser.have_eta);
    visit("pg_speed"_L1, parser.speed, parser.have_speed);
}

} // namespace

bool TYdlProgressParser::parse(QStringView line)
{
    const QList<QStringView> parts = line.split(u'|');
    // The tag, four texts, six numbers and two fragment fields make 13 parts; a post-processor has
    // the tag and four texts, thus 5. Any other count, as from a "|" inside a field, refuses the
    // line.
    const bool is_download_report = parts.first() == "DLP"_L1 && parts.size() == 13;
    is_valid = is_download_report || (parts.first() == "PPP"_L1 && parts.size() == 5);
    if (!is_valid)
        return false;
    is_download = is_download_report;
    status = parts[1].toString();
    filename = parts[2].toString();
    tmpfilename = parts[3].toString();
    processor = parts[4].toString();
    // The report of a post-processor skips this, so the numbers and flags of the last download
    // report remain.
    if (is_download) {
        read_number(parts[5], downloaded_bytes, have_downloaded_bytes);
        read_number(parts[6], total_bytes, have_total_bytes);
        read_number(parts[7], total_bytes_estimate, have_total_bytes_estimate);
        read_number(parts[8], elapsed, have_elapsed);
        read_number(parts[9], eta, have_eta);
        read_number(parts[10], speed, have_speed);
        fragment_index = whole_number(parts[11], -1);
        fragment_count = whole_number(parts[12], 0);
        // An index of 0 is valid, a count of 0 is not. "NA" for either gives -1 or 0 and so turns
        // the flag off.
        have_fragment_info = fragment_index >= 0 && fragment_count > 0;
    }
    return true;
}

void TYdlProgressParser::json_write(QJsonObject &json) const
{
    // Members that the object already has under these keys are left as they are.
    if (!is_valid)
        return;
    json["pg_status"_L1] = status;
    json["pg_filename"_L1] = filename;
    json["pg_tmpfilename"_L1] = tmpfilename;
    json["pg_processor"_L1] = processor;
    json["pg_download"_L1] = is_download;
    json["pg_stream_index"_L1] = stream_index;
    for_each_number(*this, [&](QLatin1StringView key, auto value, bool is_given) {
        if (is_given)
            json[key] = value;
    });
    if (have_fragment_info) {
        json["pg_fragment_index"_L1] = fragment_index;
        json["pg_fragment_count"_L1] = fragment_count;
    }
}

void TYdlProgressParser::json_read(const QJsonObject &json)
{
    *this = {};
    // json_write() stores the status with each valid report, so an empty one means that there is
    // nothing to restore and the defaults stay.
    status = json["pg_status"_L1].toString();
    is_valid = !status.isEmpty();
    if (!is_valid)
        return;
    filename = json["pg_filename"_L1].toString();
    tmpfilename = json["pg_tmpfilename"_L1].toString();
    processor = json["pg_processor"_L1].toString();
    is_download = json["pg_download"_L1].toBool();
    stream_index = json["pg_stream_index"_L1].toInt();
    for_each_number(*this, [&](QLatin1StringView key, auto &value, bool &is_given) {
        is_given = json.contains(key);
        // The type comes from the member itself, so the byte count is read as a qint64 and the
        // speed as a float.
        if (is_given)
            value = json[key].toVariant().value<std::remove_reference_t<decltype(value)>>();
    });
    // Both fragment members are written together, so one key tells of both.
    have_fragment_info = json.contains("pg_fragment_count"_L1);
    if (have_fragment_info) {
        fragment_index = json["pg_fragment_index"_L1].toInt();
        fragment_count = json["pg_fragment_count"_L1].toInt();
    }
}

QStringList ydl_progress_template(bool knows_progress_delta)
{
    QStringList arguments{
        u"--progress-template"_s,
        u"download:DLP|%(progress.status)s|%(progress.filename)s|%(progress.tmpfilename)s|%(info.extractor)s"
        "|%(progress.downloaded_bytes)s|%(progress.total_bytes)s|%(progress.total_bytes_estimate)s"
        "|%(progress.elapsed)s|%(progress.eta)s|%(progress.speed)s|%(progress.fragment_index)s"
        "|%(progress.fragment_count)s"_s,
        u"--progress-template"_s,
        u"postprocess:PPP|%(progress.status)s|%(progress.filename)s|%(progress.tmpfilename)s"
        "|%(progress.postprocessor)s"_s,
    };
    // At most one report in half a second.
    if (knows_progress_delta)
        arguments << u"--progress-delta"_s << u"0.5"_s;
    return arguments;
}

QStringList split_reports(QStringView line)
{
    // The name of the post-processor runs into the next report, its own message or a note on deleted files.
    static const QRegularExpression report(
        uR"(PPP\|[^|]*\|[^|]*\|[^|]*\|\w+?(?=DLP\||PPP\||\[|Deleting original file|$))"_s);
    QStringList parts;
    for (;;) {
        // Anchored, so only a report at the very start is taken off and a "PPP|" within other text
        // splits nothing. "PPP|finished|a.mp4|NA|MergerDeleting original file b.mp4" gives the
        // report up to "Merger", then the message as the rest.
        const QRegularExpressionMatch match = report.match(line, 0, QRegularExpression::NormalMatch,
                                                           QRegularExpression::AnchorAtOffsetMatchOption);
        if (!match.hasMatch())
            break;
        parts += match.captured();
        line = line.sliced(match.capturedEnd());
    }
    if (!line.isEmpty())
        parts += line.toString();
    return parts;
}
