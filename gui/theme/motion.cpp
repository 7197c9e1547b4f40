#include "gui/theme/motion.h"

#include <QGuiApplication>
#include <QPropertyAnimation>

using namespace Qt::StringLiterals;

void animate(QObject &target, const char *property, const QVariant &to, std::chrono::milliseconds duration,
             const std::function<void()> &done, QEasingCurve::Type curve)
{
    // Qt stops the former animation of a property when another starts, and ends one of no length at once.
    auto *motion = new QPropertyAnimation(&target, property, &target);
    motion->setEndValue(to);
    motion->setDuration(int(duration.count()));
    motion->setEasingCurve(curve);
    if (done)
        QObject::connect(motion, &QAbstractAnimation::finished, &target, done);
    motion->start(QAbstractAnimation::DeleteWhenStopped);
}

bool windows_can_be_animated()
{
    return QGuiApplication::platformName() == "xcb"_L1;
}
