#include "core/log/binary_log.h"

#include "core/crypto/fast_hash.h"
#include "core/log/log_printer.h"
#include "core/log/log_records.h"
#include "core/log/log_session.h"
#include "core/streams/argument_stream.h"
#include "core/streams/stream_text.h"
#include "core/time/day_number.h"

#include <QBuffer>

#include <bit>
#include <cstring>
#include <string_view>

using namespace Qt::StringLiterals;

namespace {

constexpr QByteArrayView file_mark = "ZEM BINLOG FMT01";

constexpr quint32 fnv1a(std::u16string_view text, quint32 hash = 0x811C9DC5)
{
    for (char16_t unit : text) {
        for (int byte : {unit & 0xFF, unit >> 8})
            hash = (hash ^ quint32(byte)) * 0x01000193;
    }
    return hash;
}

constexpr quint32 block_id(std::u16string_view class_name)
{
    return fnv1a(u"01", fnv1a(class_name, fnv1a(u"zem_log")));
}

constexpr quint32 event_block = block_id(u"TLogEvent");
constexpr quint32 group_block = block_id(u"TLogGroup");
constexpr quint32 root_block = block_id(u"TLogRoot");
constexpr quint32 context_block = block_id(u"TLogContext");
constexpr quint32 category_block = block_id(u"TLogCategory");

struct BlockHeader {
    quint32 block_id;
    quint32 header_hash; // of the header with a 0 here
    quint32 data_size;
    quint32 data_hash;

    QByteArrayView bytes() const { return {reinterpret_cast<const char *>(this), sizeof *this}; }
};
static_assert(sizeof(BlockHeader) == 16 && std::endian::native == std::endian::little);

quint32 checksum(QStringView seed, QByteArrayView data)
{
    THashSeaHash hash;
    hash.Update(seed);
    hash.Update(data);
    return hash.HashAsCardinal();
}

quint32 checksum(BlockHeader header)
{
    header.header_hash = 0;
    return checksum(u"zem_log_header", header.bytes());
}

template <class WriteBody>
void add_block(QByteArray &log, quint32 id, const WriteBody &write_body)
{
    QBuffer body;
    body.open(QIODevice::WriteOnly);
    write_body(body);
    BlockHeader header{id, 0, quint32(body.size()), checksum(u"zem_log_data", body.data())};
    header.header_hash = checksum(header);
    log += header.bytes();
    log += body.data();
}

// What an event has beside its uid and kind, bit by bit.
enum Presence : quint16 {
    has_when = 1 << 0,
    has_when_ticks = 1 << 1,
    has_last_ticks = 1 << 2,
    has_group = 1 << 3,
    has_context = 1 << 4,
    has_category = 1 << 5,
    has_repeat_count = 1 << 6,
    has_thread_id = 1 << 7,
    has_opaque = 1 << 8,
    has_chrono = 1 << 9,
    has_extra_data = 1 << 10,
    has_texts = 1 << 11,
    has_file_uri = 1 << 12,
};

void write_text(QIODevice &stream, const TLogTextFormatEntry &entry)
{
    write_ebml_str(stream, entry.format);
    write_little(stream, quint8(entry.checked));
    write_ebml(stream, quint64(entry.params.size()));
    for (const TVarRec &argument : entry.params)
        varrec_write(stream, argument);
}

TLogTextFormatEntry read_text(QIODevice &stream)
{
    const QString format = read_ebml_str(stream);
    const auto checked = ECheckValue(read_little<quint8>(stream));
    TVarRecArray params;
    for (quint64 left = read_ebml(stream); left > 0; --left)
        params += varrec_read(stream);
    return {format, params, checked};
}

void write_event(QIODevice &stream, const TLogEvent &event)
{
    QBuffer parts;
    parts.open(QIODevice::WriteOnly);
    quint16 presence = has_when | has_when_ticks | has_last_ticks;
    const auto has = [&presence](Presence part, bool is_there) {
        presence |= is_there ? part : 0;
        return is_there;
    };

    write_little(parts, std::bit_cast<quint64>(to_day_number(event.when)));
    write_little(parts, event.when_ticks.Ticks);
    write_little(parts, event.last_ticks.Ticks);
    if (const LogGroupPtr group = event.parent_group.lock(); has(has_group, group != nullptr))
        write_ebml(parts, group->uid);
    if (has(has_context, event.context != nullptr))
        write_ebml_signed(parts, event.context->uid);
    if (has(has_category, !event.category.isEmpty()))
        write_ebml_str(parts, event.category);
    if (has(has_repeat_count, event.repeat_count != 0))
        write_ebml_signed(parts, event.repeat_count);
    if (has(has_thread_id, event.thread_id != 0))
        write_ebml(parts, event.thread_id);
    if (has(has_chrono, event.chrono.start_time != THRTimeStamp()))
        check_write(parts, chrono_to_bytes(event.chrono));
    if (has(has_texts, !event.texts.isEmpty())) {
        write_ebml(parts, quint64(event.texts.size()));
        for (const TLogTextFormatEntry &entry : event.texts)
            write_text(parts, entry);
    }
    if (has(has_file_uri, !event.file_uri.isEmpty()))
        write_ebml_str(parts, event.file_uri);

    write_ebml_signed(stream, event.uid);
    write_little(stream, quint8(event.kind));
    write_little(stream, presence);
    write_little(stream, quint16(0));
    check_write(stream, parts.data());
}

LogRecord read_event(QIODevice &stream)
{
    LogRecord record;
    TLogEvent &event = record.event;
    event.uid = quint32(read_ebml(stream));
    event.kind = std::min(Tlog_kind(read_little<quint8>(stream)), LK_UNDEFINED);
    const auto presence = read_little<quint16>(stream);
    read_little<quint16>(stream);

    if (presence & has_when)
        event.when = from_day_number(std::bit_cast<double>(read_little<quint64>(stream)));
    if (presence & has_when_ticks)
        event.when_ticks.Ticks = read_little<qint64>(stream);
    if (presence & has_last_ticks)
        event.last_ticks.Ticks = read_little<qint64>(stream);
    if (presence & has_group)
        record.group_uid = quint32(read_ebml(stream));
    if (presence & has_context)
        record.context_uid = quint32(read_ebml(stream));
    if (presence & has_category)
        event.category = read_ebml_str(stream);
    if (presence & has_repeat_count)
        event.repeat_count = quint32(read_ebml(stream));
    event.thread_id = presence & has_thread_id ? read_ebml(stream) : 0;
    if (presence & has_opaque)
        read_little<quint64>(stream);
    if (presence & has_chrono)
        event.chrono = *chrono_from_bytes(check_read(stream, 24));
    if (presence & has_extra_data)
        check_read(stream, read_ebml(stream));
    if (presence & has_texts) {
        for (quint64 left = read_ebml(stream); left > 0; --left)
            event.texts.append(read_text(stream));
    }
    if (presence & has_file_uri)
        event.file_uri = read_ebml_str(stream);
    return record;
}

void write_group(QIODevice &stream, const TLogGroup &group)
{
    const bool is_root = group.depth == 0;
    write_event(stream, group);
    write_little(stream, group.discard.load().bits());
    write_ebml_str(stream, group.group_id());
    write_ebml_str(stream, is_root ? session_start_text : QStringView());
    write_ebml_str(stream, is_root ? session_stop_text : QStringView());
}

LogRecord read_group(QIODevice &stream)
{
    LogRecord record = read_event(stream);
    read_little<quint16>(stream);
    record.group_id = read_ebml_str(stream);
    return record; // what follows is the same in every log
}

void write_root(QIODevice &stream, const TLogGroup &root)
{
    write_group(stream, root);
    write_ebml_signed(stream, text_log_style.group_indent);
    write_ebml(stream, check_value_count);
    for (int value = 0; value < check_value_count; ++value) {
        write_ebml(stream, quint64(value));
        write_ebml_str(stream, check_symbol(ECheckValue(value)));
    }
}

void write_context(QIODevice &stream, const TLogContext &context)
{
    write_ebml_signed(stream, context.uid);
    for (const QString &text : {context.category, context.name, context.prefix})
        write_ebml_str(stream, text);
    write_little(stream, quint8(8)); // the size of the addresses, of which there are none
    write_ebml(stream, 0);
    write_ebml(stream, 0); // nor threads
}

TLogContext read_context(QIODevice &stream)
{
    TLogContext context;
    context.uid = quint32(read_ebml(stream));
    for (QString *text : {&context.category, &context.name, &context.prefix})
        *text = read_ebml_str(stream);
    return context;
}

void write_category(QIODevice &stream, const QString &name)
{
    write_ebml_signed(stream,
                      fnv1a({reinterpret_cast<const char16_t *>(name.utf16()), std::size_t(name.size())}));
    write_ebml_str(stream, name);
}

void read_block(quint32 id, QIODevice &body, LogRecords &records)
{
    if (id == event_block)
        records.add(read_event(body));
    else if (id == group_block)
        records.add(read_group(body));
    else if (id == root_block)
        records.set_root(read_group(body));
    else if (id == context_block)
        records.add_context(read_context(body));
}

} // namespace

