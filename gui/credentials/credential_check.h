#pragma once

#include "engine/model/credential.h"
#include "gui/controls/severity.h"

#include <vector>

enum class ECrendential_Editor_Mode : quint8 {
    new_global_credential, // for the addresses that match a pattern
    existing_global_credential,
    item_credential // for one download
};

struct CredentialEdit {
    ECrendential_Editor_Mode mode = ECrendential_Editor_Mode::item_credential;
    TCredential original = {};
    TCredential edited = {};
    QStringList other_names = {}; // of the credentials in the same list
};

// What there is to say of a credential while the user edits it.
struct CredentialVerdict {
    EGPCheckResult result = EGPCheckResult::ok;
    Severity severity = Severity::good;
    QString comment = {};
    bool is_changed = false;
    bool mends_setting = false; // only a password differs from the settings' own credential
    struct Mark {
        QString TCredential::*field;
        Severity severity;
    };
    std::vector<Mark> marks = {}; // the fields to look at

    bool can_apply() const { return result == EGPCheckResult::ok && is_changed; }
};
CredentialVerdict check_credential(const CredentialEdit &edit, const CredentialSurroundings &surroundings);
