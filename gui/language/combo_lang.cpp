/*
 * Shows languages as rows and keeps three things in step: the accepted ids in text_, the field,
 * and the marks on the rows. Row numbers equal indexes in items_ throughout. What the user does,
 * by click, key or typing, ends in take_text(), which stores the ids and emits
 * languages_changed(), while set_languages() stores them silently. choose_from() goes the other
 * way, from text to marks, and is_updating_ keeps the marks it sets from coming back as choices of
 * the user.
 */
#include "gui/language/combo_lang.h"

#include "core/locale/locale_item.h"
#include "gui/controls/label.h"
#include "gui/language/flags.h"

#include <QAbstractItemView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QStandardItemModel>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;
using enum Eselectmethod;

namespace {

constexpr int state_role = Qt::UserRole + 1;
constexpr int height_role = Qt::UserRole + 2;
constexpr int flag_gap = 4;

class StateDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const QSize size = QStyledItemDelegate::sizeHint(option, index);
        const int height = index.data(height_role).toInt();
        // Room for the state icon: two font heights, of which paint() uses one for the icon and
        // leaves half of one at the right edge.
        return {size.width() + 2 * option.fontMetrics.height(), height > 0 ? height : size.height()};
    }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        const int side = option.fontMetrics.height();
        const QPoint corner(option.rect.right() - side * 3 / 2, option.rect.center().y() - side / 2 + 1);
        index.data(state_role).value<QIcon>().paint(painter, {corner, QSize(side, side)});
    }
};

} // namespace

bool TLangItem::match(const QString &id, bool search_aliases) const
{
    return id == id_main || (search_aliases && match_alias(id));
}

bool TLangItem::match_alias(const QString &id) const
{
    return std::ranges::any_of(id_aliases, [&](const Talias &alias) { return alias.match(id); });
}

bool TLangItem::add_alias(const QString &alias, Qt::CaseSensitivity options)
{
    // The aliases it has decide by their own case rule: an insensitive "EN" keeps "en" out, even
    // if that is offered as case-sensitive.
    if (match_alias(alias))
        return false;
    id_aliases += {alias, options};
    return true;
}

void TLangItem::set_locale(const TLocaleItem &locale, const QString &prefix)
{
    flag = language_flag(&locale);
    // Some of these names can be equal; add_alias() drops the repeats.
    for (const QString &name : {locale.iso639_1_lang_code(), locale.iso639_2_lang_code(), locale.lang_eng(),
                                locale.lang_usr(), locale.lang_loc()})
        add_alias(prefix + name);
}

TComboLang::TComboLang(Eselectmethod method, QWidget *parent)
    : ChoiceBox(parent), method_(method), rows_(new QStandardItemModel(this))
{
    setModel(rows_);
    setItemDelegate(new StateDelegate(this));
    setMaxVisibleItems(8);
    setIconSize({20, 15});
    if (method_ == single) {
        connect(this, &QComboBox::activated, this, [this](int index) { take_text(items_[index].id_main); });
        return;
    }

    setEditable(true);
    // A typed text must not become a row, or the rows would no longer match items_.
    setInsertPolicy(NoInsert);
    setCompleter(nullptr);
    lineEdit()->disconnect(this); // it would make the row that reads like its text the current one
    connect(lineEdit(), &QLineEdit::textEdited, this, &TComboLang::choose_from);
    connect(lineEdit(), &QLineEdit::editingFinished, this, &TComboLang::take_typed);
    lineEdit()->installEventFilter(this);
    // Of several event filters the one installed last runs first, so this one sees the events
    // before those that Qt's popup has on its list.
    view()->installEventFilter(this);
    view()->viewport()->installEventFilter(this);
    // Comes after setModel(), which gives the view a new selection model.
    connect(view()->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] {
        if (method_ == multiselect)
            take_choice();
    });
    set_select_method(method);
}

void TComboLang::set_select_method(Eselectmethod method)
{
    Q_ASSERT(method != single && method_ != single);
    method_ = method;
    view()->setSelectionMode(method == multiselect ? QAbstractItemView::ExtendedSelection
                                                   : QAbstractItemView::SingleSelection);
    // New rows have no check state, so the boxes vanish when it changes to multiselect;
    // choose_from() brings them back for checkbox.
    set_items(items_);
}

void TComboLang::set_item_size(QSize size)
{
    // Negative sizes, such as those of an empty QSize, count as 0 and lift the limit again.
    item_size_ = size.expandedTo({0, 0});
    const int width = item_size_.width();
    view()->window()->setMinimumWidth(width);
    view()->window()->setMaximumWidth(width > 0 ? width : QWIDGETSIZE_MAX);
    set_items(items_);
}

