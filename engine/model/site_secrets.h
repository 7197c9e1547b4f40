#pragma once

#include "core/net/home_network.h"
#include "engine/model/progress_bloc.h"

#include <functional>

// Whether a run takes the cookies of a host along, or with a dot before it also of those below. Of those that
// their site has made "Strict", it may take fewer; a cookies file doesn't tell which these are.
using CookieRule = std::function<bool(const QString &domain, std::optional<bool> is_strict)>;

// What a download knows that not everybody may learn. Whoever fetches something for it asks here, because a
// secret goes where the browser sent it or the user meant it, and nowhere else.
struct SiteSecrets {
    TFullRequest request = {};
    TFullRequest list = {};  // that the download is a title of, if any
    QString typed = {};      // the address that the user has typed; empty where a page may have written it
    QStringList led_to = {}; // pages that the download's own has led to, the latest at the end
    bool asks_for_basic = false; // sites want a login as HTTP itself has it
    // What the settings have for an address, or where that is empty, for any site.
    std::function<TCredential(const QString &address)> find_credential = {};
    TextCipher decrypt = {};
    ServerRule may_ask = {}; // for everything that the page leads to

    // Where others can read along, a login goes only to a server whose address the user has typed.
    bool may_log_in(const QString &address) const;
    // Lines for that server alone, beside the harmless ones that everybody gets.
    QStringList headers_for(const QString &address) const;
    // With what to log in to a page there, which may be that of a player which another site embeds.
    // A server that asks for a login itself gets only its own, whatever site yt-dlp takes its pages for.
    TCredential credential_for(const QString &address, bool is_server = false) const;
    TCredential deciphered_credential_for(const QString &address, bool is_server = false) const;
    // What a run gets of a browser's cookies, or of a file that may have those of any site.
    CookieRule cookie_rule() const;
};
