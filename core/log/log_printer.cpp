/*
 * Turns events into text by means of formats with placeholders in braces. preprocess walks a
 * format and swaps each placeholder it knows for a value worked out from a Subject. print_line
 * uses it for the header and sets the event's own lines behind that, while print and
 * print_category go down through the children and join their lines. Values that relate to the
 * group, such as relative times and percentages, find it through the event's weak parent pointer
 * and have a fallback where there is none.
 */
#include "core/log/log_printer.h"

#include "core/log/duration_text.h"
#include "core/log/log_group.h"
#include "core/os/machine/program_path.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLocale>

#include <algorithm>
#include <ctime>
#include <iterator>

using namespace Qt::StringLiterals;

namespace {

// An event and what its placeholders look at beside it.
struct Subject {
    // A reference and a view, so a Subject must not outlive the call of preprocess that makes it.
    const TLogEvent &event;
    QStringView line_separator;
    // Null for an event that is in no group, or whose group is gone; the functions below check for
    // it.
    LogGroupPtr parent() const { return event.parent_group.lock(); }
    LogTimeFormats formats() const { return event.layout().format_settings(); }
};

// Writes backwards from just before `end`, with leading zeros: 7 in 2 digits gives "07". Digits
// that don't fit are dropped from the left.
void put_number(char16_t *end, int number, int digits)
{
    for (; digits > 0; --digits, number /= 10)
        *--end = char16_t(u'0' + number % 10);
}

// By hand, since this runs for every line: QDateTime looks for a changed time zone each time.
QString standard_time_text(const QDateTime &when)
{
    const std::time_t seconds = when.toSecsSinceEpoch();
    std::tm local{};
    ::localtime_r(&seconds, &local);
    // The offsets 2, 5, 8 and 12 below are the ends of the fields in this text, so the colons and
    // the point stay as they are.
    char16_t text[] = u"00:00:00.000";
    put_number(text + 2, local.tm_hour, 2);
    put_number(text + 5, local.tm_min, 2);
    put_number(text + 8, local.tm_sec, 2);
    put_number(text + 12, when.time().msec(), 3);
    // The 12 leaves out the closing null of the array.
    return QString(reinterpret_cast<const QChar *>(text), 12);
}

QString time_text(const QDateTime &when, QString format)
{
    // The default long format takes the short cut; its result must stay the same as what QLocale
    // would give.
    if (format == "hh:nn:ss.zzz"_L1)
        return standard_time_text(when);
    // Qt wants "m" for the minute where these formats have "n": "hh:nn" becomes "hh:mm".
    return QLocale::c().toString(when.toLocalTime().time(), format.replace(u'n', u'm'));
}

// The mirror case of time_text: Qt reads a small "m" as minutes, so "dd mmm" must become "dd MMM"
// to give "05 Mar".
QString date_text(const QDateTime &when, QString format)
{
    return QLocale::c().toString(when.toLocalTime().date(), format.replace(u'm', u'M'));
}

// A group that wasn't timed itself took as long as the longest thing in it.
THRTimeStamp elapsed(const TLogEvent &event)
{
    THRTimeStamp longest = event.chrono.Elapsed();
    // Children count by the longest, not by their sum: 30 and 50 ticks make 50. Untimed groups
    // below are worked out the same way, so one value may walk a whole subtree.
    if (longest == THRTimeStamp()) {
        for (const LogEventPtr &child : event.child_list())
            longest = std::max(longest, elapsed(*child));
    }
    return longest;
}

QString span_text(const QDateTime &from, const QDateTime &to)
{
    return exact_duration(std::chrono::milliseconds(from.msecsTo(to)));
}

QString relative_text(const Subject &of, const QDateTime &when)
{
    const LogGroupPtr parent = of.parent();
    // Without a group the event's own first time is the start, so {time_relative} shows a zero
    // span and {last_time_relative} the time from first to last.
    return span_text(parent ? parent->when : of.event.when, when);
}

QString relative_ticks(const Subject &of)
{
    const LogGroupPtr parent = of.parent();
    // Without a group the start is zero, which leaves the plain tick count.
    const THRTimeStamp start = parent ? parent->when_ticks : THRTimeStamp();
    return QString::number((of.event.when_ticks - start).Ticks);
}

QString group_text(const Subject &of)
{
    const LogGroupPtr parent = of.parent();
    return parent ? parent->group_id() : QString();
}

// Searches the group's children from the front for each event, so printing {index} for a long
// group takes time that grows with the square of its length. Gives -1 for an event without a
// group.
QString index_text(const Subject &of)
{
    const LogGroupPtr parent = of.parent();
    const QList<LogEventPtr> siblings = parent ? parent->child_list() : QList<LogEventPtr>();
    // By uid and not by address, since a changed copy may have taken the event's place in the
    // list.
    const auto is_event = [&](const LogEventPtr &sibling) { return sibling->uid == of.event.uid; };
    const auto found = std::ranges::find_if(siblings, is_event);
    return QString::number(found != siblings.end() ? found - siblings.begin() : -1);
}

QString context_text(const Subject &of)
{
    return of.event.context ? of.event.context->prefix : QString();
}

// The context's prefix stands before the first line only. `indent` blanks follow each separator,
// so they move the second and later lines but not the first.
QString event_text(const Subject &of, int indent)
{
    const QString separator = of.line_separator.toString() + QString(indent, u' ');
    return context_text(of) + of.event.text_list().join(separator);
}

// The event's share of its group's time. An event without a group is the whole, 100; where the
// group took no time it is 0, which also avoids a division by zero.
QString percent_text(const Subject &of)
{
    double percent = 100;
    if (const LogGroupPtr parent = of.parent()) {
        const qint64 whole = elapsed(*parent).Ticks;
        percent = whole ? 100.0 * double(elapsed(of.event).Ticks) / double(whole) : 0;
    }
    // Rounds twice, first to four significant digits and then to two decimals: 123.456 becomes
    // 123.5 and is shown as "123.50".
    return QString::number(QString::number(percent, 'g', 4).toDouble(), 'f', 2);
}

// `name` includes the braces and is compared whole, capitals too. `width` is the least width of
// the column: shorter values get blanks on the right, longer ones are not cut, and 0 means no
// padding.
struct Placeholder {
    QLatin1StringView name;
    int width;
    QString (*value)(const Subject &of);
};

// Names are matched up to their closing brace, so the order of entries doesn't matter and "{time}"
// can't be taken for the start of "{time_short}".
constexpr Placeholder placeholders[] = {
    {"{index}"_L1, 6, index_text},
    {"{depth}"_L1, 2, [](const Subject &of) { return QString::number(of.event.depth); }},
    {"{indent}"_L1, 0,
     [](const Subject &of) { return QString(of.event.depth * of.event.layout().group_indent(), u' '); }},
    {"{group}"_L1, 12, group_text},
    {"{category}"_L1, 8, [](const Subject &of) { return of.event.category; }},
    {"{id}"_L1, 6, [](const Subject &of) { return QString::number(of.event.uid); }},
    {"{thread_id}"_L1, 4, [](const Subject &of) { return QString::number(of.event.thread_id); }},
    {"{type}"_L1, 12, [](const Subject &of) { return log_kind_caption(of.event.kind); }},
    {"{ticks}"_L1, 19, [](const Subject &of) { return QString::number(of.event.when_ticks.Ticks); }},
    {"{ticks_relative}"_L1, 19, relative_ticks},
    {"{date}"_L1, 10, [](const Subject &of) { return date_text(of.event.when, of.formats().long_date); }},
    {"{date_short}"_L1, 7,
     [](const Subject &of) { return date_text(of.event.when, of.formats().short_date); }},
    {"{time}"_L1, 12, [](const Subject &of) { return time_text(of.event.when, of.formats().long_time); }},
    {"{time_short}"_L1, 8,
     [](const Subject &of) { return time_text(of.event.when, of.formats().short_time); }},
    {"{time_relative}"_L1, 12, [](const Subject &of) { return relative_text(of, of.event.when); }},
    {"{last_date}"_L1, 10,
     [](const Subject &of) { return date_text(of.event.last_when(), of.formats().long_date); }},
    {"{last_date_short}"_L1, 6,
     [](const Subject &of) { return date_text(of.event.last_when(), of.formats().short_date); }},
    {"{last_time}"_L1, 12,
     [](const Subject &of) { return time_text(of.event.last_when(), of.formats().long_time); }},
    {"{last_time_short}"_L1, 8,
     [](const Subject &of) { return time_text(of.event.last_when(), of.formats().short_time); }},
    {"{last_time_relative}"_L1, 12,
     [](const Subject &of) { return relative_text(of, of.event.last_when()); }},
    {"{duration}"_L1, 0, [](const Subject &of) { return span_text(of.event.when, of.event.last_when()); }},
    {"{repeat_count}"_L1, 6, [](const Subject &of) { return QString::number(of.event.repeat_count); }},
    {"{add_count}"_L1, 6, [](const Subject &of) { return QString::number(of.event.texts.size()); }},
    {"{text}"_L1, 0, [](const Subject &of) { return event_text(of, 0); }},
    {"{text_indent}"_L1, 0, [](const Subject &of) { return event_text(of, 2); }},
    {"{pid}"_L1, 4, [](const Subject &) { return QString::number(QCoreApplication::applicationPid()); }},
    {"{module}"_L1, 0, [](const Subject &) { return QFileInfo(program_path()).fileName(); }},
    {"{context}"_L1, 0, context_text},
    {"{child_count}"_L1, 6, [](const Subject &of) { return QString::number(of.event.child_list().size()); }},
    {"{chrono_microseconds}"_L1, 10,
     [](const Subject &of) { return QString::number(std::llround(elapsed(of.event).AsMicroseconds())); }},
    {"{chrono_milliseconds}"_L1, 7,
     [](const Subject &of) { return QString::number(elapsed(of.event).AsMilliseconds()); }},
    {"{chrono_seconds}"_L1, 4,
     [](const Subject &of) { return QString::number(elapsed(of.event).AsWholeSeconds()); }},
    {"{chrono_time}"_L1, 12, [](const Subject &of) { return elapsed(of.event).ToStringMs(); }},
    {"{chrono_time_short}"_L1, 8, [](const Subject &of) { return elapsed(of.event).ToString(); }},
    {"{chrono_percent}"_L1, 6, percent_text},
};

const Placeholder *placeholder_at_front(QStringView text)
{
    if (!text.startsWith(u'{'))
        return nullptr;
    // Without a closing brace indexOf gives -1, so the name is empty and matches nothing. In
    // "{time} x" the brace is at 5 and the name is the first 6 characters.
    const QStringView name = text.first(text.indexOf(u'}') + 1);
    const auto has_name = [&](const Placeholder &placeholder) { return name == placeholder.name; };
    const auto *found = std::ranges::find_if(placeholders, has_name);
    return found != std::end(placeholders) ? found : nullptr;
}

} // namespace