void TComboLang::set_items(const QList<TLangItem> &items)
{
    // Keeps what is in the field, even if it is half typed, and marks the new rows by it, since
    // row numbers may now mean other languages.
    const QString typed = method_ == single ? text_ : lineEdit()->text();
    items_ = items;
    {
        const QScopedValueRollback updating(is_updating_, true);
        // Rows are replaced in place rather than cleared, which would make an open list lose its
        // position.
        rows_->setRowCount(int(items.size()));
        for (int index = 0; const TLangItem &item : items) {
            auto *row = new QStandardItem(item.flag, item.display_name);
            row->setData(item.state, state_role);
            row->setToolTip(plain_tool_tip(item.hint));
            row->setEnabled(item.enabled);
            row->setData(item_size_.height(), height_role);
            rows_->setItem(index++, row);
        }
        if (method_ != single && currentIndex() >= 0) { // Qt makes the first of all rows the current one
            setCurrentIndex(-1);
            lineEdit()->setText(typed);
        }
    }
    choose_from(typed);
}

int TComboLang::IndexOfText(const QString &id, bool search_aliases) const
{
    // The first row that matches wins, even if it has the text only as an alias and a later one
    // has it as its id.
    const auto found =
        std::ranges::find_if(items_, [&](const TLangItem &item) { return item.match(id, search_aliases); });
    return found == items_.end() ? -1 : int(found - items_.begin());
}

void TComboLang::set_languages(const QString &text)
{
    if (text == text_)
        return; // the user may be typing
    text_ = text;
    if (method_ != single)
        lineEdit()->setText(text);
    choose_from(text);
}

bool TComboLang::is_chosen(int index) const
{
    // The index must be that of a row; toggle() checks this before it asks.
    if (method_ == checkbox)
        return rows_->item(index)->checkState() == Qt::Checked;
    return method_ == single ? index == currentIndex() : view()->selectionModel()->isRowSelected(index);
}

void TComboLang::toggle(int index)
{
    if (index < 0 || index >= items_.size() || !items_[index].enabled)
        return;
    if (method_ == single)
        return take_text(items_[index].id_main);
    // The change of selection calls take_choice() by its signal. A check state has no such
    // connection here, hence the call below.
    if (method_ == multiselect)
        return view()->selectionModel()->select(rows_->index(index, 0), QItemSelectionModel::Toggle);
    rows_->item(index)->setCheckState(is_chosen(index) ? Qt::Unchecked : Qt::Checked);
    take_choice();
}

// Marks the rows that the text names and unmarks the others, without touching text_ or the field.
// It also runs while the user types, so the marks follow the typing before it is accepted.
// Disabled rows stay unmarked even if they are named.
void TComboLang::choose_from(const QString &text)
{
    if (method_ == single)
        return setCurrentIndex(IndexOfText(text));

    static const QRegularExpression separators(uR"([\s,.]+)"_s);
    const QStringList ids = text.split(separators, Qt::SkipEmptyParts);
    // Rows change one by one, and in multiselect each change would otherwise be taken as a
    // finished choice.
    const QScopedValueRollback updating(is_updating_, true);
    for (int index = 0; const TLangItem &item : std::as_const(items_)) {
        const bool is_named =
            item.enabled && std::ranges::any_of(ids, [&](const QString &id) { return item.match(id); });
        if (method_ == checkbox)
            rows_->item(index)->setCheckState(is_named ? Qt::Checked : Qt::Unchecked);
        else
            view()->selectionModel()->select(rows_->index(index, 0), is_named
                                                                         ? QItemSelectionModel::Select
                                                                         : QItemSelectionModel::Deselect);
        ++index;
    }
    // The flags in the field depend on the marks.
    update();
}

QString TComboLang::chosen_ids() const
{
    QMap<QString, QString> ids; // sorted and without doubles, whatever their case
    // Rows "fr" and "de" give "de fr". Of ids that differ only in case, the later row's spelling
    // stays.
    for (int index = 0; index < items_.size(); ++index)
        if (is_chosen(index))
            ids.insert(items_[index].id_main.toLower(), items_[index].id_main);
    return ids.values().join(u' ');
}

void TComboLang::take_choice()
{
    if (!is_updating_)
        take_text(chosen_ids());
}

// Words that name no language of the list drop out. A text of no others, or an address, changes nothing.
void TComboLang::take_typed()
{
    const QString typed = lineEdit()->text();
    if (typed == text_)
        return;
    // With "en fr" accepted, "de xx" becomes "de", "xx" brings "en fr" back, and an emptied field
    // chooses none.
    choose_from(typed.contains(u'/') ? QString() : typed);
    const QString ids = chosen_ids();
    const QString text = ids.isEmpty() && !typed.trimmed().isEmpty() ? text_ : ids;
    lineEdit()->setText(text);
    // Needed where the old text comes back: take_text() returns at once for it, and the marks
    // would still be those of the typed one.
    choose_from(text);
    take_text(text);
}

void TComboLang::take_text(const QString &text)
{
    if (text == text_)
        return;
    // Stored before the signal, so a receiver reads the new value from languages(), and handing
    // the same text back ends there.
    set_languages(text);
    emit languages_changed(text);
}

void TComboLang::showPopup()
{
    // Typed text is settled first, so that Escape returns to accepted ids.
    if (method_ != single)
        take_typed();
    saved_text_ = text_;
    {
        // Opening may move the list's selection to the current row. That must not count as a
        // choice, and choose_from() then restores the marks.
        const QScopedValueRollback updating(is_updating_, true);
        ChoiceBox::showPopup();
    }
    choose_from(text_);
    // An empty combo box doesn't open.
    if (view()->isVisible())
        emit OnPopup();
}

