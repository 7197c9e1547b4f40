#pragma once

#include <QListWidget>

#include <functional>

class QBoxLayout;

// A list, and beside it the buttons that change it.
class ListEditor : public QWidget {
protected:
    ListEditor();

    void add_button(const QString &icon, const QString &text, const std::function<void()> &click);
    void add_remove_button(const std::function<void()> &remove); // the Delete key does the same
    void append(QListWidgetItem *item);                          // and goes there
    QList<int> remove_chosen(); // the rows of what was selected, else the last one; in falling order

    QListWidget *const list_;

private:
    QBoxLayout *const buttons_;
};
