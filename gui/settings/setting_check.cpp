/*
 * Judges the value of a setting and words the verdict as HTML. check_setting picks the check:
 * folders by their editor, the fragment blacklist by its key, and other settings pass with an
 * empty verdict. User text is encoded before it goes into a message, since it would otherwise be
 * read as markup.
 */
#include "gui/settings/setting_check.h"

#include "core/files/access_check.h"
#include "core/files/write_probe.h"
#include "core/locale/translation.h"
#include "core/paths/environment.h"
#include "core/settings/fetchora_settings.h"
#include "core/text/html.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using enum EAccessCheckResult;
using enum EAppSettingAcceptState;

namespace {

SettingVerdict check_folder(const QString &text)
{
    const QString path = TPath::ResolveEnvVarReferences(text.trimmed(), false);
    if (path.isEmpty())
        return {acceptstate_error, translate(u"<b>Note</b>: A path to a writable directory must be set."_s)};

    const EAccessCheckResults access = TPath::CheckAccess(path);
    const bool is_there = access.contains(access_check_directory);
    // Touch stands last because && stops early: it is tried just for an existing directory that
    // the access check reports as writable.
    if (is_there && access.contains(access_check_write) && TPath::Touch(path) == ETouchResult::TOUCH_OK)
        return {
            acceptstate_ok,
            translate_fmt(
                u"<span style=\"color:MediumSpringGreen; font-weight: bold;\">Ok:</span> \"%s\" can be used."_s,
                {html_encode(path)})};
    // Asked before the general failure below, so a path to a file gets its own message.
    if (access.contains(access_check_file))
        return {
            acceptstate_error,
            translate(
                u"<span style=\"color:Red; font-weight: bold;\">Error:</span>This path points to an existing file."_s)};
    // A directory that is there at this point has failed the write test; one that isn't there
    // fails if it can't be created. What remains is a missing folder that can be created, which is
    // only a warning.
    if (is_there || !TPath::can_create_folder(path))
        return {
            acceptstate_error,
            translate(
                u"<span style=\"color:Red; font-weight: bold;\">Error:</span>Cannot create file(s) in this directory."_s)};
    return {
        acceptstate_warn,
        translate_fmt(
            u"<b>Note</b>: Directory <a style=\"color:MediumBlue; font-weight: bold;\">\"%s\"</a> don't exist, it will be created."_s,
            {html_encode(path)})};
}

SettingVerdict check_patterns(const QStringList &patterns)
{
    // Stops at the first invalid pattern: of "a+", "(" and "[", only "(" is named. An empty list
    // passes.
    for (const QString &pattern : patterns)
        if (const QRegularExpression expression(pattern); !expression.isValid())
            return {acceptstate_warn,
                    translate_fmt(u"Invalid regular expression: %s.</br>It will be ignored"_s,
                                  {html_encode(pattern + " - "_L1 + expression.errorString())})};
    return {};
}

} // namespace

SettingVerdict check_setting(const SettingDescription &setting, const TValue &value)
{
    // The value must hold the type that the branch reads, as the result of get is dereferenced
    // untested.
    if (setting.editor == SettingEditor::Folder)
        return check_folder(*value.get<QString>());
    if (setting.key == setting::fragment_blacklist.name)
        return check_patterns(*value.get<QStringList>());
    return {};
}
