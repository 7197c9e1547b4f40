#pragma once

#include "engine/model/media_information.h"

// Whether two things are the same medium is decided in this folder, and nowhere else. In doubt they are two:
// a second row can be removed, a film that has vanished is lost.

// Not those of yt-dlp's extractors that know nothing of a medium but the end of its address.
bool is_known_site(const QString &extractor_key);

// What a page has said its medium is: the site's own id, or else the whole address. Empty while it has said
// nothing.
QString medium_id(const Tydl_meta_information &page);

// Whether a page that was read again shows another film by then. Its title or the address of its media may
// change by itself, so it is what most of title, address and length say. A live stream stays what it is.
bool shows_another_film(const Tydl_meta_information &before, const Tydl_meta_information &now);

// Numbers that stand for what a browser received. Of the same medium it receives at least one again, in
// whatever way it asks.
using MediumMarks = QList<quint64>;

// A whole file, with its ETag or else the time of its last change, if the server tells one.
MediumMarks marks_of_file(const QString &address, qint64 size, const QString &validator);
// A playlist with the media that it names. Of a live one they move on: then each of them is a mark, and so is
// about where their numbers are.
MediumMarks marks_of_playlist(const QString &address, const QStringList &media, bool is_live);

// Tells the playlists apart that come from one address. Where a server sends the browser for the pieces, and
// with which signature or session, may change each time. 0 for a live one, which moves on.
quint64 content_of_playlist(const QStringList &media, bool is_live);

// The addresses by which a playlist may have named this part of a stream: a player may add parameters.
QStringList names_of_part(QString address);

bool share_a_mark(const MediumMarks &one, const MediumMarks &other);
