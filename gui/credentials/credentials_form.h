#pragma once

#include "gui/credentials/credential_editor.h"

#include <QDialog>

// The credential editor in a window of its own. These open it; what comes of it they tell later.

// Lets the user change the credential of one download. `done` hears once whether they did.
void edit_credentials(TDownloadRepo &repo, TAppSettings &settings, Tvideo_downloader &item,
                      const std::function<void(bool is_changed)> &done, QWidget *parent);

// Lets the user change a credential for sites; see Tframe_credential_edit::start_global_editor. `apply` is
// called only if they do. A new credential replaces the one in the list that has its name.
struct GlobalCredential {
    QList<TCredential> list = {};
    qsizetype index = 0;
    QString test_address = {};
    TCredential draft = {};
};
void edit_global(TDownloadRepo &repo, const GlobalCredential &edited,
                 const std::function<void(const TCredential &)> &apply, QWidget *parent);
