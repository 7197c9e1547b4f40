/*
 * Drives the language picker with mouse and keyboard, once with check boxes and once with a
 * multiple selection, and expects the same from both. The fixture offers three languages and a
 * disabled one, and collects in told each text that the picker announces. What matters is when a
 * choice is announced, when it is merely shown, and when it is taken back.
 */
#include "core/locale/international.h"
#include "gui/language/combo_lang.h"
#include "tests/print.h"

#include <QAbstractItemView>
#include <QLineEdit>
#include <QTest>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

class Picker : public testing::TestWithParam<Eselectmethod> {
protected:
    Picker()
    {
        for (const QString &code : {u"fr"_s, u"en"_s, u"de"_s}) {
            items += {code, code};
            items.last().set_locale(*get_international().find_lang(code));
        }
        // Row 3 can't be chosen, neither by a click nor by its code.
        items += {.id_main = u"nl"_s, .display_name = u"gone"_s, .enabled = false};
        picker.set_items(items);
        picker.show();
        QObject::connect(&picker, &TComboLang::languages_changed,
                         [this](const QString &text) { told += text; });
    }

    void click(int row)
    {
        const QAbstractItemView &view = *picker.view();
        // In a list with extended selection a plain click would drop the other rows; with Ctrl it
        // adds to them.
        QTest::mouseClick(view.viewport(), Qt::LeftButton, Qt::ControlModifier,
                          view.visualRect(view.model()->index(row, 0)).center());
    }

    QList<TLangItem> items;
    TComboLang picker{GetParam()};
    QStringList told;
};

TEST_P(Picker, StaysOpenWhileLanguagesAreChosenAndEscapeTakesBackWhatWasNotClicked)
{
    EXPECT_EQ(picker.currentText(), QString());
    // Without a text to edit, a click in the field opens the list; later on, with a text there, it
    // must not.
    QTest::mouseClick(picker.lineEdit(), Qt::LeftButton);
    for (const int row : {0, 1, 3})
        click(row);
    picker.set_items(items); // as when a subtitle arrives
    EXPECT_TRUE(picker.view()->isVisible());
    // The disabled row adds nothing, and neither does setting the items again. The codes come as
    // "en fr" although fr was clicked first.
    EXPECT_EQ(told, (QStringList{u"fr"_s, u"en fr"_s}));

    // NoUpdate moves the current row and selects nothing, so that Space is what chooses it.
    picker.view()->selectionModel()->setCurrentIndex(picker.model()->index(2, 0),
                                                     QItemSelectionModel::NoUpdate);
    QTest::keyClick(picker.view(), Qt::Key_Space);
    EXPECT_EQ(picker.currentText(), u"de en fr"_s);
    // The clicks were final, but the choice made with Space is undone, and the text goes from "de
    // en fr" back to "en fr".
    QTest::keyClick(picker.view(), Qt::Key_Escape);
    EXPECT_FALSE(picker.view()->isVisible());
    EXPECT_EQ(told.last(), u"en fr"_s);
    EXPECT_FALSE(picker.is_chosen(2));
    QTest::mouseClick(picker.lineEdit(), Qt::LeftButton); // now there is a text to edit
    EXPECT_FALSE(picker.view()->isVisible());

    picker.showPopup();
    QTest::keyClick(picker.view(), Qt::Key_Return);
    EXPECT_FALSE(picker.view()->isVisible());
    EXPECT_EQ(picker.currentText(), u"en fr"_s);
}

TEST_P(Picker, TypedCodesAndNamesChoose)
{
    // A three-letter code, a name in lower case and a disabled language, with a comma and a space
    // between them. The rows follow while typing, but nothing is announced before Return.
    QTest::keyClicks(&picker, u"ENG, german nl"_s);
    EXPECT_EQ((QList{picker.is_chosen(0), picker.is_chosen(1), picker.is_chosen(2), picker.is_chosen(3)}),
              (QList{false, true, true, false}));
    EXPECT_TRUE(told.isEmpty());
    QTest::keyClick(&picker, Qt::Key_Return);
    EXPECT_EQ(told, QStringList{u"de en"_s}) << "as if they had been ticked";

    // The address ends in "fr", which must not be picked out as French. Either text gives way to
    // the last valid choice.
    for (const QString &no_language : {u"klingon"_s, u"https://www.video.fr/"_s}) {
        picker.lineEdit()->selectAll();
        QTest::keyClicks(&picker, no_language + u'\r');
        EXPECT_EQ(picker.currentText(), "de en"_L1);
        EXPECT_TRUE(picker.is_chosen(1));
    }
    picker.lineEdit()->clear();
    // clear() doesn't end the editing, so the signal is sent by hand; an empty text takes the
    // choice back.
    emit picker.lineEdit()->editingFinished();
    EXPECT_EQ(told.last(), QString());
}

TEST_P(Picker, KeepsItsChoiceUnderAnotherMethodAndSize)
{
    // The alias counts in upper case only, so the "d" below chooses nothing; otherwise the last
    // line would read "de en fr". GERMAN is refused because the item already goes by that name.
    EXPECT_TRUE(items[2].add_alias(u"D"_s, Qt::CaseSensitive));
    EXPECT_FALSE(items[2].add_alias(u"GERMAN"_s));
    picker.set_items(items);
    picker.set_languages(u"fr d"_s);
    const bool had_boxes = GetParam() == Eselectmethod::checkbox;
    picker.set_select_method(had_boxes ? Eselectmethod::multiselect : Eselectmethod::checkbox);
    picker.set_item_size({300, 41});
    picker.showPopup();
    EXPECT_EQ(picker.model()->index(0, 0).data(Qt::CheckStateRole).isValid(), !had_boxes);
    EXPECT_EQ(QSize(picker.view()->window()->width(), picker.view()->sizeHintForRow(0)), QSize(300, 41));
    click(1);
    // set_languages was not announced; the click was, along with the choice that had been kept.
    EXPECT_EQ(told, QStringList{u"en fr"_s});
}

INSTANTIATE_TEST_SUITE_P(, Picker, testing::Values(Eselectmethod::checkbox, Eselectmethod::multiselect));

TEST(LanguageFlag, HasItsCountrysColours)
{
    TLangItem french{u"fr"_s, {}};
    french.set_locale(*get_international().find_lang(u"fr"_s));
    const QImage flag = french.flag.pixmap(40, 30).toImage();
    // In a width of 40, x = 5 lies in the left stripe and x = 35 in the right one. The factor of 2
    // leaves room for different shades.
    EXPECT_GT(flag.pixelColor(5, 15).blue(), 2 * flag.pixelColor(5, 15).red());
    EXPECT_GT(flag.pixelColor(35, 15).red(), 2 * flag.pixelColor(35, 15).blue());
}

} // namespace
