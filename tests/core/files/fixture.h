#pragma once

#include "tests/files.h"

#include <QDir>
#include <QProcessEnvironment>
#include <QTemporaryDir>

#include <sys/resource.h>
#include <unistd.h>

#include <csignal>

// A folder of its own for each test.
class Files : public testing::Test {
protected:
    QString path(const QString &name = {}) const { return folder_.filePath(name); }

    static QStringList names_in(const QString &folder)
    {
        return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                                      QDir::Name);
    }

private:
    QTemporaryDir folder_;
};

// While it lives, this folder is the user's home, and the environment names no other places.
class Home {
public:
    explicit Home(const QString &folder)
    {
        for (const char *name : names)
            qunsetenv(name);
        qputenv("HOME", QFile::encodeName(folder));
    }
    ~Home()
    {
        for (const char *name : names) {
            qunsetenv(name);
            if (const QString key = QString::fromLatin1(name); before_.contains(key))
                qputenv(name, before_.value(key).toUtf8());
        }
    }

private:
    static constexpr const char *names[] = {
        "HOME", "PATH", "TMPDIR", "TMP", "TEMP", "XDG_DATA_HOME", "XDG_CONFIG_HOME",
    };
    const QProcessEnvironment before_ = QProcessEnvironment::systemEnvironment();
};

// While it lives, a file that grows beyond this size meets the error of a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t size) : handler_(std::signal(SIGXFSZ, SIG_IGN))
    {
        ::getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit{size, before_.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk()
    {
        ::setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, handler_);
    }

private:
    rlimit before_;
    void (*handler_)(int);
};

// Root may do everything, so what is denied can only be seen as somebody else.
class AsNobody {
public:
    AsNobody() : user_(::geteuid()) { EXPECT_EQ(::seteuid(user_ == 0 ? 65534 : user_), 0); }
    ~AsNobody() { EXPECT_EQ(::seteuid(user_), 0); }

private:
    uid_t user_;
};
