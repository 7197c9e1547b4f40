/*
 * Checks the helpers that put numbers, raw bytes, length-prefixed blocks and zero padding into a
 * QIODevice and get them back. Failures come as EReadError or EWriteError, with a text that names
 * the position and the cause. SmallDisk plays a device that takes little at a time and then runs
 * full, so that partial writes and their errors can be seen without a real disk.
 */
#include "core/streams/blocks.h"

#include <QBuffer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// Takes at most three bytes at a time, and no more than it has room for.
class SmallDisk : public QBuffer {
public:
    explicit SmallDisk(qint64 room) : room_(room) { open(ReadWrite); }

protected:
    qint64 writeData(const char *data, qint64 size) override
    {
        // The count may be smaller than what was asked, so callers have to come back for the rest.
        // Once the room is used up, -1 and the error string report the failure.
        const qint64 count = std::min({size, qint64(3), room_ - pos()});
        if (count <= 0)
            setErrorString(u"no space left"_s);
        return count <= 0 ? -1 : QBuffer::writeData(data, count);
    }

private:
    const qint64 room_;
};

TEST(StreamNumbers, LieInTheNamedByteOrder)
{
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    write_big<quint16>(stream, 0x1234);
    write_little<quint16>(stream, 0x1234);
    write_little(stream, 1.0);
    // 300 is 0x12c; in two bytes the marker 4000 is added, which gives 412c.
    write_ebml(stream, 300);
    write_ebml_signed(stream, -65);
    EXPECT_EQ(stream.data().toHex(), "12343412000000000000f03f412c7fbf");

    stream.seek(0);
    // One read of four bytes spans both 16-bit numbers, whose bytes lie in opposite order.
    EXPECT_EQ(read_big<quint32>(stream), 0x12343412u);
    EXPECT_EQ(read_little<double>(stream), 1.0);
    EXPECT_EQ(read_ebml(stream), 300u);
    EXPECT_EQ(read_ebml_signed(stream), -65);
    EXPECT_THROW(read_ebml(stream), EReadError);
    // An EBML number has at most 63 data bits, so this one has no code to write.
    EXPECT_THROW(write_ebml(stream, ~quint64(0)), EWriteError);
}

TEST(CheckWrite, WritesTheRestOrSaysWhyNot)
{
    SmallDisk disk(10);
    // Eight bytes need three calls of writeData, 3 + 3 + 2.
    check_write(disk, "12345678");
    EXPECT_EQ(disk.data(), "12345678");
    try {
        check_write(disk, "12345678");
        FAIL() << "a full disk must not pass for a written text";
    } catch (const EWriteError &error) {
        // Two more bytes fit after the first eight, so the offset is 10, and the device's own
        // error string ends the message.
        EXPECT_STREQ(error.what(), "Write error at offset 10. Expected size 8, got 2 - no space left");
    }
}

TEST(CheckRead, RefusesALengthThatTheStreamCannotHold)
{
    QBuffer stream;
    stream.setData("1234");
    stream.open(QIODevice::ReadOnly);
    // The size is to be refused as a read error; an attempt to allocate 2^62 bytes would fail with
    // another exception.
    EXPECT_THROW(check_read(stream, quint64(1) << 62), EReadError);
    stream.seek(0);
    EXPECT_EQ(check_read(stream, 4), "1234");
}

TEST(Blocks, CarryTheirLengthInFront)
{
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    check_write(stream, "0123456789");
    // Leaves four bytes for the length at 10 and returns the position after them, where the
    // content starts.
    const qint64 start = mark_start<quint32>(stream);
    EXPECT_EQ(start, 14);
    check_write(stream, "sixsix");
    // Goes back to fill in the length, 20 - 14 = 6, and then returns to the end so that writing
    // can go on.
    mark_end<quint32>(stream, start);
    EXPECT_EQ(stream.pos(), 20);
    EXPECT_EQ(stream.data().sliced(10), "\x06\x00\x00\x00sixsix"_qba);

    stream.seek(10);
    const qint64 end = mark_read<quint32>(stream);
    EXPECT_EQ(end, 20);
    // The result tells whether the position had to change, so a second call gives false.
    EXPECT_TRUE(mark_goto(stream, end));
    EXPECT_FALSE(mark_goto(stream, end));

    // As a little-endian number the four digits are 0x33323130, far more than the 16 bytes that
    // follow.
    stream.seek(0); // "0123" is no length that fits
    EXPECT_THROW(mark_read<quint32>(stream), EReadError);
}

TEST(Reserved, FillsWithZeros)
{
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    check_write(stream, "x");
    // From position 1 it takes 15 bytes to the next multiple of 16, and none from there. A target
    // behind the position also writes nothing: 15 + 19984 + 2 makes the 20001 zeros.
    EXPECT_EQ(write_padding(stream, 16), 15);
    EXPECT_EQ(write_padding(stream, 16), 0);
    EXPECT_EQ(write_reserved_to(stream, 20000), 19984);
    EXPECT_EQ(write_reserved_to(stream, 5), 0);
    EXPECT_EQ(write_reserved(stream, 2), 2);
    EXPECT_EQ(stream.data(), "x" + QByteArray(20001, '\0'));
}

TEST(StreamIo, KnowsNumbersOfThreeBytes)
{
    SmallDisk disk(6);
    write_big<quint32, 3>(disk, 0x123456);
    write_little<quint32, 3>(disk, 0x123456);
    EXPECT_EQ(disk.data().toHex(), "123456563412");
    disk.seek(0);
    EXPECT_EQ((read_big<quint32, 3>(disk)), 0x123456u);
    EXPECT_EQ((read_little<quint32, 3>(disk)), 0x123456u);
}

TEST(StreamIo, AFailedCheckTellsWhereAndWhy)
{
    SmallDisk disk(2000);
    write_reserved(disk, 1234);
    rcheck(disk, true);
    const auto check = [&](auto function, int error, const QString &detail) {
        // ThrowsMessage wants a callable without arguments. The inner lambda copies its values
        // because the parameters are gone when it runs; errno is set right before the check, so
        // that nothing in between can change it.
        return [&disk, function, error, detail] {
            errno = error;
            function(disk, false, detail);
        };
    };
    EXPECT_THAT(check(rcheck, 0, {}),
                testing::ThrowsMessage<EReadError>("Read error at position 1234(0x000004D2)"));
    // The system's own text for the error differs between platforms, so the comparison ends at the
    // bracket.
    EXPECT_THAT(check(wcheck, EIO, u"header"_s), testing::ThrowsMessage<EWriteError>(testing::HasSubstr(
                                                     "D2) - header syserror: 0x00000005 [")));
}

} // namespace
