/*
 * Sends one request and turns whatever comes of it into a JSONAnswer. execute picks verb and body
 * and limits time and size; at the end, read_answer separates failed transfers from whole answers,
 * and parse_json_answer digs the object out of the latter. Failures carry a small substitute
 * object with "success" set to false, so a receiver finds an object in either case.
 */
#include "core/net/json_request.h"

#include <QJsonDocument>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 longest_answer = 64 << 20; // translations come this way too

JSONAnswer failure(JSONAnswer::Error code, const QString &text)
{
    return {code, text, {{u"success"_s, false}, {u"comment"_s, u"No JSON returned"_s}}};
}

// Qt also calls a whole answer with a status like 404 an error.
bool has_whole_answer(const QNetworkReply &reply)
{
    const QNetworkReply::NetworkError error = reply.error();
    if (error == QNetworkReply::NoError)
        return true;
    // Qt numbers connection and proxy errors lower than ContentAccessDenied, so these come from
    // the server's own answer; ProtocolFailure means that it was broken.
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() >= 400 &&
           error >= QNetworkReply::ContentAccessDenied && error != QNetworkReply::ProtocolFailure;
}

JSONAnswer read_answer(QNetworkReply &reply)
{
    if (has_whole_answer(reply))
        return parse_json_answer(reply.readAll());
    // Asked before the timeout, because the size limit and the timers both abort the reply with
    // the same error. Only the bytes still waiting tell them apart.
    if (reply.bytesAvailable() > longest_answer)
        return failure(JSONAnswer::not_reached, u"The answer is too long"_s);
    const bool timed_out = reply.error() == QNetworkReply::OperationCanceledError;
    return failure(JSONAnswer::not_reached, timed_out ? u"Connection timed out"_s : reply.errorString());
}

} // namespace

JSONAnswer parse_json_answer(const QByteArray &body)
{
    const QString empty = u"Server error: Server returned an empty response"_s;
    if (body.isEmpty())
        return failure(JSONAnswer::no_bytes, empty);

    constexpr QByteArrayView marker = "-----BEGIN JSON DATA-----";
    const qsizetype marked = body.indexOf(marker);
    // Up to the first zero byte; and a stray byte that is no UTF-8 doesn't spoil the rest.
    QByteArray text =
        QString::fromUtf8(body.constData() + (marked < 0 ? 0 : marked + marker.size())).toUtf8().trimmed();
    if (text.isEmpty())
        return failure(JSONAnswer::blank, empty);

    // Drops what stands before the first brace. Without a brace the index is -1, the maximum makes
    // it 0, and nothing is removed.
    text.remove(0, std::max<qsizetype>(text.indexOf('{'), 0));
    QJsonParseError error;
    QJsonDocument document = QJsonDocument::fromJson(text, &error);
    // The offset is where the surplus begins: in {"a":1}xyz it is 7, and the first 7 bytes parse
    // cleanly.
    if (error.error == QJsonParseError::GarbageAtEnd)
        document = QJsonDocument::fromJson(text.first(error.offset));
    if (!document.isObject())
        return failure(JSONAnswer::malformed, u"Server error: Server returned a malformed JSON data"_s);
    return {.JSONObject = document.object()};
}

void TJSONRequest::execute(QNetworkAccessManager &network, QObject *owner,
                           const std::function<void(const JSONAnswer &)> &done) const
{
    // Form fields take precedence: with them, ContentType is not used, and the header's boundary
    // has to be the one in the body below.
    const bool has_fields = !PostParams.items().isEmpty();
    QNetworkRequest request(Uri);
    request.setTransferTimeout(int(ReadWriteTimeout.count()));
    request.setRawHeader("Content-Type", has_fields ? PostParams.GetmimeTypeHeader(utf8)
                                                    : ContentType + (utf8 ? "; charset=utf-8" : ""));
    if (!UserAgent.isEmpty())
        request.setRawHeader("User-Agent", UserAgent);

    // Qt follows redirections properly only for the methods that it knows by name.
    const QByteArray verb = method.toUpper();
    const QByteArray body = has_fields ? PostParams.build_stream() : QByteArray();
    QNetworkReply *reply = verb == "POST"                 ? network.post(request, body)
                           : verb == "GET" && !has_fields ? network.get(request)
                                                          : network.sendCustomRequest(request, verb, body);
    // The transfer timeout starts anew whenever data moves, so a trickling answer could last
    // forever. This timer limits the whole wait, and as a child of the reply it goes with it.
    auto *patience = new QTimer(reply);
    patience->setSingleShot(true);
    QObject::connect(patience, &QTimer::timeout, reply, &QNetworkReply::abort);
    // Counting starts once the form is sent, so a long upload doesn't use up the time for the
    // answer.
    QObject::connect(reply, &QNetworkReply::requestSent, patience,
                     [patience, limit = ReadWriteTimeout] { patience->start(limit); });
    if (!has_fields) // Qt doesn't always tell when such a one is sent
        patience->start(ReadWriteTimeout);
    QObject::connect(reply, &QNetworkReply::readyRead, reply, [reply] {
        if (reply->bytesAvailable() > longest_answer)
            reply->abort();
    });
    // When the owner goes, the request goes too, and `done` is not called.
    QObject::connect(owner, &QObject::destroyed, reply, &QObject::deleteLater);
    QObject::connect(reply, &QNetworkReply::finished, owner, [reply, done] {
        reply->deleteLater();
        done(read_answer(*reply));
    });
}
