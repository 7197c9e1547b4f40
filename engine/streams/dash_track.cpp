/*
 * Turns the DASH manifest of a film or live stream into an HLS playlist of one representation.
 * playlist() reads the text into a tree of elements, lists the representations of each period,
 * counts the pieces that follow the last known one and adds their lines to `pieces_`, from which
 * the whole playlist is written. For a live stream it is called again with each newer manifest, so
 * `pieces_`, `dropped_` and `id_` carry over from call to call. The clock of the server can be
 * asked for once by clock_to_ask(); take_clock() has to come before the playlist() that should
 * reckon with it.
 */
#include "engine/streams/dash_track.h"

#include "engine/model/live_manifest.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

#include <algorithm>
#include <cmath>
#include <ranges>
#include <utility>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

// Bounds the recursion of read_element(), whatever the manifest nests. The deepest element used
// here, an S in a SegmentTimeline of a representation, is at 6, counted from the manifest at 0.
constexpr int deepest_element = 8;
// Limits both how many new pieces one manifest may bring and how many are kept.
constexpr qint64 most_live_pieces = 10'000;
constexpr qsizetype longest_playlist = 32 << 20; // that of a day's film has some 10 MB
constexpr qint64 pieces_to_begin_with = 3;       // of a live stream, as ffmpeg does

// The tree owns its elements, while `Elements` only points into it. So the manifest must stay
// where it is, unchanged, as long as a `Segments` made from it is in use.
struct Element {
    QString name = {};
    QXmlStreamAttributes attributes = {};
    QString text = {};
    std::vector<Element> children = {};

    // A missing attribute gives an empty string, so callers can't tell it from an empty one.
    QString operator[](const char *attribute) const
    {
        return attributes.value(QLatin1StringView(attribute)).toString();
    }
};
using Elements = QList<const Element *>;

// The reader must be at a start element and is left at the end of it. An error ends all the loops,
// and the caller finds it in the reader.
Element read_element(QXmlStreamReader &xml, int depth = 0)
{
    Element element{xml.name().toString(), xml.attributes()};
    // Reading the text takes the reader to the end tag without recursion, so at the limit whatever
    // lies deeper is skipped.
    if (element.name == "BaseURL"_L1 || depth == deepest_element)
        element.text = xml.readElementText(QXmlStreamReader::SkipChildElements).trimmed();
    else
        while (xml.readNextStartElement())
            element.children.push_back(read_element(xml, depth + 1));
    return element;
}

// Keeps the order of the parents, so that what was found from the outermost to the innermost level
// can be given to inherited().
Elements children(const Elements &parents, const char *name)
{
    Elements found;
    for (const Element *parent : parents)
        for (const Element &child : parent->children)
            if (child.name == QLatin1StringView(name))
                found += &child;
    return found;
}

// An attribute holds for all elements within, unless one has its own. `levels` begins with the outermost.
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
    // The anchor belongs to "text" alone, which must begin the MIME type; the others may also be
    // in the codecs, as with "application/mp4" and "stpp".
    static const QRegularExpression text(u"^text|ttml|stpp|wvtt"_s);
    QList<Elements> found;
    for (const Element *period : children({&manifest}, "Period"))
        for (const Element *set : children({period}, "AdaptationSet"))
            for (const Element *representation : children({set}, "Representation")) {
                // Others rely on these places: the manifest is the first, the period the second,
                // the representation the last.
                const Elements levels{&manifest, period, set, representation};
                if (!(inherited(levels, "mimeType") + inherited(levels, "codecs")).contains(text))
                    found += levels;
            }
    return found;
}

// Pieces of one length that follow each other. A short manifest can name any number, so they are only counted
// until it is known which are needed.
struct Run {
    qint64 index = 0; // of the first
    // In units of the timescale, with the offset of the period still in it, as $Time$ wants it.
    quint64 time = 0;
    quint64 duration = 0;
    double start = 0; // in the presentation, in seconds
    double length = 0;
    qint64 count = 0;

