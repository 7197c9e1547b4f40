/*
 * Shows the credential editor in a dialog of its own and reports the outcome through callbacks.
 * Each function makes a form, starts its editor, connects the signals and then shows it, returning
 * without waiting for the user.
 */
#include "gui/credentials/credentials_form.h"

#include "core/locale/translation.h"
#include "gui/controls/icon_label.h"
#include "gui/controls/window_parts.h"
#include "gui/theme/icon.h"

#include <QBoxLayout>

using namespace Qt::StringLiterals;

namespace {

class TCredentialsForm : public QDialog {
public:
    TCredentialsForm(TDownloadRepo &repo, QWidget *parent)
        : QDialog(parent), editor(repo, Tframe_credential_edit::Place::window)
    {
        // The form deletes itself once closed, so the functions below keep no pointer to it.
        setAttribute(Qt::WA_DeleteOnClose);
        frame_window(*this, translate(u"Credential editor"_s), Frameless::Edges::resizable,
                     new IconLabel(theme_icon(u"key"_s, ThemeRole::accent), 22))
            ->addWidget(&editor, 1);
    }

    void show_editor(int height)
    {
        resize(580, height);
        editor.setFocus();
        // Modal to its parent window, but unlike exec() it returns at once.
        open();
    }

    Tframe_credential_edit editor;
};

} // namespace

void edit_credentials(TDownloadRepo &repo, TAppSettings &settings, Tvideo_downloader &item,
                      const std::function<void(bool is_changed)> &done, QWidget *parent)
{
    auto *form = new TCredentialsForm(repo, parent);
    form->editor.start_item_editor(item);
    // With the item as context, the connection ends when the item is destroyed. `settings` is held
    // by reference and must outlive the form. After a refusal the form stays open.
    QObject::connect(&form->editor, &Tframe_credential_edit::apply_clicked, &item, [form, &settings, &item] {
        if (form->editor.finish_item_editor(item, settings))
            form->accept();
    });
    QObject::connect(&item, &Tvideo_downloader::removed, form, &QDialog::reject);
    // Both accept() and reject() end here, so a removed item reports false.
    QObject::connect(form, &QDialog::finished, form,
                     [done](int result) { done(result == QDialog::Accepted); });
    form->show_editor(520);
}

void edit_global(TDownloadRepo &repo, const GlobalCredential &edited,
                 const std::function<void(const TCredential &)> &apply, QWidget *parent)
{
    auto *form = new TCredentialsForm(repo, parent);
    form->editor.start_global_editor(edited.list, edited.index, edited.test_address, edited.draft);
    QObject::connect(&form->editor, &Tframe_credential_edit::apply_clicked, form, [form, apply] {
        // The button also closes an unchanged form, hence the test. `apply` gets a reference into
        // the editor and so runs before the form closes.
        if (form->editor.has_unsaved_changes())
            apply(form->editor.credential());
        form->accept();
    });
    form->show_editor(680);
}
