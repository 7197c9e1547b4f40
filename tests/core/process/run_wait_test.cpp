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
    EXPECT_EQ(errno, ENOENT);
    EXPECT_EQ(run_args_detached({u"true"_s}, u"/no/such/folder"_s), nullptr);
}

TEST(DetachedRun, ItsOutputIsCapturedHoweverMuchItIs)
{
    const QString command = uR"(sh -c "head -c 300000 /dev/zero | tr '\0' x; echo oh >&2; kill -STOP $$")"_s;
    TRunWait *run = run_command_line_detached(command, {}, false, true);
    ASSERT_TRUE(run);
    EXPECT_EQ(run->command_line(), command);
    ASSERT_TRUE(wait_for([&] { return run->state() == eProcessTermState::ptsStopped; }));
    EXPECT_FALSE(run->wait_end(0ms));
    EXPECT_EQ(run->read_stdout(), QString(300'000, u'x'));
    EXPECT_EQ(run->read_stderr(), u"oh\n"_s);
    run->send_signal(SIGKILL);
    EXPECT_TRUE(run->wait_end(20s));
    EXPECT_EQ(run->state(), eProcessTermState::ptsKilled);
}

TEST(ElevatedRun, TheAdministratorsAnswerIsToldAsSoonAsItIsGiven)
{
    const QTemporaryDir folder;
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
    const struct {
        QByteArray pkexec;
        bool agreed;
    } cases[] = {{"sleep 0.3; exit 126", false},
                 {"exit 127", false},
                 {"sleep 0.3; [ $1 = --keep-cwd ] && shift && exec \"$@\"", true}};
    for (const auto &[pkexec, agreed] : cases) {
        write_program(folder.filePath(u"pkexec"_s), pkexec);
        const QPointer<TRunWait> run = run_args_detached({u"sleep"_s, u"1000"_s}, folder.path(), true);
        QList<bool> answers;
        QObject::connect(run, &TRunWait::on_authorization, [&](bool answer) {
            answers += answer;
            EXPECT_EQ(run->state(), answer ? eProcessTermState::ptsRunning : eProcessTermState::ptsError);
            run->terminate();
        });
        exit_code_of(run);
        EXPECT_EQ(answers, QList{agreed}) << pkexec.data();
    }
    qputenv("PATH", path);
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
    EXPECT_EQ(run->try_glue(true), EAppGlueResult::glueresult_appnotfound); // with other arguments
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
    const QByteArray checked = content(package);
    const auto digest = QCryptographicHash::hash(checked, QCryptographicHash::Sha1).toHex().toUpper();
    const auto install = [&](int after) {
        return exit_code_of(install_pkg_as_admin(package, QString::fromLatin1(digest), after));
    };
    for (const int after : {old_version->handle(), 0}) {
        write_program(package, "checked");
        EXPECT_EQ(install(after), 0);
        EXPECT_EQ(content(installed), checked);
        EXPECT_FALSE(QFile::exists(package));
        ASSERT_TRUE(QFile::remove(installed));
    }

    write_program(package, "swapped");
    EXPECT_NE(install(0), 0);
    EXPECT_FALSE(QFile::exists(installed));
    qputenv("PATH", path);
}

} // namespace