    double end() const { return start + double(count) * length; }

    void skip(qint64 pieces)
    {
        // Callers may ask for less than none or more than there are. A run that is used up stays
        // where its next piece would be.
        pieces = std::clamp<qint64>(pieces, 0, count);
        index += pieces;
        time += quint64(pieces) * duration;
        start += double(pieces) * length;
        count -= pieces;
    }
};

// The pieces of one representation in one period.
class Segments {
public:
    Segments(const Elements &levels, const QUrl &url)
        : levels_(levels),
          rules_(children(levels, "SegmentTemplate") + children(levels, "SegmentList")),
          heads_(children(rules_, "Initialization")),
          listed_(children(rules_, "SegmentURL")),
          base_(url)
    {
        // Each level is resolved against the one around it: "a/" in the manifest and "b/" in the
        // representation give "a/b/". Of several at one level the first is taken.
        for (const Element *level : levels)
            if (const Elements bases = children({level}, "BaseURL"); !bases.isEmpty())
                base_ = base_.resolved(QUrl(bases.first()->text));
    }

    // Those that come after what is known, if anything is. `end` is that of the period.
    QList<Run> after(std::optional<double> known, double end) const
    {
        const double scale = inherited(rules_, "timescale", u"1"_s).toDouble();
        const quint64 offset = inherited(rules_, "presentationTimeOffset").toULongLong();
        // Negative numbers and NaN become 0, and the upper limit keeps the conversion from
        // overflowing.
        const auto whole = [](double number) { return number > 0 ? qint64(std::min(number, 1e12)) : 0; };
        QList<Run> runs;
        Run next{.time = offset};
        const auto add_run = [&](quint64 duration, double count) {
            next.duration = duration;
            next.length = double(duration) / scale;
            // With a period at 60 s, a time of 180000, an offset of 90000 and a timescale of 90000
            // this is 61 s. Both are made double first, as an unsigned difference would wrap where
            // the time is before the offset.
            next.start = dash_seconds((*levels_[1])["start"]) + (double(next.time) - double(offset)) / scale;
            // Written this way round so that NaN is refused, too. The divisions below need a
            // length.
            if (!(next.length > 0.001))
                return;
            // With 10 s left and pieces of 4 s, a live stream has 2, as the third isn't complete,
            // and one that is over has 3. With exactly 8 s both have 2.
            if (count < 0) // up to the end, where the last one of a stream that is over may be shorter
                count = (end - next.start) / next.length + (is_live(*levels_[0]) ? 0 : 0.999);
            next.count = whole(count);
            Run run = next;
            // Rounds to the nearest piece, since the times may differ slightly between manifests:
            // with pieces of 4 s from 0, a known end of 12 or 12.1 skips 3 of them.
            run.skip(whole(known ? std::ceil((*known - run.start) / run.length - 0.5)
                                 : -run.start / run.length)); // before the beginning
            if (run.count > 0)
                runs += run;
            // Goes past the whole run, even what was skipped as known, or the numbers and times of
            // the next run would be wrong.
            next.skip(next.count);
        };

        const Elements timeline = children(children(rules_, "SegmentTimeline"), "S");
        for (const Element *run : timeline) {
            // Without a "t" a run begins where the last one ended. "r" counts the repeats after
            // the first: d=4 and r=2 from 0 are pieces at 0, 4 and 8, and the next run begins at
            // 12. A negative one goes on to the end.
            next.time = inherited({run}, "t", QString::number(next.time)).toULongLong();
            const int repeats = (*run)["r"].toInt();
            add_run((*run)["d"].toULongLong(), repeats < 0 ? -1 : repeats + 1.0);
        }
        if (timeline.isEmpty())
            add_run(inherited(rules_, "duration").toULongLong(),
                    listed_.isEmpty() ? -1 : double(listed_.size()));
        return runs;
    }

