#pragma once

class QFileDialog;
class QString;
class QWidget;

// The desktop's file dialog, or Qt's where it has none. It deletes itself once it is closed.
QFileDialog *file_dialog(QWidget *parent, const QString &title);
