#pragma once

#include "gui/rows/choices.h"

#include <QComboBox>
#include <QStandardItemModel>

// Lets the user tick any number of subtitle languages. Its list stays open meanwhile.
class SubtitlePicker : public QComboBox {
public:
    // `changed` gets the languages as a text like "fr auto-en".
    explicit SubtitlePicker(const std::function<void(const QString &languages)> &changed);

    // An open list stays where it is, as long as the choices are the same languages.
    void show_choices(const RowChoices &choices, const QString &languages);
    void toggle(int index);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    QList<const QStandardItem *> chosen() const;
    QString summary() const;

    const std::function<void(const QString &languages)> changed_;
    QStandardItemModel *const entries_;
};
