#pragma once

#include "core/files/file_stream.h"
#include "core/net/home_network.h"

#include <QNetworkReply>
#include <QPointer>

#include <chrono>
#include <functional>

using HttpHeaders = QList<QPair<QByteArray, QByteArray>>;

struct DownloadOptions {
    HttpHeaders headers = {}; // but for harmless ones, they go to the host of the address only
    ServerRule may_ask = {};  // for redirections, too
    bool TryResume = false;   // of a file: goes on where an earlier run ended
    bool is_packed = false;   // the server may pack it for the way, and then tells no length
    qint64 size_limit = 64 << 20;
    qint64 target_size = 0;      // the only right one; 0 is any
    QByteArray target_hash = {}; // SHA-1 in hexadecimal; empty is any
    mode_t permissions = 0;      // what a file has from the moment it takes its name; 0 is the usual

    // A server that is silent for longer counts as gone.
    std::chrono::milliseconds silence = std::chrono::seconds(15);
};

// Fetches one resource over HTTP or HTTPS, into memory or into a file.
//
// The file stands under its name once it is complete and checked. Until then, and after a failure, what came
// is in a file beside it, whose name ends in ".part".
class TFileDownloader : public QObject {
    Q_OBJECT

public:
    // Dropped, it ends its run without a word.
    explicit TFileDownloader(QNetworkAccessManager &network, QObject *parent = nullptr);
    ~TFileDownloader() override;

    // Once started, a run ends with OnDownloadEnd. One that can't start gives false, and StatusText tells
    // why; so does a call during another run, which goes on.
    bool DownloadToStream(const QUrl &link, const DownloadOptions &options = {});
    bool DownloadToFile(const QUrl &link, const QString &file, const DownloadOptions &options = {});
    bool CancelDownload(); // false when there is nothing left to fetch

    bool Downloading() const { return downloading_; }
    const QUrl &DownloadLink() const { return link_; }
    const QString &FileName() const { return file_name_; }

    // Of the last run.
    bool Success() const { return success_; }
    static constexpr int no_answer = 600;
    int StatusCode() const { return status_code_; } // HTTP's, or `no_answer`
    const QString &StatusText() const { return status_text_; }
    const QByteArray &ContentHash() const { return hash_; } // as target_hash, once it was compared with that
    const QByteArray &DataStream() const { return data_; }  // what DownloadToStream fetched

signals:
    // The length is that of the whole resource, -1 when the server doesn't tell it. The start is told again
    // when an earlier run's file turns out to be of no use.
    void OnDownloadStart(qint64 content_length);
    void OnDownloadProgress(qint64 content_length, qint64 received_size);
    void OnDownloadEnd(bool success);

private:
    bool start(const QUrl &link, const QString &file, const DownloadOptions &options);
    void begin(bool resume);
    void request(const QUrl &link);
    void send_request(const QUrl &link);
    void drop_reply();
    void take_head();
    void take_data();
    void take_reply_end();
    void check_content();
    void check_hash(const QByteArray &hash);
    void reject(const QString &reason);
    void end(bool success, const QString &text = {});

    QNetworkAccessManager &network_;
    QUrl link_;
    QString file_name_;
    DownloadOptions options_;
    bool downloading_ = false;
    bool success_ = false;
    int status_code_ = 0;
    QString status_text_;
    QByteArray hash_;

    QPointer<QNetworkReply> reply_;
    int redirects_left_ = 0;
    std::unique_ptr<TZemFileStream> part_; // none when the content stays in memory
    QByteArray data_;
    QByteArray overlap_; // the end of the old part, until the server has sent the same
    bool resumed_ = false;
    qint64 received_ = 0;
    qint64 content_length_ = -1;
};

// Asks for a length without fetching anything; `done` gets -1 when the server doesn't tell it.
void GetDownloadSize(QNetworkAccessManager &network, const QUrl &link,
                     const std::function<void(qint64 size)> &done);
