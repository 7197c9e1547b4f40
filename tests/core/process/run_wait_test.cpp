#include "core/os/process/install_package.h"
#include "tests/core/process/fixture.h"

#include <QCryptographicHash>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum ERunAppTerminationReason;

namespace {

int exit_code_of(TRunWait *wait)
{
    std::optional<int> code;
    QObject::connect(wait, &TRunWait::on_process_ended,
                     [&code](TRunWait *ended) { code = ended->exit_code(); });
    EXPECT_TRUE(wait_for([&] { return code.has_value(); }));
    return code.value_or(-1);
}

TEST(DetachedRun, ItsEndAndExitCodeAreTold)
{
    const QTemporaryDir folder;
    const QString script = u"pwd > here; kill -$1 $$; exit 3"_s;
    EXPECT_EQ(exit_code_of(run_args_detached({u"sh"_s, u"-c"_s, script, u"sh"_s, u"0"_s}, folder.path())), 3);
    EXPECT_EQ(exit_code_of(run_args_detached({u"sh"_s, u"-c"_s, script, u"sh"_s, u"9"_s}, folder.path())),
              137);
    EXPECT_EQ(content(folder.filePath(u"here"_s)).trimmed(), QDir(folder.path()).canonicalPath().toUtf8());
    EXPECT_EQ(run_args_detached({}), nullptr);
    EXPECT_EQ(run_args_detached({u"/no/such/program"_s}), nullptr);
    EXPECT_EQ(run_args_detached({u"true"_s}, u"/no/such/folder"_s), nullptr);
}

TEST(Glue, ARunFollowsAndKillsAProcessThatItDidNotStart)
{
    for (const bool kill : {false, true}) {
        const QPointer<TRunWait> process = run_args_detached({u"sleep"_s, kill ? u"1000"_s : u"0.2"_s});
        ASSERT_TRUE(process);
        const auto run = new_runapp_from_args({u"sleep"_s});
        EXPECT_EQ(run->glue(process->handle()), EAppGlueResult::glueresult_glued);
        EXPECT_EQ(run->glue(process->handle()), EAppGlueResult::glueresult_busy);
        EXPECT_TRUE(run->is_running());
        if (kill) {
            EXPECT_TRUE(run->kill(5));
        }
        ASSERT_TRUE(wait_for([&] { return run->is_finished() && !process; }));
        EXPECT_EQ(run->term_reason(), kill ? termreason_killed : termreason_exited);
        EXPECT_EQ(run->exit_code(), kill ? 5 : 0);
    }
}

TEST(Glue, AProgramIsFoundByItsTopmostProcess)
{
    const QTemporaryDir folder;
    const QString browser = folder.filePath(u"browser"_s);
    ASSERT_TRUE(QFile::copy(u"/bin/sh"_s, browser));
    const auto run = new_runapp_from_args({browser});
    EXPECT_EQ(run->try_glue(), EAppGlueResult::glueresult_appnotfound);

    const auto user =
        new_runapp_from_args({browser, u"-c"_s, u"\"$0\" -c 'echo started; sleep 1000; :'; :"_s, browser});
    ASSERT_TRUE(user->run());
    ASSERT_TRUE(wait_for([&] { return !user->stdout_rec().isEmpty(); }));
    EXPECT_EQ(run->try_glue(), EAppGlueResult::glueresult_glued);
    EXPECT_EQ(run->process_id(), user->process_id());
    EXPECT_EQ(run->args(), user->args());
}

TEST(InstallPackage, OnlyTheCheckedPackageIsInstalledAndOnlyAfterTheEndOfTheProcess)
{
    const QTemporaryDir folder;
    const QString package = folder.filePath(u"new; version.deb"_s);
    const QString installed = folder.filePath(u"installed"_s);
    // Stand-ins for the programs that ask for a password and change the system.
    write_program(folder.filePath(u"pkexec"_s), "exec \"$@\"");
    write_program(folder.filePath(u"apt-get"_s), "kill -0 \"$OLD_VERSION\" || cp \"$3\" \"$INSTALLED\"");
    const QPointer<TRunWait> old_version = run_args_detached({u"sleep"_s, u"0.5"_s});
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
    qputenv("OLD_VERSION", QByteArray::number(old_version->handle()));
    qputenv("INSTALLED", QFile::encodeName(installed));

    write_program(package, "checked");
    const auto digest = QCryptographicHash::hash(content(package), QCryptographicHash::Sha256).toHex();
    const auto install = [&, old = old_version->handle()] {
        return exit_code_of(install_pkg_as_admin(package, QString::fromLatin1(digest), old));
    };
    EXPECT_EQ(install(), 0);
    EXPECT_EQ(content(installed), content(package));

    ASSERT_TRUE(QFile::remove(installed));
    write_program(package, "swapped");
    EXPECT_NE(install(), 0);
    EXPECT_FALSE(QFile::exists(installed));
    qputenv("PATH", path);
}

} // namespace
