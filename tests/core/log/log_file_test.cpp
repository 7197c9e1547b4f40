#include "core/log/log.h"
#include "core/log/log_file.h"
#include "core/log/log_printer.h"
#include "tests/files.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QTemporaryDir>

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

class LogFile : public testing::TestWithParam<LogFormat> {
protected:
    void SetUp() override
    {
        TLogEvent event(LK_ERROR, u"%s: %d of %f, %s"_s, u"clip"_s, 5, 2.5, QByteArray("x"));
        event.AddLogText(ECheckValue::cv_gear, u"100%"_s);
        event.category = u"net"_s;
        event.file_uri = folder_.filePath(u"missing \u00E9"_s);
        event.context =
            std::make_shared<TLogContext>(TLogContext{9, u"c"_s, u"n"_s, u"job: "_s, {1, 2}, {3}});
        event.opaque = 0xF000'0000'0000'0001;
        event.extra_data = QByteArray("\0\xFF", 2);
        event.chrono.start_time = {1};
        event.chrono.total_time = {2'000'000};
        const ObjectLog group(log_, u"id"_s, u"title"_s);
        group.set_frame({{}, u"the end"_s});
        group.AddLog(event);
        group.AddLog(event);
        ObjectLog(group, u"deeper"_s, u"below"_s).AddLog(LK_HINT, u"a"_s);
        log_.AddLog(LK_INFO, u"b"_s);
    }

    QByteArray saved(LogFormat format) const
    {
        EXPECT_TRUE(SaveToFile(*log_.log_group(), name_, format));
        return content(name_);
    }
    LogGroupPtr loaded(const QByteArray &content) const
    {
        put(name_, content);
        return LoadFromFile(name_).root;
    }

    const QTemporaryDir folder_;
    const QString name_ = folder_.filePath(u"log"_s);
    const std::shared_ptr<TLogGroup> root_ = std::make_shared<TLogGroup>(u"root"_s);
    const ObjectLog log_{root_};
};

std::string all_of(const TLogGroup &log)
{
    const LogStyle style{.header = u"{id} {date} {time} {type} {ticks} {duration} {thread_id} {repeat_count} "
                                   "{group} {category} {context} {chrono_microseconds} {depth}"};
    QString text;
    for (const LogEventPtr &event : log.child_list())
        text += print(*event, style);
    return text.toStdString();
}

} // namespace

TEST_P(LogFile, LoadsAgainIntoTheSameTree)
{
    const LogGroupPtr log = loaded(saved(GetParam()));
    ASSERT_NE(log, nullptr);
    EXPECT_EQ(all_of(*log), all_of(*log_.log_group()));
    const LogEventPtr event = log->child_list().first()->child_list().first();
    EXPECT_EQ(event->file_uri, folder_.filePath(u"missing \u00E9"_s));
    EXPECT_EQ(event->opaque, 0xF000'0000'0000'0001);
    EXPECT_EQ(event->extra_data, QByteArray("\0\xFF", 2));
    EXPECT_EQ(event->texts[0].params.size(), 4);
    EXPECT_EQ(event->context->state_hash(),
              log_.log_group()->child_list()[0]->child_list()[0]->context->state_hash());
    EXPECT_EQ(event->parent_group.lock()->frame().footer, u"the end"_s);
    EXPECT_EQ(log->text(), name_);
}

TEST_P(LogFile, OfADamagedOneWhatStandsBeforeTheDamageIsKept)
{
    const QByteArray content = saved(GetParam());
    for (qsizetype length = 0; length < content.size(); length += 7) {
        const LogGroupPtr log = loaded(content.first(length));
        EXPECT_TRUE(!log || all_of(*log_.log_group()).starts_with(all_of(*log).substr(0, 40)));
    }
    EXPECT_TRUE(LoadFromData(content, name_).is_whole);
    EXPECT_FALSE(LoadFromData(content.chopped(1), name_).is_whole);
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
    EXPECT_EQ(LoadFromFile(folder_.filePath(u"missing"_s)).root, nullptr);
    EXPECT_FALSE(SaveToFile(*log_.log_group(), u"/proc/none/log"_s, LogFormat::binary));
}

TEST_F(LogFile, AHugeFileIsNotReadNorAPipeWaitedFor)
{
    const auto peak_memory = [] {
        rusage usage{};
        ::getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss * 1024;
    };
    const qint64 before = peak_memory();
    for (const auto &[start, size] : {std::pair("\x89PNG", 60LL << 20), {"ZEM BINLOG FMT01", 4LL << 30}}) {
        loaded(start);
        ASSERT_TRUE(QFile::resize(name_, size));
        EXPECT_EQ(LoadFromFile(name_).root, nullptr);
    }
    EXPECT_LT(peak_memory() - before, 20 << 20);

    const QString pipe = folder_.filePath(u"pipe"_s);
    ASSERT_EQ(::mkfifo(QFile::encodeName(pipe), 0600), 0);
    EXPECT_EQ(LoadFromFile(pipe).root, nullptr);
}

TEST_F(LogFile, ABinaryOneKeepsTheLayoutAndIsForTheUserAlone)
{
    root_->layout().set_group_indent(2);
    root_->layout().set_check_string(ECheckValue::cv_gear, u"*"_s);
    saved(LogFormat::binary);
    EXPECT_FALSE(QFile::permissions(name_) & (QFile::ReadGroup | QFile::ReadOther));
    const LogGroupPtr log = LoadFromFile(name_).root;
    EXPECT_EQ(log->layout().group_indent(), 2);
    EXPECT_TRUE(log->child_list()[0]->child_list()[0]->text().endsWith("*100%"_L1));
}

TEST_F(LogFile, AJsonGroupMayHoldItsChildrenWhoseUidsAreMadeUnique)
{
    const LogGroupPtr log = loaded(R"({ "TLogGroup": {"uid": 1, "discard": "[LK_INFO]", "events": [
        {"class": "TLogEvent", "uid": 1, "context": "job"},
        {"group_id": "inner", "events": [{"class": "TLogEvent"}]}]}})");
    ASSERT_NE(log, nullptr);
    EXPECT_FALSE(log->can_add(LK_INFO));
    EXPECT_EQ(print(*log->child_list().at(1), {u"{id}{group}"}).simplified(), u"3 4 inner"_s);
    EXPECT_EQ(log->child_list().at(0)->uid, 2u);
    ASSERT_TRUE(log->child_list().at(0)->context);
    EXPECT_EQ(log->child_list().at(0)->context, log->context_dictionary().find(u"job"_s, false));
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
    EXPECT_TRUE(file.peek(9999).contains("missing \\u00e9"));
    EXPECT_FALSE(file.permissions() & (QFile::ReadGroup | QFile::ReadOther));
    const QJsonDocument json = QJsonDocument::fromJson(file.readAll());
    EXPECT_EQ(json["fileset_size"_L1], 3);
    ASSERT_EQ(json["fileset"_L1].toArray().size(), 2);
    EXPECT_EQ(json["fileset"_L1][0]["size"_L1], 5);
    EXPECT_EQ(json["fileset"_L1][1]["available"_L1], false);
    EXPECT_EQ(write_external_filelist(*log_.log_group(), u"/proc/none/list"_s, LK_ERROR), -1);
}
