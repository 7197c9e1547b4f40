/*
 * Runs the report starter against a Python service and a home folder of the test's own, and checks
 * which tool ends up running. A test installs an older tool if it needs one, starts the service
 * with a named behaviour, starts the starter on its address and waits for a final state. The tools
 * write to the file `ran`, which shows whether the new one, the old one or none was run. The
 * states are recorded through a signal, so that their order can be checked too.
 */
#include "tests/core/files/fixture.h"
#include "tests/core/wait_for.h"
#include "tests/print.h"
#include "update/report/report_starter.h"

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QProcess>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using enum EStarterState;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Writes each argument on a line of its own, which shows whether one with spaces and quotes
// arrived in one piece.
const QByteArray old_tool = "#!/bin/sh\nprintf '%s\\n' old \"$@\" >\"$HOME/ran\"\n";

class ReportStarter : public Files {
protected:
    ReportStarter()
    {
        QDir().mkpath(home_folder_);
        // The members are set up before this line, so service_environment_ still has the former
        // PATH for finding python3.
        qputenv("PATH", "/usr/bin:/bin"); // where tar finds bzip2
    }

    QUrl serve(const QString &behaviour)
    {
        // Replacing the pointer ends the service before it. The new one prints its port as its
        // first line, so the address is known once a line can be read.
        service_ = std::make_unique<QProcess>();
        service_->setProcessEnvironment(service_environment_);
        service_->start(u"python3"_s, {QStringLiteral(REPORT_SERVICE), path(), behaviour});
        EXPECT_TRUE(wait_for([&] { return service_->canReadLine(); }));
        return QUrl(u"http://127.0.0.1:%1"_s.arg(service_->readLine().trimmed().toInt()));
    }

