/*
 * Shows the choices of a setting as two lists and reports the outcome when the user moves, orders
 * or numbers entries. The items themselves hold the state: id, title and number sit in item roles,
 * and entries() reads them back from the lists. Buttons, drags and the number field all change a
 * list model, whose signals queue take_change; that compares the lists with entries_ and calls
 * changed_ if they differ. set_entries fills the lists from outside and brings entries_ up to
 * date, so its own changes aren't reported.
 */
#include "gui/settings/selection_list.h"

#include "core/locale/international.h"
#include "core/locale/retranslation.h"
#include "core/locale/translation.h"
#include "gui/controls/height_grip.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/label.h"
#include "gui/controls/layouts.h"
#include "gui/language/flags.h"
#include "gui/settings/field_edge.h"

#include <QLabel>
#include <QSpinBox>
#include <QStyledItemDelegate>

#include <algorithm>
#include <set>

using namespace Qt::StringLiterals;

namespace {

constexpr int id_role = Qt::UserRole;
// The translated title without a number; set_number builds the shown text from it each time, so
// suffixes don't pile up.
constexpr int title_role = Qt::UserRole + 1;
constexpr int number_role = Qt::UserRole + 2;
constexpr int highest_number = 99;

// They stay chosen, for the next button.
void move_selected(QListWidget *from, QListWidget *to)
{
    // The items are collected before any of them moves, since selecting the first one in `to`
    // clears the selection of `from`. They are sorted by row because selectedItems() promises no
    // order.
    QList<QListWidgetItem *> items = from->selectedItems();
    std::ranges::sort(items, {}, [from](const QListWidgetItem *item) { return from->row(item); });
    for (QListWidgetItem *item : items) {
        to->addItem(from->takeItem(from->row(item)));
        to->setCurrentItem(item, QItemSelectionModel::Select);
    }
}

// Puts "#1", "#2", ... before the items, wherever they move. An item's number is edited in a field at its
// end.
class PositionDelegate : public QStyledItemDelegate {
public:
    using SetNumber = std::function<void(int row, int number)>;

    PositionDelegate(const SetNumber &set_number, QObject *parent)
        : QStyledItemDelegate(parent), set_number_(set_number)
    {
    }

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &,
                          const QModelIndex &index) const override
    {
        auto *field = new QSpinBox(parent);
        field->setRange(0, highest_number);
        field->setSpecialValueText(u"∞"_s);
        // Set before the connection is made, so opening the field doesn't count as a change. The
        // persistent index below follows the item if rows shift while the field is open.
        field->setValue(index.data(number_role).toInt());
        connect(field, &QSpinBox::valueChanged, this,
                [this, item = QPersistentModelIndex(index)](int number) { set_number_(item.row(), number); });
        return field;
    }

    // The field hands on each change by itself.
    void setEditorData(QWidget *, const QModelIndex &) const override {}
    // The inherited version would write the bare number to the item's edit role, which in a
    // QListWidgetItem is also its shown text.
    void setModelData(QWidget *, QAbstractItemModel *, const QModelIndex &) const override {}

    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                              const QModelIndex &) const override
    {
        // Moves only the left edge: in a row 300 wide, a field that wants 60 starts at 240 and
        // ends with the row.
        editor->setGeometry(option.rect.adjusted(option.rect.width() - editor->sizeHint().width(), 0, 0, 0));
    }

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        // Only the painted text gets the position, so nothing stored has to be renumbered when
        // items move; row 0 is painted as "#1".
        option->text.prepend(u"#%1  "_s.arg(index.row() + 1));
    }

private:
    const SetNumber set_number_;
};

QLabel *caption(const QString &text, QWidget *list)
{
    list->setAccessibleName(text);
    return make_label(text, u"hint"_s);
}

} // namespace

