/*
 * Checks how a question to the update service is written and signed, how its signed answer is
 * read, and when a kept copy may stand in for the network. The first tests hand texts straight to
 * the code; the later ones send real requests to a local HTTP server whose next answer the test
 * sets beforehand. One RSA key, made by the openssl program, signs the answers and is also what
 * they are checked with. The steps of a request test build on each other, as session, options and
 * kept copies last from one exchange to the next.
 */
#include "core/text/url_form.h"
#include "tests/core/files/fixture.h"
#include "tests/core/net/http_server.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"
#include "update/online/answer_cache.h"
#include "update/online/post_request.h"

#include <QNetworkAccessManager>
#include <QProcess>

using namespace Qt::StringLiterals;
using enum EEncodingFormat;
using enum ENetRequestCachePolicy;
using enum ENetRequestStatus;
using enum ESignatureStatus;

namespace {

struct Keys {
    Keys()
    {
        QProcess openssl;
        openssl.start(u"openssl"_s, {u"genrsa"_s, u"1024"_s});
        openssl.waitForFinished(-1);
        pem = openssl.readAllStandardOutput();
        key.Load(pem);
    }

    QByteArray pem;
    TRSAKey key;
};

const Keys &keys()
{
    // Making a key is slow, so all tests of the program share this one.
    static const Keys made;
    return made;
}

QByteArray with_signature(const QByteArray &lines)
{
    // The signature covers the exact bytes of `lines`, the last line break included, but not the
    // signki line that follows them.
    return lines + "signki=0\r\nsignd=" + keys().key.sign(lines, u"sha1").toBase64() + "\r\n";
}

TEST(PostParams, TheBodyIsInTheOrderOfTheKeysAndSignedOverTheirTexts)
{
    TpostParams params;
    params.AddOrSetParam(TPostParam::from_text(u"b"_s, u"old"_s, true, EF_URL));
    EXPECT_FALSE(params.AddOrSetParam(TPostParam::from_text(u"b"_s, u"a é"_s, true, EF_URL)));
    params.AddOrSetParam(TPostParam::from_text(u"bb"_s, QString(10, u'x'), false, EF_BINARY));
    params.AddOrSetParam(TPostParam::from_text(u"C"_s, u"abc"_s, false, EF_BASE64));
    EXPECT_THROW(TPostParam::from_text(u"d"_s, {}, true, EF_UNSPECIFIED), std::invalid_argument);

    // Capitals sort before small letters, so C comes ahead of b.
    const QByteArray body = "C=YWJj&b=a+%c3%a9&bb=[bin+a]xxxxxxxxxx";
    EXPECT_EQ(params.Encode(TRSAKey()), body);
    const QByteArrayList parts = params.Encode(keys().key).replace("&sign=", "|").split('|');
    EXPECT_EQ(parts.first(), body);
    // What is signed is the plain text, one key=value a line: abc here, where the body has YWJj.
    EXPECT_TRUE(keys().key.check_sign("C=abc\nb=a é\nbb=xxxxxxxxxx\n",
                                      QByteArray::fromBase64(url_form_decode(parts.last()).toLatin1())));
}

TEST(SignedAnswer, ItsLinesAreReadInEveryEncoding)
{
    // A value starts after the first =, so a is 2=3. The bare line takes the next one as its
    // value, the # line is dropped, and the byte e9, which is no UTF-8 here, is read as Latin-1.
    const auto answer = read_signed_answer(
        with_signature(
            "\r\n#a=1\na=2=3\nurl==?URL?=x+%c3%a9\nb64==?B64?=w6k=\nlatin=\xe9\nbare\nnext\nsignts=86400\n"),
        keys().key);
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->signature, SS_SIGNED);
    EXPECT_EQ(answer->time.date(), QDate(1970, 1, 2));
    EXPECT_EQ(answer->values.lines().join(u'|'), u"a=2=3|b64=é|bare=next|latin=é|signts=86400|url=x é"_s);
}

