/*
 * Checks the base64, hex, HTML and URL form conversions in three ways: against fixed tables, by
 * round trips of random data, and by small cases for padding, blanks and broken input. The base64
 * and hex decoders return an optional, so an empty result and a refusal are different answers.
 * Where a second argument is passed to them, it receives the bytes read before the failure.
 */
#include "core/text/base64.h"
#include "core/text/hex.h"
#include "core/text/html.h"
#include "core/text/url_form.h"
#include "tests/print.h"

#include <QRandomGenerator>

#include <gtest/gtest.h>

#include <limits>

using namespace Qt::StringLiterals;

// The encoded columns of the next two tables were written by Python's standard library.
TEST(Encodings, BytesAgreeWithAnotherLibrary)
{
    const struct {
        QByteArray hex;
        QByteArray base64;
        QByteArray url_safe;
    } vectors[] = {
        {"ac"_ba, "rA=="_ba, "rA=="_ba},
        {"844c"_ba, "hEw="_ba, "hEw="_ba},
        {"bbbcab"_ba, "u7yr"_ba, "u7yr"_ba},
        {"999ad4cd6becbfd37e1c84bd8ec1746f4ddb1cc00fa8cfb930d4e1a91e3b5c"_ba,
         "mZrUzWvsv9N+HIS9jsF0b03bHMAPqM+5MNThqR47XA=="_ba,
         "mZrUzWvsv9N-HIS9jsF0b03bHMAPqM-5MNThqR47XA=="_ba},
    };
    for (const auto &vector : vectors) {
        const QByteArray bytes = QByteArray::fromHex(vector.hex);
        EXPECT_EQ(hex_decode(QString::fromLatin1(vector.hex)), bytes);
        EXPECT_EQ(base64_decode(vector.base64), bytes);
        // One decoder takes both alphabets: "-" and "_" mean the same as "+" and "/". This line
        // also goes through a QString, where the one before passes bytes.
        EXPECT_EQ(base64_decode(QString::fromLatin1(vector.url_safe)), bytes);
    }
}

TEST(Encodings, TextsAgreeWithAnotherLibrary)
{
    const struct {
        QString text;
        QByteArray url_form; // with capital digits
        QString html;
    } vectors[] = {
        {u"w'tuE{😀|Iy:b!Je\">?NO漢c|V"_s, "w%27tuE%7B%F0%9F%98%80%7CIy%3Ab%21Je%22%3E%3FNO%E6%BC%A2c%7CV"_ba,
         u"w&#x27;tuE{😀|Iy:b!Je&quot;&gt;?NO漢c|V"_s},
        {u"y%f漢2)é@ A!o}ZAoo1+>HLX[P&)D<4_nxT77Do"_s,
         "y%25f%E6%BC%A22%29%C3%A9%40+A%21o%7DZAoo1%2B%3EHLX%5BP%26%29D%3C4_nxT77Do"_ba,
         u"y%f漢2)é@ A!o}ZAoo1+&gt;HLX[P&amp;)D&lt;4_nxT77Do"_s},
    };
    for (const auto &vector : vectors) {
        EXPECT_EQ(url_form_decode(vector.url_form), vector.text);
        // The encoder writes small hex digits and the table has capitals, %c3 against %C3, so both
        // sides are raised before they are compared.
        EXPECT_EQ(url_form_encode(vector.text).toUpper(), vector.url_form.toUpper());
        EXPECT_EQ(html_decode(vector.html, EHTmlEntityErrorHandling::ENTERROR_raise), vector.text);
        // The apostrophe is written in decimal by html_encode and in hex in the table; 39 and 0x27
        // are the same character.
        EXPECT_EQ(html_encode(vector.text).replace("&#39;"_L1, "&#x27;"_L1), vector.html);
    }
}

TEST(Encodings, RandomInputComesBack)
{
    // The fixed seed draws the same data on each run, so a failing round can be repeated.
    QRandomGenerator random(20240611);
    for (int round = 0; round < 500; ++round) {
        // Lengths run from 0 to 69, which takes in empty input and all three base64 padding cases.
        // The bytes can start uninitialized because the loop fills them all.
        QByteArray bytes(random.bounded(70), Qt::Uninitialized);
        for (char &byte : bytes)
            byte = char(random.bounded(256));
        EXPECT_EQ(base64_decode(bytes.toBase64()), bytes);
        EXPECT_EQ(
            base64_decode(bytes.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals)),
            bytes);
        EXPECT_EQ(hex_decode(QString::fromLatin1(bytes.toHex())), bytes);

        QString text;
        // The largest value is 0x20 + 255 * 0xD0 = 0xCF50, below the surrogates at 0xD800. The
        // cast matters because a plain char may be negative.
        for (const char byte : bytes) // no line breaks and no surrogates
            text += QChar(0x20 + uchar(byte) * 0xD0);
        EXPECT_EQ(url_form_decode(url_form_encode(text)), text);
        EXPECT_EQ(html_decode(html_encode(text), EHTmlEntityErrorHandling::ENTERROR_raise), text);
    }
}

