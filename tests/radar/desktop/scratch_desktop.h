#pragma once

#include "tests/files.h"

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

// A home folder and a GNOME session of its own for this process and all that it starts.
class ScratchDesktop : public testing::Test {
protected:
    ScratchDesktop()
    {
        for (const char *name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME", "XDG_CACHE_HOME",
                                 "DESKTOP_SESSION", "https_proxy"})
            qunsetenv(name);
        static const QTemporaryDir runtime; // a process looks for it only once
        qputenv("XDG_RUNTIME_DIR", runtime.path().toLocal8Bit());
        qputenv("HOME", home_.path().toLocal8Bit());
        qputenv("XDG_CURRENT_DESKTOP", "GNOME");
        qputenv("GSETTINGS_BACKEND", "keyfile");
        qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
    }

    QString path(const char *name) const { return home_.filePath(QString::fromUtf8(name)); }

    QByteArray read(const char *name) const { return content(path(name)); }
    void write(const char *name, const QByteArray &content) const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        put(path(name), content);
    }

    // What a shell command writes, in the home folder.
    QByteArray shell(const QByteArray &command) const
    {
        QProcess process;
        process.setWorkingDirectory(home_.path());
        process.start(QStringLiteral("sh"), {QStringLiteral("-ec"), QString::fromUtf8(command)});
        EXPECT_TRUE(process.waitForFinished(60'000));
        EXPECT_EQ(process.exitCode(), 0) << command.data() << process.readAllStandardError().data();
        return process.readAllStandardOutput().trimmed();
    }

    QByteArray gnome_setting() const { return shell("gsettings list-recursively org.gnome.system.proxy"); }
    QByteArray gnome_mode() const { return shell("gsettings get org.gnome.system.proxy mode"); }

    void set_company_proxy() const
    {
        shell("s=org.gnome.system.proxy; gsettings set $s.https host proxy.example;"
              "gsettings set $s.https port 3128; gsettings set $s.socks host socks.example;"
              "gsettings set $s mode manual");
    }

private:
    const QTemporaryDir home_;
};
