#pragma once

#include "engine/model/credential_handler.h"

#include <QList>

// The user's credentials, each for the addresses that match its pattern.
class CredentialList {
public:
    struct Match {
        TCredential credential = {};
        bool is_users_own = false; // else the cookies of the default browser, if there is one
    };
    // The first that fits, or without an address, the first for any site. Where none does, it is the given
    // one, mostly empty. `typed` is the address that the user has given us: its server is meant, also by
    // http.
    Match match_credential(const QString &address, const QString &typed = {},
                           const TCredential &otherwise = {}) const;

    const QList<TCredentialHandler> &credential_handlers() const { return handlers_; }
    // Credentials are known by their name. False where that name is there and stays as it is.
    bool add_credential(const TCredential &credential, bool update_existing);
    bool update_credential_handler(const TCredentialHandler &handler); // by its index; a new one is added

    void set_cookie_from_browser(const QString &browser) { default_browser_ = browser; }

private:
    QList<TCredentialHandler> handlers_;
    QString default_browser_;
};