TEST(SignedAnswer, NothingButTheSignedBytesCounts)
{
    const QByteArray lines = "a=1\nsignts=5\n";
    const QByteArray good = with_signature(lines);
    // Blanks after the signature and text outside the two markers are let pass, but a BEGIN
    // without an END is no answer at all. Without a signature, or with one whose lines hold no
    // signts, the answer is unsigned. An a=2 or b=2 put before, inside or after a signed block
    // makes it invalid.
    const std::pair<QByteArray, std::optional<ESignatureStatus>> cases[] = {
        {good + " \n", SS_SIGNED},
        {"a=2\n-----BEGIN ZEM RESPONSE-----" + good + "------END ZEM RESPONSE------a=3", SS_SIGNED},
        {"-----BEGIN ZEM RESPONSE-----" + good, std::nullopt},
        {"", std::nullopt},
        {lines, SS_UNSIGNED},
        {with_signature("a=1\n") + "signts=5\n", SS_UNSIGNED},
        {QByteArray(good).replace("signki=0", "signki=1"), SS_UNSIGNED},
        {lines + "signki=0\na=2\n", SS_INVALID},
        {good + "a=2\n", SS_INVALID},
        {QByteArray(good).replace("signd=", "a=2\nsignd="), SS_INVALID},
        {lines + "signki=0\n" + good.sliced(lines.size()), SS_INVALID},
        {"b=2\n" + good, SS_INVALID},
    };
    for (const auto &[text, signature] : cases) {
        const auto answer = read_signed_answer(text, keys().key);
        EXPECT_EQ(answer ? std::optional(answer->signature) : std::nullopt, signature) << text.data();
        EXPECT_TRUE(!answer || answer->values.value(u"a"_s) == u"1") << text.data();
    }
    EXPECT_EQ(read_signed_answer(good, TRSAKey())->signature, SS_INVALID);
}

TEST(AnswerCache, TheServiceSaysHowLongAndForWhomItsAnswerHolds)
{
    using enum CacheVerdict;
    // Each text follows a base signed at 99999000, which is 1000 seconds before the `now` of
    // 100000000, and a repeated key overrides the base. So a duration of 1000 still holds and 999
    // doesn't, and the largest 64-bit number must not overflow into a valid end.
    const std::pair<QByteArray, CacheVerdict> cases[] = {
        {"", fresh},
        {"local=deny", not_allowed},
        {"signts=100003601", void_copy},
        {"signts=5", rotten},
        {"local_fresh=99999999", rotten},
        {"local_duration=1000", fresh},
        {"local_duration=999", void_copy},
        {"local_duration=9223372036854775807", void_copy},
        {"local_duration=1000\nlocal_validity=soon", void_copy},
        {"local_hash=ab\nlocal_version=6\nlocal_target=FF", fresh},
        {"local_hash=cd", void_copy},
        {"local_version=7", void_copy},
        {"local_target=FE", void_copy},
    };
    TExeVersion program;
    program.version = u"6"_s;
    program.hash_bytes = "\xab";
    for (const auto &[lines, verdict] : cases) {
        const auto answer = read_signed_answer("local=allow\nsignts=99999000\n" + lines, TRSAKey());
        EXPECT_EQ(judge_cached(answer->values, {100'000'000, program, 255}), verdict) << lines.data();
    }
}

class PostRequest : public Files {
protected:
    ENetRequestStatus exchange(ENetRequestCachePolicy policy)
    {
        EXPECT_TRUE(request.init());
        ENetRequestStatus outcome = NRS_PENDING;
        EXPECT_TRUE(request.execute(policy, [&](ENetRequestStatus status) { outcome = status; }));
        // The callback must not come before execute() returns, not even for a kept copy: both this
        // refusal and the throw below need a request that is still under way.
        EXPECT_FALSE(request.execute(policy));
        EXPECT_THROW(request.ClearPostParam(u"a"_s), std::logic_error);
        EXPECT_TRUE(wait_for([&] { return outcome != NRS_PENDING; }));
        return outcome;
    }

