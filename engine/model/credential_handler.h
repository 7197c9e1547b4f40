#pragma once

#include "core/settings/stored_types.h"

// A credential and whom it is for. Its pattern has to fit the address, and to spell out the name of the site:
// ".*" may stand for any host below it, but for no part of that name. "site" is for site.com and site.org.
struct TCredentialHandler {
    int index = 0; // in the list of credentials
    bool is_new = false;
    TCredential credential = {};
    QString error_text = {}; // what is wrong with the pattern

    explicit TCredentialHandler(const TCredential &from = {});

    bool regex_is_valid() const { return error_text.isEmpty(); }
    bool is_for_any_site() const;
    bool matches(const QString &address) const;
    // Also where a page has led us there, and not the user. A login follows only over https and to the usual
    // port, unless the pattern names another scheme or port.
    bool may_follow(const QString &address) const;

private:
    bool spells(const QString &name, const QString &before, const QString &behind) const;

    QString pattern_;
};
