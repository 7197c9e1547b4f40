#pragma once

#include "core/log/log.h"
#include "update/bundle/update_host.h"
#include "update/installer/installer_client.h"

// Runs a component's script, one action after the other. Beside the standard actions it knows these, whose
// parameters end at a "-":
//
//     install PROGRAM ARGUMENTS          runs it as administrator, then removes the component's file
//     sfx PROGRAM ARGUMENTS              the same as the user
//     install_full, installer            installs the file as a package, once we have ended
//     auto_update [PROGRAM ARGUMENTS]    has the installer run it, once we have ended
//     clean PATHS                        removes files; names may hold * and ?
//     untar [FOLDER]                     unpacks the file, beside itself unless told otherwise
//     txapply                            applies the file as a language pack
//
// $(target_path) stands for the component's file, and $(target_dir) for its folder with the last "/".
class InstallScript : public QObject {
public:
    using Done = std::function<void(bool success)>;

    InstallScript(UpdateHost &host, TInstallerClient &installer, const ObjectLog &log);

    // One at a time. Stops at the first action that fails. `done` is called once, perhaps at once.
    void run(const QString &script, const TInstallItem &component, const Done &done);
    // Whether a script has handed something over that waits for the program's end.
    bool wants_shutdown() const { return wants_shutdown_; }

private:
    void go_on(bool success);
    QStringList take_parameters();
    QString with_macros(const QString &word) const;
    QString path_of(const QString &word) const;
    TRunWait *started(TRunWait *run, const QString &what);

    void install() { run_program(true); }
    void sfx() { run_program(false); }
    void run_program(bool elevated);
    void install_package();
    void auto_update();
    void clean();
    void untar();
    void apply_translation();

    UpdateHost &host_;
    TInstallerClient &installer_;
    const ObjectLog log_;
    const Done next_; // go_on, for whoever may outlive this

    TInstallItem component_;
    QStringList words_; // those still to come
    Done done_;
    bool wants_shutdown_ = false;
};
