#pragma once

#include "engine/model/request.h"

// For the log and the report: where radar has overheard the request, addresses end at their host, and no
// value of its query or its cookies is left, whatever its name.
QString without_overheard(QString text, const TFullRequest &request);

// Where a page names no id, yt-dlp takes the end of the address for one, and perhaps for the title too.
bool is_made_of_query(const QString &id, const TFullRequest &request);
