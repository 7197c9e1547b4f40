#pragma once

#include "engine/model/media_information.h"

// A page's document is mostly addresses, of formats and of captions in every language. Its summary has what
// stays in memory, and is all that a start of the program has to read.

// Only the subtitles in these languages keep their addresses.
QJsonObject summarise(const Tydl_meta_information &page, QStringView languages);
Tydl_meta_information read_summary(const QJsonObject &summary);
