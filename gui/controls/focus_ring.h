#pragma once

#include <QWidget>

// Shows that the Tab key has stopped at a widget which has no sign of its own for that. It belongs to it.
class FocusRing : public QWidget {
public:
    explicit FocusRing(QWidget *target);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
};
