/*
 * Turns one track of a DASH manifest into an HLS playlist, anew for each state of a live manifest.
 * The XML becomes a tree of Element, representations() makes a chain of four levels for each
 * track, and Segments computes from such a chain the pieces of one period and their lines.
 * playlist() appends what is new to pieces_, drops old pieces from the front and counts them in
 * dropped_. The lead that take_clock() stores decides how far a live stream has come, for the
 * playlists made after it.
 */
#include "engine/item/dash_track.h"

#include "engine/model/live_manifest.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

// Bounds the recursion of read_element(). The manifest is at depth 0 and the S of a timeline
// within a Representation at 6, so what is used here fits.
constexpr int deepest_element = 8;
constexpr qsizetype most_pieces = 10'000;
constexpr qint64 most_looked_at = 1'000'000;  // a short manifest can name any number
constexpr qsizetype pieces_to_begin_with = 3; // of a live stream, as ffmpeg does

// A node of the manifest's tree. Elements holds bare pointers into it, so the root has to outlive
// them unchanged; pieces_ therefore keeps finished text.
struct Element {
    QString name = {};
    QXmlStreamAttributes attributes = {};
    QString text = {};
    std::vector<Element> children = {};

    QString operator[](const char *attribute) const
    {
        return attributes.value(QLatin1StringView(attribute)).toString();
    }
};
using Elements = QList<const Element *>;

Element read_element(QXmlStreamReader &xml, int depth = 0)
{
    Element element{xml.name().toString(), xml.attributes()};
    // Both ways read up to the end tag, so the parent's loop goes on with the next sibling.
    if (element.name == "BaseURL"_L1 || depth == deepest_element)
        element.text = xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed();
    else
        while (xml.readNextStartElement())
            element.children.push_back(read_element(xml, depth + 1));
    return element;
}

Elements children(const Elements &parents, const char *name)
{
    Elements found;
    for (const Element *parent : parents)
        for (const Element &child : parent->children)
            if (child.name == QLatin1StringView(name))
                found += &child;
    return found;
}

// Of those that lie within each other, from the outermost, the innermost that has it.
QString inherited(const Elements &levels, const char *attribute, const QString &otherwise = {})
{
    QString value = otherwise;
    for (const Element *level : levels)
        if (!(*level)[attribute].isEmpty())
            value = (*level)[attribute];
    return value;
}

// Each as the manifest, the period, the adaptation set and itself. Subtitles don't count.
QList<Elements> representations(const Element &manifest)
{
    static const QRegularExpression text(u"^text|ttml|stpp|wvtt"_s);
    QList<Elements> found;
    for (const Element *period : children({&manifest}, "Period"))
        for (const Element *set : children({period}, "AdaptationSet"))
            for (const Element *representation : children({set}, "Representation")) {
                // The order matters: Segments takes the manifest from 0, the period from 1 and the
                // representation from the end.
                const Elements levels{&manifest, period, set, representation};
                if (!(inherited(levels, "mimeType") + inherited(levels, "codecs")).contains(text))
                    found += levels;
            }
    return found;
}

// The pieces of one representation in one period.
class Segments {
public:
    struct Segment {
        // Counts from 0 within the period, across its runs; address() adds startNumber. The time
        // is in units of the timescale, the other two are in seconds.
        qint64 index = 0;
        quint64 time = 0;
        double end = 0;
        double length = 0;
    };

    // Rules go from the outermost level inwards, lists after templates, so inherited() lets the
    // inner one win and fills what it lacks from outside.
    Segments(const Elements &levels, const QUrl &url)
        : levels_(levels),
          rules_(children(levels, "SegmentTemplate") + children(levels, "SegmentList")),
          listed_(children(rules_, "SegmentURL")),
          base_(url)
    {
        // A BaseURL may be relative to that of the level above, hence the order. Of several at one
        // level the first counts.
        for (const Element *level : levels)
            if (const Elements bases = children({level}, "BaseURL"); !bases.isEmpty())
                base_ = base_.resolved(QUrl(bases.first()->text));
    }

