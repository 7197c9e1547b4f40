/*
 * Drives the text log from end to end. Events enter a tree of groups through ObjectLog, a
 * TextLogFile on the same tree turns them into lines, and the tests compare the bytes or load them
 * back into a tree with LoadFromFile. The inner blocks are part of the order of calls: leaving one
 * destroys the file object or the session, and what follows reads a finished file. Tests that read
 * while the file object is still alive either poll for the text or call shutdown first.
 */
#include "core/log/log.h"
#include "core/log/log_file.h"
#include "core/log/log_printer.h"
#include "core/log/log_session.h"
#include "core/log/startup_report.h"
#include "core/log/text_log_file.h"
#include "core/os/machine/program_path.h"
#include "tests/files.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QStringEncoder>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Members are built from top to bottom, and the later ones use the earlier: the name needs the
// folder, the log needs the root. Destruction runs backwards, so the folder goes last.
class TextLog : public testing::Test {
protected:
    QByteArray written() const { return content(name_); }

    const QTemporaryDir folder_;
    // Nothing here creates the subfolder "new", so opening the log has to. Log lines hold only a
    // time of day, so the date in this name is what dates the events when the file is read back.
    const QString name_ = folder_.filePath(u"new/Test.20261215.013535.123.log"_s);
    const std::shared_ptr<TLogGroup> root_ = std::make_shared<TLogGroup>(u"root"_s);
    const ObjectLog log_{root_};
};

// Works on its own copy of the event and gives it a fixed moment, which makes the written line
// predictable to the millisecond.
TLogEvent at(QTime time, TLogEvent event)
{
    event.when = QDateTime(QDate(2026, 12, 15), time);
    return event;
}

// The text of an event in the root starts at column 29: 12 for the time, a blank, 16 for the kind.
// Inside the group it starts 4 further, at 33, which agrees with group_indent=4 in the header.
// Continuation lines are blank up to the column of their text. The first line break ends the
// header, the second makes the empty line behind it.
constexpr QByteArrayView event_lines = "\n\n01:35:36.001 Group           title\n"
                                       "01:35:36.002 Error               a\n"
                                       "                                 b\n"
                                       "                                 c\n"
                                       "01:35:36.003 Very Verbose    \xC3\xA9\n";

} // namespace

TEST_F(TextLog, HasAHeaderAndABlockForEachEvent)
{
    {
        const TextLogFile file(log_.log_group(), name_);
        const ObjectLog group(root_->new_group(u"id"_s, at({1, 35, 36, 1}, TLogEvent(LK_GROUP, u"title"_s))));
        // Both ways to get a second line, a line break within the text and AddLogText, have to end
        // as continuation lines without a carriage return.
        group.AddLog(at({1, 35, 36, 2}, TLogEvent(LK_ERROR, u"a\r\nb"_s).AddLogText(u"c"_s)));
        // Goes to the root again, so its line has to return from column 33 to 29.
        log_.AddLog(at({1, 35, 36, 3}, TLogEvent(LK_VERYVERBOSE, u"\u00E9"_s)));
    }
    const QByteArray expected = "\xEF\xBB\xBF:zemlog_version=3\n:std_log=" + name_.toUtf8() +
                                "\n:library=false\n:app_name=" + program_path().toUtf8() +
                                "\n:app_version=" FETCHORA_VERSION "\n:most_recent=last\n"
                                ":event_header={time} {type}\n:LongDateFormat=yyyy-mm-dd\n"
                                ":ShortDateFormat=dd mmm\n:LongTimeFormat=hh:nn:ss.zzz\n"
                                ":ShortTimeFormat=hh:nn:ss\n:status=started\n:group_indent=4" +
                                event_lines.toByteArray();
    EXPECT_EQ(written().toStdString(), expected.toStdString());
    // Neither the group nor others may read the new file.
    EXPECT_FALSE(QFile::permissions(name_) & (QFile::ReadGroup | QFile::ReadOther));
}

TEST_F(TextLog, CanLeaveKindsOutAndWaitForOne)
{
    // The first round logs no event of the trigger kind, so no file may appear, which the check at
    // the start of the second round proves. In that round the error creates the file.
    for (Tlog_kind last : {LK_WARNING, LK_ERROR}) {
        EXPECT_FALSE(QFile::exists(name_));
        TextLogFile file(log_.log_group(), name_);
        file.set_ignored_kinds({LK_HINT});
        file.set_trigger_kinds({LK_ERROR});
        log_.AddLog(LK_INFO, u"before"_s);
        log_.AddLog(LK_HINT, u"ignored"_s);
        log_.AddLog(last, u"last"_s);
    }
    // The event from before the trigger is written too, the hint is not, and nothing of the first
    // round shows up although it went into the same tree.
    EXPECT_THAT(written().toStdString(), testing::ContainsRegex("=4\n\n[^\n]* before\n[^\n]* last\n$"));
}

