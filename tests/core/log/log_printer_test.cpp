#include "core/log/duration_text.h"
#include "core/log/log.h"
#include "core/log/log_printer.h"
#include "core/log/log_search.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// 15 December 2026, 01:35:35.123, and two minutes after the group.
TLogEvent sample_event()
{
    TLogEvent event(LK_INFO, u"a"_s);
    event.AddLogText(check_box(true), u"b\nc"_s);
    event.when = QDateTime(QDate(2026, 12, 15), QTime(1, 35, 35, 123));
    event.when_ticks = {5'000'000'000};
    event.last_ticks = {128'250'000'000};
    event.thread_id = 77;
    event.category = u"net"_s;
    event.context = std::make_shared<TLogContext>(TLogContext{1, {}, {}, u"job 1: "_s});
    event.chrono.total_time = {61'500'000'000};
    return event;
}

} // namespace

TEST(Preprocess, ReplacesEachPlaceholderByItsValue)
{
    TLogEvent title(LK_GROUP, u"title"_s);
    title.when = QDateTime(QDate(2026, 12, 15), QTime(1, 33, 35, 123));
    title.when_ticks = {1'000'000'000};
    title.chrono.total_time = {123'000'000'000};
    const auto root = std::make_shared<TLogGroup>(u"root"_s);
    const auto group = root->new_group(u"group"_s, title);
    group->item_add(std::make_shared<TLogEvent>(sample_event()));
    const LogEventPtr event = group->child_list().first();

    const struct {
        QString format;
        QString text;
    } cases[] = {
        {u"{index}|{depth}|{indent}|{group}|{category}"_s, u"0|2|        |group|net"_s},
        {u"{thread_id}|{type}|{ticks}|{ticks_relative}"_s, u"77|Info|5000000000|4000000000"_s},
        {u"{date}|{date_short}|{time}|{time_short}"_s, u"2026-12-15|15 Dec|01:35:35.123|01:35:35"_s},
        {u"{last_date}|{last_date_short}|{last_time}|{last_time_short}"_s,
         u"2026-12-15|15 Dec|01:37:38.373|01:37:38"_s},
        {u"{time_relative}|{duration}"_s, u"2 minute(s)|2 minute(s) 3 second(s) 250 millisecond(s)"_s},
        {u"{last_time_relative}"_s, u"4 minute(s) 3 second(s) 250 millisecond(s)"_s},
        {u"{repeat_count}|{add_count}|{child_count}"_s, u"0|2|0"_s},
        {u"{text}"_s, u"job 1: a;\u2611b;c"_s},
        {u"{text_indent}"_s, u"job 1: a;  \u2611b;  c"_s},
        {u"{context}"_s, u"job 1: "_s},
        {u"{chrono_microseconds}|{chrono_milliseconds}|{chrono_seconds}"_s, u"61500000|61500|61"_s},
        {u"{chrono_time}|{chrono_time_short}|{chrono_percent}"_s, u"1:01.500|1:01|50.00"_s},
        {u"{Time} {unknown} { {time"_s, u"{Time} {unknown} { {time"_s},
        {u""_s, u""_s},
    };
    for (const auto &[format, text] : cases)
        EXPECT_EQ(preprocess(*event, format, false, u";").toStdString(), text.toStdString());
    EXPECT_EQ(preprocess(*event, u"{type}|{text}|{date_short}|", true, u";"),
              u"Info        |job 1: a;\u2611b;c|15 Dec |"_s);
    EXPECT_EQ(preprocess(TLogEvent(), u"{index}|{chrono_percent}|{group}", false), u"-1|100.00|"_s);
}

TEST(Print, ShowsAGroupWithWhatStandsInItAndNothingTwice)
{
    const ObjectLog log(u"group"_s, u"title"_s);
    log.AddLog(TLogEvent(LK_INFO, u"a"_s).AddLogText(u"b"_s));
    const LogGroupPtr group = log.log_group();

    QSet<quint32> printed;
    const LogStyle style{u"{type}", 4};
    EXPECT_EQ(print(*group, style, &printed), u"Group           title\n"
                                              "Info                a\n"
                                              "                    b\n"_s);
    EXPECT_EQ(print(*group->child_list().first(), style, &printed), QString());
}

TEST(Print, FollowsTheLayoutOfItsLogAndPicksACategory)
{
    const auto root = std::make_shared<TLogGroup>(u"root"_s);
    TLogEvent event(LK_INFO, u"a"_s);
    ObjectLog(root).AddLog(event);
    event.when = QDateTime(QDate(2026, 3, 5), QTime(14, 7, 9));
    event.category = u"net"_s;
    event.texts[0].checked = ECheckValue::cv_gear;
    ObjectLog(root).AddLog(event);

    root->layout().set_group_indent(20);
    root->layout().set_format_settings({.long_date = u"d.m.yy"_s, .long_time = u"hh-nn"_s});
    root->layout().set_check_string(ECheckValue::cv_gear, u"*"_s);
    EXPECT_EQ(print_category(*root, u"net"_s, {u"{date}{time}{indent}|"}),
              u"5.3.26    14-07       "_s + QString(16, u' ') + u"|*a\n"_s);
}

TEST(Search, GoesFromErrorToErrorInTheOrderOfTheTreeWhateverTheirTimes)
{
    const ObjectLog log(std::make_shared<TLogGroup>(u"root"_s));
    const ObjectLog one(log, u"one"_s);
    const ObjectLog two(log, u"two"_s);
    two.AddLog(LK_ERROR, u"c"_s);
    one.AddLog(LK_CRITICAL, u"a"_s);
    log.AddLog(LK_ERROR, u"d"_s);
    one.AddLog(LK_ERROR, u"b"_s);
    one.AddLog(LK_INFO, u"no error"_s);
    one.AddLog(LK_DECORATION, u"nor this"_s);
    const ObjectLog below(one, u"nor a group"_s);

    QString visited;
    for (LogEventPtr event; (event = select_next(*log.log_group(), event, log_error_kinds));)
        visited += event->text();
    EXPECT_EQ(visited, u"abcd"_s);
    EXPECT_EQ(select_last(*one.log_group(), LK_WARNING)->text(), u"b"_s);
    EXPECT_EQ(select_last(*two.log_group(), LK_CRITICAL), nullptr);
}

TEST(DurationText, IsReadBackAsTheSameDuration)
{
    EXPECT_EQ(exact_duration(0ms), u"0 second"_s);
    EXPECT_EQ(exact_duration(60s), u"1 minute(s)"_s);
    EXPECT_EQ(exact_duration(36h + 5ms), u"1 day(s) 12 hour(s) 5 millisecond(s)"_s);
    for (const auto duration : {0ms, 999ms, 123'250ms, 90'061'001ms})
        EXPECT_EQ(parse_duration(exact_duration(duration)), duration);
    EXPECT_EQ(parse_duration(u"within 2 HOURS"_s), 2h);
    EXPECT_EQ(parse_duration(u"2 hours for 3 files of 5 minutes"_s), 2h);
}
