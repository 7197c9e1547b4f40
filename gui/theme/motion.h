#pragma once

#include <QEasingCurve>
#include <QVariant>

#include <chrono>
#include <functional>

// Takes a property from where it is to a value, in place of a former motion of it, whose `done` is dropped.
// Without a duration it is there, and `done` is called, at once.
void animate(QObject &target, const char *property, const QVariant &to, std::chrono::milliseconds duration,
             const std::function<void()> &done = {}, QEasingCurve::Type curve = QEasingCurve::OutExpo);

// Only X11 lets a program place its windows and make them fade.
bool windows_can_be_animated();
