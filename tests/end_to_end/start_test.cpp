/*
 * Starts the built programs as separate processes and checks them under several locales, on
 * signals, beside a running copy and after an installation. Their environment points to a
 * temporary home, so settings are written and looked for there. Windows are noticed from outside:
 * xdotool is asked for a title until it appears, the program ends or a minute has passed. The
 * fixture holds one home and one display for a test, which all programs started in it share.
 */
#include "tests/files.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <csignal>

using namespace Qt::StringLiterals;

namespace {

const QString programs = QStringLiteral(PROGRAM_DIR);

// An empty argument leaves its variable unset, which differs from setting it to an empty text.
// Inherited locale variables go first, as an LC_ALL from the caller's shell would override the
// LANG under test.
QProcessEnvironment environment_for(const QString &home, const QString &lc_all, const QString &lang)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const QString &name : environment.keys())
        if (name.startsWith("LC_"_L1) || name == "LANG"_L1 || name == "LANGUAGE"_L1)
            environment.remove(name);
    if (!lc_all.isEmpty())
        environment.insert(u"LC_ALL"_s, lc_all);
    if (!lang.isEmpty())
        environment.insert(u"LANG"_s, lang);
    environment.insert(u"HOME"_s, home);
    environment.insert(u"XDG_RUNTIME_DIR"_s, home); // another copy may run on this desktop
    return environment;
}

// A virtual display that ends with the test.
class Display {
public:
    Display()
    {
        // It would start anew whenever a program leaves it alone, and turn the next one away.
        server_.start(u"Xvfb"_s,
                      {u"-noreset"_s, u"-displayfd"_s, u"1"_s, u"-screen"_s, u"0"_s, u"1280x800x24"_s});
        // Xvfb picks a free display and writes its number to descriptor 1, so "99" becomes ":99".
        // If nothing arrives within ten seconds, the name stays empty, and the caller has to
        // check.
        if (server_.waitForReadyRead(10000))
            name_ = u":"_s + QString::fromLatin1(server_.readLine().trimmed());
    }
    ~Display()
    {
        server_.terminate();
        server_.waitForFinished();
    }

    QString name() const { return name_; }

    bool xdotool(const QStringList &arguments) const
    {
        QProcess tool;
        tool.start(u"env"_s, QStringList{"DISPLAY="_L1 + name_, u"xdotool"_s} + arguments);
        return tool.waitForFinished() && tool.exitCode() == 0;
    }
    bool shows(const QByteArray &title) const
    {
        return xdotool(
            {u"search"_s, u"--onlyvisible"_s, u"--name"_s, u"^%1$"_s.arg(QString::fromUtf8(title))});
    }

private:
    QProcess server_;
    QString name_;
};

struct Locale {
    QString lc_all;
    QString lang;
};

const Locale locales[] = {{u"C"_s, {}}, {{}, {}}, {{}, u"fr_BE.UTF-8"_s}};

TEST(Start, TheWindowOpensUnderEveryLocale)
{
    const QTemporaryDir home;
    const Display display;
    ASSERT_FALSE(display.name().isEmpty());

    for (const Locale &locale : locales) {
        SCOPED_TRACE((locale.lc_all + u'/' + locale.lang).toStdString());
        QProcessEnvironment environment = environment_for(home.path(), locale.lc_all, locale.lang);
        environment.insert(u"DISPLAY"_s, display.name());

        QProcess fetchora;
        fetchora.setProcessEnvironment(environment);
        fetchora.setProcessChannelMode(QProcess::ForwardedChannels);
        fetchora.start(programs + u"/fetchora"_s, QStringList());

        const QDeadlineTimer deadline(60000);
        // waitForFinished(100) paces the polling and ends it early if the program exits. The loop
        // can stop for three reasons, so the checks below ask again.
        while (!display.shows("Fetchora 6") && !deadline.hasExpired() && !fetchora.waitForFinished(100))
            ;
        EXPECT_TRUE(display.shows("Fetchora 6"));
        EXPECT_EQ(fetchora.state(), QProcess::Running);
        fetchora.kill();
        fetchora.waitForFinished();
    }
}