TEST(Base64, EndsCleanlyOrGivesNothing)
{
    // A single letter carries six bits, less than a byte, so "T" gives empty bytes and no refusal.
    // Missing padding is accepted, but "TQ=x" breaks off a padding that was begun. After complete
    // padding the rest is not looked at, as the dashes after "TWE=" show. In "-_8=" the values 62,
    // 63 and 60 join to FB FF.
    const struct {
        QByteArray text;
        std::optional<QByteArray> bytes;
    } cases[] = {
        {""_ba, ""_ba},
        {"TWFu"_ba, "Man"_ba},
        {"\nTW Fu\r\n"_ba, "Man"_ba},
        {"TQ"_ba, "M"_ba},
        {"TQ==\n"_ba, "M"_ba},
        {"T"_ba, ""_ba},
        {"-_8="_ba, "\xFB\xFF"_ba},
        {"TQ=x"_ba, std::nullopt},
        {"TQ!x"_ba, std::nullopt},
        {"TWE=-----"_ba, "Ma"_ba},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(base64_decode(c.text), c.bytes) << c.text.toStdString();
        EXPECT_EQ(base64_decode(QString::fromLatin1(c.text)), c.bytes) << c.text.toStdString();
    }
    QByteArray so_far;
    // U+0154 has the same low byte as "T", so a decoder that cut characters down to eight bits
    // would read on instead of stopping.
    EXPECT_EQ(base64_decode(u"TQ\u0154x"_s, &so_far), std::nullopt);
    EXPECT_EQ(so_far, "M"_ba);
}

TEST(Base64, ATextOfKnownLengthIsReadWhereItStands)
{
    // The arguments are the start and the number of bytes wanted. Position 4 is the blank after
    // the colon, so leading blanks must be passed over.
    EXPECT_EQ(base64_decode_at(u"key: TWFuTQ== next"_s, 4, 4), "ManM"_ba);
    EXPECT_EQ(base64_decode_at(u"key: TWFu next"_s, 4, 3), "Man"_ba);
    EXPECT_EQ(base64_decode_at(u"TWFu-----END"_s, 0, 3), "Man"_ba);
    // The length has to match exactly: further letters after the wanted bytes are refused, and so
    // is a group that holds three bytes when two are wanted. A start past the end gives nothing
    // too.
    EXPECT_EQ(base64_decode_at(u"TWFuTQ"_s, 0, 3), std::nullopt);
    EXPECT_EQ(base64_decode_at(u"TWFu"_s, 0, 2), std::nullopt);
    EXPECT_EQ(base64_decode_at(u"TWFu"_s, 9, 3), std::nullopt);

    char bytes[4] = {};
    // The size of the array says how many bytes are wanted, here four. "TWFu" holds three and
    // therefore fails below.
    EXPECT_TRUE(base64_decode_into(u"TWFuTQ== next"_s, bytes));
    EXPECT_EQ(QByteArrayView(bytes), "ManM");
    EXPECT_FALSE(base64_decode_into(u"TWFu"_s, bytes));
}

TEST(Hex, TakesBlanksAndNothingElse)
{
    EXPECT_EQ(hex_decode(u"0A fF\n"), "\x0A\xFF"_ba);
    // A digit left over after a whole byte is dropped, while the lone "A" below is refused.
    EXPECT_EQ(hex_decode(u"abc"), "\xAB"_ba);
    EXPECT_EQ(hex_decode(u" \t"), ""_ba);
    // U+0130 ends in the byte of "0", so cutting it to eight bits would turn the last text into
    // valid hex.
    for (const QStringView text : {u"A", u"zz", u"0A:0B", u"0A\u0130F"})
        EXPECT_EQ(hex_decode(text), std::nullopt) << text.toString().toStdString();
    QByteArray so_far;
    hex_decode(u"0A:0B", &so_far);
    EXPECT_EQ(so_far, "\x0A"_ba);
}

TEST(Hex, ASourceArrayHoldsSixteenBytesALine)
{
    // The name contains "%2" to show that it is copied as it stands and not taken for a place
    // marker. Seventeen bytes make one full line and one more byte.
    EXPECT_EQ(bytes_to_array_source(u"key %2"_s, QByteArray(17, '\x0A')),
              u"key %2: Array[0..17-1] of byte =   (\r\n    "_s + u"$0A, "_s.repeated(15) +
                  u"$0A,\r\n    $0A\r\n  );"_s);
    // Zero bytes per line stands for the default of sixteen.
    EXPECT_EQ(hex_array_dump(QByteArray(17, 1), 0), hex_array_dump(QByteArray(17, 1), 16));
    EXPECT_EQ(hex_array_dump("\x01\xFF", 1, true), u"  {\r\n    0x01,\r\n    0xFF\r\n  };"_s);
}

TEST(UrlForm, WritesWhatSignaturesAreMadeOver)
{
    // A signature depends on the exact bytes, so the digit case is compared here without folding:
    // small digits, "+" for a blank, and "~" and "*" escaped.
    EXPECT_EQ(url_form_encode(u"a b&é~*-_."), "a+b%26%c3%a9%7e%2a-_."_ba);
    EXPECT_EQ(url_form_decode("a%2Fb+%C3%A9"), u"a/b é"_s);
    // An escape without two hex digits stays as typed, while the "+" beside it still becomes a
    // blank.
    EXPECT_EQ(url_form_decode("100%+%4x%4"), u"100% %4x%4"_s);
    EXPECT_EQ(url_form_decode("%41"), u"A"_s);
}

TEST(UrlForm, JoinsNamesAndValues)
{
    const TUTF8NameValueList fields = {{"a"_ba, u"1 2"_s}, {"b"_ba, u"&"_s}};
    EXPECT_EQ(form_body(fields), "a=1+2&b=%26"_ba);
    // The second argument replaces the encoder for the values, so the blank and "&" come through
    // raw.
    EXPECT_EQ(form_body(fields, &QStringView::toUtf8), "a=1 2&b=&"_ba);
    EXPECT_EQ(form_lines(fields), "a=1 2\nb=&\n"_ba);
    EXPECT_EQ(form_body({}), ""_ba);
}
