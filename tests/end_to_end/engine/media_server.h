/*
 * Answers HTTP requests with files from a folder, whole or as one byte range, and lets tests put
 * handlers of their own before chosen paths. A request goes to answer(), which takes the handler
 * for its path or else reads the file. Handlers can in turn call file() or file_at(), so a test
 * can look at a request first and then serve as usual. The map is read anew for each request, so
 * entries may change between them.
 */
#pragma once

#include "tests/core/net/http_server.h"

#include <QDir>
#include <QFile>
#include <QMimeDatabase>

#include <algorithm>

inline HttpAnswer refusal(const QByteArray &status)
{
    return http_answer(status, "Content-Length: 0\r\n", {});
}

// Serves a folder, as simple web servers do.
class MediaServer : public HttpServer {
public:
    using Answer = std::function<HttpAnswer(const HttpRequest &)>;

    explicit MediaServer(const QString &folder)
        : HttpServer([this](const HttpRequest &request) { return answer(request); }), folder_(folder)
    {
    }

    // For addresses with a behaviour of their own.
    QMap<QByteArray, Answer> special;

    // Whatever address is asked for.
    Answer file_at(const QByteArray &path) const
    {
        // Takes a copy, so only the path is replaced; method and range stay those of the request.
        return [this, path](HttpRequest request) {
            request.path = path;
            return file(request);
        };
    }

    HttpAnswer file(const HttpRequest &request) const
    {
        QFile content(QDir(folder_).filePath(QString::fromUtf8(request.path.mid(1))));
        if (!content.open(QIODevice::ReadOnly))
            return http_answer("404 Not Found", "Content-Length: 0\r\n", {});
        const QByteArray type =
            "Content-Type: " + QMimeDatabase().mimeTypeForFile(content.fileName()).name().toUtf8();
        const QByteArray range = request.headers.value("range");
        // Without the header this gives one empty part: the start is 0 and the end the last byte.
        // Of 1000 bytes, "bytes=100-199" gives 100 and "bytes=100-" gives 900.
        const QByteArrayList ends = range.mid(6).split('-'); // "bytes=100-" or "bytes=100-199"
        const qint64 start = ends.first().toLongLong();
        const qint64 last = ends.value(1).isEmpty() ? content.size() - 1 : ends.value(1).toLongLong();
        const qint64 size = std::min(last, content.size() - 1) - start + 1;
        // An empty file that is asked for without a range still gets its 200.
        if (size <= 0 && !range.isEmpty())
            return refusal("416 Range Not Satisfiable");
        content.seek(start);
        const QByteArray body = request.method == "HEAD" ? QByteArray() : content.read(size);
        const QByteArray headers =
            type + "\r\nAccept-Ranges: bytes\r\nContent-Length: " + QByteArray::number(size) + "\r\n";
        if (range.isEmpty())
            return http_answer("200 OK", headers, body);
        return http_answer("206 Partial Content",
                           headers + "Content-Range: bytes " + QByteArray::number(start) + '-' +
                               QByteArray::number(start + size - 1) + '/' +
                               QByteArray::number(content.size()) + "\r\n",
                           body);
    }

private:
    HttpAnswer answer(const HttpRequest &request) const
    {
        const auto own = special.find(request.path);
        return own == special.end() ? file(request) : (*own)(request);
    }

    QString folder_;
};
