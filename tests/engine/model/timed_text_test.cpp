#include "engine/model/timed_text.h"
#include "tests/print.h"

#include <QStringList>
#include <QTime>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// "1.5-2 Hello|you", a cue after the other.
std::string cues(const QByteArray &body, const QByteArray &root = {})
{
    const QString subrip =
        QString::fromUtf8(subrip_of_ttml("\n<?xml version='1.0'?><tt xmlns='http://www.w3.org/ns/ttml' "
                                         "xmlns:ttp='http://www.w3.org/ns/ttml#parameter' " +
                                         root + ">" + body + "</tt>"));
    const auto seconds = [](const QString &time) {
        return QTime::fromString(time, u"HH:mm:ss,zzz"_s).msecsSinceStartOfDay() / 1000.0;
    };
    QStringList found;
    for (const QString &cue : subrip.split(u"\n\n"_s, Qt::SkipEmptyParts)) {
        const QStringList lines = cue.split(u'\n');
        const QStringList times = lines.value(1).split(u" --> "_s);
        EXPECT_EQ(lines.first().toInt(), found.size() + 1);
        found +=
            u"%1-%2 %3"_s.arg(seconds(times.first())).arg(seconds(times.last())).arg(lines.mid(2).join(u'|'));
    }
    return found.join(u' ').toStdString();
}

TEST(TimedText, HasTimesOfAllForms)
{
    const struct {
        const char *times;
        const char *root;
        const char *cue;
    } cases[] = {
        {"begin='00:01:02.5' end='00:01:04'", "", "62.5-64 Hi"},
        {"begin='1:00:00:12' end='1:00:01:00'", "ttp:frameRate='24'", "3600.5-3601 Hi"},
        {"begin='1.5s' dur='500ms'", "", "1.5-2 Hi"},
        {"begin='0.5m' end='0.01h'", "", "30-36 Hi"},
        {"begin='15000000t' end='20000000t'", "ttp:tickRate='10000000'", "1.5-2 Hi"},
        {"begin='30f' end='60f'", "ttp:frameRate='30' ttp:frameRateMultiplier='1000 1001'", "1.001-2.002 Hi"},
        {"begin='2s'", "", "2-7 Hi"},
        {"begin='2s' end='1s'", "", ""},
    };
    for (const auto &[times, root, cue] : cases)
        EXPECT_EQ(cues("<body><div><p " + QByteArray(times) + ">Hi</p></div></body>", root), cue) << times;
}

TEST(TimedText, ShowsEachTextWhenTheElementsAroundItAre)
{
    const std::pair<const char *, const char *> cases[] = {
        {"<body begin='10s'><div begin='5s' end='8s'><p begin='1s' end='1h'>Hi</p></div></body>", "16-18 Hi"},
        {"<body timeContainer='seq'><p dur='2s'>A</p><p dur='1s'>B</p></body>", "0-2 A 2-3 B"},
        {"<p end='3s'>I <span begin='1s'>see <span begin='1s'>you</span></span></p>",
         "0-1 I 1-2 I see 2-3 I see you"},
        {"<p begin='1s' end='3s'>Who?</p><p begin='2s' end='4s'>Me.</p>", "1-2 Who? 2-3 Who?|Me. 3-4 Me."},
        {"<p begin='2s' end='3s'>B</p><p begin='1s' end='2s'>A</p>", "1-2 A 2-3 B"},
    };
    for (const auto &[body, expected] : cases)
        EXPECT_EQ(cues(body), expected) << body;
}

TEST(TimedText, KeepsWordsAndLines)
{
    const std::pair<const char *, const char *> cases[] = {
        {"Tom\n   &amp; <span>Jerry</span><br/>\n  <br/> été", "0-1 Tom & Jerry|été"},
        {"<span xml:space='preserve'>Tom\n\n Jerry</span>", "0-1 Tom|Jerry"},
        {"<metadata><desc>a cat</desc></metadata>Tom", "0-1 Tom"},
        {"Tom&nbsp;&hellip; &odd;", "0-1 Tom … &odd;"},
        {" <br/> ", ""},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(cues("<head><title>No</title></head><p end='1s'>" + QByteArray(text) + "</p>"), expected)
            << text;
}

TEST(TimedText, RefusesWhatIsCutOrEndless)
{
    const QByteArray whole = "<tt><p end='1s'>Hi</p></tt>";
    EXPECT_FALSE(subrip_of_ttml(whole).isEmpty());
    EXPECT_EQ(subrip_of_ttml("<!DOCTYPE tt SYSTEM 'tt.dtd'>" + whole), subrip_of_ttml(whole));
    EXPECT_EQ(subrip_of_ttml(whole.chopped(5)), "");
    EXPECT_EQ(subrip_of_ttml("<!DOCTYPE tt [<!ENTITY a 'aaaa'>]><tt><p end='1s'>&a;</p></tt>"), "");
    EXPECT_EQ(subrip_of_ttml("<Error><p>Refused</p></Error>"), "");
    EXPECT_EQ(subrip_of_ttml("<!doctype html><title>Refused</title>"), "");
    for (const QByteArray other : {"WEBVTT\n", "<sami><body><sync start=1><p>Hi"})
        EXPECT_EQ(subrip_of_ttml(other), other);

    QByteArray crowd = "<tt>";
    for (int line = 0; line < 20'000; ++line)
        crowd += "<p begin='" + QByteArray::number(line) + "ms' end='1h'>Hello</p>";
    EXPECT_EQ(subrip_of_ttml(crowd + "</tt>"), "");
}

} // namespace
