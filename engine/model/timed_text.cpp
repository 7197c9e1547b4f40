/*
 * Turns a TTML document into SubRip. TimedText walks the XML with a stack of Spans, each working
 * out its times from the one around it, and collects Words, pieces of text with a begin and an
 * end. cues_of cuts the time line wherever a piece begins or ends and joins what is shown
 * together, and subrip_of_ttml numbers and prints the cues. The root's rates must be read before
 * any time is worked out. Text that isn't TTML by its first characters is returned as it came,
 * while a document that fails on the way gives an empty result.
 */
#include "engine/model/timed_text.h"

#include "core/text/html.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

#include <algorithm>
#include <limits>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype longest_subrip = 8 << 20; // a site can have all of its lines shown all the time
constexpr double unlimited = std::numeric_limits<double>::infinity();
constexpr double usual_length = 5; // of a text that nothing ends

// What the root says of the times that are counted.
struct Rates {
    double frames = 30; // a second
    double ticks = 1;

    void read(const QXmlStreamAttributes &attributes);
    std::optional<double> seconds(QStringView time) const;
};

// Its namespace has changed with each version.
QStringView value_of(const QXmlStreamAttributes &attributes, QStringView name)
{
    // Compares the name without its prefix, so "ttp:frameRate" and "frameRate" are both found.
    const auto found = std::ranges::find(attributes, name, &QXmlStreamAttribute::name);
    return found == attributes.end() ? QStringView() : found->value();
}

void Rates::read(const QXmlStreamAttributes &attributes)
{
    static const QRegularExpression ratio(uR"(^\s*(\d+)[\s:]+(\d+)\s*$)"_s);
    const double told_frames = value_of(attributes, u"frameRate").toDouble();
    const double told_ticks = value_of(attributes, u"tickRate").toDouble();
    if (told_frames > 0)
        frames = told_frames;
    // Without a tick rate, a tick is one frame at the rate told, before the multiplier; without
    // either, it is a second.
    ticks = told_ticks > 0 ? told_ticks : std::max(told_frames, 1.0);
    const auto multiplier = ratio.match(value_of(attributes, u"frameRateMultiplier"));
    // Where the multiplier is missing or malformed, the captures are empty and give 0, so the rate
    // stays. "1000 1001" makes 30 frames 29.97.
    const double divisor = multiplier.capturedView(2).toDouble();
    if (const double factor = multiplier.capturedView(1).toDouble(); factor > 0 && divisor > 0)
        frames *= factor / divisor;
}

// "00:01:02.5", "00:01:02:12" with frames, "62.5s", "1500t"
std::optional<double> Rates::seconds(QStringView time) const
{
    // The hours may be missing: "01:02.5" is 62.5 seconds. A fourth part counts frames, so at 25 a
    // second "00:01:02:12" is 62 + 12 / 25 = 62.48.
    static const QRegularExpression clock(uR"(^(?:(\d+):)?(\d+):(\d+(?:[.,]\d+)?)(?::(\d+)(?:\.\d+)?)?$)"_s);
    static const QRegularExpression offset(uR"(^(\d+(?:\.\d+)?)(h|m|s|ms|f|t|)$)"_s);
    const QStringView text = time.trimmed();
    if (const auto match = clock.match(text); match.hasMatch())
        return match.capturedView(1).toDouble() * 3600 + match.capturedView(2).toDouble() * 60 +
               match.captured(3).replace(u',', u'.').toDouble() + match.capturedView(4).toDouble() / frames;
    const auto match = offset.match(text);
    // A missing attribute arrives here as an empty text and ends the same way as an unreadable
    // one: as a time not told.
    if (!match.hasMatch())
        return std::nullopt;
    const double count = match.capturedView(1).toDouble();
    const QStringView unit = match.capturedView(2);
    if (unit == u"h")
        return count * 3600;
    if (unit == u"m")
        return count * 60;
    if (unit == u"ms")
        return count / 1000;
    if (unit == u"f")
        return count / frames;
    return unit == u"t" ? count / ticks : count;
}

// When an element is shown. Its own times count from the start of the one around it, which also ends it, or
// in a sequence from the end of the one before.
struct Span {
    double begin = 0;
    double end = unlimited;
    bool is_sequence = false;
    double next = 0; // in a sequence
    bool keeps_lines = false;

    Span inner(const QXmlStreamAttributes &attributes, const Rates &rates) const;
};

