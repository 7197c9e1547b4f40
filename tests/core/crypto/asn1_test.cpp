#include "core/crypto/asn1.h"
#include "core/crypto/object_identifier.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

std::optional<TASN1Value> parse(const char *hex)
{
    return parse_asn1(QByteArray::fromHex(hex));
}

} // namespace

TEST(Asn1, ReadsNestedValues)
{
    const std::optional<TASN1Value> sequence = parse("30 0a 02 01 05 31 03 02 01 07 05 00 ff");
    ASSERT_TRUE(sequence);
    EXPECT_EQ(sequence->tag, 0x30);
    ASSERT_EQ(sequence->values.size(), 3u);
    EXPECT_EQ(sequence->values[0].data.toHex(), "05");
    EXPECT_EQ(sequence->values[1].tag, 0x31);
    EXPECT_EQ(sequence->values[1].values.at(0).data.toHex(), "07");
    EXPECT_EQ(sequence->values[2].tag, 0x05);

    const std::optional<TASN1Value> large = parse_asn1(QByteArray::fromHex("048180") + QByteArray(128, 'x'));
    ASSERT_TRUE(large);
    EXPECT_EQ(large->data.size(), 128);
}

TEST(Asn1, RefusesWhatItCanNotRead)
{
    const char *const broken[] = {
        "",                            // nothing
        "04",                          // no length
        "04 02 00",                    // longer than the input
        "30 03 04 02 00",              // longer than the element around it
        "04 89 010000000000000000 00", // a length of nine bytes
        "30 80 04 00 00 00",           // ended by a mark
        "30 02 a0 00",                 // context-specific
        "17 00",                       // a time
    };
    for (const char *hex : broken)
        EXPECT_FALSE(parse(hex)) << hex;

    QByteArray nested;
    for (int depth = 0; depth < 100; ++depth)
        nested = "\x30" + QByteArray(1, char(nested.size())) + nested;
    EXPECT_FALSE(parse_asn1(nested));
}

TEST(Asn1, FindsAnElementBehindZerosAndInPemText)
{
    EXPECT_EQ(parse("00 00 02 01 05").value().data, "\5");
    for (const char *text : {"\n-----BEGIN X-----\r\nMAMC\r\nAQU=\r\n-----END X-----\r\n", "MAMCAQU="})
        EXPECT_EQ(pem_to_asn1(text).value().values.at(0).data, "\5");
    EXPECT_FALSE(pem_to_asn1("-----BEGIN X-----"));
    EXPECT_FALSE(pem_to_asn1("AgEF")); // a lone number

    QByteArray header;
    EXPECT_TRUE(pem_to_asn1(" -----BEGIN X-----\r\nMAMCAQU=", &header));
    EXPECT_EQ(header, "-----BEGIN X-----");
}

TEST(Asn1, ASignedDigestNeedsEightBytesOfPadding)
{
    EXPECT_EQ(emsa_pkcs1_v15_encode("", 62, u"sha256").value().first(13).toHex(),
              "0001ffffffffffffffff003031");
    EXPECT_FALSE(emsa_pkcs1_v15_encode("", 61, u"sha256"));
}

TEST(ObjectIdentifier, BothFormsSayTheSame)
{
    const struct {
        QString text;
        QByteArray der;
    } cases[] = {
        {u"1.2.840.113549"_s, QByteArray::fromHex("2A864886F70D")},
        {u"2.999.3"_s, QByteArray::fromHex("883703")},
        {u"2.25.340282366920938463463374607431768211455"_s,
         QByteArray::fromHex("6983FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF7F")},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(oid_der_to_text(c.der), c.text);
        EXPECT_EQ(oid_text_to_der(c.text), c.der);
    }
    EXPECT_EQ(oid_der_to_text(QByteArray::fromHex("2A86")), QString()); // ends inside a number
    EXPECT_EQ(oid_der_to_text({}), QString());
    EXPECT_EQ(oid_text_to_der(u"sha256"_s), QByteArray());
}
