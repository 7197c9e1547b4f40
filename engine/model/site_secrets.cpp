#include "engine/model/site_secrets.h"

#include "core/log/log.h"
#include "core/net/origin.h"
#include "core/net/site.h"
#include "engine/model/credential.h"
#include "engine/model/site_names.h"

#include <algorithm>

using namespace Qt::StringLiterals;

QStringList SiteSecrets::headers_for(const QString &address) const
{
    QStringList lines = secret_headers(request.headers_for(address));
    if (const TCredential login = asks_for_basic ? deciphered_credential_for(address, true) : TCredential();
        login.credential_type == ECredentialType::ct_username_password) {
        const QByteArray text = (login.username + u':' + login.password).toUtf8().toBase64();
        lines += u"Authorization:Basic "_s + QLatin1StringView(text);
    }
    return lines;
}

bool SiteSecrets::may_log_in(const QString &address) const
{
    const std::optional<Origin> server = origin_of(address);
    return is_same_server(server, origin_of(typed)) || (server && server->is_safe());
}

// First a login for that server: one that was typed, or that the settings have. Else what was typed or is
// known for the page or its list, and goes wherever they lead, like cookies. The settings may have either
// under another name of the site.
TCredential SiteSecrets::credential_for(const QString &address, bool is_server) const
{
    const auto find = [&](const QString &page) {
        return find_credential ? find_credential(page) : TCredential();
    };
    QList<TCredential> others;
    for (const TFullRequest *own : {&request, &list}) {
        if (!own->has_own_credential())
            continue;
        const bool is_login = is_for_any_host(own->credential);
        const bool may_go = !is_login || own->login_url.isEmpty() || may_log_in(address);
        if (own->is_anonymous || (may_go && own->is_own_site(address)))
            return own->credential;
        if (!is_login)
            others += own->credential;
    }
    const TCredential for_all = find({});
    for (const QString &page : {address, request.url, list.url}) {
        const bool is_there = page == address || is_same_server(origin_of(address), origin_of(page));
        QStringList places = QStringList{page} + (is_server ? QStringList() : other_addresses(page));
        // What is for this site, under whatever name, goes before what is for all.
        std::ranges::stable_partition(
            places, [&](const QString &place) { return !same_as(find(place), for_all, true); });
        for (const QString &place : std::as_const(places)) {
            const TCredential known = find(place);
            const bool is_login = is_for_any_host(known);
            if (is_login && is_there && (place == page || may_log_in(address)))
                return known;
            if (!is_login && !known.friendly_name.isEmpty()) {
                others += known;
                break; // what follows is for another name, or for all
            }
        }
    }
    return others.value(0, find(address));
}

TCredential SiteSecrets::deciphered_credential_for(const QString &address, bool is_server) const
{
    TCredential credential = credential_for(address, is_server);
    for (const auto secret : credential_secrets) {
        QString &text = credential.*secret;
        const std::optional<QString> plain = text.isEmpty() || !decrypt ? std::nullopt : decrypt(text);
        if (!plain && !text.isEmpty())
            log_event(LK_ERROR, u"A password of the credential \"%s\" can't be deciphered."_s,
                      credential.friendly_name);
        text = plain.value_or(QString());
    }
    return credential;
}

// Cookies are for the download's own site, and for another to which that has led if the user has given them
// for more than just any. A browser tells which of its own are "Strict", so with the others a link may do
// what it does there, wherever it leads; but those go only to a site that was typed.
CookieRule SiteSecrets::cookie_rule() const
{
    const auto site_at = [](const QString &page) {
        return QString::fromLatin1(QUrl::toAce(site_of(QUrl(page))));
    };
    const TCredential for_any = find_credential ? find_credential({}) : TCredential();
    QStringList meant;
    for (const QString &page : led_to + QStringList{request.url, list.url})
        if (const TCredential login = credential_for(page);
            uses_cookies(login) && (page == request.url || !same_as(login, for_any, true)))
            meant += all_names(site_at(page));
    const QStringList named{site_at(typed), real_name(site_at(typed))};
    return [=, are_for_all = uses_cookies(credential_for({}))](const QString &domain,
                                                               std::optional<bool> is_strict) {
        const auto is_one_of = [host = u'.' + domain](const QStringList &sites) {
            return std::ranges::any_of(
                sites, [&](const QString &site) { return !site.isEmpty() && host.endsWith(u'.' + site); });
        };
        if (!is_strict) // as in a file
            return is_one_of(meant);
        return (are_for_all || is_one_of(meant)) && (!*is_strict || is_one_of(named));
    };
}
