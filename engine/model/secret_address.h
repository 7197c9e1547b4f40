#pragma once

#include "engine/model/request.h"

// Such an address reaches no command line, and no file in the clear. One that radar has overheard may hold a
// token anywhere.
inline bool has_secret_address(const TFullRequest &request)
{
    return request.has_login() || request.origin == request_origin_radar;
}

// Of the headers for one server, those that any other may get. Like from a browser, it learns of a secret
// address no more than the host.
QString headers_for_others(const QString &headers, const TFullRequest &request);

// For the log and the report: where radar has overheard the request, addresses end at their host, and no
// value of its query or its cookies is left, whatever its name.
QString without_overheard(QString text, const TFullRequest &request);

// Where a page names no id, yt-dlp takes the end of the address for one, and perhaps for the title too.
bool is_made_of_query(const QString &id, const TFullRequest &request);
