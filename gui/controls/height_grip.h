#pragma once

#include <QWidget>

// The lower edge of a widget, by which the pointer makes it higher or lower.
class HeightGrip : public QWidget {
public:
    explicit HeightGrip(QWidget *target, int least = 100, int most = 500);

    void set_most(int most) { most_ = most; }

protected:
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QWidget *const target_;
    const int least_;
    int most_;
    int offset_ = 0;
};
