#include "core/settings/setting_check.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using enum EAppSettingAcceptState;

namespace {

TEST(CheckSetting, TellsWhatAFolderIsGoodFor)
{
    const QTemporaryDir place;
    ASSERT_TRUE(QFile::copy(u"/proc/self/cmdline"_s, place.filePath(u"file"_s)));
    const struct {
        QString path;
        EAppSettingAcceptState accept;
        QString description;
    } cases[] = {
        {u"  "_s, acceptstate_error, u"must be set"_s},
        {u' ' + place.path() + u' ', acceptstate_ok, u"can be used"_s},
        {u"/proc"_s, acceptstate_error, u"Cannot create file(s)"_s},
        {u"/proc/new"_s, acceptstate_error, u"Cannot create file(s)"_s},
        {place.filePath(u"file"_s), acceptstate_error, u"existing file"_s},
        {place.filePath(u"<new>"_s), acceptstate_warn, u"/&lt;new&gt;\"</a> don't exist"_s},
        {place.filePath(QString(99, u'x') + u"/end"_s), acceptstate_warn, u"…xxxxxxxxxxxxxxxxxx/end\""_s},
    };
    for (const auto &[path, accept, description] : cases) {
        const SettingVerdict verdict = check_folder(path);
        EXPECT_EQ(verdict.accept, accept) << path.toStdString();
        EXPECT_TRUE(verdict.description.contains(description)) << verdict.description.toStdString();
    }
    EXPECT_EQ(QDir(place.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList{u"file"_s});
    EXPECT_FALSE(check_folder(u"%KF_USER_ROOT%/new"_s).description.contains(u'%')) << "as downloads take it";
}

} // namespace
