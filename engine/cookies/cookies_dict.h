#pragma once

#include "engine/cookies/cookie.h"
#include "engine/model/site_secrets.h"

#include <QJsonArray>
#include <QMap>
#include <QObject>

#include <optional>
#include <tuple>

// How asking a browser for its cookies went.
struct TCookieStats {
    bool browser_started = false; // for this
    bool browser_running = false; // before, and still
    bool debug_connected = false;
    int total = 0; // cookies told
    int nb_session = 0;
    int nb_added = 0;
    int nb_updated = 0;
    int nb_ignored = 0; // known already
};

enum class ECookieDictState { cookiedict_idle, cookiedict_available, cookiedict_unavailable };

// The cookies of this user's browsers. They stay in memory.
class TCookiesDict : public QObject {
    Q_OBJECT

public:
    // All that a browser has now; what it told before counts no more. Gives the number of those that are new
    // or have changed.
    int import_cookies(const QJsonArray &cookies, const QString &browser, TCookieStats &stats);
    ECookieDictState state() const { return state_; } // idle until an import brings a cookie

    // Kept for callers: no file is read or written there.
    const QString &cache_path() const { return cache_path_; }
    void set_cache_path(const QString &path) { cache_path_ = path; }

    // What a page gets, by that rule if there is one; without a page, all that hold.
    QList<TcookieRec> cookies_for(const QUrl &url, const CookieRule &rule = {}) const;

    // The same as the text of a Netscape cookies file; nothing while there are no cookies at all. Its place
    // is a file that nobody else can read and that goes with its use.
    std::optional<QByteArray> build_netscape_cookies(const QUrl &url = {}, const CookieRule &rule = {}) const;

    QJsonArray cookies_json() const; // those that have a value

signals:
    void OnDictStateChanged(ECookieDictState previous); // also for each later import that brings news

private:
    ECookieDictState state_ = ECookieDictState::cookiedict_idle;
    QString cache_path_;

    using Key = std::tuple<QString, QString, QString>; // domain, path and name make a cookie what it is
    QMap<Key, TcookieRec> cookies_;
};
