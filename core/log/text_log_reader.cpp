#include "core/log/text_log_reader.h"

#include "core/log/duration_text.h"
#include "core/log/log_printer.h"
#include "core/log/log_records.h"
#include "core/text/split.h"

#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>
#include <QStringDecoder>

#include <algorithm>
#include <map>

using namespace Qt::StringLiterals;

namespace {

QString decoded(QByteArrayView content)
{
    const auto encoding = QStringConverter::encodingForData(content);
    return QStringDecoder(encoding.value_or(QStringConverter::Utf8))(content);
}

struct TextLog {
    QHash<QString, QString> header;
    QList<QStringList> blocks; // an event's line and those below it, which begin with a blank
};

TextLog split_log(const QString &text)
{
    static const QRegularExpression line_break(u"[\r\n]+"_s);
    TextLog log;
    for (const QString &line : text.split(line_break, Qt::SkipEmptyParts)) {
        if (line.startsWith(u':')) {
            if (const QString key = line.section(u'=', 0, 0).toLower(); !log.header.contains(key))
                log.header.insert(key, line.section(u'=', 1));
        } else if (!line.startsWith(u' ')) {
            log.blocks += QStringList{line};
        } else if (!log.blocks.isEmpty() && !line.trimmed().isEmpty()) {
            log.blocks.last() += line.trimmed();
        }
    }
    if (log.header.value(u":most_recent"_s) == "first"_L1)
        std::ranges::reverse(log.blocks);
    return log;
}

// The start of the run is part of the file's name: Fetchora6.20261215.013535.123.log.
QDateTime start_of_run(const QString &log_name)
{
    static const QRegularExpression stamp(u"\\.(\\d{8}\\.\\d{6})\\.(\\d{3})(\\.log)?$"_s,
                                          QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = stamp.match(log_name);
    return QDateTime::fromString(match.captured(1), u"yyyyMMdd.HHmmss"_s).addMSecs(match.captured(2).toInt());
}

QString log_name_in(const TextLog &log)
{
    const QString name = unquoted(log.header.value(u":std_log"_s), u'\'');
    return name.isEmpty() ? unquoted(log.header.value(u":crash_log"_s), u'\'') : name;
}

// The start of a caption will do.
Tlog_kind kind_with_caption(const QString &start)
{
    for (int kind = 0; kind <= int(LK_UNDEFINED); ++kind) {
        if (log_kind_caption(Tlog_kind(kind)).startsWith(start, Qt::CaseInsensitive))
            return Tlog_kind(kind);
    }
    return LK_DECORATION;
}

// Reads the lines of a log, whose header tells how they begin.
class LineReader {
public:
    LineReader(const QHash<QString, QString> &header, const QDateTime &start)
        : time_format_(
              header.value(u":longtimeformat"_s, u"hh:nn:ss.zzz"_s).remove(u'"').replace(u'n', u'm')),
          now_(start)
    {
        static const QRegularExpression word(u"[^ ']+"_s);
        qsizetype shift = 0; // values are wider than their placeholders
        for (const auto &match :
             word.globalMatch(unquoted(header.value(u":event_header"_s), u'\'').toLower())) {
            columns_ += {match.captured(), match.capturedStart() + shift};
            shift += column_width - match.capturedLength();
        }
    }

    bool knows_columns() const
    {
        return !columns_.isEmpty() && std::ranges::all_of(columns_, [](const Column &column) {
            return column.name == "{time}"_L1 || column.name == "{type}"_L1;
        });
    }

    TLogEvent read(const QString &line)
    {
        TLogEvent event;
        event.thread_id = 0;
        event.kind = LK_DEBUG;
        now_ = now_.addMSecs(1);
        for (const Column &column : std::as_const(columns_)) {
            const QString value = line.mid(column.start, column_width).trimmed();
            if (column.name == "{type}"_L1)
                event.kind = kind_with_caption(value);
            else if (const QTime time = QTime::fromString(value, time_format_); time.isValid())
                now_.setTime(time);
        }
        event.when = now_.toUTC();
        return event;
    }

    QString text_of(const QString &line) const { return line.mid(columns_.last().start + column_width); }

private:
    static constexpr int column_width = 12;

    struct Column {
        QString name;
        qsizetype start;
    };
    QList<Column> columns_;
    const QString time_format_;
    QDateTime now_;
};

void add_first_line(TLogEvent &event, const QString &text)
{
    if (text.startsWith("[ ]"_L1) || text.startsWith("[x]"_L1))
        event.AddLogText(check_box(text[1] == u'x'), text.sliced(3).trimmed());
    else if (!text.isEmpty())
        event.AddLogText(text);
}

void add_further_line(TLogEvent &event, const QString &text)
{
    static const QRegularExpression repeated(u"^\\^\\^\\^Repeated\\D*(\\d+)(.*)"_s);
    if (const auto match = repeated.match(text); match.hasMatch()) {
        event.repeat_count = match.captured(1).toUInt();
        const auto duration = parse_duration(match.captured(2));
        event.last_ticks = event.when_ticks + THRTimeStamp::InitMilliseconds(double(duration.count()));
    } else if (!text.isEmpty()) {
        event.AddLogText(text);
    }
}

} // namespace

bool begins_as_text_log(QByteArrayView start)
{
    return !log_name_in(split_log(decoded(start))).isEmpty();
}

std::shared_ptr<TLogGroup> load_text_log(QByteArrayView content, const QString &filename)
{
    const TextLog log = split_log(decoded(content));
    const QString log_name = log_name_in(log);
    const QFileInfo file(filename);
    TLogEvent title;
    title.when = file.birthTime().isValid() ? file.birthTime() : file.lastModified();
    title.last_ticks = title.when_ticks +
                       THRTimeStamp::InitMilliseconds(double(title.when.msecsTo(file.metadataChangeTime())));
    const QDateTime start = start_of_run(log_name);
    LineReader reader(log.header, start.isValid() ? start : title.when);
    if (log_name.isEmpty() || !reader.knows_columns())
        return {};

    bool has_indent = false;
    const int stated_indent = log.header.value(u":group_indent"_s).toInt(&has_indent);
    const qsizetype indent = has_indent ? qMax(1, stated_indent) : text_log_style.group_indent;
    const auto root = std::make_shared<TLogGroup>(filename, title);
    QList<std::shared_ptr<TLogGroup>> open{root}; // the last one at each step
    std::map<std::pair<const TLogGroup *, QString>, std::shared_ptr<TLogGroup>> known;
    for (const QStringList &block : log.blocks) {
        const QString &line = block.first();
        TLogEvent event = reader.read(line);
        const QString text = reader.text_of(line);
        const QString words = text.trimmed();
        add_first_line(event, words);
        for (const QString &more : block.sliced(1))
            add_further_line(event, more);

        const qsizetype steps = (words.isEmpty() ? text.size() : text.indexOf(words.front())) / indent;
        const qsizetype depth = qBound(qsizetype(1), steps, qMin(open.size(), qsizetype(deepest_group)));
        const std::shared_ptr<TLogGroup> &parent = open[depth - 1];
        if (event.kind != LK_GROUP) {
            parent->item_add(std::make_shared<TLogEvent>(event));
            continue;
        }
        // A line that comes again goes on with its group.
        std::shared_ptr<TLogGroup> &group = known[{parent.get(), line}];
        if (!group)
            group = parent->new_group(words, event);
        open.resize(depth);
        open += group;
    }
    return root;
}
