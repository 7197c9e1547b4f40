/*
 * Makes a file dialog that the caller still has to set up and show, and mustn't use after it
 * closes.
 */
#include "gui/controls/file_dialog.h"

#include <QFileDialog>
#include <QHeaderView>
#include <QScreen>
#include <QTreeView>

QFileDialog *file_dialog(QWidget *parent, const QString &title)
{
    auto *dialog = new QFileDialog(parent, title);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    if (const auto *files = dialog->findChild<QTreeView *>()) { // Qt's own cuts names and dates
        files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
        // The first column takes the width that the others leave.
        files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
        dialog->resize(QSize(800, 480).boundedTo(dialog->screen()->availableSize()));
    }
    return dialog;
}
