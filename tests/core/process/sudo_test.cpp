#include "tests/core/process/fixture.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

// Stands in for sudo, which would ask nothing of root. Its password is "right". As the real one, it takes no
// notice of SIGQUIT while it asks, and gives up at the end of its input.
constexpr char stand_in[] = R"sh(
[ "$1 $2 $3 $4 $5" = "-u anna -k -S -p" ] || exit 9
trap "" QUIT
for attempt in 1 2 3; do
    printf %s "$6" >&2
    typed=$(head -c 6)
    [ -n "$typed" ] || exit 1
    [ "$typed" = "$(printf 'right\r')" ] && echo "asked with $6." && shift 7 && exec "$@"
    echo "Sorry, try again." >&2
done
exit 1)sh";

class Sudo : public testing::Test {
protected:
    Sudo()
    {
        write_program(folder_.filePath(u"sudo"_s), stand_in);
        qputenv("PATH", folder_.path().toUtf8() + ':' + path_);
    }
    ~Sudo() override { qputenv("PATH", path_); }

    std::shared_ptr<TRunApp> run_as(const SudoLogin &login)
    {
        const auto run = new_runapp_from_args({u"echo"_s, u"sudo"_s, u"done"_s});
        run->set_sudo(login);
        EXPECT_TRUE(run_to_end(*run));
        return run;
    }

    const QByteArray path_ = qgetenv("PATH");
    const QTemporaryDir folder_;
};

TEST_F(Sudo, APasswordIsTriedOnceAndThePromptIsNotRecorded)
{
    const auto right = run_as({u"anna"_s, u"right"_s});
    EXPECT_EQ(right->exit_code(), 0);
    EXPECT_TRUE(right->stdout_rec().startsWith("asked with {"));
    EXPECT_TRUE(right->stdout_rec().endsWith("\nsudo done\n"));

    const auto wrong = run_as({u"anna"_s, u"wrong"_s});
    EXPECT_NE(wrong->exit_code(), 0);
    EXPECT_EQ(wrong->stdout_rec(), "Sorry, try again.\n");
}

TEST_F(Sudo, ASourceIsAskedAtEachPrompt)
{
    const auto run =
        run_as({u"anna"_s, {}, [](int attempt) { return attempt < 3 ? u"wrong"_s : u"right"_s; }});
    EXPECT_EQ(run->exit_code(), 0);
    EXPECT_EQ(run->stdout_rec().count("Sorry"), 2);
}

TEST_F(Sudo, APasswordOfSeveralLinesIsNotTyped)
{
    const auto run = run_as({u"anna"_s, u"right\rinput"_s});
    EXPECT_EQ(run->exit_code(), 1);
    EXPECT_EQ(run->stdout_rec(), "");
}

TEST_F(Sudo, AKillIsFirstARequestThatCanBePassedOn)
{
    const auto run = new_shell(u"trap 'echo asked' TERM; echo ready; while :; do sleep 0.1; done"_s);
    run->set_sudo(SudoLogin{u"anna"_s, u"right"_s});
    ASSERT_TRUE(run->run());
    ASSERT_TRUE(wait_for([&] { return run->stdout_rec().endsWith("ready\n"); }));
    run->clear_stdout_rec();
    EXPECT_TRUE(run->kill(7));
    ASSERT_TRUE(run->WaitFor(std::chrono::seconds(20)));
    EXPECT_TRUE(run->stdout_rec().contains("asked"));
    EXPECT_EQ(run->exit_code(), 7);
}

TEST_F(Sudo, WithoutItNothingStarts)
{
    qputenv("PATH", "/no/such/folder");
    const auto run = run_as({});
    EXPECT_EQ(run->term_reason(), ERunAppTerminationReason::termreason_not_started);
    EXPECT_TRUE(run->stdout_rec().contains("sudo not available"));
}

} // namespace
