/*
 * A line edit with a button inside its right end. The button opens a file dialog at the path that
 * the field holds, and the choice goes back into the field as an edit by the user.
 */
#include "gui/controls/path_edit.h"

#include "core/locale/retranslation.h"
#include "core/paths/environment.h"
#include "gui/controls/file_dialog.h"
#include "gui/controls/icon_button.h"
#include "gui/controls/layouts.h"

#include <QFileDialog>

using namespace Qt::StringLiterals;

PathEdit::PathEdit(Kind kind, const QString &title) : ElidedEdit(Qt::ElideMiddle)
{
    // The title is translated at each click, not once when the field is made.
    QToolButton *button = icon_button(u"folder"_s, title, [=, this] { choose(kind, retranslate(title)); });
    lay_out(*this, in_row({free_room(), button}), {0, 0, 3, 0});
    // Keeps the text from running beneath the button.
    setTextMargins(0, 0, button->sizeHint().width(), 0);
}

void PathEdit::choose(Kind kind, const QString &title)
{
    QFileDialog *dialog = file_dialog(window(), title);
    dialog->setFileMode(kind == Kind::file ? QFileDialog::ExistingFile : QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly, kind == Kind::folder);
    // References to environment variables are resolved for the dialog alone; the field keeps them
    // until a path is chosen.
    const QString present = TPath::ResolveEnvVarReferences(text().trimmed(), true);
    if (kind == Kind::folder && !present.isEmpty())
        dialog->setDirectory(present); // Plasma's dialog ignores selectFile() for a folder
    dialog->selectFile(present);
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString &path) {
        setText(path);
        // setText() emits textChanged() but not textEdited().
        emit textEdited(path); // as if the user had typed it
    });
    // Returns at once; the choice arrives through the signal, and a cancelled dialog leaves the
    // field as it was.
    dialog->open();
}
