#pragma once

#include "engine/model/media_information.h"

// The playlist of a film in several languages marks the one that players begin with. yt-dlp prefers that, but
// an old one knows nothing of the mark, and takes the language whose name comes last.

// The address of such a playlist, where yt-dlp hasn't read the mark; mostly empty.
QString unread_master(const Tydl_meta_information &page);
// What a current yt-dlp would have said of the page. Empty where the playlist marks nothing.
QByteArray with_default_sound(const QByteArray &document, const QByteArray &master);
