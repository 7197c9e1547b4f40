/*
 * Stores described structs and lists of them in a stream and reads them back, under several sets
 * of options. The helpers saved, loaded and failure do a round trip in memory, and failure turns
 * an EReadError into its text. The tests fix the exact bytes, compare values after the trip, carry
 * a record into a changed type and damage blocks byte by byte. Small structs serve as the types,
 * and several have defaults chosen so that a field left unread would show.
 */
#include "core/streams/lookup3.h"
#include "core/streams/record_store.h"
#include "core/types/value.h"

#include <QBuffer>
#include <QVariant>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

using enum ERTTISaveOption;

struct Message {
    char header[4] = {'Z', 'E', 'M', 'M'};
    bool urgent = true;
    QString text = u"hi"_s;
};
// Boost.Describe knows the members listed here and no others, so a new member must be added to the
// list as well.
BOOST_DESCRIBE_STRUCT(Message, (), (header, urgent, text))

struct Point {
    qint16 x = 0;
    double y = 0;
};
BOOST_DESCRIBE_STRUCT(Point, (), (x, y))

struct Contact {
    QString name = {};
    // The default is not empty, so loading an empty list must really replace it. In everything(),
    // contact has no phones, while the second of the contacts keeps this default.
    QList<QString> phones = {u"unlisted"_s};
};
BOOST_DESCRIBE_STRUCT(Contact, (), (name, phones))

struct Everything {
    Point point;
    Contact contact;
    QByteArray bytes;
    QList<Contact> contacts;
    QList<Point> points;
    QList<QByteArray> chunks;
    QList<quint8> blob;
    std::array<int, 2> pair = {};
    std::array<QString, 2> names;
};
BOOST_DESCRIBE_STRUCT(Everything, (), (point, contact, bytes, contacts, points, chunks, blob, pair, names))

Everything everything()
{
    return {
        .point = {-3, 0.5},
        .contact = {u"\u00c9va"_s, {}},
        .bytes = "\0\xff"_qba,
        .contacts = {{u"a"_s, {u"1"_s, u""_s}}, {}},
        .points = {{1, 2}, {3, 4}},
        .chunks = {"x", ""},
        .blob = {1, 2, 3},
        .pair = {7, 8},
        .names = {u"left"_s, u"right"_s},
    };
}

// Works for a single record and for a QList of records; the type picks the form.
template <class T>
QByteArray saved(const T &instance, ERTTISaveOptions options)
{
    QBuffer stream;
    stream.open(QIODevice::WriteOnly);
    save_record_to_stream(instance, stream, options);
    return stream.data();
}

// The block is a copy because QBuffer needs a non-const array. Without options the reader goes by
// what the block says of itself.
template <class T>
T loaded(QByteArray block, ERTTISaveOptions options = {})
{
    QBuffer stream(&block);
    stream.open(QIODevice::ReadOnly);
    return load_record_from_stream<T>(stream, options);
}

// Gives "none" when the block loads. Exceptions other than EReadError are not caught and fail the
// calling test.
template <class T>
std::string failure(const QByteArray &block, ERTTISaveOptions options = {})
{
    try {
        loaded<T>(block, options);
        return "none";
    } catch (const EReadError &error) {
        return error.what();
    }
}

struct Loose {
    QVariant any = {};
    const void *place = nullptr;
};
BOOST_DESCRIBE_STRUCT(Loose, (), (any, place))

struct Plain {
    int number = 1;
    const void *place = nullptr;
};
BOOST_DESCRIBE_STRUCT(Plain, (), (number, place))

TEST(RecordStore, KeepsAVariantAsTextAndNoAddress)
{
    EXPECT_EQ(loaded<Loose>(saved(Loose{.any = 12}, {})).any, QVariant(u"12"_s));
    // An address means nothing in another process, so a record with a pointer must give the same
    // bytes as one with null.
    EXPECT_EQ(saved(Loose{.place = this}, {}), saved(Loose(), {}));
    EXPECT_EQ(saved(Plain{.place = this}, {}), saved(Plain(), {}));
    // The pointer is the last field, so the last byte of the block belongs to it. Anything but
    // zero there is refused instead of becoming a pointer.
    EXPECT_EQ(failure<Plain>(saved(Plain(), {}).chopped(1) + 'x'), "A stored address points nowhere");
}

TEST(Lookup3, GivesThePublishedValues)
{
    EXPECT_EQ(hashlittle("Four score and seven years ago"), 0x17770551u);
    EXPECT_EQ(hashlittle("Four score and seven years ago", 1), 0xcd628161u);
    EXPECT_EQ(hashlittle(""), 0xdeadbeefu);
}

