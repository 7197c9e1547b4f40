#pragma once

#include "core/log/log.h"
#include "core/net/file_downloader.h"
#include "core/os/machine/binary.h"
#include "core/time/progress.h"

struct JSONAnswer;

enum class EStarterState {
    starter_state_ready,
    starter_state_finding_local,
    starter_state_querying_update,
    starter_state_downloading_update, // and unpacking it
    starter_state_running_binary,
    starter_state_run_done,
    starter_state_failure // the log tells why
};

// Starts the program with which a user sends a report: finds it in the home folder, fetches a newer one if
// the service offers that, and watches it run. Where the service is off or of no help, the installed one will
// do.
//
// The tool outlives the starter. A receiver of its signals drops it with deleteLater().
class TZemRepStarter : public QObject {
    Q_OBJECT

public:
    // `service` is Services::report, and may be empty. `args` are for the tool.
    TZemRepStarter(QNetworkAccessManager &network, const QUrl &service, int product_id,
                   const QStringList &args, QObject *parent = nullptr);

    // The version wanted, which also names the tool's folder.
    const QString &min_version() const { return min_version_; }
    void set_min_version(const QString &version) { min_version_ = version; }

    bool start();  // when it is ready, or after a failure
    bool cancel(); // the download, which ends as a failure; false when there is none
    bool reset();  // makes it ready again, once the tool was started or could not be

    EStarterState state() const { return state_; }
    TaskProgress progress() const; // of the download, in bytes; the total may be 0

    int product_id() const { return product_id_; }
    const QUrl &update_url() const { return update_url_; }
    const QUrl &download_link() const { return download_link_; }
    // Of the tool that the last search found; all empty without one.
    QString local_path() const;
    const QString &local_hash() const { return local_hash_; }
    QStringList build_command_line() const;

    const ObjectLog &log() const { return log_; }

signals:
    void OnZEMReportStarterStateChange(EStarterState new_state);
    void progress_begin();
    void progress_end();

private:
    QString tool_subfolder() const;
    QString tool_folder() const;
    QString local_version() const;
    void set_state(EStarterState state);
    void fail(const TLogEvent &reason);

    void find_tool(void (TZemRepStarter::*next)());
    void update_unless_running();
    void query_service();
    void take_answer(const JSONAnswer &answer);
    void download(const QJsonObject &latest);
    void take_download(bool success);
    void run_tool();
    bool attach_to_running_tool();
    void attach(TRunWait &process);

    QNetworkAccessManager &network_;
    const QUrl update_url_;
    const int product_id_;
    const QStringList args_;
    QString min_version_;
    const ObjectLog log_;

    EStarterState state_ = EStarterState::starter_state_ready;
    std::unique_ptr<TBinary> tool_;
    QString local_hash_;
    TFileDownloader downloader_;
    QUrl download_link_;
    qint64 download_size_ = 0;
    qint64 received_size_ = 0;
    QMetaObject::Connection tool_end_;
};