    const Home home{path()};
    const QByteArray stamp = "signts=" + QByteArray::number(QDateTime::currentSecsSinceEpoch() - 10) + '\n';
    HttpAnswer answer = http_answer("404 Not Found", {}, {});
    // `answer` is read anew at each request, so a test changes the reply by assigning to it. The
    // server has to be declared before `request`, which takes its url.
    HttpServer server{[this](const HttpRequest &) { return answer; }};
    QNetworkAccessManager network;
    TInternetPostRequest request{network,
                                 {.Url = server.url(), .answer_key = keys().pem, .CacheBaseName = u"kept"_s}};
};

TEST_F(PostRequest, OnlyASignedAnswerIsAcceptedAndItsSessionGoesOn)
{
    EXPECT_EQ(exchange(ncp_net_only), NRS_BAD_ANSWER);
    EXPECT_EQ(request.GetResponse(u"error"_s), u"HTTP Status 404: Not Found"_s);

    answer = http_answer("200 OK", "Set-Cookie: a=b\r\nSet-Cookie: PHPSESSID=42; path=/\r\n", "a=1");
    EXPECT_EQ(exchange(ncp_net_only), NRS_BAD_ANSWER);
    EXPECT_EQ(request.response().lines(), QStringList{u"raw_response=a=1"_s});

    PostOptions options = request.options();
    options.OptionalSignature = true;
    request.set_options(options);
    EXPECT_EQ(exchange(ncp_net_only), NRS_VALID_ANSWER);
    // The session came with the answer that was refused just before; the cookie a=b isn't sent
    // back.
    EXPECT_EQ(server.requests.last().headers["cookie"], "PHPSESSID=42");
    answer = http_ok("b=2\n" + with_signature(stamp));
    EXPECT_EQ(exchange(ncp_net_only), NRS_BAD_ANSWER);

    server.close();
    EXPECT_EQ(exchange(ncp_net_only), NRS_NO_ANSWER);
    EXPECT_EQ(request.HttpStatusCode(), 600);
}

TEST_F(PostRequest, AnAnswerThatMayBeKeptServesTheSameQuestionAgain)
{
    request.SetPostParam(u"question"_s, u"one"_s, true, EF_URL);
    answer = http_ok(with_signature("a=1\nlocal=allow\n" + stamp));
    EXPECT_EQ(exchange(ncp_cache_or_net), NRS_VALID_ANSWER);
    // A parameter with the flag false doesn't count when a copy is looked up, so the first answer
    // still fits and the server sees no second request.
    request.SetPostParam(u"beside the point"_s, u"1"_s, false, EF_URL);
    EXPECT_EQ(exchange(ncp_cache_or_net), NRS_VALID_ANSWER);
    EXPECT_EQ(server.requests.size(), 1);

    request.SetPostParam(u"question"_s, u"two"_s, true, EF_URL);
    EXPECT_EQ(exchange(ncp_cache_only), NRS_NO_ANSWER);
    answer = http_ok(with_signature("a=2\nlocal=allow\nlocal_fresh=0\n" + stamp));
    EXPECT_EQ(exchange(ncp_net_only), NRS_VALID_ANSWER);
    answer = http_answer("500 Broken", {}, {});
    // The copy is rotten, as its local_fresh of 0 has passed. So the network is asked first, and
    // the copy serves only after the 500.
    EXPECT_EQ(exchange(ncp_cache_or_net), NRS_VALID_ANSWER);
    EXPECT_EQ(server.requests.size(), 3);
    EXPECT_TRUE(request.CacheIsRotten() && request.ResponseFronCache());
    EXPECT_EQ(request.GetResponse(u"a"_s), u"2"_s);

    // The signature is checked again when a copy is read, so a changed value spoils it.
    put(request.BuildCachePath(), content(request.BuildCachePath()).replace("a=2", "a=3"));
    EXPECT_EQ(exchange(ncp_net_or_cache), NRS_BAD_ANSWER);
    EXPECT_EQ(request.ClearAllLocalCache(), 2);
}

} // namespace