TEST(RecordStore, WritesTheFormatThatPeersKnow)
{
    // The length 0e000000 is little-endian and counts the 14 bytes after it: 6 for the header, 3
    // for the bool and 5 for the text. In the text, 01 marks UTF-8, 82 is an EBML length of 2, and
    // 6869 is "hi". A change to these bytes shuts out blocks that are already stored.
    EXPECT_EQ(saved(Message{}, {rso_utf8_strings, rso_add_hash}).toHex(),
              "52454348" // RECH
              "03000101" // fields, signature, hash
              "ff561f32"
              "d3d80c3bd01963cdc6b26228cfee83f8"
              "0e000000"
              "00845a454d4d"
              "038101"
              "1201826869");
}

TEST(RecordStore, GivesBackWhatItTook)
{
    const ERTTISaveOptions choices[] = {
        {},
        {rso_utf8_strings, rso_add_hash},
        {rso_use_field_names, rso_strict_mode},
        {rso_utf8_strings, rso_use_field_names, rso_strict_mode, rso_add_hash},
    };
    for (const ERTTISaveOptions options : choices) {
        // Point and Contact occur alone, in lists and in arrays, since plain data and data with Qt
        // containers inside must both survive.
        const auto one = loaded<Everything>(saved(everything(), options), options);
        EXPECT_TRUE(tvalue_equals(TValue(one), TValue(everything()), true)) << int(options.bits());

        const QList<Contact> list{{u"a"_s, {}}, {u"b"_s, {u"1"_s}}};
        EXPECT_TRUE(
            tvalue_equals(TValue(loaded<QList<Contact>>(saved(list, options), options)), TValue(list), true));
        EXPECT_TRUE(loaded<QList<Contact>>(saved(QList<Contact>{}, options), options).isEmpty());
        EXPECT_EQ(loaded<QList<Point>>(saved(QList<Point>{{1, 2}}, options), options)[0].y, 2);
    }
}

// The same type before a field was added, one widened and the order changed: its name differs in case only.
struct CONTACT {
    QList<QString> phones = {};
    quint16 age = 7;
    QString name = {};
};
BOOST_DESCRIBE_STRUCT(CONTACT, (), (phones, age, name))
struct ContacT {
    QString name = {};
    // All bits are set so that a narrow copy would show: writing just the two stored bytes of 7
    // would leave 0xFFFF0007 on a little-endian machine.
    quint32 age = 0xFFFFFFFF;
    QString street = u"unknown"_s;
    QList<QString> phones = {};
};
BOOST_DESCRIBE_STRUCT(ContacT, (), (name, age, street, phones))

TEST(RecordStore, FieldNamesCarryARecordIntoANewerType)
{
    const QByteArray old = saved(CONTACT{{u"1"_s}, 7, u"Ada"_s}, {rso_use_field_names});
    // The block itself tells that it carries field names, as no option is passed. Fields are then
    // matched by name, so their order is free, age widens from 16 to 32 bits, and street keeps its
    // default.
    const auto contact = loaded<ContacT>(old);
    EXPECT_EQ(contact.name, u"Ada"_s);
    EXPECT_EQ(contact.age, 7u);
    EXPECT_EQ(contact.street, u"unknown"_s);
    EXPECT_EQ(contact.phones, QList<QString>{u"1"_s});

    // Strict mode refuses 3 stored fields for the 4 of ContacT. Without it, a new field in the
    // type is fine, but a stored field that the type lacks, such as age in Contact, is an error.
    // Without names the signature has to match.
    EXPECT_EQ(failure<ContacT>(old, {rso_strict_mode}), "Number of fields doesn't match");
    EXPECT_EQ(failure<Contact>(old), "A Field is missing");
    EXPECT_EQ(failure<Message>(old), "record type name doesn't match");
    EXPECT_EQ(failure<ContacT>(saved(CONTACT{}, {})), "record signature doesn't match");
}

TEST(RecordStore, FindsDamageByTheHash)
{
    // Each byte is hit, the header included, and each shorter prefix is tried.
    const QByteArray block = saved(everything(), {rso_add_hash});
    for (qsizetype at = 0; at < block.size(); ++at) {
        QByteArray damaged = block;
        damaged[at] = char(damaged[at] ^ 0x10);
        EXPECT_NE(failure<Everything>(damaged), "none") << at;
        EXPECT_NE(failure<Everything>(block.first(at)), "none") << at;
    }
    // Without this check a loader that refuses everything would pass the loop.
    EXPECT_EQ(failure<Everything>(block), "none");
}

template <class T>
void load_damaged(const T &instance, ERTTISaveOptions options)
{
    const QByteArray block = saved(instance, options);
    for (qsizetype at = 0; at < block.size(); ++at) {
        for (const int bit : {0x01, 0x40, 0x80, 0xFF}) {
            QByteArray damaged = block;
            damaged[at] = char(damaged[at] ^ bit);
            // Some changes still give a valid record with other values, so the text is ignored;
            // the load must merely return or throw an EReadError.
            failure<T>(damaged);
        }
    }
}

