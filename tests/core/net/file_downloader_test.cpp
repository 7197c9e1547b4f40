/*
 * Runs TFileDownloader against an HttpServer in the same event loop, whose handler makes up each
 * answer, right or wrong. A test starts a download, lets finish() turn the loop until
 * OnDownloadEnd, and then looks at the status, the files and the requests the server has kept.
 * Bytes for a file collect in a ".part" file beside the target and take the target's name only at
 * the end, so many tests check both paths. The downloader takes one run at a time but can be used
 * for the next as soon as one has ended.
 */
#include "core/net/file_downloader.h"
#include "core/net/user_agent.h"
#include "tests/core/files/fixture.h"
#include "tests/core/net/http_server.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QEventLoop>
#include <QNetworkAccessManager>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Numbered lines, so that a part joined at a wrong offset shows up. The size is 20 + 270 + 3600 +
// 45000 + 60000 = 108890 bytes, for the numbers of one to five digits with their line breaks.
const QByteArray all = [] {
    QByteArray bytes;
    for (int line = 0; line < 20'000; ++line)
        bytes += QByteArray::number(line) + '\n';
    return bytes;
}();

// From "bytes=3976-" the first 6 characters and the dash are cut off, which leaves 3976. A request
// without a range counts as one from 0.
qint64 range_start(const HttpRequest &request)
{
    const QByteArray range = request.headers.value("range");
    return range.isEmpty() ? 0 : range.mid(6).chopped(1).toLongLong(); // bytes=N-
}

// As servers do that know ranges.
HttpAnswer ranged(const HttpRequest &request)
{
    const qint64 start = range_start(request);
    if (start == 0)
        return http_ok(all);
    // There is no byte left to send from here, as when a part is longer than the file.
    if (start >= all.size())
        return http_answer("416 Range Not Satisfiable", "Content-Length: 0\r\n", {});
    const QByteArray rest = all.mid(start);
    // The last position in Content-Range is inclusive, hence the size less 1: from 3976 on it
    // reads "bytes 3976-108889/108890".
    return http_answer("206 Partial Content",
                       "Content-Length: " + QByteArray::number(rest.size()) + "\r\nContent-Range: bytes " +
                           QByteArray::number(start) + '-' + QByteArray::number(all.size() - 1) + '/' +
                           QByteArray::number(all.size()) + "\r\n",
                       rest);
}

HttpAnswer without_ranges(const HttpRequest &)
{
    return http_ok(all);
}

class Download : public Files {
protected:
    // Call it only while a run is going on: nothing but OnDownloadEnd quits the loop, so after a
    // run that has already ended it would wait forever. The connection goes away with the loop.
    bool finish()
    {
        QEventLoop loop;
        QObject::connect(&downloader_, &TFileDownloader::OnDownloadEnd, &loop, &QEventLoop::quit);
        loop.exec();
        return downloader_.Success();
    }

    // The folder "new" doesn't exist at first. Tests that lay out a part beforehand have to create
    // it themselves.
    const QString file_ = path(u"new/clip"_s);
    const QString part_ = file_ + ".part"_L1;
    // Declared before the downloader, which is built with a reference to it and has to be
    // destroyed first.
    QNetworkAccessManager network_;
    TFileDownloader downloader_{network_};
};

} // namespace

TEST_F(Download, AFileAppearsWholeAndChecked)
{
    HttpServer server(ranged);
    put(path(u"clip"_s), "old");
    QList<qint64> reports;
    QObject::connect(&downloader_, &TFileDownloader::OnDownloadProgress, [&](qint64 length, qint64 received) {
        EXPECT_EQ(length, all.size());
        reports.append(received);
    });
    // In upper case, so that the comparison has to ignore the case of the digits.
    const QByteArray hash = QCryptographicHash::hash(all, QCryptographicHash::Sha1).toHex().toUpper();
    ASSERT_TRUE(downloader_.DownloadToFile(server.url(), path(u"clip"_s),
                                           {.target_size = all.size(), .target_hash = hash}));
    // The refused second start must not disturb the run in progress, which still has to finish
    // well below.
    EXPECT_FALSE(downloader_.DownloadToStream(server.url())) << "one run at a time";
    // Until the run has ended, the old file stays readable under its name.
    EXPECT_EQ(content(path(u"clip"_s)), "old");
    EXPECT_TRUE(finish());
    EXPECT_EQ(content(path(u"clip"_s)), all);
    EXPECT_EQ(names_in(path()), QStringList{u"clip"_s});
    EXPECT_TRUE(std::ranges::is_sorted(reports));
    // For an empty list this asks for index -1, where value() yields 0, so a run without reports
    // fails the check instead of crashing.
    EXPECT_EQ(reports.value(reports.size() - 1), all.size());
}

