#pragma once

#include <QWidget>

// A line around a widget, above whatever that shows; hidden at first. It belongs to it.
class Ring : public QWidget {
public:
    explicit Ring(QWidget *target);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
};
