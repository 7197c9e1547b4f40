#include "gui/settings/credential_list.h"
#include "gui/settings/selection_list.h"
#include "gui/settings/text_list.h"
#include "tests/gui/children.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QSpinBox>
#include <QToolButton>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

void click(const QWidget &editor, const QString &caption)
{
    button<QToolButton>(editor, caption)->click();
    QCoreApplication::processEvents();
}

TEST(TextList, LeavesOutBlankTexts)
{
    QStringList texts;
    TextList editor([&](const QStringList &changed, const SettingVerdict &) { texts = changed; });
    editor.set_texts({u"one"_s, u"two"_s, u"three"_s});
    auto *list = child<QListWidget>(editor);
    list->item(1)->setText(u" "_s);
    EXPECT_EQ(texts, (QStringList{u"one"_s, u"three"_s}));

    click(editor, u"Add"_s);
    list->currentItem()->setText(u"four"_s);
    EXPECT_EQ(texts, (QStringList{u"one"_s, u"three"_s, u"four"_s}));
}

TEST(TextList, RemovesWhatIsSelectedElseTheLast)
{
    QStringList texts;
    TextList editor([&](const QStringList &changed, const SettingVerdict &) { texts = changed; });
    editor.set_texts({u"a"_s, u"b"_s, u"c"_s, u"d"_s});
    auto *list = child<QListWidget>(editor);
    list->item(0)->setSelected(true);
    list->item(2)->setSelected(true);
    click(editor, u"Remove"_s);
    EXPECT_EQ(texts, (QStringList{u"b"_s, u"d"_s}));
    list->clearSelection();
    click(editor, u"Remove"_s);
    EXPECT_EQ(texts, QStringList{u"b"_s});

    editor.set_texts({u"a"_s, u"b"_s, u"c"_s, u"d"_s});
    list->setCurrentRow(1);
    click(editor, u"Remove"_s);
    click(editor, u"Remove"_s);
    EXPECT_EQ(texts, (QStringList{u"a"_s, u"d"_s})) << "what took its place is next";
}

TEST(TextList, AnEntryThatIsRefusedStandsForWhatItWas)
{
    QStringList texts;
    QString refusal;
    const auto take = [&](const QStringList &changed, const SettingVerdict &verdict) {
        texts = changed;
        refusal = verdict.description;
    };
    TextList editor(take, &check_pattern);
    editor.set_texts({u"a"_s, u"b"_s});
    auto *list = child<QListWidget>(editor);
    for (const auto &[text, reason] :
         {std::pair(u"("_s, u"Invalid regular expression"_s), {u"b"_s, u"already"_s}}) {
        list->item(0)->setText(text);
        EXPECT_EQ(texts, (QStringList{u"a"_s, u"b"_s}));
        EXPECT_TRUE(refusal.contains(reason)) << qPrintable(refusal);
    }
    list->item(0)->setText(u"(c)"_s);
    EXPECT_EQ(texts, (QStringList{u"(c)"_s, u"b"_s}));
    EXPECT_TRUE(refusal.isEmpty());
}

TEST(TextList, KeysLeadRoundFromEntryToEntryAndEachKeystrokeCounts)
{
    QStringList texts;
    TextList editor([&](const QStringList &changed, const SettingVerdict &) { texts = changed; });
    editor.set_texts({u"a"_s, u"b"_s});
    editor.show();
    const auto press = [&](Qt::Key key, const QString &text = {}) {
        QKeyEvent event(QEvent::KeyPress, key, {}, text);
        QCoreApplication::sendEvent(child<QLineEdit>(editor, &QWidget::isVisible), &event);
    };
    click(editor, u"Add"_s);
    press(Qt::Key_C, u"c"_s);
    press(Qt::Key_D, u"d"_s);
    press(Qt::Key_Return);
    press(Qt::Key_X, u"x"_s);
    EXPECT_EQ(texts, (QStringList{u"x"_s, u"b"_s, u"cd"_s}));
    press(Qt::Key_Up);
    EXPECT_EQ(child<QListWidget>(editor)->currentRow(), 2);
}

