#pragma once

#include "core/net/file_downloader.h"
#include "engine/model/progress_bloc.h"

#include <functional>

// Pictures and subtitles of a page. They come from addresses that the page names, into files of the
// download's own. `done` is called once, unless `owner` ends before; what is under way ends with it.

// The headers of the request, for another address of its page. Secrets go to the page's own host only.
HttpHeaders side_headers(const TFullRequest &request, const QString &address);

struct SideFile {
    QString address;
    HttpHeaders headers;
    QString path; // where it is to be
};

// As a PNG file.
void fetch_picture(QNetworkAccessManager &network, const QString &ffmpeg, const SideFile &picture,
                   QObject *owner, const std::function<void(bool success)> &done);

void fetch_subtitle(QNetworkAccessManager &network, const QString &ffmpeg, const SideFile &subtitle,
                    QObject *owner, const std::function<void(bool success)> &done);
