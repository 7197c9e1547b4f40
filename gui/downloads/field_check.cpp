#include "gui/downloads/field_check.h"

#include "core/files/write_probe.h"
#include "core/locale/translation.h"
#include "core/paths/environment.h"
#include "core/paths/file_system.h"
#include "core/paths/valid_names.h"
#include "core/text/addresses.h"

using namespace Qt::StringLiterals;
using enum EGPCheckResult;

FieldCheck check_source(const QString &text)
{
    if (!extract_first_url(text).isEmpty())
        return {};
    if (text.trimmed().isEmpty())
        return {missing_parameter, Severity::warning};
    return {invalid_parameter, Severity::error};
}

FieldCheck check_target_folder(const QString &text)
{
    const QString folder = text.trimmed();
    if (folder.isEmpty())
        return {missing_parameter, Severity::warning};
    const QString path = TPath::ResolveEnvVarReferences(folder, true);
    if (TPath::DirExists(path))
        return {};
    if (TPath::can_create_folder(path))
        return {ok, Severity::warning,
                translate(u"⚠ - This folder doesn't exist. It will have to be created"_s)};
    return {invalid_parameter, Severity::error,
            translate(u"🚫 - this directory name is not possible or obstructed"_s)};
}

FieldCheck check_final_name(const QString &text)
{
    if (TPath::HomoglyphCandidateIndex(text.trimmed()) < 0)
        return {};
    return {
        ok, Severity::warning,
        translate(
            u"⚠ - Incompatible character used in name. It will be replaced by a homoglyph in the file name"_s)};
}
