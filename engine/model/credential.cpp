#include "engine/model/credential.h"

#include "core/crypto/cipher.h"
#include "core/crypto/sha1.h"
#include "core/locale/translation.h"
#include "core/types/enum_names.h"
#include "core/types/enum_set.h"
#include "core/types/plain_json.h"

#include <QDir>

#include <algorithm>
#include <array>
#include <span>

using namespace Qt::StringLiterals;

namespace {

struct Field {
    enum Kind : quint8 { Shown, ShownIfSet, Hidden, HiddenIfSet };

    QString TCredential::*value = nullptr;
    const char *report = nullptr; // a format, or the name of a secret
    Kind kind = Shown;
};

struct CredentialType {
    QLatin1StringView text;
    const char *report;
    std::array<Field, 3> all_fields;

    std::span<const Field> fields() const
    {
        const auto *end = std::ranges::find(all_fields, nullptr, &Field::value);
        return {all_fields.begin(), end};
    }
};

// In the order of the enumeration.
constexpr CredentialType types[] = {
    {"none"_L1, translatable("Authentication type: no authentication"), {}},
    {"cookies_from_browser"_L1,
     translatable("Authentication type: Cookies from browser"),
     {{{&TCredential::cookies_browser, translatable("Browser id: %s")},
       {&TCredential::browser_data_dir, translatable("Browser data dir: %s")}}}},
    {"cookies_from_file"_L1,
     translatable("Authentication type: Cookies from file"),
     {{{&TCredential::cookies_file, translatable("Path to cookies file: %s")}}}},
    {"video_password"_L1,
     translatable("Authentication type: Video password"),
     {{{&TCredential::videopass, translatable("Password"), Field::Hidden}}}},
    {"username_password"_L1,
     translatable("Authentication type: Username and password"),
     {{{&TCredential::username, translatable("User name: %s")},
       {&TCredential::password, translatable("Password"), Field::Hidden}}}},
    {"client_certificate"_L1,
     translatable("Authentication type: Client certificate"),
     {{{&TCredential::client_cert_pem, translatable("Certificate file path: %s")},
       {&TCredential::client_cert_pk, translatable("Private key file path: %s"), Field::ShownIfSet},
       {&TCredential::client_cert_pw, translatable("Private key password"), Field::HiddenIfSet}}}},
    {"two_factor"_L1,
     translatable("Authentication type: 2 factor authentication / One Time Password"),
     {{{&TCredential::twofactor, translatable("2FA/OTP Token"), Field::Hidden}}}},
    {"ap_mso"_L1,
     translatable("Authentication type: Multiple System Operator"),
     {{{&TCredential::ap_mso, translatable("Operator id: %s")},
       {&TCredential::ap_username, translatable("Username: %s")},
       {&TCredential::ap_password, translatable("Password"), Field::Hidden}}}},
    {"netrc"_L1,
     translatable("Authentication type: NetRC"),
     {{{&TCredential::netrc_location, translatable("NetRC location: %s")},
       {&TCredential::netrc_command, translatable("NetRC command"), Field::HiddenIfSet}}}},
};
static_assert(std::size(types) == enum_size<ECredentialType>);

const CredentialType *find_type(ECredentialType type)
{
    return std::size_t(type) < std::size(types) ? &types[std::size_t(type)] : nullptr;
}

} // namespace

QString credential_type_text(ECredentialType type)
{
    const CredentialType *known = find_type(type);
    return known ? known->text : types[0].text;
}

ECredentialType credential_type_from_text(const QString &text)
{
    const auto *found = std::ranges::find(types, text.trimmed().toLower(), &CredentialType::text);
    return found == std::end(types) ? ECredentialType::ct_noauth : ECredentialType(found - types);
}

bool is_for_any_host(const TCredential &credential)
{
    using enum ECredentialType;
    constexpr EnumSet logins{ct_username_password, ct_twofactor, ct_client_certificate};
    return logins.contains(credential.credential_type);
}

bool uses_cookies(const TCredential &credential)
{
    return credential.credential_type == ECredentialType::ct_cookies_from_browser ||
           credential.credential_type == ECredentialType::ct_cookies_from_file;
}

qsizetype credential_index(const QList<TCredential> &list, const QString &name)
{
    const auto found = std::ranges::find_if(list, [&](const TCredential &credential) {
        return credential.friendly_name.compare(name, Qt::CaseInsensitive) == 0;
    });
    return found - list.begin();
}

QString build_auth_hash(const TCredential &credential)
{
    const CredentialType *type = find_type(credential.credential_type);
    if (!type || type->fields().empty())
        return {};
    QString text;
    for (const Field &field : type->fields())
        text += credential.*field.value;
    return sha1_text_hex(text);
}

bool same_for(const TCredential &a, const TCredential &b, ECredentialType type)
{
    const CredentialType *known = find_type(type);
    return known && std::ranges::all_of(known->fields(),
                                        [&](const Field &field) { return a.*field.value == b.*field.value; });
}

bool same_as(const TCredential &a, const TCredential &b, bool all_types)
{
    if (a.match_string != b.match_string || a.friendly_name != b.friendly_name ||
        a.credential_type != b.credential_type)
        return false;
    if (!all_types)
        return same_for(a, b, a.credential_type);
    return std::ranges::all_of(
        types, [&](const CredentialType &type) { return same_for(a, b, ECredentialType(&type - types)); });
}

void write_credential(QJsonObject &json, const TCredential &credential)
{
    TCredential stored = credential;
    for (QString TCredential::*secret : credential_secrets)
        if (!TTwoFishCryptoEngine::can_decrypt(stored.*secret))
            (stored.*secret).clear();
    write_fields(json, stored);
    json["credential_type"_L1] = credential_type_text(credential.credential_type);
}