void TComboLang::hidePopup()
{
    // Qt may call this for a closed list too, which must not be announced.
    const bool was_open = view()->isVisible();
    QComboBox::hidePopup();
    if (was_open)
        emit OnClosePopup();
}

// The same whatever is chosen, so that an open list doesn't lose its box.
QSize TComboLang::sizeHint() const
{
    if (method_ == single)
        return QComboBox::sizeHint();
    QStyleOptionComboBox option;
    initStyleOption(&option);
    const QSize text = fontMetrics().size(0, lineEdit()->placeholderText() + u"MMMM"_s);
    return {style()->sizeFromContents(QStyle::CT_ComboBox, &option, text, this).width(),
            QComboBox::sizeHint().height()};
}

bool TComboLang::eventFilter(QObject *watched, QEvent *event)
{
    const auto *mouse = dynamic_cast<QMouseEvent *>(event);
    if (mouse && watched == view()->viewport())
        return take_mouse(*mouse);
    // `mouse` is set for a release, so it is only used behind the test of the type.
    const bool is_click = event->type() == QEvent::MouseButtonRelease && mouse->button() == Qt::LeftButton;
    if (is_click && watched == lineEdit() && lineEdit()->text().isEmpty())
        showPopup(); // with no text to edit, it does what any list does
    const bool is_key = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    if (!is_key || watched != view())
        return false;
    // Qt's list ends at the offer of a shortcut already, and makes its row the field's text.
    return event->type() == QEvent::ShortcutOverride || take_key(static_cast<QKeyEvent *>(event)->key());
}

// True keeps the event from the list. It is called for multiselect and checkbox only, as single
// installs no filter.
bool TComboLang::take_mouse(const QMouseEvent &event)
{
    // A move has no button of its own, so it must get past this test.
    if (event.type() != QEvent::MouseMove && event.button() != Qt::LeftButton)
        return true;
    const QModelIndex row = view()->indexAt(event.position().toPoint());
    switch (event.type()) {
    case QEvent::MouseMove:
        // Hovering moves the current row, which Space toggles, but leaves the selection alone.
        if (method_ == multiselect && row.isValid())
            view()->selectionModel()->setCurrentIndex(row, QItemSelectionModel::NoUpdate);
        return method_ == multiselect;
    case QEvent::MouseButtonRelease: // would close the list
        // The press has already changed text_, so Escape undoes only what came after the last
        // click, such as rows toggled by Space.
        saved_text_ = text_;
        return true;
    default:
        // A double click lands here as well, so two quick clicks toggle twice. Beside the rows the
        // index is -1, which toggle() ignores. In multiselect the list handles the press itself,
        // with Ctrl and Shift.
        if (method_ == checkbox)
            toggle(row.row());
        return method_ == checkbox;
    }
}

bool TComboLang::take_key(int key)
{
    if (key == Qt::Key_Space) {
        toggle(view()->currentIndex().row());
        return true;
    }
    if (key != Qt::Key_Escape && key != Qt::Key_Return && key != Qt::Key_Enter)
        return false;
    hidePopup();
    // Changes were announced as they were made, so going back is announced too. Opened with "en"
    // and extended to "en fr", it emits "en" again.
    if (key == Qt::Key_Escape)
        take_text(saved_text_);
    return true;
}

void TComboLang::changeEvent(QEvent *event)
{
    QComboBox::changeEvent(event);
    if (event->type() == QEvent::LanguageChange)
        updateGeometry(); // for its placeholder
}

// The flags of the chosen languages, from the right, as far as the text leaves them room.
void TComboLang::paintEvent(QPaintEvent *event)
{
    ChoiceBox::paintEvent(event);
    if (method_ == single)
        return;
    const QRect field = lineEdit()->geometry();
    const int text_end = field.left() + flag_gap + fontMetrics().horizontalAdvance(lineEdit()->text());
    QRect place({}, iconSize());
    place.moveCenter(field.center());
    // With a right edge of 119 and flags 20 wide, the first covers 96 to 115 and the next 72 to
    // 91. The loop ends once a flag would begin left of the text's end.
    place.moveRight(field.right() - flag_gap);

    QPainter painter(this);
    for (int index = 0; index < items_.size() && place.left() >= text_end; ++index) {
        if (!is_chosen(index) || items_[index].flag.isNull())
            continue;
        items_[index].flag.paint(&painter, place);
        place.translate(-place.width() - flag_gap, 0);
    }
}

// Among several there is no one choice to step from to the next.
void TComboLang::keyPressEvent(QKeyEvent *event)
{
    const int key = event->key();
    if (method_ != single &&
        (key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown))
        showPopup();
    else
        QComboBox::keyPressEvent(event);
}

void TComboLang::wheelEvent(QWheelEvent *event)
{
    if (method_ == single)
        QComboBox::wheelEvent(event);
    else
        event->ignore();
}
