/*
 * Keeps a list of logins in step with the rows that show them, and hands the whole list to a
 * callback after each edit or removal. Row and index are the same number, so every change is made
 * on both sides. The editing itself is left to a second callback, which returns its result through
 * a lambda.
 */
#include "gui/settings/credential_list.h"

#include "core/locale/translation.h"
#include "engine/model/credential.h"

using namespace Qt::StringLiterals;

CredentialListEditor::CredentialListEditor(const CredentialEditor &edit_credential,
                                           const std::function<void(const QList<TCredential> &)> &changed)
    : edit_credential_(edit_credential), changed_(changed)
{
    add_button(u"add"_s, translate(u"Add"_s), [this] { edit(credentials_.size()); });
    add_button(u"edit"_s, translate(u"Edit"_s), [this] {
        if (list_->currentRow() >= 0)
            edit(list_->currentRow());
    });
    add_remove_button([this] {
        for (int row : remove_chosen())
            credentials_.removeAt(row);
        changed_(credentials_);
    });
    connect(list_, &QListWidget::itemActivated, this,
            [this](QListWidgetItem *item) { edit(list_->row(item)); });
}

// Doesn't call changed_, as this list comes from outside and not from the user.
void CredentialListEditor::set_credentials(const QList<TCredential> &credentials)
{
    credentials_ = credentials;
    list_->clear();
    for (const TCredential &credential : credentials)
        list_->addItem(credential_summary(credential));
}

void CredentialListEditor::edit(qsizetype index)
{
    edit_credential_(window(), credentials_, index, [this, index](const TCredential &credential) {
        // A new one replaces the one whose name it takes.
        const qsizetype place =
            index < credentials_.size() ? index : credential_index(credentials_, credential.friendly_name);
        if (place < credentials_.size()) {
            credentials_[place] = credential;
            list_->item(int(place))->setText(credential_summary(credential));
        } else {
            credentials_ += credential;
            append(new QListWidgetItem(credential_summary(credential)));
        }
        changed_(credentials_);
    });
}