QString preprocess(const TLogEvent &event, QStringView format, bool use_width, QStringView line_separator)
{
    const Subject subject{event, line_separator};
    QString text;
    // Each round takes at least one character off the format, so the loop ends. Values go straight
    // to the result and are not searched again: a "{time}" in an event's text stays as it is.
    while (!format.isEmpty()) {
        if (const Placeholder *placeholder = placeholder_at_front(format)) {
            text += placeholder->value(subject).leftJustified(use_width ? placeholder->width : 0);
            format = format.sliced(placeholder->name.size());
        } else {
            // Only the brace itself is passed over when the name is unknown, so in "{{time}" the
            // first brace is copied and the placeholder behind it still works.
            text += format.front();
            format = format.sliced(1);
        }
    }
    return text;
}

// An event without text lines still gets its header and a line break. Otherwise the first line
// follows the header after the indent, and the others are moved to the same column.
QString print_line(const TLogEvent &event, const LogStyle &style)
{
    QString text = preprocess(event, style.header, true);
    const QStringList lines = event.text_list(style.translated);
    if (lines.isEmpty())
        return text + u'\n';

    // Goes by the style, whereas {indent} goes by the log's layout. With text_log_style the header
    // usually takes 12 + 1 + 12 = 25 characters; at depth 2 come 2 * 4 = 8 blanks, so `column` is
    // 33 and further lines start with 33 blanks.
    qsizetype blanks = event.depth * style.group_indent;
    const qsizetype column = text.size() + blanks;
    for (const QString &line : lines) {
        text.resize(text.size() + blanks, u' ');
        text += line;
        text += u'\n';
        blanks = column; // the other lines stand below the first
    }
    return text;
}

QString print(const TLogEvent &event, const LogStyle &style, QSet<quint32> *printed)
{
    if (printed) {
        // Returns before the children are looked at, so what stands in an event already printed is
        // left out with it.
        if (printed->contains(event.uid))
            return {};
        // Marked before going down, and the same set goes along to the children, so it ends up
        // with the uid of each event printed.
        printed->insert(event.uid);
    }
    QString text = print_line(event, style);
    for (const LogEventPtr &child : event.child_list())
        text += print(*child, style, printed);
    return text;
}

// Goes on below events of other categories too. Lines keep the indent of their real depth, even
// where the group above them isn't printed.
QString print_category(const TLogEvent &event, const QString &category, const LogStyle &style)
{
    QString text = event.category == category ? print_line(event, style) : QString();
    for (const LogEventPtr &child : event.child_list())
        text += print_category(*child, category, style);
    return text;
}
