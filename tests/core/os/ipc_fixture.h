#pragma once

#include "tests/core/wait_for.h"

#include <QProcess>
#include <QUuid>

inline QString new_name()
{
    return QUuid::createUuid().toString();
}

// Another process of this program; see main().
class Partner : public QProcess {
public:
    Partner(const QString &variable, const QString &value, const QStringList &arguments = {})
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(variable, value);
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedErrorChannel);
        start(QCoreApplication::applicationFilePath(), arguments);
    }
    ~Partner() override
    {
        kill();
        waitForFinished();
    }

    bool has_said(const QByteArray &text)
    {
        return wait_for([&] { return (said_ += readAllStandardOutput()).contains(text); });
    }
    bool has_ended()
    {
        return wait_for([this] { return state() == NotRunning; });
    }

private:
    QByteArray said_;
};
