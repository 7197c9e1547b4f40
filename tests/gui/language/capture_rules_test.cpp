/*
 * Tries the rules that choose which texts of an object are offered for translation. First come
 * single rules on a QLineEdit, with filters on its other properties, then the default set's
 * judgement on whether a string is a text at all.
 */
#include "gui/language/capture_rules.h"

#include <QLineEdit>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(CaptureRules, AFilterAsksOtherPropertiesOfTheObject)
{
    QLineEdit edit(u"Close"_s);
    edit.setObjectName(u"Name"_s);
    edit.setMaxLength(20);
    edit.setProperty("ratio", 1.5);
    // Each line filters a rule for "text". readOnly is false here, yet "<True" does not pass, so
    // booleans are not compared by order. A property that is missing fails, names match in either
    // case, and a line without an operator filters nothing.
    const std::pair<QString, bool> cases[] = {
        {u".readOnly=False"_s, true},  {u".readOnly=True"_s, false}, {u".readOnly<True"_s, false},
        {u".maxLength >= 20"_s, true}, {u".maxLength<>20"_s, false}, {u".text=\"Close\""_s, true},
        {u".ratio<1.75"_s, true},      {u".ratio>2"_s, false},       {u".missing=1"_s, false},
        {u"!name.="_s, false},         {u"!other.="_s, true},        {u"no operator"_s, true},
    };
    for (const auto &[line, passes] : cases) {
        const Tcaptured_property rule{"text", TPropertyType::string_property, {line}};
        EXPECT_EQ(rule.is_captured(edit).has_value(), passes) << line.toStdString();
    }
    EXPECT_FALSE(Tcaptured_property{"maxLength"}.is_captured(edit)); // no text
    EXPECT_TRUE((Tcaptured_property{"font", TPropertyType::font_property}.is_captured(edit)));

    QObject owner;
    owner.setProperty("field", QVariant::fromValue(&edit));
    // The path is followed through the pointer in "field", so the owner that is reported is the
    // edit and not the object asked.
    EXPECT_EQ(Tcaptured_property{"field.text"}.is_captured(owner).value().owner, &edit);
    EXPECT_FALSE(Tcaptured_property{"other.text"}.is_captured(owner));
}

TEST(CaptureRules, LeaveAloneWhatIsNoText)
{
    const Tcaptured_properties capture = Tcaptured_properties::defaults();
    // "Label1" is left alone because it repeats the component's name, while "4 files" has a word
    // next to its number.
    for (const QString &text : {u"x"_s, u"1.5"_s, u"##"_s, u"xxx MB"_s, u"Label1"_s})
        EXPECT_FALSE(capture.IsLocalisableString(text, u"Label1"_s, u"text"_s)) << text.toStdString();
    for (const QString &text : {u"Ok"_s, u"4 files"_s})
        EXPECT_TRUE(capture.IsLocalisableString(text, u"Label1"_s, u"text"_s)) << text.toStdString();
}

} // namespace
