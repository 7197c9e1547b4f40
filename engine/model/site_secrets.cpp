#include "engine/model/site_secrets.h"

#include "core/log/log.h"
#include "core/net/origin.h"
#include "engine/model/credential.h"

using namespace Qt::StringLiterals;

namespace {

QString deciphered(const QString &text, const TextCipher &decrypt, const TCredential &credential)
{
    const std::optional<QString> plain = decrypt ? decrypt(text) : std::nullopt;
    if (!plain)
        log_event(LK_ERROR, u"A password of the credential \"%s\" can't be deciphered."_s,
                  credential.friendly_name);
    return plain.value_or(QString());
}

} // namespace

QStringList SiteSecrets::headers_for(const QString &address) const
{
    QStringList lines = secret_headers(request.headers_for(address));
    if (const TCredential login = asks_for_basic ? deciphered_credential_for(address) : TCredential();
        login.credential_type == ECredentialType::ct_username_password) {
        const QByteArray text = (login.username + u':' + login.password).toUtf8().toBase64();
        lines += u"Authorization:Basic "_s + QLatin1StringView(text);
    }
    return lines;
}

bool SiteSecrets::may_log_in(const QString &address) const
{
    const std::optional<Origin> server = origin_of(address);
    const TFullRequest &first = list.url.isEmpty() ? request : list;
    const bool is_typed = first.origin == request_origin_user && is_same_server(server, origin_of(first.url));
    return is_typed || (server && server->is_safe());
}

// First what was typed for that server, then what the settings have for it, then what is for the page or its
// list: that goes to their whole server, and some, like cookies, wherever they lead.
TCredential SiteSecrets::credential_for(const QString &address) const
{
    const auto find = [&](const QString &page) {
        return find_credential ? find_credential(page) : TCredential();
    };
    QList<TCredential> others;
    for (const TFullRequest &typed : {request, list}) {
        if (!typed.has_own_credential())
            continue;
        const TCredential &credential = typed.credential;
        if (typed.is_anonymous ||
            (typed.is_own_site(address) && (!is_for_any_host(credential) || may_log_in(address))))
            return credential;
        others += credential;
    }
    const TCredential found = find(address);
    if (!found.friendly_name.isEmpty())
        return found;
    others.removeIf(&is_for_any_host);
    for (const TFullRequest &page : {request, list})
        if (const TCredential known = find(page.url);
            !known.friendly_name.isEmpty() &&
            (!is_for_any_host(known) || is_same_server(origin_of(address), origin_of(page.url))))
            others += known;
    return others.value(0, found);
}

TCredential SiteSecrets::deciphered_credential_for(const QString &address) const
{
    TCredential credential = credential_for(address);
    for (const auto secret : credential_secrets)
        if (QString &text = credential.*secret; !text.isEmpty())
            text = deciphered(text, decrypt, credential);
    return credential;
}
