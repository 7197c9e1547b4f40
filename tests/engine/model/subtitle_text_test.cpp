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

} // namespace
