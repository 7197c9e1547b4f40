#pragma once

#include "engine/model/media_information.h"
#include "engine/model/request.h"

// What a download will be called, worked out of what its page says.

// Puts a fitting title into the document of a page without one, where yt-dlp takes the end of the address.
// That may be a secret, and says little of a stream that radar has found.
void choose_title(QJsonObject &json, const TFullRequest &request);

// A title without the parts that don't belong in a file name; the first word stays whole. Empty for a title
// without words.
QString suggest_reasonable_name(const QString &full_name, qsizetype max_length);
// The first text of a page that gives such a name.
QString name_from_page(const Tydl_meta_information &information);

// What players show of a download with that name: the page's own words, or its list's, where the name was
// made of them.
QString title_tag(const Tydl_meta_information &information, const QString &title_in_list,
                  const QString &name);

// What is none for a file of media becomes "unknown_video", as yt-dlp has it.
QString media_extension(const QString &from_page);