Span Span::inner(const QXmlStreamAttributes &attributes, const Rates &rates) const
{
    // In a sequence each child starts where the last one ended: from 10, children of 2 and 3
    // seconds run from 10 to 12 and from 12 to 15.
    const double start = is_sequence ? next : begin;
    const auto time = [&](QStringView name) { return rates.seconds(value_of(attributes, name)); };
    Span span{.begin = start + time(u"begin").value_or(0), .end = end, .keeps_lines = keeps_lines};
    // The end counts from the start, but the duration from the element's own begin. Inside a
    // parent that begins at 10, begin 2 and end 5 give 12 to 15, begin 2 and duration 5 give 12 to
    // 17. The earliest limit wins, the parent's included.
    if (const std::optional<double> told = time(u"end"))
        span.end = std::min(span.end, start + *told);
    if (const std::optional<double> length = time(u"dur"))
        span.end = std::min(span.end, span.begin + *length);
    // The first child of a sequence starts with it. Being a sequence isn't inherited, unlike the
    // keeping of lines.
    span.next = span.begin;
    span.is_sequence = value_of(attributes, u"timeContainer") == u"seq";
    if (const QStringView space = value_of(attributes, u"space"); !space.isEmpty())
        span.keeps_lines = space == u"preserve";
    return span;
}

// Many a document has those of HTML, which no XML knows by itself. The reader reads what they stand for.
class HtmlEntities : public QXmlStreamEntityResolver {
    QString resolveUndeclaredEntity(const QString &name) override
    {
        // Encoded again because the reader parses the answer: a bare ampersand or less-than sign
        // would count as markup.
        return html_encode(html_decode(u'&' + name + u';', EHTmlEntityErrorHandling::ENTERROR_ignore));
    }
};

struct Words {
    qint64 begin; // milliseconds
    qint64 end;
    QString text;
};

class TimedText {
public:
    explicit TimedText(const QString &text) : reader_(text) { reader_.setEntityResolver(&entities_); }

    std::optional<QList<Words>> read();

private:
    void open();
    void close();
    void add(const QString &text);

    // Declared before the reader, which holds a pointer to it, and so destroyed after it.
    HtmlEntities entities_;
    QXmlStreamReader reader_;
    Rates rates_;
    // The bottom entry covers all time and belongs to no element. It gives the root something to
    // count from, and a size of 1 tells that the root is yet to open.
    QList<Span> open_{Span()};
    qsizetype paragraph_ = 0; // how many are open when one is; else 0
    QList<Words> words_;
};

void TimedText::add(const QString &text)
{
    // Takes the times of the innermost open element. One that begins at 12 without an end is shown
    // until 17. The limit of a million seconds keeps the milliseconds well within range; a piece
    // that begins beyond it, or has no length, is dropped.
    const Span &span = open_.last();
    constexpr double longest = 1e6;
    const double end = std::min(span.end == unlimited ? span.begin + usual_length : span.end, longest);
    if (span.begin < end)
        words_ += {qRound64(span.begin * 1000), qRound64(end * 1000), text};
}

void TimedText::open()
{
    // This reads past the end tag as well, so close() isn't called for it and nothing may be
    // pushed.
    if (reader_.name() == "metadata"_L1)
        return reader_.skipCurrentElement();
    const QXmlStreamAttributes attributes = reader_.attributes();
    const bool is_root = open_.size() == 1;
    // The error ends the loop in read(), which then returns nothing.
    if (is_root && reader_.name() != "tt"_L1)
        return reader_.raiseError();
    // Before inner(), as the root's own times may be in frames or ticks.
    if (is_root)
        rates_.read(attributes);
    open_ += open_.last().inner(attributes, rates_);
    // Taken after the push, so that close() finds the same size before its pop. A paragraph inside
    // another leaves the outer one's mark alone.
    if (reader_.name() == "p"_L1 && paragraph_ == 0)
        paragraph_ = open_.size();
    else if (reader_.name() == "br"_L1 && paragraph_ > 0)
        add(u"\n"_s);
}

void TimedText::close()
{
    // The line end is added while the paragraph is still on the stack, so it is shown just as
    // long. At least two entries are open here, so a mark of 0 can't match.
    if (paragraph_ == open_.size()) {
        add(u"\n"_s);
        paragraph_ = 0;
    }
    const Span closed = open_.takeLast();
    open_.last().next = closed.end;
}