SelectionList::SelectionList(const QList<TOptionChoice> &choices, bool has_numbers,
                             const std::function<void(const Entries &)> &changed, const Describe &describe)
    : choices_(choices),
      has_numbers_(has_numbers),
      changed_(changed),
      available_(new QListWidget),
      selected_(new QListWidget)
{
    for (const auto &[list, other] : {std::pair(available_, selected_), std::pair(selected_, available_)}) {
        // What is chosen in one of them is what the buttons move.
        connect(list, &QListWidget::itemSelectionChanged, this, [list, other] {
            // Clearing the other list sends this signal there too, with nothing selected, and the
            // test ends it at that point. So a selection stands in one list at a time, which
            // move_chosen relies on.
            if (!list->selectedItems().isEmpty())
                other->clearSelection();
        });
        list->setUniformItemSizes(true); // measuring languages in all scripts would take seconds
        list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        list->setSelectionMode(QAbstractItemView::ExtendedSelection);
        list->setDragDropMode(QAbstractItemView::DragDrop);
        // Otherwise a plain drag could copy, and the entry would stand in both lists.
        list->setDefaultDropAction(Qt::MoveAction);
        // A drag adds items before it removes them, so the change is taken once both are done.
        const auto take_later = [this] {
            QMetaObject::invokeMethod(this, &SelectionList::take_change, Qt::QueuedConnection);
        };
        connect(list->model(), &QAbstractItemModel::rowsInserted, this, take_later);
        connect(list->model(), &QAbstractItemModel::rowsRemoved, this, take_later);
        connect(list->model(), &QAbstractItemModel::rowsMoved, this, take_later);
        // Number edits arrive this way. So do the icons set by give_flags, but they leave
        // entries() as it was and nothing is reported.
        connect(list->model(), &QAbstractItemModel::dataChanged, this, take_later);
    }

    // A view doesn't take ownership of its delegate, hence the parent.
    selected_->setItemDelegate(new PositionDelegate(
        [this](int row, int number) { set_number(selected_->item(row), number); }, selected_));
    available_->setEditTriggers(QAbstractItemView::NoEditTriggers);
    selected_->setEditTriggers(QAbstractItemView::DoubleClicked | QAbstractItemView::SelectedClicked |
                               QAbstractItemView::EditKeyPressed);
    const auto describe_item = [describe](const QListWidgetItem *item) {
        describe(item ? item->toolTip() : QString());
    };
    connect(selected_, &QListWidget::currentItemChanged, this, describe_item);
    // Clicking the item that is already current sends no currentItemChanged, so the click is
    // needed to bring its hint back.
    connect(selected_, &QListWidget::itemClicked, this, describe_item);

    QBoxLayout *buttons = in_column({free_room()}, 2);
    const auto add_button = [buttons](const QString &icon, const QString &text,
                                      const std::function<void()> &click) {
        buttons->addWidget(icon_button(icon, text, click));
    };
    add_button(u"chevron-right"_s, translate(u"Add"_s), [this] { move_selected(available_, selected_); });
    add_button(u"chevron-left"_s, translate(u"Remove"_s), [this] { move_selected(selected_, available_); });
    add_button(u"arrow-up"_s, translate(u"Up"_s), [this] { move_chosen(-1); });
    add_button(u"arrow-down"_s, translate(u"Down"_s), [this] { move_chosen(1); });
    if (has_numbers_) {
        add_button(u"add"_s, translate(u"More"_s), [this] { change_number(1); });
        add_button(u"minus"_s, translate(u"Fewer"_s), [this] { change_number(-1); });
    }
    // Item 0 is the free room, 1 and 2 are Add and Remove, so repeating starts with Up at 3. This
    // must run before the stretch is added, as that item has no widget to cast.
    for (int index = 3; index < buttons->count(); ++index) // an entry may have a long way to go
        static_cast<QToolButton *>(buttons->itemAt(index)->widget())->setAutoRepeat(true);
    buttons->addStretch();

    auto *layout = new QGridLayout(this);
    layout->setContentsMargins(0, 0, field_gap + button_width, 0);
    layout->setVerticalSpacing(4);
    layout->addWidget(caption(translate(u"Available"_s), available_), 0, 0);
    layout->addWidget(caption(translate(u"Selected"_s), selected_), 0, 2);
    layout->addWidget(available_, 1, 0);
    layout->addLayout(buttons, 1, 1);
    layout->addWidget(selected_, 1, 2);
    layout->addWidget(new HeightGrip(this), 2, 0, 1, 3);
    setFixedHeight(200);
}

