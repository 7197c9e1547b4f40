/*
 * Checks the reader of binary property lists against one recorded file. The load helper turns
 * bytes into a list, and refusal boils a complete read down to one text, so that damage can be
 * compared by its message. The tests go from lookup by key to typed values and nested containers,
 * and change single bytes on copies of the recording to see how the reader takes them.
 */
#include "core/streams/binary_plist.h"
#include "core/streams/stream_io.h"

#include <QBuffer>
#include <QDateTime>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Written by Python's plistlib:
// {'nested': {'CFBundleVersion': 'inner'}, 'CFBundleVersion': '6.0.1', 'n': 300, 'neg': -1, 'r': 1.5,
//  'd': datetime(2001, 1, 1), 'data': b'\x00\xff', 'uni': 'café €', 't': True, 'f': False, 'arr': [1, 'x'],
//  'empty': [], 'uid': UID(5), 'long': 'a' * 20, 'big': 2**63}
const QByteArray recorded = QByteArray::fromHex(
    "62706c6973743030df100f0102030405060708090a0b0c0d0e0f1012131415161718191a1b1e1f2021566e65737465645f10"
    "0f434642756e646c6556657273696f6e516e536e656751725164546461746153756e69517451665361727255656d70747953"
    "756964546c6f6e6753626967d1021155696e6e657255362e302e3111012c13ffffffffffffffff233ff80000000000003300"
    "000000000000004200ff6600630061006600e9002020ac0908a21c1d10015178a080055f1014616161616161616161616161"
    "616161616161616114000000000000000080000000000000000829304244484a4c515557595d63676c7073797f828b949da0"
    "adaeafb2b4b6b7b9d000000000000001010000000000000022000000000000000000000000000000e1");

// The content comes by value because QBuffer wants a non-const array that outlives it. Both are
// gone on return, so the list must not depend on the stream afterwards.
std::optional<TBinaryPlist> load(QByteArray content)
{
    QBuffer stream(&content);
    stream.open(QIODevice::ReadOnly);
    return TBinaryPlist::LoadFromStream(stream);
}

// Reads all that a list holds.
std::string refusal(const QByteArray &content)
try {
    // The try block spans the whole function, so an error while loading is reported like one from
    // a single object. Other exception types pass through and fail the test.
    const std::optional<TBinaryPlist> list = load(content);
    if (!list)
        return "no list";
    list->GetDictValue(u"unknown");
    for (const CFObject &object : list->objects())
        object.as_string();
    return "none";
} catch (const EReadError &error) {
    return error.what();
}

TEST(BinaryPlist, AnArrayShowsItsItemsWithTheList)
{
    const std::optional<TBinaryPlist> list = load(recorded);
    // value() throws on an absent list before the unchecked *list in the arguments is reached.
    // Given the list, as_string looks up the items; GetDictValue leaves them as numbers such as
    // ref:28.
    EXPECT_EQ(list.value().content(*list->GetFirstDict()).value(u"arr"_s)->as_string(&*list), u"[1,x]"_s);
}

TEST(BinaryPlist, GivesTheTextOfAKey)
{
    const std::optional<TBinaryPlist> list = load(recorded);
    ASSERT_TRUE(list);
    // The texts follow the stored form: the date is 0.0 seconds counted from the start of 2001,
    // and UID 5 lands in the first group of a GUID. A dictionary has no text and gives nullopt,
    // just as an unknown key does.
    const std::pair<QString, std::optional<QString>> cases[] = {
        {u"CFBundleVersion"_s, u"6.0.1"_s}, // the outer dictionary stands first
        {u"n"_s, u"300"_s},
        {u"r"_s, u"1.5"_s},
        {u"d"_s, u"2001-01-01T00:00:00.000Z"_s},
        {u"data"_s, u"AP8="_s},
        {u"uni"_s, u"caf\u00e9 \u20ac"_s},
        {u"t"_s, u"True"_s},
        {u"f"_s, u"False"_s},
        {u"arr"_s, u"[ref:28,ref:29]"_s},
        {u"empty"_s, u"[]"_s},
        {u"uid"_s, u"{00000005-0000-0000-0000-000000000000}"_s},
        {u"long"_s, u"aaaaaaaaaaaaaaaaaaaa"_s},
        {u"big"_s, u"9223372036854775808"_s},
        {u"nested"_s, std::nullopt},
        {u"unknown"_s, std::nullopt},
    };
    for (const auto &[key, text] : cases)
        EXPECT_EQ(list->GetDictValue(key), text) << qPrintable(key);
}

