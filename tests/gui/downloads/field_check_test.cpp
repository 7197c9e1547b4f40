#include "gui/downloads/field_check.h"
#include "tests/print.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum EGPCheckResult;

namespace {

TEST(FieldCheck, TellsWhatIsWrongOrWillBeChanged)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"file"_s);
    ASSERT_TRUE(QFile(file).open(QIODevice::WriteOnly));

    const struct {
        FieldCheck check;
        EGPCheckResult result;
        Severity severity;
    } cases[] = {
        {check_source(u"see https://video.example/a, it's good"_s), ok, Severity::good},
        {check_source(u" "_s), missing_parameter, Severity::warning},
        {check_source(u"--exec"_s), invalid_parameter, Severity::error},
        {check_target_folder(folder.path() + u' '), ok, Severity::good},
        {check_target_folder(folder.filePath(u"new/er"_s)), ok, Severity::warning},
        {check_target_folder(file), invalid_parameter, Severity::error},
        {check_target_folder(file + "/new"_L1), invalid_parameter, Severity::error},
        {check_target_folder(u"/proc/new"_s), invalid_parameter, Severity::error},
        {check_target_folder({}), missing_parameter, Severity::warning},
        {check_final_name(u"A clip"_s), ok, Severity::good},
        {check_final_name({}), ok, Severity::good},
        {check_final_name(u"a:b"_s), ok, Severity::warning},
        {check_final_name(u".hidden"_s), ok, Severity::warning},
    };
    for (const auto &[check, result, severity] : cases) {
        EXPECT_EQ(check.result, result) << check.hint.toStdString();
        EXPECT_EQ(check.severity, severity) << check.hint.toStdString();
    }
}

} // namespace