TEST_F(TextLog, AChangedEventIsWrittenOverItsOldLines)
{
    {
        const TextLogFile earlier(log_.log_group(), name_);
        log_.AddLog(LK_INFO, u"earlier run"_s);
    }
    const QByteArray before = written();
    // The file has content already, so this run adds its lines directly behind it, without a
    // second header. The event header is just the repeat count, so the expected lines need no
    // times.
    TextLogFile file(log_.log_group(), name_, QStringConverter::Utf8, u"{repeat_count}"_s);
    // Lines may reach the disk some time after AddLog has returned, so this polls until the file
    // matches, for 30 seconds at most.
    const auto gets = [&](const QByteArray &lines) {
        for (const QDeadlineTimer limit(30s); written() != before + lines && !limit.hasExpired();)
            std::this_thread::sleep_for(5ms);
        return written() == before + lines;
    };
    const LogEventPtr first = log_.commit(TLogEvent(LK_INFO, u"a"_s));
    log_.AddLog(LK_INFO, u"b"_s);
    ASSERT_TRUE(gets("0         a\n0         b\n")) << written().toStdString();

    // A copy of a committed event stands for the same event: committing it replaces the old text.
    // The event grows from one line to two, so the line of "b" has to move down.
    log_.commit(TLogEvent(*first).AddLogText(u"more"_s));
    // The same text again adds no line but raises the count of the last event from 0 to 1.
    log_.AddLog(LK_INFO, u"b"_s);
    ASSERT_TRUE(gets("0         a\n          more\n1         b\n")) << written().toStdString();

    // Now the event shrinks back to one line, so the file has to get shorter as well, with no rest
    // of the old lines at its end.
    log_.commit(*first);
    log_.AddLog(LK_INFO, u"b"_s);
    // The file is read right afterwards without polling, so shutdown must have written everything
    // by the time it returns. Events logged later are no longer taken.
    file.shutdown(true);
    log_.AddLog(LK_INFO, u"too late"_s);
    EXPECT_EQ(written().toStdString(), before.toStdString() + "0         a\n2         b\n");
}

TEST_F(TextLog, GoesOnAtTheEndOfAFileThatSomebodyElseHasChanged)
{
    const TextLogFile file(log_.log_group(), name_, QStringConverter::Utf8, u">"_s);
    const auto after = [&](const QString &text) {
        log_.AddLog(LK_INFO, text);
        for (const QDeadlineTimer limit(30s); !written().contains(text.toUtf8()) && !limit.hasExpired();)
            std::this_thread::sleep_for(5ms);
        return written().toStdString();
    };
    // Holds the header and one line, the measure for what a file started afresh must look like.
    const std::string whole = after(u"1st line"_s);

    QFile other(name_);
    ASSERT_TRUE(other.open(QIODevice::Append | QIODevice::Unbuffered));
    other.write("a remark that is longer than a line\n");
    EXPECT_THAT(after(u"2nd line"_s),
                testing::EndsWith(">    1st line\na remark that is longer than a line\n>    2nd line\n"));
    // An emptied file is started again with a header. The earlier lines are not brought back.
    ASSERT_TRUE(other.resize(0));
    EXPECT_EQ(after(u"1st line again"_s), whole.substr(0, whole.size() - 1) + " again\n");
    // With the file gone, the next event has to create it anew under the same name.
    ASSERT_TRUE(other.remove());
    EXPECT_EQ(after(u"1st line"_s), whole);
}

TEST_F(TextLog, OneInUtf16IsWholeUnlessItIsCut)
{
    {
        const TextLogFile file(log_.log_group(), name_, QStringConverter::Utf16LE);
        log_.AddLog(LK_INFO, u"a line"_s);
    }
    const LoadedLog log = LoadFromFile(name_);
    ASSERT_NE(log.root, nullptr);
    EXPECT_TRUE(log.is_whole);
    // Four bytes are two UTF-16 units, so the cut splits no character and the data still decodes.
    // Only the missing end can tell that it isn't whole.
    EXPECT_FALSE(LoadFromData(written().chopped(4), name_).is_whole);
    // Grows the file to 100 MiB, 104857600 bytes, without logging anything; the loader has to
    // report the size.
    ASSERT_TRUE(QFile::resize(name_, 100 << 20));
    EXPECT_TRUE(LoadFromFile(name_).is_too_large);
}