// Every count, length and offset in the file is a claim.
TEST(BinaryPlist, SurvivesDamage)
{
    // A shortened file has lost the end of its trailer, so each prefix, the empty one included,
    // must be refused.
    for (qsizetype size = 0; size < recorded.size(); ++size)
        EXPECT_NE(refusal(recorded.first(size)), "none") << size;
    for (qsizetype at = 0; at < recorded.size(); ++at) {
        for (const int bit : {0x01, 0x10, 0x80, 0xFF}) {
            QByteArray damaged = recorded;
            damaged[at] = char(damaged[at] ^ bit);
            // A flipped bit may still leave a readable list, so the result is dropped. What counts
            // is that nothing but an EReadError is thrown.
            refusal(damaged);
        }
    }
}

TEST(BinaryPlist, ResolvesDictionariesAndArrays)
{
    const TBinaryPlist list = load(recorded).value();
    const auto root = list.content(*list.GetFirstDict());
    ASSERT_EQ(root.size(), 15);
    // Both dictionaries refer to the same key object, number 2, but to different values.
    EXPECT_EQ(list.content(*root[u"nested"_s])[u"CFBundleVersion"_s]->as_string(), u"inner"_s);
    EXPECT_EQ(list.items(*root[u"arr"_s]).last()->as_string(), u"x"_s);

    EXPECT_EQ(root[u"n"_s]->as_int<qint16>(), 300);
    EXPECT_EQ(root[u"neg"_s]->as_int<qint32>(false), -1);
    // 300 exceeds the 255 of a quint8, and a real is not turned into an integer: both are errors,
    // not cut values.
    EXPECT_THROW(root[u"n"_s]->as_int<quint8>(), EReadError);
    EXPECT_THROW(root[u"r"_s]->as_int<qint64>(), EReadError);
}

TEST(BinaryPlist, TellsWhyItRefuses)
{
    // The trailer takes the last 32 bytes. Its byte 6 holds the size of an offset and byte 7 that
    // of a reference, hence size - 26 and the byte after it.
    const qsizetype trailer = recorded.size() - 26;
    // Byte 8 opens the outer dictionary, whose count follows as an integer object: 10 at byte 9,
    // 0f at byte 10. The low half of a number's marker is a power of two, so 0x21 is a real of 2
    // bytes and 0x14 an integer of 16. A count of 255 needs 510 reference bytes from offset 11,
    // more than the file of 291 bytes has.
    const std::tuple<qsizetype, char, std::string> cases[] = {
        {0, 'x', "no list"},
        {8, 0x70, "No class for this object type"},
        {8, 0x21, "Unsupported float size (2). must be 4 or 8"},
        {9, 0x50, "Not a int CF object"},
        {9, 0x14, "This int is 16 bytes, cannot fit in uint64 (8 bytes)"},
        {10, char(0xFF), "Read error at offset 11."},
        {trailer, 0, "Unsupported byte size of offsets. Must be 1,2,4 or 8"},
        {trailer + 1, 3, "Unsupporte byte size (3) for refs. Must be 1,2,4 or 8"},
    };
    for (const auto &[at, byte, reason] : cases) {
        QByteArray damaged = recorded;
        damaged[at] = byte;
        EXPECT_EQ(refusal(damaged), reason);
    }
}

} // namespace
