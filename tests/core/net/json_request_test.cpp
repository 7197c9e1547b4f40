#include "core/net/json_request.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"

#include <QNetworkAccessManager>
#include <QTimer>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

JSONAnswer ask(const TJSONRequest &request)
{
    QNetworkAccessManager network;
    std::optional<JSONAnswer> answer;
    request.execute(network, &network, [&](const JSONAnswer &given) { answer = given; });
    EXPECT_TRUE(wait_for([&] { return answer.has_value(); }));
    return answer.value_or(JSONAnswer());
}

TEST(FormFields, EncodeTextAsAsked)
{
    using enum EValueFormat;
    const std::pair<EValueFormat, QByteArray> cases[] = {{vfmt_default, "A \xc3\xa9"},
                                                         {vfmt_url, "A+%c3%a9"},
                                                         {vfmt_b64, "QSDDqQ=="},
                                                         {vfmt_bin, "A\0 \0\xe9\0"_ba}};
    TNameValueDict fields;
    for (const auto &[format, bytes] : cases) {
        EXPECT_EQ(fields.AddNameValue(u"Sign"_s, u"A é"_s, format), 0);
        EXPECT_EQ(fields.FindValue(u"Sign"_s)->value, bytes);
    }
    EXPECT_EQ(fields.AddNameValue(u"sign"_s, u"forged"_s), -1);
    EXPECT_FALSE(fields.FindValue(u"sign"_s));
}

TEST(JSONRequest, PostsItsFieldsSigned)
{
    HttpServer server([](const HttpRequest &) { return http_ok(R"({"success": true})"); });
    TJSONRequest request{.Uri = server.url(), .method = "post", .UserAgent = "Tester"};
    request.PostParams.AddNameValue(u"a"_s, u"replaced"_s);
    request.PostParams.AddNameValue(u"b\""_s, u"x y"_s);
    request.PostParams.AddNameValue(u"a"_s, u"1"_s);
    request.PostParams.sign_with(u"key"_s);
    EXPECT_TRUE(ask(request).JSONObject["success"_L1].toBool());

    const HttpRequest sent = server.requests.value(0);
    const QByteArray boundary = request.PostParams.boundary();
    const QByteArray part = "--" + boundary + "\r\nContent-Disposition: form-data; name=";
    EXPECT_EQ(sent.method, "POST");
    EXPECT_EQ(sent.headers["user-agent"], "Tester");
    EXPECT_EQ(sent.headers["content-type"],
              "multipart/form-data; charset=utf-8; boundary=\"" + boundary + '"');
    // printf 'a1b"x y' | openssl dgst -sha256 -hmac key -binary | base64
    EXPECT_EQ(sent.body, part + "\"a\"\r\n\r\n1\r\n" + part + "\"b\"\"\"\r\n\r\nx y\r\n" + part +
                             "\"sign\"\r\n\r\njEadDx0PnZiQwX9EHo9m1oMEwjmVEDwgjH0D9/vst2I=\r\n--" + boundary +
                             "--\r\n");
}

TEST(JSONRequest, TakesAnyStatusButNoBrokenExchange)
{
    HttpServer server([](const HttpRequest &request) {
        if (request.path == "/cut")
            return http_answer("200 OK", "Content-Length: 9\r\n", "{}");
        if (request.path == "/silent")
            return HttpAnswer{{}, false};
        return http_answer("500 Sorry", "Content-Length: 7\r\n", R"({"a":1})");
    });
    EXPECT_EQ(ask({.Uri = server.url(), .method = "get"}).JSONObject["a"_L1].toInt(), 1);
    EXPECT_EQ(server.requests.value(0).method, "GET");
    EXPECT_EQ(server.requests.value(0).headers["content-type"],
              "application/x-www-form-urlencoded; charset=utf-8");

    EXPECT_EQ(ask({.Uri = server.url(u"/cut"_s)}).error_code, 408);
    EXPECT_EQ(ask({.Uri = server.url(u"/silent"_s), .ReadWriteTimeout = 50ms}).error_text,
              u"Connection timed out"_s);
    const JSONAnswer nowhere = ask({.Uri = {}});
    EXPECT_EQ(nowhere.error_code, 408);
    EXPECT_EQ(nowhere.JSONObject["success"_L1], QJsonValue(false));
}

TEST(JSONRequest, DoesntWaitForAnAnswerThatNeverEnds)
{
    HttpServer server([](const HttpRequest &) { return HttpAnswer{"HTTP/1.1 200 OK\r\n\r\n{", false}; });
    QTimer drip;
    drip.callOnTimeout([&server] {
        for (QTcpSocket *socket : server.findChildren<QTcpSocket *>())
            socket->write(" ");
    });
    drip.start(10ms);
    TJSONRequest request{.Uri = server.url(), .method = "get", .ReadWriteTimeout = 200ms};
    EXPECT_EQ(ask(request).error_text, u"Connection timed out"_s);
    request.method = "post";
    EXPECT_EQ(ask(request).error_text, u"Connection timed out"_s);
    request.PostParams.AddNameValue(u"a"_s, u"1"_s);
    EXPECT_EQ(ask(request).error_text, u"Connection timed out"_s);
}

TEST(JSONRequest, FindsTheObjectAmongOtherOutput)
{
    const struct {
        QByteArray body;
        int error;
        QString a = {};
    } cases[] = {{"", 444},
                 {" \r\n\t", 204},
                 {" \0{}"_ba, 204},
                 {"{} -----BEGIN JSON DATA-----\n", 204},
                 {"Fatal error", 422},
                 {"[1]", 422},
                 {R"({"a": "cut)", 422},
                 {R"(Notice: {"a": "é}"} and {more)", 0, u"é}"_s},
                 {"{\"a\": 1}-----BEGIN JSON DATA-----\r\n{\"a\": \"\xff\"}", 0, u"\ufffd"_s},
                 {R"({"a": "\u0022\\u0041"})", 0, uR"("\u0041)"_s}};
    for (const auto &c : cases) {
        const JSONAnswer answer = parse_json_answer(c.body);
        EXPECT_EQ(answer.error_code, c.error) << c.body.data();
        EXPECT_EQ(answer.JSONObject["a"_L1].toString(), c.a);
    }
}

} // namespace
