#pragma once

#include <QCheckBox>

// A check box that looks like a switch. With the style property `state` "call" it shows that it is the next
// step.
class Switch : public QCheckBox {
public:
    using QCheckBox::QCheckBox;

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    bool hitButton(const QPoint &position) const override { return rect().contains(position); }
    void paintEvent(QPaintEvent *event) override;
};