TEST_F(Download, MemoryTakesWhatNeedsNoFile)
{
    // Without a Content-Length only the closed connection marks the end, and that must count as
    // success here.
    HttpServer server([](const HttpRequest &) { return http_answer("200 OK", {}, "without a length"); });
    ASSERT_TRUE(downloader_.DownloadToStream(server.url(), {.headers = {{"Referer", "http://page"}}}));
    EXPECT_TRUE(finish());
    EXPECT_EQ(downloader_.DataStream(), "without a length");
    EXPECT_EQ(server.requests.first().headers.value("referer"), "http://page");
    EXPECT_EQ(server.requests.first().headers.value("accept-encoding"), "identity");
}

TEST_F(Download, WhatIsPackedForTheWayArrivesUnpacked)
{
    HttpServer server([](const HttpRequest &request) {
        EXPECT_TRUE(request.headers.value("accept-encoding").contains("deflate"));
        // qCompress puts 4 bytes with the unpacked length before the zlib stream. HTTP's deflate
        // is the bare zlib stream, so they have to go.
        const QByteArray packed = qCompress(all).mid(4); // behind its own length
        return http_answer(
            "200 OK",
            "Content-Encoding: deflate\r\nContent-Length: " + QByteArray::number(packed.size()) + "\r\n",
            packed);
    });
    // With is_packed the downloader sets the accepted encodings itself, so the caller's zstd must
    // not win: the handler insists on deflate.
    const DownloadOptions options{.headers = {{"accept-encoding", "zstd"}}, .is_packed = true};
    ASSERT_TRUE(downloader_.DownloadToStream(server.url(), options));
    EXPECT_TRUE(finish()) << downloader_.StatusText().toStdString();
    EXPECT_EQ(downloader_.DataStream(), all);
}

TEST_F(Download, AFailureLeavesTheTargetAlone)
{
    struct Case {
        const char *name;
        HttpAnswer answer;
        // The last HTTP status that came in, or 600 if the server closed without an answer. A 200
        // alone is no success: the length, the size or the hash can still fail the run.
        int status;
        QString text;
        DownloadOptions options = {};
    };
    // Leads back to the address just asked for, so following it would never end.
    const QByteArray endless = "Location: /\r\n";
    // The stalled server keeps the connection open, so only the limit of 2 seconds of silence can
    // end that run. The size limit of 1000 is tested twice: once the announced length gives the
    // size away, once only the bytes counted as they arrive. "some" has 4 bytes, one less than the
    // expected 5.
    const Case cases[] = {
        {"missing", http_answer("404 Not Found", "Content-Length: 4\r\n", "page"), 404, u"Not Found"_s},
        {"no answer", {}, 600, u"Connection closed"_s},
        {"cut off", http_answer("200 OK", "Content-Length: 9999\r\n", "some"), 200, u"Connection closed"_s},
        {"stalled",
         http_answer("200 OK", "Content-Length: 9999\r\n", "some", false),
         200,
         u"Connection timed out"_s,
         {.silence = 2s}},
        {"a part nobody asked for",
         http_answer("206 Partial Content", "Content-Range: bytes 5-8/9\r\nContent-Length: 4\r\n", "some"),
         206, u"Partial Content"_s},
        {"redirected in a circle", http_answer("302 Found", endless, {}), 302, u"Refused redirection"_s},
        {"redirected to a local file", http_answer("302 Found", "Location: file:///etc/passwd\r\n", {}), 302,
         u"Refused redirection"_s},
        {"redirected to a server that may not be asked",
         http_answer("302 Found", "Location: /act\r\n", {}),
         302,
         leads_home,
         {.may_ask = [](const QUrl &url, const auto &) { return url.path() == "/"_L1; }}},
        {"announced as too large", http_ok(all), 200, u"File too large"_s, {.size_limit = 1000}},
        {"too large all the same",
         http_answer("200 OK", {}, all),
         200,
         u"File too large"_s,
         {.size_limit = 1000}},
        {"another size",
         http_ok("some"),
         200,
         u"Download finished but size (4) differs from expected size (5)."_s,
         {.target_size = 5}},
        {"another hash",
         http_ok("some"),
         200,
         u"Download finished but hash (eb875812858d27b22cb2b75f992dffadc1b05c66) mismatch."_s,
         {.target_hash = "00"}},
    };
    put(path(u"clip"_s), "old");
    // One downloader goes through all cases, so the status of one failure must not leak into the
    // next.
    for (const Case &test : cases) {
        SCOPED_TRACE(test.name);
        HttpServer server([&](const HttpRequest &) { return test.answer; });
        ASSERT_TRUE(downloader_.DownloadToFile(server.url(), path(u"clip"_s), test.options));
        EXPECT_FALSE(finish());
        EXPECT_EQ(downloader_.StatusCode(), test.status);
        EXPECT_EQ(downloader_.StatusText(), test.text);
        EXPECT_EQ(content(path(u"clip"_s)), "old");
    }
}

