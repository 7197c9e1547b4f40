/*
 * Turns a log into a file mark followed by blocks, and such bytes back into a log. Each block has
 * a 16-byte header with hashes of itself and of its data, so loading can tell where damage begins
 * and stop there. Saving puts the group itself first, then its events, contexts and categories;
 * groups aren't nested but point to their parents by uid. Loading gathers the blocks as records
 * and links nothing until all are read, when the records build the tree.
 */
#include "core/log/binary_log.h"

#include "core/crypto/fast_hash.h"
#include "core/log/argument_stream.h"
#include "core/log/fnv_hash.h"
#include "core/log/log_records.h"
#include "core/streams/stream_text.h"
#include "core/time/day_number.h"

#include <QBuffer>
#include <QtEndian>

#include <bit>
#include <cstring>

using namespace Qt::StringLiterals;

namespace {

constexpr QByteArrayView file_mark = "ZEM BINLOG FMT01";

// The hash runs on through "zem_log", the class name and "01", innermost call first. These strings
// decide the ids in stored logs, so changing one makes older blocks unknown to read_block.
constexpr quint32 block_id(QStringView class_name)
{
    return fnv1a(u"01", fnv1a(class_name, fnv1a(u"zem_log")));
}

constexpr quint32 event_block = block_id(u"TLogEvent");
constexpr quint32 group_block = block_id(u"TLogGroup");
constexpr quint32 root_block = block_id(u"TLogRoot");
constexpr quint32 context_block = block_id(u"TLogContext");
constexpr quint32 category_block = block_id(u"TLogCategory");

// Goes to the file as it lies in memory, so the order and width of the fields are the stored form.
// The assertion below holds this to 16 bytes without padding and to little-endian machines.
struct BlockHeader {
    quint32 block_id;
    quint32 header_hash; // of the header with a 0 here
    quint32 data_size;
    quint32 data_hash;

