#pragma once

#include "engine/diagnosis/raw_log.h"

// What is known of the download beside that.
struct DiagnosedItem {
    bool is_live = false;
    bool had_film = false; // the page, so it may show that to members alone, or lead to their login
    QStringList extra_params = {};
};

// Why a job ended, out of what the program said. ydsr_ended_without_error if it named no error;
// ydsr_retry_after_fix if the site took it for a robot and adding antibot_parameter to extra_params may help.
eydl_download_stop_reason diagnose_error(const QList<TrawLogEntry> &raw_log, elog_source source,
                                         const DiagnosedItem &item);
// The site's own, of the lines of an error, for ydsr_refused.
QString words_of_refusal(const QString &error);

eydl_download_stop_reason reason_of_status(QStringView status); // of HTTP: "404", or ffmpeg's "5XX"

bool tells_of_full_disk(QStringView message);
bool tells_of_outage(QStringView message);         // so nobody could be asked
bool tells_of_missing_server(QStringView message); // there may never have been one
bool tells_of_no_film(QStringView message);        // on a page that could be read
bool tells_of_limit(QStringView message);          // of requests, which may last for an hour
bool tells_of_missing_media(QStringView message);  // though the page is there
bool tells_of_lost_piece(QStringView message);     // ffmpeg goes on without it, and claims success
double lost_seconds(QStringView message);          // of a stream whose pieces the site never sends whole
bool tells_of_foreign_kind(QStringView message);   // by ffmpeg, of a file that may lead it to others
// What yt-dlp says through our plugins, before it would spoil what is there.
bool tells_of_other_film(QStringView message);
bool tells_of_web_page(QStringView message);
