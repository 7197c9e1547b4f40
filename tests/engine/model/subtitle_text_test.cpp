#include "engine/model/subtitle_text.h"
#include "tests/print.h"

#include <QStringEncoder>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(SubtitleText, IsReadInTheEncodingThatItIsIn)
{
    const struct {
        const char *encoding;
        QString language;
        QString text;
    } cases[] = {
        {"UTF-8", u"ja"_s, u"日本語とé"_s},
        {"ISO-8859-1", u"fr"_s, u"Ça, c'est l'été"_s},
        {"Shift_JIS", u"ja"_s, u"日本語のテスト"_s},
        {"EUC-KR", u"ko"_s, u"한국어"_s},
        {"GB18030", u"zh-Hans"_s, u"简体中文"_s},
        {"Big5", u"zh-TW"_s, u"繁體中文"_s},
        {"windows-1251", u"ru"_s, u"Привет"_s},
        {"windows-1250", u"pl"_s, u"Zażółć gęślą jaźń"_s},
        {"UTF-16LE", u"fr"_s, u"été"_s},
        {"UTF-16BE", u"ja"_s, u"日本語"_s},
    };
    for (const auto &[encoding, language, text] : cases) {
        const QString cue = u"1\r\n00:00:00,100 --> 00:00:00,900\r\n%1\r\n"_s.arg(text);
        QByteArray file = QStringEncoder(encoding)(cue);
        EXPECT_EQ(subtitle_in_utf8(file, language), cue.toUtf8()) << encoding;
        if (QByteArrayView(encoding).startsWith("UTF-16"))
            file.prepend(QByteArrayView(encoding).endsWith("LE") ? "\xFF\xFE" : "\xFE\xFF");
        EXPECT_EQ(subtitle_in_utf8(file, language), cue.toUtf8()) << encoding << " with its mark";
    }
}

TEST(SubtitleText, KeepsOfAWebVttWhatFfmpegReadsToTheEnd)
{
    const QByteArray cue = "1\n00:01.500 --> 00:02.000 line:0\nПривет\n\n";
    const QByteArray last = "00:00:03.000 --> 00:00:04.000\nBye\n\n";
    QByteArray file = "WEBVTT\nKind: captions\n\nSTYLE\n::cue { color: red }\n\n\n" + cue +
                      "NOTE --> 1\n\nREGION\nid:a\n\n" + last;
    const QByteArray readable = "WEBVTT\nKind: captions\n\n" + cue + last;
    EXPECT_EQ(cues_alone(file), readable);
    EXPECT_EQ(cues_alone(file.replace("\n", "\r\n")), readable);
    EXPECT_TRUE(has_line(readable));
    EXPECT_FALSE(has_line(cues_alone("WEBVTT\n\nNOTE 00:00:01,000 --> 00:00:02,000\n")));

    const QByteArray subrip = "1\r\n00:00:01,000 --> 00:00:02,000\r\nSTYLE\r\n\r\n";
    EXPECT_EQ(cues_alone(subrip), subrip);
}

TEST(SubtitleText, HasLinesInEachKind)
{
    const std::pair<const char *, const char *> cases[] = {
        {"[Events]\nFormat: Start, End, Text\n", "Dialogue: 0:00:01.00,0:00:02.00,Hi\n"},
        {"<SAMI><HEAD><TITLE>12:30</TITLE></HEAD><BODY>\n", "<Sync Start=1000><P>Hi\n"},
        {"[ti:Waves]\r\n[length:02:30]\r\n", "[00:01.00]Hi\r\n"},
        {"Scenarist_SCC V1.0\n\n", "00:00:01:00\t9420 9420 c8e9 942f\n"},
    };
    for (const auto &[head, line] : cases) {
        EXPECT_FALSE(has_line(head)) << head;
        EXPECT_TRUE(has_line(QByteArray(head) + line)) << head;
    }
}

} // namespace
