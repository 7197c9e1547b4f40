#include "engine/item/side_files.h"

#include "core/files/file_operations.h"
#include "core/os/process/run_app.h"

#include <QUrl>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr qint64 largest_side_file = 32 << 20;
constexpr auto longest_conversion = 60s;

void fetch(QNetworkAccessManager &network, const SideFile &file, QObject *owner,
           const std::function<void(bool success)> &done)
{
    auto *download = new TFileDownloader(network, owner);
    QObject::connect(download, &TFileDownloader::OnDownloadEnd, owner, [download, done](bool success) {
        download->deleteLater();
        done(success);
    });
    const DownloadOptions options{.headers = file.headers, .size_limit = largest_side_file};
    if (!download->DownloadToFile(QUrl(file.address), file.path, options)) {
        delete download;
        done(false);
    }
}

void run_ffmpeg(const QStringList &command, QObject *owner, const std::function<void(bool success)> &done)
{
    const auto run = new_runapp_from_args(command);
    QObject::connect(run.get(), &TRunApp::on_job_stopped, owner,
                     [keep = std::shared_ptr(run), done](TRunApp *ended) mutable {
                         keep.reset(); // it stays until it has told everyone
                         done(ended->exit_code() == 0);
                     });
    run->run();
    run->schedule_kill(longest_conversion, {}, 1);
}

const QStringList quiet{u"-nostdin"_s, u"-y"_s, u"-loglevel"_s, u"error"_s, u"-protocol_whitelist"_s};

} // namespace

HttpHeaders side_headers(const TFullRequest &request, const QString &address)
{
    HttpHeaders headers;
    for (const QString &line : header_lines(request.headers_for(address))) {
        const qsizetype colon = line.indexOf(u':');
        if (colon > 0)
            headers.append({line.left(colon).trimmed().toUtf8(), line.mid(colon + 1).trimmed().toUtf8()});
    }
    return headers;
}

void fetch_picture(QNetworkAccessManager &network, const QString &ffmpeg, const SideFile &picture,
                   QObject *owner, const std::function<void(bool success)> &done)
{
    // Without an extension ffmpeg looks at the content, whatever the address said.
    const QString raw = picture.path + "_raw"_L1;
    const QStringList convert =
        QStringList{ffmpeg} + quiet + QStringList{u"file"_s, u"-i"_s,     raw,         u"-frames:v"_s,
                                                  u"1"_s,    u"-f"_s,     u"image2"_s, u"-update"_s,
                                                  u"1"_s,    picture.path};
    fetch(network, {picture.address, picture.headers, raw}, owner, [=](bool is_fetched) {
        if (!is_fetched)
            return done(false);
        run_ffmpeg(convert, owner, [=](bool is_converted) {
            TFile::Delete(raw, 0);
            done(is_converted);
        });
    });
}

void fetch_subtitle(QNetworkAccessManager &network, const QString &ffmpeg, const SideFile &subtitle,
                    QObject *owner, const std::function<void(bool success)> &done)
{
    // Some come in pieces, listed in a playlist.
    const bool is_list = subtitle.path.endsWith(".m3u8"_L1) || subtitle.path.endsWith(".m3u"_L1);
    if (!is_list)
        return fetch(network, subtitle, owner, done);
    run_ffmpeg(QStringList{ffmpeg} + quiet +
                   QStringList{u"http,https,tcp,tls,crypto"_s, u"-i"_s, subtitle.address, u"-f"_s,
                               u"webvtt"_s, subtitle.path},
               owner, done);
}