    QByteArrayView bytes() const { return {reinterpret_cast<const char *>(this), sizeof *this}; }
};
static_assert(sizeof(BlockHeader) == 16 && std::endian::native == std::endian::little);

// The seed keeps hashes of different purposes apart: the same bytes hash differently as a header
// and as data.
quint32 checksum(QStringView seed, QByteArrayView data)
{
    THashSeaHash hash;
    hash.Update(seed);
    hash.Update(data);
    return hash.HashAsCardinal();
}

// Takes a copy, so that zeroing the hash field leaves the caller's header as it was. Writing and
// checking both come through here and so hash the same 16 bytes.
quint32 checksum(BlockHeader header)
{
    header.header_hash = 0;
    return checksum(u"zem_log_header", header.bytes());
}

template <class WriteBody>
void add_block(QByteArray &log, quint32 id, const WriteBody &write_body)
{
    // The body is written to a buffer first, because its size and hash stand in front of it.
    QBuffer body;
    body.open(QIODevice::WriteOnly);
    write_body(body);
    BlockHeader header{id, 0, quint32(body.size()), checksum(u"zem_log_data", body.data())};
    // Has to come last, as this hash covers the size and the data hash too.
    header.header_hash = checksum(header);
    log += header.bytes();
    log += body.data();
}

// What an event has beside its uid and kind, bit by bit.
enum Presence : quint16 {
    // The bits stand in stored logs, and the parts follow each other in the order of their bits.
    // An event with its three times and texts but nothing else has 1 + 2 + 4 + 2048 = 2055. A new
    // part takes the next bit and goes behind the others in both write_event and read_event.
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
    // The check symbol lies before the arguments in the stream but is the last member of the
    // entry, so both are read into locals in stream order.
    const QString format = read_ebml_str(stream);
    const auto checked = ECheckValue(read_little<quint8>(stream));
    TVarRecArray params;
    for (quint64 left = read_ebml(stream); left > 0; --left)
        params += varrec_read(stream);
    return {format, params, checked};
}

void write_event(QIODevice &stream, const TLogEvent &event)
{
    // The optional parts wait in a buffer of their own, since the presence bits go before them and
    // are complete only after the last part has been looked at.
    QBuffer parts;
    parts.open(QIODevice::WriteOnly);
    quint16 presence = has_when | has_when_ticks | has_last_ticks;
    // Sets the bit and hands back the condition, so that a part's bit and its bytes can't come
    // apart.
    const auto has = [&presence](Presence part, bool is_there) {
        presence |= is_there ? part : 0;
        return is_there;
    };

    write_little(parts, std::bit_cast<quint64>(to_day_number(event.when)));
    write_little(parts, event.when_ticks.Ticks);
    write_little(parts, event.last_ticks.Ticks);
    // lock() gives null once the group no longer exists; the event is then stored without one.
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
    if (has(has_opaque, event.opaque != 0))
        write_little(parts, event.opaque);
    // A measurement counts as absent while its start time is still the default.
    if (has(has_chrono, event.chrono.start_time != THRTimeStamp()))
        check_write(parts, chrono_to_bytes(event.chrono));
    if (has(has_extra_data, !event.extra_data.isEmpty())) {
        write_ebml(parts, quint64(event.extra_data.size()));
        check_write(parts, event.extra_data);
    }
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
    // Two bytes without meaning, which read_event reads past; they have to stay for the parts to
    // begin in the right place.
    write_little(stream, quint16(0));
    check_write(stream, parts.data());
}

// Takes the parts in the order write_event puts them. A part whose bit is missing leaves the
// event's default, except for the thread id, which is set to 0 outright.
LogRecord read_event(QIODevice &stream)
{
    LogRecord record;
    TLogEvent &event = record.event;
    event.uid = quint32(read_ebml(stream));
    // Kinds numbered above LK_UNDEFINED are taken as LK_UNDEFINED.
    event.kind = std::min(Tlog_kind(read_little<quint8>(stream)), LK_UNDEFINED);
    const auto presence = read_little<quint16>(stream);
    read_little<quint16>(stream);

    if (presence & has_when)
        event.when = from_day_number(std::bit_cast<double>(read_little<quint64>(stream)));
    if (presence & has_when_ticks)
        event.when_ticks.Ticks = read_little<qint64>(stream);
    if (presence & has_last_ticks)
        event.last_ticks.Ticks = read_little<qint64>(stream);
    // Group and context stay uids in the record, because the blocks they name may not have been
    // read yet: save_binary_log puts contexts behind the events.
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
        event.opaque = read_little<quint64>(stream);
    // A fixed 24 bytes with no length in front, unlike the extra data below.
    if (presence & has_chrono)
        event.chrono = *chrono_from_bytes(check_read(stream, 24));
    if (presence & has_extra_data)
        event.extra_data = check_read(stream, read_ebml(stream));
    if (presence & has_texts) {
        for (quint64 left = read_ebml(stream); left > 0; --left)
            event.texts.append(read_text(stream));
    }
    if (presence & has_file_uri)
        event.file_uri = read_ebml_str(stream);
    return record;
}

// A group is an event with more behind it, so the event part comes first and read_group can begin
// with read_event. The frame is fetched once, which makes header and footer come from the same
// call.
void write_group(QIODevice &stream, const TLogGroup &group)
{
    const TLogGroup::Frame frame = group.frame();
    write_event(stream, group);
    write_little(stream, group.discard.load().bits());
    write_ebml_str(stream, group.group_id());
    write_ebml_str(stream, frame.header);
    write_ebml_str(stream, frame.footer);
}

LogRecord read_group(QIODevice &stream)
{
    LogRecord record = read_event(stream);
    LogRecord::Group &group = record.group.emplace();
    group.discard = Tlog_kinds::from_bits(read_little<quint16>(stream));
    for (QString *text : {&group.id, &group.frame.header, &group.frame.footer})
        *text = read_ebml_str(stream);
    return record;
}

void write_root(QIODevice &stream, const TLogGroup &root)
{
    write_group(stream, root);
    write_ebml_signed(stream, root.layout().group_indent());
    // Each symbol is stored with its number, and the count goes before them, so a reader with
    // fewer or more symbols still finds its way.
    write_ebml(stream, check_value_count);
    for (int value = 0; value < check_value_count; ++value) {
        write_ebml(stream, quint64(value));
        write_ebml_str(stream, root.layout().check_string(ECheckValue(value)));
    }
}

// Filled from a root block alone; otherwise the indent stays 0 and there are no symbols.
struct StoredLayout {
    int group_indent = 0;
    QMap<ECheckValue, QString> symbols;
};

// What follows the root's group.
StoredLayout read_layout(QIODevice &stream)
{
    StoredLayout layout;
    layout.group_indent = int(read_ebml_signed(stream));
    for (quint64 left = read_ebml(stream); left > 0; --left) {
        const quint64 index = read_ebml(stream);
        const QString symbol = read_ebml_str(stream);
        // A number beyond the known symbols is dropped, but only after its text has been read, so
        // that the next pair starts in the right place.
        if (index < check_value_count)
            layout.symbols.insert(ECheckValue(index), symbol);
    }
    return layout;
}

void write_context(QIODevice &stream, const TLogContext &context)
{
    write_ebml_signed(stream, context.uid);
    for (const QString &text : {context.category, context.name, context.prefix})
        write_ebml_str(stream, text);
    // The width of an address goes before the addresses, so logs with another width can be read as
    // well.
    write_little(stream, quint8(sizeof(quint64)));
    write_ebml(stream, quint64(context.opaques.size()));
    for (quint64 opaque : context.opaques)
        write_little(stream, opaque);
    write_ebml(stream, quint64(context.thread_ids.size()));
    for (quint32 id : context.thread_ids)
        write_little(stream, id);
}

TLogContext read_context(QIODevice &stream)
{
    TLogContext context;
    context.uid = quint32(read_ebml(stream));
    for (QString *text : {&context.category, &context.name, &context.prefix})
        *text = read_ebml_str(stream);
    // A stored width of 0 counts as 1, so that each round of the loop takes at least one byte from
    // the stream.
    const quint8 address_size = std::max(read_little<quint8>(stream), quint8(1));
    for (quint64 left = read_ebml(stream); left > 0; --left) {
        // Zeros behind the last byte are the high bytes of a little-endian number: a 4-byte
        // address 78 56 34 12 becomes 0x12345678. Of a width above 8, the first 8 bytes count.
        const QByteArray address = check_read(stream, address_size).leftJustified(sizeof(quint64), '\0');
        context.opaques += qFromLittleEndian<quint64>(address.constData());
    }
    for (quint64 left = read_ebml(stream); left > 0; --left)
        context.thread_ids += read_little<quint32>(stream);
    return context;
}

void write_category(QIODevice &stream, const TLogCategory &category)
{
    write_ebml_signed(stream, category.uid);
    write_ebml_str(stream, category.name);
}

// Hands a block's body to the reader for its id. An id without a branch, such as that of a
// category, is passed over without an error, so blocks of a new sort don't stop the loading.
void read_block(quint32 id, QIODevice &body, LogRecords &records, StoredLayout &layout)
{
    if (id == event_block) {
        records.add(read_event(body));
    } else if (id == group_block) {
        records.add(read_group(body));
    } else if (id == root_block) {
        records.set_root(read_group(body));
        layout = read_layout(body);
    } else if (id == context_block) {
        records.add_context(read_context(body));
    }
}

} // namespace

