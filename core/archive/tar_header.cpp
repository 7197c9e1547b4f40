/*
 * Reads and writes the headers that stand before a member's content in a tar archive, in blocks of
 * 512 bytes. Reading collects GNU long names and PAX records in one map until the header of a real
 * entry comes, then lays them over its fields. Writing goes the other way: records_for() picks out
 * what a header block can't hold, and if there is anything, a PAX entry with these records goes
 * before the entry's own block. Input that breaks the format ends with an EReadError.
 */
#include "core/archive/tar_header.h"

#include "core/streams/align_up.h"
#include "core/streams/stream_io.h"
#include "core/text/parse_int.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

using namespace Qt::StringLiterals;
using enum ETarFileType;

namespace {

// Archive bytes are read straight into it and written straight from it, so it has nothing but char
// arrays, which leave no gaps. Their sizes also serve as the limits that decide what needs a PAX
// record.
struct Block {
    char name[100];
    char mode[8];
    char uid[8];
    char gid[8];
    char size[12];
    char mtime[12];
    char checksum[8];
    char type;
    char link_name[100];
    // Holds the magic and the version behind it as one piece.
    char magic[8];
    char user_name[32];
    char group_name[32];
    char device_numbers[16];
    char prefix[155];
    char padding[12];

    QByteArrayView bytes() const { return {reinterpret_cast<const char *>(this), sizeof *this}; }
};
static_assert(sizeof(Block) == tar_block_size);

using Field = std::span<char>;
using Records = QMap<QByteArray, QByteArray>;

// Used both ways: a flag's position is its ETarFileType when reading, and the type is the index
// when writing. The literal is split so that "\0" doesn't swallow the digits after it, and the
// length is given because a zero byte would end the text.
constexpr QByteArrayView type_flags = {"\0"
                                       "01234567DKLMSVxgX",
                                       18}; // in the order of ETarFileType
constexpr QByteArrayView posix_magic = {"ustar\0"
                                        "00",
                                        8};
constexpr QByteArrayView gnu_magic = {"ustar  \0", 8};

// Sizes are claims. Sums of these can't overflow, and no name or list of records is that long.
constexpr qint64 largest_entry = 1LL << 60;
// Checked before memory is taken for an extension, which bounds what a false size can ask for.
constexpr qint64 largest_extension = 1 << 20;

constexpr char header_error[] = "TAR header error";

// The checksum counts its own field as blanks. The block comes by value, so the caller's field
// stays as it was.
qint64 checksum_of(Block block)
{
    std::ranges::fill(block.checksum, ' ');
    const QByteArrayView bytes = block.bytes();
    return std::accumulate(bytes.begin(), bytes.end(), 0, [](int sum, uchar byte) { return sum + byte; });
}

constexpr qint64 octal_limit(size_t width)
{
    // One byte is kept for the end, and each digit has three bits: a width of 8 gives 8^7 =
    // 2097152, and 12 gives 8^11, which is 8 GiB.
    return 1LL << 3 * (width - 1);
}

// Reading

QByteArray text_of(QByteArrayView field)
{
    // A field that is filled to its last byte has no zero, and is then taken whole.
    return {field.data(), std::ranges::find(field, '\0') - field.begin()};
}

QByteArray text_in(Field field)
{
    return text_of({field.data(), qsizetype(field.size())});
}

qint64 base256_in(Field field)
{
    // The first byte is a marker, and the rest is a big-endian number in two's complement. A
    // negative one starts from -1, all bits set, so that the bytes shifted in keep the sign: ff
    // ... ff fe gives -2.
    const bool negative = field[0] == '\xff';
    qint64 value = negative ? -1 : 0;
    for (const uchar byte : field.subspan(1)) {
        // The top nine bits must still equal the sign, or the multiplication by 256 would
        // overflow. The field can be longer than a qint64, so its leading bytes have to be mere
        // filling.
        if (value >> 55 != (negative ? -1 : 0))
            throw EReadError(header_error);
        value = value * 256 + byte;
    }
    return value;
}

qint64 number_in(Field field)
{
    if (field[0] == '\0')
        return 0;
    if (field[0] == '\x80' || field[0] == '\xff')
        return base256_in(field);
    // The last byte is the terminator and isn't read. "0000644" and a zero byte give 420. The
    // longest field has 11 digits, 33 bits, so the sum below can't overflow.
    QByteArrayView digits(field.data(), field.size() - 1);
    while (digits.endsWith('\0') || digits.endsWith(' '))
        digits.chop(1);
    qint64 value = 0;
    for (const char digit : digits) {
        if (digit < '0' || digit > '7')
            throw EReadError(header_error);
        value = value * 8 + (digit - '0');
    }
    return value;
}

qint64 decimal(QByteArrayView digits)
{
    if (const std::optional<qint64> value = parse_length(digits))
        return *value;
    throw EReadError(header_error);
}

// Unset where no calendar reaches.
QDateTime time_at(double seconds)
{
    // The limit keeps the product within a qint64, and a NaN fails the comparison too.
    return std::abs(seconds) < 1e12 ? QDateTime::fromMSecsSinceEpoch(qint64(seconds * 1000), Qt::UTC)
                                    : QDateTime();
}

TTarBallItem entry_in(Block &block)
{
    // Comes first, so that data that isn't a header is reported as such before its other fields
    // are read.
    if (number_in(block.checksum) != checksum_of(block))
        throw EReadError("TAR header error: wrong checksum");
    const QByteArray prefix = text_in(block.prefix);
    // Old archives mark a regular file with a zero byte. Left as it is, it would be found at index
    // 0, the unknown type.
    const qsizetype type = type_flags.indexOf(block.type == '\0' ? '0' : block.type);
    return {.archive_path = (prefix.isEmpty() ? prefix : prefix + '/') + text_in(block.name),
            .file_type = type < 0 ? tarfiletype_unknown : ETarFileType(type),
            .size = number_in(block.size),
            .link_name = text_in(block.link_name),
            .mode = quint32(number_in(block.mode)),
            .uid = quint32(number_in(block.uid)),
            .gid = quint32(number_in(block.gid)),
            .user_name = text_in(block.user_name),
            .group_name = text_in(block.group_name),
            .mtime = time_at(number_in(block.mtime))};
}

// The content of a header that tells of the next one.
QByteArray read_extension(QIODevice &archive, const TTarBallItem &header)
{
    if (header.size < 0 || header.size > largest_extension)
        throw EReadError(header_error);
    // Whole blocks are read, so that the archive stands at the next header afterwards; the filling
    // is then cut off.
    QByteArray content(header.padded_size(), Qt::Uninitialized);
    read_from_archive(archive, content.data(), content.size());
    return content.first(header.size);
}

// Each is "LENGTH key=value\n", and the length counts all of it.
void add_records(Records &records, QByteArrayView text)
{
    while (!text.isEmpty()) {
        const qsizetype blank = text.indexOf(' ');
        const qint64 length = decimal(text.first(std::max<qsizetype>(blank, 0)));
        const qsizetype equals = text.indexOf('=');
        // With the equals sign before length, length is at least 1 and the last byte can be looked
        // at. The first equals sign counts, so a value may contain more of them.
        if (length > text.size() || equals < 0 || equals >= length || text[length - 1] != '\n')
            throw EReadError(header_error);
        // For "12 path=a/b\n" the blank is at 2 and the equals sign at 7, which gives "path" and
        // "a/b". A later record replaces an earlier one with the same key.
        records.insert(text.first(equals).sliced(blank + 1).toByteArray(),
                       text.first(length - 1).sliced(equals + 1).toByteArray());
        text = text.sliced(length);
    }
}

// Records win over the header's fields, which may hold a shortened form. Keys without a field go
// to Metadata, from where records_for() writes them out again.
void apply(const Records &records, TTarBallItem &entry)
{
    for (const auto &[key, value] : records.asKeyValueRange()) {
        if (key == "path")
            entry.archive_path = value;
        else if (key == "linkpath")
            entry.link_name = value;
        else if (key == "size")
            entry.size = decimal(value);
        else if (key == "uid")
            entry.uid = quint32(decimal(value));
        else if (key == "gid")
            entry.gid = quint32(decimal(value));
        else if (key == "uname")
            entry.user_name = value;
        else if (key == "gname")
            entry.group_name = value;
        else if (key == "mtime")
            entry.mtime = time_at(value.toDouble());
        else if (key == "ctime")
            entry.ctime = time_at(value.toDouble());
        else if (key == "atime")
            entry.atime = time_at(value.toDouble());
        else if (key.startsWith("GNU.sparse.")) // its content is not the file's
            entry.file_type = tarfiletype_gnu_sparse;
        else
            entry.Metadata.insert(key, value);
    }
}

bool is_listed(ETarFileType type)
{
    // Depends on the order of ETarFileType. A global PAX header is handed out as an entry of its
    // own, and its records aren't applied to others.
    return (type >= tarfiletype_regular && type <= tarfiletype_contfile) || type == tarfiletype_pax_global;
}

// Writing

void put_text(Field field, QByteArrayView text)
{
    // Longer text is cut. Behind shorter text the zeros of the fresh block remain.
    std::copy_n(text.begin(), std::min<size_t>(text.size(), field.size()), field.begin());
}

// As much as leaves room for a zero byte.
void put_name(Field field, QByteArrayView text)
{
    put_text(field.first(field.size() - 1), text);
}

void put_number(Field field, qint64 value)
{
    const qint64 limit = octal_limit(field.size());
    // Leading zeros fill all but the last byte: 420 in a field of 8 becomes "0000644".
    if (value >= 0 && value < limit)
        return put_text(field, QByteArray::number(value, 8).rightJustified(field.size() - 1, '0'));
    if (value < 0 && value > -limit)
        throw EWriteError(header_error);
    field[0] = value < 0 ? '\xff' : '\x80';
    // What is too large for octal goes in as base256_in() reads it, lowest byte last. 8^11 as a
    // size has 2 at index 7 and zeros behind it. The marker at index 0 isn't touched.
    for (size_t index = field.size() - 1; index > 0; --index, value >>= 8)
        field[index] = char(value);
}

struct UstarPath {
    QByteArray prefix;
    QByteArray name;
};

std::optional<UstarPath> ustar_path(const QByteArray &path)
{
    if (path.size() < qsizetype(sizeof Block::name))
        return UstarPath{{}, path};
    // Starting 99 bytes before the end leaves at most 98 for the name, and the first slash found
    // keeps the prefix shortest. A path of 150 bytes with its slash at 60 splits into 60 and 89.
    // Nothing is returned when the prefix exceeds 155 bytes or the name would be empty.
    const qsizetype slash = path.indexOf('/', path.size() - 99);
    if (slash < 0 || slash > qsizetype(sizeof Block::prefix) || slash == path.size() - 1)
        return {};
    return UstarPath{path.first(slash), path.sliced(slash + 1)};
}

QByteArray block_for(const TTarBallItem &entry, bool posix)
{
    // A path that doesn't fit stands in a PAX record, and its beginning here.
    const UstarPath path = ustar_path(entry.archive_path).value_or(UstarPath{{}, entry.archive_path});
    Block block = {};
    put_name(block.name, path.name);
    // The prefix may fill its field to the last byte, so it isn't shortened as put_name() would
    // do.
    put_text(block.prefix, path.prefix);
    // Behind its own magic, GNU tar doesn't read the prefix.
    put_text(block.magic, posix || !path.prefix.isEmpty() ? posix_magic : gnu_magic);
    put_number(block.mode, entry.mode);
    put_number(block.uid, entry.uid);
    put_number(block.gid, entry.gid);
    put_number(block.size, entry.size);
    put_number(block.mtime, entry.mtime.isValid() ? entry.mtime.toSecsSinceEpoch() : 0);
    block.type = type_flags[int(entry.file_type)];
    put_name(block.link_name, entry.link_name);
    put_name(block.user_name, entry.user_name);
    put_name(block.group_name, entry.group_name);
    // Must be last, as it covers the other fields. Seven bytes take six digits and a zero, enough
    // for the largest sum, 512 * 255 = 130560.
    put_number(Field(block.checksum).first(7), checksum_of(block));
    return block.bytes().toByteArray();
}

QByteArray record(const QByteArray &key, const QByteArray &value)
{
    const QByteArray rest = ' ' + key + '=' + value + '\n';
    qsizetype length = rest.size();
    // The length counts its own digits, so it grows until it fits: " path=a/b\n" has 10 bytes, and
    // 12 is the first number that equals 10 plus its two digits.
    while (length != rest.size() + QByteArray::number(length).size())
        ++length;
    return QByteArray::number(length) + rest;
}

QByteArray time_record(const QByteArray &key, const QDateTime &time)
{
    // Fifteen digits keep the milliseconds of present times, which the header's whole seconds
    // lose.
    return time.isValid() ? record(key, QByteArray::number(time.toMSecsSinceEpoch() / 1000., 'g', 15))
                          : QByteArray();
}

QByteArray records_for(const TTarBallItem &entry)
{
    QByteArray records;
    for (const auto &[key, value] : entry.Metadata.asKeyValueRange())
        records += record(key, value);
    // Exact times are added only when there is Metadata. A long path alone brings none, and the
    // header's mtime has to do.
    if (!records.isEmpty()) {
        records += time_record("mtime", entry.mtime) + time_record("ctime", entry.ctime);
        if (entry.is_directory())
            records += time_record("LIBARCHIVE.creationtime", entry.ctime);
        records += time_record("atime", entry.atime);
    }
    if (!ustar_path(entry.archive_path))
        records += record("path", entry.archive_path);
    if (entry.link_name.size() > 98)
        records += record("linkpath", entry.link_name);
    // From 2097152 on an id gets a record, while put_number() still writes it to the header in
    // base 256.
    if (entry.gid >= octal_limit(sizeof Block::gid))
        records += record("gid", QByteArray::number(entry.gid));
    if (entry.uid >= octal_limit(sizeof Block::uid))
        records += record("uid", QByteArray::number(entry.uid));
    // put_name() keeps 31 bytes, so a name of 32 already needs its record.
    if (entry.group_name.size() >= qsizetype(sizeof Block::group_name))
        records += record("gname", entry.group_name);
    if (entry.user_name.size() >= qsizetype(sizeof Block::user_name))
        records += record("uname", entry.user_name);
    if (entry.size >= octal_limit(sizeof Block::size))
        records += record("size", QByteArray::number(entry.size));
    return records;
}

// "a/PaxHeader/b" for "a/b" and "a/b/".
QByteArray pax_header_path(QByteArray path)
{
    if (path.endsWith('/'))
        path.chop(1);
    // Without a slash, -1 + 1 inserts at the front: "a" becomes "PaxHeader/a".
    return path.insert(path.lastIndexOf('/') + 1, "PaxHeader/");
}

} // namespace