    void install(const QByteArray &program) const
    {
        QDir().mkpath(QFileInfo(tool_).path());
        put(tool_, program);
        QFile::setPermissions(tool_, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

    void start(const QUrl &service, int product_id = 70)
    {
        states_.clear();
        QFile::remove(ran_);
        // The empty argument has to be dropped, and the last one passed on unsplit.
        starter_.emplace(network_, service, product_id, QStringList{u"--binary_log"_s, {}, u"a \"b\" $c"_s});
        starter_->log().clear();
        starter_->set_min_version(u"3"_s);
        QObject::connect(&*starter_, &TZemRepStarter::OnZEMReportStarterStateChange,
                         [this](EStarterState state) { states_.append(state); });
        EXPECT_TRUE(starter_->start());
    }

    EStarterState end() const
    {
        // Waits for run_done or a state ranked above it. The result of the wait isn't looked at:
        // after a time-out the state reached so far is returned, and the caller's check fails on
        // it.
        wait_for([&] { return starter_->state() >= starter_state_run_done; });
        return starter_->state();
    }

    std::string log() const { return starter_->log().log_generate_report(false).toStdString(); }

    const QString home_folder_ = path(u"my \"home\""_s);
    const QString folder_ = home_folder_ + "/.ZEM/zemreport/3"_L1;
    const QString tool_ = folder_ + "/ZEMReport.app/ZEMReport"_L1;
    const QString ran_ = home_folder_ + "/ran"_L1;
    const QProcessEnvironment service_environment_ = QProcessEnvironment::systemEnvironment();
    const Home home_{home_folder_};
    std::unique_ptr<QProcess> service_;
    QNetworkAccessManager network_;
    QList<EStarterState> states_;
    std::optional<TZemRepStarter> starter_;
};

TEST_F(ReportStarter, FetchesTheToolAndStartsItWithTheReport)
{
    const QByteArray program = QCoreApplication::applicationFilePath().toUtf8();
    start(serve(u"good"_s));
    EXPECT_FALSE(starter_->start());
    EXPECT_EQ(end(), starter_state_run_done) << log();
    // The local search comes twice: at first it finds no tool, then the one just unpacked.
    EXPECT_THAT(states_, ElementsAre(starter_state_finding_local, starter_state_querying_update,
                                     starter_state_downloading_update, starter_state_finding_local,
                                     starter_state_running_binary, starter_state_run_done));
    EXPECT_EQ(content(ran_), "new\n--binary_log\na \"b\" $c\n-pid\n70\n-ppath\n" + program + '\n');
    EXPECT_THAT(
        content(path(u"asked"_s)).toStdString(),
        testing::MatchesRegex("/secure/lm/zemrep.php TZemRepStarter\nkey=latest_zemrep\nPlatformID=Linux\n"
                              "ComputerUID=[0-9A-F]{16}\nComputerName=.*os_arch=intel_x64\n"
                              "os_platform=linux\nos_target=linux64\ncaller_product_id=70\n"));
    // After a good run a new start needs reset(); after a failure it doesn't, as a later test
    // shows.
    EXPECT_FALSE(starter_->start());
    EXPECT_TRUE(starter_->reset());

    // Over an older one, of which nothing stays.
    install(old_tool);
    // This stands for a leftover of the old tool: its folder has to be replaced as a whole, not
    // unpacked over.
    put(tool_ + ".left"_L1, {});
    // The same service goes on. adjusted() makes a new address, which outlives the starter that
    // start() replaces. Product 0 leaves out -pid.
    start(starter_->update_url().adjusted(QUrl::RemovePath), 0);
    EXPECT_EQ(end(), starter_state_run_done) << log();
    EXPECT_EQ(content(ran_), "new\n--binary_log\na \"b\" $c\n-ppath\n" + program + '\n');
    const QByteArray old_hash = QCryptographicHash::hash(old_tool, QCryptographicHash::Sha1).toHex();
    EXPECT_THAT(content(path(u"asked"_s)).toStdString(), HasSubstr("zemrep_hash=" + old_hash.toStdString()));
    EXPECT_EQ(names_in(folder_), QStringList{u"ZEMReport.app"_s});
    EXPECT_EQ(names_in(QFileInfo(tool_).path()), QStringList{u"ZEMReport"_s});
}

TEST_F(ReportStarter, TheInstalledToolRunsWhenNothingGoodIsOffered)
{
    install(old_tool);
    // None of these is a failure of the starter: the old tool runs all the same, and the log tells
    // why no new one came.
    const std::pair<QString, std::string> cases[] = {
        {u"current"_s, "is up to date"},    {u"refusal"_s, "Info: Closed"},
        {u"no_latest"_s, "internal error"}, {u"error_page"_s, "Error code: 422"},
        {u"no_hash"_s, "is refused"},       {u"plain_link"_s, "is refused"}};
    for (const auto &[behaviour, said] : cases) {
        SCOPED_TRACE(behaviour.toStdString());
        start(serve(behaviour));
        EXPECT_EQ(end(), starter_state_run_done);
        EXPECT_EQ(content(ran_).left(3), "old"_ba);
        EXPECT_THAT(log(), HasSubstr(said));
    }
}

TEST_F(ReportStarter, AFailedUpdateLeavesTheOlderTool)
{
    install(old_tool);
    // Here the run ends in failure and no tool is started, not even the older one, but its file
    // stays byte for byte.
    const std::pair<QString, std::string> cases[] = {{u"wrong_hash"_s, "mismatch"},
                                                     {u"broken_archive"_s, "Unable to untar"},
                                                     {u"hostile"_s, "Unable to untar"},
                                                     {u"no_program"_s, "holds no program"},
                                                     {u"stall"_s, "cancelled"}};
    for (const auto &[behaviour, said] : cases) {
        SCOPED_TRACE(behaviour.toStdString());
        start(serve(behaviour));
        if (behaviour == "stall"_L1) {
            // Cancels only once part of the file has come, so that a download under way is hit.
            EXPECT_TRUE(wait_for([&] { return starter_->progress().position == 50; }));
            EXPECT_EQ(starter_->progress().state, EProgressState::ps_progressing);
            EXPECT_GT(starter_->progress().total, 50);
            EXPECT_TRUE(starter_->cancel());
        }
        EXPECT_EQ(end(), starter_state_failure);
        EXPECT_TRUE(starter_->progress().failed);
        EXPECT_THAT(log(), HasSubstr(said));
        EXPECT_EQ(content(tool_), old_tool);
        EXPECT_FALSE(QFile::exists(ran_));
        QFile::remove(folder_ + "/ZEMReport.tar.bz2.part"_L1);
        EXPECT_EQ(names_in(folder_), QStringList{u"ZEMReport.app"_s});
    }
}

TEST_F(ReportStarter, WithoutAServiceOnlyAnInstalledToolCanRun)
{
    start({});
    EXPECT_EQ(end(), starter_state_failure);
    EXPECT_THAT(log(), HasSubstr("cannot start ZEMReport. binary not available."));

    // The file is there and executable, but its interpreter doesn't exist, so starting it fails.
    install("#!/nowhere\n");
    EXPECT_TRUE(starter_->start());
    EXPECT_EQ(end(), starter_state_failure);
    EXPECT_THAT(log(), HasSubstr("Cannot run ZEMReport."));

    install(old_tool);
    EXPECT_TRUE(starter_->start());
    EXPECT_EQ(end(), starter_state_run_done);
}

TEST_F(ReportStarter, AToolThatRunsIsOnlyWatched)
{
    // cat runs until its input is closed, so the test decides when the tool ends. A copied binary
    // runs under the path of tool_, where a script would run as its interpreter.
    install(content(u"/bin/cat"_s));
    QProcess running;
    running.start(tool_, {});
    ASSERT_TRUE(running.waitForStarted());
    start(serve(u"good"_s));
    EXPECT_TRUE(wait_for([&] { return starter_->state() == starter_state_running_binary; }));
    running.closeWriteChannel();
    running.waitForFinished();
    end();
    EXPECT_THAT(states_, ElementsAre(starter_state_finding_local, starter_state_running_binary,
                                     starter_state_run_done));
}

} // namespace
