#include "core/log/log_file.h"
#include "core/log/log_printer.h"
#include "gui/log/problem_report.h"
#include "tests/gui/log/fixture.h"

#include <QProcess>

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace {

class Report : public LogWindowTest {
protected:
    Report() { qputenv("PATH", "/usr/bin:/bin"); } // where tar finds bzip2

    QUrl serve(const QString &behaviour)
    {
        service_ = std::make_unique<QProcess>();
        service_->setProcessEnvironment(real_environment_);
        service_->start(u"python3"_s, {QStringLiteral(REPORT_SERVICE), folder_.path(), behaviour});
        EXPECT_TRUE(wait_for([&] { return service_->canReadLine(); }));
        return QUrl(u"http://127.0.0.1:%1"_s.arg(service_->readLine().trimmed().toInt()));
    }

    Tvideo_downloader &download(eydl_state state, const TFullRequest &request = {.url = u"https://x.org/1"_s})
    {
        ItemRecord record;
        record.id = request.build_url_hash();
        record.state = state;
        record.progress.request = request;
        return make_download(record);
    }

    QString file(const QString &extension) const { return log_name_.chopped(4) + extension; }
    static std::string log() { return print(*program_log().log_group()).toStdString(); }

    const QString ran_ = folder_.filePath(u"ran"_s);
    std::unique_ptr<QProcess> service_;
};

TEST_F(Report, TellsOfItsOwnDownloadAndOfNoSecret)
{
    Tvideo_downloader &failed = download(
        yst_download_failed,
        {.url = u"https://user:SECRET@x.org/v?a=1&b=<i>"_s,
         .headers = u"Cookie: s=SECRET\r\nX-Auth: SECRET\r\nX-Mine:SECRET\r\nSECRET\r\nAccept:<u>\r\n"_s});
    TLogEvent error(LK_ERROR, u"%s"_s, u"<script>alert(1)</script> at "_s + failed.url());
    error.AddLogText(u"sent X-Auth: SECRET"_s).AddLogText(u"sent Cookie: s=SECRET"_s);
    error.file_uri = write(u"story.rawlog"_s, "raw");
    failed.log().AddLog(error);
    failed.log().AddLog(LK_INFO, u"later"_s);
    download(yst_download_failed).log().AddLog(LK_ERROR, u"of another one"_s);

    open();
    window_->DoInvokeTechSupport(&failed);
    ASSERT_TRUE(says(u"The report is saved in "_s + QFileInfo(log_name_).path()));
    EXPECT_TRUE(says(u"This copy has no report service"_s));
    EXPECT_EQ(desktop_.opened, QStringList{QFileInfo(log_name_).path()});

    const std::string page = read(file(u".report.html"_s)).toStdString();
    EXPECT_THAT(page, HasSubstr("<td>https://********@x.org/v?a=********&amp;b=&lt;i&gt;</td>"));
    EXPECT_THAT(page, HasSubstr("<ol>\r\n  <li>Cookie:********</li>\r\n  <li>X-Auth:********</li>\r\n"));
    EXPECT_THAT(page, HasSubstr("<li>Accept:&lt;u&gt;</li>\r\n</ol>"));
    EXPECT_THAT(page, HasSubstr("<td>&lt;script&gt;alert(1)&lt;/script&gt; at "));
    EXPECT_THAT(page, testing::EndsWith("<br/>sent Cookie:********</td>\n  </tr>\n</table>"));
    for (const QString &extension : {u".binlog"_s, u".ext_fileset.json"_s, u".report.html"_s}) {
        EXPECT_EQ(QFile::permissions(file(extension)) & 0x70FF, QFile::ReadOwner | QFile::WriteOwner);
        EXPECT_THAT(read(file(extension)).replace('\0', "").toStdString(), Not(HasSubstr("SECRET")));
    }
    const LogGroupPtr loaded = LoadFromFile(file(u".binlog"_s)).root;
    ASSERT_TRUE(loaded);
    EXPECT_TRUE(print(*loaded).contains(print(*failed.log().log_group())));
}

TEST_F(Report, TellsOnlyTheHostsOfWhatRadarHasOverheard)
{
    const std::string page =
        generate_report_question(
            &download(yst_download_failed, {.url = u"https://x.org/SECRET/v?a=SECRET"_s,
                                            .headers = u"Referer:https://y.org/?b=SECRET\r\n"_s,
                                            .origin = request_origin_radar}))
            .toStdString();
    EXPECT_THAT(page, HasSubstr("https://x.org/"));
    EXPECT_THAT(page, Not(HasSubstr("SECRET")));
}

TEST_F(Report, DescribesOnlyAFailedDownloadAndNoErrorOfOthers)
{
    log_event(LK_ERROR, u"of the program"_s);
    EXPECT_EQ(generate_report_question(nullptr), QString());
    EXPECT_EQ(generate_report_question(&download(yst_done)), QString());
    const std::string page = generate_report_question(&download(yst_info_none)).toStdString();
    EXPECT_THAT(page, HasSubstr("<td>headers</td>\n    <td></td>"));
    EXPECT_THAT(page, HasSubstr("<td>error</td>\n    <td>-</td>"));
}

TEST_F(Report, TheToolIsFetchedAndGetsItsFiles)
{
    Tvideo_downloader *failed = &download(yst_download_failed);
    TLogEvent error(LK_ERROR, u"why"_s);
    error.file_uri = write(u"story.rawlog"_s, "raw");
    failed->log().AddLog(error);
    const auto arguments_with = [&](const QStringList &reason) {
        const QStringList files{u"new"_s, u"--binary_log"_s, file(u".binlog"_s), u"--external_files"_s,
                                file(u".ext_fileset.json"_s)};
        const QStringList program{
            u"-pid"_s, u"70"_s, u"-ppath"_s, QCoreApplication::applicationFilePath(), {}};
        return (files + reason + program).join(u'\n').toUtf8();
    };

    open(serve(u"good"_s));
    window_->DoInvokeTechSupport(failed);
    window_->DoInvokeTechSupport(nullptr); // too early
    ASSERT_TRUE(says(u"ZEM Report tool has been closed."_s)) << log();
    EXPECT_EQ(read(ran_), arguments_with({u"--reason_id"_s, u"DOWNLOAD_ERROR"_s, u"--reason_text"_s,
                                          file(u".report.html"_s)}));

    window_->DoInvokeTechSupport(failed);
    ASSERT_TRUE(says(u"ZEM Report tool has been closed."_s)) << log();
    click(*window_, u"Hide"_s);
    EXPECT_FALSE(button<QPushButton>(*window_, u"Hide"_s)->isVisible());
    delete failed;
    click(*window_, u"Report"_s);
    ASSERT_TRUE(says(u"ZEM Report tool has been closed."_s)) << log();
    EXPECT_EQ(read(ran_), arguments_with({}));
    EXPECT_EQ(desktop_.opened, QStringList());
}

TEST_F(Report, CancellingAWrongHashAndABrokenArchiveLeaveTheOlderTool)
{
    const QString tool = write(u".ZEM/zemreport/3/ZEMReport.app/ZEMReport"_s, "#!/bin/sh\n");
    QFile::setPermissions(tool, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    for (const QString &behaviour : {u"stall"_s, u"wrong_hash"_s, u"broken_archive"_s}) {
        open(serve(behaviour));
        click(*window_, u"Report"_s);
        if (behaviour == "stall"_L1) {
            ASSERT_TRUE(says(u"Downloading ZEM Report tool"_s));
            click(*window_, u"CANCEL DOWNLOAD"_s);
        }
        EXPECT_TRUE(says(behaviour == "stall"_L1 ? u"download cancelled"_s : u"can't start"_s));
        EXPECT_EQ(read(tool), "#!/bin/sh\n");
        click(*window_, u"Show files"_s);
        click(*window_, u"Hide"_s);
    }
    EXPECT_EQ(desktop_.opened.size(), 3);
}

} // namespace
