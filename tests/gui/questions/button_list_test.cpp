/*
 * Tests the short script that describes the buttons of a question, the standard buttons made from
 * answer numbers, and the link between a button and its control. ParseButtons turns the script
 * into TButtonRec entries and GetScript writes them back, so the two are also checked against each
 * other. The helper parsed() flattens the entries into plain texts that a table of cases can hold.
 */
#include "gui/questions/answer.h"
#include "gui/questions/button_list.h"

#include <gtest/gtest.h>

#include <stdexcept>

using namespace Qt::StringLiterals;

namespace {

// "caption|action|name=value|...", one text for each button.
QStringList parsed(const QString &script)
{
    QStringList buttons;
    for (const TButtonRec &button : ParseButtons(script)) {
        // The action always has its place, even when empty: "Ok<modalresult=1>" becomes
        // "Ok||modalresult=1".
        QStringList parts{button.Caption, button.Action};
        for (const auto &[name, value] : button.props)
            parts += name + u'=' + value;
        buttons += parts.join(u'|');
    }
    return buttons;
}

TEST(ParseButtons, ReadsCaptionsActionsAndProperties)
{
    // Names of properties become lower case while values keep theirs, and quotes protect commas
    // and spaces. Text on both sides of the brackets forms the caption, so "Two <...> words" keeps
    // two spaces. The escapes \x41 and \101 are hexadecimal and octal for the same letter A. Blank
    // entries are left out, as is a button whose quoted value never ends.
    const struct {
        QString script;
        QStringList buttons;
    } cases[] = {
        {u"Ok<modalresult=1>,Cancel<modalresult=2 hint=Stop>"_s,
         {u"Ok||modalresult=1"_s, u"Cancel||modalresult=2|hint=Stop"_s}},
        {u"Yes <ModalResult=6 Hint=Continue>"_s, {u"Yes||modalresult=6|hint=Continue"_s}},
        {u"Show<action=\"open /tmp, show_log\">"_s, {u"Show|open /tmp, show_log"_s}},
        {u"Two <onclick=a action=b> words"_s, {u"Two  words|b"_s}},
        {u"A <b>, C"_s, {u"A||b="_s, u"C|"_s}},
        {u"<modalresult=1>"_s, {u"<modalresult=1>|"_s}},
        {u"Empty<>,Open<"_s, {u"|"_s, u"|"_s}},
        {u"A<x=a\\x41-b y=\\101z>"_s, {u"A||x=aA-b|y=Az"_s}},
        {u"A<x=\"say \\\"hi\\\"\">"_s, {u"A||x=say \"hi\""_s}},
        {u"A,, ,B<x=\"never closed"_s, {u"A|"_s}},
        {u""_s, {}},
    };
    for (const auto &[script, buttons] : cases)
        EXPECT_EQ(parsed(script), buttons) << script.toStdString();
    // An unknown escape and a backslash at the very end are errors, unlike the unclosed quote
    // above, which only loses its button.
    EXPECT_THROW(ParseButtons(u"A<x=\\q>"), std::invalid_argument);
    EXPECT_THROW(ParseButtons(u"A<x=\\"), std::invalid_argument);
}

TEST(GetScript, GivesWhatParseButtonsReads)
{
    TButtonRec button = create_button(u" Close "_s, answer::Close, u"\"Really\" close"_s);
    button.Action = u"formclose 1"_s;
    const QString script = GetScript({button, {u"Plain"_s}});
    // The caption is trimmed, and the quotes inside the hint are dropped, since quotes enclose
    // each value here. A button with nothing but a caption is written without brackets.
    EXPECT_EQ(script, u"Close<action=\"formclose 1\" modalresult=\"8\" hint=\"Really close\">,Plain"_s);
    EXPECT_EQ(GetScript(ParseButtons(script)), script);
}

TEST(ButtonSet, IsTheStyleOfAMessageBoxOnlyWhenItFitsExactly)
{
    TButtonList buttons;
    // Yes is given twice but added once, hence three buttons.
    for (const int given : {answer::No, answer::Yes, answer::Yes, answer::OpenLog})
        add_standard_button(buttons, given);
    EXPECT_EQ(buttons.size(), 3);
    // 4 is the Windows style for Yes and No, in whatever order they were added; Open log doesn't
    // disturb it. With Cancel it becomes 3, and with Help no style fits, which gives 0.
    EXPECT_EQ(GetMSWindowsButtonSet(buttons), 4);
    add_standard_button(buttons, answer::Cancel);
    EXPECT_EQ(GetMSWindowsButtonSet(buttons), 3);
    add_standard_button(buttons, answer::Help);
    EXPECT_EQ(GetMSWindowsButtonSet(buttons), 0);
}

TEST(StandardButton, HasTheCaptionOfItsAnswer)
{
    EXPECT_EQ(standard_button(answer::Ok).Caption, u"Ok"_s);
    EXPECT_EQ(standard_button(answer::YesToAll).Caption, u"Yes to all"_s);
    EXPECT_EQ(standard_button(answer::Update).Caption, u"Update"_s);
    EXPECT_EQ(standard_button(answer::OpenLog).Caption, u"Open log"_s);
    // Numbers without a standard answer give an empty caption and no error.
    for (int without : {-1, 0, 15, 31, 53})
        EXPECT_EQ(standard_button(without).Caption, QString());
    EXPECT_EQ(standard_button(20).ModalResult(), 20);
}

TEST(ButtonList, KnowsTheControlsOfItsButtons)
{
    TButtonList buttons = ParseButtons(u"A,B,C");
    QObject control;
    const auto bind_second = [&](TButtonRec &button) {
        // The button comes by reference, so the control is stored in the list itself, where
        // FindButton looks for it. The callback returns false for B, which it binds, and true for
        // A and C.
        if (button.Caption == u"B"_s)
            button.Obj = &control;
        return !button.Obj;
    };
    EXPECT_EQ(ForEach(buttons, bind_second), 2);
    EXPECT_EQ(FindButton(buttons, &control).value().Caption, u"B"_s);
    ClearButtonObjects(buttons);
    // The control still exists; only the link to it has been cut, so the result is empty.
    EXPECT_FALSE(FindButton(buttons, &control));
}

} // namespace
