/*
 * Tests the dialog that asks one question and the label that shows its text. The Dialog helper
 * opens a TGeneralDialog with a single action and collects in done what was run. The tests press
 * buttons or emit the signals of the label, then look at the result: an answer closes the window,
 * while actions and calls leave it open. The label is also tested alone, with encoded text, hints
 * for its links and a style dictionary that it outlives.
 */
#include "core/text/html.h"
#include "gui/controls/css_dictionary.h"
#include "gui/controls/html_label.h"
#include "gui/controls/switch.h"
#include "gui/questions/general_dialog.h"
#include "tests/core/wait_for.h"
#include "tests/gui/children.h"

#include <QAccessible>
#include <QPushButton>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

struct Dialog {
    explicit Dialog(const TNotificationInstance &question) : window(question, actions, nullptr)
    {
        // open() returns at once, unlike exec(), so the test can press the buttons itself.
        window.open();
    }

    // The global helper has the same name as this method, hence the leading colons.
    QPushButton *button(const QString &caption) const { return ::button<QPushButton>(window, caption); }
    void click_in_text(const QString &link) const
    {
        // Emits what a click on a link would; the link needn't occur in the text.
        emit child<TCSSLookupHtLabel>(window)->linkActivated(link);
    }

    // Members are initialised in the order of their declaration: actions has to exist before
    // window, which is built from it.
    QStringList done = {};
    const ActionTable actions = {{u"show_log"_s, [this](QStringList &) {
                                      done += u"log"_s;
                                      return EActionResult::action_completed;
                                  }}};
    TGeneralDialog window;
};

TEST(GeneralDialog, GivesTheAnswerOfItsButtons)
{
    Dialog dialog(
        {.uid = u"q"_s,
         .dialog_buttons = {standard_button(answer::Yes, u"Do it"_s), standard_button(answer::No)}});
    EXPECT_TRUE(dialog.button(u"Yes"_s)->isDefault());
    EXPECT_EQ(dialog.button(u"Yes"_s)->toolTip(), u"Do it"_s);
    dialog.button(u"No"_s)->click();
    EXPECT_FALSE(dialog.window.isVisible());
    // The result of the dialog is the number of the answer, not Qt's Accepted or Rejected.
    EXPECT_EQ(dialog.window.result(), answer::No);
}

TEST(GeneralDialog, StaysOpenForButtonsWithoutAnAnswer)
{
    // The callbacks refer to the dialog that is still being built here, which works because they
    // run only on a later click. A link "call:name" looks its name up in calls, and an unknown
    // name does nothing.
    Dialog dialog(
        {.uid = u"q"_s,
         .dialog_buttons = {standard_button(answer::OpenLog),
                            create_button(u"Look"_s, answer::None, {}, [&] { dialog.done += u"look"_s; })},
         .calls = {{u"close_browser"_s, [&] { dialog.done += u"call"_s; }}}});
    dialog.button(u"Open log"_s)->click();
    dialog.button(u"Look"_s)->click();
    dialog.click_in_text(u"call:close_browser"_s);
    dialog.click_in_text(u"call:unknown"_s);
    EXPECT_TRUE(dialog.window.isVisible());
    EXPECT_EQ(dialog.done, (QStringList{u"log"_s, u"look"_s, u"call"_s}));
}

TEST(GeneralDialog, IsAnsweredFromItsText)
{
    // The button element inside the text is turned into a link that carries its modalresult: 6
    // becomes "answer:6", which is Yes.
    Dialog dialog(
        {.uid = u"q"_s,
         .body = u"Get <button type=\"button\" class=\"button-zem\" modalresult=\"6\">all</button> of it"_s,
         .show_remember = true});
    EXPECT_TRUE(child<TCSSLookupHtLabel>(dialog.window)->text().contains(u"href=\"answer:6\""_s));
    // Has to be switched before the link is used, since the answer ends the dialog.
    child<Switch>(dialog.window)->click();
    dialog.click_in_text(u"answer:6"_s);
    EXPECT_EQ(dialog.window.result(), answer::Yes);
    EXPECT_TRUE(dialog.window.remember_checked());
}

TEST(GeneralDialog, PressesAButtonByItself)
{
    Dialog dialog({.uid = u"q"_s,
                   .dialog_buttons = {standard_button(answer::Ok), standard_button(answer::Cancel)},
                   .auto_answer = answer::Ok,
                   .auto_answer_delay = std::chrono::seconds(2)});
    // The caption counts down the remaining seconds, from Ok(2) to Ok(1), before the button is
    // pressed. The lookup therefore needs the number too.
    EXPECT_TRUE(dialog.button(u"Ok(2)"_s));
    EXPECT_TRUE(wait_for([&] { return dialog.button(u"Ok(1)"_s); }));
    EXPECT_TRUE(wait_for([&] { return !dialog.window.isVisible(); }));
    EXPECT_EQ(dialog.window.result(), answer::Ok);
}

TEST(HtmlLabel, ShowsTextsFromOutsideLiterally)
{
    const QString title = u"<b>Fish & \"Chips\"</b>"_s;
    TCSSLookupHtLabel label(u"<p>%1</p>"_s.arg(html_encode(title)));
    // The accessible name is the text as a reader gets it, after the markup has been interpreted.
    // It has to equal the title from before the encoding.
    EXPECT_EQ(QAccessible::queryAccessibleInterface(&label)->text(QAccessible::Name).trimmed(), title);
}

TEST(HtmlLabel, TellsOfTheLinkUnderThePointer)
{
    TCSSLookupHtLabel label(
        u"<a href=\"https://x.org/?a&amp;b\" data-hint=\"Help\">a</a> <a href=\"https://y.org\">b</a>"_s);
    // Emits what Qt sends when the pointer moves onto a link, or, with an empty address, off it.
    // The address arrives decoded, so "?a&amp;b" in the text is asked for as "?a&b". A link
    // without data-hint shows its address.
    const auto hint = [&](const QString &link) {
        emit label.linkHovered(link);
        return label.toolTip();
    };
    EXPECT_TRUE(hint(u"https://x.org/?a&b"_s).contains(u">Help<"_s));
    EXPECT_TRUE(hint(u"https://y.org"_s).contains(u">https://y.org<"_s));
    EXPECT_TRUE(hint({}).isEmpty());
}

TEST(HtmlLabel, FollowsItsDictionaryAsLongAsThatLives)
{
    TCSSLookupHtLabel label(u"<p>text</p>"_s);
    {
        TCSSDictionary dictionary;
        dictionary.set_css(u"DarkTheme"_s, u"p { color: white; }"_s);
        label.set_css_dictionary(&dictionary);
        // A style has no effect until its name is made the default. The names differ in case,
        // "DarkTheme" and "darktheme", and still have to match.
        EXPECT_FALSE(label.text().contains(u"color"_s));
        dictionary.set_default_css(u"darktheme"_s);
        EXPECT_TRUE(label.text().contains(u"color: white"_s));
    }
    // The dictionary was destroyed at the end of the block, so the label must no longer refer to
    // it when it builds its text anew.
    label.set_html(u"<p>another</p>"_s);
    EXPECT_TRUE(label.text().contains(u".enhanced"_s));
}

} // namespace
