#include "gui/settings/text_list.h"

#include "core/locale/translation.h"

#include <QSignalBlocker>

using namespace Qt::StringLiterals;

namespace {

QListWidgetItem *editable_item(const QString &text)
{
    auto *item = new QListWidgetItem(text);
    item->setFlags(item->flags() | Qt::ItemIsEditable);
    return item;
}

} // namespace

TextList::TextList(const std::function<void(const QStringList &)> &changed)
{
    connect(list_, &QListWidget::itemChanged, this, [=, this] { changed(texts()); });
    add_button(u"add"_s, translate(u"Add"_s), [this] {
        append(editable_item({}));
        list_->editItem(list_->currentItem());
    });
    add_remove_button([=, this] {
        remove_chosen();
        changed(texts());
    });
}

void TextList::set_texts(const QStringList &texts)
{
    const QSignalBlocker blocker(list_);
    list_->clear();
    for (const QString &text : texts)
        list_->addItem(editable_item(text));
}

QStringList TextList::texts() const
{
    QStringList texts;
    for (int row = 0; row < list_->count(); ++row)
        if (const QString text = list_->item(row)->text(); !text.trimmed().isEmpty())
            texts += text;
    return texts;
}
