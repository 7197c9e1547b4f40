#pragma once

#include "core/log/log_event.h"
#include "update/bundle/update_types.h"
#include "update/installer/install_item.h"
#include "update/online/post_params.h"

struct TAvailableVersion {
    QString category = {};
    QString name = {};
    QString version = {};
    QString version_flavor = {};
    QString download_link = {};
    QString release_notes = {};
    bool requires_elevation = false;
};

// What the service has answered to a search.
struct UpdateOffer {
    EOnlineBundleStatus status = EOnlineBundleStatus::obs_net_error; // or up to date, or available
    EUpdateFlavors flavors = {};
    TAvailableVersion product = {};
    QList<TInstallItem> components = {}; // the first stands for the product
    QList<TLogEvent> remarks = {};       // for the log
};

// Of values that the service has signed. `session` is the cookie that it wants to see with the downloads.
UpdateOffer read_offer(const TpostParams &answer, const QString &session);

// Whether a script or a target's folder takes an administrator. It tries the folders, so it is for a worker.
bool needs_elevation(const QList<TInstallItem> &components);

// Why these can't be installed; nothing if they can.
std::optional<TLogEvent> refusal_of(const QList<TInstallItem> &components);

qint64 download_size(const QList<TInstallItem> &components);
QString release_notes(const QList<TInstallItem> &components); // HTML; empty without any
