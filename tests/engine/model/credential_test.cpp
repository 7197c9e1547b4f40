/*
 * Checks how credentials are named in files, compared, hashed, verified and reported, where the
 * credential type decides which fields matter. Nearly every test starts from full(), which fills
 * all fields whatever the type, and then changes one to see whether the type cares. Loops over the
 * types count from 0 to ct_netrc, so they rely on it being the last enumerator. Values beyond it
 * check how an unknown type is handled.
 */
#include "engine/model/credential.h"
#include "tests/print.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using enum ECredentialType;
using enum EGPCheckResult;
using testing::ElementsAre;

namespace {

// Each password, token and key password contains the word "secret", and no other field does. The
// report test searches for that word, so a new secret field needs a value of the same kind here to
// be covered.
TCredential full(ECredentialType type)
{
    return {.friendly_name = u"mine"_s,
            .match_string = u"a\\.com"_s,
            .credential_type = type,
            .cookies_browser = u"firefox"_s,
            .browser_data_dir = u"/profile"_s,
            .cookies_file = u"/cookies"_s,
            .username = u"jo"_s,
            .password = u"secret1"_s,
            .twofactor = u"secret2"_s,
            .videopass = u"secret3"_s,
            .ap_mso = u"DTV"_s,
            .ap_username = u"ap_jo"_s,
            .ap_password = u"secret4"_s,
            .client_cert_pem = u"/pem"_s,
            .client_cert_pk = u"/pk"_s,
            .client_cert_pw = u"secret5"_s,
            .netrc_location = u"/netrc"_s,
            .netrc_command = u"cat"_s};
}

TEST(Credential, TypesHaveTextsForFiles)
{
    // Each type must survive the way to text and back, so two types can't share one text.
    for (int type = 0; type <= int(ct_netrc); ++type)
        EXPECT_EQ(credential_type_from_text(credential_type_text(ECredentialType(type))),
                  ECredentialType(type));
    // Spaces around the text and its case don't matter, but the underscore does: "twofactor" is
    // unknown and gives ct_noauth.
    EXPECT_EQ(credential_type_from_text(u" TWO_FACTOR "_s), ct_twofactor);
    EXPECT_EQ(credential_type_from_text(u"twofactor"_s), ct_noauth);
    EXPECT_EQ(credential_type_text(ECredentialType(99)), u"none"_s);
}

// With false as its last argument, same_as looks only at the fields that the type uses; with true,
// the others count too. The hash follows the narrower rule, so it stays the same when an unused
// field changes.
TEST(Credential, IsComparedByWhatItsTypeUses)
{
    const TCredential credential = full(ct_ap_mso);
    TCredential other = credential;
    // The plain password plays no part for ct_ap_mso, which has its own ap_password.
    other.password = u"x"_s;
    EXPECT_TRUE(same_as(credential, other, false));
    EXPECT_FALSE(same_as(credential, other, true));
    EXPECT_EQ(build_auth_hash(credential), build_auth_hash(other));
    other.ap_password = u"x"_s;
    EXPECT_FALSE(same_as(credential, other, false));
    EXPECT_NE(build_auth_hash(credential), build_auth_hash(other));
    // ct_noauth uses no fields, so two credentials that differ are still the same for it. An
    // unknown type is never the same, not even for equal fields.
    EXPECT_TRUE(same_for(credential, other, ct_noauth));
    EXPECT_FALSE(same_for(credential, other, ECredentialType(99)));
    EXPECT_EQ(build_auth_hash(full(ct_noauth)), QString());
}

TEST(Credential, IsCheckedByItsType)
{
    // These functions take the place of the file system and the browser search, so the test needs
    // neither. Every path but "/missing" exists and only "/cookies" holds cookies, which makes
    // "/pem" a file that is there but has the wrong content.
    const CredentialSurroundings surroundings{
        .exists = [](const QString &path) { return path != "/missing"_L1; },
        .is_netscape_cookies_file = [](const QString &path) { return path == "/cookies"_L1; },
        .is_browser_available = [](const QString &browser) { return browser == "firefox"_L1; }};
    for (int type = 0; type <= int(ct_netrc); ++type)
        EXPECT_EQ(verify(full(ECredentialType(type)), surroundings).result, ok) << type;
    EXPECT_EQ(verify(full(ECredentialType(99)), surroundings).problem, u"Unknown authentication protocol."_s);

    const struct {
        ECredentialType type;
        // A pointer to the one field that the case replaces. The rest comes from full(), which the
        // loop above has shown to pass for each type, so the result can only stem from that field.
        QString TCredential::*field;
        QStringView value;
        EGPCheckResult result;
        QStringView problem;
    } cases[] = {
        {ct_cookies_from_browser, &TCredential::cookies_browser, u"", missing_parameter,
         u"Select an available browser in the list."},
        {ct_cookies_from_browser, &TCredential::cookies_browser, u"netscape", invalid_parameter,
         u"This browser is not available."},
        {ct_cookies_from_file, &TCredential::cookies_file, u"", missing_parameter,
         u"Path to cookies file required."},
        {ct_cookies_from_file, &TCredential::cookies_file, u"/missing", invalid_parameter,
         u"Cookies file not found."},
        {ct_cookies_from_file, &TCredential::cookies_file, u"/pem", invalid_parameter,
         u"File doesn't contains cookies or in not in Netscape format."},
        {ct_videopass, &TCredential::videopass, u"", missing_parameter, u"Password for video is required."},
        {ct_username_password, &TCredential::password, u"", missing_parameter,
         u"Username and password are required."},
        {ct_client_certificate, &TCredential::client_cert_pem, u"/missing", invalid_parameter,
         u"Certificate file not found."},
        {ct_client_certificate, &TCredential::client_cert_pk, u"/missing", invalid_parameter,
         u"Private key file not found."},
        {ct_client_certificate, &TCredential::client_cert_pk, u"", ok, u""},
        {ct_twofactor, &TCredential::twofactor, u"", missing_parameter, u"2FA / OTP token required."},
        {ct_ap_mso, &TCredential::ap_mso, u"", missing_parameter, u"Service provider name is required"},
        {ct_ap_mso, &TCredential::ap_username, u"", missing_parameter,
         u"Username and password are required."},
        {ct_netrc, &TCredential::netrc_location, u"/missing", missing_parameter,
         u"Path to NetRC location not found."},
        {ct_netrc, &TCredential::netrc_location, u"", ok, u""}, // it has a command
    };
    for (const auto &[type, field, value, result, problem] : cases) {
        TCredential credential = full(type);
        credential.*field = value.toString();
        const CredentialCheck check = verify(credential, surroundings);
        EXPECT_EQ(check.result, result);
        // The texts are compared letter for letter, so any change of wording in verify has to be
        // made in the table as well.
        EXPECT_EQ(check.problem, problem.toString());
    }
}

TEST(Credential, ReportsShowNoSecret)
{
    TCredential certificate = full(ct_client_certificate);
    // An empty field loses its line in the report, while the key password is still mentioned, with
    // dots in its place.
    certificate.client_cert_pk.clear();
    EXPECT_THAT(generate_report(certificate),
                ElementsAre(u"Authentication type: Client certificate"_s, u"Certificate file path: /pem"_s,
                            u"Private key password: •••••••• (hidden)"_s));
    EXPECT_EQ(credential_summary(full(ct_ap_mso)), u"mine, operator DTV, username ap_jo + password"_s);

    // Goes one past ct_netrc, so that an unknown type can't leak a secret either.
    for (int type = 0; type <= int(ct_netrc) + 1; ++type) {
        const TCredential credential = full(ECredentialType(type));
        const QString shown = generate_report(credential).join(u'\n') + credential_summary(credential);
        EXPECT_FALSE(shown.contains("secret"_L1)) << shown.toStdString();
    }
}

} // namespace