bool begins_as_binary_log(QByteArrayView start)
{
    return start.startsWith(file_mark);
}

QByteArray save_binary_log(const TLogGroup &group)
{
    QByteArray log = file_mark.toByteArray();
    if (group.depth == 0)
        add_block(log, root_block, [&](QIODevice &body) { write_root(body, group); });
    else
        add_block(log, group_block, [&](QIODevice &body) { write_group(body, group); });

    const LogContent content(group);
    for (const LogEventPtr &event : content.events) {
        // A group is an event too, so its real type decides the block; as a plain event it would
        // lose its id, frame and discarded kinds.
        if (const auto *inner = dynamic_cast<const TLogGroup *>(event.get()))
            add_block(log, group_block, [&](QIODevice &body) { write_group(body, *inner); });
        else
            add_block(log, event_block, [&](QIODevice &body) { write_event(body, *event); });
    }
    for (const auto &context : content.contexts)
        add_block(log, context_block, [&](QIODevice &body) { write_context(body, *context); });
    for (const TLogCategory &category : content.categories)
        add_block(log, category_block, [&](QIODevice &body) { write_category(body, category); });
    return log;
}

// Reads block by block until the data ends or a block fails a check, then builds the log from what
// was gathered. Without the file mark it returns at once and leaves is_whole untouched.
std::shared_ptr<TLogGroup> load_binary_log(QByteArrayView data, const QString &name, bool &is_whole)
{
    if (!begins_as_binary_log(data))
        return {};
    data = data.sliced(file_mark.size());

    LogRecords records;
    StoredLayout layout;
    BlockHeader header;
    while (data.size() >= qsizetype(sizeof header)) {
        // Copied out, as a block may start at any address and not just at one aligned for the
        // struct.
        std::memcpy(&header, data.data(), sizeof header);
        const QByteArrayView rest = data.sliced(sizeof header);
        // The size is compared with what is left before first() relies on it; a file cut off
        // within a block ends here.
        if (header.header_hash != checksum(header) || header.data_size > rest.size())
            break;
        const QByteArrayView bytes = rest.first(header.data_size);
        if (header.data_hash != checksum(u"zem_log_data", bytes))
            break;
        QByteArray content = bytes.toByteArray();
        QBuffer body(&content);
        body.open(QIODevice::ReadOnly);
        try {
            read_block(header.block_id, body, records, layout);
        } catch (const EReadError &) {
            // The hashes fit but the body is shorter than its form asks for. Leaving the loop here
            // keeps data at this block.
            break;
        }
        // Moves on only after the block has been taken in. So whatever ends the loop early, even
        // fewer than 16 bytes left over, leaves data non-empty and is_whole false.
        data = rest.sliced(header.data_size);
    }
    is_whole = data.isEmpty();

    const std::shared_ptr<TLogGroup> root = records.build(name);
    if (root) {
        root->layout().set_group_indent(layout.group_indent);
        for (const auto &[index, symbol] : layout.symbols.asKeyValueRange())
            root->layout().set_check_string(index, symbol);
    }
    return root;
}
