#include "engine/model/site_secrets.h"

#include "core/log/log.h"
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
    if (const TCredential login = asks_for_basic ? credential_for(address) : TCredential();
        login.credential_type == ECredentialType::ct_username_password) {
        const QByteArray text = (login.username + u':' + login.password).toUtf8().toBase64();
        lines += u"Authorization:Basic "_s + QLatin1StringView(text);
    }
    return lines;
}

TCredential SiteSecrets::credential_for(const QString &address) const
{
    TCredential credential = request.credential_for(address);
    if (!request.is_anonymous && !request.is_own_site(address) && find_credential)
        if (const TCredential known = find_credential(address); !known.friendly_name.isEmpty())
            credential = known;
    for (const auto secret : credential_secrets)
        if (QString &text = credential.*secret; !text.isEmpty())
            text = deciphered(text, decrypt, credential);
    return credential;
}
