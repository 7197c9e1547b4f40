/*
 * Checks how texts are looked up and formatted, then how sizes and durations are worded. The
 * translation tests share the one translator that set_translator installs: without it a text comes
 * back unchanged, with it a known text is replaced, and an unknown or unfitting one falls back to
 * the original.
 */
#include "core/locale/amount_text.h"
#include "core/locale/international.h"
#include "core/locale/translation.h"
#include "core/locale/translator.h"

#include <QLocale>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// Knows two texts and returns nothing for others, which covers a hit, a miss and a format that
// doesn't fit.
class Dutch : public ITranslator {
public:
    const TLocaleItem *software_locale() const override { return get_international().find_lang(u"nl"_s); }
    std::optional<QString> have_translation(const QString &text) const override
    {
        if (text == "Cancel"_L1)
            return u"Annuleren"_s;
        if (text == "%d files"_L1)
            return u"%d bestanden van %s"_s; // asks for more than there is
        return {};
    }
};

class Translation : public testing::Test {
protected:
    // The translator outlives a test, so without this the Dutch one would still answer in a test
    // that expects none.
    void TearDown() override { set_translator(nullptr); }
};

TEST_F(Translation, LeavesTextsAsTheyAreAtFirst)
{
    EXPECT_EQ(translate(u"Cancel"_s), u"Cancel"_s);
    EXPECT_EQ(translate_fmt(u"%d files"_s, {3}), u"3 files"_s);
    EXPECT_EQ(translate_fmt(u"%d"_s, {u"abc"_s}), u"***Format ERROR*** %d"_s);
    EXPECT_EQ(translation_locale(), nullptr);
}

TEST_F(Translation, AsksTheTranslator)
{
    set_translator(std::make_shared<Dutch>());
    EXPECT_EQ(translate(u"Cancel"_s), u"Annuleren"_s);
    EXPECT_EQ(translate(u"Other"_s), u"Other"_s);
    EXPECT_EQ(translate_fmt(u"%s: %d"_s, {u"a"_s, 1}), u"a: 1"_s);
    EXPECT_EQ(translate_fmt(u"%d files"_s, {3}), u"3 files"_s);
    EXPECT_EQ(translation_locale()->lang_eng(), u"Dutch"_s);
}

TEST(AmountText, ShowsMegabytes)
{
    QLocale::setDefault(QLocale::c());
    // One byte short of a megabyte rounds to 1.00, but from 1048576 on the fraction is dropped:
    // 3670016 is 3.5 MB.
    const std::pair<qint64, QString> cases[] = {
        {0, u"0.00 MB."_s}, {1048575, u"1.00 MB."_s}, {1048576, u"1 MB."_s}, {3670016, u"3 MB."_s}};
    for (const auto &[bytes, text] : cases)
        EXPECT_EQ(size_in_mb_text(bytes), text);
}

TEST(AmountText, ShowsRoughDurations)
{
    // Seconds last until 90 and minutes until 90 minutes, and the number is cut, not rounded: 5399
    // / 60 is 89.98 and gives 89.
    const std::pair<qint64, QString> cases[] = {
        {-1, u"-"_s},
        {0, u"0 Second(s)"_s},
        {89, u"89 Second(s)"_s},
        {90, u"1 Minute(s)"_s},
        {5399, u"89 Minute(s)"_s},
        {5400, u"1 Hour(s)"_s},
        {108000, u"1 Day(s)"_s},
        {2591999, u"29 Day(s)"_s},
        {2592000, u"1 Month(s)"_s},
        {47303999, u"17 Month(s)"_s},
        {47304000, u"1 Year(s)"_s},
    };
    for (const auto &[seconds, text] : cases)
        EXPECT_EQ(duration_text(seconds), text);
}

} // namespace