// Fetchora on a desktop of its own.
class Desktop : public testing::Test {
protected:
    void start(QProcess &process, const QString &program = programs + u"/fetchora"_s)
    {
        QProcessEnvironment environment = environment_for(home_.path(), u"C.UTF-8"_s, {});
        // Inherited values would take precedence over HOME and lead to the folders of whoever runs
        // the tests.
        for (const QString &name : {u"XDG_DATA_HOME"_s, u"XDG_STATE_HOME"_s, u"XDG_CONFIG_HOME"_s})
            environment.insert(name, home_.path());
        environment.insert(u"DISPLAY"_s, display_.name());
        environment.insert(u"ASAN_OPTIONS"_s, u"detect_leaks=0"_s); // D-Bus keeps some until the end
        process.setProcessEnvironment(environment);
        process.setProcessChannelMode(QProcess::ForwardedChannels);
        process.start(program, QStringList());
    }
    bool opens(QProcess &process) const
    {
        const QDeadlineTimer deadline(60000);
        while (!display_.shows("Fetchora 6"))
            if (deadline.hasExpired() || process.waitForFinished(100))
                return false;
        return true;
    }
    // A program that dies of the signal counts as CrashExit, so a normal exit with code 0 shows
    // that it handled the signal. The process must be running: processId() is 0 otherwise, which
    // kill() takes for the caller's process group.
    static bool ends_in_order(QProcess &process, int signal)
    {
        return kill(pid_t(process.processId()), signal) == 0 && process.waitForFinished() &&
               process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
    }

    // The order matters: the settings path is built from home_, and on destruction the display
    // ends before the home is removed.
    const QTemporaryDir home_;
    const QDir settings_folder_{home_.filePath(u".ZEM/Fetchora/6"_s)};
    const Display display_;
};

TEST_F(Desktop, ASignalEndsTheProgramInOrderWithItsLastSettingsSaved)
{
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
        SCOPED_TRACE(signal);
        // An ignored signal stays ignored in a started program, as SIGHUP does under nohup.
        std::signal(signal, SIG_DFL); // whatever started the tests
        // The rounds share one home, so a file from the round before would otherwise satisfy the
        // last check.
        QFile::remove(settings_folder_.filePath(u"settings.json"_s));
        QProcess fetchora;
        start(fetchora);
        ASSERT_TRUE(opens(fetchora));
        // To clipboard mode, which is noted in the settings.
        display_.xdotool(
            u"search --onlyvisible --name ^Fetchora.6$ windowfocus --sync %1 key shift+Tab Left space sleep 1"_s
                .split(u' '));
        EXPECT_TRUE(ends_in_order(fetchora, signal));
        EXPECT_TRUE(settings_folder_.exists(u"settings.json"_s));
    }
}

TEST_F(Desktop, ARefusedStartLeavesTheSettingsAlone)
{
    QProcess first;
    start(first);
    ASSERT_TRUE(opens(first));
    QFile damaged(settings_folder_.filePath(u"settings.json"_s));
    // Unfinished JSON. It has to be flushed, as the file stays open during the second start.
    ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write("{") && damaged.flush());
    const QStringList files = settings_folder_.entryList(QDir::Files);

    QProcess second;
    start(second);
    ASSERT_TRUE(second.waitForFinished());
    EXPECT_EQ(second.exitCode(), 1);
    // Compares names, so a damaged file set aside under another name would show. A new QDir reads
    // the folder afresh.
    EXPECT_EQ(QDir(settings_folder_.path()).entryList(QDir::Files), files);
    EXPECT_TRUE(ends_in_order(first, SIGTERM));
}

TEST_F(Desktop, TheInstalledProgramRuns)
{
    const QDir prefix(home_.filePath(u"my programs"_s));
    ASSERT_EQ(QProcess::execute(QStringLiteral(CMAKE_COMMAND),
                                {u"--install"_s, programs, u"--prefix"_s, prefix.path()}),
              0);
    EXPECT_TRUE(prefix.exists(u"share/icons/hicolor/scalable/apps/fetchora.svg"_s));
    EXPECT_TRUE(QFileInfo(prefix.filePath(u"lib/fetchora/tarnel"_s)).isExecutable());
    // Empty unless bin/fetchora is a symbolic link. The desktop file has to name the link's
    // target, in quotes because the prefix contains a space.
    const QString program = QFileInfo(prefix.filePath(u"bin/fetchora"_s)).symLinkTarget();
    EXPECT_TRUE(content(prefix.filePath(u"share/applications/fetchora.desktop"_s))
                    .contains("Exec=\"" + program.toUtf8() + '"'));

    QProcess fetchora;
    start(fetchora, prefix.filePath(u"bin/fetchora"_s));
    ASSERT_TRUE(opens(fetchora));
    EXPECT_TRUE(ends_in_order(fetchora, SIGTERM));
}

TEST(Start, TheProxyTellsItsVersionUnderEveryLocale)
{
    const QTemporaryDir home;
    for (const Locale &locale : locales) {
        QProcess tarnel;
        tarnel.setProcessEnvironment(environment_for(home.path(), locale.lc_all, locale.lang));
        tarnel.start(programs + u"/tarnel"_s, {u"--version"_s});
        ASSERT_TRUE(tarnel.waitForFinished());
        EXPECT_EQ(tarnel.exitCode(), 0);
        EXPECT_EQ(tarnel.readAllStandardOutput(), QByteArray(FETCHORA_VERSION "\n"));
    }
}

} // namespace
