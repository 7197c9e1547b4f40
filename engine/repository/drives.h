#pragma once

#include <QFile>
#include <QObject>
#include <QSet>
#include <QTimer>

// The folders at which drives are mounted, as "/proc/self/mountinfo" lists them. Those that the system mounts
// whenever somebody looks there are left out: looking would keep them awake for ever.
QSet<QString> mounted_folders(const QByteArray &mounts);

// Whether it lies on one of these drives, perhaps behind symbolic links, which are read also while it is
// away.
bool lies_on(const QSet<QString> &drives, QString folder);

// Tells which drives have come or gone.
class Drives : public QObject {
    Q_OBJECT

public:
    Drives();

signals:
    void changed(const QSet<QString> &folders);

private:
    QSet<QString> read();

    QFile mounts_{QStringLiteral("/proc/self/mountinfo")};
    QSet<QString> folders_;
    QTimer delay_; // several changes mostly come together
};
