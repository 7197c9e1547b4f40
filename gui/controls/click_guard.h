#pragma once

#include <QObject>
#include <QPointer>

class QCoreApplication;

// Some people click twice on everything. That is one click on a button, and none on what has come under the
// pointer by the first.
class ClickGuard : public QObject {
public:
    explicit ClickGuard(QCoreApplication &application);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QPointer<QObject> pressed_;
    quint64 time_ = 0;
};
