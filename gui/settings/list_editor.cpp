/*
 * Puts a list beside a column of buttons and gives derived editors the steps they share: adding
 * buttons, appending an entry and removing the chosen ones. Removal returns the rows it took, by
 * which a derived class can drop the same entries from its own data.
 */
#include "gui/settings/list_editor.h"

#include "core/locale/translation.h"
#include "gui/controls/height_grip.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"
#include "gui/settings/field_edge.h"

#include <QShortcut>

using namespace Qt::StringLiterals;

ListEditor::ListEditor() : list_(new QListWidget), buttons_(in_column({free_room()}, 4))
{
    list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    setFocusProxy(list_);

    auto *layout = new QGridLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setVerticalSpacing(0);
    layout->setHorizontalSpacing(field_gap);
    layout->addWidget(list_, 0, 0);
    layout->addLayout(buttons_, 0, 1);
    layout->addWidget(new HeightGrip(this), 1, 0);
    setFixedHeight(150);
}

void ListEditor::add_button(const QString &icon, const QString &text, const std::function<void()> &click)
{
    // The free room stays last in the column, so the buttons gather at the top in the order they
    // are added.
    buttons_->insertWidget(buttons_->count() - 1, icon_button(icon, text, click));
}

void ListEditor::add_remove_button(const std::function<void()> &remove)
{
    add_button(u"trash"_s, translate(u"Remove"_s), remove);
    auto *key = new QShortcut(QKeySequence::Delete, list_);
    key->setContext(Qt::WidgetShortcut); // not while an entry is edited
    connect(key, &QShortcut::activated, this, remove);
}

void ListEditor::append(QListWidgetItem *item)
{
    list_->addItem(item);
    list_->setCurrentItem(item, QItemSelectionModel::ClearAndSelect); // else what was chosen stays so
    list_->setFocus();
}

QList<int> ListEditor::remove_chosen()
{
    QList<int> rows;
    for (int row = list_->count() - 1; row >= 0; --row)
        if (list_->item(row)->isSelected())
            rows += row;
    if (rows.isEmpty() && list_->count() > 0)
        rows += list_->count() - 1;
    // Falling order keeps the remaining rows valid: with 3 and 1 chosen, taking 3 leaves 1 in
    // place.
    for (int row : rows)
        delete list_->takeItem(row);
    // Removing 4 and 3 of five entries leaves three, so min(3, 2) picks row 2. An emptied list
    // gives -1, no current row.
    if (!rows.isEmpty()) // what took the place is next
        list_->setCurrentRow(std::min(rows.last(), list_->count() - 1));
    return rows;
}
