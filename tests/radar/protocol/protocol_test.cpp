#include "radar/protocol/clients_report.h"
#include "radar/protocol/command_header.h"
#include "radar/protocol/proxy_settings.h"
#include "tests/print.h"

#include <QMessageAuthenticationCode>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

const QByteArray key = "0123456789abcdef";

QByteArray peek_command()
{
    return signed_bytes(
        {{.tag = 0x0102, .opcode = eproxy_command_op::peek_client_data, .param1 = 0x0A0B0C0D, .param6 = 6},
         "abc"},
        key);
}

TEST(CommandHeader, HasItsFieldsInTheirPlaces)
{
    const QByteArray bytes = peek_command();
    const auto signature = [](const QByteArray &message) {
        return QMessageAuthenticationCode::hash(message, key, QCryptographicHash::Md5);
    };
    EXPECT_EQ(bytes.sliced(8, 40), QByteArray::fromHex("0201000000000000 05000000 0d0c0b0a 00000000 00000000"
                                                       "00000000 00000000 06000000 03000000"));
    EXPECT_EQ(bytes.sliced(48), signature(bytes.first(48)) + signature("abc") + "abc");
}

TEST(CommandHeader, AMessageIsTakenOnlyWholeAndUnchanged)
{
    const QByteArray bytes = peek_command();
    QByteArray received = bytes.chopped(1);
    EXPECT_FALSE(take_message(received, key));
    received = bytes + "next";
    EXPECT_EQ(take_message(received, key).value().payload, "abc");
    EXPECT_EQ(received, "next");

    for (qsizetype index = 0; index < bytes.size(); ++index) {
        received = bytes;
        received[index] ^= 1;
        const ProxyMessage message = take_message(received, key).value();
        EXPECT_EQ(message.header.op_result, eproxy_api_result::invalid_signature) << index;
        EXPECT_EQ(message.payload, "");
    }
}

TEST(ClientsReport, KeepsBytesThatAreNoText)
{
    const RecordedStream stream{
        .id = 0xFFFFFFFF, .request = "GET /\xFF\xC3\xA9\x01", .response_data = "\0\x80"_ba};
    const RecordedStream read = report_from_json(report_to_json({{7, {stream}}})).at(0).streams.at(0);
    EXPECT_EQ(read.id, stream.id);
    EXPECT_EQ(read.request, stream.request);
    EXPECT_EQ(read.response_data, stream.response_data);
    EXPECT_TRUE(report_from_json("no JSON").isEmpty());
}

TEST(ClientsReport, KnowsTheWholeAddressAlsoInATunnel)
{
    const QByteArray head = "GET /v?a=1 HTTP/1.1\r\nHost: b\r\n\r\n";
    const auto address = [](const QByteArray &request, const QByteArray &connect, const QByteArray &port,
                            bool is_encrypted) {
        return address_of(
            {.request = request, .port = port, .connect = connect, .have_connect = is_encrypted});
    };
    EXPECT_EQ(address(head, "CONNECT a:443 HTTP/1.1", "443", true), "https://a/v?a=1");
    EXPECT_EQ(address(head, "CONNECT a:443 HTTP/1.1\r\nHost: a:443\r\n\r\n", "443", true), "https://a/v?a=1");
    EXPECT_EQ(address(head, "CONNECT [::1]:81 HTTP/1.1", "81", false), "http://[::1]:81/v?a=1");
    EXPECT_EQ(address("GET http://a/v HTTP/1.1", {}, "80", false), "http://a/v");
}

TEST(ProxySettings, TakeOnlyWhatIsValid)
{
    ProxySettings settings;
    for (const char *json : {"", "[]", R"({"listen_ip": "0.0.0.0"})", R"({"api_port": 70000})",
                             R"({"listen_port": "80"})", R"({"listen_port": 1, "recording_limit_mb": 0})"}) {
        EXPECT_FALSE(settings.load_json_config(json)) << json;
        EXPECT_EQ(settings, ProxySettings());
    }
    EXPECT_TRUE(settings.load_json_config(R"({"listen_ip": "::1", "unknown": 1})"));
    EXPECT_EQ(settings, ProxySettings{.listen_ip = u"::1"_s});
}

} // namespace