TCredential read_credential(const QJsonObject &json)
{
    TCredential credential;
    read_fields(json, credential);
    credential.credential_type = credential_type_from_text(json["credential_type"_L1].toString());
    return credential;
}

CredentialCheck verify(const TCredential &credential, const CredentialSurroundings &surroundings)
{
    using enum ECredentialType;
    using enum EGPCheckResult;
    CredentialCheck check;
    const auto refuse = [&](EGPCheckResult result, QString TCredential::*field, const QString &problem) {
        if (check.result == ok)
            check = {result, problem};
        check.fields.push_back(field);
    };
    const auto need = [&](QString TCredential::*field, const QString &problem) {
        if ((credential.*field).isEmpty())
            refuse(missing_parameter, field, problem);
    };
    const auto expect = [&](const std::function<bool(const QString &)> &is_fine, QString TCredential::*field,
                            const QString &problem) {
        const bool is_refused = std::ranges::find(check.fields, field) != check.fields.end();
        if (!(credential.*field).isEmpty() && !is_refused && !is_fine(credential.*field))
            refuse(invalid_parameter, field, problem);
    };
    switch (credential.credential_type) {
    case ct_noauth:
        return check;
    case ct_cookies_from_browser:
        need(&TCredential::cookies_browser, translate(u"Select an available browser in the list."_s));
        expect(surroundings.is_browser_available, &TCredential::cookies_browser,
               translate(u"This browser is not available."_s));
        return check;
    case ct_cookies_from_file:
        need(&TCredential::cookies_file, translate(u"Path to cookies file required."_s));
        expect(surroundings.exists, &TCredential::cookies_file, translate(u"Cookies file not found."_s));
        expect(surroundings.is_netscape_cookies_file, &TCredential::cookies_file,
               translate(u"File doesn't contains cookies or in not in Netscape format."_s));
        return check;
    case ct_videopass:
        need(&TCredential::videopass, translate(u"Password for video is required."_s));
        return check;
    case ct_username_password:
        for (const auto field : {&TCredential::username, &TCredential::password})
            need(field, translate(u"Username and password are required."_s));
        return check;
    case ct_client_certificate:
        need(&TCredential::client_cert_pem, translate(u"Path to client certificate is required."_s));
        expect(surroundings.exists, &TCredential::client_cert_pem,
               translate(u"Certificate file not found."_s));
        expect(surroundings.exists, &TCredential::client_cert_pk,
               translate(u"Private key file not found."_s));
        return check;
    case ct_twofactor:
        need(&TCredential::twofactor, translate(u"2FA / OTP token required."_s));
        return check;
    case ct_ap_mso:
        need(&TCredential::ap_mso, translate(u"Service provider name is required"_s));
        for (const auto field : {&TCredential::ap_username, &TCredential::ap_password})
            need(field, translate(u"Username and password are required."_s));
        return check;
    case ct_netrc:
        if (credential.netrc_location.isEmpty() && !credential.netrc_command.isEmpty())
            return check; // the command stands in for the file
        if (!surroundings.exists(credential.netrc_location.isEmpty() ? QDir::homePath() + "/.netrc"_L1
                                                                     : credential.netrc_location))
            refuse(missing_parameter, &TCredential::netrc_location,
                   translate(u"Path to NetRC location not found."_s));
        return check;
    }
    return {invalid_parameter, translate(u"Unknown authentication protocol."_s)};
}

QString credential_summary(const TCredential &credential)
{
    const QString &name = credential.friendly_name;
    switch (credential.credential_type) {
    case ECredentialType::ct_noauth:
        return translate_fmt(u"%s, no authentication"_s, {name});
    case ECredentialType::ct_cookies_from_browser:
        return translate_fmt(u"%s, use cookies from browser %s"_s, {name, credential.cookies_browser});
    case ECredentialType::ct_cookies_from_file:
        return translate_fmt(u"%s, use cookies from local file"_s, {name});
    case ECredentialType::ct_videopass:
        return translate_fmt(u"%s, use video password"_s, {name});
    case ECredentialType::ct_username_password:
        return translate_fmt(u"%s, username %s + password"_s, {name, credential.username});
    case ECredentialType::ct_client_certificate:
        return translate_fmt(u"%s, certificate from local file"_s, {name});
    case ECredentialType::ct_twofactor:
        return translate_fmt(u"%s, 2FA token"_s, {name});
    case ECredentialType::ct_ap_mso:
        return translate_fmt(u"%s, operator %s, username %s + password"_s,
                             {name, credential.ap_mso, credential.ap_username});
    case ECredentialType::ct_netrc:
        return translate_fmt(u"%s, netRC authentication"_s, {name});
    }
    return {};
}

QStringList generate_report(const TCredential &credential)
{
    const CredentialType *type = find_type(credential.credential_type);
    if (!type)
        return {translate(u"Authentication type: Unknown / Unsupported"_s)};

    QStringList lines{translate(QString::fromLatin1(type->report))};
    for (const Field &field : type->fields()) {
        const QString &value = credential.*field.value;
        const QString text = QString::fromLatin1(field.report);
        const bool is_optional = field.kind == Field::ShownIfSet || field.kind == Field::HiddenIfSet;
        if (is_optional && value.isEmpty())
            continue;
        if (field.kind == Field::Hidden || field.kind == Field::HiddenIfSet)
            lines += translate_fmt(u"%s: •••••••• (hidden)"_s, {translate(text)});
        else
            lines += translate_fmt(text, {value});
    }
    return lines;
}
