/*
 * Judges an edited credential and returns a verdict with a result, a severity, a comment and the
 * fields to mark. verify() comes first, and a fault it finds ends the check. Credentials other
 * than those of an item then go through check_match(). At the end it is settled whether the edit
 * also changes a credential of the settings, and a verdict without a comment gets one.
 */
#include "gui/credentials/credential_check.h"

#include "core/locale/translation.h"
#include "engine/model/credential_handler.h"

using namespace Qt::StringLiterals;
using enum ECrendential_Editor_Mode;
using enum EGPCheckResult;
using enum ECredentialType;

namespace {

// What is still missing is no mistake.
Severity severity_of(EGPCheckResult result)
{
    return result == missing_parameter ? Severity::warning : Severity::error;
}

// Sets all parts of a fault together and replaces earlier marks by the one field. The pointer to
// member names the field without tying it to a particular credential. It returns nothing, so
// check_match() can report and leave in one statement.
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
    // Trimmed, so a name of blanks counts as missing and " Site " collides with "site" in the
    // comparison below.
    const QString name = edit.edited.friendly_name.trimmed();
    const TCredentialHandler handler(edit.edited);
    // The checks stop at the first fault: an empty pattern, then an invalid one, then the name.
    if (edit.edited.match_string.isEmpty())
        return find_fault(verdict, missing_parameter, translate(u"A valid regular expression is needed."_s),
                          &TCredential::match_string);
    if (!handler.regex_is_valid())
        return find_fault(verdict, invalid_parameter,
                          translate_fmt(u"RegEx error: %s"_s, {handler.error_text}),
                          &TCredential::match_string);
    // An existing credential can have a faulty pattern, but its name is neither required nor
    // compared here.
    if (edit.mode == existing_global_credential)
        return;
    if (name.isEmpty())
        return find_fault(verdict, missing_parameter,
                          translate(u"A friendly name is needed to identify this credential."_s),
                          &TCredential::friendly_name);
    // A name in use is a warning only: unlike find_fault(), this leaves verdict.result alone.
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
    // With the old secrets put back, the comparison below sees only the other fields. An edit of a
    // secret alone still equals the original and can reach the settings; a change in another field
    // that same_as() compares keeps it out.
    TCredential with_old_secrets = edit.edited;
    for (const auto secret : credential_secrets)
        with_old_secrets.*secret = edit.original.*secret;
    return edit.mode == item_credential && !edit.original.friendly_name.isEmpty() &&
           edit.original.credential_type != ct_videopass && same_as(with_old_secrets, edit.original, false);
}

} // namespace

CredentialVerdict check_credential(const CredentialEdit &edit, const CredentialSurroundings &surroundings)
{
    CredentialVerdict verdict;
    // A new credential counts as changed even if it equals the original.
    verdict.is_changed = edit.mode == new_global_credential || !same_as(edit.edited, edit.original, false);

    const CredentialCheck check = verify(edit.edited, surroundings);
    // Returns before mends_setting is worked out, but is_changed is set already.
    if (check.result != ok) {
        verdict.result = check.result;
        verdict.severity = severity_of(check.result);
        verdict.comment = check.problem;
        for (const auto field : check.fields)
            verdict.marks.push_back({field, verdict.severity});
        return verdict;
    }
    if (edit.mode != item_credential)
        check_match(verdict, edit);
    // mends_setting() holds only for item credentials, and check_match() runs only for the others,
    // so the comment set here can't overwrite one of its warnings.
    verdict.mends_setting = verdict.is_changed && mends_setting(edit);
    if (verdict.mends_setting)
        verdict.comment = translate_fmt(u"This changes the credential \"%s\" in the settings, too."_s,
                                        {edit.original.friendly_name});
    else if (verdict.comment.isEmpty())
        verdict.comment =
            verdict.is_changed ? translate(u"Credential changed."_s) : translate(u"Credential unchanged."_s);
    return verdict;
}
