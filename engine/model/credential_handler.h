#pragma once

#include "core/settings/stored_types.h"

#include <QRegularExpression>

// A credential and whom it is for. Its pattern has to fit the address, and the host by whole names:
// "site.com" fits www.site.com, and "site" any site of that name, but ".*site.com.*" neither notsite.com nor
// site.com.example.
struct TCredentialHandler {
    int index = 0; // in the list of credentials
    bool is_new = false;
    TCredential credential = {};
    QString error_text = {}; // what is wrong with the pattern

    explicit TCredentialHandler(const TCredential &from = {});

    bool regex_is_valid() const { return error_text.isEmpty(); }
    bool matches(const QString &address) const;
    // Also where a page has led us there, and not the user. A login follows only over https and to the usual
    // port, unless the pattern names another scheme or port.
    bool may_follow(const QString &address) const;

private:
    bool names(const QString &host, const QString &port) const; // ":8080"

    QRegularExpression address_;
    QRegularExpression server_;
};
