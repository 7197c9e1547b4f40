/*
 * Judges what a user typed for a folder or a regular expression, and answers with a verdict and an
 * HTML message. check_folder resolves the text through folder_meant, asks TPath about the result
 * and takes the first case that fits. Nothing is kept between calls.
 */
#include "core/settings/setting_check.h"

#include "core/files/access_check.h"
#include "core/files/write_probe.h"
#include "core/locale/translation.h"
#include "core/paths/environment.h"
#include "core/text/html.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using enum EAccessCheckResult;
using enum EAppSettingAcceptState;

namespace {

// As HTML, and short enough for one line. Its ends tell the most.
QString shown_path(const QString &path)
{
    constexpr int each_end = 22;
    // The limit is 2 * 22 + 1 = 45: a path of 46 characters is shown as 22 + 1 + 22, one of 45
    // stays whole. It is cut before the encoding, so no HTML entity is split.
    const bool is_long = path.size() > 2 * each_end + 1;
    return html_encode(is_long ? path.first(each_end) + u'…' + path.last(each_end) : path);
}

} // namespace

QString folder_meant(const QString &text)
{
    return TPath::ResolveEnvVarReferences(text.trimmed(), true);
}

SettingVerdict check_folder(const QString &text)
{
    const QString path = folder_meant(text);
    if (path.isEmpty())
        return {acceptstate_error, translate(u"<b>Note</b>: A path to a writable directory must be set."_s)};

    const EAccessCheckResults access = TPath::CheckAccess(path);
    const bool is_there = access.contains(access_check_directory);
    // Touch runs only for a folder that passed the access check, and has to succeed as well.
    if (is_there && access.contains(access_check_write) && TPath::Touch(path) == ETouchResult::TOUCH_OK)
        return {
            acceptstate_ok,
            translate_fmt(
                u"<span style=\"color:MediumSpringGreen; font-weight: bold;\">Ok:</span> \"%s\" can be used."_s,
                {shown_path(path)})};
    if (access.contains(access_check_file))
        return {
            acceptstate_error,
            translate(
                u"<span style=\"color:Red; font-weight: bold;\">Error:</span>This path points to an existing file."_s)};
    // A folder that is there and gets this far has failed the write test.
    if (is_there || !TPath::can_create_folder(path))
        return {
            acceptstate_error,
            translate(
                u"<span style=\"color:Red; font-weight: bold;\">Error:</span>Cannot create file(s) in this directory."_s)};
    return {
        acceptstate_warn,
        translate_fmt(
            u"<b>Note</b>: Directory <a style=\"color:MediumBlue; font-weight: bold;\">\"%s\"</a> don't exist, it will be created."_s,
            {shown_path(path)})};
}

SettingVerdict check_pattern(const QString &pattern)
{
    const QRegularExpression expression(pattern);
    // An empty pattern is valid, so it passes with an empty description.
    if (expression.isValid())
        return {};
    return {acceptstate_warn, translate_fmt(u"Invalid regular expression: %s.</br>It will be ignored"_s,
                                            {html_encode(expression.errorString())})};
}
