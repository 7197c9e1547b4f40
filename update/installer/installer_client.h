#pragma once

#include "core/os/ipc/pipe.h"
#include "core/os/ipc/remote_operation.h"
#include "core/os/machine/binary.h"
#include "update/installer/installer_message.h"

#include <QTemporaryDir>
#include <QVersionNumber>

// Has "zem_install_engine" do what takes an administrator. That program stands beside ours, if whoever hands
// Fetchora out has one, and serves all requests under one password.
//
// Requests go out one after the other. Each calls its function once, perhaps at once, unless the client is
// gone by then.
class TInstallerClient : public QObject {
public:
    using Done = std::function<void(bool success)>;
    // The installer goes on with the work by itself; the id names it for get_remote_op.
    using Started = std::function<void(EOperation_result result, const QString &id)>;

    TInstallerClient();
    ~TInstallerClient() override; // asks the installer to end

    void start_installer(const Done &done); // takes as long as the question for the password
    void connect_installer(const Done &done);
    void shutdown_installer(const Done &done);
    bool disconnect_installer() { return pipe_.disconnect(); }
    bool installer_connected() const { return pipe_.find_server() && pipe_.connected(); }
    void set_installer_connected(bool wanted, const Done &done);
    void withdraw_start(); // closes the question for the password, if that is still open

    const TBinary *have_installer_binary() const { return binary_.available() ? &binary_ : nullptr; }
    const QString &start_problem() const { return start_problem_; } // after a failed start or connection

    void get_version(const std::function<void(const QVersionNumber &)> &done); // a null one on failure
    void check_version(const Done &done);

    void copy_file(const QString &source_path, const QString &dest_path, bool shell_copy,
                   const Started &done);
    void move_file(const QString &source_path, const QString &dest_path, const Started &done);
    void delete_file(const QString &source_path, const Started &done);
    void execute(const QString &command_line, const QString &application_name,
                 const QString &current_directory, const Started &done);
    void download(const QString &url, const QString &target_path, bool can_resume,
                  const QList<TRemoteParameter> &extra_header, const Started &done);
    void install(const QList<TInstallItem> &components, const Started &done);
    void install_certificate(const QString &cert_filepath, const QString &cert_cname, const QString &store,
                             const Started &done);
    void remove_certificate(const QString &cert_filepath, const QString &store, const Started &done);
    // Runs `installer_path` once the program at `exe_path` has ended, or was killed after that time.
    void launch_update(const QString &installer_path, const QString &exe_path,
                       const QString &installer_params, std::chrono::milliseconds kill_timeout,
                       const Done &done);

    void set_var(const QString &name, const QString &value, const Done &done);
    void get_var(const QString &name, const std::function<void(const std::optional<QString> &)> &done);

    // A mirror that refreshes itself through this client and passes its wishes on; nothing on failure.
    void get_remote_op(const QString &id, const std::function<void(std::unique_ptr<TRemoteOperation>)> &done);

private:
    // A failed exchange is told as a reply too: opres_disconnected, or opres_invalid_data.
    using Replied = std::function<void(const TInstallerMessage &reply)>;
    struct Request {
        TInstallerMessage message;
        Replied done;
    };

    void launch();
    void end_start(const QString &problem);
    void exchange(const TInstallerMessage &message, const Replied &done);
    void start_operation(const TInstallerMessage &message, const Started &done);
    void send_next();
    void take_reply(const std::optional<QByteArray> &bytes);

    // Closed to other users, who would else be able to give orders to root.
    const QTemporaryDir socket_dir_;
    TBinary binary_;
    QPointer<TRunWait> process_;
    QTimer look_for_server_;
    QList<Done> waiting_for_start_;
    QString start_problem_;
    QList<Request> requests_; // the first is under way
    TPipeClient pipe_;
};