// Without a hash, or from a peer that means harm, anything may stand in a block.
TEST(RecordStore, SurvivesAnyContent)
{
    for (const ERTTISaveOptions options : {ERTTISaveOptions{}, ERTTISaveOptions{rso_use_field_names}}) {
        load_damaged(everything(), options);
        load_damaged(QList<Message>(3), options);
    }
    QByteArray maybe = saved(Message{}, {});
    // The three bytes are the field's type, its EBML size of 1 and the value true. A bool holding
    // 2 would be undefined behaviour in C++, so the loader must check the byte before it becomes
    // one.
    maybe[maybe.indexOf("\x03\x81\x01"_qba) + 2] = 2;
    EXPECT_EQ(failure<Message>(maybe), "bool has no value 2");
}

struct Table {
    QList<QList<QString>> rows;
};
BOOST_DESCRIBE_STRUCT(Table, (), (rows))

TEST(RecordStore, RefusesWhatItCannotStore)
{
    // A list of lists is refused for its type, even while it is empty. At the top level the items
    // must be records, which int is not.
    EXPECT_THROW(saved(Table{}, {}), ERecordSaverError);
    EXPECT_THROW(saved(QList<int>{1}, {}), ERecordSaverError);
}

struct Choice {
    ERTTISaveOption option = rso_add_hash;
};
BOOST_DESCRIBE_STRUCT(Choice, (), (option))

TEST(RecordStore, NamesWhatIsWrong)
{
    QByteArray choice = saved(Choice{}, {});
    EXPECT_EQ(failure<Choice>(choice.chopped(1)), "Incomplete save data");
    // The enum fills the last four bytes in little-endian order, so this sets its value to 9.
    choice[choice.size() - 4] = 9;
    EXPECT_EQ(failure<Choice>(choice), "ERTTISaveOption has no value 9");

    const QByteArray contact = saved(Contact{}, {});
    const qsizetype descriptor = contact.indexOf("\x92\x01"_qba);
    // 0x92 describes the items of phones and the byte after it the dimensions. 0x8A keeps the top
    // bit and changes the type below it; 0x12 keeps the type and clears the top bit. Four bytes on
    // stands the character type of the first stored string.
    const std::tuple<qsizetype, char, std::string> cases[] = {
        {descriptor, char(0x8A), "Dynamic array item type mismatch"},
        {descriptor, 0x12, "Dynamic array item management mismatch"},
        {descriptor + 1, 2, "Dynamic array number of dimensions mismatch"},
        {descriptor + 4, 3, "Invalid character type in stored string"},
    };
    for (const auto &[at, byte, reason] : cases) {
        QByteArray damaged = contact;
        damaged[at] = byte;
        EXPECT_EQ(failure<Contact>(damaged), reason);
    }
}

TEST(RecordStore, GivesAwayNoPadding)
{
    QList<Point> points(1);
    // On common platforms Point has six bytes between x and y. Filling the whole struct first puts
    // a known pattern there, which the assignments to x and y leave in place.
    std::memset(static_cast<void *>(points.data()), 'X', sizeof(Point));
    points[0].x = 1;
    points[0].y = 2;
    EXPECT_FALSE(saved(points, {}).contains("XX"));
    Everything holder;
    // QList shares its data on copy, so the marked padding reaches the holder too. This covers a
    // list inside a record after the list at the top level.
    holder.points = points;
    EXPECT_FALSE(saved(holder, {}).contains("XX"));
}

// Keeps no more of a name than its first letter.
class Initials : public ICustomTypeStorage {
public:
    // The name alone decides, yet save and load cast the record to Contact. This storage therefore
    // fits Contact and no other type with a field called name.
    bool handles(const FieldInfo &field) const override { return field.name == "name"_L1; }
    void save(QIODevice &stream, const TypeInfo &, const void *record, const FieldInfo &, bool) const override
    {
        // record points to the whole struct, not to the field. The name must have at least one
        // character.
        write_little<quint16>(stream, static_cast<const Contact *>(record)->name[0].unicode());
    }
    void load(QIODevice &stream, const TypeInfo &, void *record, const FieldInfo &) const override
    {
        // Must take exactly the two bytes that save wrote, or the fields after it would be read
        // from the wrong place.
        static_cast<Contact *>(record)->name = QChar(read_little<quint16>(stream));
    }
};

TEST(RecordStore, LeavesAFieldToItsCustomStorage)
{
    const Initials initials;
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    save_record_to_stream(Contact{u"Ada"_s, {u"1"_s}}, stream, {}, {&initials});
    // The literal is split because A is a hex digit and would be drawn into the escape. The suffix
    // covers both parts and keeps the zero byte.
    EXPECT_TRUE(stream.data().contains("\x92"
                                       "A\0"_qba));
    stream.seek(0);
    const auto contact = load_record_from_stream<Contact>(stream, {}, {&initials});
    EXPECT_EQ(contact.name, u"A"_s);
    EXPECT_EQ(contact.phones, QList<QString>{u"1"_s});
    // The block marks the field as stored by a custom storage, so a reader without one refuses it
    // instead of misreading two bytes as a string.
    EXPECT_EQ(failure<Contact>(stream.data()), "Custom storage not found");
}

} // namespace