    // The head is named again for each piece, so that any can be removed from the front of the
    // playlist without the rest losing it.
    QByteArray lines(const Run &piece) const // of the first
    {
        const Elements own = listed_.mid(piece.index, 1);
        QByteArray text;
        if (const QString head = inherited(rules_, "initialization"); !head.isEmpty() || !heads_.isEmpty()) {
            text = "#EXT-X-MAP:URI=\"" + address(inherited(heads_, "sourceURL", head), piece) + '"';
            if (const QByteArray range = byte_range(inherited(heads_, "range")); !range.isEmpty())
                text += ",BYTERANGE=\"" + range + '"';
            text += '\n';
        }
        text += "#EXTINF:" + QByteArray::number(piece.length, 'f') + ",\n";
        if (const QByteArray range = byte_range(inherited(own, "mediaRange")); !range.isEmpty())
            text += "#EXT-X-BYTERANGE:" + range + '\n';
        // What the piece itself says comes last and so goes before the rules.
        return text + address(inherited(rules_ + own, "media"), piece) + '\n';
    }

    static bool is_live(const Element &manifest) { return manifest["type"] == "dynamic"_L1; }

private:
    static QByteArray byte_range(const QString &range)
    {
        // From first and last byte to length and first: "100-299" becomes "200@100". An empty text
        // gives 0 twice and so no range.
        const quint64 first = range.section(u'-', 0, 0).toULongLong();
        const quint64 last = range.section(u'-', 1).toULongLong();
        return last > first ? QByteArray::number(last - first + 1) + '@' + QByteArray::number(first)
                            : QByteArray();
    }

