#pragma once

#include "core/log/log.h"
#include "core/net/services.h"
#include "core/settings/stored_types.h"
#include "update/bundle/search_request.h"
#include "update/bundle/update_offer.h"
#include "update/bundle/update_run.h"
#include "update/online/post_request.h"

#include <QDeadlineTimer>
#include <QNetworkAccessManager>

class TInstallerClient;

// Asks the update service for a newer program, newer engines and language packs, and installs them.
//
//     ready -> checking -> ignored | net error | up to date | available
//     available -> preupdating -> downloading -> postupdating -> success | failed | shutdown
class TOnlineBundle : public QObject {
    Q_OBJECT

public:
    // A server that is silent for longer than `patience` counts as gone.
    TOnlineBundle(const Services &services, UpdateHost &host,
                  std::chrono::milliseconds patience = std::chrono::seconds(15));
    ~TOnlineBundle() override;

    // Without an address and a key every check is skipped.
    bool has_service() const;

    void set_update_rule(TAutoUpdateRules rule) { rule_ = rule; }
    // The program can't work as it is: the automatic check is due whatever the rule.
    void set_mandatory(bool mandatory) { is_mandatory_ = mandatory; }
    void set_version_map(TVersionSet versions) { search_.version_map = versions; }
    void set_target_directory(const QString &folder) { search_.target_directory = folder; }
    void set_include_langs(bool include) { include_langs_ = include; }

    // From the status ready or ignored. False when it is clear at once that nothing is asked; but true for
    // a language or engine pack that was asked for a moment ago.
    bool start_check_update_avail(EUpdateCheckFlavor flavor);
    EUpdateCheckFlavor check_flavor() const { return search_.flavor; }
    // Whether what the last check finds is installed without a start_update.
    bool installs_by_itself() const;

    bool start_update(); // false unless one is available
    // A check ends as ready, an installation as failed.
    void cancel();
    // Forgets how the last check or installation ended, without a signal. False while one is under way.
    bool reset();
    void delete_local(); // the record of the last check

    EOnlineBundleStatus Status() const { return status_; }
    EUpdateFlavors update_flavors() const { return offer_.flavors; }
    std::optional<TAvailableVersion> have_update() const;
    QString have_release_notes() const { return release_notes(offer_.components); }
    qsizetype file_count() const { return offer_.components.size() - 1; }
    UpdateProgress progress() const { return run_ ? run_->progress() : UpdateProgress(); }
    QString log_generate_report(bool html) const { return log_.log_generate_report(html); }

signals:
    void status_changed(EOnlineBundleStatus status);
    void server_asked(); // once it is known what to tell it of this computer

private:
    bool is_due(const Installed *installed) const;
    bool may_search();
    void send(const Installed &installed);
    void take_answer(ENetRequestStatus outcome);
    void end_check();
    void take_phase(EOnlineBundleStatus phase);
    void set_status(EOnlineBundleStatus status);

    UpdateHost &host_;
    const std::chrono::milliseconds patience_;
    ObjectLog all_log_;
    ObjectLog log_; // of the present search and what follows from it
    QNetworkAccessManager network_;
    TInternetPostRequest request_;

    TAutoUpdateRules rule_ = TAutoUpdateRules::UpdateRule_EachStart;
    bool is_mandatory_ = false;
    bool include_langs_ = false;
    Search search_;
    int search_count_ = 0;

    EOnlineBundleStatus status_ = EOnlineBundleStatus::obs_ready;
    std::unique_ptr<QObject> check_; // what a check has set going is called back only while this lives
    Installed installed_;
    QDeadlineTimer next_search_; // not before; expired until the service has answered one
    bool has_checked_ = false;
    UpdateOffer offer_;

    std::unique_ptr<TInstallerClient> installer_; // from the first installation on
    std::unique_ptr<UpdateRun> run_;
};