TEST(CredentialListEditor, EditsTheCredentialThatItShows)
{
    QList<TCredential> credentials;
    const auto edit = [](QWidget *, const QList<TCredential> &all, qsizetype index, const auto &apply) {
        apply({.friendly_name = all.value(index).friendly_name + u"+"_s});
    };
    CredentialListEditor editor(edit, [&](const QList<TCredential> &changed) { credentials = changed; });
    editor.set_credentials({{.friendly_name = u"a"_s}, {.friendly_name = u"b"_s}, {.friendly_name = u"c"_s}});
    const auto names = [&] {
        QString result;
        for (const TCredential &credential : credentials)
            result += credential.friendly_name + u' ';
        return result;
    };

    auto *list = child<QListWidget>(editor);
    list->setCurrentRow(1);
    click(editor, u"Remove"_s);
    list->setCurrentRow(1);
    click(editor, u"Edit"_s);
    EXPECT_EQ(names(), u"a c+ "_s);
    click(editor, u"Add"_s);
    EXPECT_EQ(names(), u"a c+ + "_s);
    EXPECT_EQ(list->selectedItems().size(), 1) << "what \"Remove\" takes";
    click(editor, u"Add"_s);
    EXPECT_EQ(names(), u"a c+ + "_s) << "a name that is taken is replaced";
    EXPECT_EQ(list->count(), 3);
}

class Selection : public testing::Test {
protected:
    std::unique_ptr<SelectionList> new_editor(bool has_numbers, const SelectionList::Entries &entries)
    {
        const QList<TOptionChoice> choices{
            {u"en"_s, u"English"_s, {}}, {u"fr"_s, u"French"_s, {}}, {u"de"_s, u"German"_s, {}}};
        auto editor = std::make_unique<SelectionList>(
            choices, has_numbers, [this](const SelectionList::Entries &changed) { entries_ = changed; },
            [](const QString &) {});
        editor->set_entries(entries);
        return editor;
    }
    static QListWidget *list(const QWidget &editor, const QString &name)
    {
        return child<QListWidget>(editor, [&](const QListWidget &l) { return l.accessibleName() == name; });
    }
    QString ids() const
    {
        QString result;
        for (const TSettingIdNumber &entry : entries_)
            result += entry.id + u' ';
        return result;
    }

    SelectionList::Entries entries_;
};

TEST_F(Selection, GoesToTheOtherListAndKeepsItsOrder)
{
    const auto editor = new_editor(false, {{.id = u"fr"_s}, {.id = u"unknown"_s}});
    QCoreApplication::processEvents();
    EXPECT_TRUE(entries_.isEmpty()) << "nobody has changed anything";

    list(*editor, u"Available"_s)->selectAll();
    click(*editor, u"Add"_s);
    EXPECT_EQ(ids(), u"fr en de "_s);
    click(*editor, u"Up"_s);
    EXPECT_EQ(ids(), u"fr de en "_s) << "what was added is chosen";
    list(*editor, u"Selected"_s)->setCurrentRow(0);
    click(*editor, u"Up"_s);
    EXPECT_EQ(ids(), u"de en fr "_s);
    click(*editor, u"Down"_s);
    EXPECT_EQ(ids(), u"fr de en "_s);
    click(*editor, u"Remove"_s);
    EXPECT_EQ(ids(), u"de en "_s);
}

TEST_F(Selection, ADraggedLanguageKeepsItsFlagAndTheKeysMoveWhatIsChosenInEitherList)
{
    const auto editor = new_editor(false, {});
    QListWidget &available = *list(*editor, u"Available"_s);
    QListWidget &selected = *list(*editor, u"Selected"_s);
    const std::unique_ptr<QMimeData> dragged(available.model()->mimeData({available.model()->index(0, 0)}));
    EXPECT_TRUE(selected.model()->dropMimeData(dragged.get(), Qt::CopyAction, 0, 0, {}));
    QCoreApplication::processEvents();
    EXPECT_FALSE(selected.item(0)->icon().isNull());

    selected.setCurrentRow(0);
    available.setCurrentRow(1);
    EXPECT_TRUE(selected.selectedItems().isEmpty());
    click(*editor, u"Up"_s);
    EXPECT_EQ(available.item(0)->text(), "French"_L1);
}

TEST_F(Selection, CountsWhereNumbersAreWanted)
{
    const auto editor = new_editor(true, {{.id = u"fr"_s}, {.id = u"de"_s, .number = 3, .enabled = false}});
    list(*editor, u"Selected"_s)->selectAll();
    EXPECT_EQ(list(*editor, u"Selected"_s)->item(0)->text(), u"French × ∞"_s);
    click(*editor, u"More"_s);
    EXPECT_EQ(entries_, (SelectionList::Entries{{u"fr"_s, 1, true}, {u"de"_s, 3, false}}));
    click(*editor, u"Fewer"_s);
    click(*editor, u"Fewer"_s);
    EXPECT_EQ(entries_.first().number, 0);

    QListWidget &chosen = *list(*editor, u"Selected"_s);
    chosen.editItem(chosen.item(0));
    child<QSpinBox>(chosen)->setValue(120);
    QCoreApplication::processEvents();
    EXPECT_EQ(entries_.first().number, 99);
    EXPECT_EQ(chosen.item(0)->text(), u"French × 99"_s);
}

} // namespace