    QByteArray address(const QString &pattern, const Run &piece) const
    {
        const quint64 number = inherited(rules_, "startNumber", u"1"_s).toULongLong() + quint64(piece.index);
        const QHash<QString, QString> values{{u"RepresentationID"_s, (*levels_.last())["id"]},
                                             {u"Bandwidth"_s, (*levels_.last())["bandwidth"]},
                                             {u"Number"_s, QString::number(number)},
                                             {u"Time"_s, QString::number(piece.time)},
                                             {QString(), u"$"_s}};
        // Every second part was between two dollar signs: "v-$Number%05d$.m4s" gives "v-",
        // "Number%05d" and ".m4s", and the number 7 becomes "00007". Between a doubled sign there
        // is nothing, which stands for the sign itself.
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
    Elements heads_;
    Elements listed_;
    QUrl base_;
};

// Of the period, in the presentation; or as far as it has come.
double end_of(const Element &manifest, const Element *period, double live_edge)
{
    // `period` must point into the children of this very manifest, as the next period is searched
    // for from there on.
    const Element *const none = manifest.children.data() + manifest.children.size();
    const Element *following = std::ranges::find(period + 1, none, u"Period"_s, &Element::name);
    double end = live_edge;
    if (const double length = dash_seconds((*period)["duration"]); length > 0)
        end = std::min(end, dash_seconds((*period)["start"]) + length);
    if (following != none && !(*following)["start"].isEmpty())
        end = std::min(end, dash_seconds((*following)["start"]));
    return end;
}

// What a period has of the track.
struct Part {
    Segments segments;
    QList<Run> runs;
};

std::vector<Part> parts_after(std::optional<double> known, const QList<Elements> &representations,
                              const QString &id, const QUrl &url, double edge)
{
    std::vector<Part> parts;
    const Element *period = nullptr;
    for (const Elements &levels : representations) {
        // Only the first representation with this id counts in each period. The id is compared
        // first, so `period` changes only at a match.
        if ((*levels.last())["id"] != id || std::exchange(period, levels[1]) == levels[1])
            continue;
        Part part{Segments(levels, url), {}};
        part.runs = part.segments.after(known, end_of(*levels[0], period, edge));
        if (part.runs.isEmpty())
            continue;
        // The next period goes on from here, so that what overlaps isn't taken twice.
        known = part.runs.last().end();
        parts.push_back(std::move(part));
    }
    return parts;
}

void keep_last(std::vector<Part> &parts, qint64 count)
{
    for (Part &part : parts | std::views::reverse)
        for (Run &run : part.runs | std::views::reverse) {
            // To keep 3 of runs with 5 and 2 pieces, the last run skips none and leaves 1 to keep,
            // for which the first skips 4. Earlier runs stay in the list, but empty.
            run.skip(run.count - count);
            count -= run.count;
        }
}

QDateTime read_time(const QString &text)
{
    QDateTime time = QDateTime::fromString(text, Qt::ISODateWithMs);
    // A time without a zone was read as local; this keeps its digits and takes them as UTC.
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
    // Only the first call looks for a clock, whether it finds one or not.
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
    // Kept as a difference, so that later calls can tell the server's time from our own clock.
    if (time.isValid())
        clock_lead_ = std::chrono::milliseconds(QDateTime::currentDateTimeUtc().msecsTo(time));
}

QByteArray DashTrack::playlist(const QByteArray &text, const QUrl &url, const QDateTime &server_time)
{
    QXmlStreamReader xml(text);
    const Element manifest = read_manifest(xml);
    // A manifest that can't be read to its end brings no pieces. The known ones are then written
    // again, without an end mark.
    const QList<Elements> all = xml.hasError() ? QList<Elements>() : representations(manifest);
    // The number only chooses at first; from then on the id finds the track, even if a later
    // manifest has another order.
    if (id_.isEmpty() && number_ < all.size())
        id_ = (*all[number_].last())["id"];

    const bool is_live = Segments::is_live(manifest);
    const QDateTime start = read_time(manifest["availabilityStartTime"]);
    const QDateTime now = clock_lead_ ? QDateTime::currentDateTimeUtc().addMSecs(clock_lead_->count())
                                      : present_time(manifest, server_time);
    // For a live stream, the seconds since it became available: 90 at 12:01:30 if that was at
    // 12:00:00. It limits only runs whose count isn't given.
    const double edge =
        is_live ? double(start.msecsTo(now)) / 1000 : dash_seconds(manifest["mediaPresentationDuration"]);

    const bool is_first = pieces_.isEmpty();
    std::vector<Part> parts =
        parts_after(is_first ? std::nullopt : std::optional(pieces_.last().end), all, id_, url, edge);
    if (is_live)
        keep_last(parts, is_first ? pieces_to_begin_with : most_live_pieces);
    qsizetype size = 0;
    for (const Piece &piece : std::as_const(pieces_))
        size += piece.lines.size();
    // Lines are made one piece at a time and the size is tested before each, so a short manifest
    // that names a huge number of pieces can't fill the memory.
    for (const Part &part : parts)
        for (Run run : part.runs)
            for (; run.count > 0 && size <= longest_playlist; run.skip(1)) {
                pieces_ += {run.start + run.length, run.length, part.segments.lines(run)};
                size += pieces_.last().lines.size();
            }
    if (size > longest_playlist) { // better nothing than a part of it
        // Still counted, so that the sequence number moves on when the pieces begin anew.
        dropped_ += pieces_.size();
        pieces_.clear();
    }

    // What the server no longer has would be waited for in vain.
    const double depth = dash_seconds(manifest["timeShiftBufferDepth"]);
    // With a depth of 30 s and a last piece that ends at 100, those that end by 70 have gone.
    const auto has_gone = [&](const Piece &piece) {
        return depth > 0 && piece.end <= pieces_.last().end - depth;
    };
    // One piece always stays, since its end tells the next call where to go on. Each one removed
    // raises the sequence number, by which a player recognizes the rest.
    for (; is_live && pieces_.size() > 1 && (pieces_.size() > most_live_pieces || has_gone(pieces_.first()));
         ++dropped_)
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