std::optional<QList<Words>> TimedText::read()
{
    static const QRegularExpression blanks(u"[ \\t\\r\\n]+"_s);
    while (!reader_.atEnd()) {
        switch (reader_.readNext()) {
        case QXmlStreamReader::DTD:
            if (!reader_.entityDeclarations().isEmpty()) // a few can make gigabytes
                return std::nullopt;
            break;
        case QXmlStreamReader::StartElement:
            open();
            break;
        case QXmlStreamReader::EndElement:
            close();
            break;
        case QXmlStreamReader::Characters:
            // Text outside a paragraph is mostly the indentation between tags. Inside one, a line
            // end in the source counts as a space unless the document asks to keep it.
            if (paragraph_ > 0)
                add(open_.last().keeps_lines ? reader_.text().toString()
                                             : reader_.text().toString().replace(blanks, u" "_s));
            break;
        default:
            break;
        }
    }
    // Malformed XML discards also the words read before the fault.
    return reader_.hasError() ? std::nullopt : std::optional(words_);
}

// Without the blank lines, which would end it.
QString cue_text(const QList<const Words *> &shown)
{
    // The pieces are joined with nothing between them, so neighbouring spans form one line; the
    // breaks come from the line ends that open() and close() added, or from kept ones.
    QString text;
    for (const Words *words : shown)
        text += words->text;
    QStringList lines;
    for (const QString &line : text.split(u'\n'))
        if (const QString words = line.simplified(); !words.isEmpty())
            lines += words;
    return lines.join(u'\n');
}

// 3,723,004 becomes "01:02:03,004". The widths are minimums, so 100 hours and more still fit.
QString time_text(qint64 time)
{
    constexpr QChar zero = u'0';
    return u"%1:%2:%3,%4"_s.arg(time / 3'600'000, 2, 10, zero)
        .arg(time / 60'000 % 60, 2, 10, zero)
        .arg(time / 1000 % 60, 2, 10, zero)
        .arg(time % 1000, 3, 10, zero);
}

// What is shown at the same time becomes one cue, as an MP4 has no room for a second.
std::optional<QList<Words>> cues_of(const QList<Words> &all)
{
    // Each two neighbouring times bound a slice in which the same pieces are shown. With one from
    // 0 to 3000 and another from 2000 to 5000, the slices are 0 to 2000 with the first, 2000 to
    // 3000 with both, and 3000 to 5000 with the second.
    QList<qint64> times;
    QList<const Words *> to_come;
    for (const Words &words : all) {
        times << words.begin << words.end;
        to_come += &words;
    }
    std::ranges::sort(times);
    times.erase(std::ranges::unique(times).begin(), times.end());
    // Sorted by begin, so that one pass with `next` suffices. The pointers lead into `all`, which
    // must not change meanwhile.
    std::ranges::stable_sort(to_come, {}, &Words::begin);

    QList<Words> cues;
    QList<const Words *> shown;
    qsizetype length = 0;
    auto next = to_come.cbegin();
    for (qsizetype place = 0; place + 1 < times.size(); ++place) {
        // Ended pieces leave before new ones enter, so one that ends just as another begins
        // doesn't share a cue with it.
        shown.removeIf([&](const Words *words) { return words->end <= times[place]; });
        for (; next != to_come.cend() && (*next)->begin <= times[place]; ++next)
            shown += *next;
        // By address, which is the document's order because the pieces lie in one contiguous list.
        std::ranges::sort(shown); // as the document has them
        for (const Words *words : std::as_const(shown))
            length += words->text.size() + 1;
        // The length adds up over all slices and is checked before the text is built, so many long
        // overlapping pieces stop the work early.
        if (length > longest_subrip)
            return std::nullopt;
        const Words cue{times[place], times[place + 1], cue_text(shown)};
        // A piece that adds no visible text, such as a line end, can still cut the time; equal
        // neighbours are joined again. A slice without text leaves a gap.
        if (!cues.isEmpty() && cues.last().end == cue.begin && cues.last().text == cue.text)
            cues.last().end = cue.end;
        else if (!cue.text.isEmpty())
            cues += cue;
    }
    return cues;
}

} // namespace

QByteArray subrip_of_ttml(const QByteArray &text)
{
    const QString document = QString::fromUtf8(QByteArrayView(text).trimmed());
    // WebVTT and SubRip don't begin with this sign; SAMI does, but it isn't XML. Blanks were
    // trimmed before, as an XML declaration must come first.
    if (!document.startsWith(u'<') || document.startsWith("<SAMI"_L1, Qt::CaseInsensitive))
        return text;
    const std::optional<QList<Words>> words = TimedText(document).read();
    const std::optional<QList<Words>> cues = words ? cues_of(*words) : std::nullopt;
    QString subrip;
    // Where reading or cutting failed there are no cues, and the result is empty rather than the
    // input.
    for (int number = 0; const Words &cue : cues.value_or(QList<Words>()))
        subrip += u"%1\n%2 --> %3\n"_s.arg(++number).arg(time_text(cue.begin), time_text(cue.end)) +
                  cue.text + "\n\n"_L1;
    return subrip.toUtf8();
}