TEST_F(TextLog, EightThreadsLoseNoLine)
{
    constexpr int events_each = 10'000;
    {
        const TextLogFile file(log_.log_group(), name_);
        // Declared after the file, so destroyed before it: each jthread joins in its destructor,
        // and all events are logged before the file closes.
        std::vector<std::jthread> threads;
        for (int thread = 0; thread < 8; ++thread)
            threads.emplace_back([&, thread] {
                for (int event = 0; event < events_each; ++event)
                    log_.AddLog(LK_INFO, u"thread %d event %d."_s, thread, event);
            });
    }
    // The number of the event expected next from each thread. Threads may interleave freely, but
    // the events of one must keep their order.
    std::vector<int> next(8);
    for (const QByteArray &line : written().split('\n')) {
        int thread = 0;
        int event = 0;
        char end = 0;
        // The full stop must follow the number at once, so a line cut within its digits doesn't
        // count. Three conversions are needed, which also skips the header and empty lines.
        if (std::sscanf(line.mid(25), " thread %d event %d%c", &thread, &event, &end) == 3 && end == '.') {
            EXPECT_EQ(event, next.at(thread)++);
        }
    }
    EXPECT_EQ(next, std::vector<int>(8, events_each));
}

TEST_F(TextLog, AKilledProgramLeavesWhatItLoggedASecondBefore)
{
    // A fork carries over only the calling thread, so the log file is made afterwards, in the
    // child, together with whatever it runs.
    const pid_t program = ::fork();
    if (program == 0) {
        const TextLogFile file(log_.log_group(), name_);
        for (int event = 0;; ++event) {
            log_.AddLog(LK_INFO, u"event %d."_s, event);
            if (event == 1000)
                std::this_thread::sleep_for(1s);
            // SIGKILL runs no destructors, so the file holds just what was written until then.
            // Event 1001 comes right before it and may be lost; events up to 1000 had a second.
            if (event == 1001)
                ::raise(SIGKILL);
        }
    }
    ::waitpid(program, nullptr, 0);
    EXPECT_TRUE(written().contains("    event 0.\n"));
    EXPECT_TRUE(written().contains("    event 1000.\n"));
}

TEST_F(TextLog, ReadsBackIntoTheSameTreeWhoeverLoggedInBetween)
{
    {
        const TextLogFile file(log_.log_group(), name_);
        const ObjectLog one(log_, u"1"_s, u"one"_s);
        const ObjectLog two(log_, u"2"_s, u"two"_s);
        const ObjectLog below(one, u"3"_s, u"below one"_s);
        // The four logs take turns, so the groups are never written in one piece and the reader
        // has to sort each event back into its group.
        for (int i = 0; i < 3; ++i) {
            one.AddLog(TLogEvent(LK_INFO, u"event %d"_s, i).AddLogText(u"more"_s));
            below.AddLog(LK_WARNING, u"event %d"_s, i);
            two.AddLog(LK_ERROR, u"event %d"_s, i);
            log_.AddLog(LK_INFO, u"event %d"_s, i);
        }
        two.AddLog(LK_INFO, u"last in two"_s);
        log_.AddLog(LK_INFO, u"blanks behind are no indentation      "_s);
    }
    const LogGroupPtr loaded = LoadFromFile(name_).root;
    ASSERT_NE(loaded, nullptr);
    const auto print_all = [](const TLogGroup &log) {
        QString text;
        for (const LogEventPtr &event : log.child_list())
            text += print(*event);
        return text.trimmed().toStdString();
    };
    EXPECT_EQ(print_all(*loaded), print_all(*root_));
    // The events were logged at the current time, so this day can only come from the file name.
    EXPECT_EQ(loaded->child_list().first()->when.toLocalTime().date(), QDate(2026, 12, 15));
}

