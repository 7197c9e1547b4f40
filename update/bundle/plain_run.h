#pragma once

#include "update/bundle/component_download.h"
#include "update/bundle/install_actions.h"
#include "update/bundle/update_run.h"

// Installs with the user's own rights: all scripts that prepare, all downloads, and then the closing scripts
// from the last component to the first.
class PlainRun : public UpdateRun {
public:
    struct Means {
        UpdateHost &host;
        TInstallerClient &installer;
        QNetworkAccessManager &network;
        std::chrono::milliseconds silence; // after which a server counts as gone
    };

    PlainRun(const QList<TInstallItem> &components, const Means &means, const ObjectLog &log,
             const Report &report);

    void start() override { prepare(0); }
    void cancel() override;

private:
    void prepare(qsizetype index);
    void download(qsizetype index);
    void take_progress(qint64 received, qint64 size);
    void take_download(const std::optional<TLogEvent> &failure);
    void end_downloads(bool success);
    void complete(qsizetype index);
    void end(bool success);

    QList<TInstallItem> components_;
    const std::chrono::milliseconds silence_;
    const ObjectLog log_;
    const Report report_;
    InstallScript script_;
    ComponentDownload download_;
    qint64 downloaded_so_far_ = 0; // of the files that are whole
    bool has_all_files_ = false;
    bool is_cancelled_ = false;
};
