#pragma once

#include <QWidget>

// The lower edge of a widget, by which the pointer makes it higher or lower.
class HeightGrip : public QWidget {
public:
    explicit HeightGrip(QWidget *target);

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QWidget *const target_;
    int offset_ = 0;
};
