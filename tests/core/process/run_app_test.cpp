/*
 * Runs real programs through TRunApp and checks how they start, talk, end and are cleaned up. A
 * run is configured first, then started, and its signals and state arrive while wait_for or
 * WaitFor is waiting. Tests about leftovers put a unique mark into the arguments of a program and
 * search the process table for it. Two of them start this test program again as the parent, so
 * that it can be killed without ending the tests.
 */
#include "core/files/file_content.h"
#include "core/os/process/process_table.h"
#include "tests/core/process/fixture.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QUuid>

#include <gtest/gtest.h>

#include <csignal>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using enum ERunAppTerminationReason;

namespace {

QString endless_ffmpeg(const QString &mark)
{
    // The test source has no end and -re slows it to real time, so it runs on until it is stopped
    // without using up a processor.
    return u"ffmpeg -nostdin -loglevel quiet -re -f lavfi -i testsrc -metadata title=%1 -f null -"_s.arg(
        mark);
}

QString new_mark()
{
    // 32 hexadecimal digits without braces or dashes, which need no quoting in a shell or a file
    // name.
    return QUuid::createUuid().toString(QUuid::Id128);
}

bool ffmpeg_runs(const QString &mark)
{
    // The zero byte ends an argument in cmdline. In the arguments of the shell the title is
    // followed by more of the script, so ffmpeg alone matches.
    return wait_for([&] { return processes_with("title=" + mark.toUtf8() + '\0') == 1; });
}

bool all_are_gone(const QString &mark)
{
    // Without the title and the zero byte the mark also matches the shell that carries it in its
    // script.
    return wait_for([&] { return processes_with(mark.toUtf8()) == 0; });
}

TEST(RunApp, EachEndHasItsReasonAndOnlySuccessTheExitCodeZero)
{
    const QTemporaryDir scripts;
    QFile script(scripts.filePath(u"script"_s));
    // The open file stays writable although its new permissions allow no writing.
    ASSERT_TRUE(script.open(QIODevice::WriteOnly) &&
                script.setPermissions(QFile::ReadOwner | QFile::ExeOwner));
    script.write("#!/no/such/interpreter\n");
    // Linux refuses to execute a file that is still open for writing, which would be another error
    // than the missing interpreter.
    script.close();
    // An end by a signal gives 128 plus its number: 130 for SIGINT (2), 139 for SIGSEGV (11). A
    // program that itself exits with 139 has not crashed, so the reason can't be taken from the
    // code alone.
    const struct {
        QStringList args;
        ERunAppTerminationReason reason;
        int exit_code;
        QString folder = {};
    } cases[] = {
        {{u"true"_s}, termreason_exited, 0},
        {{u"/bin/sh"_s, u"-c"_s, u"exit 3"_s}, termreason_exited, 3},
        {{u"/bin/sh"_s, u"-c"_s, u"kill -INT $$"_s}, termreason_exited, 130},
        {{u"/bin/sh"_s, u"-c"_s, u"kill -SEGV $$"_s}, termreason_crashed, 139},
        {{u"/no/such/program"_s}, termreason_not_started, 127},
        {{u"/etc/passwd"_s}, termreason_not_started, 127},
        {{script.fileName()}, termreason_not_started, 127},
        {{u"/bin/sh"_s, u"-c"_s, u"exit 139"_s}, termreason_exited, 139},
        {{}, termreason_not_started, 127},
        {{u"true"_s}, termreason_not_started, 127, u"/no/such/folder"_s},
    };
    for (const auto &[args, reason, exit_code, folder] : cases) {
        const auto run = new_runapp_from_args(args, folder);
        int ends = 0;
        // Connected before the start, so that the end of a run that fails at once is counted as
        // well.
        QObject::connect(run.get(), &TRunApp::on_job_stopped, [&ends] { ++ends; });
        ASSERT_TRUE(run_to_end(*run));
        EXPECT_EQ(run->term_reason(), reason) << exit_code;
        EXPECT_EQ(run->exit_code(), exit_code);
        EXPECT_EQ(ends, 1);
    }
}

TEST(RunApp, AFailedStartNamesTheProgramAndTheErrorButNoArgument)
{
    const auto run = new_runapp_from_args({u"/no/such/program"_s, u"--password=secret"_s});
    ASSERT_TRUE(run_to_end(*run));
    EXPECT_TRUE(run->stdout_rec().contains("/no/such/program"));
    EXPECT_TRUE(run->stdout_rec().contains("No such file"));
    EXPECT_FALSE(run->stdout_rec().contains("secret"));

    const auto homeless = new_runapp_from_args({u"true"_s}, u"/no/such/folder"_s);
    ASSERT_TRUE(run_to_end(*homeless));
    // The message names the folder, not the program, since entering the folder is what failed.
    EXPECT_EQ(homeless->stdout_rec(), "Exec error: /no/such/folder: No such file or directory\n");
}

TEST(RunApp, LinesArriveWholeWhileTheProgramRuns)
{
    // "two" is cut by the pause, and "rest" has no line end and must still be delivered at the
    // end. Nothing is written to the program, so its read has to return by itself.
    const auto run =
        new_shell(u"printf 'one\\ntw'; printf 'error\\r' >&2; sleep 0.1; printf 'o\\nrest'; read line"_s);
    run->set_stderr_to_stdout(false);
    run->set_line_split(true);
    run->set_record_stdout(false);
    QByteArrayList out;
    QByteArrayList err;
    bool in_time = true;
    QObject::connect(run.get(), &TRunApp::on_stdout_lines, [&](TRunApp *from, const QByteArrayList &lines) {
        // Once false it stays false, so a single late delivery is enough to fail.
        in_time = in_time && from->is_running();
        out += lines;
    });
    QObject::connect(run.get(), &TRunApp::on_stderr_lines,
                     [&err](TRunApp *, const QByteArrayList &lines) { err += lines; });
    ASSERT_TRUE(run_to_end(*run));
    EXPECT_EQ(out, QByteArrayList({"one\n", "two\n", "rest"}));
    EXPECT_EQ(err, QByteArrayList({"error\r"}));
    EXPECT_TRUE(in_time);
    EXPECT_EQ(run->stdout_rec(), "");
    EXPECT_EQ(run->stderr_rec(), "error\r");
}

TEST(RunApp, TheProgramGetsItsArgumentsFolderAndVariablesAsGiven)
{
    const QTemporaryDir folder;
    // The argument after the script is $0, so the odd text is $1 and must arrive without any shell
    // having touched it. The cat adds nothing and ends only if its input does.
    const auto run = new_runapp_from_args({u"/bin/sh"_s, u"-c"_s,
                                           u"echo \"$1\"; pwd; echo \"$MARK\"; test -n \"$PATH\" && cat"_s,
                                           u"sh"_s, u"$(id) \"; ' *"_s},
                                          folder.path());
    run->add_environment(u"MARK"_s, u"a b"_s);
    ASSERT_TRUE(run_to_end(*run));
    // The temporary folder may be reached through a symbolic link, which pwd can show resolved.
    EXPECT_EQ(QString::fromUtf8(run->stdout_rec()),
              u"$(id) \"; ' *\n%1\na b\n"_s.arg(QDir(folder.path()).canonicalPath()));
}

TEST(RunApp, AScriptNeedNotNameItsShell)
{
    const QTemporaryDir folder;
    const QString script = folder.filePath(u"engine"_s);
    // Without a "#!" line the kernel refuses to execute the file, so a shell has to be given the
    // script and its arguments.
    ASSERT_TRUE(TFile::WriteBytes(script, "echo \"$1\"\n", 0700));
    const auto run = new_runapp_from_args({script, u"-version"_s});
    ASSERT_TRUE(run_to_end(*run));
    EXPECT_EQ(run->stdout_rec(), "-version\n");
}

TEST(RunApp, OnlySilenceTimesOut)
{
    // Takes 1.2 s in all, longer than the limit, but is never silent for more than about 0.2 s.
    const auto talker = new_shell(u"for i in 1 2 3 4 5 6; do sleep 0.2; echo $i; done"_s);
    talker->set_run_timeout(1s);
    ASSERT_TRUE(talker->run());
    // No events are handled meanwhile, so about five lines wait unread. That must not be taken for
    // silence when the timer is looked at again.
    std::this_thread::sleep_for(1100ms); // it is us who don't listen
    ASSERT_TRUE(run_to_end(*talker));
    EXPECT_EQ(talker->term_reason(), termreason_exited);

    // One line, then silence, which the limit of 300 ms must end.
    const auto sleeper = new_shell(u"echo falling asleep; sleep 1000"_s);
    sleeper->set_run_timeout(300ms);
    ASSERT_TRUE(run_to_end(*sleeper));
    EXPECT_EQ(sleeper->term_reason(), termreason_timedout);
    EXPECT_NE(sleeper->exit_code(), 0);
}

TEST(RunApp, OnlyMemoryInUseCountsForItsLimit)
{
    const auto end_with = [](const QString &memory, int seconds) {
        // The echo after && keeps the shell from replacing itself with Python, so the memory
        // belongs to a child and must be counted there.
        const auto run =
            new_shell(u"python3 -c 'import mmap, time; m = %1; time.sleep(%2)' && echo"_s.arg(memory).arg(
                seconds)); // a child of the shell
        run->set_memory_limit(200 << 20);
        EXPECT_TRUE(run_to_end(*run));
        return run->term_reason();
    };
    // Reserves 8 GiB of addresses but touches none of them, so it stays below the limit of 200
    // MiB.
    EXPECT_EQ(end_with(u"mmap.mmap(-1, 8 << 30, mmap.MAP_PRIVATE | mmap.MAP_NORESERVE)"_s, 1),
              termreason_exited);
    // Replacing every zero writes to all 300 MiB, which makes them resident. The long sleep means
    // that nothing but the limit can end it in time.
    EXPECT_EQ(end_with(u"bytes(300 << 20).replace(b\"\\0\", b\"x\")"_s, 1000), termreason_oversized);
}

TEST(RunApp, AKillCountsFromTheFirstMomentOn)
{
    const auto run = new_shell(u"sleep 1000"_s);
    // Before the start and after the end there is nothing to kill; between them the call holds
    // even if no event has been handled yet. The number given becomes the exit code.
    EXPECT_FALSE(run->kill(7));
    ASSERT_TRUE(run->run());
    EXPECT_TRUE(run->kill(7));
    ASSERT_TRUE(wait_for([&] { return run->is_finished(); }));
    EXPECT_EQ(run->term_reason(), termreason_killed);
    EXPECT_EQ(run->exit_code(), 7);
    EXPECT_FALSE(run->kill(8));
}

TEST(RunApp, ARunCanBeRepeatedOnlyAfterAReset)
{
    const auto run = new_shell(u"echo again"_s);
    ASSERT_TRUE(run_to_end(*run));
    EXPECT_FALSE(run->run());
    EXPECT_TRUE(run->reset());
    // The first reset has already made the run new, so there is nothing left to reset.
    EXPECT_FALSE(run->reset());
    ASSERT_TRUE(run_to_end(*run));
    EXPECT_EQ(run->stdout_rec(), "again\n");
    // Two runs count as 1, as the number tells the repetitions. The output above is that of the
    // second run alone.
    EXPECT_EQ(run->run_count(), 1);
}

TEST(RunApp, AReceiverMayDropTheLastOwner)
{
    for (const auto signal : {&TRunApp::on_job_state, &TRunApp::on_job_stopped}) {
        auto run = new_shell(u"echo text; sleep 0.1"_s);
        const std::weak_ptr<TRunApp> watched = run;
        // The receiver clears the variable through which run() was called, so the object must last
        // until its own code has finished with it.
        QObject::connect(run.get(), signal, [&run] { run.reset(); });
        run->run();
        EXPECT_TRUE(wait_for([&] { return watched.expired(); }));
    }
}

TEST(RunApp, AProgramThatIgnoresTheRequestToEndIsKilledAfterTheDelay)
{
    // The ignored signal is inherited by the sleep inside the loop, too.
    for (const bool stubborn : {false, true}) {
        const QString ignore = stubborn ? u"trap '' INT; "_s : QString();
        const auto run = new_shell(ignore + u"echo ready; while :; do sleep 0.1; done"_s);
        ASSERT_TRUE(run->run());
        // A signal sent before the trap is set would end the stubborn shell as well.
        ASSERT_TRUE(wait_for([&] { return run->stdout_rec().contains("ready"); }));
        std::optional<bool> killed;
        EXPECT_TRUE(run->GenerateCtrlC());
        // The obedient program is given an hour, so the callback can come in time only through its
        // end, with false. The stubborn one is killed after 500 ms, with true.
        EXPECT_TRUE(run->schedule_kill(
            stubborn ? 500ms : 1h, [&killed](bool value) { killed = value; }, 1));
        ASSERT_TRUE(wait_for([&] { return killed.has_value(); }));
        EXPECT_EQ(killed, stubborn);
    }
}

TEST(RunApp, StoppingARunStopsAllThatItStarted)
{
    const QString mark = new_mark();
    // The shell waits and ffmpeg is its child, so killing the shell alone would leave ffmpeg
    // running.
    const auto run = new_shell(endless_ffmpeg(mark) + u" & wait"_s);
    ASSERT_TRUE(run->run());
    ASSERT_TRUE(ffmpeg_runs(mark));
    EXPECT_TRUE(run->kill(1));
    EXPECT_TRUE(all_are_gone(mark));
}

TEST(RunApp, NothingIsLeftBehindByAProgramThatEnds)
{
    const QString mark = new_mark();
    // The shell ends by itself after 0.2 s while ffmpeg goes on. The exit code must be that of the
    // shell, not of the ffmpeg that is stopped after it.
    const auto run = new_shell(endless_ffmpeg(mark) + u" & sleep 0.2"_s);
    ASSERT_TRUE(run_to_end(*run));
    EXPECT_EQ(run->exit_code(), 0);
    EXPECT_TRUE(all_are_gone(mark));
}

TEST(RunApp, NothingIsLeftBehindWhenWeAreKilled)
{
    const QString mark = new_mark();
    QProcess we;
    // Our own program, started with --run, becomes the parent of the shell.
    we.start(QCoreApplication::applicationFilePath(),
             {u"--run"_s, u"/bin/sh"_s, u"-c"_s, endless_ffmpeg(mark) + u" & wait"_s});
    // If the kill came before ffmpeg runs, the test would pass without having shown anything.
    ASSERT_TRUE(ffmpeg_runs(mark));
    // SIGKILL can't be caught, so the parent has no chance to clean up.
    ASSERT_EQ(::kill(pid_t(we.processId()), SIGKILL), 0);
    EXPECT_TRUE(all_are_gone(mark));
    we.waitForFinished();
}

TEST(RunApp, NorWhenWeAreKilledTheMomentThatItStarts)
{
    const QString mark = new_mark();
    QProcess we;
    // The mark is an argument of the command that does nothing. Since it follows the sleep, the
    // shell stays and keeps the mark in its own arguments.
    we.start(QCoreApplication::applicationFilePath(),
             {u"--run-and-die"_s, u"/bin/sh"_s, u"-c"_s, u"sleep 60; : "_s + mark});
    ASSERT_TRUE(we.waitForFinished());
    // QProcess reports the number of the signal here, which shows that the parent was killed and
    // didn't end otherwise.
    EXPECT_EQ(we.exitCode(), SIGKILL);
    EXPECT_TRUE(all_are_gone(mark));
}

TEST(RunApp, ATimeoutThatIsLiftedDuringARunDoesNotEndIt)
{
    const auto run = new_shell(u"read line"_s);
    run->set_reads_stdin(true);
    run->set_run_timeout(1h);
    ASSERT_TRUE(run->run());
    // Zero means no limit and takes effect on a run that has already started.
    run->set_run_timeout(0ms);
    EXPECT_FALSE(run->WaitFor(100ms));
    EXPECT_TRUE(run->write_stdin("\n"));
    EXPECT_TRUE(run->WaitFor(20s));
    EXPECT_EQ(run->exit_code(), 0);
}

TEST(RunApp, OfAnEndlessOutputOnlyTheEndIsKept)
{
    const auto run = new_shell(u"head -c 200000000 /dev/zero; echo end"_s);
    ASSERT_TRUE(run_to_end(*run));
    // 200,000,000 bytes are far more than the 64 MiB that may be kept; at least half of that must
    // remain, with the latest output.
    EXPECT_LE(run->stdout_rec().size(), 64 << 20);
    EXPECT_GE(run->stdout_rec().size(), 32 << 20);
    EXPECT_TRUE(run->stdout_rec().endsWith("end\n"));
}

TEST(RunApp, AProgramReadsWhatIsWrittenToItAndTellsItsPercentage)
{
    const auto run = new_shell(u"read line; echo \"at $line % of 3%\" >&2"_s);
    run->set_reads_stdin(true);
    run->set_stderr_is_stdout();
    EXPECT_FALSE(run->write_stdin("early\n"));
    ASSERT_TRUE(run->run());
    EXPECT_TRUE(run->write_stdin("42,5\n"));
    ASSERT_TRUE(wait_for([&] { return run->is_finished(); }));
    EXPECT_EQ(run->stdout_rec(), "at 42,5 % of 3%\n");
    // A decimal comma and a space before the sign are accepted, and the 3% later in the same line
    // doesn't replace the value.
    EXPECT_EQ(run->progress(), 42.5);
    EXPECT_FALSE(run->write_stdin("late\n"));
}

TEST(RunApp, AnEnvironmentCanBeOfTheGivenVariablesAlone)
{
    const auto run = new_runapp_from_args({u"env"_s});
    run->add_environment(u"PATH"_s, u"a b"_s);
    ASSERT_TRUE(run_to_end(*run));
    // The line break in front lets the first line match as well. A second PATH beside the
    // inherited one would give 2.
    EXPECT_EQ(('\n' + run->stdout_rec()).count("\nPATH="), 1);
    run->reset();
    run->set_merge_env(false);
    ASSERT_TRUE(run_to_end(*run));
    EXPECT_EQ(run->stdout_rec(), "PATH=a b\n");
}

TEST(RunApp, TheProcessTableShowsAProgramSuspendedAndResumed)
{
    const QTemporaryDir folder;
    const QString name = new_mark();
    // With 32 characters the name is unique, but longer than the 15 that Linux keeps as the short
    // name of a process.
    ASSERT_TRUE(QFile::copy(u"/bin/sleep"_s, folder.filePath(name)));
    const auto run = new_runapp_from_args({folder.filePath(name), u"1000"_s});
    ASSERT_TRUE(run->run());
    const auto process = [&] { return find_process_info(run->process_id()).value(); };
    EXPECT_TRUE(run->suspend_process());
    // T is a stopped process and S a sleeping one.
    EXPECT_TRUE(wait_for([&] { return process().Status.startsWith(u'T'); }));
    EXPECT_TRUE(run->resume_process());
    EXPECT_TRUE(wait_for([&] { return process().Status.startsWith(u'S'); }));

    EXPECT_EQ(process().ParentProcessID, QCoreApplication::applicationPid());
    EXPECT_EQ(process().CommandLine, run->command_line());
    EXPECT_GT(process().VirtualSize, process().WorkingSetSize);
    EXPECT_LT(qAbs(process().CreationDate.secsTo(QDateTime::currentDateTime())), 60);
    // The folder and ".exe" are ignored in an exact search. A part of the name, here without its
    // first three characters, is found only by the inexact one.
    EXPECT_EQ(find_process_id_by_name("/elsewhere/"_L1 + name + ".exe"_L1, true), run->process_id());
    EXPECT_EQ(find_process_id_by_name(name.mid(3), true), std::nullopt);
    EXPECT_EQ(find_process_id_by_name(name.mid(3), false), run->process_id());
}

TEST(RunApp, ARunLeavesUsNoProcessAndNoOpenFile)
{
    const auto leftovers = [] {
        // The kernel writes a space after each child's number, so the spaces give the count. The
        // descriptor that the listing itself opens is in both counts.
        return content(u"/proc/thread-self/children"_s).count(' ') +
               QDir(u"/proc/self/fd"_s).entryList(QDir::System | QDir::AllEntries).size();
    };
    const auto settled = [&] {
        // Deferred deletions would otherwise wait for the event loop, and their objects could
        // still hold descriptors.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        return leftovers();
    };
    const qsizetype before = settled();
    const auto run = new_shell(u"echo text"_s);
    ASSERT_TRUE(run_to_end(*run));
    EXPECT_TRUE(wait_for([&] { return settled() <= before; }));
}

} // namespace
