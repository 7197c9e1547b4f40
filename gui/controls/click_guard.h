#pragma once

#include <QObject>
#include <QPointer>
#include <QWidget>

#include <chrono>
#include <functional>

class QCoreApplication;

// Lets through only clicks on what the user has seen. What has just come under the pointer by itself takes
// none: a button in the place of another, the next row, a window, a switch that has gone off. Nor does the
// rest of a text answer a question that comes while the user types. And some people click twice on
// everything. That is one click on a button, and none on what has come there by the first.
class ClickGuard : public QObject {
public:
    using Clock = std::chrono::steady_clock;
    explicit ClickGuard(QCoreApplication &application, std::function<Clock::time_point()> now = &Clock::now);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Target {
        QPointer<QWidget> widget = {};
        bool is_on = false;

        bool operator==(const Target &) const = default;
    };
    Target target() const;
    void look();
    bool is_recent(Clock::time_point change, std::chrono::milliseconds time) const;
    bool refuses(const QWidget &pressed, const QMouseEvent &press);
    bool refuses(const QWidget &asked, const QKeyEvent &press);

    const std::function<Clock::time_point()> now_;
    QPointer<QWidget> window_; // that the pointer is over
    QPoint place_;             // of the pointer in it
    Target target_;            // what was there when we looked last
    Clock::time_point change_; // when something else came there by itself
    Clock::time_point other_window_;

    QPointer<const QWidget> pressed_;
    quint64 press_time_ = 0;

    QPointer<const QWidget> typed_in_; // the window that got the last text
    Clock::time_point typing_;
};
