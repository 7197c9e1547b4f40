#include "core/log/log.h"
#include "core/log/log_file.h"
#include "core/log/log_printer.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

class LogFile : public testing::TestWithParam<LogFormat> {
protected:
    void SetUp() override
    {
        TLogEvent event(LK_ERROR, u"%s: %d of %f, %s"_s, u"clip"_s, 5, 2.5, QByteArray("x"));
        event.AddLogText(ECheckValue::cv_gear, u"100%"_s);
        event.category = u"net"_s;
        event.file_uri = folder_.filePath(u"missing"_s);
        event.context = std::make_shared<TLogContext>(TLogContext{9, u"c"_s, u"n"_s, u"job: "_s});
        event.chrono.start_time = {1};
        event.chrono.total_time = {2'000'000};
        const ObjectLog group(log_, u"id"_s, u"title"_s);
        group.AddLog(event);
        group.AddLog(event);
        ObjectLog(group, u"deeper"_s, u"below"_s).AddLog(LK_HINT, u"a"_s);
        log_.AddLog(LK_INFO, u"b"_s);
    }

    QByteArray saved(LogFormat format) const
    {
        EXPECT_TRUE(SaveToFile(*log_.log_group(), name_, format));
        QFile file(name_);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    LogGroupPtr loaded(const QByteArray &content) const
    {
        QFile file(name_);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.close();
        return LoadFromFile(name_);
    }

    const QTemporaryDir folder_;
    const QString name_ = folder_.filePath(u"log"_s);
    const ObjectLog log_{std::make_shared<TLogGroup>(u"root"_s)};
};

std::string all_of(const TLogGroup &log)
{
    const LogStyle style{.header = u"{id} {date} {time} {type} {ticks} {duration} {thread_id} {repeat_count} "
                                   "{group} {category} {context} {chrono_microseconds} {depth}"};
    return print(log, style).toStdString();
}

} // namespace

TEST_P(LogFile, LoadsAgainIntoTheSameTree)
{
    const LogGroupPtr log = loaded(saved(GetParam()));
    ASSERT_NE(log, nullptr);
    EXPECT_EQ(all_of(*log), all_of(*log_.log_group()));
    const LogEventPtr event = log->child_list().first()->child_list().first();
    EXPECT_EQ(event->file_uri, folder_.filePath(u"missing"_s));
    EXPECT_EQ(event->texts[0].params.size(), 4);
}

TEST_P(LogFile, OfADamagedOneWhatStandsBeforeTheDamageIsKept)
{
    const QByteArray content = saved(GetParam());
    for (qsizetype length = 0; length < content.size(); length += 7) {
        const LogGroupPtr log = loaded(content.first(length));
        EXPECT_TRUE(!log || all_of(*log_.log_group()).starts_with(all_of(*log).substr(0, 40)));
    }
    QByteArray flipped = content;
    flipped[content.size() / 2] ^= 1;
    EXPECT_NE(loaded(flipped), nullptr);
}

INSTANTIATE_TEST_SUITE_P(All, LogFile, testing::Values(LogFormat::binary, LogFormat::json),
                         [](const auto &format) {
                             return format.param == LogFormat::binary ? "Binary" : "Json";
                         });

TEST_F(LogFile, IsRefusedWhenItIsNoLog)
{
    for (const QByteArray &content : {
             QByteArray(),
             QByteArray("ZEM BINLOG FMT01"),
             QByteArray("ZEM BINLOG FMT02"),
             QByteArray("{}"),
             QByteArray("{\"TLogEvent\":{}}"),
             QByteArray("just a text\n"),
             QByteArray(":std_log=x\n:event_header={time} {text}\n\nx\n"),
             QByteArray(1000, '\0'),
         })
        EXPECT_EQ(loaded(content), nullptr) << content.toStdString();
    EXPECT_EQ(LoadFromFile(folder_.filePath(u"missing"_s)), nullptr);
    EXPECT_FALSE(SaveToFile(*log_.log_group(), u"/proc/none/log"_s, LogFormat::binary));
}

TEST_F(LogFile, ListsTheFilesThatEventsName)
{
    TLogEvent event(LK_INFO, u"info"_s);
    event.file_uri = name_;
    log_.AddLog(event);
    event.kind = LK_ERROR;
    log_.AddLog(event);
    loaded("12345");

    const QString list = folder_.filePath(u"list"_s);
    EXPECT_EQ(write_external_filelist(*log_.log_group(), list, LK_ERROR), 3);
    QFile file(list);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QJsonDocument json = QJsonDocument::fromJson(file.readAll());
    EXPECT_EQ(json["fileset_size"_L1], 3);
    ASSERT_EQ(json["fileset"_L1].toArray().size(), 2);
    EXPECT_EQ(json["fileset"_L1][0]["size"_L1], 5);
    EXPECT_EQ(json["fileset"_L1][1]["available"_L1], false);
    EXPECT_EQ(write_external_filelist(*log_.log_group(), u"/proc/none/list"_s, LK_ERROR), -1);
}
