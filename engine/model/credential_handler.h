#pragma once

#include "core/settings/stored_types.h"

#include <QRegularExpression>

// A credential with the compiled pattern of the addresses that it is for.
struct TCredentialHandler {
    int index = 0; // in the list of credentials
    bool is_new = false;
    TCredential credential = {};
    QRegularExpression regex = {};
    QString error_text = {}; // what is wrong with the pattern

    explicit TCredentialHandler(const TCredential &from = {});

    // The credential keeps its own pattern. False for a pattern that makes no sense.
    bool update_regex(const QString &pattern);
    bool regex_is_valid() const { return error_text.isEmpty(); }
    bool matches(const QString &address) const; // only where the pattern fits the host itself
    // Also where a page has led us there, and not the user. A login follows only over https and to the usual
    // port, unless the pattern names another scheme or port.
    bool may_follow(const QString &address) const;
};