TEST_F(TextLog, ReadsTheOtherWaysToWriteOne)
{
    // The newest event stands on top and yet has to load as the last, so the first of the two
    // most_recent lines counts.
    const QString text = u":std_log=\r\n:CRASH_LOG='x.log'\r\n:event_header='{time}  {type}'\r\n"
                         ":most_recent=first\r\n:most_recent=last\r\n\r\n"
                         "02:00:00.000  warn            [x] last\r\n"
                         "                             [x] of the text\r\n"
                         "                             ^^^Repeated 7 times in 2 second(s)\r\n"
                         "01:00:00.000  Strange         [ ] first\r\n"_s;
    const QString file = folder_.filePath(u"x.log"_s);
    put(file, QStringEncoder(QStringConverter::Utf16LE, QStringConverter::Flag::WriteBom)(text));

    const LogGroupPtr log = LoadFromFile(file).root;
    ASSERT_NE(log, nullptr);
    ASSERT_EQ(log->child_list().size(), 2);
    const LogEventPtr first = log->child_list().first();
    const LogEventPtr last = log->child_list().last();
    EXPECT_EQ(first->text(), check_symbol(ECheckValue::cv_white_square) + u"first"_s);
    // A kind the reader doesn't know becomes a decoration, and the event is kept.
    EXPECT_EQ(first->kind, LK_DECORATION);
    // Only a mark at the start of an event turns into a symbol; on a continuation line it stays
    // text.
    EXPECT_EQ(last->text(), check_symbol(ECheckValue::cv_checkbox_with_check) + u"last\n[x] of the text"_s);
    EXPECT_EQ(last->kind, LK_WARNING);
    // The line with the carets is no text: it yields the count of 7 and, 2 seconds after the
    // event's own time, the time of the last repetition.
    EXPECT_EQ(last->repeat_count, 7u);
    EXPECT_EQ(last->when.msecsTo(last->last_when()), 2000);
}

TEST_F(TextLog, ASessionBeginsAndEndsItAndTakesInWarnings)
{
    // QCoreApplication keeps references to the count and the arguments, so both have to outlive
    // it.
    int count = 1;
    char *arguments[] = {const_cast<char *>("test"), nullptr};
    const QCoreApplication program(count, arguments);
    // Decides where the session puts its file, so it has to be set before the session begins.
    qputenv("XDG_STATE_HOME", folder_.path().toUtf8());
    QString name;
    {
        const LogSession session(u"Test.log"_s);
        name = session.file_name();
        log_startup_information();
        // Goes through Qt's own message function and still has to arrive as an event of the
        // session.
        qWarning("disk %d is full", 5);
    }
    EXPECT_THAT(name.toStdString(), testing::MatchesRegex(folder_.path().toStdString() +
                                                          "/ZEM/Test\\.[0-9]+\\.[0-9]+\\.[0-9]+\\.log"));
    const LogGroupPtr log = LoadFromFile(name).root;
    ASSERT_NE(log, nullptr);
    const QList<LogEventPtr> events = log->child_list();
    // The start, the group with the startup information, the warning and the stop, which is
    // written when the session is destroyed.
    ASSERT_EQ(events.size(), 4);
    EXPECT_TRUE(events[0]->text().startsWith(QFileInfo(program_path()).fileName() +
                                             u":%1 Log session start "_s.arg(::getpid())));
    EXPECT_EQ(events[1]->child_list().size(), 4) << "command line, program, memory and processor";
    EXPECT_EQ(events[2]->text(), u"disk 5 is full"_s);
    EXPECT_TRUE(events[3]->text().contains(u" Log session stop after "_s));
}

TEST_F(TextLog, WhatHasNoNameGetsOne)
{
    qputenv("XDG_STATE_HOME", folder_.path().toUtf8());
    const QString file_name = LogSession(QString()).file_name();
    EXPECT_THAT(file_name.toStdString(), testing::ContainsRegex("/ZEM/test_log\\.[0-9.]+\\.log$"));

    const TLogEvent title(LK_GROUP, u"title"_s);
    // Without an id of its own a group gets a new one in braces: 32 upper-case hexadecimal digits
    // and 4 dashes, different for each group.
    const QString id = root_->new_group({}, title)->group_id();
    EXPECT_THAT(id.toStdString(), testing::MatchesRegex("\\{[0-9A-F-]{36}\\}"));
    EXPECT_NE(root_->new_group({}, title)->group_id(), id);
}

TEST(StartupReport, HidesArgumentsAndWhatAHiddenOneAnnounces)
{
    // The word is found in any case and anywhere in an argument. "byPASS" hides only itself, while
    // "--password" also hides the value behind it. The program's name is listed as #00 but not
    // counted, hence 4 parameters.
    const QStringList arguments{u"app"_s, u"byPASS"_s, u"shown"_s, u"--password"_s, u"abc"_s};
    EXPECT_EQ(commandline_event(arguments, u"pass"_s).text().toStdString(),
              "Command line: 4 parameter(s)\nArg #00: \"app\"\nArg #01: ********\nArg #02: \"shown\"\n"
              "Arg #03: ********\nArg #04: ********");
}