QByteArray save_binary_log(const TLogGroup &root)
{
    QByteArray log = file_mark.toByteArray();
    add_block(log, root_block, [&](QIODevice &body) { write_root(body, root); });

    const LogContent content(root);
    for (const LogEventPtr &event : content.events) {
        if (const auto *group = dynamic_cast<const TLogGroup *>(event.get()))
            add_block(log, group_block, [&](QIODevice &body) { write_group(body, *group); });
        else
            add_block(log, event_block, [&](QIODevice &body) { write_event(body, *event); });
    }
    for (const auto &context : content.contexts)
        add_block(log, context_block, [&](QIODevice &body) { write_context(body, *context); });
    for (const QString &category : content.categories)
        add_block(log, category_block, [&](QIODevice &body) { write_category(body, category); });
    return log;
}

std::shared_ptr<TLogGroup> load_binary_log(QByteArrayView data)
{
    if (!data.startsWith(file_mark))
        return {};
    data = data.sliced(file_mark.size());

    LogRecords records;
    BlockHeader header;
    while (data.size() >= qsizetype(sizeof header)) {
        std::memcpy(&header, data.data(), sizeof header);
        data = data.sliced(sizeof header);
        if (header.header_hash != checksum(header) || header.data_size > data.size())
            break;
        const QByteArrayView bytes = data.first(header.data_size);
        if (header.data_hash != checksum(u"zem_log_data", bytes))
            break;
        QByteArray content = bytes.toByteArray();
        QBuffer body(&content);
        body.open(QIODevice::ReadOnly);
        try {
            read_block(header.block_id, body, records);
        } catch (const EReadError &) {
            break;
        }
        data = data.sliced(header.data_size);
    }
    return records.build();
}
