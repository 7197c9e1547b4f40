#pragma once

#include "core/settings/stored_types.h"

#include <QJsonObject>
#include <QStringList>

#include <functional>
#include <vector>

// What the engine does with a site's credential. Its secrets stay enciphered here.

inline constexpr QString TCredential::*credential_secrets[] = {
    &TCredential::password,    &TCredential::twofactor,      &TCredential::videopass,
    &TCredential::ap_password, &TCredential::client_cert_pw, &TCredential::netrc_command};

QString credential_type_text(ECredentialType type);             // "username_password", for stored files
ECredentialType credential_type_from_text(const QString &text); // ct_noauth for any other text

inline bool have_auth(const TCredential &credential)
{
    return credential.credential_type != ECredentialType::ct_noauth;
}

// It would open any site that asks for it. The others name their hosts themselves, or are for the medium,
// wherever that is.
bool is_for_any_host(const TCredential &credential);
bool uses_cookies(const TCredential &credential);

// The place of the credential with that name, whatever its capitals. Without one it is list.size().
qsizetype credential_index(const QList<TCredential> &list, const QString &name);

// Of the fields that its type uses; empty without authentication.
QString build_auth_hash(const TCredential &credential);
// Whether the fields that a type uses are equal.
bool same_for(const TCredential &a, const TCredential &b, ECredentialType type);
// Whether name, addresses, type and the fields of that type, or of all types, are equal.
bool same_as(const TCredential &a, const TCredential &b, bool all_types);

// As members among others. A secret that is not enciphered is left out.
void write_credential(QJsonObject &json, const TCredential &credential);
TCredential read_credential(const QJsonObject &json);

enum class EGPCheckResult : quint8 { missing_parameter, invalid_parameter, ok };
struct CredentialCheck {
    EGPCheckResult result = EGPCheckResult::ok;
    QString problem = {};                            // the first one, for the user
    std::vector<QString TCredential::*> fields = {}; // all to look at
};
// What a check needs from around it.
struct CredentialSurroundings {
    std::function<bool(const QString &path)> exists;
    std::function<bool(const QString &path)> is_netscape_cookies_file;
    std::function<bool(const QString &browser)> is_browser_available;
};
CredentialCheck verify(const TCredential &credential, const CredentialSurroundings &surroundings);

// For people, in their language and without secrets.
QString credential_summary(const TCredential &credential);
QStringList generate_report(const TCredential &credential);
