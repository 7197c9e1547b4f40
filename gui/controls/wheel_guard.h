#pragma once

#include <QObject>

// Turning the wheel over a field scrolls the window, unless the user is in that field. It belongs to it.
class WheelGuard : public QObject {
public:
    explicit WheelGuard(QWidget *field);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    const QWidget *const field_;
};