    // Those that end between two times of the presentation, or the last of them.
    QList<Segment> between(double from, double to) const
    {
        const double scale = inherited(rules_, "timescale", u"1"_s).toDouble();
        const quint64 offset = inherited(rules_, "presentationTimeOffset").toULongLong();
        QList<Segment> segments;
        Segment next{.time = offset};
        qint64 looked_at = 0;
        // Adds a run of pieces of equal length and moves next behind it. A negative count stands
        // for as many as fit before the end; a given count isn't cut there.
        const auto add_run = [&](quint64 duration, double count) {
            const double length = double(duration) / scale;
            const double start =
                dash_seconds((*levels_[1])["start"]) + (double(next.time) - double(offset)) / scale;
            if (!(length > 0.001))
                return;
            // With 10 s left and pieces of 4 s that is 2.5: a live stream gets the 2 that are
            // complete, a finished one 3.499 and so 3.
            if (count < 0) // up to the end, where the last one of a stream that is over may be shorter
                count = (to - start) / length + (is_live(*levels_[0]) ? 0 : 0.999);
            // Cuts off the fraction. Negative numbers and NaN give 0, and the cap keeps the
            // conversion to qint64 in range.
            const auto whole = [](double number) { return number > 0 ? qint64(std::min(number, 1e12)) : 0; };
            const qint64 end = whole(count);
            // Skips known pieces without walking through them: for a run that starts at 0 with
            // pieces of 4 s, 8 s known means beginning with index 2, which ends at 12.
            const qint64 first = std::max(whole((from - start) / length), end - most_pieces);
            for (qint64 i = first; i < end && ++looked_at <= most_looked_at; ++i)
                segments += {next.index + i, next.time + quint64(i) * duration,
                             start + double(i + 1) * length, length};
            segments.remove(0, std::max<qsizetype>(segments.size() - most_pieces, 0));
            // By the whole run, with what was skipped, or the numbers and times of later runs
            // would shift.
            next = {next.index + end, next.time + quint64(end) * duration};
        };

        const Elements timeline = children(children(rules_, "SegmentTimeline"), "S");
        for (const Element *run : timeline) {
            next.time = inherited({run}, "t", QString::number(next.time)).toULongLong();
            // This counts the repeats after the first piece: 2 makes three pieces, none makes one,
            // a negative number leaves the end open.
            const int repeats = (*run)["r"].toInt();
            add_run((*run)["d"].toULongLong(), repeats < 0 ? -1 : repeats + 1.0);
        }
        if (timeline.isEmpty())
            add_run(inherited(rules_, "duration").toULongLong(),
                    listed_.isEmpty() ? -1 : double(listed_.size()));
        return segments;
    }

    QByteArray lines(const Segment &segment) const
    {
        // The header goes with each piece rather than once at the top, as playlist() removes
        // pieces from the front and periods may differ in it.
        const Elements heads = children(rules_, "Initialization");
        // Empty for a template, whose media then comes from the rules; in a list the piece's own
        // SegmentURL has the last word.
        const Elements own = listed_.mid(segment.index, 1);
        QByteArray text;
        if (const QString head = inherited(rules_, "initialization"); !head.isEmpty() || !heads.isEmpty()) {
            text = "#EXT-X-MAP:URI=\"" + address(inherited(heads, "sourceURL", head), segment) + '"';
            if (const QByteArray range = byte_range(inherited(heads, "range")); !range.isEmpty())
                text += ",BYTERANGE=\"" + range + '"';
            text += '\n';
        }
        text += "#EXTINF:" + QByteArray::number(segment.length, 'f') + ",\n";
        if (const QByteArray range = byte_range(inherited(own, "mediaRange")); !range.isEmpty())
            text += "#EXT-X-BYTERANGE:" + range + '\n';
        return text + address(inherited(rules_ + own, "media"), segment) + '\n';
    }

