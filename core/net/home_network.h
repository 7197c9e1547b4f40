#pragma once

#include <QHostAddress>
#include <QSet>

#include <functional>

class QUrl;

// This machine and the devices around it, however the host is written.
bool is_at_home(const QHostAddress &address);
bool is_at_home(const QString &host);

// Which servers may be asked, by their address and by where its name leads, if that is known yet. Where only
// a proxy will know, that is a null address. Empty is all.
using ServerRule = std::function<bool(const QUrl &url, const QList<QHostAddress> &servers)>;

// Like a browser's: a page of the Internet leads nobody into the home network, but for its own server if the
// browser has found that there.
ServerRule rule_for_page(const QUrl &page, bool is_from_home);
// One that the browser got at home may lead there, whatever its name. Where that leads elsewhere by now,
// anybody may answer. So the rule puts those of its `hosts` into `moved` that it finds outside, and with one
// there the page is of the Internet.
ServerRule rule_for_home_page(const QUrl &page, const QSet<QString> &hosts, QSet<QString> &moved);
constexpr QLatin1StringView leads_home("A page of the Internet may not lead into the home network");

// Looks where the name leads, unless a proxy does that. Without a rule the answer comes at once, else later.
void ask_leave(const ServerRule &rule, const QUrl &url, QObject *asking,
               const std::function<void(bool may_ask)> &answer);
