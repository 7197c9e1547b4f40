#pragma once

#include "core/net/form_fields.h"

#include <QJsonObject>
#include <QUrl>

#include <chrono>
#include <functional>

class QNetworkAccessManager;
class QObject;

struct JSONAnswer {
    // Our own codes; the HTTP status of an answer doesn't count.
    enum Error { none = 0, blank = 204, not_reached = 408, malformed = 422, no_bytes = 444 };

    Error error_code = none;
    QString error_text = {};
    QJsonObject JSONObject = {}; // after an error its "success" is false, so that can always be read

    bool ok() const { return error_code == none; }
};

// The first object in a service's answer, whatever the server has printed around it.
JSONAnswer parse_json_answer(const QByteArray &body);

// A question to a web service that answers with a JSON object.
struct TJSONRequest {
    QUrl Uri;
    QByteArray method = "POST"; // in any case
    TNameValueDict PostParams = {};
    QByteArray UserAgent = {};                                    // empty is Qt's
    QByteArray ContentType = "application/x-www-form-urlencoded"; // of a request without fields
    bool utf8 = true;                                             // the content type says so
    // For each silence, and for the whole answer once the request is sent.
    std::chrono::milliseconds ReadWriteTimeout = std::chrono::minutes(5);

    // `done` is called once, later. When the owner goes first, the request ends without a word.
    void execute(QNetworkAccessManager &network, QObject *owner,
                 const std::function<void(const JSONAnswer &)> &done) const;
};