TEST_F(Download, WhatCantStartSaysSo)
{
    // Refused at once, so there is no end to wait for and finish() isn't called.
    for (const QString &address :
         {u"file:///etc/passwd"_s, u"data:,text"_s, u"ftp://host/"_s, u"clip"_s, QString()})
        EXPECT_FALSE(downloader_.DownloadToStream(QUrl(address))) << address.toStdString();
    EXPECT_EQ(downloader_.StatusText(), u"Not a web address"_s);

    // A plain file stands where the folder for the target would have to be, so creating that
    // folder fails with EEXIST.
    put(path(u"file"_s), {});
    EXPECT_FALSE(downloader_.DownloadToFile(QUrl(u"http://host"_s), path(u"file/clip"_s)));
    EXPECT_EQ(downloader_.StatusText(), qt_error_string(EEXIST));
    EXPECT_FALSE(downloader_.Downloading());
}

TEST_F(Download, DiskErrorsAreFailures)
{
    // The limit lasts only as long as the block, so the second half of the test can write all
    // bytes again.
    HttpServer server(ranged);
    {
        const FullDisk disk(5000);
        ASSERT_TRUE(downloader_.DownloadToFile(server.url(), file_));
        EXPECT_FALSE(finish());
        EXPECT_EQ(downloader_.StatusText(), qt_error_string(EFBIG));
    }
    EXPECT_FALSE(QFile::exists(file_));

    // A folder that isn't empty takes the target's name, so the bytes all arrive and only the
    // final renaming fails. The finished part then stays where it is.
    QDir().mkpath(file_ + "/taken"_L1);
    ASSERT_TRUE(downloader_.DownloadToFile(server.url(), file_));
    EXPECT_FALSE(finish());
    EXPECT_EQ(downloader_.StatusText(), qt_error_string(EISDIR));
    EXPECT_EQ(content(part_), all);
}

TEST_F(Download, AnEarlierRunGoesOnWhereItEnded)
{
    // Sends the right bytes but claims that they start at 1. The second request asks from 0, its
    // answer has no range to falsify, and so the retry succeeds.
    const auto with_another_range = [](const HttpRequest &request) {
        HttpAnswer answer = ranged(request);
        answer.bytes.replace("bytes 3976-", "bytes 1-");
        return answer;
    };
    struct Case {
        const char *name;
        QByteArray part;
        // Two entries mean that the part was given up and everything fetched again from 0.
        QList<qint64> starts; // of the ranges asked for
        std::function<HttpAnswer(const HttpRequest &)> answer = ranged;
    };
    // A resumed run asks again for the last 1024 bytes it has and compares them: 5000 - 1024 =
    // 3976. With 1024 bytes it begins at 0, with 1025 at 1. One byte too long, 108891 - 1024 =
    // 107867, the server has only 1023 bytes left, too few to match. At twice the length the
    // start, 216756, lies behind the end and brings a 416.
    const Case cases[] = {
        {"a part", all.first(5000), {3976}},
        {"too little to tell", all.first(1024), {0}},
        {"one byte more", all.first(1025), {1}},
        {"complete", all, {all.size() - 1024}},
        {"of another file", all.first(4000) + QByteArray(1000, '!'), {3976, 0}},
        {"a little too long", all + "!", {all.size() - 1023, 0}},
        {"much too long", all + all, {2 * all.size() - 1024, 0}},
        {"changed before the overlap", '!' + all.mid(1, 4999), {3976, 0}},
        {"no ranges", all.first(5000), {3976}, without_ranges},
        {"another range", all.first(5000), {3976, 0}, with_another_range},
    };
    // The only thing that reveals a part changed before the overlap: its last 1024 bytes agree, so
    // the mistake shows only when the whole file is checked.
    const QByteArray hash = QCryptographicHash::hash(all, QCryptographicHash::Sha1).toHex();
    QDir().mkpath(path(u"new"_s));
    for (const Case &test : cases) {
        SCOPED_TRACE(test.name);
        HttpServer server(test.answer);
        put(part_, test.part);
        ASSERT_TRUE(
            downloader_.DownloadToFile(server.url(), file_, {.TryResume = true, .target_hash = hash}));
        EXPECT_TRUE(finish()) << downloader_.StatusText().toStdString();
        EXPECT_EQ(content(file_), all);
        QList<qint64> starts;
        for (const HttpRequest &request : server.requests)
            starts.append(range_start(request));
        EXPECT_EQ(starts, test.starts);
    }
}

