#pragma once

#include <QByteArray>
#include <QString>

// A stream that comes in pieces (HLS, DASH) is joined by yt-dlp as they arrive, and a note says how far. The
// two part ways when a run is killed, the disk is full, or a piece fails while others arrive; going on from
// there loses or doubles pieces without a word. So the pieces are kept until all streams of the download are
// whole, and each run joins them anew.
//
// By then the site may show another film, or other advertisements between the same pieces. So a piece is
// called after what it is, "id.mp4.part-Frag105783164972015637", and the next run looks whether the site
// still has the same (stream_pieces.py).
//
// All take the item's working folder and id, may take long, and are not for recordings.

// Before a run: leaves only the pieces, and streams that are finished where none is missing. False where
// something can't be removed.
bool forget_joined_pieces(const QString &folder, const QString &id, bool has_all_streams);

// Once all streams are joined. A site whose session has run out may have sent web pages among them: then all
// stay, and the next run fetches only those pages again.
void remove_joined_pieces(const QString &folder, const QString &id);
// The beginning of such a page; empty where there is none.
QByteArray page_among_pieces(const QString &folder, const QString &id);

// After a run that ended well, and before one for other streams.
void remove_pieces(const QString &folder, const QString &id);