    static bool is_live(const Element &manifest) { return manifest["type"] == "dynamic"_L1; }

private:
    static QByteArray byte_range(const QString &range)
    {
        const quint64 first = range.section(u'-', 0, 0).toULongLong();
        const quint64 last = range.section(u'-', 1).toULongLong();
        // DASH names the first and the last byte, HLS a length and an offset: "800-1999" becomes
        // "1200@800".
        return last > first ? QByteArray::number(last - first + 1) + '@' + QByteArray::number(first)
                            : QByteArray();
    }

    QByteArray address(const QString &pattern, const Segment &segment) const
    {
        const quint64 number =
            inherited(rules_, "startNumber", u"1"_s).toULongLong() + quint64(segment.index);
        const QHash<QString, QString> values{{u"RepresentationID"_s, (*levels_.last())["id"]},
                                             {u"Bandwidth"_s, (*levels_.last())["bandwidth"]},
                                             {u"Number"_s, QString::number(number)},
                                             {u"Time"_s, QString::number(segment.time)},
                                             {QString(), u"$"_s}};
        // The odd parts lie between dollar signs: "seg-$Number%05d$.m4s" has "Number%05d" in the
        // middle, which becomes "00042" for number 42. A "$$" leaves an empty name, for which the
        // table has "$".
        QStringList parts = pattern.split(u'$');
        for (qsizetype i = 1; i < parts.size(); i += 2) { // like "Number%05d"
            const int width = parts[i].section(u'%', 1).remove(u'd').left(2).toInt();
            parts[i] = values.value(parts[i].section(u'%', 0, 0)).rightJustified(width, u'0');
        }
        // ffmpeg takes only pieces whose address ends as their content should. The server sees none of that.
        QUrl url = base_.resolved(QUrl(parts.join(QString())));
        url.setFragment(inherited(levels_, "mimeType").endsWith("webm"_L1) ? u".mkv"_s : u".mp4"_s);
        return url.toEncoded();
    }

    Elements levels_;
    Elements rules_;
    Elements listed_;
    QUrl base_;
};

// Of the period, in the presentation; or as far as it has come.
double end_of(const Element &manifest, const Element *period, double live_edge)
{
    const Elements periods = children({&manifest}, "Period");
    const Element *following = periods.value(periods.indexOf(period) + 1);
    // The earliest limit wins: an edge of 100 s, a duration up to 60 and a successor at 50 give
    // 50.
    double end = live_edge;
    if (const double length = dash_seconds((*period)["duration"]); length > 0)
        end = std::min(end, dash_seconds((*period)["start"]) + length);
    if (following && !(*following)["start"].isEmpty())
        end = std::min(end, dash_seconds((*following)["start"]));
    return end;
}

QDateTime read_time(const QString &text)
{
    QDateTime time = QDateTime::fromString(text, Qt::ISODateWithMs);
    // A time without a zone would count as local, and the live edge would be off by the distance
    // from UTC.
    if (time.timeSpec() == Qt::LocalTime)
        time.setTimeSpec(Qt::UTC);
    return time;
}

// A manifest may have the time too, though perhaps that when it was written.
QDateTime present_time(const Element &manifest, const QDateTime &of_server)
{
    QDateTime time = of_server;
    for (const Element *clock : children({&manifest}, "UTCTiming"))
        if ((*clock)["schemeIdUri"].startsWith("urn:mpeg:dash:utc:direct:"_L1))
            time = std::max(time, read_time((*clock)["value"]));
    return time.isValid() ? time : QDateTime::currentDateTimeUtc();
}

Element read_manifest(QXmlStreamReader &xml)
{
    xml.setNamespaceProcessing(false); // some use a prefix that they don't declare
    xml.readNextStartElement();
    return read_element(xml);
}

} // namespace

