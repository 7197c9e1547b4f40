#pragma once

#include "gui/credentials/credential_check.h"

// What there is to say of the fields of a new download.
struct FieldCheck {
    EGPCheckResult result = EGPCheckResult::ok;
    Severity severity = Severity::good;
    QString hint = {};
};
FieldCheck check_source(const QString &text);
FieldCheck check_target_folder(const QString &text);
FieldCheck check_final_name(const QString &text);