void SelectionList::set_entries(const Entries &entries)
{
    available_->clear();
    selected_->clear();
    std::set<QString> used;
    // The selected items take their order from `entries`, not from the choices. An id that matches
    // no choice is dropped.
    for (const TSettingIdNumber &entry : entries)
        for (const TOptionChoice &choice : choices_)
            if (*choice.value.get<QString>() == entry.id) {
                add_item(choice, entry);
                used.insert(entry.id);
            }
    // Without numbers, each choice not used above goes to the available list. With numbers nothing
    // is filled in: `entries` has to carry the unselected ones itself, with `enabled` false.
    for (const TOptionChoice &choice : choices_)
        if (const QString id = *choice.value.get<QString>(); !has_numbers_ && !used.contains(id))
            add_item(choice, {.id = id, .enabled = false});
    give_flags();
    // The calls of take_change that filling the lists has queued run after this and find no
    // difference.
    entries_ = this->entries();
}

void SelectionList::add_item(const TOptionChoice &choice, const TSettingIdNumber &entry)
{
    auto *item = new QListWidgetItem;
    item->setData(id_role, entry.id);
    item->setData(title_role, translate(choice.title));
    item->setToolTip(translate(choice.hint));
    item->setFlags(item->flags().setFlag(Qt::ItemIsEditable, has_numbers_));
    set_number(item, entry.number);
    (entry.enabled ? selected_ : available_)->addItem(item);
}

void SelectionList::set_number(QListWidgetItem *item, int number) const
{
    const QString title = item->data(title_role).toString();
    const auto with_number = [number](const QString &text) {
        return u"%1 × %2"_s.arg(text, number > 0 ? QString::number(number) : u"∞"_s);
    };
    item->setData(number_role, number);
    // With the title "English", 3 gives "English × 3" and 0 gives "English × ∞".
    item->setText(has_numbers_ ? derive(title, with_number) : title);
}

void SelectionList::move_chosen(int distance)
{
    // The list with a selection is the one meant. Just its current row moves, even if several are
    // selected.
    QListWidget *list = available_->selectedItems().isEmpty() ? selected_ : available_;
    const int row = list->currentRow();
    // This covers an empty list too, so the remainder below is never taken by zero.
    if (row < 0)
        return;
    // Beyond an end it comes back at the other.
    const int count = list->count();
    // `count` is from before the item is taken. Of five items, row 0 moved up goes to (0 - 1 + 5)
    // % 5 = 4, the end of the four that are left; row 4 moved down goes to 5 + 5 - 5 * 2 = 0, the
    // start.
    list->insertItem((row + distance + count) % count, list->takeItem(row));
    list->setCurrentRow((row + distance + count) % count, QItemSelectionModel::ClearAndSelect);
}

void SelectionList::change_number(int difference)
{
    // Each number changes by itself and stays within 0 and 99, so 99 plus one is still 99.
    for (QListWidgetItem *item : selected_->selectedItems())
        set_number(item, qBound(0, item->data(number_role).toInt() + difference, highest_number));
}

SelectionList::Entries SelectionList::entries() const
{
    Entries entries;
    // The selected entries come first, in their order. The available ones follow only with
    // numbers, marked as not enabled, so that their numbers are kept.
    for (const QListWidget *list : {selected_, available_})
        for (int row = 0; row < list->count() && (list == selected_ || has_numbers_); ++row) {
            const QListWidgetItem *item = list->item(row);
            entries += {item->data(id_role).toString(), item->data(number_role).toInt(), list == selected_};
        }
    return entries;
}

// An icon gets lost when its item is dragged.
void SelectionList::give_flags()
{
    for (const QListWidget *list : {available_, selected_})
        for (int row = 0; row < list->count() && !has_numbers_; ++row) { // its choices are languages, or all
            QListWidgetItem *item = list->item(row);
            // An item that has its icon is left alone: setIcon sends dataChanged, which queues
            // take_change and thereby this method again.
            if (!item->icon().isNull())
                continue;
            // An id that isn't a known language has no locale and gets the "un" flag.
            const TLocaleItem *locale = get_international().find_lang(item->data(id_role).toString());
            item->setIcon(locale ? language_flag(locale) : flag_icon(u"un"_s));
        }
}

void SelectionList::take_change()
{
    give_flags();
    if (const Entries now = entries(); now != entries_) {
        // Stored before the call, so that a set_entries made from within changed_ isn't
        // overwritten afterwards.
        entries_ = now;
        changed_(now);
    }
}
