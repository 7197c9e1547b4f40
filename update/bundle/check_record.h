#pragma once

#include "core/settings/stored_types.h"
#include "update/bundle/search_request.h"

// What is remembered of the last check that the service answered.
struct CheckRecord {
    QDateTime timestamp = {};
    QDateTime signed_at = {}; // by the service's clock
    EOnlineBundleStatus status = EOnlineBundleStatus::obs_ready;
    QString exe_hash = {};
    QString download_engine = {}; // versions
    QString conversion_engine = {};
};

QString state_file_path();
CheckRecord read_check_record(); // an empty one, after which a check is due, where it can't be read
bool store_check_response(EOnlineBundleStatus status, EUpdateFlavors flavors, const Installed &installed,
                          const QDateTime &signed_at);
// Whether an answer was signed before the last one that was accepted.
bool is_out_of_date(const QDateTime &signed_at, const CheckRecord &last, const QDateTime &now);

// Whether the rule asks for a check at the start. Without `installed`: whether it might.
bool must_check_update(TAutoUpdateRules rule, const CheckRecord &last, const QDateTime &now,
                       const Installed *installed);
