#pragma once

#include "core/log/log_event.h"
#include "core/net/file_downloader.h"
#include "update/installer/install_item.h"

// Fetches a component's file. It takes the place of the old one by one rename, and only with the size and the
// hash that the service has signed.
class ComponentDownload : public QObject {
    Q_OBJECT

public:
    explicit ComponentDownload(QNetworkAccessManager &network);

    // `ended` follows, perhaps at once.
    void start(const TInstallItem &component, const QString &session, std::chrono::milliseconds silence);
    void cancel() { downloader_.CancelDownload(); }

signals:
    void progress(qint64 received, qint64 size); // the size is 0 while nobody has told it
    void ended(const std::optional<TLogEvent> &failure);

private:
    void take_length(qint64 length);
    void take_end(bool success);
    TLogEvent failure() const;
    QString part() const;
    bool has_exact_size() const { return component_.file_size > 0 && !component_.approx_size; }

    TInstallItem component_;
    qint64 received_ = 0;
    std::optional<qint64> wrong_length_;
    TFileDownloader downloader_;
};
