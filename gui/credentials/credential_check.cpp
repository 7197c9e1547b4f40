#include "gui/credentials/credential_check.h"

#include "core/locale/translation.h"
#include "engine/model/credential_handler.h"

using namespace Qt::StringLiterals;
using enum ECrendential_Editor_Mode;
using enum EGPCheckResult;
using enum ECredentialType;

namespace {

enum class Need : quint8 {
    text,
    file,
    file_if_given,
    always // what it takes alone decides, so it is the one to look at
};

struct Field {
    ECredentialType type;
    QString TCredential::*value;
    Need need;
};

constexpr Field fields[] = {
    {ct_cookies_from_browser, &TCredential::cookies_browser, Need::always},
    {ct_cookies_from_file, &TCredential::cookies_file, Need::always},
    {ct_videopass, &TCredential::videopass, Need::text},
    {ct_username_password, &TCredential::username, Need::text},
    {ct_username_password, &TCredential::password, Need::text},
    {ct_client_certificate, &TCredential::client_cert_pem, Need::file},
    {ct_client_certificate, &TCredential::client_cert_pk, Need::file_if_given},
    {ct_twofactor, &TCredential::twofactor, Need::text},
    {ct_ap_mso, &TCredential::ap_mso, Need::text},
    {ct_ap_mso, &TCredential::ap_username, Need::text},
    {ct_ap_mso, &TCredential::ap_password, Need::text},
    {ct_netrc, &TCredential::netrc_location, Need::always},
};

bool is_faulty(const QString &value, Need need, const CredentialSurroundings &surroundings)
{
    switch (need) {
    case Need::text:
        return value.isEmpty();
    case Need::file:
        return !surroundings.exists(value);
    case Need::file_if_given:
        return !value.isEmpty() && !surroundings.exists(value);
    case Need::always:
        break;
    }
    return true;
}

// What is still missing is no mistake.
Severity severity_of(EGPCheckResult result)
{
    return result == missing_parameter ? Severity::warning : Severity::error;
}

void find_fault(CredentialVerdict &verdict, EGPCheckResult result, const QString &comment,
                QString TCredential::*field)
{
    verdict.result = result;
    verdict.severity = severity_of(result);
    verdict.comment = comment;
    verdict.marks = {{field, verdict.severity}};
}

// The pattern and the name of a credential for sites.
void check_match(CredentialVerdict &verdict, const CredentialEdit &edit)
{
    const QString name = edit.edited.friendly_name.trimmed();
    const TCredentialHandler handler(edit.edited);
    if (edit.edited.match_string.isEmpty())
        return find_fault(verdict, missing_parameter, translate(u"A valid regular expression is needed."_s),
                          &TCredential::match_string);
    if (!handler.regex_is_valid())
        return find_fault(verdict, invalid_parameter,
                          translate_fmt(u"RegEx error: %s"_s, {handler.error_text}),
                          &TCredential::match_string);
    if (edit.mode == existing_global_credential)
        return;
    if (name.isEmpty())
        return find_fault(verdict, missing_parameter,
                          translate(u"A friendly name is needed to identify this credential."_s),
                          &TCredential::friendly_name);
    if (edit.other_names.contains(name, Qt::CaseInsensitive)) {
        verdict.severity = Severity::warning;
        verdict.comment = translate(u"This credential already exist. If you apply, it will be replaced."_s);
        verdict.marks = {{&TCredential::friendly_name, Severity::warning}};
    }
}

// A credential of the settings has a name. With another user it is for this download alone, as is the
// password of a film.
bool mends_setting(const CredentialEdit &edit)
{
    TCredential with_old_secrets = edit.edited;
    for (const auto secret : credential_secrets)
        with_old_secrets.*secret = edit.original.*secret;
    return edit.mode == item_credential && !edit.original.friendly_name.isEmpty() &&
           edit.original.credential_type != ct_videopass && same_as(with_old_secrets, edit.original, false);
}

} // namespace

CredentialVerdict check_credential(const CredentialEdit &edit, const CredentialSurroundings &surroundings)
{
    const ECredentialType type = edit.edited.credential_type;
    CredentialVerdict verdict;
    verdict.is_changed = edit.mode == new_global_credential || !same_as(edit.edited, edit.original, false);

    const CredentialCheck check = verify(edit.edited, type, surroundings);
    if (check.result != ok) {
        verdict.result = check.result;
        verdict.severity = severity_of(check.result);
        verdict.comment = check.problem;
        for (const Field &field : fields)
            if (field.type == type && is_faulty(edit.edited.*field.value, field.need, surroundings))
                verdict.marks.push_back({field.value, verdict.severity});
        return verdict;
    }
    if (edit.mode != item_credential)
        check_match(verdict, edit);
    verdict.mends_setting = verdict.is_changed && mends_setting(edit);
    if (verdict.mends_setting)
        verdict.comment = translate_fmt(u"This changes the credential \"%s\" in the settings, too."_s,
                                        {edit.original.friendly_name});
    else if (verdict.comment.isEmpty())
        verdict.comment =
            verdict.is_changed ? translate(u"Credential changed."_s) : translate(u"Credential unchanged."_s);
    return verdict;
}
