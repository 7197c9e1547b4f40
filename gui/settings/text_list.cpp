/*
 * Lets the user edit a list of texts in place and reports the outcome after each keystroke. Every
 * item carries its original text and a mark for refusal beside the text shown. The delegate
 * commits each keystroke to the item, whose change leads to take_change; that goes through the
 * whole list again, sets the marks and hands the valid texts and one refusal to the owner's
 * callback.
 */
#include "gui/settings/text_list.h"

#include "core/locale/translation.h"
#include "core/text/html.h"
#include "gui/theme/icon.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QSignalBlocker>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;
using enum EAppSettingAcceptState;

namespace {

constexpr int original_role = Qt::UserRole;
constexpr int refused_role = Qt::UserRole + 1;

// The original is set while the item belongs to no list, so it raises no change. An added entry
// has an empty original, so it counts for nothing while it is refused.
QListWidgetItem *editable_item(const QString &text)
{
    auto *item = new QListWidgetItem(text);
    item->setData(original_role, text);
    item->setFlags(item->flags() | Qt::ItemIsEditable);
    return item;
}

// Shows what became of an entry, and lets the keys lead from one entry's field to the next.
class EntryDelegate : public QStyledItemDelegate {
public:
    EntryDelegate(const std::function<void(int distance)> &step, QObject *parent)
        : QStyledItemDelegate(parent), step_(step)
    {
    }

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &, const QModelIndex &) const override
    {
        auto *edit = new QLineEdit(parent);
        edit->setProperty("role", u"entry"_s);
        // Commits at each keystroke rather than at the end of editing. The signal comes from
        // typing only, so setEditorData can set the text without a commit in return.
        connect(edit, &QLineEdit::textEdited, this,
                [self = const_cast<EntryDelegate *>(this), edit] { emit self->commitData(edit); });
        return edit;
    }

    void setEditorData(QWidget *editor, const QModelIndex &index) const override
    {
        auto &edit = *static_cast<QLineEdit *>(editor);
        if (const QString text = index.data().toString(); text != edit.text()) // else the cursor would jump
            edit.setText(text);
    }

    void updateEditorGeometry(QWidget *editor, const QStyleOptionViewItem &option,
                              const QModelIndex &) const override
    {
        editor->setGeometry(option.rect);
    }

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        // Bold marks an entry that differs from its original, refused or not.
        option->font.setBold(index.data() != index.data(original_role));
        if (index.data(refused_role).toBool()) {
            option->font.setStrikeOut(true);
            option->features |= QStyleOptionViewItem::HasDecoration;
            option->icon = theme_icon(u"error"_s, ThemeRole::error);
            option->decorationPosition = QStyleOptionViewItem::Right;
        }
    }

    bool eventFilter(QObject *editor, QEvent *event) override
    {
        const auto *press = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
        // Keys of the number pad count like the others. With Shift or Ctrl held, the key goes to
        // the base class.
        if (press && (press->modifiers() & ~Qt::KeypadModifier) == Qt::NoModifier) {
            switch (press->key()) {
            case Qt::Key_Return:
            case Qt::Key_Enter:
            case Qt::Key_Down:
            case Qt::Key_Up:
                step_(press->key() == Qt::Key_Up ? -1 : 1);
                // The base class would take Return as the end of editing. Nothing is lost here, as
                // each keystroke is committed already.
                return true;
            }
        }
        return QStyledItemDelegate::eventFilter(editor, event);
    }

private:
    const std::function<void(int)> step_;
};

} // namespace

TextList::TextList(const Changed &changed, const Check &check) : changed_(changed), check_(check)
{
    list_->setItemDelegate(new EntryDelegate([this](int distance) { edit_neighbour(distance); }, list_));
    list_->setUniformItemSizes(true);
    list_->setIconSize({16, 16});
    list_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list_->setEditTriggers(list_->editTriggers() | QAbstractItemView::SelectedClicked);
    connect(list_, &QListWidget::itemChanged, this, &TextList::take_change);
    add_button(u"add"_s, translate(u"Add"_s), [this] {
        append(editable_item({}));
        list_->editItem(list_->currentItem());
    });
    // Removing an entry doesn't raise itemChanged, so the change is reported by hand.
    add_remove_button([this] {
        remove_chosen();
        take_change();
    });
}

// The texts given become the originals. Filling the list raises no itemChanged, so the owner isn't
// called back.
void TextList::set_texts(const QStringList &texts)
{
    list_->clear();
    for (const QString &text : texts)
        list_->addItem(editable_item(text));
}

void TextList::take_change()
{
    // Of two that are the same, the one that was there before stays.
    QSet<QString> taken;
    // Collects the unchanged entries first, wherever they stand. With a and b in the list,
    // changing b to a refuses the second entry, which goes on counting as b.
    for (int row = 0; row < list_->count(); ++row)
        if (const QListWidgetItem *item = list_->item(row); item->text() == item->data(original_role))
            taken += item->text();

    QStringList texts;
    SettingVerdict refusal;
    // Setting a mark below would otherwise raise itemChanged and call this method again.
    const QSignalBlocker blocker(list_); // the marks are no change
    for (int row = 0; row < list_->count(); ++row) {
        QListWidgetItem &item = *list_->item(row);
        const QString original = item.data(original_role).toString();
        SettingVerdict verdict;
        // Unchanged and blank entries are not checked. A duplicate is refused without asking the
        // check.
        if (item.text() != original && !item.text().trimmed().isEmpty()) {
            if (taken.contains(item.text()))
                verdict = {acceptstate_warn,
                           translate_fmt(u"\"%s\" is in the list already."_s, {html_encode(item.text())})};
            else if (check_)
                verdict = check_(item.text());
            taken += item.text();
        }
        const bool is_refused = verdict.accept != acceptstate_ok;
        item.setData(refused_role, is_refused);
        // With several refused entries the last one is reported, though all are marked.
        if (is_refused)
            refusal = verdict;
        if (const QString text = is_refused ? original : item.text(); !text.trimmed().isEmpty())
            texts += text;
    }
    // A refused entry falls back to its original, which another may have taken meanwhile: if a
    // becomes something refused and b becomes a, both count as a.
    texts.removeDuplicates();
    changed_(texts, refusal);
}

// Beyond an end it comes back at the other.
void TextList::edit_neighbour(int distance)
{
    // The count is added because the remainder of a negative number is negative. Of three entries,
    // going up from row 0 gives (0 - 1 + 3) % 3 = 2, and down from row 2 gives 0.
    const int count = list_->count();
    if (count < 2)
        return;
    list_->setCurrentRow((list_->currentRow() + distance + count) % count,
                         QItemSelectionModel::ClearAndSelect);
    list_->editItem(list_->currentItem());
}
