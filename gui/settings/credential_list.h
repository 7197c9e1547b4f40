#pragma once

#include "core/settings/stored_types.h"
#include "gui/settings/list_editor.h"

// Lets the user edit the credential with that index, or a new one behind the last. `apply` gets it when the
// user is content with it.
using CredentialEditor =
    std::function<void(QWidget *parent, const QList<TCredential> &credentials, qsizetype index,
                       const std::function<void(const TCredential &)> &apply)>;

// Edits the logins of web sites, each in a window of its own.
class CredentialListEditor : public ListEditor {
public:
    CredentialListEditor(const CredentialEditor &edit_credential,
                         const std::function<void(const QList<TCredential> &)> &changed);

    void set_credentials(const QList<TCredential> &credentials);

private:
    void edit(qsizetype index);

    const CredentialEditor edit_credential_;
    const std::function<void(const QList<TCredential> &)> changed_;
    QList<TCredential> credentials_;
};
