#pragma once

#include <QObject>

class QWidget;

// Takes the system's frame off a window. The window manager still moves it, by any place that no control
// uses, and, when asked for, resizes it by its edges. It opens in the middle of its parent, and within the
// screen.
class Frameless : public QObject {
public:
    enum class Edges { fixed, resizable };

    Frameless(QWidget *window, Edges edges); // belongs to the window

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void place();
    Qt::Edges edges_at(QPoint position) const;

    QWidget *const window_;
    const Edges edges_;
    bool is_opening_ = false;
    bool is_held_ = false; // by a place that no control uses
};