void read_from_archive(QIODevice &archive, char *data, qint64 size)
{
    while (size > 0) {
        const qint64 count = archive.read(data, size);
        // A device may give less than was asked for, hence the loop, but 0 before the end of the
        // request means that data is missing.
        if (count <= 0)
            throw EReadError(count < 0 ? archive.errorString().toStdString() : "The archive is cut short");
        data += count;
        size -= count;
    }
}

std::optional<TTarBallItem> read_tar_headers(QIODevice &archive)
{
    // Taken before any extension, so that header_start and headers_size span these too. An entry
    // with a GNU name of up to 512 bytes has 1536 bytes of headers.
    const qint64 start = archive.pos();
    Records records;
    for (;;) {
        Block block;
        read_from_archive(archive, reinterpret_cast<char *>(&block), sizeof block);
        if (block.bytes().count('\0') == tar_block_size) {
            if (archive.pos() != start + tar_block_size) // an extension without its entry
                throw EReadError(header_error);
            // The first zero block is enough to end the archive; what follows isn't read.
            return {};
        }
        TTarBallItem entry = entry_in(block);
        if (entry.file_type == tarfiletype_gnu_longname) {
            // Stored under the PAX keys, so that apply() handles both formats. text_of() drops the
            // zero byte that ends a GNU name.
            records.insert("path", text_of(read_extension(archive, entry)));
        } else if (entry.file_type == tarfiletype_gnu_longlink) {
            records.insert("linkpath", text_of(read_extension(archive, entry)));
        } else if (entry.file_type == tarfiletype_pax_extended) {
            add_records(records, read_extension(archive, entry));
        } else {
            apply(records, entry);
            // Checked after apply(), since a record can change both the size and the type.
            if (entry.size < 0 || entry.size > largest_entry)
                throw EReadError(header_error);
            if (!is_listed(entry.file_type))
                throw EReadError("TAR header error: unsupported kind of entry");
            entry.header_start = start;
            entry.headers_size = archive.pos() - start;
            // The archive now stands at the entry's content. For the next call it has to be at
            // next_header().
            return entry;
        }
    }
}

QByteArray tar_headers(const TTarBallItem &entry)
{
    const QByteArray records = records_for(entry);
    if (records.isEmpty())
        return block_for(entry, false);
    TTarBallItem pax = entry;
    pax.archive_path = pax_header_path(entry.archive_path);
    // Has to be set before padded_size() is asked, which would give 0 for a directory and leave
    // the records without filling.
    pax.file_type = tarfiletype_pax_extended;
    pax.size = records.size();
    pax.link_name.clear();
    return block_for(pax, true) + records.leftJustified(pax.padded_size(), '\0') + block_for(entry, true);
}

qint64 tar_headers_size(const TTarBallItem &entry)
{
    const qint64 records = records_for(entry).size();
    // Has to match what tar_headers() writes: 520 bytes of records fill two blocks, which with two
    // headers makes 2048.
    return records == 0 ? tar_block_size : 2 * tar_block_size + align_up(records, tar_block_size);
}
