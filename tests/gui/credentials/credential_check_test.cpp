/*
 * Checks what the credential editor says about an edited credential: which fields need a look,
 * whether it can be applied and with what comment. Each edit goes to check_credential together
 * with surroundings that answer for the disk and the browsers, so the results don't depend on the
 * machine. The tests look at the parts of the verdict separately: the marks, the permission to
 * apply, and the result with its comment.
 */
#include "gui/credentials/credential_check.h"
#include "tests/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum ECredentialType;
using enum ECrendential_Editor_Mode;
using enum EGPCheckResult;

namespace {

// Any path that begins with a slash exists, "/cookies" is the only file with cookies, and firefox
// the only browser. A name without a slash, like "pk", is therefore a missing file.
const CredentialSurroundings surroundings{
    .exists = [](const QString &path) { return path.startsWith(u'/'); },
    .is_netscape_cookies_file = [](const QString &path) { return path == "/cookies"_L1; },
    .is_browser_available = [](const QString &browser) { return browser == "firefox"_L1; },
};

// Keeps only the fields of the marks, as pointers to members, which can be compared with a list.
// Their order counts.
std::vector<QString TCredential::*> marked(const CredentialVerdict &verdict)
{
    std::vector<QString TCredential::*> fields;
    for (const auto &mark : verdict.marks)
        fields.push_back(mark.field);
    return fields;
}

TEST(CheckCredential, MarksTheFieldsToLookAt)
{
    // "/image" exists but holds no cookies, so existence alone isn't enough. A certificate may go
    // without a separate key, but a key that is given has to exist, and it doesn't replace the
    // certificate. Where two fields are wrong both are marked, not just the first.
    const struct {
        TCredential credential;
        std::vector<QString TCredential::*> marks;
    } cases[] = {
        {{.credential_type = ct_noauth}, {}},
        {{.credential_type = ct_cookies_from_browser, .cookies_browser = u"safari"_s},
         {&TCredential::cookies_browser}},
        {{.credential_type = ct_cookies_from_file, .cookies_file = u"/image"_s},
         {&TCredential::cookies_file}},
        {{.credential_type = ct_username_password, .username = u"anna"_s}, {&TCredential::password}},
        {{.credential_type = ct_username_password}, {&TCredential::username, &TCredential::password}},
        {{.credential_type = ct_client_certificate, .client_cert_pem = u"/pem"_s}, {}},
        {{.credential_type = ct_client_certificate, .client_cert_pem = u"/pem"_s, .client_cert_pk = u"pk"_s},
         {&TCredential::client_cert_pk}},
        {{.credential_type = ct_client_certificate, .client_cert_pk = u"pk"_s},
         {&TCredential::client_cert_pem, &TCredential::client_cert_pk}},
        {{.credential_type = ct_ap_mso, .ap_mso = u"DTV"_s, .ap_username = u"anna"_s},
         {&TCredential::ap_password}},
        {{.credential_type = ct_netrc, .netrc_location = u"missing"_s}, {&TCredential::netrc_location}},
    };
    for (const auto &[credential, marks] : cases) {
        const CredentialVerdict verdict = check_credential({.edited = credential}, surroundings);
        // The rows have no names, so the type is printed to find the one that failed.
        EXPECT_EQ(marked(verdict), marks) << int(credential.credential_type);
        // The result and the marks must agree: without a mark it is ok, and with one it never is.
        EXPECT_EQ(verdict.result == ok, marks.empty()) << verdict.comment.toStdString();
        EXPECT_FALSE(verdict.comment.isEmpty());
    }
}

TEST(CheckCredential, AppliesOnlyWhatHasChanged)
{
    const TCredential original{.credential_type = ct_cookies_from_browser, .cookies_browser = u"firefox"_s};
    CredentialEdit edit{.original = original, .edited = original};
    EXPECT_FALSE(check_credential(edit, surroundings).can_apply());
    // A cookie credential makes no use of a user name, so this difference doesn't count as a
    // change.
    edit.edited.username = u"of no account for this type"_s;
    EXPECT_FALSE(check_credential(edit, surroundings).can_apply());
    // The default credential differs from the original in what counts, so removing the browser's
    // cookies can be applied.
    edit.edited = {};
    EXPECT_TRUE(check_credential(edit, surroundings).can_apply());
}

TEST(CheckCredential, OneForSitesNeedsAPatternAndANameOfItsOwn)
{
    // A name of blanks is as good as none, and "OTHER" meets the existing "other" because case is
    // ignored, which is a warning and still ok. An existing credential needs no name here, and one
    // for an item needs neither name nor pattern.
    const struct {
        ECrendential_Editor_Mode mode;
        QString name;
        QString pattern;
        EGPCheckResult result;
        QString comment;
    } cases[] = {
        {new_global_credential, u"site"_s, {}, missing_parameter, u"A valid regular expression is needed."_s},
        {new_global_credential, u"site"_s, u"("_s, invalid_parameter, u"RegEx error: "_s},
        {new_global_credential, u" "_s, u"a"_s, missing_parameter,
         u"A friendly name is needed to identify this credential."_s},
        {new_global_credential, u"OTHER"_s, u"a"_s, ok,
         u"This credential already exist. If you apply, it will be replaced."_s},
        {new_global_credential, u"site"_s, u"a"_s, ok, u"Credential changed."_s},
        {existing_global_credential, {}, u"a"_s, ok, u"Credential changed."_s},
        {item_credential, {}, {}, ok, u"Credential unchanged."_s},
    };
    for (const auto &[mode, name, pattern, result, comment] : cases) {
        const CredentialEdit edit{.mode = mode,
                                  .edited = {.friendly_name = name, .match_string = pattern},
                                  .other_names = {u"other"_s}};
        const CredentialVerdict verdict = check_credential(edit, surroundings);
        EXPECT_EQ(verdict.result, result) << comment.toStdString();
        // Compares the beginning only, since the message for the pattern "(" goes on with the
        // details of the error.
        EXPECT_TRUE(verdict.comment.startsWith(comment)) << verdict.comment.toStdString();
    }
}

} // namespace