QUrl DashTrack::clock_to_ask(const QByteArray &text, const QUrl &url)
{
    // Only the first call reads the manifest; later ones return an empty address, even if the
    // first found none.
    if (std::exchange(knows_clock_, true))
        return {};
    QXmlStreamReader xml(text);
    const Element manifest = read_manifest(xml);
    for (const Element *clock : children({&manifest}, "UTCTiming"))
        if ((*clock)["schemeIdUri"].startsWith("urn:mpeg:dash:utc:http-"_L1))
            return url.resolved(QUrl((*clock)["value"].section(u' ', 0, 0, QString::SectionSkipEmpty)));
    return {};
}

void DashTrack::take_clock(const QDateTime &time)
{
    // Keeps the difference, so that it holds for later playlists: 12:00:05 there and 12:00:00 here
    // give 5000 ms.
    if (time.isValid())
        clock_lead_ = std::chrono::milliseconds(QDateTime::currentDateTimeUtc().msecsTo(time));
}

QByteArray DashTrack::playlist(const QByteArray &text, const QUrl &url, const QDateTime &server_time)
{
    QXmlStreamReader xml(text);
    const Element manifest = read_manifest(xml);
    // Broken XML counts as having no tracks: the playlist repeats the known pieces without an end
    // mark, so the player can ask again.
    const QList<Elements> all = xml.hasError() ? QList<Elements>() : representations(manifest);
    if (id_.isEmpty() && number_ < all.size())
        id_ = (*all[number_].last())["id"];

    const bool is_live = Segments::is_live(manifest);
    const QDateTime start = read_time(manifest["availabilityStartTime"]);
    const QDateTime now = clock_lead_ ? QDateTime::currentDateTimeUtc().addMSecs(clock_lead_->count())
                                      : present_time(manifest, server_time);
    const double edge =
        is_live ? double(start.msecsTo(now)) / 1000 : dash_seconds(manifest["mediaPresentationDuration"]);

    // Asked before the loop, which fills pieces_ itself as it goes from period to period.
    const bool is_first = pieces_.isEmpty();
    for (const Elements &levels : all) {
        if ((*levels.last())["id"] != id_)
            continue;
        const Segments segments(levels, url);
        const double known = pieces_.isEmpty() ? 0 : pieces_.last().end;
        auto found = segments.between(known, end_of(manifest, levels[1], edge));
        // Rounding may bring the last known piece once more. With 8 s known and a length of 4 s,
        // its middle at 6 lies before 8 and it goes; the next, with its middle at 10, stays.
        found.removeIf(
            [&](const auto &one) { return !pieces_.isEmpty() && one.end - one.length / 2 < known; });
        if (is_first && is_live)
            found = found.last(std::min(found.size(), pieces_to_begin_with));
        for (const Segments::Segment &segment : found)
            pieces_ += {segment.end, segment.length, segments.lines(segment)};
    }

    if (!is_live && pieces_.size() >= most_pieces) // its beginning is missing: better nothing than that
        pieces_.clear();

    // What the server no longer has would be waited for in vain.
    const double depth = dash_seconds(manifest["timeShiftBufferDepth"]);
    // Without a depth nothing counts as gone. With 30 s and a last end of 100, pieces that end by
    // 70 go.
    const auto has_gone = [&](const Piece &piece) {
        return is_live && depth > 0 && piece.end <= pieces_.last().end - depth;
    };
    // At least one piece stays, as its end tells the next call where to go on. dropped_ becomes
    // the media sequence, so the remaining pieces keep their numbers.
    for (; pieces_.size() > most_pieces || (pieces_.size() > 1 && has_gone(pieces_.first())); ++dropped_)
        pieces_.removeFirst();

    QByteArray lines;
    double longest = 1;
    for (const Piece &piece : std::as_const(pieces_)) {
        lines += piece.lines;
        longest = std::max(longest, piece.length);
    }
    return "#EXTM3U\n#EXT-X-TARGETDURATION:" + QByteArray::number(std::ceil(longest), 'f', 0) +
           "\n#EXT-X-MEDIA-SEQUENCE:" + QByteArray::number(dropped_) + '\n' + lines +
           (is_live || xml.hasError() ? "" : "#EXT-X-ENDLIST\n");
}