TEST_F(Download, ASecondTryIsOnlyForOldParts)
{
    QDir().mkpath(path(u"new"_s));
    // The hash can never match. Without ranges the one answer brought the whole file anew, so
    // asking again is pointless. With ranges the old part may be to blame, which is worth a second
    // request from 0.
    for (const auto &[answer, requests] : {std::pair(&without_ranges, 1), std::pair(&ranged, 2)}) {
        HttpServer server(answer);
        put(part_, all.first(5000));
        ASSERT_TRUE(
            downloader_.DownloadToFile(server.url(), file_, {.TryResume = true, .target_hash = "00"}));
        EXPECT_FALSE(finish());
        EXPECT_EQ(server.requests.size(), requests);
    }
}

TEST_F(Download, ALostConnectionCostsNothing)
{
    HttpServer server([](const HttpRequest &request) {
        HttpAnswer answer = ranged(request);
        // Cuts the whole answer, head included. The first run thus ends near byte 49,900; the
        // second goes back 1024 bytes and gets to about 98,800; the third fetches the rest.
        answer.bytes.truncate(50'000);
        return answer;
    });
    int runs = 1;
    // Each failed run leaves its part for the next. The limit of 10 keeps the test finite if no
    // progress is made.
    while (downloader_.DownloadToFile(server.url(), file_, {.TryResume = true}) && !finish() && runs < 10)
        ++runs;
    EXPECT_EQ(runs, 3);
    EXPECT_EQ(content(file_), all);
}

TEST_F(Download, CancellingWorksAtAnyTime)
{
    HttpServer server([](const HttpRequest &) {
        return http_answer("200 OK", "Content-Length: 9999\r\n", "some", false); // and no more
    });
    int ends = 0;
    QObject::connect(&downloader_, &TFileDownloader::OnDownloadEnd, [&] { ++ends; });
    ASSERT_TRUE(downloader_.DownloadToFile(server.url(), file_));
    // Cancelling ends the run before the call returns: the signal has been counted by the next
    // line, and a second call finds nothing to cancel.
    EXPECT_TRUE(downloader_.CancelDownload()) << "before the server answers";
    EXPECT_EQ(ends, 1);
    EXPECT_FALSE(downloader_.CancelDownload());

    // Cancels from within the downloader's own signal. No further report may follow, since
    // cancelling twice would return false and fail here.
    QObject::connect(&downloader_, &TFileDownloader::OnDownloadProgress,
                     [&] { EXPECT_TRUE(downloader_.CancelDownload()); });
    ASSERT_TRUE(downloader_.DownloadToFile(server.url(), file_));
    EXPECT_FALSE(finish());
    EXPECT_EQ(ends, 2);
    EXPECT_EQ(downloader_.StatusText(), u"User cancelled"_s);
    // What had arrived before the cancelling stays in the part.
    EXPECT_EQ(content(part_), "some");
}

TEST_F(Download, DroppedAtAnyTimeItLeavesNoHalfFile)
{
    HttpServer server(ranged);
    bool is_done = false;
    // Each round lets the loop turn once more before the downloader is destroyed in the midst of
    // its work, until a run gets to its end. So the drop hits one stage after the other.
    for (int turns = 0; !is_done; ++turns) {
        TFileDownloader dropped(network_);
        ASSERT_TRUE(dropped.DownloadToFile(server.url(), file_));
        for (int turn = 0; turn < turns && dropped.Downloading(); ++turn)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        is_done = !dropped.Downloading();
        // content() gives "(missing)" for a file that doesn't exist. The target is there only once
        // the run is over, and then whole.
        EXPECT_EQ(content(file_), is_done ? all : "(missing)");
    }
}

TEST_F(Download, SecretsStayWithTheirHost)
{
    HttpServer other(ranged);
    // "/" leads to "/next" on the same server, and that to the other one. Both answers also try to
    // set a cookie, which must not replace the caller's own.
    HttpServer server([&](const HttpRequest &request) {
        return http_answer("302 Found",
                           "Set-Cookie: login=other\r\nLocation: " +
                               (request.path == "/" ? "/next" : other.url().toEncoded()) + "\r\n",
                           {});
    });
    QUrl with_login = server.url();
    with_login.setUserInfo(u"jo:secret"_s);
    ASSERT_TRUE(downloader_.DownloadToStream(
        with_login, {.headers = {{"cookie", "login=1"},
                                 {"Authorization", "Basic MQ=="},
                                 {"X-Own", "1"},
                                 {"Referer", "https://site.test/film/1"},
                                 {"User-Agent", user_agent_text(EuserAgentPreset::user_agent_opera)}}}));
    EXPECT_TRUE(finish());
    for (const HttpRequest &request : server.requests) {
        EXPECT_EQ(request.headers.value("cookie"), "login=1");
        EXPECT_TRUE(request.headers.contains("authorization") && request.headers.contains("x-own"));
        EXPECT_EQ(request.headers.value("referer"), "https://site.test/film/1");
    }
    ASSERT_EQ(other.requests.size(), 1);
    // A header the downloader doesn't know, such as X-Own, is held back like the known secrets.
    for (const char *secret : {"cookie", "authorization", "x-own"})
        EXPECT_FALSE(other.requests[0].headers.contains(secret)) << secret;
    EXPECT_TRUE(other.requests[0].headers.value("user-agent").startsWith("Mozilla/4.0"));
    // The foreign server learns the site but not the page: the path is cut off.
    EXPECT_EQ(other.requests[0].headers.value("referer"), "https://site.test/");
}

TEST_F(Download, ALoginInAnAddressIsForThisOneAlone)
{
    HttpServer server([](const HttpRequest &request) {
        if (request.path == "/")
            return http_answer("302 Found", "Location: /there\r\n", {});
        return request.headers.contains("authorization")
                   ? http_answer("200 OK", "Content-Length: 1\r\n", "a")
                   : http_answer("401 Unauthorized",
                                 "WWW-Authenticate: Basic realm=a\r\nContent-Length: 0\r\n", {});
    });
    QUrl with_login = server.url();
    with_login.setUserInfo(u"jo:p%20w"_s);
    ASSERT_TRUE(downloader_.DownloadToStream(with_login, {}));
    EXPECT_TRUE(finish());
    // The login survives a redirection within its server, and "%20" is decoded to a blank before
    // it is encoded for the header.
    EXPECT_EQ(server.requests.last().headers.value("authorization"),
              "Basic " + QByteArray("jo:p w").toBase64());
    // Goes through the same network manager, which must not supply the login of the run before.
    // Without it the server answers 401.
    ASSERT_TRUE(downloader_.DownloadToStream(server.url(), {}));
    EXPECT_FALSE(finish());
}

TEST_F(Download, TheSizeCanBeAskedAlone)
{
    HttpServer server([](const HttpRequest &request) {
        return request.path == "/" ? http_answer("200 OK", "Content-Length: 123\r\n", {})
                                   : http_answer("404 Not Found", "Content-Length: 4\r\n", {});
    });
    for (const auto &[address, size] : {std::pair(u"/"_s, 123), std::pair(u"/missing"_s, -1)}) {
        QEventLoop loop;
        // The size travels as the exit code of the loop. An exit before exec() would have no
        // effect, so the answer must not come during the call itself. A failure is reported as -1.
        GetDownloadSize(network_, server.url(address), [&](qint64 answer) { loop.exit(int(answer)); });
        EXPECT_EQ(loop.exec(), size);
    }
}
